/*
 * Splits SMPTE 331M elements into groups of channels and hands the decoded samples of each group
 * to a handler. handleData gathers an element in element_ through receive, over several calls if
 * need be, and deliver then serves the groups in order. The counters of bytes received, groups
 * served and bytes served outlive a call, so that after a handler has thrown, a call with the same
 * value goes on where the last one stopped.
 */
#include <Quorvel/Essence/Converters/S331MDemux.h>

#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/Essence/AES3/S331M/Element.h>
#include <Quorvel/Essence/Audio/Samples.h>
#include <Quorvel/KLV/ReadRest.h>
#include <Quorvel/KLV/Value.h>

#include <algorithm>

namespace Quorvel::Essence::Converters {

using namespace AES3::S331M;

namespace {

constexpr std::size_t DECODED_SAMPLE_SIZE = 3;

/// Drops the lowest byte of every decoded sample.
void narrowTo16Bits(std::vector<std::uint8_t>& samples)
{
    // Works in place, which is possible because two bytes are written for three read, so out never
    // overtakes in. Two samples shrink from 6 bytes to 4.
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
    // The groups must cover the eight channels evenly: 2 gives four groups, while 3 leaves a
    // remainder of 2 and is refused.
    if (channelsPerGroup == 0 || NUMBER_OF_CHANNELS % channelsPerGroup != 0)
        QUORVEL_THROW(InvalidValue, "A group must have 1, 2, 4 or 8 channels.");
    groups_.resize(NUMBER_OF_CHANNELS / channelsPerGroup);
}

void S331MDemux::handleData(KLV::Value& element)
{
    // A value that stands exactly where the last call left off is taken as a second try.
    bool const isRepeated = element.absoluteOffset() == valuePosition_ && element.remaining() == valueRest_;
    // A call that read its value to the end leaves no rest and no complete element. Either one
    // therefore shows that the last call was broken off, and if another value comes now, the
    // half-served element is dropped.
    bool const hasFailed = valueRest_ > 0 || isComplete();
    if (hasFailed && !isRepeated)
        beginElement();
    valueRest_ = element.remaining();
    do {
        valuePosition_ = element.absoluteOffset();
        // Delivery comes before the next receive, so an element left complete by a throwing
        // handler is served first.
        if (isComplete()) {
            deliver();
            beginElement();
        }
    } while (receive(element));
}

/// The size of the present element, as far as the bytes that have arrived tell it.
std::size_t S331MDemux::expectedSize() const
{
    // Until the header is whole, a sample count of 0 stands in, so receive does not read into the
    // rows before it knows their number.
    return elementSize(received_ < ElementHeader::SIZE ? 0 : ElementHeader::parse(element_.data()).sampleCount);
}

S331MDemux::Bytes S331MDemux::rows() const { return Bytes(element_).first(received_).subspan(ElementHeader::SIZE); }

void S331MDemux::beginElement()
{
    received_ = 0;
    groupsServed_ = 0;
    bytesServed_ = 0;
}

/// Reads as much of the present element as the value has at hand. Returns false when all of the value has been read.
bool S331MDemux::receive(KLV::Value& value)
{
    std::size_t const size = std::min<std::uint64_t>(expectedSize() - received_, value.remaining());
    // The buffer grows but never shrinks, so received_ and not element_.size() tells how much of
    // it belongs to the present element.
    element_.resize(std::max(element_.size(), received_ + size));
    std::uint64_t const got = KLV::readSome(value, element_.data() + received_, size);
    received_ += got;
    valueRest_ -= got;
    // Done once, as the element completes, and not in deliver, which can run again for the same
    // element and would load the status bits twice.
    if (isComplete() && validateChannelStatus_ && ElementHeader::parse(element_.data()).fvucpValid) {
        for (unsigned group = 0; group < groups_.size(); ++group)
            collectChannelStatus(rows(), group * channelsPerGroup_, groups_[group].loader);
    }
    return got > 0;
}

/// Hands the present element to the groups that have not had it yet.
void S331MDemux::deliver()
{
    if (rows().empty())
        return;
    // The counter moves on after the handler returns, so a format whose handler threw is reported
    // again, and one that was accepted is not.
    for (; formatsReported_ < groups_.size(); ++formatsReported_)
        reportFormat(formatsReported_);
    for (; groupsServed_ < groups_.size(); ++groupsServed_, bytesServed_ = 0)
        deliverTo(groupsServed_);
}

void S331MDemux::reportFormat(unsigned group)
{
    bool const isKnown = groups_[group].loader.isComplete();
    AES3::ChannelStatus const& status = groups_[group].status;
    handleGroupFormat(static_cast<std::uint8_t>(group), isKnown ? status.samplingFrequency() : 0,
        isKnown ? status.sourceWordLength() : 0);
}

void S331MDemux::deliverTo(unsigned group)
{
    decodeGroup(rows(), group * channelsPerGroup_, ElementHeader::parse(element_.data()).channelValidFlags);
    if (isDeliveredAs16Bits(groups_[group]))
        narrowTo16Bits(samples_);
    // A second try decodes the group afresh and then seeks past the bytes that the handler has
    // already taken.
    DataIO::BorrowedDataSource source(samples_);
    source.seek(bytesServed_);
    KLV::Value value(source, source.remaining());
    try {
        handleGroupData(group, value);
    } catch (...) {
        bytesServed_ = value.absoluteOffset();
        throw;
    }
}

void S331MDemux::decodeGroup(Bytes rows, unsigned firstChannel, std::uint8_t channelValidFlags)
{
    std::size_t const rowCount = rows.size() / ROW_SIZE;
    std::size_t const frameSize = channelsPerGroup_ * DECODED_SAMPLE_SIZE;
    bool const keepInvalid = ignoreValidChannelFlag_;
    samples_.resize(rowCount * frameSize);

    for (unsigned channel = firstChannel; channel < firstChannel + channelsPerGroup_; ++channel) {
        // deliver returns early when there are no rows, so there is a first row to index here.
        std::uint8_t const* const words = &rows[channel * WORD_SIZE];
        std::uint8_t* const out = &samples_[(channel - firstChannel) * DECODED_SAMPLE_SIZE];
        // Bit n of the flags belongs to channel n: with flags of 5, channels 0 and 2 are decoded
        // and the others get INVALID_SAMPLE.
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
