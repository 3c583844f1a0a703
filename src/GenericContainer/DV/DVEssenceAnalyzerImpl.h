#pragma once

#include <Quorvel/GenericContainer/DV/DVEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/DV/DVParameters.h>
#include <Quorvel/GenericContainer/EssenceAnalyzer_impl.h>

#include <memory>
#include <optional>
#include <vector>

namespace Quorvel::GenericContainer::DV {

/// The hooks of the state machine read one channel frame, and `nextBlock` gathers those of a picture.
class DVEssenceAnalyzer::Impl : public EssenceAnalyzer_impl {
public:
    Impl(EssenceAnalyzer& owner, Templates::SharedPtr<DataIO::SliceSource> source, DVListener* listener);

    Types::UniversalLabel getUniversalLabel() const override;
    bool isCBE() const override { return true; }
    int boundedEditUnitSize() const override;
    Utils::TimeCode currentTimeCode() const override { return info_.getTimecode(); }
    using EssenceAnalyzer_impl::editRate;
    void editRate(Templates::Rational<int> const& rate) override;
    using EssenceAnalyzer_impl::wrappingScheme;
    void wrappingScheme(unsigned char scheme) override;

    DVInfo const& info() const { return info_; }

    // The facade sets these options.
    Aspect_Ratio forcedAspectRatio = ASPECT_FROM_STREAM;
    bool ignoreAudio = false;
    bool markAudioAsInvalid = false;
    DVSoundListener* soundListener = nullptr;

private:
    /// The sound of one channel frame. The PCM is null without a sound listener.
    struct Sound {
        AudioFormat format;
        unsigned int channelPair;
        std::unique_ptr<DataIO::Slice> pcm;
    };

    /// What has been read of a picture.
    struct Picture {
        DataIO::Chain bytes;
        unsigned int channelFrames = 0;
        std::vector<Sound> sounds;
    };

    bool nextBlock(unsigned long long maxSkip, EditUnit& unit) override;
    void reliquishCache(EditUnit& unit) override;
    void announceSound(std::vector<Sound>& sounds);
    void tellListener();

    bool synchronize(unsigned long long maxSkip, DataIO::SyncResult& result) override;
    bool standsAtChannelFrame();
    std::unique_ptr<DataIO::Slice> readHeader() override;
    bool decodeHeader(DataIO::Slice const& header) override;
    void readBody(DataIO::Chain& body) override;
    bool validateBody(DataIO::Chain const& channelFrame) override;
    Utils::TimeCode decodeTimecode(DataIO::Slice const&, DataIO::Chain const&) override { return currentTimeCode(); }

    std::unique_ptr<MetadataBuilder> makeCollector(MetadataBuilder::Setup const& setup) override;
    void updateMetadata(DataIO::Chain const&) override;

    void parseChannel(ChannelFrame const& frame);
    void determineEditRate(ChannelFrame const& frame);
    void useEditRate(Templates::Rational<int> const& rate);
    std::optional<Sound> parseSound(ChannelFrame const& frame) const;
    std::uint64_t channelFrameSize() const { return info_.getSequencesPerChannel() * DIF_SEQUENCE_SIZE; }
    unsigned int channelFramesPerPicture() const;

    DVListener* listener_;
    bool listenerHasHeard_ = false;
    DataIO::SyncWordFinder finder_;
    DVInfo info_;
    bool hasReadPicture_ = false;

    // These members belong to the channel frame that was read last. The header is as the source has it.
    HeaderBlock header_;
    std::optional<Sound> sound_;

    /// The rate that the host has offered last, or 0.
    Templates::Rational<int> hostRate_;
    /// The stream has left the rate to the host, which has offered none yet.
    bool hostRatePending_ = false;
};

} // namespace Quorvel::GenericContainer::DV
