/*
 * Tests that turn a clip back into separate files for its tracks and compare these with what went
 * in, or with what ffmpeg reads from the clip. A test gets its clip from wrap(), ffmpeg or a data
 * file, sometimes changes its bytes, and hands it to save(), which writes into one folder that
 * names() lists. Files are named after the clip and numbered from 1, so a row that uses a clip
 * name again must clear that folder first. Notes report what is odd about a usable clip, while
 * damage has to end in an exception.
 */
#include "Saving.h"
#include "Converting.h"
#include "Editing.h"
#include "Wrapping.h"

#include <Quorvel/GenericContainer/S436M/ANCPacketsAnalyzer.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Riff.h>
#include <Support/Slices.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <algorithm>
#include <filesystem>
#include <functional>

namespace Quorvel::Tests {
namespace {

namespace fs = std::filesystem;
using Jobs::Notes;
using testing::ElementsAre, testing::IsEmpty, testing::StartsWith;

// Members are built in the order in which they stand, so saved_ has to stay below folder_, from
// which it is made. The fixture only sets the path: names() depends on save() having made the
// folder.
class Saving : public testing::Test {
protected:
    Notes save(std::wstring const& clip) const { return Jobs::saveTracks(clip.c_str(), saved_, dictionary_); }

    std::wstring wrap(std::vector<Jobs::Analyzer> const& analyzers, std::wstring const& name) const
    {
        std::wstring const clip = folder_ / name;
        static_cast<void>(Jobs::wrap(analyzers, clip.c_str(), dictionary_));
        return clip;
    }

    /// Returns the names of the saved files.
    std::vector<std::string> names() const
    {
        std::vector<std::string> names;
        // Folders are listed along with the files in them, as the row for exr expects. The
        // iterator throws if saved_ is missing, so an empty list also says that the folder is
        // there.
        for (auto const& file : fs::recursive_directory_iterator(saved_))
            names.push_back(fs::relative(file.path(), saved_));
        std::sort(names.begin(), names.end());
        return names;
    }

    Jobs::Dictionary const dictionary_ = Jobs::loadDictionary(dictionaryFile().c_str());
    TemporaryFolder const folder_;
    std::wstring const saved_ = folder_ / L"saved";
};

TEST_F(Saving, GivesEachTrackAFileThatOtherProgramsRead)
{
    std::string const input = "-f lavfi -i testsrc2=s=720x608:r=25 -f lavfi -i anoisesrc=r=48000 -t 0.2 -ac 2 "
                              "-c:v mpeg2video -pix_fmt yuv422p ";
    std::pair<wchar_t const*, std::string> const clips[]{
        {L"frames", "-bf 2 -c:a pcm_s24le -f mxf"},
        {L"d10", "-g 1 -b:v 50M -minrate 50M -maxrate 50M -bufsize 2M -rc_init_occupancy 2M -dc 10 -intra_vlc 1 "
                 "-non_linear_quant 1 -qmin 1 -qmax 12 -ps 1 -flags +ildct+low_delay -c:a pcm_s16le -f mxf_d10"},
    };
    for (auto const& [name, options] : clips) {
        std::wstring const clip = ffmpeg(input + options, folder_ / (name + std::wstring(L".mxf")));
        EXPECT_THAT(save(clip), IsEmpty());
        auto const essence = [](std::wstring const& file, std::string const& format) {
            return outputOf("ffmpeg -v error -i " + shellWord(file) + " " + format + " -");
        };
        std::wstring const saved = saved_ + L"/" + name;
        EXPECT_EQ(readString(saved + L"-1.m2v"), essence(clip, "-c copy -f mpeg2video"));
        // Both sides are decoded to 24 bits, so headers play no part and the 16-bit sound of the
        // second clip can be compared in the same way.
        EXPECT_EQ(essence(saved + L"-2.wav", "-c:a pcm_s24le -f s24le"), essence(clip, "-c:a pcm_s24le -f s24le"));
    }
}

TEST_F(Saving, GivesBackWhatWasWrapped)
{
    struct {
        std::wstring kind, input;
        int rate;
        std::vector<std::string> names;
        std::vector<std::string> notes = {};
    } const rows[] = {
        {L"m4v", L"mpeg4-b-vops.m4v", 25, {"\u00E9-1.m4v"}},
        {L"exr", L"aces.exr", 24, {"\u00E9-1", "\u00E9-1/000001.exr", "\u00E9-1/000002.exr"}},
        {L"prores", L"standard.prores", 25, {"\u00E9-1.prores"},
            {"\u00E9-1.prores: Other programs do not read ProRes without a container."}},
    };
    for (auto const& [kind, input, rate, expected, notes] : rows) {
        fs::remove_all(saved_);
        EXPECT_EQ(
            save(wrap({Jobs::analyzerOf(kind, Jobs::openFile(dataFile(input).c_str()), rate)}, L"\u00E9.mxf")), notes);
        EXPECT_EQ(names(), expected);
        // The files joined in the order of their names must give the input again, so aces.exr is
        // two images one behind the other. The folder in the list is passed over.
        std::string essence;
        for (std::string const& name : expected)
            if (fs::is_regular_file(fs::path(saved_) / name))
                essence += readString(Jobs::pathOf(fs::path(saved_) / name));
        EXPECT_EQ(essence, readString(dataFile(input)));
    }
}

TEST_F(Saving, KeepsWhatWaveFilesSay)
{
    auto const text = [](std::string value, std::size_t width) {
        value.resize(width);
        return value;
    };
    auto const wave = [](unsigned formatTag, unsigned bits, std::string const& extension) {
        // With one channel, a frame is one sample of 2 bytes or 1 byte. The 5760 samples are three
        // frames at 25 Hz, but two frames and 1756 samples at 24000/1001 Hz, and no filling may
        // come back.
        unsigned const frameSize = bits / 8;
        std::string const format =
            le16(formatTag) + le16(1) + le32(48000) + le32(48000 * frameSize) + le16(frameSize) + le16(bits);
        return chunk(
            "RIFF", "WAVE" + chunk("fmt ", format) + extension + chunk("data", std::string(5760 * frameSize, 'x')));
    };
    // A frame has 1920 samples at 25 Hz and 2002 at 24000/1001 Hz, so the sound starts at frame
    // 100100 or at frame 96000.
    std::uint64_t const start = 48000 * 4004; // This is a whole frame at both rates.
    auto const broadcast = [&](char const* title, std::string const& date, std::string const& codingHistory) {
        // The fields before the coding history have to come to 602 bytes: 256 + 32 + 32 + 18 + 8 +
        // 2 + 64 + 190. The start is split into its lower and upper 32 bits.
        return chunk("bext", text(title, 256) + text("Me", 32) + text("Ref 7", 32) + date + le32(start) + le32(0) +
                                 le16(1) + text("\6\x0A\x2B\x34", 64) + text("", 190) + codingHistory);
    };
    std::string const take1 = wave(1, 16, broadcast("Take 1", "2015-06-3014:05:09", "A=PCM"));
    std::string const take2 = wave(1, 16, broadcast("Take 2", "2015-07-0110:00:00", "A=PCM"));
    // Where several files are wrapped, only a coding history lets one keep its date.
    std::string const undated = wave(1, 16, broadcast("Take 3", std::string(18, '\0'), ""));
    struct {
        Jobs::Rate rate;
        std::vector<std::string> inputs;
    } const rows[]{{25, {take1, wave(6, 8, ""), take2}}, {25, {undated, take2}}, {{24000, 1001}, {take1}}};
    for (auto const& [rate, inputs] : rows) {
        std::vector<Jobs::Analyzer> sounds;
        for (std::string const& input : inputs)
            sounds.push_back(Jobs::analyzerOf(L"wav", pieces({input}), rate));
        std::wstring const clip = folder_ / L"clip.mxf";
        EXPECT_THAT(Jobs::wrap(sounds, clip.c_str(), dictionary_, {.rate = rate}), IsEmpty());
        EXPECT_THAT(save(clip), IsEmpty());
        // Whole files are compared, so the chunks must also come back in their old order.
        // EXPECT_TRUE keeps thousands of bytes out of the message.
        for (std::size_t i = 0; i < inputs.size(); ++i)
            EXPECT_TRUE(readString(saved_ + L"/clip-" + std::to_wstring(i + 1) + L".wav") == inputs[i]) << i;
        fs::remove_all(saved_);
    }
}

/// Sound that was slowed down with its film has a fraction of a sample per second.
TEST_F(Saving, RoundsTheSamplingRate)
{
    std::wstring const clip =
        wrap({Jobs::analyzerOf(L"wav", Jobs::openFile(dataFile(L"tone.wav").c_str()), 25)}, L"clip.mxf");
    // The rate is changed after wrapping, since a wave file can only give a whole number of
    // samples per second.
    static_cast<void>(Jobs::edit(clip.c_str(), dictionary_, [](Jobs::HeaderMetadata const& metadata) {
        Types::Rational const samplingRate(44'100'000, 1001);
        for (auto const& [key, set] : *metadata)
            if (auto* const sound = dynamic_cast<Metadata::Structural::GenericSoundEssenceDescriptor*>(set.get()))
                sound->audioSamplingRate(&samplingRate);
    }));
    EXPECT_THAT(save(clip), IsEmpty());
    // The rate stands behind 12 bytes of RIFF header, 8 of chunk header, 2 of format tag and 2 of
    // channel count, provided that fmt comes first. 44100000 / 1001 is 44055.94, hence 44056.
    constexpr int SAMPLING_RATE = 24;
    EXPECT_EQ(readString(saved_ + L"/clip-1.wav").substr(SAMPLING_RATE, 4), le32(44056));
}

TEST_F(Saving, KeepsCaptionsAtTheirFrames)
{
    std::string const caption("\0\1\0\x09\4\4\0\4\0\0\0\4\0\0\0\1\x61\1\1x", 20);
    auto const captionsAt = [&](std::vector<int> const& frames) {
        std::string elements;
        for (int frame = 0; frame < 12; ++frame)
            elements += std::count(frames.begin(), frames.end(), frame) > 0 ? caption : std::string(2, '\0');
        return elements;
    };
    Jobs::Analyzer const pictures =
        Jobs::analyzerOf(L"m2v", Jobs::openFile(dataFile(L"mpeg2-open-gop.m2v").c_str()), 25);
    Jobs::Analyzer const data(new GenericContainer::S436M::ANCPacketsAnalyzer(pieces({captionsAt({2, 6, 10})}), 25));
    std::wstring const clip = wrap({pictures, data}, L"clip.mxf");

    // Other writers pad an element behind its last packet, or leave out that of a frame.
    std::string file = readString(clip);
    std::string const key("\x06\x0E\x2B\x34\1\2\1\1\x0D\1\3\1\x17", 13);
    std::string const fill("\x06\x0E\x2B\x34\1\1\1\2\3\1\2\x10\1\0\0\0", 16);
    // Each search starts one byte behind the last hit, so the loop steps from element to element
    // in the order of the frames.
    std::size_t element = 0;
    for (int frame = 0; frame < 10; ++frame) {
        element = file.find(key, element + 1);
        // An element without a caption is two zero bytes. With its second byte cleared this one
        // counts as empty too, and its other 18 bytes become padding.
        if (frame == 6)
            file[file.find(caption, element) + 1] = 0;
        // The new key covers the 16 bytes of the old one, so nothing moves and the length behind
        // it still holds. These two frames now have no element.
        if (frame == 8 || frame == 9)
            file.replace(element, fill.size(), fill);
    }
    writeString(clip, file);
    EXPECT_THAT(save(clip), ElementsAre("clip-2.anc: Other programs do not know such files."));
    // Frames 8 and 9 must come back as empty elements although the clip has none for them.
    // Otherwise the caption of frame 10 would move up to frame 8.
    EXPECT_THAT(readString(saved_ + L"/clip-2.anc"), StartsWith(captionsAt({2, 10})));
}

TEST_F(Saving, KeepsAllTracksOfASet)
{
    for (wchar_t const* const name : {L"left.mxf", L"right.mxf"})
        writeFile(folder_ / name, readFile(dataFile(L"opatom-pcm.mxf")));
    EXPECT_THAT(save(folder_ / L"left.mxf"), IsEmpty());
    EXPECT_THAT(save(folder_ / L"right.mxf"), IsEmpty());
    EXPECT_THAT(names(), ElementsAre("left-1.wav", "right-1.wav"));

    writeString(saved_ + L"/left-1.wav", "mine");
    EXPECT_THROW(static_cast<void>(save(folder_ / L"left.mxf")), std::runtime_error);
    EXPECT_EQ(readString(saved_ + L"/left-1.wav"), "mine");
}

TEST_F(Saving, SavesNothingOfADamagedFile)
{
    using Bytes = std::vector<std::uint8_t>;
    // Finds the next key of a sound element from an offset on. It gives end() where there is none,
    // so the rows below need a file with such a key behind their offset.
    auto const key = [](Bytes& bytes, std::size_t from) {
        constexpr std::uint8_t SOUND[] = {0x06, 0x0E, 0x2B, 0x34, 1, 2, 1, 1, 0x0D, 1, 3, 1, 0x16};
        return std::search(
            bytes.begin() + static_cast<std::ptrdiff_t>(from), bytes.end(), std::begin(SOUND), std::end(SOUND));
    };
    // The missing packet is taken out whole, with 20 bytes of key and length and 3840 of value, so
    // the packets around it are intact and only its absence tells of the damage.
    struct {
        char const* damage;
        wchar_t const* file;
        std::function<void(Bytes&)> apply;
    } const rows[] = {
        {"cut", L"op1a-mpeg2-pcm.mxf", [](Bytes& bytes) { bytes.resize(bytes.size() / 2); }},
        {"a hole", L"op1a-mpeg2-pcm.mxf",
            [](Bytes& bytes) { bytes.erase(bytes.begin() + 300'000, bytes.begin() + 300'512); }},
        {"a packet is missing", L"op1a-mpeg2-pcm.mxf",
            [&](Bytes& bytes) { bytes.erase(key(bytes, 300'000), key(bytes, 300'000) + 20 + 3840); }},
        {"a wrong key", L"op1a-mpeg2-pcm.mxf", [&](Bytes& bytes) { key(bytes, 300'000)[10] = 2; }},
        {"a wrong key of a clip", L"opatom-pcm.mxf", [&](Bytes& bytes) { key(bytes, 0)[10] = 2; }},
        {"a hole in a clip, whose last bytes are those of the footer", L"opatom-pcm.mxf",
            [](Bytes& bytes) { bytes.erase(bytes.begin() + 20'000, bytes.begin() + 21'255); }},
    };
    for (auto const& [damage, name, apply] : rows) {
        Bytes bytes = readFile(dataFile(name));
        apply(bytes);
        writeFile(folder_ / L"clip.mxf", bytes);
        EXPECT_THROW(static_cast<void>(save(folder_ / L"clip.mxf")), std::runtime_error) << damage;
        // Whatever was written before the damage was met must be gone again, but the folder itself
        // has to be there, or names() would throw.
        EXPECT_THAT(names(), IsEmpty()) << damage;
    }
}

TEST_F(Saving, TellsWhatTheProgrammeDoesNotPlay)
{
    std::vector<std::uint8_t> bytes = readFile(dataFile(L"op1a-mpeg2-pcm.mxf"));
    constexpr std::uint8_t ORIGIN[] = {0x4B, 0x02, 0, 8, 0, 0, 0, 0, 0, 0, 0, 0};
    // Setting the last byte makes the origin 5, and it also ends the match at this place. The next
    // search can therefore start from the same iterator without finding it again, which would
    // never end. Five frames of 0.04 s are the 0.20 s of the note.
    for (auto origin = bytes.begin();
         (origin = std::search(origin, bytes.end(), std::begin(ORIGIN), std::end(ORIGIN))) != bytes.end();)
        origin[11] = 5;
    writeFile(folder_ / L"clip.mxf", bytes);
    EXPECT_THAT(save(folder_ / L"clip.mxf"), ElementsAre("The new files begin 0.20 s before the programme."));
}

} // namespace
} // namespace Quorvel::Tests
