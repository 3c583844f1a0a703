#pragma once

#include <Quorvel/GenericContainer/EssenceAnalyzer_impl.h>
#include <Quorvel/GenericContainer/MPEG/ESAudio/ESAudioEssenceAnalyzer.h>

namespace Quorvel::GenericContainer::Wave {

/// The implementation of the WAVE analyzer for MPEG audio, which leaves the work to the analyzer of that. Only the
/// inner analyzer reads ahead, so that it counts every frame whenever it is given its metadata.
class MPEGForwarder final : public EssenceAnalyzer_impl {
public:
    /// `sound` delivers the payload of the "data" chunk.
    MPEGForwarder(EssenceAnalyzer& owner, Templates::SharedPtr<DataIO::SliceSource> sound);

    EssenceAnalyzer const& mpeg() const { return mpeg_; }

    bool preload() override { return mpeg_.preload(); }
    bool done() override { return mpeg_.done(); }
    Types::UniversalLabel getUniversalLabel() const override { return mpeg_.universalLabel(); }
    bool isCBE() const override { return mpeg_.isCBE(); }
    int boundedEditUnitSize() const override { return hostBoundedSizeOr(mpeg_.boundedEditUnitSize()); }
    Templates::Rational<int> editRate() const override { return mpeg_.editRate(); }
    void editRate(Templates::Rational<int> const& rate) override { mpeg_.editRate(rate); }
    unsigned long long maximumToSkip() const override { return mpeg_.maximumToSkip(); }
    void maximumToSkip(unsigned long long byteCount) override { mpeg_.maximumToSkip(byteCount); }
    using EssenceAnalyzer_impl::wrappingScheme;
    void wrappingScheme(unsigned char scheme) override;

private:
    bool synchronize(unsigned long long, DataIO::SyncResult&) override { return mpeg_.nextEditUnit(frame_); }
    std::unique_ptr<DataIO::Slice> readHeader() override { return nullptr; }
    bool decodeHeader(DataIO::Slice const&) override { return true; }
    void readBody(DataIO::Chain& body) override { body.push_back(frame_.data); }
    bool validateBody(DataIO::Chain const&) override { return true; }
    Templates::Rational<int> calculateEditUnitDuration(DataIO::Chain const&) override { return frame_.duration; }
    void updateMetadata(DataIO::Chain const&) override {}
    bool setMetadataImpl(Metadata::PartitionMetadata& metadata, Metadata::Structural::SourcePackage* package,
        Metadata::Structural::MultipleDescriptor* multipleDescriptor, unsigned int trackNumber,
        unsigned int trackID) override;
    bool doFinalize() override { return mpeg_.finalize(); }

    MPEG::ESAudio::ESAudioEssenceAnalyzer mpeg_;
    EditUnit frame_;
};

} // namespace Quorvel::GenericContainer::Wave
