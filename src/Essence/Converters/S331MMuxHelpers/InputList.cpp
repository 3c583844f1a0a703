/*
 * Checks the streams given to the 331M multiplexer and turns them into inputs in channel order. A
 * wave stream has its header read and goes on as PCM. PCM of several channels is appended at once,
 * while a mono stream waits in unpairedMono_ until the next one is mixed with it into a stereo
 * stream. append keeps the limits that hold for all inputs, and finish comes last because it moves
 * the list out.
 */
#include <Quorvel/Essence/Converters/S331MMuxHelpers/InputList.h>

#include <Quorvel/Essence/AES3/S331M/Element.h>
#include <Quorvel/Essence/Converters/PCMAudioChannelMixer.h>
#include <Quorvel/Essence/Converters/S331MMuxHelpers/AES3Source.h>
#include <Quorvel/Essence/Converters/S331MMuxHelpers/PCMSource.h>
#include <Quorvel/Essence/Converters/S331MMuxHelpers/PCMWaveReader.h>
#include <Quorvel/Essence/EditRates.h>
#include <Quorvel/Essence/Wave/FormatChunks.h>
#include <Quorvel/Templates/SafeCast.h>

#include <utility>

namespace Quorvel::Essence::Converters::S331MMuxHelpers {

using Templates::SharedPtr;

void InputList::addAES3(SharedPtr<DataIO::SliceSource> packets)
{
    // Appending now would put these channels ahead of the mono stream that was added before them.
    if (unpairedMono_)
        QUORVEL_THROW(OperationNotAllowed, "A pair of mono audio channels must be provided prior to aes3 essence.");
    append(AES3Source::create(std::move(packets)));
}

void InputList::addWave(SharedPtr<DataIO::SliceSource> wave)
{
    SharedPtr<PCMWaveReader> const reader(new PCMWaveReader(std::move(wave)));
    // format() is filled in by preload, so this must come before it is used. The same reader then
    // serves as the source of the sound.
    if (!reader->preload())
        QUORVEL_THROW(InvalidFormat, "Unable to read Wave header from stream.");
    // PCMWaveReader accepts A-law as a format, so it has to be refused here.
    if (reader->format().formatTag == Wave::FORMAT_TAG_ALAW)
        QUORVEL_THROW(InvalidFormat, "SMPTE 331M elements cannot carry A-law sound.");
    addPCM(reader, reader->format(), reader->validBitsPerSample());
}

void InputList::addPCM(
    SharedPtr<DataIO::SliceSource> pcm, Wave::FormatPCMChunk format, std::uint16_t validBitsPerSample)
{
    format = Wave::checkedPCMFormat(format);
    PCMStream const stream{std::move(pcm), format, Wave::effectiveValidBits(validBitsPerSample, format.bitsPerSample)};
    if (format.numberOfChannels > 1) {
        if (unpairedMono_) {
            QUORVEL_THROW(OperationNotAllowed,
                "A pair of mono audio channels must be provided prior to multiple audio channels.");
        }
        append(stream);
    } else if (unpairedMono_) {
        // The waiting stream goes first and so gets the lower channel number.
        append(paired(*unpairedMono_, stream));
        unpairedMono_.reset();
    } else {
        unpairedMono_ = stream;
    }
}

std::vector<std::unique_ptr<EssenceSource>> InputList::finish()
{
    if (unpairedMono_)
        QUORVEL_THROW(OperationNotAllowed, "Mono audio channels must always be provided in pairs.");
    return std::move(inputs_);
}

InputList::PCMStream InputList::paired(PCMStream const& first, PCMStream const& second)
{
    Wave::FormatPCMChunk format = first.format;
    // The pair is described by a single format, so both streams must agree in each property it
    // states.
    if (second.format.bitsPerSample != format.bitsPerSample ||
        second.format.numberBlockAlign != format.numberBlockAlign)
        QUORVEL_THROW(OperationNotAllowed, "Trying to add mono channels with different sampling bits.");
    if (second.validBitsPerSample != first.validBitsPerSample)
        QUORVEL_THROW(OperationNotAllowed, "Trying to add mono channels with different valid sampling bits.");
    if (second.format.samplesPerSecond != format.samplesPerSecond)
        QUORVEL_THROW(OperationNotAllowed, "Trying to add mono channels with different sampling frequency.");

    SharedPtr<PCMAudioChannelMixer> const mixer(new PCMAudioChannelMixer);
    for (auto const& source : {first.source, second.source}) {
        // format still describes one mono stream here; it is changed to that of the pair only
        // after both have been added.
        mixer->addSource(source, format.bitsPerSample, first.validBitsPerSample, format.numberOfChannels,
            format.samplesPerSecond, format.numberBlockAlign);
    }
    format.numberOfChannels = 2;
    // Two streams of 3 bytes a frame give 6. The cast throws when the doubled value does not fit
    // 16 bits, as with 40000.
    format.numberBlockAlign =
        Templates::safeCast<std::uint16_t, Exceptions::InvalidFormat>(2 * format.numberBlockAlign);
    return {mixer, format, first.validBitsPerSample};
}

void InputList::append(PCMStream const& stream)
{
    if (static_cast<int>(stream.format.samplesPerSecond) != AES3_SAMPLE_RATE)
        QUORVEL_THROW(InvalidFormat, "SMPTE 331M elements carry sound of 48 kHz only.");
    append(std::make_unique<PCMSource>(stream.source, stream.format, stream.validBitsPerSample));
}

void InputList::append(std::unique_ptr<EssenceSource> input)
{
    // Mono streams arrive here already paired, so an odd count comes from a stream that has
    // several channels itself.
    if (input->numberOfChannels() % 2 != 0)
        QUORVEL_THROW(OperationNotAllowed, "An input of several channels must have an even number of them.");
    numberOfChannels_ += input->numberOfChannels();
    if (numberOfChannels_ > AES3::S331M::NUMBER_OF_CHANNELS)
        QUORVEL_THROW(OperationNotAllowed, "SMPTE 331M elements carry at most eight channels.");
    // A size of 0 means unknown, and the first known size sets the rule. After inputs of 0 and 24
    // bits, bitsPerSample_ is 24, and one of 16 is refused. For PCM the valid bits are compared,
    // not those of the container.
    if (bitsPerSample_ == 0)
        bitsPerSample_ = input->bitsPerSample();
    if (input->bitsPerSample() != 0 && input->bitsPerSample() != bitsPerSample_)
        QUORVEL_THROW(InvalidFormat, "Trying to multiplex AES sources with different number of bits per sample");
    inputs_.push_back(std::move(input));
}

} // namespace Quorvel::Essence::Converters::S331MMuxHelpers
