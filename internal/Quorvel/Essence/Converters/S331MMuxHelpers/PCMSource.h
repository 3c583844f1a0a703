#pragma once

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Essence/AES3/ChannelStatusDumper.h>
#include <Quorvel/Essence/Converters/S331MMuxHelpers/EssenceSource.h>
#include <Quorvel/Essence/Wave/Chunks.h>

namespace Quorvel::Essence::Converters::S331MMuxHelpers {

/// An input of interleaved little-endian PCM, to which it adds a channel status. The format must have been checked.
class PCMSource final : public EssenceSource {
public:
    PCMSource(Templates::SharedPtr<DataIO::SliceSource> pcm, Wave::FormatPCMChunk const& format,
        std::uint16_t validBitsPerSample);

private:
    std::unique_ptr<DataIO::Slice> loadFrames() override;
    void encode(std::uint8_t const* frames, std::uint64_t count, std::uint8_t* words, unsigned firstChannel) override;

    DataIO::SliceReader reader_;
    AES3::ChannelStatus status_;
    AES3::ChannelStatusDumper statusBits_{status_};
};

} // namespace Quorvel::Essence::Converters::S331MMuxHelpers
