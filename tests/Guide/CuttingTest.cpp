// The functions before the tests are the code of docs/cutting.md. They use the library as a host does.

#include "Guide.h"

#include <Quorvel/DataIO/BufferSliceSource.h>
#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/DataIO/Memory/MemoryBlockFactory.h>
#include <Quorvel/Essence/Converters/PCMToWave.h>
#include <Quorvel/GenericContainer/AES3/AES3EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/DV/DVEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/AVC/AVCEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/MPEG2Video/MPEG2VideoEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/ProRes/ProResEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/RP224UniversalLabels.h>
#include <Quorvel/GenericContainer/S436M/ANCPacketsAnalyzer.h>
#include <Quorvel/GenericContainer/VC3/VC3EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>
#include <Quorvel/MXFIO/ContentStorageReader.h>
#include <Quorvel/MXFIO/Reader2.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/Slices.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <list>
#include <optional>
#include <sstream>
#include <utility>

namespace {

using namespace GenericContainer;
using Seconds = Templates::Rational<long long>;
using MXFIO::ElementReader;

// This is an open file. Its track 0 has the pictures, and the others have sound and data.
class Input {
public:
    Input(wchar_t const* path, Dictionary const& dictionary)
        : file_(path, 32 * 1024),
          reader_(file_, dictionary, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS),
          metadata_(reader_.backwardFirstPartitionWithFinalMetadata()->metadata())
    {
        MaterialPackage const& package = materialPackageOf(metadata_.get());
        ContentStorage const& storage = *findPreface(*metadata_)->contentStorage();
        std::list<TimelineTrack*> tracks;
        getAllEssenceTracks(package, tracks);
        if (tracks.empty())
            throw std::runtime_error("The file has no essence.");
        rate = tracks.front()->editRate()->value();
        EssenceContainerData* essence = nullptr;
        for (TimelineTrack const* const track : tracks) {
            clips_.push_back(dynamic_cast<SourceClip*>(track->sequence()->structuralComponent(0)));
            auto* const container = storage.essenceContainerData(*clips_.back()->sourcePackageUID());
            if (!container || (essence && container != essence) || track->editRate()->value() != rate ||
                track->sequence()->structuralComponentsCount() > 1)
                throw std::runtime_error("The tracks have several clips, containers or rates.");
            essence = container;
        }
        container_ = std::make_unique<MXFIO::ContentStorageReader>(reader_, *essence, true, false, nullptr);
        if (!dynamic_cast<GenericPictureEssenceDescriptor*>(track(0)->descriptor()))
            throw std::runtime_error("The first track has no pictures.");
        start = startTimecode(package);
        if (!start.isDefined())
            start = Utils::TimeCode(static_cast<unsigned char>((rate.numerator() - 1) / rate.denominator() + 1));
    }

    std::size_t trackCount() const { return clips_.size(); }
    // Returns how many frames the index reaches. Without it, a seek is only approximate.
    Templates::Rational<long long> frameCount() const { return container_->indexableDuration(); }

    // Returns a new reader of the track, which goes on to the end of the file.
    std::unique_ptr<ElementReader> track(std::size_t number) const
    {
        SourceClip const& clip = *clips_.at(number);
        auto track = container_->elementReader(clip.sourceTrack()->value(), clip.startPosition()->value(), -1, rate);
        track->readRollout(true);
        return track;
    }

    Utils::TimeCode start;
    Templates::Rational<int> rate;

private:
    DataIO::File::FileDataSource file_;
    MXFIO::Reader2 reader_;
    SharedPtr<Metadata::PartitionMetadata> metadata_;
    std::vector<SourceClip const*> clips_;
    std::unique_ptr<MXFIO::ContentStorageReader> container_;
};

struct Part {
    SharedPtr<Input> input;
    long long first; // This frame is the first that plays, counted from 0.
    long long duration;

    // So many pictures before and behind those that play must be stored too. `cut` finds this out.
    long long precharge = 0;
    long long rollout = 0;
};

// Counts the pictures that are displayed before and behind a frame, and must be stored with it.
std::pair<long long, long long> neighbours(Input const& input, long long frame)
{
    auto const pictures = input.track(0);
    if (frame < 0 || input.frameCount() <= frame || !pictures->seekToRandomAccessPoint(frame))
        throw std::runtime_error("The file, or its index so far, does not have this frame.");
    long long before = 0, behind = 0;
    std::optional<long long> latest;
    for (ElementReader::EditUnit picture;;) {
        pictures->nextEditUnit(MAXIMUM_TO_SKIP, picture);
        // B pictures are stored behind both pictures between which they are displayed. So the frame and all before it
        // have come when another picture follows that is no B picture.
        bool const isB = picture.flags & IndexTables::IndexEntry::BACKWARD_PREDICTION;
        bool const isAnchor = !isB && (!latest || picture.position > *latest);
        if (!picture.packet || (isAnchor && latest && *latest >= 0))
            return {before, behind};
        if (isAnchor)
            latest = picture.position;
        before += picture.position < 0;
        behind += picture.position > 0;
    }
}

// This hands one track of all parts to an analyzer, packet by packet.
class TrackOfParts : public DataIO::BufferSliceSource {
public:
    TrackOfParts(std::vector<Part> const& parts, std::size_t number) : parts_(parts), number_(number) {}

    std::unique_ptr<DataIO::Slice> read(std::uint64_t size) override
    {
        while (accessible() == 0 && next_ < parts_.size())
            if (!readPacket(parts_[next_])) {
                track_.reset();
                ++next_;
            }
        if (next_ == parts_.size())
            close();
        return BufferSliceSource::read(size);
    }

private:
    bool readPacket(Part const& part)
    {
        if (!track_) {
            track_ = part.input->track(number_);
            // Sound and data start with the first picture that is stored.
            number_ == 0 ? track_->seekToRandomAccessPoint(part.first) : track_->seek(part.first - part.precharge);
            left_ = part.precharge + part.duration + part.rollout;
        }
        ElementReader::EditUnit unit;
        if (left_-- > 0)
            track_->nextEditUnit(MAXIMUM_TO_SKIP, unit);
        if (!unit.packet)
            return false;
        auto const memory = DataIO::Memory::MemoryBlockFactory::instance()->create(unit.packet->length());
        unit.packet->value().readValue(memory.block()->buffer(), unit.packet->length());
        write(std::make_unique<DataIO::Slice>(memory.block()));
        return true;
    }

    std::vector<Part> parts_;
    std::size_t number_;
    std::size_t next_ = 0;
    std::unique_ptr<ElementReader> track_;
    long long left_ = 0;
};

Analyzer analyzerFor(
    FileDescriptor const& descriptor, Templates::Rational<int> const& rate, SharedPtr<DataIO::SliceSource> const& track)
{
    using Labels = RP224UniversalLabels;
    Types::UniversalLabel const& label = *descriptor.essenceContainer();
    auto const kind = Labels::essenceContainerInfo(label).essenceKind;
    if (auto const* const sound = dynamic_cast<GenericSoundEssenceDescriptor const*>(&descriptor)) {
        if (kind == Labels::ESSENCE_D10) { // Byte 14 tells the bit rate of the pictures.
            auto const constraints = AES3::AES3EssenceAnalyzer::S356MConstraints((label[14] - 1) | 1);
            return Analyzer(new AES3::AES3EssenceAnalyzer(track, constraints, false));
        }
        if (kind == Labels::ESSENCE_BWF || kind == Labels::ESSENCE_AES3) { // Both are PCM.
            Essence::Converters::PCMToWave::WaveHeaderStructure header;
            header.bitsPerSample = sound->quantizationBits()->value();
            header.numberOfChannels = sound->channelCount()->value();
            header.numberBlockAlign = header.numberOfChannels * ((header.bitsPerSample + 7) / 8);
            header.samplesPerSecond = sound->audioSamplingRate()->value().numerator();
            header.avgBytesPerSecond = header.samplesPerSecond * header.numberBlockAlign;
            header.formatTag = 1;
            SharedPtr<DataIO::SliceSource> const wave(new Essence::Converters::PCMToWave(track, header));
            return Analyzer(new Wave::WaveEssenceAnalyzer(wave));
        }
    } else if (kind == Labels::ESSENCE_MPEG_ES || kind == Labels::ESSENCE_D10) {
        bool const isD10 = kind == Labels::ESSENCE_D10;
        Analyzer const pictures(new MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer(track, isD10, 0xE0));
        pictures->validate(true); // A part with another raster would end the essence quietly.
        return pictures;
    } else if (kind == Labels::ESSENCE_AVC_BYTE_STREAM) {
        return Analyzer(new MPEG::AVC::AVCEssenceAnalyzer(track, 0xE0, true));
    } else if (kind == Labels::ESSENCE_VC3) {
        auto const pictures = new VC3::VC3EssenceAnalyzer(track, rate, VC3::DONT_SEARCH_SYNC_WORD);
        pictures->skipHeaderVersionValidation(true); // Some encoders write a wrong version.
        return Analyzer(pictures);
    } else if (kind == Labels::ESSENCE_PRORES) {
        return Analyzer(new ProRes::ProResEssenceAnalyzer(track, 10));
    } else if (kind == Labels::ESSENCE_DV) {
        return Analyzer(new DV::DVEssenceAnalyzer(track, nullptr));
    } else if (kind == Labels::ESSENCE_ANC) {
        return Analyzer(new S436M::ANCPacketsAnalyzer(track, rate));
    }
    throw std::runtime_error("This kind of essence needs an analyzer here.");
}

bool haveSameFormat(FileDescriptor const& one, FileDescriptor const& other)
{
    auto const* const sound = dynamic_cast<WAVEAudioEssenceDescriptor const*>(&one);
    auto const* const otherSound = dynamic_cast<WAVEAudioEssenceDescriptor const*>(&other);
    return *one.essenceContainer() == *other.essenceContainer() &&
           (!sound || (otherSound && *sound->blockAlign() == *otherSound->blockAlign()));
}

void cut(std::vector<Part> parts, wchar_t const* output, Dictionary const& dictionary)
{
    // The parts lie one behind the other in one essence container, whose position 0 is the first frame that plays. Each
    // stretch of frames without other pictures in between is a clip.
    std::vector<std::pair<long long, long long>> clips; // These are positions and durations.
    long long end = 0, played = 0;
    for (Part& part : parts) {
        part.precharge = neighbours(*part.input, part.first).first;
        part.rollout = neighbours(*part.input, part.first + part.duration - 1).second;
        long long const position = clips.empty() ? 0 : end + part.precharge;
        if (clips.empty() || position > clips.back().first + clips.back().second)
            clips.emplace_back(position, 0);
        clips.back().second += part.duration;
        end = position + part.duration + part.rollout;
        played += part.duration;
    }
    Input const& input = *parts.at(0).input;
    Templates::Rational<int> const rate = input.rate;
    Utils::TimeCode const start = input.start + parts[0].first;
    long long const precharge = parts[0].precharge;
    int const duration = static_cast<int>(precharge + clips.back().first + clips.back().second);

    // Every track starts earlier by the precharge of the pictures.
    auto const builder = newFile(dictionary);
    Multiplexer::Mux mux(builder->metadata(), Wrappings::multipleWrapping(), rate, nullptr, 0, 1, 256, 256);
    mux.defaultStartTimecode(true, 0, 0, 0, 0); // This makes the timecode track, which gets its start below.
    for (std::size_t i = 0; i < input.trackCount(); ++i) {
        FileDescriptor const& descriptor = *input.track(i)->descriptor();
        for (Part const& part : parts)
            if (part.input->rate != rate || part.input->trackCount() != input.trackCount() ||
                !haveSameFormat(descriptor, *part.input->track(i)->descriptor()))
                throw std::runtime_error("The parts have different rates, tracks or formats.");
        SharedPtr<DataIO::SliceSource> const track(new TrackOfParts(parts, i));
        Analyzer const analyzer = analyzerFor(descriptor, rate, track);
        analyzer->setDuration(Templates::Rational<int>(duration) / rate);
        mux.addAnalyzer(analyzer, false, Seconds(-precharge) / Seconds(rate), true);
    }
    std::unique_ptr<Source> container = mux.commit();

    SourcePackage const& source = *container->sourcePackage();
    auto& timecode = dynamic_cast<TimecodeComponent&>(*getTimecodeTrack(source)->sequence()->structuralComponent(0));
    Types::Position const frames(start.toFrameCounter());
    Types::Boolean const dropFrame(start.dropFrame());
    timecode.startTimecode(&frames);
    timecode.dropFrame(&dropFrame);
    auto& pictures = dynamic_cast<GenericPictureEssenceDescriptor&>(*fileDescriptorForTrack(source, 256));
    auto const& original = dynamic_cast<GenericPictureEssenceDescriptor&>(*input.track(0)->descriptor());
    pictures.aspectRatio(original.aspectRatio()); // Few analyzers know it.

    auto* const material = builder->createMaterialPackage(start, rate, 0, 1);
    std::list<TimelineTrack*> tracks;
    getAllEssenceTracks(source, tracks);
    for (TimelineTrack const* const track : tracks) {
        OPBuilders::TrackProxy& timeline = *material->addTrack(0, nullptr);
        if (clips.size() == 1)
            timeline.addClip(source, *track);
        else
            for (auto const& [position, length] : clips)
                timeline.addClip(source, *track, position, length);
    }
    writeFile(*builder, std::move(container), 10, output);

    if (packageDurationInSeconds(*material->materialPackage()) != Seconds(played) / Seconds(rate))
        throw std::runtime_error("The essence has ended before its time.");
}

void joinTwoParts(wchar_t const* tape, wchar_t const* output, Dictionary const& dictionary)
{
    SharedPtr<Input> const input(new Input(tape, dictionary));
    cut({{input, 50, 20}, {input, 7, 5}}, output, dictionary);
}

// The tests begin here.

using testing::HasSubstr;

class Cutting : public testing::Test {
protected:
    struct Frames {
        std::wstring file;
        long long first;
        long long duration;
    };

    std::wstring cutFrames(std::vector<Frames> const& frames)
    {
        std::vector<Part> parts;
        for (auto const& [file, first, duration] : frames)
            parts.push_back({SharedPtr<Input>(new Input(file.c_str(), dictionary_)), first, duration});
        std::wstring const output = folder_ / (L"cut" + std::to_wstring(count_++) + L".mxf");
        cut(parts, output.c_str(), dictionary_);
        return output;
    }

    /// Returns checksums of the pictures that ffmpeg decodes, in the order in which they are displayed.
    static std::vector<std::string> decoded(std::wstring const& file)
    {
        std::istringstream lines(Tests::outputOf("ffmpeg -v fatal -i " + Tests::shellWord(file) +
                                                 " -map 0:v -vsync passthrough -f framecrc - | grep -v '#'"));
        std::vector<std::string> checksums;
        for (std::string line; std::getline(lines, line);)
            checksums.push_back(line.substr(line.rfind(',')));
        return checksums;
    }

    /// Returns the pictures that play, in the order in which they are displayed.
    static std::vector<std::string> played(std::wstring const& file)
    {
        std::map<long long, std::string> pictures;
        Tests::OpenFile const open(file);
        auto const essence = open.essence();
        auto const tracks = Tests::tracksOf(*essence);
        for (Tests::Delivery const& picture : tracks.at(0))
            if (picture.precharge + picture.rollout == 0)
                pictures[picture.position] = picture.bytes;
        std::vector<std::string> inOrder;
        for (auto const& [position, picture] : pictures) {
            EXPECT_EQ(position, inOrder.size());
            inOrder.push_back(picture);
        }
        return inOrder;
    }

    static std::string soundOf(std::wstring const& file, int track)
    {
        Tests::OpenFile const open(file);
        auto const essence = open.essence();
        return Tests::joinedBytes(Tests::tracksOf(*essence).at(track));
    }

    /// Returns a film of three seconds with two tracks of sound.
    std::wstring film(std::string const& rate, std::string const& codec, std::wstring const& name)
    {
        return Tests::ffmpeg(
            "-f lavfi -i testsrc2=s=256x144:r=" + rate +
                " -f lavfi -i anoisesrc=r=48000:seed=1 -f lavfi -i anoisesrc=r=48000:seed=2 -t 3 -map 0 "
                "-map 1 -map 2 -c:a pcm_s24le -timecode 10:00:58:00 -g 12 -bf 2 -c:v " +
                codec,
            folder_ / name);
    }

    static constexpr std::size_t SOUND_OF_A_FRAME = 1920 * 3; // at 25 Hz

    Dictionary const dictionary_ = loadDictionary(Tests::dictionaryFile().c_str());
    Tests::TemporaryFolder const folder_;
    int count_ = 0;
};

template <typename T>
std::vector<T> part(std::vector<T> const& all, long long first, long long count)
{
    return {all.begin() + first, all.begin() + first + count};
}

TEST_F(Cutting, PlaysExactlyTheWantedFrames)
{
    std::wstring const film = this->film("25", "mpeg2video", L"open-gop.mxf");
    std::wstring const cutWithinAGOP = cutFrames({{film, 21, 40}});
    auto const pictures = played(film);
    for (auto const& [first, count] : std::vector<std::pair<int, int>>{{0, 1}, {0, 75}, {74, 1}, {11, 2}, {20, 12}}) {
        EXPECT_TRUE(played(cutFrames({{film, first, count}})) == part(pictures, first, count)) << first;
    }
    for (auto const& [first, count] : std::vector<std::pair<int, int>>{{0, 1}, {0, 40}, {39, 1}, {3, 9}}) {
        EXPECT_TRUE(played(cutFrames({{cutWithinAGOP, first, count}})) == part(pictures, 21 + first, count)) << first;
        EXPECT_TRUE(soundOf(cutFrames({{cutWithinAGOP, first, count}}), 2) ==
                    soundOf(film, 2).substr((21 + first) * SOUND_OF_A_FRAME, count * SOUND_OF_A_FRAME))
            << first;
    }
}

TEST_F(Cutting, FindsThePicturesWhoseDisplayOrderTheIndexLacks)
{
    std::wstring const film = this->film("30000/1001", "libx264 -pix_fmt yuv420p", L"h264.mxf");
    auto const pictures = decoded(film);
    for (auto const& [first, count] : std::vector<std::pair<int, int>>{{0, 2}, {19, 9}}) {
        std::wstring const output = cutFrames({{film, first, count}});
        EXPECT_EQ(played(output).size(), count);
        int const precharge = first % 12; // The GOPs are closed.
        EXPECT_EQ(part(decoded(output), precharge, count), part(pictures, first, count));
    }
}

TEST_F(Cutting, KeepsAllSoundAndTheTimecode)
{
    std::wstring const original = film("25", "mpeg2video", L"film.mxf");
    std::wstring const output = cutFrames({{original, 20, 12}});
    for (int const track : {1, 2})
        EXPECT_TRUE(
            soundOf(output, track) == soundOf(original, track).substr(20 * SOUND_OF_A_FRAME, 12 * SOUND_OF_A_FRAME));

    EXPECT_EQ(
        Tests::outputOf("mediainfo --Inform='General;%Format_Profile% %Format_Settings%' " + Tests::shellWord(output)),
        "OP-1a Closed / Complete\n");
    Tests::OpenFile const open(output);
    ContentStorage const& storage = *open.preface().contentStorage();
    ASSERT_EQ(storage.packagesCount(), 2U);
    for (unsigned int i = 0; i < 2; ++i)
        EXPECT_EQ(startTimecode(*storage.package(i)).toString(true, false), L"10:00:58:20");
}

TEST_F(Cutting, JoinsParts)
{
    std::wstring const open = film("25", "mpeg2video", L"open-gop.mxf");
    std::wstring const intra = film("25", "dnxhd -profile:v dnxhr_sq -pix_fmt yuv422p", L"intra.mxf");
    for (std::wstring const& file : {open, intra}) {
        std::wstring const output = cutFrames({{file, 50, 20}, {file, 7, 9}, {file, 33, 1}});
        std::vector<std::string> wanted;
        auto const pictures = played(file);
        for (auto const& [first, count] : std::vector<std::pair<int, int>>{{50, 20}, {7, 9}, {33, 1}}) {
            auto const frames = part(pictures, first, count);
            wanted.insert(wanted.end(), frames.begin(), frames.end());
        }
        EXPECT_TRUE(played(output) == wanted);
        EXPECT_EQ(soundOf(output, 1).size(), 30 * SOUND_OF_A_FRAME);
    }

    std::wstring const joined = folder_ / L"joined.mxf";
    joinTwoParts(intra.c_str(), joined.c_str(), dictionary_);
    EXPECT_EQ(Tests::ffprobe("-select_streams v -show_entries stream=duration", joined), "1.000000\n")
        << "Other programs know only one clip.";
    EXPECT_THROW(cutFrames({{open, 0, 10}, {intra, 0, 10}}), std::runtime_error);
    EXPECT_THROW(cutFrames({{open, 70, 10}}), std::runtime_error) << "The file has 75 frames.";
}

TEST_F(Cutting, KeepsANCData)
{
    // Each element has one packet, whose line tells the number of the frame.
    Tests::PieceSource::Pieces elements;
    for (char line = 1; line <= 25; ++line)
        elements.push_back(std::string("\0\1\0", 3) + line + std::string("\1\4\0\4\0\0\0\4\0\0\0\1\x61\1\1\x63", 16));
    std::wstring const film = folder_ / L"film.mxf";
    wrap({Analyzer(new MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer(
              openFile(Tests::dataFile(L"mpeg2-open-gop.m2v").c_str()), false, 0xE0)),
             Analyzer(new S436M::ANCPacketsAnalyzer(Tests::pieces(elements), 25))},
        film.c_str(), dictionary_);
    std::string const data = soundOf(cutFrames({{film, 14, 3}}), 1);
    EXPECT_EQ(data, soundOf(film, 1).substr(14 * 20, 3 * 20));
}

} // namespace
