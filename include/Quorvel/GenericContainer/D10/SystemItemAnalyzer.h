#pragma once

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/GenericContainer/EssenceAnalyzer.h>

namespace Quorvel::GenericContainer::D10 {

/// Turns the system items that the D-10 demultiplexer delivers into the KLV packets of a generic container's system
/// item, one edit unit for each. The label, the edit rate and the timecode are those of the item that was read last.
///
/// The stream ends at a byte that begins no system item. A cut item throws NotEnoughData, and one without a known rate
/// InvalidFormat; the stream has ended after that too.
class SystemItemAnalyzer : public SystemAnalyzer {
public:
    explicit SystemItemAnalyzer(Templates::SharedPtr<DataIO::SliceSource> source);

    bool preload() override;
    bool nextEditUnit(EditUnit& unit) override;
    bool done() override { return !preload(); }
    // A system item has neither a track nor a descriptor.
    bool setMetadata(
        Metadata::PartitionMetadata&, Metadata::Structural::SourcePackage*, unsigned int, unsigned int) override
    {
        return true;
    }
    bool finalize() override { return true; }

    Types::UniversalLabel universalLabel() const override { return label_; }
    Templates::Rational<int> editRate() const override { return editRate_; }
    Utils::TimeCode currentTimeCode() const override { return timecode_; }
    /// Returns 512 unless a size above 0 was set.
    int boundedEditUnitSize() const override;
    void boundedEditUnitSize(int size) override { boundedEditUnitSize_ = size; }

    // These settings are ignored.
    void editRate(Templates::Rational<int> const&) override {}
    void maximumToSkip(unsigned long long) override {}
    unsigned long long maximumToSkip() const override { return 0; }
    void validate(bool) override {}
    bool validate() const override { return false; }

    unsigned char itemTypeIdentifier() const override;
    unsigned char essenceElementType() const override { return 0; }
    unsigned int requiredKAGSize() const override;
    unsigned char desiredBERSize() const override;
    bool isCBE() const override { return false; }
    bool containsTemporalDependencies() const override { return false; }
    bool requiresPosTable() const override { return false; }
    virtual Templates::Rational<int> temporalOffset() const { return 0; }

private:
    void readAhead();
    bool beginsItem();
    EditUnit readItem();

    DataIO::SliceReader reader_;
    bool inputFailed_ = false;
    bool ended_ = false;
    EditUnit cache_;
    Types::UniversalLabel label_;
    Templates::Rational<int> editRate_;
    Utils::TimeCode timecode_;
    int boundedEditUnitSize_ = -1;
};

} // namespace Quorvel::GenericContainer::D10
