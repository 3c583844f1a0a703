#pragma once

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/GenericContainer/EssenceAnalyzer.h>

#include <memory>

namespace Quorvel::GenericContainer::S436M {

class S436MMetadataCollector;

/// The base of the analyzers for the ANC and VBI data of SMPTE ST 436. The input is the values of its elements, one
/// behind the other, and each is handed on unchanged as an edit unit. A frame without packets or lines needs an element
/// too, which is two zero bytes. So cut off padding behind the last packet, or it counts as further frames.
///
/// An element begins with the number of its packets (2 bytes). All numbers are big-endian. For each packet follow
/// - its line (2 bytes);
/// - the wrapping type (1 byte), such as 1 for the VANC of an interlaced frame and 4 for that of a progressive one;
/// - the sample coding (1 byte), such as 4 for luma samples of 8 bits;
/// - the number of samples (2 bytes);
/// - the size of the payload, rounded up to a multiple of 4 (4 bytes), and 1 as the size of its items (4 bytes);
/// - the payload, with zeros up to that size. With 8 bits it is the DID, SDID, data count and user data of the packet.
class S436MBaseAnalyzer : public DataAnalyzer {
public:
    /// Throws InvalidValue for an edit rate that is not positive, and so does the setter.
    S436MBaseAnalyzer(Templates::SharedPtr<DataIO::SliceSource> source, Templates::Rational<int> editRate);
    ~S436MBaseAnalyzer() override;

    /// Returns true even when there is no element.
    bool preload() override;
    /// Makes the track and the descriptor at once. Throws InvalidStructure when the package has a descriptor that is no
    /// multiple descriptor.
    bool setMetadata(Metadata::PartitionMetadata& metadata, Metadata::Structural::SourcePackage* package,
        unsigned int trackNumber, unsigned int trackID) override;
    /// Throws InvalidFormat when the stream ends inside an element, and has ended after that.
    bool nextEditUnit(EditUnit& unit) override;
    bool done() override;
    bool finalize() override;

    void editRate(Templates::Rational<int> const& rate) override;
    Templates::Rational<int> editRate() const override { return editRate_; }
    /// The essence counts as constant in size once a size above 0 is set. A multiplexer then pads smaller elements, but
    /// in a clip all must have exactly that size.
    void boundedEditUnitSize(int size) override { boundedEditUnitSize_ = size > 0 ? size : 0; }
    int boundedEditUnitSize() const override { return boundedEditUnitSize_; }
    bool isCBE() const override { return boundedEditUnitSize_ > 0; }
    void setDuration(Templates::Rational<int> const& seconds) override { duration_ = seconds; }
    Templates::Rational<int> getDuration() const override { return duration_; }
    void setPreChargeDuration(Templates::Rational<int> const& seconds) override { preChargeDuration_ = seconds; }
    Templates::Rational<int> getPreChargeDuration() const override { return preChargeDuration_; }

    // The elements have no sync word to search for and nothing to validate, so these settings are ignored.
    void maximumToSkip(unsigned long long) override {}
    unsigned long long maximumToSkip() const override { return 0; }
    void validate(bool) override {}
    bool validate() const override { return false; }

    unsigned char itemTypeIdentifier() const override;
    bool containsTemporalDependencies() const override { return false; }
    Utils::TimeCode currentTimeCode() const override { return {}; }
    unsigned int requiredKAGSize() const override { return 1; }
    unsigned char desiredBERSize() const override;
    bool requiresPosTable() const override { return false; }

    /// Makes the empty descriptor, which belongs to the header metadata. `customizeDescriptor` gets this set, not the
    /// package's descriptor.
    virtual Metadata::Structural::FileDescriptor* createMetadataSet(Metadata::PartitionMetadata& metadata) = 0;
    /// Shows a derived class the payload of each packet or line.
    virtual void processPayload(DataIO::Slice const& /*payload*/) {}

private:
    void readElement(DataIO::Chain& element);
    void readPacket(DataIO::Chain& element);
    DataIO::Chain readBytes(std::uint64_t size);

    DataIO::SliceReader reader_;
    bool inputFailed_ = false;
    bool endsInsideElement_ = false;
    std::unique_ptr<S436MMetadataCollector> collector_;
    Templates::Rational<int> editRate_;
    Templates::Rational<int> duration_ = -1;
    Templates::Rational<int> preChargeDuration_;
    int boundedEditUnitSize_ = 0;
};

} // namespace Quorvel::GenericContainer::S436M
