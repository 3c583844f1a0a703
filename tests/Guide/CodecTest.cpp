// The first part of this file is the code of docs/adding-a-codec.md. It uses the library as a host does.

#include "Guide.h"

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/GenericContainer/AnalyzerFacade.h>
#include <Quorvel/GenericContainer/Demultiplexer_impl.h>
#include <Quorvel/GenericContainer/EssenceAnalyzer_impl.h>
#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/Slices.h>
#include <Support/TemporaryFolder.h>
#include <Support/Wrapping.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <deque>
#include <optional>
#include <set>
#include <tuple>

namespace {

using namespace GenericContainer;
using Rate = Templates::Rational<int>;

// The SMPTE registers have the labels of essence with a published mapping. Other essence takes labels below the node
// 0e.xx that SMPTE has given your organisation.
constexpr KLV::ValueLabel<"01.0e.7f.01.01.00.00.00.00"> CODING;
constexpr KLV::ValueLabel<"01.0e.7f.01.02.01.00.00.00"> FRAME_WRAPPED;
constexpr KLV::ValueLabel<"01.0e.7f.01.02.02.00.00.00"> CLIP_WRAPPED;

// In this example, each frame begins with eight numbers of 32 bits, the lowest byte first.
struct Header {
    static constexpr std::uint32_t START = 'F' | 'R' << 8 | 'M' << 16 | 'E' << 24;
    static constexpr std::uint64_t SIZE = 32;

    explicit Header(DataIO::Slice const& bytes)
    {
        std::uint8_t const* next = bytes.data();
        for (auto* const field : {&start, &width, &height, &frames, &seconds, &bodySize, &type, &displayNumber}) {
            *field = ByteCoders::loadLittleEndian<std::uint32_t>(next);
            next += sizeof(*field);
        }
    }
    Rate rate() const { return {static_cast<int>(frames), static_cast<int>(seconds)}; }

    std::uint32_t start, width, height, frames, seconds, bodySize, type, displayNumber;
};

// The collector describes the essence in the header metadata.
class PictureCollector : public MetadataBuilder {
public:
    using MetadataBuilder::MetadataBuilder;

    void receive(Header const& header, Types::UniversalLabel const& container)
    {
        if (!countUnit(DataDefinitionULs::picture(), header.rate()))
            return; // Only the first unit makes a track, which needs a descriptor.
        auto& descriptor = createDescriptor<CDCIEssenceDescriptor>(
            StructuralMetadataKeys::cdciEssenceDescriptor(), container, header.rate());
        Types::UInt8 const progressive(0);
        Types::UInt32 const width(header.width), height(header.height), depth(8), subsampling(2);
        descriptor.pictureEssenceCoding(&CODING());
        descriptor.frameLayout(&progressive);
        descriptor.storedWidth(&width);
        descriptor.storedHeight(&height);
        descriptor.componentDepth(&depth);
        descriptor.horizontalSubsampling(&subsampling);
    }
};

// The implementation cuts the stream into frames.
class FrameCodec : public EssenceAnalyzer_impl {
public:
    using EssenceAnalyzer_impl::EssenceAnalyzer_impl;

    Types::UniversalLabel getUniversalLabel() const override
    {
        return wrappingScheme() == 2 ? CLIP_WRAPPED() : FRAME_WRAPPED();
    }
    bool isCBE() const override { return false; }
    int boundedEditUnitSize() const override { return hostBoundedSizeOr(0); }

protected:
    bool synchronize(unsigned long long maxSkip, DataIO::SyncResult& passedOver) override
    {
        return DataIO::SyncWordFinder(reader(), Header::START, 0xFFFFFFFF).find(maxSkip, passedOver);
    }
    std::unique_ptr<DataIO::Slice> readHeader() override { return reader().readAligned(Header::SIZE); }
    bool decodeHeader(DataIO::Slice const& bytes) override
    {
        header_.emplace(bytes);
        editRate_ = header_->rate(); // Without a rate, all frames would become one edit unit.
        return editRate_ > 0;
    }
    void readBody(DataIO::Chain& body) override { body.push_back(reader().readAligned(header_->bodySize)); }
    bool validateBody(DataIO::Chain const&) override { return true; }

    std::unique_ptr<MetadataBuilder> makeCollector(MetadataBuilder::Setup const& setup) override
    {
        return std::make_unique<PictureCollector>(setup);
    }
    void updateMetadata(DataIO::Chain const&) override
    {
        if (auto* const pictures = collector<PictureCollector>())
            pictures->receive(*header_, getUniversalLabel());
    }

    std::optional<Header> header_;
};

// The analyzer is what the host's program sees.
template <typename Codec>
class FrameAnalyzer : public AnalyzerFacade<PictureAnalyzer> {
public:
    explicit FrameAnalyzer(SharedPtr<DataIO::SliceSource> input)
        : AnalyzerFacade(std::in_place_type<Codec>, std::move(input))
    {
        maximumToSkip(65536); // Without this, a gap between two frames would end the essence.
    }
    // Chooses frame wrapping (1, the default) or clip wrapping (2).
    void wrappingScheme(unsigned char scheme) { impl().wrappingScheme(scheme); }

    unsigned char itemTypeIdentifier() const override { return 0x15; } // Sound has 0x16, and data 0x17.
    unsigned char essenceElementType() const override { return 0x7F; }
};

class LongGOPCodec : public FrameCodec {
public:
    using FrameCodec::FrameCodec;

    // Without these two, the flags and offsets below would not reach the index.
    bool containsTemporalDependencies() const override { return true; }
    bool canDetermineTemporalOffset() const override { return true; }

private:
    struct Picture {
        Header header;
        DataIO::Chain data;
    };
    static constexpr std::size_t LONGEST_REORDERING = 16; // HEVC allows no more.

    // Reads ahead, and takes the next picture out of the queue.
    bool synchronize(unsigned long long maxSkip, DataIO::SyncResult& passedOver) override
    {
        while (!inputEnded_ && queue_.size() <= LONGEST_REORDERING)
            inputEnded_ = !readPicture(maxSkip, passedOver);
        if (queue_.empty())
            return false;
        header_ = queue_.front().header;
        data_ = std::move(queue_.front().data);
        queue_.pop_front();
        return true;
    }
    std::unique_ptr<DataIO::Slice> readHeader() override { return nullptr; }
    bool decodeHeader(DataIO::Slice const&) override { return editRate_ > 0; }
    void readBody(DataIO::Chain& body) override { body = std::move(data_); }

    // Returns false at the end, and for a last picture that is cut short: an exception would lose the queue.
    bool readPicture(unsigned long long maxSkip, DataIO::SyncResult& passedOver)
    {
        if (!FrameCodec::synchronize(maxSkip, passedOver) || !reader().hasData(Header::SIZE))
            return false;
        auto bytes = reader().readAligned(Header::SIZE);
        Header const header(*bytes);
        if (!reader().hasData(header.bodySize))
            return false;
        editRate_ = header.rate();
        Picture& picture = queue_.emplace_back(Picture{header, {}});
        picture.data.push_back(std::move(bytes));
        reader().read(header.bodySize, picture.data);

        if (header.type == 'I') // The display numbers begin again here.
            ++sequence_;
        notShown_.emplace(sequence_, static_cast<int>(header.displayNumber), stored_++);
        return true;
    }

    void setEditUnitParams(signed char&, unsigned char& flags) override
    {
        switch (header_->type) {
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
    // Tells how many edit units later the picture is stored that is shown at the stored position of this one.
    signed char editUnitTemporalOffset() override
    {
        auto const shownHere = notShown_.begin();
        long long const offset = std::get<2>(*shownHere) - handedOut_++;
        notShown_.erase(shownHere);
        return static_cast<signed char>(offset);
    }

    std::deque<Picture> queue_;
    DataIO::Chain data_;
    bool inputEnded_ = false;
    std::set<std::tuple<long long, long long, long long>> notShown_; // sequence, display number and stored position
    long long sequence_ = 0;
    long long stored_ = 0;
    long long handedOut_ = 0;
};

class SoundCollector : public MetadataBuilder {
public:
    using MetadataBuilder::MetadataBuilder;

    void receive(Rate const& editRate, Types::UniversalLabel const& container)
    {
        if (!countUnit(DataDefinitionULs::audio(), editRate))
            return;
        auto& descriptor = createDescriptor<GenericSoundEssenceDescriptor>(
            StructuralMetadataKeys::genericSoundEssenceDescriptor(), container, editRate);
        Types::Rational const samplingRate(48000, 1);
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

    // The track has the edit rate of the container, and the index tells where in an edit unit a frame begins.
    using FrameCodec::editRate;
    void editRate(Rate const& rate) override { acceptEditRate(rate, RateChange::AFTER_THE_END); }
    bool requiresPosTable() const override { return true; }

private:
    bool decodeHeader(DataIO::Slice const& bytes) override
    {
        header_.emplace(bytes);
        return true;
    }
    Rate calculateEditUnitDuration(DataIO::Chain const&) override { return {1024, 48000}; } // samples of a frame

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

std::string frame(std::string const& body, Rate const& rate = 25, char type = 'I', std::uint32_t displayNumber = 0)
{
    return numbers({Header::START, 320, 240, static_cast<std::uint32_t>(rate.numerator()),
               static_cast<std::uint32_t>(rate.denominator()), static_cast<std::uint32_t>(body.size()),
               static_cast<std::uint32_t>(type), displayNumber}) +
           body;
}

std::string bodyOf(Delivery const& delivery) { return delivery.bytes.substr(Header::SIZE); }

class FrameSoundAnalyzer : public AnalyzerFacade<SoundAnalyzer> {
public:
    explicit FrameSoundAnalyzer(SharedPtr<DataIO::SliceSource> input)
        : AnalyzerFacade(std::in_place_type<SoundCodec>, std::move(input))
    {
    }

    unsigned char itemTypeIdentifier() const override { return 0x16; }
    unsigned char essenceElementType() const override { return 0x7F; }
    Rate audioSamplingRate() const override { return 48000; }
    void groupEditUnits(unsigned int) override {}
};

/// Wraps a stream frame by frame or as a clip.
template <typename Codec>
void wrapStream(std::string const& stream, Rate const& rate, Layout layout, std::wstring const& file)
{
    SharedPtr<FrameAnalyzer<Codec>> const analyzer(new FrameAnalyzer<Codec>(pieces({stream})));
    analyzer->wrappingScheme(layout == Layout::CLIP_WRAPPED ? 2 : 1);
    wrapIntoFile({analyzer}, file, {.editRate = rate, .layout = layout});
}

TEST(Codec, HandsOutEachWholeFrameAcrossGaps)
{
    TemporaryFolder const folder;
    for (Layout const layout : {Layout::FRAME_WRAPPED, Layout::CLIP_WRAPPED}) {
        for (Rate const& rate : {Rate(25), NTSC_RATE}) {
            std::string const stream = frame("one", rate) + std::string(500, '\0') + frame("second", rate) +
                                       frame("three", rate) + frame("cut short", rate);
            wrapStream<FrameCodec>(stream.substr(0, stream.size() - 1), rate, layout, folder / L"frames.mxf");

            OpenFile const file(folder / L"frames.mxf");
            auto const essence = file.essence();
            Deliveries const frames = readAll(*essence);
            ASSERT_EQ(frames.size(), 3U);
            EXPECT_EQ(bodyOf(frames[0]) + bodyOf(frames[1]) + bodyOf(frames[2]), "onesecondthree");
            EXPECT_EQ(essence->duration(), Templates::Rational<long long>(3LL * rate.denominator(), rate.numerator()));
        }
    }
}

TEST(Codec, LeadsToEveryPictureOfALongGOP)
{
    // These are two sequences, each with an open GOP and B pictures that refer to each other, in their stored order.
    struct Picture {
        char type;
        unsigned int displayNumber;
    };
    constexpr Picture SEQUENCE[] = {
        {'I', 0}, {'P', 4}, {'B', 2}, {'B', 1}, {'B', 3}, {'i', 8}, {'B', 6}, {'B', 5}, {'B', 7}, {'P', 9}};
    constexpr long long COUNT = std::size(SEQUENCE);
    std::string stream;
    for (long long const start : {0LL, COUNT})
        for (Picture const& picture : SEQUENCE)
            stream +=
                frame(std::to_string(start + picture.displayNumber), NTSC_RATE, picture.type, picture.displayNumber);

    TemporaryFolder const folder;
    for (Layout const layout : {Layout::FRAME_WRAPPED, Layout::CLIP_WRAPPED}) {
        wrapStream<LongGOPCodec>(stream, NTSC_RATE, layout, folder / L"pictures.mxf");
        OpenFile const file(folder / L"pictures.mxf");
        auto const essence = file.essence();
        Deliveries const all = readAll(*essence);
        EXPECT_EQ(joinedBytes(all), stream);
        for (Delivery const& picture : all)
            EXPECT_EQ(std::to_string(picture.position), bodyOf(picture));

        for (long long sought = 0; sought < 2 * COUNT; ++sought) {
            SCOPED_TRACE(sought);
            ASSERT_TRUE(essence->seek({sought * NTSC_RATE.denominator(), NTSC_RATE.numerator()}));
            Deliveries const delivered = readAll(*essence);
            auto const shown = std::ranges::find(delivered, 0, &Delivery::position);
            ASSERT_NE(shown, delivered.end());
            EXPECT_EQ(bodyOf(*shown), std::to_string(sought));

            // The I picture of an open GOP is a start only for what is shown behind it.
            char const firstType = delivered.front().bytes[24];
            EXPECT_TRUE(firstType == 'I' || (firstType == 'i' && std::stoll(bodyOf(delivered.front())) <= sought));
        }
    }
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
        largest = std::max(largest, std::abs(begin - std::stoi(bytes.substr(Header::SIZE)) * 1024 / 48000.));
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
                analyzers.emplace_back(new FrameAnalyzer<FrameCodec>(stream));
            else
                analyzers.emplace_back(new FrameSoundAnalyzer(stream));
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
