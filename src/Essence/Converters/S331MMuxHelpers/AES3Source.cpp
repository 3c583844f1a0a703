/*
 * Serves SMPTE 302M packets as an input of the 331M multiplexer. create peeks at the first header
 * to learn the channels and sample size, loadFrames passes on the frames of one packet at a time,
 * and encode turns each sample pair into two neighbouring 331M words, with their status, user and
 * validity bits kept.
 */
#include <Quorvel/Essence/Converters/S331MMuxHelpers/AES3Source.h>

#include <Quorvel/Essence/AES3/S302M/SamplePair.h>
#include <Quorvel/Essence/AES3/S331M/Element.h>

#include <utility>

namespace Quorvel::Essence::Converters::S331MMuxHelpers {

namespace S302M = AES3::S302M;

namespace {

std::uint8_t* encodeSubframe(std::uint8_t* out, S302M::Subframe const& subframe, unsigned channel, bool blockStart)
{
    return AES3::S331M::encodeSample(out, subframe.sample, static_cast<std::uint8_t>(channel), blockStart,
        subframe.channelStatus, subframe.user, subframe.invalid);
}

} // namespace

std::unique_ptr<AES3Source> AES3Source::create(Templates::SharedPtr<DataIO::SliceSource> packets)
{
    auto reader = std::make_unique<S302M::PacketReader>(std::move(packets));
    // Peeking leaves the first packet for loadFrames. Without a header the sample size is given as
    // 0, which InputList accepts next to any other size.
    std::optional<S302M::Header> const header = reader->peekHeader();
    return std::unique_ptr<AES3Source>(
        new AES3Source(std::move(reader), header.value_or(S302M::Header()), header ? header->bitsPerSample() : 0));
}

AES3Source::AES3Source(
    std::unique_ptr<S302M::PacketReader> packets, S302M::Header const& header, unsigned bitsPerSample)
    : EssenceSource(header.numberOfChannels(), bitsPerSample, S302M::frameSize(header)),
      packets_(std::move(packets)),
      header_(header)
{
}

std::unique_ptr<DataIO::Slice> AES3Source::loadFrames()
{
    std::optional<S302M::Packet> packet = packets_->next();
    if (!packet)
        return nullptr;
    // EssenceSource::fill takes whole frames only. A rest smaller than one frame would give it a
    // count of 0 while frames still seem to be at hand, and its loop would not end.
    if (packet->header.audioPacketSize() % frameSize() != 0) {
        QUORVEL_THROW(
            InvalidFormat, "A AES packet contains a number of bytes that is not a multiple of the sample size.");
    }
    return std::move(packet->frames);
}

void AES3Source::encode(std::uint8_t const* frames, std::uint64_t count, std::uint8_t* words, unsigned firstChannel)
{
    // The loop below writes one pair for each row, so other channel counts are refused.
    if (numberOfChannels() != 2)
        QUORVEL_THROW(InvalidFormat, "AES3 has invalid bytes per Sample");
    S302M::refuse20Bits(bitsPerSample());
    S302M::withPairCodec(header_, [=]<typename Codec>(Codec) {
        for (std::uint64_t row = 0; row < count; ++row) {
            S302M::SamplePair const pair = Codec::decode(frames + row * Codec::SIZE);
            std::uint8_t* out = words + row * AES3::S331M::ROW_SIZE;
            // encodeSubframe returns the position after the word it wrote, which is where the
            // second channel belongs.
            out = encodeSubframe(out, pair.first, firstChannel, pair.blockStart);
            encodeSubframe(out, pair.second, firstChannel + 1, pair.blockStart);
        }
    });
}

} // namespace Quorvel::Essence::Converters::S331MMuxHelpers
