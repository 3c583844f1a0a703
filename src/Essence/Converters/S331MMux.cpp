/*
 * Builds SMPTE 331M elements from AES3, wave and PCM streams, one element for each edit unit.
 * Adding a stream records only how to open it; the first endOfStream or read opens them in order
 * through an InputList, which checks and pairs them. Each read then lets the inputs fill their
 * channels side by side, and the stream ends when one input has no frames left.
 */
#include <Quorvel/Essence/Converters/S331MMux.h>

#include <Quorvel/DataIO/GuardInput.h>
#include <Quorvel/DataIO/NewSlice.h>
#include <Quorvel/Essence/AES3/S331M/Element.h>
#include <Quorvel/Essence/Converters/S331MMuxHelpers/InputList.h>

#include <algorithm>
#include <utility>

namespace Quorvel::Essence::Converters {

namespace S331M = AES3::S331M;
using S331MMuxHelpers::InputList;
using Templates::SharedPtr;

S331MMux::S331MMux(Templates::Rational<int> const& editRate) : sampleCounts_(AES3_SAMPLE_RATE, editRate)
{
    // The element header stores the sample count in 16 bits, so the largest count of the cycle is
    // checked here and the cast in makeElement loses nothing.
    if (!std::in_range<std::uint16_t>(sampleCounts_.maximumSampleCount()))
        QUORVEL_THROW(InvalidValue, "A SMPTE 331M element cannot hold the samples of an edit unit at this rate.");
}

S331MMux::~S331MMux() = default;

void S331MMux::addAES3Stream(SharedPtr<DataIO::SliceSource> source)
{
    add([source](InputList& inputs) { inputs.addAES3(source); });
}

void S331MMux::addWaveStream(SharedPtr<DataIO::SliceSource> source)
{
    add([source](InputList& inputs) { inputs.addWave(source); });
}

void S331MMux::addPCMStream(SharedPtr<DataIO::SliceSource> source, std::uint16_t bitsPerSample,
    std::uint16_t validBitsPerSample, std::uint16_t numberOfChannels, std::uint32_t samplingFrequency,
    std::uint16_t blockAlign)
{
    Wave::FormatPCMChunk format;
    format.numberOfChannels = numberOfChannels;
    format.samplesPerSecond = samplingFrequency;
    format.numberBlockAlign = blockAlign;
    format.bitsPerSample = bitsPerSample;
    // Captures by value, because the lambda runs after this call has returned.
    add([=](InputList& inputs) { inputs.addPCM(source, format, validBitsPerSample); });
}

std::unique_ptr<DataIO::Slice> S331MMux::read(std::uint64_t)
{
    // This call also opens the inputs, so makeElement relies on it having come first.
    if (endOfStream())
        return std::make_unique<DataIO::Slice>();
    return DataIO::guardInput(inputFailed_, [this] { return makeElement(); });
}

std::unique_ptr<DataIO::Slice> S331MMux::makeElement()
{
    S331M::ElementHeader header;
    header.fvucpValid = true;
    header.sequenceCount = sampleCounts_.sequenceCount();
    header.sampleCount = static_cast<std::uint16_t>(sampleCounts_.currentSampleCount());

    auto element = DataIO::newSlice(S331M::elementSize(header.sampleCount));
    std::uint8_t* const rows = element->data() + S331M::ElementHeader::SIZE;
    unsigned channels = 0;
    for (auto const& input : inputs_) {
        input->fill(rows, header.sampleCount, channels);
        channels += input->numberOfChannels();
    }
    // Channels without an input still need words, or their part of the new slice would be left
    // unwritten.
    S331MMuxHelpers::fillInvalidSilence(rows, header.sampleCount, channels, S331M::NUMBER_OF_CHANNELS);
    // Four channels give (1 << 4) - 1 = 15, which sets the low four bits. The header is serialized
    // after the loop because the channel count is not known earlier.
    header.channelValidFlags = static_cast<std::uint8_t>((1u << channels) - 1);
    header.serialize(element->data());

    // Moves on only after the header has taken its sequence and sample counts from the present
    // element.
    sampleCounts_.nextElement();
    bytesProduced_ += element->size();
    return element;
}

// Makes one whole element and drops it, whatever the count, and gives 0 at the end of the stream.
std::uint64_t S331MMux::skip(std::uint64_t count) { return read(count)->size(); }

bool S331MMux::endOfStream() const
{
    return DataIO::guardInput(inputFailed_, [this] {
        if (state_ == State::Collecting)
            openInputs();
        auto const hasEnded = [](auto const& input) { return !input->hasFrames(); };
        return state_ == State::Failed || std::any_of(inputs_.begin(), inputs_.end(), hasEnded);
    });
}

void S331MMux::add(OpenStream stream)
{
    if (streams_.size() == MAXIMUM_NUMBER_OF_SOURCES)
        QUORVEL_THROW(OperationNotAllowed, "Trying do add more sources than allowed in S331Mux.");
    streams_.push_back(std::move(stream));
}

void S331MMux::openInputs() const
{
    state_ = State::Failed; // Opening consumes the streams' headers, so it cannot be tried again.
    InputList list;
    for (OpenStream const& open : streams_)
        open(list);
    // finish throws if a mono stream is left over, and state_ then stays Failed, which endOfStream
    // reports as the end.
    inputs_ = list.finish();
    state_ = State::Open;
}

} // namespace Quorvel::Essence::Converters
