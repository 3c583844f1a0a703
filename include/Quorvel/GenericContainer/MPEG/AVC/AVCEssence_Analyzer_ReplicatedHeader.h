#pragma once

#include <Quorvel/GenericContainer/MPEG/AVC/AVCEssenceAnalyzer.h>

#include <memory>
#include <utility>

namespace Quorvel::GenericContainer::MPEG::AVC {

/// An analyzer for AVC-Intra that gives every frame the 512-byte parameter-set header. It keeps the header of the first
/// frame that has one, and puts it in front of each later frame that has none. Such a frame's own delimiter becomes an
/// empty filler NAL unit. Frames before the first header stay as they are.
///
/// An inner analyzer reads the stream, and the operations go to it. That is not so for `validate`,
/// `checkForParameterSetsPresenceAtIFrames` and `applicationSignalledRGBADescriptor`, which a host sets on
/// `getInternalEssenceAnalyzer()`. Index flags and descriptors describe the input.
class AVCEssence_Analyzer_ReplicatedHeader : public AVCEssenceAnalyzer {
public:
    /// Makes the inner analyzer from these arguments. Nothing is read.
    AVCEssence_Analyzer_ReplicatedHeader(
        Templates::SharedPtr<DataIO::SliceSource> source, unsigned char streamID, bool useAVCSubDescriptor);

    /// Throws InvalidFormat when the stream is not laid out so that the header can be moved without harm.
    bool nextEditUnit(EditUnit& unit) override;

    /// Replaces the inner analyzer with one that is not null. A header that was kept stays.
    void setInternalEssenceAnalyzer(Templates::SharedPtr<AVCEssenceAnalyzer> analyzer) { inner_ = std::move(analyzer); }
    /// Does the same, and takes over the analyzer.
    void setInternalEssenceAnalyzer(AVCEssenceAnalyzer* analyzer) { inner_.reset(analyzer); }
    Templates::SharedPtr<AVCEssenceAnalyzer> getInternalEssenceAnalyzer() const { return inner_; }

    /// Tells whether the frame begins with the delimiter of an intra picture that an SPS directly follows.
    static bool hasSPSHeader(DataIO::Chain const& frame);
    /// Replaces the first six bytes with an empty filler NAL unit. Throws InvalidFormat unless they are a delimiter or
    /// such a filler.
    static void substituteAUDforFiller(DataIO::Chain& frame);

    // These go to the inner analyzer.
    void editRate(Templates::Rational<int> const& rate) override { inner_->editRate(rate); }
    Templates::Rational<int> editRate() const override { return inner_->editRate(); }
    void maximumToSkip(unsigned long long byteCount) override { inner_->maximumToSkip(byteCount); }
    unsigned long long maximumToSkip() const override { return inner_->maximumToSkip(); }
    void boundedEditUnitSize(int size) override { inner_->boundedEditUnitSize(size); }
    int boundedEditUnitSize() const override { return inner_->boundedEditUnitSize(); }
    void setDuration(Templates::Rational<int> const& seconds) override { inner_->setDuration(seconds); }
    Templates::Rational<int> getDuration() const override { return inner_->getDuration(); }
    void setPreChargeDuration(Templates::Rational<int> const& seconds) override
    {
        inner_->setPreChargeDuration(seconds);
    }
    Templates::Rational<int> getPreChargeDuration() const override { return inner_->getPreChargeDuration(); }
    bool preload() override { return inner_->preload(); }
    bool setMetadata(Metadata::PartitionMetadata& metadata, Metadata::Structural::SourcePackage* package,
        unsigned int trackNumber, unsigned int trackID) override
    {
        return inner_->setMetadata(metadata, package, trackNumber, trackID);
    }
    bool done() override { return inner_->done(); }
    bool finalize() override { return inner_->finalize(); }
    Types::UniversalLabel universalLabel() const override { return inner_->universalLabel(); }
    bool isCBE() const override { return inner_->isCBE(); }
    bool containsTemporalDependencies() const override { return inner_->containsTemporalDependencies(); }
    Utils::TimeCode currentTimeCode() const override { return inner_->currentTimeCode(); }
    unsigned char itemTypeIdentifier() const override { return inner_->itemTypeIdentifier(); }
    unsigned char essenceElementType() const override { return inner_->essenceElementType(); }
    unsigned int requiredKAGSize() const override { return inner_->requiredKAGSize(); }
    void rp2027_2007_Constraints(bool enforce, bool forceRP2027SampledHeight) override
    {
        inner_->rp2027_2007_Constraints(enforce, forceRP2027SampledHeight);
    }
    bool rp2027_2007_Constraints() const override { return inner_->rp2027_2007_Constraints(); }
    void essenceContainerVersionNumber(unsigned char version) override
    {
        inner_->essenceContainerVersionNumber(version);
    }
    void wrappingScheme(unsigned char scheme) override { inner_->wrappingScheme(scheme); }
    void wrappingKind(WrappingKind kind) override { inner_->wrappingKind(kind); }
    bool throttling() const override { return inner_->throttling(); }
    void enableThrottling(bool enable) override { inner_->enableThrottling(enable); }
    void throttlingJumpSize(unsigned long long byteCount) override { inner_->throttlingJumpSize(byteCount); }
    unsigned long long throttlingJumpSize() const override { return inner_->throttlingJumpSize(); }
    void processParameterSetsOnce(bool once) override { inner_->processParameterSetsOnce(once); }
    bool processParameterSetsOnce() const override { return inner_->processParameterSetsOnce(); }
    void stripMultipleSPSPPSHeaderData(bool strip) override { inner_->stripMultipleSPSPPSHeaderData(strip); }

private:
    void keepHeader(DataIO::Chain& frame);
    void restoreHeader(DataIO::Chain& frame) const;

    Templates::SharedPtr<AVCEssenceAnalyzer> inner_;
    /// This is null until a frame has had a header. All later frames get views on it.
    std::unique_ptr<DataIO::Slice> header_;
};

} // namespace Quorvel::GenericContainer::MPEG::AVC
