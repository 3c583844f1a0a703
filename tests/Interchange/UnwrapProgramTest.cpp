/*
 * Runs the example program `unwrap` on MXF files and checks its exit status, its messages and the
 * track files it writes. The inputs are sample files or come from ffmpeg and the `wrap` program,
 * and many are patched to look edited, unfinished, cut short or damaged. Most patches keep the
 * number of bytes, so that offsets and lengths elsewhere in the file stay true. All runs of a test
 * write to the same folder `out`, so a test that compares two runs has to read the first result
 * before it starts the second.
 */
#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/Packs/PartitionPack.h>
#include <Support/Bytes.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <algorithm>

namespace Quorvel::Tests {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

/// Makes `count` sequences and components of a file last 20 edit units instead of 50. So many before them keep theirs.
void shorten(std::vector<std::uint8_t>& file, int count, int before = 0)
{
    // A two-byte tag and a two-byte length of 8 stand before the value of 50, so other numbers
    // that happen to be 50 do not match.
    constexpr std::uint8_t DURATION_OF_50[] = {0x02, 0x02, 0, 8, 0, 0, 0, 0, 0, 0, 0, 50};
    // The first `before` matches are passed over and the next `count` are changed. With a count of
    // 2 behind 4, the fifth and the sixth change. A changed item no longer matches, so a second
    // call on the same file counts only those that still say 50.
    for (auto item = file.begin(); before + count > 0; before > 0 ? --before : --count) {
        item = std::search(item, file.end(), std::begin(DURATION_OF_50), std::end(DURATION_OF_50));
        item += std::size(DURATION_OF_50);
        if (before == 0)
            item[-1] = 20;
    }
}
// Three tracks with a sequence and a component each. The sets of one package come before those of
// the next, so multiples of this number select whole packages.
constexpr int TIMED_SETS_OF_PACKAGE = 6;

/// Makes the header metadata those of a recording that had 20 of its 50 edit units.
void reopen(std::vector<std::uint8_t>& file)
{
    // The header partition pack has to start at the first byte of the file. Its key takes 16 bytes
    // and its length 4, and 24 bytes of other fields stand before the offset of the footer: 16 + 4
    // + 24 = 44.
    constexpr std::size_t STATUS_IN_KEY = 14, FOOTER_PARTITION = 44;
    file[STATUS_IN_KEY] = Packs::PartitionPack::OPEN_INCOMPLETE;
    // An offset of zero says that the place of the footer is not known.
    ByteCoders::storeBigEndian<std::uint64_t>(0, &file[FOOTER_PARTITION]);
    shorten(file, 2 * TIMED_SETS_OF_PACKAGE);
}

// Overwrites every occurrence and goes on behind the replacement, so new bytes are not searched
// again. Both sequences should have the same length, since nothing is moved to make room.
void replace(Bytes& file, Bytes const& old, Bytes const& replacement)
{
    auto place = file.begin();
    while ((place = std::search(place, file.end(), old.begin(), old.end())) != file.end())
        place = std::copy(replacement.begin(), replacement.end(), place);
}

class Unwrap : public testing::Test {
protected:
    Outcome unwrap(std::wstring const& file) const
    {
        return run(example(L"unwrap") + " " + shellWord(file) + " " + shellWord(folder_ / L"out"));
    }
    std::size_t sizeOfTrack(int number) const
    {
        return readFile(folder_ / (L"out/track-" + std::to_wstring(number))).size();
    }

    TemporaryFolder folder_;
};

TEST_F(Unwrap, NumbersTheTracksAsThePackageDoes)
{
    std::wstring const file = folder_ / L"sound first.mxf";
    std::wstring const sound = ffmpeg("-f lavfi -i sine=r=48000:d=1", folder_ / L"tone.wav");
    std::wstring const pictures = dataFile(L"mpeg2-open-gop.m2v");
    // The sound is named first, so it has to become track 1 and the pictures track 2.
    outputOf(example(L"wrap") + " -o " + shellWord(file) + " " + shellWord(sound) + " " + shellWord(pictures));

    Outcome const outcome = unwrap(file);
    EXPECT_EQ(outcome.status, 0);
    EXPECT_EQ(outcome.errors, "");
    // One second of 48,000 mono samples with two bytes each makes 96,000 bytes, or 3,840 in each
    // of 25 packets.
    EXPECT_THAT(outcome.output, HasSubstr("track-1: 96000 bytes in 25 packets\n"));
    EXPECT_EQ(readFile(folder_ / L"out/track-2"), readFile(pictures));
}

TEST_F(Unwrap, ReadsClipWrappedSoundInLargeUnits)
{
    // The 49,920 bytes would be 13 frames at 25 a second. One packet shows that the clip is not
    // read frame by frame.
    EXPECT_THAT(unwrap(dataFile(L"opatom-pcm.mxf")).output, HasSubstr("track-1: 49920 bytes in 1 packets\n"));
}

TEST_F(Unwrap, CutsPCMWhereTheClipOfThePackageDoes)
{
    // The clip ends at sample 21,000 of the 24,960 in the file, so something is cut off at both
    // ends.
    std::size_t const sampleSize = 2, start = 1000, duration = 20'000;
    ASSERT_EQ(unwrap(dataFile(L"opatom-pcm.mxf")).status, 0);
    // The whole sound is kept here because the next run overwrites the track.
    auto const sound = readString(folder_ / L"out/track-1");
    auto bytes = readFile(dataFile(L"opatom-pcm.mxf"));
    // These offsets hold for this one sample file and have to be found anew if it is replaced.
    constexpr std::size_t SEQUENCE_DURATION = 3646, CLIP_DURATION = 3743, CLIP_START = 3755;
    for (std::size_t const place : {SEQUENCE_DURATION, CLIP_DURATION})
        ByteCoders::storeBigEndian<std::uint64_t>(duration, &bytes[place]);
    ByteCoders::storeBigEndian<std::uint64_t>(start, &bytes[CLIP_START]);

    constexpr std::uint8_t INDEX_SID_OF_2[] = {0x3F, 0x06, 0, 4, 0, 0, 0, 2};
    auto const item = std::search(bytes.begin(), bytes.end(), std::begin(INDEX_SID_OF_2), std::end(INDEX_SID_OF_2));
    // The first round leaves the IndexSID as it is. The second sets it to 0, which means that
    // there is no index, and the cut must come out the same.
    for (std::uint8_t const indexSID : {2, 0}) {
        item[std::size(INDEX_SID_OF_2) - 1] = indexSID;
        writeFile(folder_ / L"part.mxf", bytes);
        EXPECT_EQ(unwrap(folder_ / L"part.mxf").errors, "");
        EXPECT_TRUE(readString(folder_ / L"out/track-1") == sound.substr(start * sampleSize, duration * sampleSize));
    }

    // The label of MPEG sound takes the place of two optional properties. Such sound has to be decoded whole.
    constexpr std::size_t CONTAINER_DURATION = 4654, AVERAGE_BYTES_PER_SECOND = 4705;
    // The item has 2 + 2 + 16 = 20 bytes, just as many as the 8 and 12 removed below, so the
    // length of the set stays right.
    Bytes const compression{0x3D, 0x06, 0, 16, 6, 0xE, 0x2B, 0x34, 4, 1, 1, 1, 4, 2, 2, 2, 3, 2, 5, 0};
    // The property further back is erased first, so the offset of the other one still holds.
    bytes.erase(bytes.begin() + AVERAGE_BYTES_PER_SECOND, bytes.begin() + AVERAGE_BYTES_PER_SECOND + 8);
    bytes.erase(bytes.begin() + CONTAINER_DURATION, bytes.begin() + CONTAINER_DURATION + 12);
    bytes.insert(bytes.begin() + CONTAINER_DURATION, compression.begin(), compression.end());
    writeFile(folder_ / L"compressed.mxf", bytes);
    EXPECT_EQ(unwrap(folder_ / L"compressed.mxf").errors, "");
    // The package still asks for 20,000 samples, yet the whole track is expected.
    EXPECT_TRUE(readString(folder_ / L"out/track-1") == sound);
}

TEST_F(Unwrap, LosesNoSampleWhereFramesAreNoWholeNumberOfSamples)
{
    // With `-bitexact` ffmpeg adds no chunk about the encoder, so the samples start right behind a
    // header of 44 bytes.
    std::wstring const sound = ffmpeg("-f lavfi -i anoisesrc=r=48000:d=1 -bitexact", folder_ / L"noise.wav");
    std::wstring const file = folder_ / L"ntsc.mxf";
    outputOf(example(L"wrap") + " --rate 30000/1001 -o " + shellWord(file) + " " + shellWord(sound));

    // The tracks count samples in place of frames, and the clip plays 20,000 of them from the start of the ninth frame.
    constexpr std::size_t WAVE_HEADER = 44, START = 12'813, DURATION = 20'000;
    // A frame has 48,000 * 1001 / 30,000 = 1601.6 samples, so the ninth begins at 8 * 1601.6 =
    // 12,812.8, and its first whole sample is number 12,813.
    Bytes bytes = readFile(file);
    // The edit rate of the tracks changes from 30000/1001 to 48000/1.
    replace(bytes, {0x4B, 1, 0, 8, 0, 0, 0x75, 0x30, 0, 0, 3, 0xE9}, {0x4B, 1, 0, 8, 0, 0, 0xBB, 0x80, 0, 0, 0, 1});
    // The old duration is 30 frames. The new one needs two bytes: 20,000 is 78 * 256 + 32.
    replace(
        bytes, {2, 2, 0, 8, 0, 0, 0, 0, 0, 0, 0, 30}, {2, 2, 0, 8, 0, 0, 0, 0, 0, 0, DURATION >> 8, DURATION & 0xFF});
    replace(
        bytes, {0x12, 1, 0, 8, 0, 0, 0, 0, 0, 0, 0, 0}, {0x12, 1, 0, 8, 0, 0, 0, 0, 0, 0, START >> 8, START & 0xFF});
    writeFile(file, bytes);
    ASSERT_EQ(unwrap(file).status, 0);
    EXPECT_TRUE(
        readString(folder_ / L"out/track-1") == readString(sound).substr(WAVE_HEADER + 2 * START, 2 * DURATION));
}

TEST_F(Unwrap, SavesWhatIsLeftOfAFileThatIsCutShort)
{
    auto bytes = readFile(dataFile(L"op1a-mpeg2-pcm.mxf"));
    bytes.resize(30'000); // The cut goes through the second picture.
    writeFile(folder_ / L"cut.mxf", bytes);
    Outcome const outcome = unwrap(folder_ / L"cut.mxf");
    // A file that is cut short is no failure. The program warns and keeps what it could read.
    EXPECT_EQ(outcome.status, 0);
    EXPECT_THAT(outcome.errors, HasSubstr("cut.mxf: Warning: the file is cut short."));
    EXPECT_GT(sizeOfTrack(1), 12'727U);
    // This is the sound of one frame: 1,920 samples with two bytes each.
    EXPECT_EQ(sizeOfTrack(2), 3840U);
}

TEST_F(Unwrap, SavesAllOfARecordingWhoseHeaderWasNeverFinished)
{
    auto recording = readFile(dataFile(L"op1a-mpeg2-pcm.mxf"));
    reopen(recording);
    constexpr std::size_t FOOTER_OFFSET = 600'576;
    // The order matters. The second size cuts off the footer, and only then does the third one
    // grow the file again, with zeros in place of what was there.
    for (std::size_t const size : {recording.size(), FOOTER_OFFSET, FOOTER_OFFSET + 100'000}) {
        recording.resize(size); // A loss of power can leave zeros at the end.
        writeFile(folder_ / L"unfinished.mxf", recording);
        // The header claims 20 edit units, but it is marked as open and incomplete, so all 50 must
        // be saved.
        EXPECT_THAT(unwrap(folder_ / L"unfinished.mxf").output,
            AllOf(HasSubstr("track-1: 352183 bytes in 50 packets"), HasSubstr("track-2: 192000 bytes in 50 packets")));
    }
}

TEST_F(Unwrap, TellsOfEssenceThatThePackageDoesNotPlay)
{
    auto bytes = readFile(dataFile(L"op1a-mpeg2-pcm.mxf"));
    // Only the first package gets shorter, while the other still tells of 50 edit units. The
    // program saves 20 * 3,840 = 76,800 bytes of sound and mentions the rest in its output.
    shorten(bytes, TIMED_SETS_OF_PACKAGE);
    writeFile(folder_ / L"shortened.mxf", bytes);
    EXPECT_THAT(
        unwrap(folder_ / L"shortened.mxf").output, AllOf(HasSubstr("track-2: 76800 bytes in 20 packets"),
                                                       HasSubstr("Not all essence with the BodySID 1 was saved.")));
}

TEST_F(Unwrap, WarnsOfEssenceBehindTheEndOfItsTracks)
{
    auto bytes = readFile(dataFile(L"op1a-mpeg2-pcm.mxf"));
    // Now both packages say 20 and the header is still marked as finished, so the program keeps to
    // the 20 and warns. Compare reopen(), after which all 50 are saved.
    shorten(bytes, 2 * TIMED_SETS_OF_PACKAGE);
    writeFile(folder_ / L"longer.mxf", bytes);
    Outcome const outcome = unwrap(folder_ / L"longer.mxf");
    EXPECT_THAT(outcome.output, HasSubstr("track-2: 76800 bytes in 20 packets"));
    EXPECT_THAT(outcome.errors, HasSubstr("longer.mxf: Warning: the essence goes on behind the end of its tracks."));

    // The end of a single track is missed too, and that of a clip.
    bytes = readFile(dataFile(L"op1a-mpeg2-pcm.mxf"));
    // This changes the matches 5 and 6, the third track of the first package.
    shorten(bytes, 2, 4);
    // Ten matches are left. Eight are passed over, so the original matches 11 and 12 change, the
    // third track of the second package.
    shorten(bytes, 2, 8);
    // Two seconds at 25 pictures a second give the duration of 50 that shorten() looks for.
    std::wstring const clip =
        ffmpeg("-f lavfi -i testsrc=s=96x64:r=25:d=2 -c:v mpeg2video -f mxf_opatom", folder_ / L"clip.mxf");
    auto clipBytes = readFile(clip);
    shorten(clipBytes, 8);
    for (auto const& [file, shortened] : {std::pair(folder_ / L"longer.mxf", bytes), std::pair(clip, clipBytes)}) {
        writeFile(file, shortened);
        EXPECT_THAT(unwrap(file).errors, HasSubstr("Warning: the essence goes on")) << shellWord(file);
    }

    // Without an index, pictures that end early are missed too when the sound reaches the end of the file.
    bytes = readFile(dataFile(L"op1a-mpeg2-pcm.mxf"));
    // Matches 3 and 4 change here, and then 9 and 10, as the second call no longer sees the first
    // two. This is the second track of both packages, the pictures.
    shorten(bytes, 2, 2);
    shorten(bytes, 2, TIMED_SETS_OF_PACKAGE);
    constexpr std::uint8_t INDEX_SID_OF_2[] = {0x3F, 0x06, 0, 4, 0, 0, 0, 2};
    auto const item = std::search(bytes.begin(), bytes.end(), std::begin(INDEX_SID_OF_2), std::end(INDEX_SID_OF_2));
    item[std::size(INDEX_SID_OF_2) - 1] = 0;
    writeFile(folder_ / L"longer.mxf", bytes);
    EXPECT_THAT(unwrap(folder_ / L"longer.mxf").errors, HasSubstr("Warning: the essence goes on"));
    // The sound kept its 50 edit units, so all 50 * 3,840 bytes must be there.
    EXPECT_EQ(sizeOfTrack(2), 192'000U);
}

TEST_F(Unwrap, WarnsOfEssenceThatNoTrackStandsFor)
{
    // The sound has another track number than its elements.
    auto bytes = readFile(dataFile(L"op1a-mpeg2-pcm.mxf"));
    // Only the number in the metadata changes. The elements keep 16010300, which is why the
    // warning names that one.
    replace(bytes, {0x48, 0x04, 0, 4, 0x16, 1, 3, 0}, {0x48, 0x04, 0, 4, 0x16, 1, 8, 0});
    writeFile(folder_ / L"other number.mxf", bytes);
    EXPECT_THAT(unwrap(folder_ / L"other number.mxf").errors, HasSubstr("BodySID 1 and the track number 16010300."));

    // The last partition belongs to a container of which the header metadata do not know.
    bytes = readFile(dataFile(L"small-partitions.mxf"));
    // The partition starts at 12,680. Its key and length take 20 bytes and the BodySID ends 64
    // bytes into the value, so byte 83 is the lowest byte of the BodySID.
    constexpr std::size_t BODY_SID_OF_LAST_PARTITION = 12'680 + 83;
    bytes[BODY_SID_OF_LAST_PARTITION] = 3;
    writeFile(folder_ / L"unknown container.mxf", bytes);
    EXPECT_THAT(unwrap(folder_ / L"unknown container.mxf").errors, HasSubstr("essence with the BodySID 3 and"));
}

TEST_F(Unwrap, SavesTracksWithTheDataDefinitionsOfAAF)
{
    auto bytes = readFile(dataFile(L"op1a-mpeg2-pcm.mxf"));
    // Both labels begin with these 12 bytes and differ in the 4 that are joined to them. The
    // replacements have 16 bytes too, so nothing moves.
    Bytes const definition = {0x06, 0x0E, 0x2B, 0x34, 4, 1, 1, 1, 1, 3, 2, 2};
    replace(bytes, joined({definition, {1, 0, 0, 0}}),
        {0x80, 0x7D, 0x00, 0x60, 0x08, 0x14, 0x3E, 0x6F, 0x6F, 0x3C, 0x8C, 0xE1, 0x6C, 0xEF, 0x11, 0xD2});
    replace(bytes, joined({definition, {2, 0, 0, 0}}),
        {0x80, 0x7D, 0x00, 0x60, 0x08, 0x14, 0x3E, 0x6F, 0x78, 0xE1, 0xEB, 0xE1, 0x6C, 0xEF, 0x11, 0xD2});
    writeFile(folder_ / L"edited.mxf", bytes);
    Outcome const outcome = unwrap(folder_ / L"edited.mxf");
    EXPECT_EQ(outcome.errors, "");
    EXPECT_THAT(outcome.output, AllOf(HasSubstr(" in 50 packets\n"), HasSubstr("track-2: 192000 bytes")));
}

TEST_F(Unwrap, SavesAClipThatWasWrittenToAPipe)
{
    std::string const pictures = "-f lavfi -i testsrc=s=96x64:r=25:d=4 -c:v mpeg2video -g 12 -bf 2 -f mxf_opatom";
    ASSERT_EQ(unwrap(ffmpeg(pictures, folder_ / L"finished.mxf")).status, 0);
    // The second run writes to the same track file, so the essence of the finished file is read
    // before it.
    auto const essence = readFile(folder_ / L"out/track-1");

    // Through a pipe ffmpeg cannot go back to fill in what it learns at the end. The essence must
    // come out the same, with 4 * 25 = 100 packets.
    outputOf("ffmpeg -v error " + pictures + " - >" + shellWord(folder_ / L"piped.mxf"));
    Outcome const outcome = unwrap(folder_ / L"piped.mxf");
    EXPECT_EQ(outcome.errors, "");
    EXPECT_THAT(outcome.output, HasSubstr(" in 100 packets"));
    EXPECT_EQ(readFile(folder_ / L"out/track-1"), essence);
}

TEST_F(Unwrap, MissesNothingOfAStreamThatWasCutBetweenBPictures)
{
    std::wstring const whole =
        ffmpeg("-f lavfi -i testsrc=s=96x64:r=25:d=1 -c:v mpeg2video -g 12 -bf 2", folder_ / L"whole.mxf");
    // A copy counts pictures in stored order, where a reference picture stands before the B
    // pictures that are shown ahead of it. The 15 that are kept can therefore leave gaps in the
    // order of display.
    Outcome const outcome = unwrap(ffmpeg("-i " + shellWord(whole) + " -c copy -frames:v 15", folder_ / L"part.mxf"));
    EXPECT_EQ(outcome.errors, "");
    EXPECT_THAT(outcome.output, HasSubstr(" in 15 packets"));
}

TEST_F(Unwrap, TellsOfEssenceThatDamageHasHidden)
{
    auto whole = readFile(dataFile(L"op1a-mpeg2-pcm.mxf"));
    constexpr std::uint8_t SOUND_KEY[] = {0x06, 0x0E, 0x2B, 0x34, 0x01, 0x02, 0x01, 0x01, 0x0D, 0x01, 0x03, 0x01, 0x16};
    // Works on a copy of `whole` and spoils the first byte of `count` keys from the offset on. A
    // spoilt key no longer matches, so the next search may start at the same place. `whole` is
    // captured by reference, so a later change to it counts too.
    auto const withoutSoundKeys = [&](std::size_t offset, int count) {
        auto bytes = whole;
        for (auto key = bytes.begin() + offset; count > 0; --count)
            *(key = std::search(key, bytes.end(), std::begin(SOUND_KEY), std::end(SOUND_KEY))) = 0;
        writeFile(folder_ / L"damaged.mxf", bytes);
        return unwrap(folder_ / L"damaged.mxf");
    };
    // One lost packet has to be noticed both at the start of the sound and in the middle of the
    // file.
    for (std::size_t const offset : {std::size_t{0}, whole.size() / 2})
        EXPECT_THAT(withoutSoundKeys(offset, 1).errors, HasSubstr("track-2: Warning: some of the essence"));
    // All 50 sound packets are hidden here, so nothing is left of the track and the message is
    // another one.
    EXPECT_THAT(
        withoutSoundKeys(0, 50).output, HasSubstr("No essence of its own was found for the track with the ID 3"));

    auto bytes = whole;
    auto const soundKey = std::search(bytes.begin(), bytes.end(), std::begin(SOUND_KEY), std::end(SOUND_KEY));
    constexpr std::size_t BYTE_OF_LENGTH = 18; // The packet now ends 256 bytes too early.
    // The length of 3,840 is 0x0F00, and this byte holds the 0x0F. One less makes 0x0E00, or
    // 3,584.
    --soundKey[BYTE_OF_LENGTH];
    writeFile(folder_ / L"damaged.mxf", bytes);
    EXPECT_THAT(unwrap(folder_ / L"damaged.mxf").errors, HasSubstr("damaged.mxf: Warning: the file is damaged."));

    // With an unfinished header the durations cannot show that a packet is missing, yet the
    // warning must still come.
    reopen(whole);
    EXPECT_THAT(withoutSoundKeys(whole.size() / 2, 1).errors, HasSubstr("track-2: Warning: some of the essence"));
}

TEST_F(Unwrap, SavesWhatItHasReadWhenALaterPacketCannotBeRead)
{
    Bytes bytes = readFile(dataFile(L"op1a-mpeg2-pcm.mxf"));
    ASSERT_EQ(unwrap(dataFile(L"op1a-mpeg2-pcm.mxf")).status, 0);
    std::string const pictures = readString(folder_ / L"out/track-1");
    std::string const sound = readString(folder_ / L"out/track-2");

    constexpr std::uint8_t PICTURE_KEY[] = {0x06, 0x0E, 0x2B, 0x34, 1, 2, 1, 1, 0x0D, 1, 3, 1, 0x15};
    constexpr std::size_t LENGTH_IN_PACKET = 16;
    auto const key =
        std::search(bytes.begin() + bytes.size() / 2, bytes.end(), std::begin(PICTURE_KEY), std::end(PICTURE_KEY));
    // A long length field starts with 0x80 plus the number of bytes that follow. The flipped bit
    // adds 16 to that number, and no more than 8 are allowed.
    key[LENGTH_IN_PACKET] ^= 0x10; // No length field is that long.
    writeFile(folder_ / L"damaged.mxf", bytes);
    Outcome const outcome = unwrap(folder_ / L"damaged.mxf");
    EXPECT_EQ(outcome.status, 1);
    EXPECT_THAT(outcome.errors, HasSubstr("damaged.mxf: berLength <= 9: Invalid BER length."));
    // The damage lies in the second half of the file, so more than a third of each track must have
    // been saved before it. What is saved has to be an unchanged beginning of the track.
    EXPECT_GT(sizeOfTrack(1), pictures.size() / 3);
    EXPECT_GT(sizeOfTrack(2), sound.size() / 3);
    EXPECT_TRUE(pictures.starts_with(readString(folder_ / L"out/track-1")));
    EXPECT_TRUE(sound.starts_with(readString(folder_ / L"out/track-2")));

    // A full disk is told of too, and costs no other track its essence.
    outputOf("cd " + shellWord(folder_ / L"out") + " && rm * && ln -s /dev/full track-1");
    EXPECT_THAT(unwrap(folder_ / L"damaged.mxf").errors,
        AllOf(HasSubstr("out/track-1: "), HasSubstr("damaged.mxf: berLength <= 9: Invalid BER length.")));
    EXPECT_GT(sizeOfTrack(2), sound.size() / 3);
}

TEST_F(Unwrap, NamesTheFileThatFails)
{
    Outcome const usage = run(example(L"unwrap"));
    EXPECT_EQ(usage.status, 1);
    EXPECT_THAT(usage.errors, StartsWith("Usage: unwrap"));

    Outcome const noMXF = unwrap(dataFile(L"bext.wav"));
    EXPECT_EQ(noMXF.status, 1);
    EXPECT_THAT(noMXF.errors, HasSubstr("bext.wav: header != 0: No header partition found\n"));

    // The folder is made beforehand so that the link already stands where the program opens its
    // first track.
    outputOf("mkdir " + shellWord(folder_ / L"out") + " && ln -s /dev/full " + shellWord(folder_ / L"out/track-1"));
    Outcome const fullDisk = unwrap(dataFile(L"opatom-pcm.mxf"));
    EXPECT_EQ(fullDisk.status, 1);
    EXPECT_THAT(fullDisk.errors, HasSubstr("out/track-1: "));
}

} // namespace
} // namespace Quorvel::Tests
