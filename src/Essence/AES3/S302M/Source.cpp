#include <Quorvel/Essence/AES3/S302M/Source.h>

#include <Quorvel/DataIO/NewSlice.h>
#include <Quorvel/Essence/AES3/Bursts.h>
#include <Quorvel/Essence/AES3/ChannelStatusLoader.h>
#include <Quorvel/Essence/AES3/S302M/PacketReader.h>
#include <Quorvel/Essence/AES3/S302M/SamplePair.h>
#include <Quorvel/Essence/EditRates.h>
#include <Quorvel/Essence/Wave/FormatChunks.h>

#include <algorithm>
#include <optional>

namespace Quorvel::Essence::AES3::S302M {

namespace {

std::unique_ptr<DataIO::Slice> decode(Packet const& packet)
{
    std::unique_ptr<DataIO::Slice> pcm;
    withPairCodec(packet.header, [&]<typename Codec>(Codec) {
        std::uint64_t const pairs = packet.frames->size() / Codec::SIZE;
        pcm = DataIO::newSlice(pairs * 2 * Codec::PCM_SAMPLE_SIZE);
        std::uint8_t const* in = packet.frames->data();
        std::uint8_t* out = pcm->data();
        for (std::uint64_t i = 0; i < pairs; ++i, in += Codec::SIZE) {
            SamplePair const pair = Codec::decode(in);
            out = Audio::storeSample<Codec::PCM_SAMPLE_SIZE>(pair.first.sample, out);
            out = Audio::storeSample<Codec::PCM_SAMPLE_SIZE>(pair.second.sample, out);
        }
    });
    return pcm;
}

/// Gives the first status block of a channel, counted from 0, if the packet holds all of it.
std::optional<ChannelStatus> collectChannelStatus(Packet const& packet, unsigned channel)
{
    ChannelStatus status;
    ChannelStatusLoader loader(status);
    withPairCodec(packet.header, [&]<typename Codec>(Codec) {
        std::uint64_t const stride = frameSize(packet.header);
        std::uint64_t const size = packet.frames->size();
        for (std::uint64_t at = channel / 2 * Codec::SIZE; at < size && !loader.isComplete(); at += stride) {
            SamplePair const pair = Codec::decode(packet.frames->data() + at);
            loader.push(pair.blockStart, (channel % 2 == 0 ? pair.first : pair.second).channelStatus);
        }
    });
    return loader.isComplete() ? std::optional(status) : std::nullopt;
}

void takeChannelStatus(ChannelStatus const& status, AES3Info& info)
{
    info.samplingFrequency = status.samplingFrequency();
    info.lockIndication = status.lockIndication();
    info.useOfAuxiliarySampleBits = status.useOfAuxiliarySampleBits();
    info.channelMode = status.channelMode();
    info.audioSignalEmphasis = status.audioSignalEmphasis();
    info.channelStatusData = status.data();
}

/// The last channel that has a whole status block in the packet speaks for all.
AES3Info describe(Packet const& packet, DataIO::Slice const& pcm)
{
    AES3Info info;
    info.bitsPerSample = packet.header.bitsPerSample();
    info.numberOfChannels = packet.header.numberOfChannels();
    info.blockAlign = static_cast<std::uint8_t>(info.numberOfChannels * Wave::bytesPerSample(info.bitsPerSample));
    info.samplingFrequency = AES3_SAMPLE_RATE;
    for (unsigned channel = 0; channel < info.numberOfChannels; ++channel) {
        if (auto const status = collectChannelStatus(packet, channel))
            takeChannelStatus(*status, info);
    }
    info.dataType = findBurstDataType({pcm.data(), pcm.size()}, info.bitsPerSample);
    return info;
}

/// Looks for a burst in the sound of the first packet and of those behind it, since a stream may begin within a burst.
std::uint8_t findDataType(DataIO::Chain sound, AES3Info const& info, PacketReader& following)
{
    // Dolby E for pictures at 23.976 Hz has the longest bursts. Behind one comes the preamble of the next.
    constexpr std::uint64_t MOST_FRAMES = 2002 + 4;
    std::uint64_t const frameSize = (info.bitsPerSample + 4u) * info.numberOfChannels / 8;
    PacketReader packets = following.lookAhead(MOST_FRAMES * (Header::size() + frameSize));
    try {
        std::optional<Packet> packet;
        while (sound.size() < MOST_FRAMES * info.blockAlign && (packet = packets.next()))
            sound.push_back(decode(*packet));
    } catch (Exceptions::InvalidFormat const&) {
        // The host learns of a bad packet when it comes to it.
    }
    auto const pcm = sound.makeSlice(0, sound.size());
    return findBurstDataType({pcm->data(), pcm->size()}, info.bitsPerSample);
}

} // namespace

Source::Source(Templates::SharedPtr<DataIO::SliceSource> packets)
    : packets_(std::make_unique<PacketReader>(std::move(packets)))
{
}

Source::~Source() = default;

bool Source::preload() { return isValid(); }

AES3Info const& Source::info() const
{
    if (!isValid())
        QUORVEL_THROW(InvalidFormat, "Trying to get info for a file with an invalid format");
    return info_;
}

std::unique_ptr<DataIO::Slice> Source::read(std::uint64_t)
{
    return hasDecodedSound() ? decoded_.pop_front() : std::make_unique<DataIO::Slice>();
}

std::uint64_t Source::readSamples(std::uint64_t sampleCount, DataIO::Chain& out)
{
    std::uint64_t delivered = 0;
    while (delivered < sampleCount && hasDecodedSound()) {
        std::uint64_t const count = std::min(sampleCount - delivered, decoded_.size() / info_.blockAlign);
        decoded_.chopBegin(count * info_.blockAlign, out);
        delivered += count;
    }
    return delivered;
}

bool Source::endOfStream() const { return state_ == State::Invalid || (decoded_.empty() && packets_->endOfStream()); }

bool Source::endedInMidstream() const { return isValid() && decoded_.empty() && packets_->endedInMidstream(); }

std::uint64_t Source::absoluteOffset() const { return packets_->absoluteOffset(); }

std::uint64_t Source::skip(std::uint64_t size) { return packets_->skip(size); }

bool Source::isValid() const
{
    if (state_ == State::Unloaded) {
        try {
            state_ = loadFirstPacket() ? State::Valid : State::Invalid;
        } catch (Exceptions::InvalidFormat const&) {
            state_ = State::Invalid;
        }
        if (state_ == State::Valid && info_.dataType == AES3Info::NO_DATA_TYPE)
            info_.dataType = findDataType(decoded_.clone(), info_, *packets_);
    }
    return state_ == State::Valid;
}

bool Source::loadFirstPacket() const
{
    std::optional<Packet> const packet = packets_->next();
    if (!packet || !packet->isWhole())
        return false;
    auto pcm = decode(*packet);
    info_ = describe(*packet, *pcm);
    decoded_.push_back(std::move(pcm));
    return true;
}

/// Decodes the next packet when the last one is used up.
bool Source::hasDecodedSound()
{
    if (isValid() && decoded_.empty()) {
        if (std::optional<Packet> const packet = packets_->next())
            decoded_.push_back(decode(*packet));
    }
    return !decoded_.empty();
}

} // namespace Quorvel::Essence::AES3::S302M
