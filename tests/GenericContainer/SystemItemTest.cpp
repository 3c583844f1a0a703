/*
 * Checks the bytes and the timing of two system item generators, and the timecode words and
 * metadata pack on their own. Single items are compared with literal bytes after the generator got
 * its start timecode and its edit rate or frame count. The last tests put a generator into a mux,
 * where it has to follow the duration of the essence.
 */
#include "Written.h"

#include "Support/Slices.h"

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/GenericContainer/Multiplexer/SystemItemGenerator.h>
#include <Quorvel/GenericContainer/SystemScheme1/SystemScheme1Generator.h>

namespace Quorvel::GenericContainer {
namespace {

using Multiplexer::SystemItemGenerator;
using SystemScheme1::SystemScheme1Generator;
using Utils::TimeCode;
using Utils::TimeCodeExtended;
using namespace std::string_literals;

TimeCode const START(25, TEN_O_CLOCK, false);

std::string nextItem(EssenceAnalyzer& generator)
{
    EditUnit unit;
    EXPECT_TRUE(generator.nextEditUnit(unit));
    return Tests::bytesOf(unit.data);
}

// Pieces of five bytes make fields cross the borders of slices.
SystemMetadataPack packOf(std::string const& value)
{
    DataIO::SliceReader reader(Tests::inPieces(value, 5));
    return SystemMetadataPack(reader);
}

TEST(Timecode12M, HasTheBitsOfTheStandard)
{
    using Bytes = std::array<std::uint8_t, 8>;
    auto const coded = [](TimeCode const& timecode) {
        Timecode12M word;
        writeTimecode12M(word, timecode);
        return word.bytes;
    };
    // The bytes hold frames, seconds, minutes and hours as two decimal digits each. The last flag
    // sets the top bit of the hours at 50 frames a second, giving 0x81, but of the seconds at 60,
    // giving 0x83. Drop-frame adds 0x40 to the frames.
    std::pair<TimeCode, Bytes> const plain[] = {
        {TimeCode(25, 12, 34, 56, 24, false, false), {0x24, 0x56, 0x34, 0x12}},
        {TimeCode(50, 1, 2, 3, 4, false, true), {0x04, 0x03, 0x02, 0x81}},
        {TimeCode(60, 1, 2, 3, 4, true, true), {0x44, 0x83, 0x02, 0x01}},
    };
    for (auto const& [timecode, bytes] : plain) {
        EXPECT_EQ(coded(timecode), bytes);
        EXPECT_EQ(readTimecode12M({bytes}, timecode.frameRate()).toFrameCounter(), timecode.toFrameCounter());
    }

    // The first three values are flags, and the other eight are the digits of the last four bytes.
    // The flag that is set goes into the seconds at 25 frames a second and into the minutes at 30.
    TimeCodeExtended::BinaryGroups const groups{1, 0, 0, 1, 2, 3, 4, 5, 6, 7, 8};
    EXPECT_EQ(
        coded(TimeCodeExtended(25, 0, false, groups, true, false)), (Bytes{0x80, 0x80, 0, 0, 0x12, 0x34, 0x56, 0x78}));
    EXPECT_EQ(
        coded(TimeCodeExtended(30, 0, false, groups, false, false)), (Bytes{0, 0, 0x80, 0, 0x12, 0x34, 0x56, 0x78}));
    // The tens of frame 45 must not reach the drop-frame flag.
    EXPECT_EQ(coded(TimeCode(100, 45, false)), (Bytes{0x05}));
}

TEST(SystemMetadataPack, KeepsItsRateAndStamps)
{
    // Each row has a rate, its code byte and the rate read back. The rate 23 has no code, so it is
    // written and read as 0, and the timecode comes back undefined.
    std::tuple<Rational<int>, char, Rational<int>> const rates[] = {
        {25, 0x04, 25}, {{30000, 1001}, 0x07, {30000, 1001}}, {120, 0x18, 120}, {23, 0x00, 0}};
    for (auto const& [rate, code, decoded] : rates) {
        SystemMetadataPack pack(rate);
        pack.userTimecode(START);
        std::string const value = Tests::bytesOf(*pack.serialize()).substr(20);
        EXPECT_EQ(value.substr(0, 2), (std::string{0x10, code}));

        SystemMetadataPack const read = packOf(value);
        EXPECT_EQ(read.packageRate(), decoded);
        EXPECT_EQ(read.userTimecode(), decoded == 0 ? TimeCode() : START);
        EXPECT_FALSE(read.creationTimecode().isDefined());
    }
    // A whole pack has 57 bytes, so this one is a byte short.
    EXPECT_EQ(exceptionOf([] { packOf(std::string(56, '\0')); }), L"NotEnoughData");
}

TEST(SystemItemGenerator, CountsPackagesAndFrames)
{
    SystemItemGenerator generator(25, START, LABEL());
    // Repeated preloading must not use up an item. The first item is dropped below, so the one
    // compared has continuity count 1 and frame 1.
    generator.preload();
    generator.editRate(25);
    generator.preload();
    nextItem(generator);

    // The length 0x39 is 57: 7 bytes up to the continuity count, 16 for the label and 17 for each
    // stamp. An empty metadata set follows the pack.
    EXPECT_EQ(nextItem(generator),
        "\x06\x0E\x2B\x34\x02\x05\x01\x01\x0D\x01\x03\x01\x04\x01\x01\x00\x83\x00\x00\x39"s +
            "\x5C\x04\x00\x00\x00\x00\x01"s // bitmap, rate, type, channel handle, continuity count
            + "\x06\x0E\x2B\x34\x04\x01\x01\x03\x0D\x01\x03\x01\x02\x7F\x01\x00"s // label
            + std::string(17, '\0')                                               // creation stamp
            + "\x81\x01\x00\x00\x10"s + std::string(12, '\0')                     // user stamp 10:00:00:01
            + "\x06\x0E\x2B\x34\x02\x43\x01\x01\x0D\x01\x03\x01\x04\x01\x02\x00\x83\x00\x00\x00"s);
}

TEST(SystemItemGenerator, CarriesWhatTheHostProvides)
{
    struct Provider : PackageMetadataSetProvider {
        std::unique_ptr<DataIO::Slice> packageMetadataSet(unsigned char& lastKeyByte) override
        {
            lastKeyByte = 1;
            return Tests::makeSlice("abc");
        }
    };
    TimeCodeExtended const start(25, TEN_O_CLOCK, false, {0, 0, 0, 1, 2}, false, false);
    SystemItemGenerator generator(25, start, LABEL(), SharedPtr<PackageMetadataSetProvider>(new Provider));
    generator.editRate({30000, 1001});

    std::string const item = nextItem(generator);
    // The user stamp starts at 20 + 7 + 16 + 17 = 60, and the binary groups 1 and 2 follow its
    // timecode as 0x12. The metadata set starts at 77, and the last byte of its key is 15 bytes
    // further on.
    EXPECT_EQ(item.substr(60, 6), "\x81\x00\x00\x00\x10\x12"s);
    EXPECT_EQ(item.substr(77 + 15), "\x01\x83\x00\x00\x03"s + "abc");
    EXPECT_EQ(generator.currentTimeCode().frameRate(), 30);
}

struct FixedMetadata : SystemItemMetadataProvider {
    explicit FixedMetadata(std::string metadata) : bytes(std::move(metadata)) {}
    void systemItemMetadata(DataIO::Chain& chain) override { chain.push_back(Tests::makeSlice(bytes)); }
    std::string bytes;
};

SharedPtr<SystemItemMetadataProvider> metadata(std::string bytes)
{
    return SharedPtr<SystemItemMetadataProvider>(new FixedMetadata(std::move(bytes)));
}

TEST(SystemScheme1Generator, WritesTheQueuedTimecodesAndTheMetadata)
{
    // The first two metadata bytes are the item's tag. The rest gets a key and length of its own,
    // so xyz becomes 16 + 4 + 3 = 23 bytes, or 0x17.
    SystemScheme1Generator generator(START, metadata("\x01\x03xyz"));
    EXPECT_TRUE(generator.done());
    generator.frameCount(2);
    EXPECT_FALSE(generator.done());

    EXPECT_EQ(nextItem(generator),
        "\x06\x0E\x2B\x34\x02\x53\x01\x01\x0D\x01\x03\x01\x14\x02\x01\x00\x83\x00\x00\x3F"s +
            "\x01\x01\x00\x04\x00\x00\x00\x02"s                   // frame count
            + "\x01\x02\x00\x18\x00\x00\x00\x02\x00\x00\x00\x08"s // timecode array
            + "\x00\x00\x00\x10\x00\x00\x00\x00\x01\x00\x00\x10\x00\x00\x00\x00"s + "\x01\x03\x00\x17"s // metadata
            + "\x06\x0E\x2B\x34\x01\x01\x01\x01\x0F\x01\x00\x00\x00\x00\x00\x00\x83\x00\x00\x03xyz"s);
    EXPECT_EQ(generator.currentTimeCode(), START + 2);
}

TEST(SystemScheme1Generator, RefusesWhatDoesNotFit)
{
    auto const failureWith = [](unsigned int timecodes, std::size_t metadataSize) {
        SystemScheme1Generator generator(START, metadata(std::string(metadataSize, 'm')));
        return exceptionOf([&] { generator.frameCount(timecodes), nextItem(generator); });
    };
    // One byte is less than a tag. The item is limited to 9192 bytes: one timecode and 9102 bytes
    // of metadata need 9172, which leaves exactly the 20 bytes of the smallest fill. 1144
    // timecodes need 20 + 8 + 12 + 1144 * 8 = 9192 and no fill at all.
    EXPECT_EQ(failureWith(1, 1), L"InvalidValue");
    EXPECT_EQ(failureWith(1, 9102), L"");
    EXPECT_EQ(failureWith(1, 9103), L"InvalidValue");
    EXPECT_EQ(failureWith(1144, 0), L"");
    EXPECT_EQ(failureWith(1145, 0), L"InvalidValue");
}

TEST(SystemScheme1Generator, RunsAsLongAsTheEssenceWithTheHostsProvider)
{
    struct Jumping : TimeCodeProvider {
        TimeCode nextTimeCode() override
        {
            ++calls;
            // With one call for each package, the calls give START + 1 and START + 2, then START +
            // 103 to START + 105, hence two components.
            return START + calls + (calls > 2 ? 100 : 0);
        }
        void roundedFrameRate(unsigned char) override {}
        int calls = 0;
    };
    TestMux mux;
    mux.add({.unitCount = 5});
    SharedPtr<TimeCodeProvider> const provider(new Jumping);
    mux.addAnalyzer(SharedPtr<EssenceAnalyzer>(new SystemScheme1Generator(provider, nullptr)), false, 0, false);
    Written const written(mux.commit());

    EXPECT_EQ(written.bytes.size(), 5U * (9192 + 1020));
    EXPECT_EQ(written.timecodes(), "900001+2 900103+3");
    EXPECT_EQ(written.duration(TIMECODE_TRACK_ID), 5);
}

TEST(SystemScheme1Generator, IsInEveryPackageWithoutQueuedTimecodesAndInThePrecharge)
{
    TestMux mux;
    mux.addAnalyzer(scripted({.unitCount = 3}), false, {-1, 25}, true);
    mux.addAnalyzer(SharedPtr<EssenceAnalyzer>(new SystemScheme1Generator(START, nullptr)), false, 0, false);
    Written const written(mux.commit());

    // The 20 bytes are a frame count of 8 and the 12 bytes in front of an array that has no
    // timecodes.
    EXPECT_THAT(written.lengthsOf(0x14), ElementsAre(20, 20, 20));
    EXPECT_THAT(written.lengthsOf(0x15), ElementsAre(1000, 1000, 1000));
}

} // namespace
} // namespace Quorvel::GenericContainer
