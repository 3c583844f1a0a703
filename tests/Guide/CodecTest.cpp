// The first part of this file is the code of docs/adding-a-codec.md. It uses the library as a host does.

#include "Guide.h"

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/GenericContainer/AnalyzerFacade.h>
#include <Quorvel/GenericContainer/Demultiplexer_impl.h>
#include <Quorvel/GenericContainer/EssenceAnalyzer_impl.h>
#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Templates/SafeCast.h>

#include <algorithm>
#include <deque>
#include <set>
#include <tuple>

#include <Support/Paths.h>
#include <Support/Reading.h>
#include <Support/Slices.h>
#include <Support/TemporaryFolder.h>
#include <Support/Wrapping.h>

#include <gtest/gtest.h>

#include <cmath>

namespace {

using namespace GenericContainer;
using Rate = Templates::Rational<int>;

// The SMPTE registers have the labels of essence with a published mapping. Other essence takes labels below the node
// 0e.xx that SMPTE has given your organisation.
constexpr KLV::ValueLabel<"01.0e.7f.01.01.00.00.00.00"> CODING;
constexpr KLV::ValueLabel<"01.0e.7f.01.02.01.00.00.00"> FRAME_WRAPPED;
constexpr KLV::ValueLabel<"01.0e.7f.01.02.02.00.00.00"> CLIP_WRAPPED;

struct Frame {
    std::uint32_t width, height;
    char type; // This and the display number matter only for pictures that are predicted from others.
    int displayNumber;
    DataIO::Chain data;
};

// Reads the next frame. Returns false at the end, and for a last frame that is cut short.
bool readFrame(DataIO::SliceReader& input, unsigned long long maxSkip, DataIO::SyncResult& passedOver, Frame& frame)
{
    constexpr std::uint32_t START = 'F' | 'R' << 8 | 'M' << 16 | 'E' << 24;
    constexpr std::uint64_t HEADER_SIZE = 24;
    if (!DataIO::SyncWordFinder(input, START, 0xFFFFFFFF).find(maxSkip, passedOver) || !input.hasData(HEADER_SIZE))
        return false;
    auto header = input.readAligned(HEADER_SIZE);
    auto const number = [&](int index) {
        return ByteCoders::loadLittleEndian<std::uint32_t>(header->data() + 4 * index);
    };
    frame.width = number(1);
    frame.height = number(2);
    frame.type = static_cast<char>(number(3));
    frame.displayNumber = static_cast<int>(number(4));
    std::uint32_t const bodySize = number(5);
    if (!input.hasData(bodySize))
        return false;
    frame.data.push_back(std::move(header));
    input.read(bodySize, frame.data);
    return true;
}

void describe(Frame const& frame, CDCIEssenceDescriptor& descriptor)
{
    Types::UInt8 const progressive(0);
    Types::UInt32 const width(frame.width), height(frame.height), depth(8), subsampling(2);
    Types::Rational const aspectRatio(Rate(frame.width, frame.height)); // These pixels are square.
    descriptor.pictureEssenceCoding(&CODING());
    descriptor.frameLayout(&progressive);
    descriptor.storedWidth(&width);
    descriptor.storedHeight(&height);
    descriptor.aspectRatio(&aspectRatio);
    descriptor.componentDepth(&depth);
    descriptor.horizontalSubsampling(&subsampling);
    for (unsigned int const field : {0, 1})
        descriptor.addVideoLineMap(field, Types::Int32(0)); // These pictures come from no video signal.
}

class PictureCollector : public MetadataBuilder {
public:
    using MetadataBuilder::MetadataBuilder;

    void receive(Frame const& frame, Rate const& rate, Types::UniversalLabel const& container)
    {
        if (countUnit(DataDefinitionULs::picture(), rate)) // Only the first frame makes a track.
            describe(frame, createDescriptor<CDCIEssenceDescriptor>(
                                StructuralMetadataKeys::cdciEssenceDescriptor(), container, rate));
    }
};

class FrameCodec : public EssenceAnalyzer_impl {
public:
    FrameCodec(EssenceAnalyzer& owner, SharedPtr<DataIO::SliceSource> input, Rate const& rate)
        : EssenceAnalyzer_impl(owner, std::move(input))
    {
        editRate_ = rate;
    }

    Types::UniversalLabel getUniversalLabel() const override
    {
        return wrappingScheme() == 2 ? CLIP_WRAPPED() : FRAME_WRAPPED();
    }
    bool isCBE() const override { return false; }
    int boundedEditUnitSize() const override { return hostBoundedSizeOr(0); }

protected:
    // The library calls these in turn for each frame.
    bool synchronize(unsigned long long maxSkip, DataIO::SyncResult& passedOver) override
    {
        return readFrame(reader(), maxSkip, passedOver, frame_);
    }
    std::unique_ptr<DataIO::Slice> readHeader() override { return nullptr; }
    bool decodeHeader(DataIO::Slice const&) override { return true; }
    void readBody(DataIO::Chain& body) override { body.push_back(frame_.data); }
    bool validateBody(DataIO::Chain const&) override { return true; }

    std::unique_ptr<MetadataBuilder> makeCollector(MetadataBuilder::Setup const& setup) override
    {
        return std::make_unique<PictureCollector>(setup);
    }
    void updateMetadata(DataIO::Chain const&) override
    {
        if (auto* const pictures = collector<PictureCollector>())
            pictures->receive(frame_, editRate_, getUniversalLabel());
    }

    Frame frame_{};
};

template <typename Codec, typename Kind = PictureAnalyzer>
class FrameAnalyzer : public AnalyzerFacade<Kind> {
public:
    FrameAnalyzer(SharedPtr<DataIO::SliceSource> input, Rate const& rate)
        : AnalyzerFacade<Kind>(std::in_place_type<Codec>, std::move(input), rate)
    {
        this->maximumToSkip(65536); // A longer gap between two frames ends the essence.
    }
    // Chooses frame wrapping (1, the default) or clip wrapping (2).
    void wrappingScheme(unsigned char scheme) { this->impl().wrappingScheme(scheme); }

    unsigned char itemTypeIdentifier() const override { return 0x15; } // Sound has 0x16, and data 0x17.
    unsigned char essenceElementType() const override { return 0x7F; }
};

void wrapFrames(wchar_t const* input, Rate const& rate, wchar_t const* output, Dictionary const& dictionary)
{
    wrap({Analyzer(new FrameAnalyzer<FrameCodec>(openFile(input), rate))}, output, dictionary);
}

class PredictedCodec : public FrameCodec {
public:
    using FrameCodec::FrameCodec;

    bool containsTemporalDependencies() const override { return true; } // Else the index would not get the flags.

private:
    void setEditUnitParams(signed char&, unsigned char& flags) override
    {
        switch (frame_.type) {
        case 'I': // No picture behind it needs one from before.
            flags = IndexFlags::RANDOM_ACCESS;
            break;
        case 'i': // It opens a GOP whose first B pictures need the one before.
            flags = 0;
            break;
        case 'P':
            flags = IndexFlags::FORWARD_PREDICTION;
            break;
        default:
            flags = IndexFlags::PREDICTION;
        }
    }
};

class ReorderedCodec : public PredictedCodec {
public:
    using PredictedCodec::PredictedCodec;

    bool canDetermineTemporalOffset() const override { return true; }

private:
    static constexpr std::size_t LONGEST_REORDERING = 16; // HEVC allows no more.

    // Reads ahead, and takes the next picture out of the queue.
    bool synchronize(unsigned long long maxSkip, DataIO::SyncResult& passedOver) override
    {
        while (!inputEnded_ && queue_.size() <= LONGEST_REORDERING) {
            Frame frame{};
            inputEnded_ = !readFrame(reader(), maxSkip, passedOver, frame);
            if (!inputEnded_)
                enqueue(std::move(frame));
        }
        if (queue_.empty())
            return false;
        frame_ = std::move(queue_.front());
        queue_.pop_front();
        return true;
    }
    void enqueue(Frame frame)
    {
        // The display numbers begin again at each 'I', and at an 'i' where another recording was joined.
        if (frame.type == 'I' || (frame.type == 'i' && frame.displayNumber <= highest_)) {
            ++sequence_;
            highest_ = frame.displayNumber;
        }
        highest_ = std::max(highest_, frame.displayNumber);
        notShown_.emplace(sequence_, frame.displayNumber, stored_++);
        queue_.push_back(std::move(frame));
    }
    // Tells how many edit units later the picture is stored that is shown at the stored position of this one.
    signed char editUnitTemporalOffset() override
    {
        auto const shownHere = notShown_.begin();
        long long const offset = std::get<2>(*shownHere) - handedOut_++;
        notShown_.erase(shownHere);
        return Templates::safeCast<signed char, Exceptions::InvalidValue>(offset); // Only wrong numbers throw.
    }

    std::deque<Frame> queue_;
    bool inputEnded_ = false;
    std::set<std::tuple<long long, int, long long>> notShown_; // sequence, display number and stored position
    int highest_ = 0;
    long long sequence_ = 0;
    long long stored_ = 0;
    long long handedOut_ = 0;
};

constexpr int SAMPLING_RATE = 48000;
constexpr int SAMPLES_OF_A_FRAME = 1024;

class SoundCollector : public MetadataBuilder {
public:
    using MetadataBuilder::MetadataBuilder;

    void receive(Rate const& editRate, Types::UniversalLabel const& container)
    {
        if (!countUnit(DataDefinitionULs::audio(), editRate))
            return;
        auto& descriptor = createDescriptor<GenericSoundEssenceDescriptor>(
            StructuralMetadataKeys::genericSoundEssenceDescriptor(), container, editRate);
        Types::Rational const samplingRate(SAMPLING_RATE, 1);
        Types::UInt32 const channels(2), bits(16);
        descriptor.soundEssenceCompression(&CODING());
        descriptor.audioSamplingRate(&samplingRate);
        descriptor.channelCount(&channels);
        descriptor.quantizationBits(&bits);
    }
};

class SoundCodec : public FrameCodec {
public:
    using FrameCodec::FrameCodec;

    using FrameCodec::editRate;
    void editRate(Rate const& rate) override { editRate_ = rate; }
    bool requiresPosTable() const override { return true; }

private:
    Rate calculateEditUnitDuration(DataIO::Chain const&) override { return {SAMPLES_OF_A_FRAME, SAMPLING_RATE}; }

    std::unique_ptr<MetadataBuilder> makeCollector(MetadataBuilder::Setup const& setup) override
    {
        return std::make_unique<SoundCollector>(setup);
    }
    void updateMetadata(DataIO::Chain const&) override
    {
        if (auto* const sound = collector<SoundCollector>())
            sound->receive(editRate_, getUniversalLabel());
    }
};

// This analyzer gets the rate of the pictures.
class FrameSoundAnalyzer : public FrameAnalyzer<SoundCodec, SoundAnalyzer> {
public:
    using FrameAnalyzer::FrameAnalyzer;

    unsigned char itemTypeIdentifier() const override { return 0x16; }
    Rate audioSamplingRate() const override { return SAMPLING_RATE; }
    void groupEditUnits(unsigned int) override {}
};

// Each packet of this multiplex begins with the number of its stream and the size of what follows.
class PacketDemultiplexer : public Demultiplexer_impl {
public:
    explicit PacketDemultiplexer(SharedPtr<DataIO::SliceSource> input) : Demultiplexer_impl(std::move(input), 0) {}

    void readItem(unsigned int item, long long) override
    {
        constexpr std::uint64_t HEADER_SIZE = 8;
        while (isWaiting(item) && reader().hasData(HEADER_SIZE)) {
            std::uint32_t stream = 0;
            std::uint32_t size = 0;
            reader().readLittleEndian(stream);
            reader().readLittleEndian(size);
            DataIO::Chain payload;
            reader().read(size, payload);
            if (ItemOutput* const output = findOutput(stream)) // This is null for a stream that nobody reads.
                output->push_data(payload);
        }
        if (!reader().hasData(HEADER_SIZE))
            reader().skip(HEADER_SIZE); // A last header may be cut short.
    }
};

std::vector<SharedPtr<DataIO::SliceSource>> streamsOf(wchar_t const* path, std::vector<unsigned int> const& numbers)
{
    SharedPtr<Demultiplexer_impl> const demultiplexer(new PacketDemultiplexer(openFile(path)));
    std::vector<SharedPtr<DataIO::SliceSource>> streams; // All are made before one is read.
    for (unsigned int const number : numbers)
        streams.push_back(demultiplexer->shareItemOutput(number, demultiplexer));
    return streams;
}

// The tests begin here.

using namespace Tests;

constexpr Rate NTSC_RATE(30000, 1001);

std::string numbers(std::initializer_list<std::uint32_t> values)
{
    std::string bytes;
    for (std::uint32_t const value : values)
        bytes.append(reinterpret_cast<char const*>(&value), sizeof(value));
    return bytes;
}

constexpr std::size_t HEADER_SIZE = 24;

std::string frame(std::string const& body, char type = 'I', std::uint32_t displayNumber = 0)
{
    return "FRME" +
           numbers(
               {320, 240, static_cast<std::uint32_t>(type), displayNumber, static_cast<std::uint32_t>(body.size())}) +
           body;
}

std::string bodyOf(Delivery const& delivery) { return delivery.bytes.substr(HEADER_SIZE); }

/// Wraps a stream frame by frame or as a clip, and returns whether its description is complete.
template <typename Codec>
bool wrapStream(std::string const& stream, Rate const& rate, Layout layout, std::wstring const& file)
{
    SharedPtr<FrameAnalyzer<Codec>> const analyzer(new FrameAnalyzer<Codec>(pieces({stream}), rate));
    analyzer->wrappingScheme(layout == Layout::CLIP_WRAPPED ? 2 : 1);
    auto const metadata = wrapIntoFile({analyzer}, file, {.layout = layout, .rate = rate});
    return Metadata::verifyPartitionMetadataStatus(*metadata, true) == Packs::PartitionPack::CLOSED_COMPLETE;
}

TEST(Codec, HandsOutEachWholeFrameAcrossGaps)
{
    std::string const stream =
        frame("one") + std::string(500, '\0') + frame("second") + frame("three") + frame("cut short").substr(0, 30);
    TemporaryFolder const folder;
    std::wstring const input = folder / L"frames";
    std::wstring const output = folder / L"frames.mxf";
    writeString(input, stream);
    Dictionary const dictionary = loadDictionary(dictionaryFile().c_str());
    for (Rate const& rate : {Rate(25), NTSC_RATE}) {
        auto const expectWholeFrames = [&] {
            OpenFile const file(output);
            auto const essence = file.essence();
            Deliveries const frames = readAll(*essence);
            ASSERT_EQ(frames.size(), 3U);
            EXPECT_EQ(bodyOf(frames[0]) + bodyOf(frames[1]) + bodyOf(frames[2]), "onesecondthree");
            EXPECT_EQ(essence->duration(), Templates::Rational<long long>(3LL * rate.denominator(), rate.numerator()));
        };
        wrapFrames(input.c_str(), rate, output.c_str(), dictionary);
        expectWholeFrames();
        EXPECT_TRUE(wrapStream<FrameCodec>(stream, rate, Layout::CLIP_WRAPPED, output));
        expectWholeFrames();
    }
}

struct Picture {
    char type;
    unsigned int displayNumber;
};

/// Joins recordings, wraps them, and seeks to each picture. The display numbers of a recording have no gaps.
template <typename Codec>
void expectToFindEveryPicture(std::vector<std::vector<Picture>> const& recordings)
{
    std::string stream;
    long long count = 0;
    for (auto const& pictures : recordings) {
        unsigned int const first = std::ranges::min(pictures, {}, &Picture::displayNumber).displayNumber;
        for (Picture const& picture : pictures)
            stream += frame(std::to_string(count + picture.displayNumber - first), picture.type, picture.displayNumber);
        count += std::ssize(pictures);
    }

    TemporaryFolder const folder;
    for (Layout const layout : {Layout::FRAME_WRAPPED, Layout::CLIP_WRAPPED}) {
        wrapStream<Codec>(stream, NTSC_RATE, layout, folder / L"pictures.mxf");
        OpenFile const file(folder / L"pictures.mxf");
        auto const essence = file.essence();
        Deliveries const all = readAll(*essence);
        EXPECT_EQ(joinedBytes(all), stream);
        for (Delivery const& picture : all)
            EXPECT_EQ(std::to_string(picture.position), bodyOf(picture));

        for (long long sought = 0; sought < count; ++sought) {
            SCOPED_TRACE(sought);
            ASSERT_TRUE(essence->seek({sought * NTSC_RATE.denominator(), NTSC_RATE.numerator()}));
            Deliveries const delivered = readAll(*essence);
            auto const shown = std::ranges::find(delivered, 0, &Delivery::position);
            ASSERT_NE(shown, delivered.end());
            EXPECT_EQ(bodyOf(*shown), std::to_string(sought));

            // The I picture of an open GOP is a start only for what is shown behind it.
            char const firstType = delivered.front().bytes[12];
            EXPECT_TRUE(firstType == 'I' || (firstType == 'i' && std::stoll(bodyOf(delivered.front())) <= sought));
        }
    }
}

TEST(Codec, LeadsToEveryPictureOfALongGOP)
{
    expectToFindEveryPicture<PredictedCodec>(
        {{{'I', 0}, {'P', 3}, {'B', 1}, {'B', 2}, {'i', 6}, {'B', 4}, {'B', 5}, {'P', 7}}, {{'I', 0}, {'P', 1}}});
}

TEST(Codec, LeadsToEveryPictureThatIsStoredOutOfOrder)
{
    std::vector<Picture> const recording{
        {'I', 0}, {'P', 4}, {'B', 2}, {'B', 1}, {'B', 3}, {'i', 8}, {'B', 6}, {'B', 5}, {'B', 7}, {'P', 9}};
    std::vector<Picture> const endOfRecording(recording.begin() + 5, recording.end());
    expectToFindEveryPicture<ReorderedCodec>({recording, recording, endOfRecording});
}

TEST(Codec, KnowsTheRateOfSoundBeforeThereIsAContainer)
{
    FrameSoundAnalyzer sound(pieces({frame("sound")}), NTSC_RATE);
    EXPECT_TRUE(sound.preload());
    EXPECT_EQ(sound.editRate(), NTSC_RATE);
}

/// Returns by how many seconds the reader misplaces the sound at most. Its frames have their numbers.
double errorOfSound(MXFIO::EssenceReader& essence)
{
    double largest = 0;
    for (MXFIO::EssenceReader::ElementEditUnit unit;;) {
        essence.nextElementEditUnit(MAXIMUM_TO_SKIP, unit);
        if (!unit.editUnit.packet)
            return largest;
        std::string const bytes = bytesOf(unit.editUnit.packet->value());
        if (unit.trackID != essence.essenceTrackIDs().back() || bytes.empty())
            continue;
        auto const& offset = unit.editUnit.posTableOffset;
        auto const position = unit.editUnit.position + (offset < 0 ? 1 : 0);
        double const begin = position / 25. + static_cast<double>(offset.numerator()) / offset.denominator();
        largest = std::max(largest, std::abs(begin - std::stoi(bytes.substr(HEADER_SIZE)) * 1024 / 48000.));
    }
}

TEST(Codec, ReadsTheStreamsOfAMultiplexTogetherAndAlone)
{
    constexpr int PICTURES = 0;
    constexpr int SOUND = 1;
    constexpr int SUBTITLES = 2;
    std::string streams[3];
    std::string multiplex;
    auto const add = [&](std::uint32_t stream, std::string const& payload) {
        streams[stream] += payload;
        multiplex += numbers({stream, static_cast<std::uint32_t>(payload.size())}) + payload;
    };
    for (int i = 0; i < 47; ++i) { // The last frame of sound begins within the last picture.
        add(SOUND, frame(std::to_string(i)));
        if (i < 25)
            add(PICTURES, frame("picture"));
        add(SUBTITLES, "text");
    }

    TemporaryFolder const folder;
    writeString(folder / L"multiplex", multiplex + "cut");
    std::wstring const input = folder / L"multiplex";
    std::wstring const output = folder / L"streams.mxf";
    Dictionary const dictionary = loadDictionary(dictionaryFile().c_str());
    for (std::vector<unsigned int> const& wanted : {std::vector<unsigned int>{PICTURES, SOUND},
             std::vector<unsigned int>{PICTURES}, std::vector<unsigned int>{SOUND}}) {
        std::vector<Analyzer> analyzers;
        for (auto const& stream : streamsOf(input.c_str(), wanted)) {
            if (wanted[analyzers.size()] == PICTURES)
                analyzers.emplace_back(new FrameAnalyzer<FrameCodec>(stream, 25));
            else
                analyzers.emplace_back(new FrameSoundAnalyzer(stream, 25));
        }
        wrap(analyzers, output.c_str(), dictionary);

        OpenFile const file(output);
        auto const tracks = tracksOf(*file.essence());
        ASSERT_EQ(tracks.size(), wanted.size());
        for (std::size_t i = 0; i < tracks.size(); ++i)
            EXPECT_EQ(joinedBytes(tracks[i]), streams[wanted[i]]);
        if (wanted.back() == SOUND) {
            EXPECT_LT(errorOfSound(*file.essence()), 1e-6);
        }
    }
}

} // namespace
