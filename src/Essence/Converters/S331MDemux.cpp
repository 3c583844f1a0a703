#include <Quorvel/Essence/Converters/S331MDemux.h>

#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/Essence/AES3/S331M/Element.h>
#include <Quorvel/Essence/Audio/Samples.h>
#include <Quorvel/KLV/Value.h>

#include <algorithm>
#include <utility>

namespace Quorvel::Essence::Converters {

using namespace AES3::S331M;

namespace {

constexpr std::size_t DECODED_SAMPLE_SIZE = 3;

/// Drops the lowest byte of every decoded sample.
void narrowTo16Bits(std::vector<std::uint8_t>& samples)
{
    std::size_t const count = samples.size() / DECODED_SAMPLE_SIZE;
    std::uint8_t const* in = samples.data();
    std::uint8_t* out = samples.data();
    for (std::size_t i = 0; i < count; ++i, in += DECODED_SAMPLE_SIZE)
        out = Audio::storeSample<2>(Audio::loadSample(in, DECODED_SAMPLE_SIZE), out);
    samples.resize(out - samples.data());
}

} // namespace

S331MDemux::S331MDemux(std::uint8_t channelsPerGroup) : channelsPerGroup_(channelsPerGroup)
{
    if (channelsPerGroup == 0 || NUMBER_OF_CHANNELS % channelsPerGroup != 0)
        QUORVEL_THROW(InvalidValue, "A group must have 1, 2, 4 or 8 channels.");
    groups_.resize(NUMBER_OF_CHANNELS / channelsPerGroup);
}

void S331MDemux::handleData(KLV::Value& element)
{
    while (!element.endOfStream()) {
        std::size_t const size = std::min<std::uint64_t>(expectedSize() - received_, element.remaining());
        element_.resize(std::max(element_.size(), received_ + size));
        element.readValue(&element_[received_], size);
        received_ += size;
        if (received_ == expectedSize())
            handleElement({element_.data(), std::exchange(received_, 0)});
    }
}

/// The size of the present element, as far as the bytes that have arrived tell it.
std::size_t S331MDemux::expectedSize() const
{
    return elementSize(received_ < ElementHeader::SIZE ? 0 : ElementHeader::parse(element_.data()).sampleCount);
}

void S331MDemux::handleElement(Bytes element)
{
    ElementHeader const header = ElementHeader::parse(element.data());
    Bytes const rows = element.subspan(ElementHeader::SIZE);
    if (rows.empty())
        return;
    if (validateChannelStatus_ && header.fvucpValid) {
        for (unsigned group = 0; group < groups_.size(); ++group)
            collectChannelStatus(rows, group * channelsPerGroup_, groups_[group].loader);
    }
    if (!std::exchange(formatsReported_, true))
        reportFormats();
    for (unsigned group = 0; group < groups_.size(); ++group) {
        decodeGroup(rows, group * channelsPerGroup_, header.channelValidFlags);
        if (isDeliveredAs16Bits(groups_[group]))
            narrowTo16Bits(samples_);
        DataIO::BorrowedDataSource source(samples_);
        KLV::Value value(source, samples_.size());
        handleGroupData(group, value);
    }
}

void S331MDemux::reportFormats()
{
    for (std::uint8_t index = 0; Group const& group : groups_) {
        if (group.loader.isComplete())
            handleGroupFormat(index++, group.status.samplingFrequency(), group.status.sourceWordLength());
        else
            handleGroupFormat(index++, 0, 0);
    }
}

void S331MDemux::decodeGroup(Bytes rows, unsigned firstChannel, std::uint8_t channelValidFlags)
{
    std::size_t const rowCount = rows.size() / ROW_SIZE;
    std::size_t const frameSize = channelsPerGroup_ * DECODED_SAMPLE_SIZE;
    bool const keepInvalid = ignoreValidChannelFlag_;
    samples_.resize(rowCount * frameSize);

    for (unsigned channel = firstChannel; channel < firstChannel + channelsPerGroup_; ++channel) {
        std::uint8_t const* const words = &rows[channel * WORD_SIZE];
        std::uint8_t* const out = &samples_[(channel - firstChannel) * DECODED_SAMPLE_SIZE];
        if (keepInvalid || (channelValidFlags >> channel & 1)) {
            for (std::size_t row = 0; row < rowCount; ++row)
                decodeSample(out + row * frameSize, words + row * ROW_SIZE, keepInvalid);
        } else {
            for (std::size_t row = 0; row < rowCount; ++row)
                Audio::storeSample<DECODED_SAMPLE_SIZE>(INVALID_SAMPLE, out + row * frameSize);
        }
    }
}

bool S331MDemux::isDeliveredAs16Bits(Group const& group) const
{
    bool const says16Bits = group.loader.isComplete() && group.status.sourceWordLength() == 16;
    return downQuantize_ && (says16Bits || forceBitsPerSample_ == 16);
}

} // namespace Quorvel::Essence::Converters
