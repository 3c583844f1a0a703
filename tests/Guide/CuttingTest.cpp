// The functions before the tests are the code of docs/cutting.md. They use the library as a host does.

#include "Guide.h"

#include <Quorvel/DataIO/BufferSliceSource.h>
#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/DataIO/Memory/MemoryBlockFactory.h>
#include <Quorvel/Essence/Converters/PCMToWave.h>
#include <Quorvel/GenericContainer/AES3/AES3EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/DV/DVEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/AVC/AVCEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/ProRes/ProResEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/RP224UniversalLabels.h>
#include <Quorvel/GenericContainer/S436M/ANCPacketsAnalyzer.h>
#include <Quorvel/GenericContainer/VC3/VC3EssenceAnalyzer.h>
#include <Quorvel/MXFIO/ContentStorageReader.h>
#include <Quorvel/MXFIO/Reader2.h>
#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataULs.h>

#include <filesystem>
#include <map>

#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/Slices.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <sstream>

namespace {

struct Part {
    std::wstring file;
    long long first; // The frames of a file are counted from 0.
    long long duration;
};

// Joins the parts in a new file, which may also replace an input.
void cut(std::vector<Part> const& parts, wchar_t const* output, Dictionary const& dictionary);

using namespace GenericContainer;
using Seconds = Templates::Rational<long long>;

// This is an open file. Its track 0 has the pictures, and the others have sound and data.
struct Input {
    Input(wchar_t const* path, Dictionary const& dictionary)
        : file(path, 32 * 1024),
          reader(file, dictionary, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS),
          metadata(reader.backwardFirstPartitionWithFinalMetadata()->metadata())
    {
        MaterialPackage const& package = materialPackageOf(metadata.get());
        std::list<TimelineTrack*> tracks;
        getAllEssenceTracks(package, tracks);
        for (TimelineTrack const* const track : tracks) {
            clips.push_back(dynamic_cast<SourceClip*>(track->sequence()->structuralComponent(0)));
            rate = track->editRate()->value();
            if (track->sequence()->structuralComponentsCount() > 1 || rate != tracks.front()->editRate()->value() ||
                *clips.back()->sourcePackageUID() != *clips[0]->sourcePackageUID())
                throw std::runtime_error("The tracks have several clips, containers or rates.");
        }
        ContentStorage const& storage = *findPreface(*metadata)->contentStorage();
        auto* const essence = storage.essenceContainerData(*clips.at(0)->sourcePackageUID());
        if (!essence)
            throw std::runtime_error("The essence is in another file.");
        container = std::make_unique<MXFIO::ContentStorageReader>(reader, *essence, true, false, nullptr);
        for (std::size_t i = 0; i < clips.size(); ++i) {
            auto const* const descriptor = track(i)->descriptor();
            auto const* const sound = dynamic_cast<WAVEAudioEssenceDescriptor const*>(descriptor);
            formats.emplace_back(*descriptor->essenceContainer(), sound ? sound->blockAlign()->value() : 0);
        }
        if (!dynamic_cast<GenericPictureEssenceDescriptor*>(track(0)->descriptor()))
            throw std::runtime_error("The first track has no pictures.");
        start = startTimecode(package);
        if (!start.isDefined())
            start = Utils::TimeCode((rate.numerator() - 1) / rate.denominator() + 1);
    }

    // Returns a new reader of the track, which goes on to the end of the file.
    std::unique_ptr<MXFIO::ElementReader> track(std::size_t number) const
    {
        SourceClip const& clip = *clips.at(number);
        auto track = container->elementReader(clip.sourceTrack()->value(), clip.startPosition()->value(), -1, rate);
        track->readRollout(true);
        return track;
    }

    DataIO::File::FileDataSource file;
    MXFIO::Reader2 reader;
    SharedPtr<Metadata::PartitionMetadata> metadata;
    std::vector<SourceClip const*> clips;
    std::unique_ptr<MXFIO::ContentStorageReader> container;
    Utils::TimeCode start;
    Templates::Rational<int> rate;
    std::vector<std::pair<Types::UniversalLabel, int>> formats; // Joined tracks must agree in these.
};

// Most pictures of a long GOP are predicted from others. So a part is stored with some more, which do not play.
struct StoredPart {
    StoredPart(Input const& file, Part const& part) : input(file), first(part.first)
    {
        auto const pictures = input.track(0);
        // Behind the end of the index, a seek would only be approximate.
        if (first < 0 || input.container->indexableDuration() < first + part.duration ||
            !pictures->seekToRandomAccessPoint(first))
            throw std::runtime_error("The file, or its index so far, does not have these frames.");
        long long latest = INT64_MIN;
        for (MXFIO::ElementReader::EditUnit picture;; ++size) {
            pictures->nextEditUnit(MAXIMUM_TO_SKIP, picture);
            if (size == 0)
                startsWithIDR = picture.flags & 4; // The index of H.264 marks IDR pictures so.
            // B pictures are stored behind both pictures between which they are displayed. So all frames of the part
            // have come when another picture follows that is no B picture.
            bool const isB = picture.flags & IndexTables::IndexEntry::BACKWARD_PREDICTION;
            if (!picture.packet || (!isB && picture.position > latest && latest >= part.duration - 1))
                break;
            if (!isB)
                latest = std::max(latest, picture.position);
            precharge += picture.position < 0;
        }
    }

    Input const& input;
    long long first;
    long long precharge = 0; // So many pictures are displayed before the first frame.
    long long size = 0;      // All pictures count here.
    long long position = 0;  // This is the place of the first frame in the new file.
    bool startsWithIDR = false;
};

// This hands one track of all parts to an analyzer, packet by packet.
class TrackOfParts : public DataIO::BufferSliceSource {
public:
    TrackOfParts(std::vector<StoredPart> const& parts, std::size_t number) : parts_(parts), number_(number) {}

    std::unique_ptr<DataIO::Slice> read(std::uint64_t size) override
    {
        while (accessible() == 0 && !closed())
            readPacket();
        return BufferSliceSource::read(size);
    }

private:
    void readPacket()
    {
        if (left_ == 0) {
            if (next_ == parts_.size())
                return close();
            StoredPart const& part = parts_[next_++];
            track_ = part.input.track(number_);
            // Sound and data start with the first picture that is stored.
            number_ == 0 ? track_->seekToRandomAccessPoint(part.first) : track_->seek(part.first - part.precharge);
            left_ = part.size;
        }
        --left_;
        MXFIO::ElementReader::EditUnit unit;
        track_->nextEditUnit(MAXIMUM_TO_SKIP, unit);
        if (!unit.packet)
            return close(); // `cut` sees whether that is too early.
        auto const memory = DataIO::Memory::MemoryBlockFactory::instance()->create(unit.packet->length());
        unit.packet->value().readValue(memory.block()->buffer(), unit.packet->length());
        write(std::make_unique<DataIO::Slice>(memory.block()));
    }

    std::vector<StoredPart> const& parts_;
    std::size_t number_;
    std::size_t next_ = 0;
    std::unique_ptr<MXFIO::ElementReader> track_;
    long long left_ = 0;
};

Analyzer analyzerFor(std::vector<StoredPart> const& parts, std::size_t number)
{
    using enum RP224UniversalLabels::EssenceKind;
    SharedPtr<DataIO::SliceSource> const track(new TrackOfParts(parts, number));
    Input const& input = parts[0].input;
    FileDescriptor const& descriptor = *input.track(number)->descriptor();
    Types::UniversalLabel const& label = *descriptor.essenceContainer();
    auto const kind = RP224UniversalLabels::essenceContainerInfo(label).essenceKind;
    auto const* const sound = dynamic_cast<GenericSoundEssenceDescriptor const*>(&descriptor);
    if (sound && kind == ESSENCE_D10) { // Byte 14 tells the bit rate of the pictures.
        auto const constraints = AES3::AES3EssenceAnalyzer::S356MConstraints((label[14] - 1) | 1);
        return Analyzer(new AES3::AES3EssenceAnalyzer(track, constraints, false));
    }
    if (sound && (kind == ESSENCE_BWF || kind == ESSENCE_AES3)) { // This is PCM.
        std::uint16_t const bits = sound->quantizationBits()->value(), channels = sound->channelCount()->value();
        std::uint16_t const blockAlign = channels * ((bits + 7) / 8);
        std::uint32_t const samplingRate = sound->audioSamplingRate()->value().numerator();
        SharedPtr<DataIO::SliceSource> const wave(new Essence::Converters::PCMToWave(
            track, {bits, channels, blockAlign, samplingRate, samplingRate * blockAlign, 1}));
        auto const pcm = new Wave::WaveEssenceAnalyzer(wave);
        pcm->wrapInAES3(kind == ESSENCE_AES3);
        return Analyzer(pcm);
    }
    if (!sound && (kind == ESSENCE_MPEG_ES || kind == ESSENCE_D10)) {
        Analyzer const pictures(new MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer(track, kind == ESSENCE_D10, 0xE0));
        pictures->validate(true); // A part with another raster would end the essence quietly.
        return pictures;
    }
    if (kind == ESSENCE_VC3) {
        auto const pictures = new VC3::VC3EssenceAnalyzer(track, input.rate, VC3::DONT_SEARCH_SYNC_WORD);
        pictures->skipHeaderVersionValidation(true); // Some encoders write a wrong version.
        return Analyzer(pictures);
    }
    if (kind == ESSENCE_AVC_BYTE_STREAM)
        return Analyzer(new MPEG::AVC::AVCEssenceAnalyzer(track, 0xE0, true));
    if (kind == ESSENCE_PRORES)
        return Analyzer(new ProRes::ProResEssenceAnalyzer(track, 10));
    if (kind == ESSENCE_DV)
        return Analyzer(new DV::DVEssenceAnalyzer(track, nullptr));
    if (kind == ESSENCE_ANC)
        return Analyzer(new S436M::ANCPacketsAnalyzer(track, input.rate));
    throw std::runtime_error("This kind of essence needs an analyzer here.");
}

// Takes over what few analyzers know.
void describe(SourcePackage const& source, Utils::TimeCode const& start, FileDescriptor const& original)
{
    auto& timecode = dynamic_cast<TimecodeComponent&>(*getTimecodeTrack(source)->sequence()->structuralComponent(0));
    Types::Position const frames(start.toFrameCounter());
    Types::Boolean const dropFrame(start.dropFrame());
    timecode.startTimecode(&frames);
    timecode.dropFrame(&dropFrame);

    using namespace StructuralMetadataULs;
    for (auto const& label : {aspectRatio(), colorPrimaries(), captureGamma(), codingEquations(),
             activeFormatDescriptor(), blackRefLevel(), whiteRefLevel(), colorRange()}) {
        auto const* const from = dynamic_cast<Metadata::SimpleElement*>(original.findOrNull(label));
        auto* const to = dynamic_cast<Metadata::SimpleElement*>(fileDescriptorForTrack(source, 256)->findOrNull(label));
        if (from && from->value() && to)
            to->set(from->value()->clone());
    }
}

void cut(std::vector<Part> const& parts, wchar_t const* output, Dictionary const& dictionary)
{
    std::map<std::wstring, Input> inputs;
    std::vector<StoredPart> stored;
    long long size = 0, played = 0;
    for (Part const& part : parts) {
        Input const& input = inputs.try_emplace(part.file, part.file.c_str(), dictionary).first->second;
        StoredPart& pictures = stored.emplace_back(input, part);
        pictures.position = size + pictures.precharge;
        size += pictures.size;
        played += part.duration;
        if (input.rate != stored[0].input.rate || input.formats != stored[0].input.formats)
            throw std::runtime_error("The parts have different rates, tracks or formats.");
        auto const kind = RP224UniversalLabels::essenceContainerInfo(input.formats[0].first).essenceKind;
        if (kind == RP224UniversalLabels::ESSENCE_AVC_BYTE_STREAM && stored.size() > 1 && !pictures.startsWithIDR)
            throw std::runtime_error("H.264 can only be joined at closed GOPs.");
    }
    Input const& input = stored.at(0).input;
    long long const precharge = stored[0].precharge;
    long long const duration = stored.back().position + parts.back().duration;

    // Every track starts earlier by the precharge of the pictures.
    auto const builder = newFile(dictionary);
    Multiplexer::Mux mux(builder->metadata(), Wrappings::multipleWrapping(), input.rate, nullptr, 0, 1, 256, 256);
    mux.defaultStartTimecode(true, 0, 0, 0, 0); // `describe` corrects this.
    for (std::size_t i = 0; i < input.clips.size(); ++i) {
        Analyzer const analyzer = analyzerFor(stored, i);
        analyzer->setDuration(Templates::Rational<int>(duration) / input.rate);
        mux.addAnalyzer(analyzer, false, Seconds(-precharge) / Seconds(input.rate), true);
    }
    std::unique_ptr<Source> container = mux.commit();
    SourcePackage const& source = *container->sourcePackage();
    Utils::TimeCode start = input.start + parts[0].first;
    start.frames(start.frames()); // This makes it count anew from midnight.
    describe(source, start, *input.track(0)->descriptor());

    auto* const material = builder->createMaterialPackage(start, input.rate, 0, 1);
    std::list<TimelineTrack*> tracks;
    getAllEssenceTracks(source, tracks);
    for (TimelineTrack const* const track : tracks) {
        OPBuilders::TrackProxy& timeline = *material->addTrack(0, nullptr);
        if (duration == precharge + played) // No other pictures lie between the parts.
            timeline.addClip(source, *track);
        else
            for (std::size_t i = 0; i < parts.size(); ++i)
                timeline.addClip(source, *track, stored[i].position - precharge, parts[i].duration);
    }

    // The file gets its name when it is whole. Until then an input may have that name.
    std::wstring const unfinished = std::wstring(output) + L".part";
    writeFile(*builder, std::move(container), 10, unfinished.c_str());
    if (packageDurationInSeconds(*material->materialPackage()) != Seconds(played) / Seconds(input.rate))
        throw std::runtime_error("The essence has ended before its time.");
    std::filesystem::rename(Utils::wstringToString(unfinished), Utils::wstringToString(output));
}

// The tests begin here.

class Cutting : public testing::Test {
protected:
    std::wstring cutFrames(std::vector<Part> const& parts)
    {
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
    std::wstring film(std::string const& rate, std::string const& codec, std::wstring const& name,
        std::string const& timecode = "10:00:58:00")
    {
        return Tests::ffmpeg(
            "-f lavfi -i testsrc2=s=256x144:r=" + rate +
                " -f lavfi -i anoisesrc=r=48000:seed=1 -f lavfi -i anoisesrc=r=48000:seed=2 -t 3 -map 0 "
                "-map 1 -map 2 -c:a pcm_s24le -timecode '" +
                timecode + "' -g 12 -bf 2 -c:v " + codec,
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

    std::wstring const again = cutFrames({{cutFrames({{open, 21, 40}}), 2, 9}, {open, 0, 5}});
    EXPECT_EQ(played(again).size(), 14U) << "A cut file joins with its source.";
    EXPECT_THROW(cutFrames({{open, 0, 10}, {intra, 0, 10}}), std::runtime_error);
    EXPECT_THROW(cutFrames({{open, 70, 10}}), std::runtime_error) << "The file has 75 frames.";
    EXPECT_THROW(cutFrames({{cutFrames({{open, 21, 40}}), -1, 10}}), std::runtime_error) << "This frame is hidden.";
}

TEST_F(Cutting, KeepsColoursAndReplacesAnInput)
{
    std::string const colours = "-color_primaries bt2020 -color_trc smpte2084 -colorspace bt2020nc";
    std::wstring const tape = film("25", "dnxhd -profile:v dnxhr_sq -pix_fmt yuv422p " + colours, L"tape.mxf");
    auto const pictures = played(tape);
    std::filesystem::current_path(Utils::wstringToString(folder_ / L""));
    Dictionary const& dictionary = dictionary_;
    cut({{L"tape.mxf", 50, 20}, {L"tape.mxf", 7, 5}}, L"highlights.mxf", dictionary);
    std::filesystem::current_path("/");
    EXPECT_EQ(
        Tests::ffprobe("-select_streams v -show_entries stream=color_space,color_transfer,color_primaries,duration",
            folder_ / L"highlights.mxf"),
        "bt2020nc,smpte2084,bt2020,1.000000\n")
        << "Other programs know only one clip.";

    cut({{tape, 10, 20}}, tape.c_str(), dictionary);
    EXPECT_TRUE(played(tape) == part(pictures, 10, 20));
}

TEST_F(Cutting, FindsFramesByTheirTimecode)
{
    struct Row {
        char const* rate;
        char const* start;
        int hours, minutes, seconds, frames;
        long long frame;
        char const* timecode;
    };
    for (Row const& row : {Row{"25", "23:59:58:00", 0, 0, 0, 5, 55, "00:00:00:05"},
             Row{"30000/1001", "23:59:58;00", 0, 0, 0, 0, 60, "00:00:00;00"},
             Row{"50", "10:00:58:00", 10, 0, 59, 33, 83, "10:00:59:33"}}) {
        std::wstring const tape = film(row.rate, "mpeg2video", L"film.mxf", row.start);
        long long const frame =
            frameAt(Input(tape.c_str(), dictionary_).start, row.hours, row.minutes, row.seconds, row.frames);
        EXPECT_EQ(frame, row.frame) << row.timecode;
        EXPECT_EQ(Tests::ffprobe("-show_entries format_tags=timecode", cutFrames({{tape, frame, 3}})),
            std::string(row.timecode) + "\n");
    }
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
