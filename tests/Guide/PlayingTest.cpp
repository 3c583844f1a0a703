// The functions at the head of this file are the code of docs/playing.md.

#include "Guide.h"

#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/DataIO/StreamingDataSource.h>
#include <Quorvel/Essence/Converters/S331MDemux.h>
#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/MXFIO/EssenceReader.h>
#include <Quorvel/MXFIO/Reader2.h>

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <fstream>
#include <limits>
#include <list>
#include <map>
#include <optional>
#include <set>

#include <Quorvel/ByteCoders/Endian.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <thread>

namespace {

using Seconds = Templates::Rational<long long>;

// Derive your player from this.
class Player {
public:
    virtual ~Player() = default;
    // Gets each packet in pieces, and of PCM only the samples that play.
    virtual void take(std::uint32_t trackID, std::uint8_t const* bytes, std::uint64_t size) = 0;
    // Hears that the packet is complete, and where it is displayed. Returns false to stop.
    virtual bool endPacket(std::uint32_t trackID, long long position) = 0;
};

// This is an open file. It borrows the source.
struct Clip {
    Clip(DataIO::RandomAccessDataSource& source, Dictionary const& dictionary)
        : reader(source, dictionary, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS),
          partition(*reader.backwardFirstPartitionWithFinalMetadata()),
          metadata(partition.metadata()),
          package(materialPackageOf(metadata.get())),
          essence(reader, *findPreface(*metadata), package, false, false, nullptr)
    {
        // A recording that is not finished goes on behind the durations in its header metadata.
        essence.readRollout(partition.partitionPack().isOpen());
        // Sound on its own may count samples, and would come one at a time.
        std::list<TimelineTrack*> tracks;
        getAllEssenceTracks(package, tracks);
        auto const countsFrames = [](auto* track) { return track->editRate() && track->editRate()->value() < 1000; };
        if (std::none_of(tracks.begin(), tracks.end(), countsFrames))
            essence.changeMasterEditRate(25);
    }

    MXFIO::Reader2 reader;
    MXFIO::Partition& partition;
    SharedPtr<Metadata::PartitionMetadata> metadata;
    MaterialPackage& package;
    MXFIO::EssenceReader essence;
};

void play(Clip& clip, Seconds const& start, Player& player); // is shown below.

void playFile(wchar_t const* path, Dictionary const& dictionary, Seconds const& start, Player& player)
{
    DataIO::File::FileDataSource file(path, 32 * 1024); // Small packets go through a buffer of this size.
    Clip clip(file, dictionary);
    play(clip, start, player);
}

using Unit = MXFIO::EssenceReader::ElementEditUnit;

// This is the format of PCM. All other essence has no channels here.
struct PCM {
    explicit PCM(Unit const& unit) : isD10(unit.editUnit.packet->key()[12] == 6)
    {
        auto const* const sound = dynamic_cast<GenericSoundEssenceDescriptor const*>(unit.descriptor);
        auto const* const coding = sound ? sound->soundEssenceCompression() : nullptr;
        bool const isCompressed = coding && (*coding)[11] == 2; // as in 06.0E.2B.34.04.01.01.xx.04.02.02.02
        bool const isPCM = isD10 || (dynamic_cast<WAVEAudioEssenceDescriptor const*>(sound) && !isCompressed);
        if (!isPCM || !sound || !sound->channelCount() || !sound->quantizationBits() || !sound->audioSamplingRate())
            return;
        channels = sound->channelCount()->value();
        bytesPerSample = (sound->quantizationBits()->value() + 7) / 8;
        samplingRate = Seconds(sound->audioSamplingRate()->value());
    }

    bool isD10;
    unsigned int channels = 0;
    unsigned int bytesPerSample = 0;
    Seconds samplingRate;
};

struct Range {
    std::uint64_t begin, end;
};

// Returns the bytes of a packet that play. PCM is cut to the sample, and all else has to be decoded whole.
Range playedBytes(Unit const& unit, PCM const& format, Seconds const& start, bool playsRollout)
{
    constexpr std::uint64_t ALL = std::numeric_limits<std::uint64_t>::max();
    if (format.channels == 0)
        return {0, ALL};
    if (unit.duration == 0)
        return {0, 0};

    // An edit unit may be a frame or a sample. A seek leads to the start of one, and `start` may lie behind that.
    auto const& counts = unit.editUnit;
    long long const rollout = playsRollout ? 0 : counts.rollout;
    Seconds const editRate = (Seconds(counts.duration) - counts.precharge - rollout - counts.excess) / unit.duration;
    Seconds const precharge = std::max<Seconds>(counts.precharge, start * editRate % 1 - counts.position);
    auto const bytesOf = [&](Seconds const& editUnits) -> std::uint64_t {
        Seconds const samples = editUnits / editRate * format.samplingRate + Seconds(1, 2);
        return samples.numerator() / samples.denominator() * format.channels * format.bytesPerSample;
    };
    return {bytesOf(precharge), rollout > 0 ? bytesOf(counts.duration - rollout) : ALL};
}

// This makes PCM of the sound of D-10, which is SMPTE 331M, whatever its descriptor says.
class D10Sound : public Essence::Converters::S331MDemux {
public:
    D10Sound(PCM const& format, std::function<void(KLV::Value&)> take)
        : S331MDemux(format.channels),
          take_(std::move(take))
    {
        ignoreValidChannelFlag(true);
        downQuantize(true);
        forceBitsPerSample(8 * format.bytesPerSample);
    }

    void handleGroupFormat(std::uint8_t, Templates::Rational<int> const&, std::uint8_t) override {}
    void handleGroupData(std::size_t group, KLV::Value& samples) override
    {
        if (group == 0) // The other channels are not used.
            take_(samples);
    }

private:
    std::function<void(KLV::Value&)> take_;
};

void play(Clip& clip, Seconds const& start, Player& player)
{
    if (!clip.essence.seek(start))
        throw std::runtime_error("The clip is not that long.");

    std::vector<std::uint8_t> buffer(256 * 1024);
    for (Unit unit;;) {
        clip.essence.nextElementEditUnit(MAXIMUM_TO_SKIP, unit);
        if (!unit.editUnit.packet)
            break;
        PCM const format(unit);
        Range const played = playedBytes(unit, format, start, clip.essence.readRollout());
        auto const take = [&](KLV::Value& value) {
            value.skip(played.begin);
            KLV::Value part(value, played.end - played.begin);
            while (std::uint64_t const size = part.readUpTo(buffer.data(), buffer.size()))
                player.take(unit.trackID, buffer.data(), size);
        };
        KLV::Value& value = unit.editUnit.packet->value();
        try {
            if (format.isD10 && format.channels > 0)
                D10Sound(format, take).handleData(value);
            else
                take(value);
        } catch (Exceptions::InvalidLength const&) { // The file ends within a packet of D-10 sound.
        }
        if (!player.endPacket(unit.trackID, unit.editUnit.position))
            break;
    }
}

// Numbers the pictures that a decoder puts out: 0 is the one at `start`. Each start needs a new object.
class PictureNumbers {
public:
    // Returns false for a packet that is not to be decoded, since its picture needs an earlier GOP.
    bool add(long long position)
    {
        first_ = first_.value_or(position);
        if (position < *first_ && *first_ <= 0)
            return false;
        positions_.insert(position);
        return true;
    }
    long long next() { return positions_.empty() ? -1 : positions_.extract(positions_.begin()).value(); }

private:
    std::optional<long long> first_;
    std::multiset<long long> positions_; // of the packets whose pictures have not come out
};

std::map<std::uint32_t, FileDescriptor const*> descriptorsOf(MaterialPackage const& package) // by TrackID
{
    std::map<std::uint32_t, FileDescriptor const*> descriptors;
    std::list<TimelineTrack*> tracks;
    getAllEssenceTracks(package, tracks);
    for (TimelineTrack const* const track : tracks) {
        Sequence const& clips = *track->sequence();
        auto const* const clip = clips.structuralComponentsCount() > 0
                                     ? dynamic_cast<SourceClip const*>(clips.structuralComponent(0))
                                     : nullptr;
        auto const* const source = clip ? dynamic_cast<SourcePackage const*>(clip->sourcePackage()) : nullptr;
        if (source && clip->sourceTrack() && track->trackID())
            descriptors[track->trackID()->value()] = fileDescriptorForTrack(*source, clip->sourceTrack()->value());
    }
    return descriptors;
}

// This file grows until the host sets `hasEnded`, which it does when the recorder has stopped or failed.
class Recording : public DataIO::RandomAccessDataSource, public DataIO::StreamingDataSource {
public:
    Recording(std::filesystem::path const& path, std::atomic<bool> const& hasEnded)
        : path_(path),
          file_(path, std::ios::binary),
          hasEnded_(hasEnded)
    {
    }

    std::uint64_t read(std::uint8_t* buffer, std::uint64_t size) override
    {
        file_.clear(); // It may have met the end, which has moved since.
        file_.seekg(position_);
        file_.read(reinterpret_cast<char*>(buffer), size);
        if (file_.bad())
            throw std::runtime_error("The recording cannot be read.");
        position_ += file_.gcount();
        return file_.gcount();
    }
    std::uint64_t absoluteOffset() const override { return position_; }
    std::uint64_t remaining() const override { return std::filesystem::file_size(path_) - position_; }
    std::uint64_t seek(std::uint64_t position) override
    {
        return position_ = std::min<std::uint64_t>(position, std::filesystem::file_size(path_));
    }
    std::uint64_t skip(std::uint64_t size) override
    {
        size = std::min(size, remaining());
        position_ += size;
        return size;
    }
    void discard() override { skip(remaining()); }

    // Only when the recording has ended is its size final, so that is asked first.
    bool complete() override { return hasEnded_; }
    bool endOfStream() const override { return hasEnded_ && remaining() == 0; }
    bool finalSize(std::uint64_t& size) override
    {
        bool const isFinal = hasEnded_;
        size = std::filesystem::file_size(path_);
        return isFinal;
    }

private:
    std::filesystem::path path_;
    std::ifstream file_;
    std::atomic<bool> const& hasEnded_;
    std::uint64_t position_ = 0;
};

// Starts where the index ends. With ffmpeg as the recorder that is ten seconds and more ago, or the start of the file.
void join(Clip& recording, Player& player)
{
    Seconds end = recording.essence.indexableDuration();
    if (Seconds const soFar = packageDurationInSeconds(recording.package); soFar >= 0)
        end = std::min(end, soFar);
    play(recording, std::max<Seconds>(end - Seconds(1, 1000), 0), player);
}

// The tests begin here.

using testing::ElementsAre;
using testing::NotNull;
using testing::Pair;
using testing::WhenDynamicCastTo;

/// Keeps all that it gets.
class KeepingPlayer : public Player {
public:
    void take(std::uint32_t trackID, std::uint8_t const* bytes, std::uint64_t size) override
    {
        essence[trackID].append(reinterpret_cast<char const*>(bytes), size);
    }
    bool endPacket(std::uint32_t trackID, long long position) override
    {
        positions[trackID].push_back(position);
        ends[trackID].push_back(essence[trackID].size());
        return --packetsLeft != 0;
    }

    int packetsLeft = -1;
    std::map<std::uint32_t, std::string> essence;
    std::map<std::uint32_t, std::vector<std::size_t>> ends; // of the packets in `essence`
    std::map<std::uint32_t, std::vector<long long>> positions;
};

KeepingPlayer played(std::wstring const& path, Seconds const& start)
{
    static Dictionary const dictionary = loadDictionary(Tests::dictionaryFile().c_str());
    KeepingPlayer player;
    playFile(path.c_str(), dictionary, start, player);
    return player;
}

TEST(Playing, StartsSoundAtTheVerySample)
{
    Tests::TemporaryFolder const folder;
    std::string const pictures = "-f lavfi -i testsrc2=s=96x64:r=", sound = " -f lavfi -i anoisesrc=r=48000 -t 1 ";
    struct {
        std::string options;
        int sampleSize;
    } const files[] = {
        {pictures + "25" + sound + "-c:v mpeg2video -c:a pcm_s24le", 3},
        {pictures + "30000/1001" + sound + "-c:v mpeg2video -c:a pcm_s16le", 2},
        {sound + "-c:a pcm_s16le -f mxf_opatom", 2},
        {"-f lavfi -i testsrc=s=720x608:r=25" + sound +
                "-c:v mpeg2video -pix_fmt yuv422p -g 1 -b:v 30M -minrate 30M -maxrate 30M -bufsize 1200000 "
                "-rc_init_occupancy 1200000 -c:a pcm_s16le -ac 4 -f mxf_d10",
            8},
    };
    for (auto const& [options, sampleSize] : files) {
        std::wstring const file = Tests::ffmpeg(options, folder / L"clip.mxf");
        std::string const codec = sampleSize == 3 ? "s24le" : "s16le";
        std::string const samples =
            Tests::outputOf("ffmpeg -v error -i " + Tests::shellWord(file) + " -map 0:a -f " + codec + " -");
        for (int const start : {0, 1, 1601, 1602, 24'000, 47'000})
            EXPECT_TRUE(played(file, {start, 48'000}).essence.rbegin()->second == samples.substr(start * sampleSize))
                << options << " from sample " << start;
        if (sampleSize == 8) { // D-10 may end within an element.
            std::string const bytes = Tests::readString(file);
            Tests::writeString(file, bytes.substr(0, bytes.find("\xD\1\3\1\6\1\x10", bytes.size() / 2) + 10'000));
            EXPECT_GT(played(file, 0).essence.rbegin()->second.size(), samples.size() / 3);
        }
    }
}

TEST(Playing, CutsSoundWhereTheClipOfThePackageDoes)
{
    Tests::TemporaryFolder const folder;
    std::wstring const file = folder / L"clip.mxf";
    std::string const whole = played(Tests::dataFile(L"opatom-pcm.mxf"), 0).essence.begin()->second;
    auto clip = Tests::readFile(Tests::dataFile(L"opatom-pcm.mxf"));
    constexpr std::size_t SEQUENCE_DURATION = 3646, CLIP_DURATION = 3743, CLIP_START = 3755, INDEX_SID = 4801;
    ByteCoders::storeBigEndian<std::uint64_t>(20'000, &clip[SEQUENCE_DURATION]);
    ByteCoders::storeBigEndian<std::uint64_t>(20'000, &clip[CLIP_DURATION]);
    ByteCoders::storeBigEndian<std::uint64_t>(1000, &clip[CLIP_START]);
    for (std::uint8_t const indexSID : {clip[INDEX_SID], std::uint8_t{0}}) { // Without its index, it is one packet.
        clip[INDEX_SID] = indexSID;
        Tests::writeFile(file, clip);
        EXPECT_TRUE(played(file, 0).essence.begin()->second == whole.substr(2 * 1000, 2 * 20'000));
    }

    // The label of MPEG sound takes the place of two optional properties. Such sound has to be decoded whole.
    constexpr std::size_t CONTAINER_DURATION = 4654, AVERAGE_BYTES_PER_SECOND = 4705;
    std::vector<std::uint8_t> const compression{
        0x3D, 0x06, 0, 16, 6, 0xE, 0x2B, 0x34, 4, 1, 1, 1, 4, 2, 2, 2, 3, 2, 5, 0};
    clip.erase(clip.begin() + AVERAGE_BYTES_PER_SECOND, clip.begin() + AVERAGE_BYTES_PER_SECOND + 8);
    clip.erase(clip.begin() + CONTAINER_DURATION, clip.begin() + CONTAINER_DURATION + 12);
    clip.insert(clip.begin() + CONTAINER_DURATION, compression.begin(), compression.end());
    Tests::writeFile(file, clip);
    EXPECT_TRUE(played(file, 0).essence.begin()->second == whole);
}

TEST(Playing, NumbersThePicturesThatADecoderPutsOut)
{
    Tests::TemporaryFolder const folder;
    constexpr std::size_t PICTURE_SIZE = 96 * 64;
    for (char const* const codec : {"mpeg2video", "libx264 -pix_fmt yuv420p"}) {
        std::wstring const file = Tests::ffmpeg(
            "-f lavfi -i testsrc2=s=96x64:r=25 -t 2 -g 12 -bf 2 -c:v " + std::string(codec), folder / L"clip.mxf");
        // One call of ffmpeg decodes the file and all that is played of it.
        int count = 0;
        std::string inputs, outputs;
        auto const decode = [&](std::wstring const& input) {
            std::wstring const pictures = input + L".gray";
            inputs += " -threads 1 -i " + Tests::shellWord(input);
            outputs += " -map " + std::to_string(count++) + ":v -vsync passthrough -pix_fmt gray -f rawvideo " +
                       Tests::shellWord(pictures);
            return pictures;
        };
        std::wstring const whole = decode(file);

        struct Part {
            int wanted;
            std::size_t hidden;
            std::wstring pictures;
        };
        std::vector<Part> parts;
        for (int const wanted : {5, 13, 23, 48, 49}) {
            KeepingPlayer player = played(file, {wanted, 25});
            auto const& [trackID, essence] = *player.essence.begin();
            PictureNumbers numbers;
            std::string stream;
            for (std::size_t i = 0, start = 0; i < player.positions[trackID].size(); start = player.ends[trackID][i++])
                if (numbers.add(player.positions[trackID][i]))
                    stream += essence.substr(start, player.ends[trackID][i] - start);
            std::wstring const path = folder / std::to_wstring(wanted);
            Tests::writeString(path, stream);
            std::size_t hidden = 0;
            while (hidden < 50 && numbers.next() < 0)
                ++hidden;
            parts.push_back({wanted, hidden, decode(path)});
        }

        Tests::outputOf("ffmpeg -nostdin -v error -y" + inputs + outputs);
        for (Part const& part : parts)
            EXPECT_TRUE(Tests::readString(part.pictures).substr(part.hidden * PICTURE_SIZE, PICTURE_SIZE) ==
                        Tests::readString(whole).substr(part.wanted * PICTURE_SIZE, PICTURE_SIZE))
                << codec << " from picture " << part.wanted;
    }

    PictureNumbers closedGOP; // begins with pictures that are shown before its key frame.
    for (int const position : {1, -1, 0, 4, 2, 3})
        EXPECT_TRUE(closedGOP.add(position));
    for (int picture = -1; picture < 5; ++picture)
        EXPECT_EQ(closedGOP.next(), picture);
}

TEST(Playing, StopsWhenThePlayerHasEnough)
{
    KeepingPlayer player;
    player.packetsLeft = 3;
    playFile(
        Tests::dataFile(L"op1a-mpeg2-pcm.mxf").c_str(), loadDictionary(Tests::dictionaryFile().c_str()), 0, player);
    EXPECT_EQ(player.packetsLeft, 0);
}

TEST(Playing, JoinsARecordingAndFollowsItBehindTheDurationsInItsHeader)
{
    Tests::TemporaryFolder const folder;
    std::wstring const file = Tests::ffmpeg("-f lavfi -i testsrc2=s=96x64:r=25 -f lavfi -i anoisesrc=r=48000 -t 21 "
                                            "-c:v mpeg2video -g 12 -bf 2 -c:a pcm_s16le",
        folder / L"recording.mxf");
    auto const whole = played(file, 0).essence;

    std::string bytes = Tests::readString(file);
    constexpr std::size_t STATUS = 14, FOOTER_PARTITION = 44;
    bytes[STATUS] = Packs::PartitionPack::OPEN_INCOMPLETE;
    bytes.replace(FOOTER_PARTITION, 8, 8, '\0');
    std::string const duration("\2\2\0\x8\0\0\0\0\0\0\2\xD", 12); // of 525 frames
    for (std::size_t at = 0; (at = bytes.find(duration, at)) != std::string::npos;)
        bytes.replace(at, 12, std::string("\2\2\0\x8\0\0\0\0\0\0\1\0", 12));

    std::size_t const soFar = bytes.size() * 9 / 10;
    Tests::writeString(file, std::string_view(bytes).substr(0, soFar));
    std::atomic<bool> hasEnded = false;
    Recording source(Utils::wstringToString(file), hasEnded);
    Clip clip(source, loadDictionary(Tests::dictionaryFile().c_str()));
    std::thread recorder([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(30));
        std::ofstream(Utils::wstringToString(file), std::ios::binary | std::ios::app) << bytes.substr(soFar);
        hasEnded = true;
    });
    KeepingPlayer player;
    join(clip, player);
    recorder.join();
    for (auto const& [trackID, essence] : player.essence) {
        EXPECT_TRUE(whole.at(trackID).ends_with(essence));
        EXPECT_THAT(player.positions[trackID].size(), testing::AllOf(testing::Gt(20U), testing::Lt(400U)));
    }
}

TEST(Playing, TellsTheTracksOfAFile)
{
    Tests::OpenFile const file(Tests::dataFile(L"op1a-mpeg2-pcm.mxf"));
    auto const descriptors = descriptorsOf(file.materialPackage());
    EXPECT_THAT(descriptors, ElementsAre(Pair(2, WhenDynamicCastTo<MPEG2VideoDescriptor const*>(NotNull())),
                                 Pair(3, WhenDynamicCastTo<WAVEAudioEssenceDescriptor const*>(NotNull()))));
}

} // namespace
