/*
 * Plays MXF files into a player that keeps everything, and compares the result with the same
 * material as ffmpeg decodes it or as another file holds it. Sound is compared byte by byte.
 * Pictures take a longer way: the played streams are queued in a Decoder, one run of ffmpeg
 * decodes them all, and PictureNumbers tells which picture of the original each result has to
 * equal. Several tests change bytes at known places or cut a file short, to get files like those
 * of other programs or of recordings that are still going on.
 */
#include "Playing.h"

#include "Converting.h"
#include "Cutting.h"
#include "Editing.h"
#include "Wrapping.h"
#include "parts/PlayedSound.h"

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/GenericContainer/S436M/ANCPacketsAnalyzer.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Packs/PartitionPack.h>
#include <Quorvel/Utils/Text.h>
#include <Support/Bits.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <algorithm>
#include <array>
#include <filesystem>
#include <numeric>
#include <string_view>
#include <thread>
#include <utility>

namespace Quorvel::Tests {
namespace {

using namespace Metadata::Structural;
using Jobs::Clip, Jobs::Notes, Jobs::playFile, Jobs::Seconds;
using testing::ElementsAre, testing::IsEmpty, testing::NotNull, testing::Pair, testing::SizeIs,
    testing::WhenDynamicCastTo;

// The dictionary is loaded at the first call and then shared by the tests. It is never deleted, so
// it stays valid while static objects are destroyed.
Jobs::Dictionary const& dictionary()
{
    static Jobs::Dictionary const& dictionary = *new Jobs::Dictionary(Jobs::loadDictionary(dictionaryFile().c_str()));
    return dictionary;
}

/// Keeps all that it gets.
class KeepingPlayer : public Jobs::Player {
public:
    // The entries with the same index in times, starts and positions belong to the same packet.
    // Its bytes reach from its start to that of the next packet, or to the end of bytes.
    struct Track {
        std::string bytes;
        std::vector<Seconds> times;
        std::vector<long long> positions;
        std::vector<std::size_t> starts; // of the packets in `bytes`
        std::vector<std::size_t> clips;  // start with these packets
    };

    void beginPacket(std::uint32_t trackID, Seconds const& time) override
    {
        tracks[trackID].times.push_back(time);
        // The start is noted before any byte of the packet is appended, so take may be called
        // several times for one packet.
        tracks[trackID].starts.push_back(tracks[trackID].bytes.size());
    }
    void take(std::uint32_t trackID, std::uint8_t const* bytes, std::uint64_t size) override
    {
        tracks[trackID].bytes.append(reinterpret_cast<char const*>(bytes), size);
    }
    bool endPacket(std::uint32_t trackID, long long position) override
    {
        tracks[trackID].positions.push_back(position);
        // With packetsLeft at 3 the third packet brings it to 0, and the result false asks for no
        // more. From -1 it only moves away from 0, so there is no limit.
        return --packetsLeft != 0;
    }
    void beginClip(std::uint32_t trackID) override
    {
        // This counts the packets that have ended on the track, and so is the index of the packet
        // with which the new clip begins.
        tracks[trackID].clips.push_back(tracks[trackID].positions.size());
    }

    int packetsLeft = -1;
    // The map is sorted by track ID. The tests rely on this when they take the first entry for the
    // pictures and the last one for the sound.
    std::map<std::uint32_t, Track> tracks;
};

// Without an end, the file is played from the start time to its end. A note of any kind makes the
// test fail, so files that are damaged on purpose call playFile themselves, unless no note is due.
KeepingPlayer played(std::wstring const& path, Seconds const& start, Seconds const& end = -1)
{
    KeepingPlayer player;
    EXPECT_THAT(playFile(path.c_str(), dictionary(), start, player, end), IsEmpty());
    return player;
}

std::string soundOf(std::wstring const& path, Seconds const& start, Seconds const& end = -1)
{
    // The last track is the one with the highest ID, wherever it stands in the programme. At least
    // one packet must have come.
    return played(path, start, end).tracks.rbegin()->second.bytes;
}

/// Lets the programme count samples where the file counts frames.
void countSamples(Jobs::HeaderMetadata const& metadata)
{
    Types::Rational const samplingRate(48'000, 1);
    TimelineTrack& track = *Jobs::essenceTracksOf(Jobs::materialPackageOf(metadata.get())).back();
    // The old edit rate has to be read before it is replaced below. At 30000/1001 Hz a frame lasts
    // 1601.6 samples, so 30 frames become 48,048 samples.
    Seconds const samplesPerFrame = 48'000 / Seconds(track.editRate()->value());
    Types::Length const duration(Jobs::wholePart(track.sequence()->duration()->value() * samplesPerFrame));
    track.editRate(&samplingRate);
    // The sequence and its only clip have to state the same duration in the new unit.
    track.sequence()->duration(&duration);
    track.sequence()->structuralComponent(0)->duration(&duration);
}

/// Brings the last track of the programme to the front.
void putSoundFirst(Jobs::HeaderMetadata const& metadata)
{
    MaterialPackage& programme = Jobs::materialPackageOf(metadata.get());
    Track const* const sound = Jobs::essenceTracksOf(programme).back();
    // The track is known by its address and is in the list once, so it does not matter that the
    // tracks behind it move down while the loop goes on.
    for (unsigned int i = 0; i < programme.tracksCount(); ++i)
        if (programme.track(i) == sound)
            programme.removeTrack(i);
    programme.addTrack(0, sound);
}

/// Cuts a file short. A note tells of that, and nothing comes that is not whole.
void expectWholeSamplesOfItsStart(std::wstring const& file, std::string const& samples, std::size_t sampleSize)
{
    SCOPED_TRACE(Utils::wstringToString(file));
    std::string const bytes = readString(file);
    // The partition pack begins with a key of 16 bytes, a length of 4, two version numbers of 2
    // each, the grid size of 4, and the offsets of this and the previous partition with 8 each.
    // That makes 44 bytes before the offset of the footer.
    constexpr std::size_t FOOTER_PARTITION = 44;
    auto const* const start = reinterpret_cast<std::uint8_t const*>(bytes.data());
    // The file now ends where its footer began: the essence is whole, but the footer and all that
    // stood behind it are gone.
    writeString(file, bytes.substr(0, ByteCoders::loadBigEndian<std::uint64_t>(start + FOOTER_PARTITION)));
    KeepingPlayer withoutFooter;
    EXPECT_THAT(playFile(file.c_str(), dictionary(), 0, withoutFooter), SizeIs(1));

    // This cut goes through the essence. It is made from the bytes read at the beginning, not from
    // the file that was already shortened.
    writeString(file, bytes.substr(0, bytes.size() * 2 / 3 + 1));
    KeepingPlayer player;
    EXPECT_THAT(playFile(file.c_str(), dictionary(), 0, player), SizeIs(1));
    std::string const& part = player.tracks.rbegin()->second.bytes;
    // About two thirds of the file are left, so more than half of the sound has to come. What
    // comes must match from the first sample on and end between two samples.
    EXPECT_GT(part.size(), samples.size() / 2);
    EXPECT_TRUE(samples.starts_with(part) && part.size() % sampleSize == 0);

    KeepingPlayer behind;
    try {
        // The file lasts one second, so 0.75 s lies behind the cut at two thirds. Playing may end
        // with one note or with an exception, but with nothing else.
        EXPECT_THAT(playFile(file.c_str(), dictionary(), {3, 4}, behind, {4, 5}), SizeIs(1));
    } catch (std::runtime_error const&) { // The index does not reach so far.
    }
}

TEST(Playing, CutsSoundToTheVerySample)
{
    TemporaryFolder const folder;
    // Noise differs from sample to sample, so a cut that is wrong by a single sample shows in the
    // comparison. A steady or periodic sound could hide it.
    std::string const pictures = "-f lavfi -i testsrc2=s=96x64:r=",
                      sound = " -f lavfi -i anoisesrc=r=48000:a=0.5 -t 1 ";
    std::wstring const dv =
        ffmpeg("-f lavfi -i testsrc=s=720x576:r=25" + sound + "-pix_fmt yuv420p -ac 2", folder / L"x.dv");
    ASSERT_THAT(Jobs::wrap({Jobs::analyzerOf(L"dv", Jobs::openFile(dv.c_str()), 0)}, (folder / L"dv.mxf").c_str(),
                    dictionary()),
        IsEmpty());
    struct {
        // The original is the file from which ffmpeg decodes the expected samples. It is another
        // one where the MXF file was made by this library.
        std::wstring file;
        std::wstring original;
        // This counts the bytes of one sample in all channels: 3 for one channel of 24 bits, 4 for
        // two of 16 bits, and 8 for the four of D-10.
        int sampleSize;
    } const rows[] = {
        {ffmpeg(pictures + "25" + sound + "-c:v mpeg2video -c:a pcm_s24le", folder / L"24bit.mxf"), L"24bit.mxf", 3},
        {ffmpeg(pictures + "30000/1001" + sound + "-c:v mpeg2video -c:a pcm_s16le", folder / L"ntsc.mxf"), L"ntsc.mxf",
            2},
        {folder / L"samples.mxf", L"samples.mxf", 2},
        {ffmpeg(sound + "-c:a pcm_s16le -f mxf_opatom", folder / L"atom.mxf"), L"atom.mxf", 2},
        {ffmpeg("-f lavfi -i testsrc=s=720x608:r=25" + sound +
                    "-c:v mpeg2video -pix_fmt yuv422p -g 1 -b:v 30M -minrate 30M -maxrate 30M -bufsize 1200000 "
                    "-rc_init_occupancy 1200000 -c:a pcm_s16le -ac 4 -f mxf_d10",
             folder / L"d10.mxf"),
            L"d10.mxf", 8},
        {folder / L"dv.mxf", L"x.dv", 4},
        {folder / L"sound-first.mxf", L"x.dv", 4},
    };
    // The rows are named by their indexes here, so a new row belongs at the end, or these numbers
    // have to change with it. Row 2 is a copy of row 1, and row 6 one of row 5.
    std::filesystem::copy_file(rows[1].file, rows[2].file);
    EXPECT_THAT(Jobs::edit(rows[2].file.c_str(), dictionary(), countSamples), IsEmpty());
    std::filesystem::copy_file(rows[5].file, rows[6].file);
    EXPECT_THAT(Jobs::edit(rows[6].file.c_str(), dictionary(), putSoundFirst), IsEmpty());
    std::string inputs, outputs;
    // The index i numbers the inputs as ffmpeg does, so that each output takes the sound of its
    // own row.
    for (int i = 0; auto const& [file, original, sampleSize] : rows) {
        inputs += " -i " + shellWord(folder / original);
        outputs += " -map " + std::to_string(i++) + ":a -f " + (sampleSize == 3 ? "s24le " : "s16le ") +
                   shellWord(folder / (original + L".pcm"));
    }
    // This has to run before the next loop, which cuts the files short. Some of them are their own
    // originals.
    outputOf("ffmpeg -v error -y" + inputs + outputs);
    for (auto const& [file, original, sampleSize] : rows) {
        std::string const samples = readString(folder / (original + L".pcm"));
        // At 29.97 Hz the second frame begins at sample 1601.6, between 1601 and 1602. At 25 Hz
        // sample 24,000 lies in the middle of a frame. The last start leaves room for the 777
        // samples of the shorter piece, which end at 47,777 of 48,000.
        for (int const start : {0, 1, 1601, 1602, 24'000, 47'000}) {
            SCOPED_TRACE(Utils::wstringToString(file) + " from sample " + std::to_string(start));
            EXPECT_TRUE(soundOf(file, {start, 48'000}) == samples.substr(start * sampleSize));
            EXPECT_TRUE(soundOf(file, {start, 48'000}, {start + 777, 48'000}) ==
                        samples.substr(start * sampleSize, 777 * sampleSize));
        }
        // The second frame at 29.97 Hz starts between two samples.
        EXPECT_TRUE(soundOf(file, {1001, 30'000}) == samples.substr(1602 * sampleSize)) << Utils::wstringToString(file);
        // This overwrites the file, so it comes after all other checks of the row.
        expectWholeSamplesOfItsStart(file, samples, sampleSize);
    }
}

TEST(Playing, KeepsTheSoundOfCamcordersInStep)
{
    TemporaryFolder const folder;
    std::wstring const dv = ffmpeg(
        "-f lavfi -i testsrc=s=720x576:r=25 -f lavfi -i sine=r=48000 -t 0.1 -pix_fmt yuv420p -ac 2", folder / L"x.dv");
    std::wstring const file = folder / L"dv.mxf";
    ASSERT_THAT(
        Jobs::wrap({Jobs::analyzerOf(L"dv", Jobs::openFile(dv.c_str()), 0)}, file.c_str(), dictionary()), IsEmpty());
    // A DV picture of 576 lines has 12 sequences of 150 blocks with 80 bytes each, which makes
    // 144,000 bytes.
    constexpr std::size_t PICTURE_SIZE = 144'000;
    auto picture = readFile(dv);
    // Only the first picture is kept, and the loop below hands it over again and again.
    picture.resize(PICTURE_SIZE);

    DataIO::File::FileDataSource source(file.c_str(), 32768);
    Clip const clip(source, dictionary());
    // The number says how long each picture lasts, in samples. Where it is not 1920, the sound has
    // to be fitted: at 1919, a thousand pictures would otherwise bring 1000 samples too many.
    for (int const samplesPerPicture : {1919, 1920, 1921, 3840}) { // There are 1920.
        // The decoder carries its state from picture to picture, so each duration starts with a
        // new one.
        Jobs::SoundOfDV sound(Jobs::descriptorsOf(clip.package).rbegin()->second);
        long long difference = 0;
        for (int i = 0; i < 1000; ++i) {
            auto const decoded = sound.next(picture, {samplesPerPicture, 48'000});
            ASSERT_TRUE(decoded);
            // Two channels of 16 bits take 4 bytes for each sample. The sum is positive while the
            // sound lags behind the pictures.
            difference += samplesPerPicture - static_cast<long long>(decoded->samples.size() / 4);
        }
        // The limit holds for the whole run of 1000 pictures, so an error that grows with each
        // picture cannot pass.
        EXPECT_LE(std::abs(difference), 50) << samplesPerPicture;
    }
}

/// Decodes streams of pictures, all with one call of ffmpeg.
class Decoder {
public:
    // Only a reference is kept, so the folder has to outlive the decoder.
    explicit Decoder(TemporaryFolder const& folder) : folder_(folder) {}

    /// Returns the number of the stream, whose codec is that of ffmpeg's raw format.
    std::size_t add(std::string const& codec, std::string_view stream)
    {
        // The count of results is also the number of the new input in the call of ffmpeg, so every
        // stream must add exactly one input and one result.
        std::wstring const input = folder_ / (L"stream" + std::to_wstring(results_.size()));
        writeString(input, stream);
        // With output_corrupt ffmpeg also puts out pictures whose references are missing, and
        // passthrough keeps it from repeating or dropping any. Otherwise the pictures could not be
        // matched with their numbers by counting.
        inputs_ += " -flags output_corrupt -threads 1 -f " + codec + " -i " + shellWord(input);
        outputs_ += " -map " + std::to_string(results_.size()) +
                    ":v -threads 1 -vsync passthrough -pix_fmt gray -f rawvideo " + shellWord(input + L".gray");
        results_.push_back(input + L".gray");
        return results_.size() - 1;
    }
    /// With more than one thread for each stream, most time would pass in waiting.
    void run() { outputOf("ffmpeg -nostdin -v fatal -y -filter_threads 1" + inputs_ + outputs_); }
    // The results exist only after run has been called.
    std::vector<std::string> pictures(std::size_t stream) const
    {
        // The test pictures have 96x64 pixels, and gray takes one byte for each, so a picture has
        // 6144 bytes. A shorter rest at the end is ignored.
        constexpr std::size_t SIZE = 96 * 64;
        std::string const bytes = readString(results_.at(stream));
        std::vector<std::string> pictures;
        for (std::size_t i = 0; i + SIZE <= bytes.size(); i += SIZE)
            pictures.push_back(bytes.substr(i, SIZE));
        return pictures;
    }

private:
    TemporaryFolder const& folder_;
    std::string inputs_;
    std::string outputs_;
    std::vector<std::wstring> results_;
};

/// Returns the stream without its sequence headers, but for the first one.
std::string withOneSequenceHeader(std::string stream)
{
    // The lengths are given because the texts begin with zero bytes, at which a plain C string
    // would end.
    std::string_view const header("\0\0\1\xB3", 4), gop("\0\0\1\xB8", 4);
    // The search begins behind the first header, which stays. Each later one is erased up to the
    // GOP header that follows it, with its extensions, and the search goes on from there. A header
    // without a GOP header behind it would take the rest of the stream along.
    for (std::size_t at = 4; (at = stream.find(header, at)) != stream.npos;)
        stream.erase(at, stream.find(gop, at) - at);
    return stream;
}

/// Makes all temporal offsets 0, as the files of some other programs have them.
void forgetDisplayOrder(std::wstring const& file)
{
    auto bytes = readFile(file);
    constexpr std::uint16_t INDEX_ENTRIES = 0x3F0A;
    // The item may stand at any byte. Its first 12 bytes hold the tag, the length, the count of
    // entries and the size of one entry.
    for (std::size_t i = 0; i + 12 < bytes.size(); ++i) {
        std::uint8_t* const item = &bytes[i];
        std::uint32_t const count = ByteCoders::loadBigEndian<std::uint32_t>(item + 4);
        std::uint32_t const size = ByteCoders::loadBigEndian<std::uint32_t>(item + 8);
        // The tag alone could turn up by chance in the essence, so the length has to agree with
        // the count and the size as well. For 50 entries of 11 bytes it is 8 + 550 = 558.
        if (ByteCoders::loadBigEndian<std::uint16_t>(item) != INDEX_ENTRIES || size > 99 ||
            ByteCoders::loadBigEndian<std::uint16_t>(item + 2) != 8 + count * size)
            continue;
        // The temporal offset is the first byte of an index entry. It is overwritten in place, so
        // nothing in the file moves.
        for (std::uint32_t entry = 0; entry < count; ++entry)
            item[12 + entry * size] = 0;
    }
    writeFile(file, bytes);
}

/// Lets the programme play two parts of its essence, one behind the other.
void playTwoParts(
    Jobs::HeaderMetadata const& metadata, std::array<long long, 2> starts, std::array<long long, 2> lengths)
{
    // Pictures and sound get the same parts, so that they stay together.
    for (TimelineTrack* const track : Jobs::essenceTracksOf(Jobs::materialPackageOf(metadata.get()))) {
        Sequence& sequence = *track->sequence();
        // The duration of the sequence has to be the sum of its clips. With the lengths 9 and 5 it
        // is 14.
        Types::Length const total(lengths[0] + lengths[1]);
        sequence.duration(&total);
        auto& first = dynamic_cast<SourceClip&>(*sequence.structuralComponent(0));
        Types::Position const start(starts[0]);
        Types::Length const length(lengths[0]);
        first.startPosition(&start);
        first.duration(&length);
        // The first clip is reused for the first part. The second is new, and has to be pointed at
        // the same track of the same source package.
        SourceClip& second = *addSourceClip(*metadata, &sequence, *sequence.dataDefinition(), starts[1], lengths[1]);
        second.sourcePackage(first.sourcePackage());
        second.sourceTrack(first.sourcePackage()->track(*first.sourceTrack()));
    }
}

/// A file whose pictures are known by those of an original stream.
struct PlayedFile {
    std::string name;
    std::string codec;
    std::size_t original; // as the decoder numbers it
    std::wstring file;
    // Picture i of the file is picture frames[i] of the original. Where a recording stopped or was
    // cut, the numbers have gaps or go back.
    std::vector<int> frames; // of the original
    // So many pictures at the beginning need a reference that the file does not contain.
    int undecodable = 0;
};

/// What a decoder gets when some frames of a file are played.
struct PlayedFrames {
    /// A decoder starts anew for each clip.
    struct Part {
        std::size_t stream;
        Jobs::PictureNumbers numbers;
    };

    // This refers to the file, which has to exist until the pictures have been compared.
    PlayedFile const& file;
    int start;
    int end;
    std::vector<Part> parts = {};
};

PlayedFrames playFrames(PlayedFile const& file, int start, int end, Decoder& decoder)
{
    PlayedFrames frames{file, start, end};
    KeepingPlayer player;
    // All files run at 25 Hz, so the frame numbers over 25 are the times. The end is not played
    // itself.
    Notes const notes = playFile(file.file.c_str(), dictionary(), {start, 25}, player, {end, 25});
    // The comparison gives 0 or 1: one note is due when playing begins among the undecodable
    // pictures, and none otherwise.
    EXPECT_THAT(notes, SizeIs(start < file.undecodable)) << file.name;
    auto& track = player.tracks.begin()->second;
    // The end of the last packet is added to both lists, so that the last clip is cut out like the
    // others and starts[endOfClip] always exists.
    track.clips.push_back(track.positions.size());
    track.starts.push_back(track.bytes.size());
    // The index i runs on through the clips, so each clip begins with the packet at which the one
    // before it ended.
    for (std::size_t i = 0; std::size_t const endOfClip : track.clips) {
        Jobs::PictureNumbers numbers;
        std::size_t const begin = track.starts[i];
        // The positions are added in the order in which the packets came, which is that of
        // decoding and not of display.
        for (; i < endOfClip; ++i)
            EXPECT_TRUE(numbers.add(track.positions[i]));
        std::string_view const clip = std::string_view(track.bytes).substr(begin, track.starts[endOfClip] - begin);
        // The decoder writes the clip to a file at once, so the view need not outlast the player.
        frames.parts.push_back({decoder.add(file.codec, clip), numbers});
    }
    return frames;
}

// The frames are taken by value, because next changes the numbers as it hands them out.
void expectTheirPictures(PlayedFrames frames, Decoder const& decoder)
{
    auto const& [file, start, end, parts] = frames;
    SCOPED_TRACE(file.name + " from picture " + std::to_string(start));
    std::vector<std::string> const original = decoder.pictures(file.original);
    std::vector<long long> shown;
    for (PlayedFrames::Part& part : frames.parts)
        for (std::string const& picture : decoder.pictures(part.stream)) {
            // A number has to be taken for every picture that was decoded, even if it is then left
            // out. A negative one belongs to a picture before the start, which came only because
            // others need it.
            long long const number = part.numbers.next();
            if (number < 0)
                continue;
            shown.push_back(number);
            // The numbers count from the start of playing, so the start is added to get the place
            // in the file, and the list then gives the place in the original.
            EXPECT_TRUE(picture == original.at(file.frames.at(start + number))) << number;
        }
    std::vector<long long> wanted(end - start);
    std::iota(wanted.begin(), wanted.end(), 0);
    // With two undecodable pictures, playing from 0 has to show 2 and 3, playing from 1 has to
    // show 1, 2 and 3, and playing from 8 shows all four.
    wanted.erase(wanted.begin(), wanted.begin() + std::max(file.undecodable - start, 0));
    EXPECT_EQ(shown, wanted);
}

TEST(Playing, NumbersThePicturesThatADecoderPutsOut)
{
    TemporaryFolder const folder;
    auto const word = [&](std::wstring const& name) { return " " + shellWord(folder / name); };
    std::string const toMPEG2 = " -t 2 -c:v mpeg2video ", toH264 = " -t 2 -c:v libx264 -pix_fmt yuv420p ";
    // The last one begins with three pictures that are stored in the order in which they are displayed.
    ffmpeg("-f lavfi -i testsrc2=s=96x64:r=25" + toMPEG2 + "-g 12 -bf 2" + word(L"open.m2v") + toMPEG2 + "-g 50 -bf 0" +
               word(L"p.m2v") + toH264 + "-g 20 -x264-params open-gop=1:bframes=8:b-adapt=0" + word(L"open.h264") +
               toH264 + "-g 12 -bf 0 -x264-params intra-refresh=1" + word(L"refreshed.h264") + toH264 +
               "-vf fade=in:0:8 -x264-params b-adapt=2:scenecut=0",
        folder / L"faded.h264");
    // The streams are copied without being encoded again, so the limit of frames counts packets as
    // they are stored. With two B pictures the first five of MPEG-2 are 0, 3, 1, 2 and 6, which
    // leaves a gap before the last.
    ffmpeg("-r 25 -i" + word(L"open.h264") + " -r 25 -i" + word(L"refreshed.h264") + " -r 25 -i" + word(L"faded.h264") +
               " -f mpegvideo -i" + word(L"open.m2v") + " -c copy -map 0" + word(L"h264.mxf") +
               " -c copy -map 0 -frames:v 4" + word(L"stopped.mxf") + " -c copy -map 1" + word(L"refreshed.mxf") +
               " -c copy -map 2" + word(L"faded.mxf") + " -c copy -map 3 -frames:v 5",
        folder / L"last.mxf");
    // Every call writes over the same stream file, which is no longer needed once the MXF file is
    // finished.
    auto const wrapped = [&](std::wstring const& name, std::string const& stream) {
        writeString(folder / L"stream", stream);
        EXPECT_THAT(Jobs::wrap({Jobs::analyzerOf(L"m2v", Jobs::openFile((folder / L"stream").c_str()), 0)},
                        (folder / name).c_str(), dictionary()),
            IsEmpty());
        return folder / name;
    };
    // A part is given by its file, its first picture and its length, so {open, 23, 5} brings the
    // pictures 23 to 27.
    auto const joined = [&](std::wstring const& name, std::vector<Jobs::Part> const& parts) {
        static_cast<void>(Jobs::cut(parts, (folder / name).c_str(), dictionary()));
        return folder / name;
    };
    std::string const mpeg2 = readString(folder / L"open.m2v"), withoutB = readString(folder / L"p.m2v");
    // The stream begins with a sequence header, so the search from byte 4 finds the one before the
    // second GOP.
    std::size_t const secondGOP = mpeg2.find(std::string_view("\0\0\1\xB3", 4), 4);
    // The second GOP has its key frame at picture 12, but pictures 10 and 11 are stored behind it
    // and need picture 9. So the first GOP holds 10 pictures, and a file that begins with the
    // second has two that cannot be decoded.
    constexpr int FIRST_GOP = 10;
    std::wstring const open = wrapped(L"open.mxf", mpeg2), faded = folder / L"faded.mxf";
    std::wstring const unordered = wrapped(L"unordered.mxf", mpeg2), clips = wrapped(L"clips.mxf", mpeg2);
    forgetDisplayOrder(unordered);
    EXPECT_THAT(Jobs::edit(clips.c_str(), dictionary(),
                    [](auto const& metadata) {
                        // This plays the pictures 20 to 28 and then 7 to 11. Both parts begin
                        // within a GOP, and the second lies before the first.
                        playTwoParts(metadata, {20, 7}, {9, 5});
                    }),
        IsEmpty());

    Decoder decoder(folder);
    std::size_t const originalMPEG2 = decoder.add("mpegvideo", mpeg2);
    // Two streams of 50 pictures stand behind each other here, so picture 3 of the open GOPs has
    // the number 53.
    std::size_t const originalBoth = decoder.add("mpegvideo", withoutB + mpeg2);
    std::size_t const originalH264 = decoder.add("h264", readString(folder / L"open.h264"));
    std::size_t const originalRefreshed = decoder.add("h264", readString(folder / L"refreshed.h264"));
    std::size_t const originalFaded = decoder.add("h264", readString(folder / L"faded.h264"));
    // Two seconds at 25 Hz are 50 pictures.
    std::vector<int> all(50);
    std::iota(all.begin(), all.end(), 0);
    PlayedFile const files[] = {
        {"open GOPs", "mpegvideo", originalMPEG2, open, all},
        {"an index without display order", "mpegvideo", originalMPEG2, unordered, all},
        {"one sequence header, and an open GOP first", "mpegvideo", originalMPEG2,
            wrapped(L"cut.mxf", withOneSequenceHeader(mpeg2.substr(secondGOP))), {all.begin() + FIRST_GOP, all.end()},
            2},
        {"eight B pictures in open GOPs", "h264", originalH264, folder / L"h264.mxf", all},
        {"a recording that was stopped within a GOP", "h264", originalH264, folder / L"stopped.mxf", {0, 1, 4, 9}},
        {"a recording of MPEG-2 that was stopped behind a P picture", "mpegvideo", originalMPEG2, folder / L"last.mxf",
            {0, 1, 2, 3, 6}},
        {"intra refresh", "h264", originalRefreshed, folder / L"refreshed.mxf", all},
        {"a single frame before others", "mpegvideo", originalMPEG2,
            joined(L"joined.mxf", {{open, 3, 1}, {open, 23, 5}}), {3, 23, 24, 25, 26, 27}},
        {"a single frame behind many that are not reordered", "mpegvideo", originalBoth,
            joined(L"late.mxf", {{wrapped(L"p.mxf", withoutB), 47, 3}, {open, 3, 1}, {open, 23, 2}}),
            {47, 48, 49, 53, 73, 74}},
        {"a single picture of H.264 before others", "h264", originalFaded,
            joined(L"single.mxf", {{faded, 4, 1}, {faded, 0, 4}}), {4, 0, 1, 2, 3}},
        {"two clips", "mpegvideo", originalMPEG2, clips, {20, 21, 22, 23, 24, 25, 26, 27, 28, 7, 8, 9, 10, 11}},
    };
    std::vector<PlayedFrames> plays;
    // Each file is played in pieces of up to four pictures, from its beginning, from within GOPs
    // and from its last picture. Starts behind the end of a short file are passed over.
    for (PlayedFile const& file : files)
        for (int const length = static_cast<int>(file.frames.size()); int const start : {0, 1, 8, 23, length - 1})
            if (start < length)
                plays.push_back(playFrames(file, start, std::min(start + 4, length), decoder));
    // All streams must have been added by now, and no picture can be compared before this.
    decoder.run();
    for (PlayedFrames const& frames : plays)
        expectTheirPictures(frames, decoder);
}

/// H.264 allows pic_order_cnt_lsb to have so few bits that the next P picture lies half their range ahead.
TEST(Playing, CountsPicturesInH264WithTheFewestBits)
{
    // A unit is a start code, the header byte with the type, and the fields.
    auto const unit = [](int header, Bits const& fields) {
        return std::string("\0\0\1", 3) + static_cast<char>(header) + fields.bytes();
    };
    Bits sequenceParameterSet, pictureParameterSet;
    sequenceParameterSet.u(8, 66).u(16, 10).ue(0);              // profile_idc, constraints and level_idc
    sequenceParameterSet.ue(0).ue(0).ue(0);                     // 4 bits for frame_num and pic_order_cnt_lsb
    // The size is given in macroblocks of 16 pixels less one, so 5 and 3 mean 96x64 pixels.
    sequenceParameterSet.ue(1).u(1, 0).ue(5).ue(3);             // max_num_ref_frames, and the size
    sequenceParameterSet.u(5, 0b11001);                         // frame_mbs_only_flag, and the trailing bit
    pictureParameterSet.ue(0).ue(0).u(2, 0).ue(0).ue(0).ue(0);  // the identifiers, and one slice group
    pictureParameterSet.u(3, 0).se(0).se(0).se(0).u(4, 0b0001); // the quantisation
    std::string const start = unit(0x67, sequenceParameterSet) + unit(0x68, pictureParameterSet);

    Jobs::PictureHeaders headers(L"h264");
    std::vector<long long> orders;
    // These are the display orders in the order of decoding, two for each picture. The P pictures
    // are 8 apart, half of the 16 values that 4 bits can hold, and each B picture follows the P
    // picture that is shown after it.
    for (int const order : {0, 8, 4, 16, 12, 24, 20}) {
        bool const isIDR = order == 0, isB = order % 8 != 0;
        Bits slice;
        slice.ue(0).ue(isIDR ? 7 : isB ? 6 : 5).ue(0).u(4, 0); // first_mb_in_slice, slice_type and frame_num
        if (isIDR)
            slice.ue(0);                                  // idr_pic_id
        // Only the remainder is stored, so 16 becomes 0 and 24 becomes 8. The reader has to add
        // the 16 again. Behind 8 a 0 means 16, and behind 16 a 12 means 12, not 28.
        slice.u(4, order % 16).u(4, 0).u(32, 0xFFFFFFFF); // Nothing else is set.
        // One object reads all pictures in turn, because an order can only be completed with the
        // help of the pictures before it.
        auto const picture = headers.read(Bits().append(start + unit(isIDR ? 0x65 : isB ? 0x01 : 0x41, slice)).span());
        ASSERT_TRUE(picture) << order;
        orders.push_back(picture->order);
    }
    EXPECT_THAT(orders, ElementsAre(0, 8, 4, 16, 12, 24, 20));
}

TEST(Playing, NumbersThePicturesOfADecoderWithoutTimeStamps)
{
    Jobs::PictureNumbers closedGOP; // begins with pictures that are shown before its key frame.
    // The positions go in as they are decoded and come out as they are shown: 1 is added first,
    // but comes third, behind -1 and 0.
    for (int const position : {1, -1, 0, 4, 2, 3})
        EXPECT_TRUE(closedGOP.add(position));
    for (int picture = -1; picture < 5; ++picture)
        EXPECT_EQ(closedGOP.next(), picture);
}

TEST(Playing, CutsSoundWhereTheClipOfThePackageDoes)
{
    TemporaryFolder const folder;
    std::wstring const file = folder / L"clip.mxf";
    std::string const whole = soundOf(dataFile(L"opatom-pcm.mxf"), 0);
    auto clip = readFile(dataFile(L"opatom-pcm.mxf"));
    // These places hold for this very file. If it is replaced, they have to be found anew.
    constexpr std::size_t SEQUENCE_DURATION = 3646, CLIP_DURATION = 3743, CLIP_START = 3755, INDEX_SID = 4801;
    ByteCoders::storeBigEndian<std::uint64_t>(20'000, &clip[SEQUENCE_DURATION]);
    ByteCoders::storeBigEndian<std::uint64_t>(20'000, &clip[CLIP_DURATION]);
    ByteCoders::storeBigEndian<std::uint64_t>(1000, &clip[CLIP_START]);
    // The list copies the index's identifier before the loop overwrites it, so the first pass
    // keeps it and the second sets it to 0.
    for (std::uint8_t const indexSID : {clip[INDEX_SID], std::uint8_t{0}}) { // Without its index, it is one packet.
        clip[INDEX_SID] = indexSID;
        writeFile(file, clip);
        // A sample has 2 bytes. The clip starts at sample 1000 of the essence, so its sample 500
        // is 1500 there, and 19,500 of its 20,000 samples are left.
        EXPECT_TRUE(soundOf(file, 0) == whole.substr(2 * 1000, 2 * 20'000));
        EXPECT_TRUE(soundOf(file, {500, 48'000}) == whole.substr(2 * 1500, 2 * 19'500));
    }

    // The label of MPEG sound takes the place of two optional properties. Such sound has to be decoded whole.
    constexpr std::size_t CONTAINER_DURATION = 4654, AVERAGE_BYTES_PER_SECOND = 4705;
    // The tag, the length and the label take 20 bytes, as many as the two properties with 12 and 8
    // bytes, so the length of the set and all later offsets stay right.
    std::vector<std::uint8_t> const compression{
        0x3D, 0x06, 0, 16, 6, 0xE, 0x2B, 0x34, 4, 1, 1, 1, 4, 2, 2, 2, 3, 2, 5, 0};
    // The property that stands later is erased first, so that the place of the earlier one still
    // holds.
    clip.erase(clip.begin() + AVERAGE_BYTES_PER_SECOND, clip.begin() + AVERAGE_BYTES_PER_SECOND + 8);
    clip.erase(clip.begin() + CONTAINER_DURATION, clip.begin() + CONTAINER_DURATION + 12);
    clip.insert(clip.begin() + CONTAINER_DURATION, compression.begin(), compression.end());
    writeFile(file, clip);
    // The clip still starts at sample 1000 and lasts 20,000, but none of the sound is cut off.
    EXPECT_TRUE(soundOf(file, 0) == whole);
}

TEST(Playing, TellsWhenCompressedSoundBegins)
{
    TemporaryFolder const folder;
    std::wstring const sound = ffmpeg("-f lavfi -i sine=r=48000 -t 1 -b:a 192k", folder / L"sound.mp2");
    // A frame of 1152 samples lasts 24 ms at 48,000 Hz, which makes 576 bytes at 192 kbit/s.
    constexpr int FRAME_SIZE = 576, SAMPLES = 1152;
    for (auto const layout : {Jobs::Layout::FRAME_WRAPPED, Jobs::Layout::CLIP_WRAPPED}) {
        bool const isClip = layout == Jobs::Layout::CLIP_WRAPPED;
        auto const analyzer = Jobs::analyzerOf(
            L"mp2", Jobs::openFile(sound.c_str()), 25, isClip ? Jobs::CLIP_WRAPPING : Jobs::FRAME_WRAPPING);
        std::wstring const file = folder / L"sound.mxf";
        EXPECT_THAT(Jobs::wrap({analyzer}, file.c_str(), dictionary(), {.layout = layout}), IsEmpty());
        auto const track = played(file, 0).tracks.begin()->second;
        EXPECT_GT(track.times.size(), 20U);
        // The division gives the number of the first frame in the packet. A packet that starts at
        // byte 1728 begins with frame 3, which is at 3456 samples or 72 ms.
        for (std::size_t i = 0; i < track.times.size(); ++i)
            EXPECT_EQ(track.times[i], Seconds(track.starts[i] / FRAME_SIZE * SAMPLES, 48'000)) << isClip;
        // The second frame begins within the first edit unit. It is stored together with the third.
        EXPECT_EQ(played(file, 0, {1, 25}).tracks.begin()->second.bytes.size(), 3 * FRAME_SIZE) << isClip;
    }

    // At 50 Hz, the first frame of sound goes on when the second picture begins.
    std::wstring const file = folder / L"fast.mxf";
    EXPECT_THAT(Jobs::wrap({Jobs::analyzerOf(L"mp2", Jobs::openFile(sound.c_str()), 50)}, file.c_str(), dictionary()),
        IsEmpty());
    // The second picture comes at 20 ms, but the first frame lasts until 24 ms. So it is played
    // from its beginning, which lies 20 ms before the start.
    EXPECT_EQ(played(file, {1, 50}).tracks.begin()->second.times.at(0), Seconds(-1, 50));
}

TEST(Playing, StopsAtTheEndOrWhenThePlayerHasEnough)
{
    TemporaryFolder const folder;
    std::wstring const pictures =
        ffmpeg("-f lavfi -i testsrc2=s=96x64:r=25 -t 1 -bf 2 -c:v mpeg2video", folder / L"pictures.m2v");
    writeString(folder / L"data", std::string(25 * 2, '\0')); // Each frame has no packets.
    Jobs::Analyzer const data(
        new GenericContainer::S436M::ANCPacketsAnalyzer(Jobs::openFile((folder / L"data").c_str()), 25));
    std::wstring const sound = ffmpeg("-f lavfi -i sine=r=48000 -t 1", folder / L"sound.mp2");
    std::wstring const file = folder / L"file.mxf";
    EXPECT_THAT(Jobs::wrap({Jobs::analyzerOf(L"m2v", Jobs::openFile(pictures.c_str()), 0),
                               Jobs::analyzerOf(L"mp2", Jobs::openFile(sound.c_str()), 25), data},
                    file.c_str(), dictionary()),
        IsEmpty());
    // Four pictures lie between the times, and the positions count from the start, not from the
    // beginning of the file.
    auto const part = played(file, {5, 25}, {9, 25}).tracks;
    EXPECT_THAT(part.rbegin()->second.positions, ElementsAre(0, 1, 2, 3));
    EXPECT_GE(part.begin()->second.positions.back(), 0); // No picture comes because sound goes on.

    KeepingPlayer player;
    player.packetsLeft = 3;
    EXPECT_THAT(playFile(file.c_str(), dictionary(), 0, player), IsEmpty());
    // The count would be negative if another packet had come after the player had refused more.
    EXPECT_EQ(player.packetsLeft, 0);
    // The file lasts one second, so there is nothing at 2 s.
    EXPECT_THROW(played(file, 2), std::runtime_error);

    KeepingPlayer toTheEnd;
    // The clip ends at 25/25 and the end asked for is 35/25, which is 0.4 s later. The five frames
    // from 20 to 24 still come.
    EXPECT_THAT(playFile(file.c_str(), dictionary(), {20, 25}, toTheEnd, {35, 25}),
        ElementsAre("The clip ends 0.40 s before the end that was asked for."));
    EXPECT_THAT(toTheEnd.tracks.rbegin()->second.positions, SizeIs(5));

    // A file that was cut short has no index, which stands at its end.
    std::string const bytes = readString(file);
    writeString(file, bytes.substr(0, bytes.size() * 2 / 3));
    // The pictures come as they are stored, with P picture 3 before the B pictures 1 and 2 that
    // need it.
    EXPECT_THAT(played(file, 0, {4, 25}).tracks.begin()->second.positions, ElementsAre(0, 3, 1, 2));
}

TEST(Playing, FindsThePictureWithATimecode)
{
    std::wstring const name = dataFile(L"op1a-mpeg2-pcm.mxf");
    wchar_t const* const path = name.c_str();
    Jobs::Dictionary const& dictionary = Tests::dictionary();
    KeepingPlayer player;
    {
        // The block closes the file before playFile opens it again.
        DataIO::File::FileDataSource file(path, 32 * 1024);
        Jobs::Clip clip(file, dictionary);
        // One second and 5 frames at 25 Hz are 30 frames, the same place as the time 30/25 below.
        long long const frame = Jobs::frameAt(Jobs::startTimecodeOf(clip.package), 0, 0, 1, 5);
        Jobs::Notes const notes = Jobs::play(clip, {frame, 25}, player, {frame + 1, 25});
        EXPECT_THAT(notes, IsEmpty());
    }
    // The player is replaced by an empty one, as the second run would otherwise append its bytes
    // to those of the first.
    std::string const picture = std::exchange(player, KeepingPlayer()).tracks.at(2).bytes;
    EXPECT_FALSE(picture.empty());
    Seconds const start(30, 25), end(31, 25);
    Jobs::Notes const notes = Jobs::playFile(path, dictionary, start, player, end);
    EXPECT_THAT(notes, IsEmpty());
    EXPECT_TRUE(player.tracks.at(2).bytes == picture);
}

TEST(Playing, JoinsARecordingAndFollowsItBehindTheDurationsInItsHeader)
{
    TemporaryFolder const folder;
    std::wstring const path = ffmpeg("-f lavfi -i testsrc2=s=96x64:r=25 -f lavfi -i anoisesrc=r=48000 -t 21 "
                                     "-c:v mpeg2video -g 12 -bf 2 -c:a pcm_s16le",
        folder / L"\u00E9.mxf");
    auto const whole = played(path, 0).tracks;

    std::string bytes = readString(path);
    constexpr std::size_t STATUS = 14, FOOTER_PARTITION = 44;
    // The header now looks as it does while recording goes on: open, without the place of a
    // footer, and with durations that are too short.
    bytes[STATUS] = Packs::PartitionPack::OPEN_INCOMPLETE;
    bytes.replace(FOOTER_PARTITION, 8, 8, '\0');
    std::string const duration("\2\2\0\x8\0\0\0\0\0\0\2\xD", 12); // of 525 frames
    // The 525 frames become 256. The new bytes differ from those that are sought, so the search
    // from the same place moves on.
    for (std::size_t at = 0; (at = bytes.find(duration, at)) != std::string::npos;)
        bytes.replace(at, 12, std::string("\2\2\0\x8\0\0\0\0\0\0\1\0", 12));

    // Nine tenths of the file are there at first, more than the 256 frames of the header, so
    // playing has to go on behind them.
    std::size_t const soFar = bytes.size() * 9 / 10;
    writeString(path, std::string_view(bytes).substr(0, soFar));
    std::atomic<bool> hasEnded = false;
    std::thread recorder([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(30));
        std::ofstream(Utils::wstringToString(path), std::ios::binary | std::ios::app) << bytes.substr(soFar);
        // This is set after the stream has been closed, so whoever sees it finds the whole file.
        hasEnded = true;
    });
    Jobs::Dictionary const& dictionary = Tests::dictionary();
    KeepingPlayer player;
    Jobs::Recording recording(path, hasEnded);
    Jobs::Clip clip(recording, dictionary);
    Jobs::Notes const notes = Jobs::join(clip, player);
    EXPECT_THAT(notes, IsEmpty());
    recorder.join();
    for (auto& [trackID, track] : player.tracks) {
        // B pictures behind the first key frame are left out, when they need an earlier one.
        EXPECT_TRUE(whole.at(trackID).bytes.ends_with(track.bytes.substr(track.starts[1])));
        auto& positions = track.positions;
        // The positions come in the order of decoding. Once sorted, each has to be one more than
        // the last, so the search for a pair that is not must find nothing.
        std::sort(positions.begin(), positions.end());
        EXPECT_EQ(std::adjacent_find(positions.begin(), positions.end(), [](auto a, auto b) { return a + 1 != b; }),
            positions.end());
        // Fewer than 400 of the 525 frames show that playing did not begin at the start of the
        // file.
        EXPECT_THAT(positions.size(), testing::AllOf(testing::Gt(20U), testing::Lt(400U)));
    }
}

TEST(Playing, RefusesARecordingThatHasNotBegun)
{
    TemporaryFolder const folder;
    std::atomic<bool> const hasEnded = false;
    EXPECT_THROW(Jobs::Recording(folder / L"none.mxf", hasEnded), std::runtime_error);
}

TEST(Playing, KnowsTheTracksAndTheTimecodeOfEditors)
{
    TemporaryFolder const folder;
    std::wstring const file = folder / L"editor.mxf";
    std::string bytes = readString(dataFile(L"op1a-mpeg2-pcm.mxf"));
    auto const tracksAre = ElementsAre(Pair(2, WhenDynamicCastTo<MPEG2VideoDescriptor const*>(NotNull())),
        Pair(3, WhenDynamicCastTo<WAVEAudioEssenceDescriptor const*>(NotNull())));
    auto const check = [&] {
        // The bytes are taken by reference, so the second check plays the file as it is after the
        // labels were exchanged.
        writeString(file, bytes);
        DataIO::File::FileDataSource source(file.c_str(), 32768);
        Clip const clip(source, dictionary());
        EXPECT_THAT(Jobs::descriptorsOf(clip.package), tracksAre);
        EXPECT_TRUE(Jobs::startTimecodeOf(clip.package).isDefined());
        EXPECT_EQ(clip.duration(), Seconds(2));
        EXPECT_EQ(played(file, 0).tracks.size(), 2U);
    };
    check();
    std::string const definition("\x06\x0E\x2B\x34\4\1\1\1\1\3\2", 11), aaf("\x80\x7D\0\x60\x08\x14\x3E\x6F", 8);
    for (auto const& [inMXF, inAAF] : {
             std::pair("\2\1", "\x6F\x3C\x8C\xE1\x6C\xEF\x11\xD2"),
             std::pair("\2\2", "\x78\xE1\xEB\xE1\x6C\xEF\x11\xD2"),
             std::pair("\1\1", "\x7F\x27\x5E\x81\x77\xE5\x11\xD2"),
         }) {
        // Only the first 13 bytes of a label are compared, but all 16 are replaced by 16 others,
        // so nothing in the file moves.
        for (std::size_t at = 0; (at = bytes.find(definition + inMXF, at)) != bytes.npos;)
            bytes.replace(at, 16, aaf + inAAF);
    }
    check();
}

} // namespace
} // namespace Quorvel::Tests
