#pragma once

#include <Quorvel/GenericContainer/EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/TimeCodeProvider.h>

namespace Quorvel::GenericContainer {

/// The base of the system analyzers that read no essence, but make a system item with a timecode for each content
/// package. They have no track and no descriptor, and the container pads their items to the bounded size.
class SystemGenerator : public SystemAnalyzer {
public:
    void editRate(Templates::Rational<int> const& rate) override { editRate_ = rate; }
    Templates::Rational<int> editRate() const override { return editRate_; }
    /// A host whose metadata makes the items larger than the generator's default size sets their largest size here, and
    /// 20 bytes more if their size varies, as a fill item takes so many.
    void boundedEditUnitSize(int size) override { boundedSize_ = size > 0 ? size : defaultSize_; }
    int boundedEditUnitSize() const override { return boundedSize_; }
    Types::UniversalLabel universalLabel() const override { return label_; }
    Utils::TimeCode currentTimeCode() const override { return timecode_; }

    bool setMetadata(Metadata::PartitionMetadata& metadata, Metadata::Structural::SourcePackage* package,
        unsigned int trackNumber, unsigned int trackID) override;
    bool finalize() override { return true; }
    bool isCBE() const override { return true; }
    bool containsTemporalDependencies() const override { return false; }
    unsigned char essenceElementType() const override { return 0; }
    unsigned int requiredKAGSize() const override { return 1; }
    void validate(bool /*validate*/) override {}
    bool validate() const override { return false; }
    unsigned char desiredBERSize() const override { return 4; }
    bool requiresPosTable() const override { return false; }

protected:
    SystemGenerator(Templates::Rational<int> const& editRate, Types::UniversalLabel const& label, int defaultSize);

    /// Returns the current timecode with its binary groups, which are zero for a plain timecode.
    Utils::TimeCodeExtended const& timecode() const { return timecode_; }
    /// Makes the timecode the current one. If it is an extended timecode, it keeps its binary groups.
    void timecode(Utils::TimeCode const& timecode);
    /// Makes the provider's next timecode the current one.
    void takeTimecodeFrom(TimeCodeProvider& provider);
    /// Makes `unit` a valid unit of one edit period that has the current timecode.
    void startEditUnit(EditUnit& unit) const;

private:
    Templates::Rational<int> editRate_;
    Types::UniversalLabel label_;
    int defaultSize_;
    int boundedSize_;
    Utils::TimeCodeExtended timecode_;
};

} // namespace Quorvel::GenericContainer
