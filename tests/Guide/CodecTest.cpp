/*
 * Tests that essence in formats of one's own can be wrapped into MXF, read back, sought and
 * played. The classes at the top parse a small invented format with a header of 24 bytes, and
 * `frame` builds streams of it. `wrapStream` writes such a stream to the one output file of the
 * fixture, which the tests then open again, so a later wrap replaces the result of an earlier one.
 * The bodies often hold the number of their frame, so that a delivery shows by itself whether it
 * came at the right place.
 */
#include "AddingACodec.h"

#include "Playing.h"
#include "Wrapping.h"

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/KLV/Constant.h>
#include <Support/Paths.h>
#include <Support/Reading.h>
#include <Support/Slices.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <algorithm>
#include <numeric>

namespace Quorvel::Tests {
namespace {

using namespace Metadata::Structural;
using Jobs::Layout;
using testing::HasSubstr, testing::IsEmpty;

// The SMPTE registers have the labels of essence with a published mapping. Other essence takes labels below the node
// 0e.xx that SMPTE has given your organisation.
constexpr KLV::ValueLabel<"01.0e.7f.01.01.00.00.00.00"> CODING;
constexpr KLV::ValueLabel<"01.0e.7f.01.02.01.00.00.00"> FRAME_WRAPPED;
constexpr KLV::ValueLabel<"01.0e.7f.01.02.02.00.00.00"> CLIP_WRAPPED;

/// A frame begins with `FRME`, four numbers of 32 bits and the size of the rest.
class YourPictures : public Jobs::OwnPictures {
public:
    // Takes one frame from the input. It returns false if no start is found or the body has not
    // come whole, and throws if the size cannot be true.
    bool readFrame(DataIO::SliceReader& input, Jobs::Frame& frame) override
    {
        // The first letter stands in the lowest byte, as in a little-endian number read from the
        // stream.
        constexpr std::uint32_t START = 'F' | 'R' << 8 | 'M' << 16 | 'E' << 24;
        constexpr std::uint64_t HEADER_SIZE = 24;
        constexpr std::uint32_t LARGEST_BODY = 100'000'000;
        if (!Jobs::findStart(input, START, 0xFFFFFFFF, frame))
            return false;
        auto header = input.readAligned(HEADER_SIZE);
        // Number 0 is the start word, so the width is at byte 4, the height at byte 8 and the body
        // size at byte 20. Numbers 3 and 4 are left to `PredictedPictures`.
        auto const number = [&](int index) {
            return ByteCoders::loadLittleEndian<std::uint32_t>(header->data() + 4 * index);
        };
        width_ = number(1);
        height_ = number(2);
        // Wrapping refuses a stream in which this text changes, as from "320 x 240" to "640 x
        // 240".
        frame.format = std::to_string(width_) + " x " + std::to_string(height_);
        std::uint32_t const bodySize = number(5);
        // Checked before the input is asked for the body, so that a damaged size does not make it
        // look for gigabytes of data.
        if (bodySize > LARGEST_BODY)
            throw std::runtime_error("The stream is damaged.");
        if (!input.hasData(bodySize))
            return false;
        // The header has to be the first slice, because `PredictedPictures` looks there for the
        // type. All numbers must have been read by now, since the slice is moved away.
        frame.data.push_back(std::move(header));
        input.read(bodySize, frame.data);
        return true;
    }

    void describe(CDCIEssenceDescriptor& pictures) override
    {
        // The sizes come from the last frame that was read and are 0 before the first, so a frame
        // has to be read before the description is made. Frames of 320 x 240 give an aspect ratio
        // of 4:3.
        Types::UInt8 const progressive(0);
        Types::UInt32 const width(width_), height(height_), depth(8), subsampling(2);
        Types::Rational const aspectRatio(Jobs::Rate(width_, height_)); // These pixels are square.
        pictures.pictureEssenceCoding(&CODING());
        pictures.frameLayout(&progressive);
        pictures.storedWidth(&width);
        pictures.storedHeight(&height);
        pictures.aspectRatio(&aspectRatio);
        pictures.componentDepth(&depth);
        pictures.horizontalSubsampling(&subsampling);
        for (unsigned int const field : {0, 1})
            pictures.addVideoLineMap(field, Types::Int32(0)); // These pictures come from no video signal.
    }

    Types::UniversalLabel containerLabel(unsigned char scheme) const override
    {
        return scheme == Jobs::CLIP_WRAPPING ? CLIP_WRAPPED() : FRAME_WRAPPED();
    }

private:
    int width_ = 0;
    int height_ = 0;
};

// Has to agree with the constant in `YourPictures::readFrame`. `bodyOf` and `Listener` cut off
// this many bytes.
constexpr std::size_t HEADER_SIZE = 24;

/// These pictures have a type and a display number, and perhaps padding between them.
class PredictedPictures : public YourPictures {
public:
    bool arePredicted() const override { return true; }
    bool readFrame(DataIO::SliceReader& input, Jobs::Frame& frame) override
    {
        if (!YourPictures::readFrame(input, frame))
            return false;
        // Only the lowest byte of each number is read, so types and display numbers in the tests
        // have to stay below 256.
        std::uint8_t const* const header = (*frame.data.begin())->data();
        frame.type = Jobs::Frame::Type{header[12]};
        frame.displayNumber = header[16];
        return true;
    }
};

class PaddedPictures : public YourPictures {
public:
    bool readFrame(DataIO::SliceReader& input, Jobs::Frame& frame) override
    {
        // The first search passes over the padding and leaves the start word in the input. The
        // search in the base class allows no padding, but then finds the word at once.
        constexpr std::uint32_t START = 'F' | 'R' << 8 | 'M' << 16 | 'E' << 24;
        return Jobs::findStart(input, START, 0xFFFFFFFF, frame, /*maximumPadding*/ 65536) &&
               YourPictures::readFrame(input, frame);
    }
};

/// These tell their rate and their timecode.
class TimedPictures : public YourPictures {
public:
    bool readFrame(DataIO::SliceReader& input, Jobs::Frame& frame) override
    {
        frame.rate = 50;
        // At 50 frames a second, 180,000 frames are one hour, so the first picture has 01:00:00:00
        // and the second 01:00:00:01.
        frame.timecode = Utils::TimeCode(50, 180000 + count_++, /*dropFrame*/ false);
        return YourPictures::readFrame(input, frame);
    }

private:
    int count_ = 0;
};

class YourSound : public Jobs::OwnSound {
public:
    bool readFrame(DataIO::SliceReader& input, Jobs::Frame& frame) override { return frames_.readFrame(input, frame); }
    int samplingRate() const override { return 48000; }
    int samplesOfAFrame() const override { return 1024; }
    void describe(GenericSoundEssenceDescriptor& sound) override
    {
        Types::UInt32 const channels(2), bits(16);
        sound.soundEssenceCompression(&CODING());
        sound.channelCount(&channels);
        sound.quantizationBits(&bits);
    }
    Types::UniversalLabel containerLabel(unsigned char scheme) const override { return frames_.containerLabel(scheme); }

private:
    YourPictures frames_; // Those of this sound have the same header.
};

constexpr Jobs::Rate NTSC_RATE(30000, 1001);

// Gives the four bytes of each value in the order of the machine, which the parsers here take for
// little-endian.
std::string numbers(std::initializer_list<std::uint32_t> values)
{
    std::string bytes;
    for (std::uint32_t const value : values)
        bytes.append(reinterpret_cast<char const*>(&value), sizeof(value));
    return bytes;
}

// Writes the start word and five numbers, which make 24 bytes, and then the body. `frame("one")`
// thus has 27 bytes.
std::string frame(std::string const& body, Jobs::Frame::Type type = Jobs::Frame::CLOSED_I,
    std::uint32_t displayNumber = 0, std::uint32_t width = 320)
{
    return "FRME" + numbers({width, 240, type, displayNumber, static_cast<std::uint32_t>(body.size())}) + body;
}

std::string bodyOf(Delivery const& delivery) { return delivery.bytes.substr(HEADER_SIZE); }

class Codec : public testing::Test {
protected:
    /// Wraps a stream frame by frame or as a clip.
    template <typename Format>
    Jobs::Notes wrapStream(std::string const& stream, Jobs::Rate const& rate, Layout layout) const
    {
        // The analyzer and the job are told separately how to wrap, so the scheme has to follow
        // from the layout.
        unsigned char const scheme = layout == Layout::CLIP_WRAPPED ? Jobs::CLIP_WRAPPING : Jobs::FRAME_WRAPPING;
        return Jobs::wrap({Jobs::analyzerOf(std::make_unique<Format>(), pieces({stream}), rate, scheme)},
            output_.c_str(), dictionary, {.layout = layout, .rate = rate});
    }

    /// Returns why a stream is refused, or an empty text.
    template <typename Format>
    std::string refusalOf(std::string const& stream) const
    {
        // Catches only runtime errors. An exception of another kind is no refusal and lets the
        // test fail.
        try {
            (void)wrapStream<Format>(stream, 25, Layout::FRAME_WRAPPED);
            return "";
        } catch (std::runtime_error const& failure) {
            return failure.what();
        }
    }

    void expectToFindEveryPicture(std::vector<std::vector<std::pair<Jobs::Frame::Type, int>>> const& recordings,
        Jobs::Notes const& notes = {}) const;

    Jobs::Dictionary const dictionary = Jobs::loadDictionary(dictionaryFile().c_str());
    // Has to stand before `output_`, whose initializer uses it, since members are initialized in
    // the order of their declaration.
    TemporaryFolder const folder_;
    std::wstring const output_ = folder_ / L"clip.mxf";
};

TEST_F(Codec, HandsOutEachWholeFrame)
{
    std::string const start = frame("one") + frame("second") + frame("three");
    std::wstring const frames = folder_ / L"frames";
    writeString(frames, start);
    {
        wchar_t const* const output = output_.c_str();
        Jobs::Analyzer const pictures =
            Jobs::analyzerOf(std::make_unique<YourPictures>(), Jobs::openFile(frames.c_str()), /*rate*/ 25);
        Jobs::Notes const notes = Jobs::wrap({pictures}, output, dictionary);
        EXPECT_THAT(notes, IsEmpty());
    }
    // The whole frame would have 24 + 9 = 33 bytes. The 20 that are left do not even fill a
    // header.
    std::string const rest = frame("cut short").substr(0, 20);
    for (Jobs::Rate const& rate : {Jobs::Rate(25), NTSC_RATE})
        for (Layout const layout : {Layout::FRAME_WRAPPED, Layout::CLIP_WRAPPED}) {
            EXPECT_THAT(wrapStream<YourPictures>(start, rate, layout), IsEmpty());
            EXPECT_THAT(wrapStream<YourPictures>(start + rest, rate, layout),
                testing::ElementsAre(HasSubstr("20 bytes that are no whole frame")));
            // Holds the result of the second wrap, so the three whole frames must have survived
            // the cut one behind them.
            OpenFile const clip(output_);
            auto const essence = clip.essence();
            Deliveries const frames = readAll(*essence);
            ASSERT_EQ(frames.size(), 3U);
            EXPECT_EQ(bodyOf(frames[0]) + bodyOf(frames[1]) + bodyOf(frames[2]), "onesecondthree");
            // Three frames last 3/25 s at the first rate and 3003/30000 s at the other.
            EXPECT_EQ(essence->duration(), Jobs::Seconds(3LL * rate.denominator(), rate.numerator()));
        }
}

TEST_F(Codec, TakesTheRateAndTheTimecodeOfTheStream)
{
    EXPECT_THAT(wrapStream<TimedPictures>(frame("one") + frame("two"), 25, Layout::FRAME_WRAPPED), IsEmpty());
    DataIO::File::FileDataSource file(output_.c_str(), -1);
    Jobs::Clip const clip(file, dictionary);
    // Two pictures at the 50 of the stream last 1/25 s. The rate of 25 that was passed in would
    // give 2/25 s.
    EXPECT_EQ(clip.duration(), Jobs::Seconds(1, 25));
    // The timecode 01:00:00:01 belongs to picture 1 if the start was taken from the stream.
    EXPECT_EQ(Jobs::frameAt(Jobs::startTimecodeOf(clip.package), 1, 0, 0, 1), 1);
}

TEST_F(Codec, ThrowsAtDamageAndWhereTheFormatChanges)
{
    // The hundred bytes count up from 'a'. None of them is zero or a capital letter, so a body can
    // be taken neither for padding nor for a start word.
    std::string body(100, 'a');
    std::iota(body.begin(), body.end(), 'a');
    std::string const one = frame(body);
    std::string const padding(500, '\0');
    std::string wrongStart = one;
    wrongStart[0] = 'X';
    // Byte 20 is the lowest of the body size, which falls from 100 to 50. The next start word is
    // then sought in the middle of the body.
    std::string wrongSize = one;
    wrongSize[20] = 50;
    // Byte 23 is the highest of the body size, which becomes 2,130,706,532 and exceeds the limit.
    std::string hugeSize = one;
    hugeSize[23] = 127;

    std::string const damaged = "The stream is damaged.";
    // Each row puts its middle part between whole frames. With missing bytes, the frame keeps 36
    // of its 100 body bytes and takes the other 64 from the frame behind it, so that no start word
    // stands where the next one is due.
    struct {
        char const* label;
        std::string middle;
        std::string refusal;
        std::string refusalOfPadded;
    } const rows[]{
        {"whole", one, "", ""},
        {"wrong start word", wrongStart, damaged, damaged},
        {"wrong size", wrongSize, damaged, damaged},
        {"huge size", hugeSize, damaged, damaged},
        {"missing bytes", one.substr(0, 60), damaged, damaged},
        {"padding", padding, damaged, ""},
        {"another width", frame(body, Jobs::Frame::CLOSED_I, 0, 640),
            "The format changes within the stream, and an MXF file has only one.",
            "The format changes within the stream, and an MXF file has only one."},
    };
    for (auto const& row : rows) {
        SCOPED_TRACE(row.label);
        EXPECT_EQ(refusalOf<YourPictures>(one + row.middle + one + one), row.refusal);
        // Padding also stands before the middle part and at the end of the stream, where no frame
        // follows it.
        EXPECT_EQ(refusalOf<PaddedPictures>(one + padding + row.middle + one + one + padding), row.refusalOfPadded);
    }
}

/// Joins recordings, wraps them, and seeks to each picture. The display numbers of a recording have no gaps.
void Codec::expectToFindEveryPicture(
    std::vector<std::vector<std::pair<Jobs::Frame::Type, int>>> const& recordings, Jobs::Notes const& notes) const
{
    std::string stream;
    long long count = 0;
    for (auto const& pictures : recordings) {
        // Display numbers count within a recording, but the body holds the position in the whole
        // stream. If 8 pictures came before and the lowest number is 0, the picture with number 1
        // gets the body "9". A recording must not be empty, since it has no lowest number then.
        int const first = std::ranges::min(pictures, {}, [](auto const& picture) { return picture.second; }).second;
        for (auto const& [type, displayNumber] : pictures)
            stream += frame(std::to_string(count + displayNumber - first), type, displayNumber);
        count += std::ssize(pictures);
    }

    for (Layout const layout : {Layout::FRAME_WRAPPED, Layout::CLIP_WRAPPED}) {
        EXPECT_EQ(wrapStream<PredictedPictures>(stream, NTSC_RATE, layout), notes);
        OpenFile const file(output_);
        auto const essence = file.essence();
        Deliveries const all = readAll(*essence);
        // Reading from the start has to give the bytes in the order of the stream, which is not
        // the order of display.
        EXPECT_EQ(joinedBytes(all), stream);
        for (Delivery const& picture : all)
            EXPECT_EQ(std::to_string(picture.position), bodyOf(picture));

        for (long long sought = 0; sought < count; ++sought) {
            SCOPED_TRACE(sought);
            ASSERT_TRUE(essence->seek({sought * NTSC_RATE.denominator(), NTSC_RATE.numerator()}));
            Deliveries const delivered = readAll(*essence);
            // After a seek, position 0 is the sought picture. It need not be delivered first,
            // because the pictures it depends on come before it.
            auto const shown = std::ranges::find(delivered, 0, &Delivery::position);
            ASSERT_NE(shown, delivered.end());
            EXPECT_EQ(bodyOf(*shown), std::to_string(sought));

            // The I picture of an open GOP is a start only for what is shown behind it.
            auto const firstType = Jobs::Frame::Type{static_cast<std::uint8_t>(delivered.front().bytes[12])};
            EXPECT_TRUE(firstType == Jobs::Frame::CLOSED_I ||
                        (firstType == Jobs::Frame::OPEN_I && std::stoll(bodyOf(delivered.front())) <= sought));
        }
    }
}

TEST_F(Codec, LeadsToEveryPicture)
{
    constexpr auto I = Jobs::Frame::CLOSED_I, OPEN_I = Jobs::Frame::OPEN_I, P = Jobs::Frame::P, B = Jobs::Frame::B;
    expectToFindEveryPicture({{{I, 0}, {P, 3}, {B, 1}, {B, 2}, {OPEN_I, 6}, {B, 4}, {B, 5}, {P, 7}}, {{I, 0}, {P, 1}}});

    expectToFindEveryPicture({{{I, 2}, {B, 0}, {B, 1}, {P, 3}}}); // as behind an IDR picture of HEVC

    std::vector<std::pair<Jobs::Frame::Type, int>> const recording{
        {I, 0}, {P, 4}, {B, 2}, {B, 1}, {B, 3}, {OPEN_I, 8}, {B, 6}, {B, 5}, {B, 7}, {P, 9}};
    expectToFindEveryPicture({recording, recording, {recording.begin() + 5, recording.end()}},
        {"3 pictures cannot be decoded, since their recording begins with an open GOP."});
}

/// Keeps the bytes of each track, and the largest error in the times of sound whose frames have their numbers.
class Listener : public Jobs::Player {
public:
    void beginPacket(std::uint32_t, Jobs::Seconds const& time) override { time_ = time; }
    // A packet may come in several pieces, which are joined until `endPacket`. There is one buffer
    // for all tracks, so their packets must not overlap.
    void take(std::uint32_t, std::uint8_t const* bytes, std::uint64_t size) override
    {
        packet_.append(bytes, bytes + size);
    }
    bool endPacket(std::uint32_t trackID, long long) override
    {
        // A body other than "picture" has to be a number, or the conversion throws. Sound frame 3
        // is due at 3 * 1024 / 48000 = 0.064 s.
        if (std::string const body = packet_.substr(HEADER_SIZE); body != "picture") {
            Jobs::Seconds const error = time_ - Jobs::Seconds(std::stoll(body) * 1024, 48000);
            // Comparing with the error and its negative gives the largest distance, whether the
            // sound came early or late.
            largestError = std::max({largestError, error, -error});
        }
        // Empties the buffer for the next packet in the same step.
        tracks[trackID] += std::exchange(packet_, "");
        return true;
    }

    std::map<std::uint32_t, std::string> tracks;
    Jobs::Seconds largestError = 0;

private:
    Jobs::Seconds time_ = 0;
    std::string packet_;
};

TEST_F(Codec, PlaysSoundInTime)
{
    // The 47 frames have 48,128 samples, a little more than one second. A picture lasts 1920
    // samples at 25 and 1601.6 at the other rate, neither a multiple of 1024, so the frames of
    // sound keep crossing the borders of pictures.
    std::string sound;
    for (int i = 0; i < 47; ++i)
        sound += frame(std::to_string(i));
    for (Layout const layout : {Layout::FRAME_WRAPPED, Layout::CLIP_WRAPPED})
        for (Jobs::Rate const& rate : {Jobs::Rate(25), NTSC_RATE}) {
            EXPECT_THAT(wrapStream<YourSound>(sound, rate, layout), IsEmpty());
            Listener listener;
            EXPECT_THAT(Jobs::playFile(output_.c_str(), dictionary, 0, listener), IsEmpty());
            // The error has to stay below the length of one sample.
            EXPECT_LT(listener.largestError, Jobs::Seconds(1, 48000));
            ASSERT_EQ(listener.tracks.size(), 1U);
            EXPECT_EQ(listener.tracks.begin()->second, sound);
        }
}

/// Reads the number of the stream and the size of the packet.
std::optional<Jobs::PacketHeader> readHeader(DataIO::SliceReader& input)
{
    std::uint32_t stream = 0;
    std::uint32_t size = 0;
    // The order has to be that in which `add` writes the two numbers below.
    input.readLittleEndian(stream);
    input.readLittleEndian(size);
    // The test has the streams 0 to 2. A higher number or a huge size means that the reading has
    // lost the packet borders.
    if (stream > 2 || size > 100'000'000)
        throw std::runtime_error("The multiplex is damaged.");
    return Jobs::PacketHeader{stream, size};
}

TEST_F(Codec, ReadsTheStreamsOfAMultiplexTogetherAndAlone)
{
    constexpr int PICTURES = 0;
    constexpr int SOUND = 1;
    constexpr int SUBTITLES = 2;
    std::string streams[3];
    std::string multiplex;
    // Keeps each payload twice: alone, as the expected content of a track, and behind a header in
    // the multiplex.
    auto const add = [&](std::uint32_t stream, std::string const& payload) {
        streams[stream] += payload;
        multiplex += numbers({stream, static_cast<std::uint32_t>(payload.size())}) + payload;
    };
    // Sound frame 46 begins at sample 47,104, and the last picture lasts from sample 46,080 to
    // 48,000.
    for (int i = 0; i < 47; ++i) { // The last frame of sound begins within the last picture.
        add(SOUND, frame(std::to_string(i)));
        if (i < 25)
            add(PICTURES, frame("picture"));
        add(SUBTITLES, "text");
    }

    // The subtitles are never asked for, so their packets have to be passed over without
    // disturbing the others.
    for (std::vector<unsigned int> const& wanted : {std::vector<unsigned int>{PICTURES, SOUND},
             std::vector<unsigned int>{PICTURES}, std::vector<unsigned int>{SOUND}}) {
        // The three bytes of "cut" are too few for a packet header of 8. They must not lead to a
        // note or an exception.
        auto const outputs = Jobs::streamsOf(pieces({multiplex + "cut"}), wanted, readHeader);
        std::vector<Jobs::Analyzer> analyzers;
        for (std::size_t i = 0; i < wanted.size(); ++i)
            analyzers.push_back(wanted[i] == PICTURES
                                    ? Jobs::analyzerOf(std::make_unique<YourPictures>(), outputs[i], 25)
                                    : Jobs::analyzerOf(std::make_unique<YourSound>(), outputs[i], 25));
        EXPECT_THAT(Jobs::wrap(analyzers, output_.c_str(), dictionary), IsEmpty());

        Listener listener;
        EXPECT_THAT(Jobs::playFile(output_.c_str(), dictionary, 0, listener), IsEmpty());
        EXPECT_LT(listener.largestError, Jobs::Seconds(1, 48000));
        ASSERT_EQ(listener.tracks.size(), wanted.size());
        // The map is sorted by track ID, so this expects the IDs to rise in the order of the
        // analyzers.
        for (std::size_t i = 0; auto const& [trackID, bytes] : listener.tracks)
            EXPECT_EQ(bytes, streams[wanted[i++]]);
    }

    // Byte 400 lies in the fifth picture, 23 bytes into its frame header. The "d" of "damage"
    // becomes the highest byte of the body size, which is then 1,677,721,607. The next packet
    // header would be read from the wrong place as well.
    std::string const start = multiplex.substr(0, 400);
    auto const pictures = Jobs::streamsOf(pieces({start + "damage" + multiplex}), {PICTURES}, readHeader);
    EXPECT_THROW((void)Jobs::wrap({Jobs::analyzerOf(std::make_unique<YourPictures>(), pictures[0], 25)},
                     output_.c_str(), dictionary),
        std::runtime_error);
}

} // namespace
} // namespace Quorvel::Tests
