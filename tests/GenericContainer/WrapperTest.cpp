/*
 * Checks the clip wrapper, which puts all units of an element into one packet. The clipOf helper
 * makes a source from scripts, and Written reads it and offers the bytes, packets and index
 * entries. The tests cover the index, several clips in a container and lengths that the host
 * states beforehand. In the last ones the bytes arrive through a shared buffer, while the analyzer
 * merely supplies the units.
 */
#include "Written.h"

#include "Support/Slices.h"

#include <Quorvel/GenericContainer/ClipWrapper/Wrapper.h>
#include <Quorvel/MXFIO/EssenceUtils.h>

namespace Quorvel::GenericContainer {
namespace {

using ClipWrapper::Wrapper;
using IndexTables::IndexEntry;
using namespace std::string_literals;

constexpr unsigned int FIRST_TRACK_ID = 256;
Script const ELEVEN_HUNDRED_BYTES{.unitCount = 3, .sizes = {500, 100, 500}, .pictures = "IPB"};

std::unique_ptr<Source> clipOf(std::vector<Script> const& scripts, unsigned long long knownLength = 0)
{
    Wrapper wrapper(Tests::newHeaderMetadata(), LABEL(), 25, nullptr, knownLength);
    wrapper.kagSize(512);
    for (Script const& script : scripts)
        wrapper.addAnalyzer(scripted(script), 0, false);
    return wrapper.commit();
}

TEST(Wrapper, PatchesTheLengthAndAlignsTheClip)
{
    Written const written(clipOf({ELEVEN_HUNDRED_BYTES}));

    EXPECT_THAT(written.boundaries, ElementsAre(0, 1536));
    // These are the last four bytes of the key, the 8-byte length with 1100 = 0x044C, and the
    // first byte of essence. The clip ends at 24 + 1100 = 1124 and is filled up to 1536.
    EXPECT_EQ(written.bytes.substr(12, 13), "\x15\x01\x05\x00\x87\0\0\0\0\0\x04\x4C"s + "e");
    EXPECT_TRUE(KLV::isFillItem(written.packets.at(1).key));
    EXPECT_THAT(written.entries(&IndexEntry::streamOffset), ElementsAre(0, 500, 600));
    // The P is stored second but shown third, so position 1 finds its picture one entry on, and
    // position 2 one entry back.
    EXPECT_THAT(written.entries(&IndexEntry::temporalOffset), ElementsAre(0, 1, -1));
    EXPECT_EQ(written.duration(FIRST_TRACK_ID), 3);
}

TEST(Wrapper, CountsUnitsThatLastSeveralEditUnits)
{
    Written const constant(
        clipOf({{.kind = Kind::Sound, .sizes = {2000}, .constant = true, .bound = 1000, .durations = {{2, 25}}}}));
    EXPECT_EQ(constant.duration(FIRST_TRACK_ID), 6);
    EXPECT_EQ(constant.segments.at(0)->editUnitByteCount()->value(), 1000U);

    Written const variable(clipOf({{.kind = Kind::Sound, .unitCount = 2, .durations = {{2, 25}}}}));
    EXPECT_EQ(variable.segments.at(0)->indexDuration().value(), 4);
    // All bytes of a unit belong to its first edit unit. The second edit unit is empty and starts
    // where the unit ends, which is also where the next unit begins.
    EXPECT_THAT(variable.entries(&IndexEntry::streamOffset), ElementsAre(0, 1000, 1000, 2000));

    Written const predicted(clipOf({{.unitCount = 2, .durations = {{2, 25}}, .pictures = "IP"}}));
    EXPECT_THAT(predicted.entries(&IndexEntry::keyFrameOffset), ElementsAre(0, -1, -2, -3));
}

TEST(Wrapper, IndexesConstantUnitsThatAreNotItsEditUnits)
{
    struct Case {
        char const* what;
        Rational<int> rate;
        Rational<long long> offset;
        std::vector<int> streamOffsets;
    };
    // An index without entries needs the same number of bytes in each edit unit, and not just
    // units of constant size. At twice the rate, the fifth unit leaves the last edit unit half
    // full. The 24 ms units fall one, two and two into the edit units, and the late start leaves
    // the first edit unit empty.
    Case const cases[] = {
        {"twice the rate", 50, 0, {0, 2000, 4000}},
        {"1152 samples at 48 kHz", {125, 3}, 0, {0, 1000, 3000}},
        {"a start one edit unit late", 25, {1, 25}, {0, 0, 1000, 2000, 3000, 4000}},
    };
    for (Case const& c : cases) {
        SCOPED_TRACE(c.what);
        Wrapper wrapper(Tests::newHeaderMetadata(), LABEL(), 25, nullptr, 0);
        wrapper.addAnalyzer(scripted({.unitCount = 5, .constant = true, .rate = c.rate}), c.offset, false);
        Written const written(wrapper.commit());
        EXPECT_EQ(written.segments.at(0)->editUnitByteCount()->value(), 0U);
        EXPECT_EQ(written.entries(&IndexEntry::streamOffset), c.streamOffsets);
    }
}

TEST(Wrapper, RefusesSizesThatBelieAConstantSizeIndex)
{
    auto const failureWith = [](std::vector<unsigned int> const& sizes, MXFIO::IndexTableGeneration generation) {
        return exceptionOf(
            [&] { Written(clipOf({{.sizes = sizes, .constant = true}}), MXFIO::SEGMENT_AUTOMATIC, generation); });
    };
    // A last unit may be shorter, because no later position is computed from its size. An earlier
    // short unit or a longer last one contradicts the index, and without an index the sizes are
    // free.
    EXPECT_EQ(failureWith({100, 100, 90}, MXFIO::INDEX_ALL_SEGMENTS), L"");
    EXPECT_EQ(failureWith({100, 90, 90}, MXFIO::INDEX_ALL_SEGMENTS), L"InvalidLength");
    EXPECT_EQ(failureWith({100, 100, 110}, MXFIO::INDEX_ALL_SEGMENTS), L"InvalidLength");
    EXPECT_EQ(failureWith({100, 90, 110}, MXFIO::INDEX_NONE), L"");
}

TEST(Wrapper, WritesOneClipAfterTheOther)
{
    std::vector<Script> const scripts{
        {.kind = Kind::Sound, .unitCount = 1}, ELEVEN_HUNDRED_BYTES, {.kind = Kind::Data, .unitCount = 0}};
    Written const written(clipOf(scripts), MXFIO::SEGMENT_AUTOMATIC, MXFIO::INDEX_NONE);

    // The picture comes first although it was added second, and is filled up to 1536. The sound
    // takes 24 + 1000 = 1024 bytes and needs no fill, and the empty data clip still takes a packet
    // and 512 bytes. Track IDs follow the order of addition, so the sound is 256 and the picture
    // 512.
    EXPECT_THAT(written.boundaries, ElementsAre(0, 1536, 2560, 3072));
    EXPECT_THAT(written.lengthsOf(0x15), ElementsAre(1100));
    EXPECT_THAT(written.lengthsOf(0x16), ElementsAre(1000));
    EXPECT_THAT(written.lengthsOf(0x17), ElementsAre(0));
    EXPECT_EQ(written.containerDuration(FIRST_TRACK_ID), 1);
    EXPECT_EQ(written.containerDuration(2 * FIRST_TRACK_ID), 3);
    EXPECT_EQ(exceptionOf([&] { Written(clipOf(scripts)); }), L"NotImplemented");
}

TEST(Wrapper, TellsItsElementsApartUnlessTheyShareABuffer)
{
    auto const commitWith = [](std::vector<unsigned char> const& numbers, auto const& buffer) {
        Wrapper wrapper(Tests::newHeaderMetadata(), LABEL(), 25, buffer, 0);
        for (unsigned char const number : numbers)
            wrapper.addAnalyzer(scripted({.kind = Kind::Sound}), number, 0, false);
        return wrapper.commit();
    };
    constexpr unsigned char AUTOMATIC = 128;
    Written const written(commitWith({1, AUTOMATIC}, nullptr), MXFIO::SEGMENT_AUTOMATIC, MXFIO::INDEX_NONE);
    EXPECT_EQ(MXFIO::key2TrackNumber(written.packets.at(1).key), 0x16020502U);
    EXPECT_EQ(exceptionOf([&] { commitWith({1, 1}, nullptr); }), L"AlreadySet");
    // With a shared buffer equal numbers do not clash. The call passes if it throws nothing.
    commitWith({1, 1}, SharedPtr<DataIO::BufferSliceSource>(new DataIO::BufferSliceSource));
}

TEST(Wrapper, HoldsTheHostToAKnownLength)
{
    // At a known length no fill follows: 24 + 1100 = 1124. The length has to match to the byte,
    // and two clips are refused even though 6000 is the sum of both.
    EXPECT_EQ(Written(clipOf({ELEVEN_HUNDRED_BYTES}, 1100)).bytes.size(), 1124U);
    EXPECT_EQ(exceptionOf([] { Written(clipOf({ELEVEN_HUNDRED_BYTES}, 1099)); }), L"InvalidLength");
    EXPECT_EQ(exceptionOf([] { Written(clipOf({ELEVEN_HUNDRED_BYTES}, 1101)); }), L"InvalidLength");
    EXPECT_EQ(exceptionOf([] { clipOf({{}, {}}, 6000); }), L"InvalidLength");
}

TEST(Wrapper, ClosesAClipThatIsCutShort)
{
    auto const source = clipOf({ELEVEN_HUNDRED_BYTES});
    DataIO::Chain bytes;
    bool boundary = true;
    SharedPtr<MXFIO::FutureUpdater> updater;
    Rational<long long> duration;
    ASSERT_TRUE(source->next(bytes, boundary, updater, duration));
    EXPECT_FALSE(boundary || updater->ready());

    // One unit of 500 bytes has been read so far. This call makes that the final length, so the
    // patch must end in 0x01F4.
    source->finalize();
    unsigned long long position = 0;
    DataIO::Chain patch;
    updater->update(0, position, patch);
    EXPECT_THAT(Tests::bytesOf(patch), testing::EndsWith("\x01\xF4"));
}

/// Stands for a demultiplexer whose input also flows into the buffer, even when it is only asked about its end.
class Input : public Tests::PieceSource {
public:
    explicit Input(SharedPtr<DataIO::BufferSliceSource> buffer) : PieceSource({"1", "2", "3"}), buffer_(buffer) {}

    std::unique_ptr<DataIO::Slice> read(std::uint64_t size) override
    {
        buffer_->write(PieceSource::read(size));
        return nullptr;
    }
    bool endOfStream() const override
    {
        // The base class is asked first, so the exchange takes place at its end and the dot is
        // written once, however often the wrapper asks.
        if (PieceSource::endOfStream() && !std::exchange(ended_, true))
            buffer_->write(Tests::makeSlice("."));
        return ended_;
    }

private:
    SharedPtr<DataIO::BufferSliceSource> buffer_;
    mutable bool ended_ = false;
};

TEST(Wrapper, WritesAllThatArrivesInTheBuffer)
{
    SharedPtr<DataIO::BufferSliceSource> const buffer(new DataIO::BufferSliceSource);
    buffer->write(Tests::makeSlice("start"));
    Wrapper wrapper(Tests::newHeaderMetadata(), LABEL(), 25, buffer, 0);
    wrapper.addAnalyzer(scripted({.unitCount = 2}), 0, false);
    // The two units of the analyzer give the duration and the index entries. The bytes are what
    // was in the buffer before, the three pieces and the dot from the check for the end. The
    // packet gets a data key, although the analyzer describes a picture.
    wrapper.demultiplexerSource(SharedPtr<DataIO::SliceSource>(new Input(buffer)), 1);
    Written const written(wrapper.commit());

    ASSERT_EQ(written.packets.size(), 1U);
    EXPECT_EQ(MXFIO::key2TrackNumber(written.packets[0].key), 0x17010500U);
    EXPECT_EQ(written.bytes.substr(24), "start123.");
    EXPECT_EQ(written.duration(FIRST_TRACK_ID), 2);
    EXPECT_EQ(written.segments.at(0)->indexEntryCount(), 2U);
}

TEST(Wrapper, WritesABufferInWhichNoUnitIsFound)
{
    SharedPtr<DataIO::BufferSliceSource> const buffer(new DataIO::BufferSliceSource);
    buffer->write(Tests::makeSlice("damaged"));
    Wrapper wrapper(Tests::newHeaderMetadata(), LABEL(), 25, buffer, 0);
    wrapper.addAnalyzer(scripted({.unitCount = 0}), 0, false);
    EXPECT_EQ(Written(wrapper.commit()).bytes.substr(24), "damaged");
}

} // namespace
} // namespace Quorvel::GenericContainer
