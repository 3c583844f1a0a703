/*
 * Brings the sound of WAVE files into one WAVE file, or beside MPEG-2 pictures into a D-10 file.
 * Both ways read through WaveFile, which stands at the first byte of the sound once it is
 * constructed. writeSound checks the headers of the parts before it opens the output, then copies
 * part after part in small pieces and corrects the header at the end. wrapD10 turns each file into
 * a stream that goes on with silence, lets the pictures decide where the sound ends, and compares
 * the lengths once the wrapping is done. durationOf measures pictures by reading them through.
 */
#include "Sound.h"

#include "parts/BroadcastExtension.h"
#include "parts/PulledSource.h"
#include "parts/Slices.h"
#include "parts/WatchedAnalyzer.h"
#include "parts/WaveHeader.h"

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Essence/Converters/S331MMux.h>
#include <Quorvel/Essence/Converters/S331MMuxHelpers/PCMWaveReader.h>
#include <Quorvel/GenericContainer/AES3/AES3EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/MPEG2Video/MPEG2VideoEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/Multiplexer/SystemItemGenerator.h>
#include <Quorvel/Metadata/Structural/Wrappings.h>
#include <Quorvel/Utils/Text.h>

#include <algorithm>
#include <limits>
#include <memory>
#include <numeric>
#include <stdexcept>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::GenericContainer;

// WAVE files

namespace {

/// A WAVE file whose next byte is the first of its sound.
class WaveFile final : public Essence::Converters::S331MMuxHelpers::PCMWaveReader {
public:
    explicit WaveFile(std::wstring const& path)
        : PCMWaveReader(openFile(path.c_str())),
          name(Utils::wstringToString(path))
    {
        // The order matters: preload() reads the header, and the sample size is computed from it.
        if (!preload() || sampleSize() < 2 || sampleSize() > 4)
            throw std::runtime_error(name + " has no PCM of 16 to 32 bits.");
        gotoNextDataChunk();
    }

    // The bytes that a sample occupies, not its valid bits. 20-bit stereo in blocks of 6 bytes
    // gives 3.
    int sampleSize() const { return numberBlockAlign() / numberOfChannels(); }
    // A rest smaller than a block is dropped. At 48000 Hz with blocks of 4 bytes, 192000 bytes are
    // 48000 sample frames, which is 1 second.
    Seconds duration(std::uint64_t bytes) const
    {
        return Seconds(static_cast<long long>(bytes / numberBlockAlign()), samplesPerSecond());
    }
    /// The header promises more sound than the file has.
    bool isCutShort() const { return dataSize() != Essence::Wave::UNKNOWN_CHUNK_SIZE && remainingData() > 0; }

    std::string const name;
    // Stays empty when no such chunk comes before the sound.
    std::string broadcastExtension;

private:
    void handleBroadcastExtensionChunk(std::uint64_t chunkLength) override
    {
        auto const chunk = reader().readAligned(chunkLength);
        // Once the sound has been reached, a later chunk no longer changes the extension.
        if (!dataChunkFound())
            broadcastExtension.assign(chunk->data(), chunk->data() + chunk->size());
    }
};

/// Takes some of the channels, and the upper bytes of their samples.
std::unique_ptr<DataIO::Slice> convert(
    DataIO::Slice const& sound, WaveFile const& format, std::vector<int> const& channels, int sampleSize)
{
    int const oldSize = format.sampleSize();
    // WAVE stores the lowest byte first, so the upper bytes are the last ones of a sample. From 24
    // to 16 bits 2 of 3 bytes are kept, and from 16 to 24 bits both.
    int const kept = std::min(oldSize, sampleSize);
    int const frameSize = format.numberBlockAlign();
    // Rounds down, so an incomplete frame at the end is not converted.
    std::uint64_t const count = sound.size() / frameSize;
    auto converted = filled(count * channels.size() * sampleSize, 0);
    std::uint8_t* to = converted->data();
    for (std::uint8_t const* frame = sound.data(); frame != sound.data() + count * frameSize; frame += frameSize)
        for (int const channel : channels) {
            // Counts back from the end of the sample. For channel 1, with 3 bytes cut to 2, this
            // is 2 * 3 - 2 = 4, so bytes 4 and 5 of the frame are taken and byte 3 is dropped.
            std::uint8_t const* const sample = frame + (channel + 1) * oldSize - kept;
            // When samples grow, the lower bytes are skipped and keep the zero they were filled
            // with. From 16 to 24 bits that is one byte.
            to += sampleSize - kept;
            for (int i = 0; i < kept; ++i) // For so few bytes this is quicker than a call.
                *to++ = sample[i];
        }
    return converted;
}

/// Copies as many sample frames as there are, but at most `count`, and returns their number.
long long copy(Templates::SharedPtr<WaveFile> const& file, std::vector<int> const& channels, int sampleSize,
    long long count, Essence::Wave::WaveWriter& writer)
{
    constexpr long long FRAMES_AT_ONCE = 8192;
    int const frameSize = file->numberBlockAlign();
    DataIO::SliceReader sound(file);
    long long copied = 0;
    // Ends also when less than one sample frame is left, so the output consists of whole frames.
    while (copied < count && sound.hasData(frameSize, FRAMES_AT_ONCE * frameSize)) {
        auto const piece = sound.nextSliceAligned(std::min(count - copied, FRAMES_AT_ONCE) * frameSize, frameSize);
        writer.write(*convert(*piece, *file, channels, sampleSize));
        // Counts what has come, as a piece may be shorter than what was asked for.
        copied += static_cast<long long>(piece->size() / frameSize);
    }
    return copied;
}

/// Tells whether a file that was copied to its end has another length than its header says.
Notes compareLength(WaveFile const& file, Seconds const& duration)
{
    // Goes first, because a missing end explains the difference better than a comparison of
    // lengths.
    if (file.isCutShort())
        return {file.name + " is cut short. It has only " + inSeconds(duration) + "."};
    // Opened anew, since `file` has been read to its end and the header is needed from the first
    // byte.
    DataIO::SliceReader stream(openFile(pathOf(file.name).c_str()));
    Notes notes = WaveLength(stream).compare(stream);
    for (std::string& note : notes)
        note = file.name + ": " + note;
    return notes;
}

void writeSilence(long long frameCount, std::uint64_t frameSize, Essence::Wave::WaveWriter& writer)
{
    constexpr long long FRAMES_AT_ONCE = 8192;
    // For 10000 frames this writes 8192 and then 1808. The count ends below zero, and a count that
    // is zero or negative from the start writes nothing.
    for (; frameCount > 0; frameCount -= FRAMES_AT_ONCE)
        writer.write(*filled(std::min(frameCount, FRAMES_AT_ONCE) * frameSize, 0));
}

/// Returns the bytes of a sample that hold those of all files. Throws when the files do not go together.
int commonSampleSize(std::vector<Sound> const& parts, WaveFile const& first, std::vector<int> const& channels)
{
    int size = 0;
    // Opens all parts before the output is made, so that files that do not go together are found
    // while nothing has been written.
    for (Sound const& part : parts) {
        WaveFile const file(part.file);
        if (file.samplesPerSecond() != first.samplesPerSecond())
            throw std::runtime_error(file.name + " has another sampling rate than " + first.name + ".");
        // The numbers of channels must agree only when all channels are taken. Chosen channels
        // need just exist in each file.
        if (channels.empty() && file.numberOfChannels() != first.numberOfChannels())
            throw std::runtime_error(file.name + " has another number of channels than " + first.name + ".");
        for (int const channel : channels)
            if (channel < 0 || channel >= file.numberOfChannels())
                throw std::runtime_error(file.name + " has no channel " + std::to_string(channel) + ".");
        // The largest size wins, so that no part loses bits: 16 and 24 bits together give 3 bytes.
        size = std::max(size, file.sampleSize());
    }
    return size;
}

} // namespace

Notes writeSound(std::vector<Sound> const& parts, wchar_t const* output, std::vector<int> channels, int bits)
{
    if (bits != 0 && bits != 16 && bits != 24 && bits != 32)
        throw std::runtime_error("A sample has 16, 24 or 32 bits.");
    // With an empty list, at() throws std::out_of_range.
    WaveFile const first(parts.at(0).file);
    int const commonSize = commonSampleSize(parts, first, channels);
    int const sampleSize = bits > 0 ? bits / 8 : commonSize;
    if (channels.empty()) {
        // An empty list stands for all channels. For stereo it becomes 0, 1.
        channels.resize(first.numberOfChannels());
        std::iota(channels.begin(), channels.end(), 0);
    }

    Notes notes;
    OutputFile file(output);
    BroadcastWriter writer(file.sink(), static_cast<std::uint16_t>(8 * sampleSize), first.samplesPerSecond(),
        static_cast<std::uint16_t>(channels.size()), Essence::Wave::FORMAT_TAG_PCM, first.broadcastExtension);
    Seconds const samplingRate = first.samplesPerSecond();
    Seconds end = 0; // The parts follow each other without rounding, so that they do not drift away.
    long long written = 0;
    for (Sound const& part : parts) {
        Templates::SharedPtr<WaveFile> const input(new WaveFile(part.file));
        end = end + part.duration;
        Seconds const samples = end * samplingRate;
        // Rounds the end of the part and not its length. At 48000 Hz, parts of 1001/30000 seconds
        // have 1601.6 samples and end at 1601.6, 3203.2 and 4804.8. Rounded up to 1602, 3204 and
        // 4805, they get 1602, 1602 and 1601 samples. Without a duration the limit is out of
        // reach, so the file is copied to its end.
        long long const wanted =
            part.duration > 0 ? roundedUp(samples) - written : std::numeric_limits<long long>::max();
        long long const copied = copy(input, channels, sampleSize, wanted, writer);
        if (copied == 0)
            throw std::runtime_error(input->name + " has no sound.");
        // Holds also for a part without a duration, so that each file that was read to its end is
        // compared with its header.
        if (copied < wanted)
            notes.append(compareLength(*input, Seconds(copied) / samplingRate));
        // Without a duration, `wanted` is the largest number there is and must not be filled up
        // with silence.
        if (part.duration > 0)
            writeSilence(wanted - copied, channels.size() * sampleSize, writer);
        written += part.duration > 0 ? wanted : copied;
        // The length of a part without a duration is known only now. The next part then starts
        // exactly at the samples written.
        end = part.duration > 0 ? end : Seconds(written) / samplingRate;
    }
    // The sizes in the header are known only after the last part, and the header is at the start
    // of the file.
    file.sink().seek(0);
    writer.updateHeader();
    file.finish();
    return notes;
}

Seconds durationOf(Analyzer const& pictures)
{
    preloadPictures(*pictures);
    Seconds duration = 0;
    // Only the durations are of use. The data is cleared after each unit, so that the pictures do
    // not pile up in memory.
    for (EditUnit unit; pictures->nextEditUnit(unit); unit.data.clear())
        duration = duration + Seconds(unit.duration);
    // The cast gives null for an analyzer of another kind, and then the check of the end is left
    // out.
    if (auto* const watched = dynamic_cast<WatchedAnalyzer*>(pictures.get()))
        static_cast<void>(watched->checkEnd("The stream")); // A part of a picture at the end does not count.
    return duration;
}

// D-10

namespace {

/// The sound of a WAVE file and silence without an end. Otherwise the longer of two mono files would end with the
/// other.
class EndlessSound final : public PulledSource {
public:
    explicit EndlessSound(std::wstring const& path) : file_(path) {}

    WaveFile const& file() const { return file_; }

private:
    void makePiece() override
    {
        constexpr std::uint64_t FRAMES_AT_ONCE = 8192;
        std::uint64_t const frameSize = file_.numberBlockAlign();
        // With frames of 4 bytes and 4098 bytes of sound, 2 bytes of a frame are there. The first
        // silence is 2 bytes shorter, so that the frames after it begin where they should.
        std::uint64_t const begun = size_ % frameSize; // A file that was cut short may end within a sample.
        auto piece = file_.endOfStream() ? filled(FRAMES_AT_ONCE * frameSize - begun, 0)
                                         : file_.read(FRAMES_AT_ONCE * frameSize);
        // Must come before the piece is moved away.
        size_ += piece->size();
        write(std::move(piece));
    }

    WaveFile file_;
    std::uint64_t size_ = 0;
};

/// Ends with the pictures.
class SoundOfD10 final : public Essence::Converters::S331MMux {
public:
    SoundOfD10(Rate const& rate, WatchedAnalyzer& pictures) : S331MMux(rate), rate_(rate), pictures_(pictures) {}

    std::unique_ptr<DataIO::Slice> read(std::uint64_t size) override
    {
        auto element = S331MMux::read(size);
        // One read is one element, which lasts as long as one picture. endOfStream() relies on
        // this.
        ++elements_;
        return element;
    }

    bool endOfStream() const override
    {
        // What it returns does not matter, because the streams behind it go on with silence.
        S331MMux::endOfStream(); // This opens the files.
        // At 25 pictures per second, 50 elements make 2 seconds. To have caught up with the
        // pictures is not enough, as more of them may follow until they are done.
        return Seconds(elements_) / Seconds(rate_) >= pictures_.essenceSeconds() && pictures_.done();
    }

private:
    Rate const rate_;
    WatchedAnalyzer& pictures_;
    long long elements_ = 0;
};

AES3::AES3EssenceAnalyzer::S356MConstraints constraintsFor(std::uint64_t bitrate)
{
    using AES3::AES3EssenceAnalyzer;
    // The comparison is exact. Other bitrates than these two get the constraints for 50 Mbit/s.
    return bitrate == 30'000'000   ? AES3EssenceAnalyzer::BITRATE_30_MBPS
           : bitrate == 40'000'000 ? AES3EssenceAnalyzer::BITRATE_40_MBPS
                                   : AES3EssenceAnalyzer::BITRATE_50_MBPS;
}

/// Tells what of the files is not as it was, or does not fit the pictures.
Notes compare(std::vector<std::wstring> const& soundFiles, Utils::TimeCode const& start, Seconds const& duration,
    Rate const& rate)
{
    Notes notes;
    for (std::wstring const& path : soundFiles) {
        WaveFile file(path);
        // A second stream, since `file` already stands at its sound and the time is read from the
        // header.
        DataIO::SliceReader header(openFile(path.c_str()));
        notes.append(compareStart(file.name, timeOfWave(header), start, rate));
        if (file.bitsPerSample() > 24)
            notes.push_back(file.name + " has more bits than D-10 can take. The upper 24 were kept.");
        // Skipping as far as possible returns the bytes that are really there, so the length is
        // measured and not taken from the header. A negative result means that the sound is longer
        // than the pictures.
        Seconds const missing = duration - file.duration(file.skip(std::numeric_limits<std::int64_t>::max()));
        // Less than one picture is not worth a note. At 25 pictures per second, 0.03 seconds give
        // 0.75 and are passed over, while 0.04 seconds give 1 and are told.
        if (missing * Seconds(rate) >= 1)
            notes.push_back(file.name + " ends " + inSeconds(missing) + " before the pictures. Silence follows it.");
        if (missing * Seconds(rate) <= -1)
            notes.push_back(file.name + " goes on behind the end of the pictures. That part was left out.");
    }
    return notes;
}

} // namespace

Notes wrapD10(wchar_t const* pictureFile, std::vector<std::wstring> const& soundFiles, Utils::TimeCode const& start,
    wchar_t const* output, Dictionary const& dictionary, WrapOptions const& options)
{
    constexpr int KAG_SIZE = 512;
    Analyzer const pictures = analyzerOf(L"d10", openFile(pictureFile), 0);
    // Comes before the rate, the bitrate and the timecode are asked for, since these are found in
    // the stream.
    preloadPictures(*pictures);
    Rate const rate = pictures->editRate();
    // Throws std::bad_cast if the analyzer is of another kind. The sound needs it to learn where
    // the pictures end.
    auto& watched = dynamic_cast<WatchedAnalyzer&>(*pictures);
    Templates::SharedPtr<SoundOfD10> const elements(new SoundOfD10(rate, watched));
    // The order of the files decides which channels their sound gets.
    for (std::wstring const& path : soundFiles) {
        Templates::SharedPtr<EndlessSound> const sound(new EndlessSound(path));
        WaveFile const& format = sound->file();
        elements->addPCMStream(sound, format.bitsPerSample(), format.validBitsPerSample(), format.numberOfChannels(),
            format.samplesPerSecond(), format.numberBlockAlign());
    }
    auto const& mpeg = dynamic_cast<MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer const&>(watched.original());
    Analyzer const sound(new AES3::AES3EssenceAnalyzer(elements, constraintsFor(mpeg.bitrate()), false));

    Utils::TimeCode const own = pictures->currentTimeCode();
    // A given start goes first, then the timecode of the pictures, and 10:00:00:00 if they have
    // none. The result is brought to the rate of the pictures.
    Utils::TimeCode const first = atRate(start.isDefined() ? start
                                         : own.isDefined() ? own
                                                           : Utils::TimeCode(25, 10, 0, 0, 0, false, false),
        rate);
    Analyzer const systemItems(
        new Multiplexer::SystemItemGenerator(rate, first, Metadata::Structural::Wrappings::multipleWrapping()));

    // A copy, in which the values that D-10 needs replace those of the caller. The other options
    // stay as they were given.
    WrapOptions known = options;
    known.layout = Layout::FRAME_WRAPPED;
    known.kagSize = KAG_SIZE;
    known.padsElements = true; // All content packages of D-10 have one size.
    known.secondsPerPartition = 0;
    std::vector<Analyzer> tracks{pictures, systemItems};
    // Without sound files the track is left out, as its elements would have no channels.
    if (!soundFiles.empty())
        tracks.push_back(sound);
    Notes notes = wrap(tracks, output, dictionary, known);
    // Has to follow wrap(), which reads the pictures. Before that their full duration is not
    // known.
    notes.append(compare(soundFiles, first, watched.essenceSeconds(), rate));
    if (!start.isDefined()) // The system items count up from the first timecode of the pictures.
        notes.append(watched.timecodeNotes());
    return notes;
}

} // namespace Jobs
