/*
 * Writes whole files into memory and checks that the essence can be found in them again. Scripted
 * elements pass through the multiplexer and the file creator. A plain walk over the packets then
 * supplies the expected offsets, and the essence reader has to arrive at the same ones, from the
 * start and after a seek. A further test checks which picture a seek reaches when the pictures are
 * reordered.
 */
#include "Written.h"

#include "Support/MemoryFile.h"
#include "Support/Reading.h"
#include "Support/StandardDictionary.h"
#include "Support/Wrapping.h"

#include <Quorvel/DataIO/Memory/MemoryDataSource.h>
#include <Quorvel/KLV/Reader.h>
#include <Quorvel/MXFIO/Creator.h>
#include <Quorvel/MXFIO/EssenceReader.h>
#include <Quorvel/MXFIO/EssenceUtils.h>
#include <Quorvel/MXFIO/Reader2.h>
#include <Quorvel/Metadata/Structural/Preface.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Metadata/Structural/SourcePackage.h>
#include <Quorvel/OPBuilders/GenericOPBuilder.h>

#include <map>

namespace Quorvel::GenericContainer {
namespace {

using DataIO::Memory::MemoryDataSource;
using enum MXFIO::IndexTableSegmentType;

constexpr int PACKAGE_COUNT = 6;
constexpr std::uint32_t PICTURE_ITEM = 0x15; // The sound and data items follow it.
constexpr OPBuilders::WrappingContext FORMAT_VERSION(1, 3);

/// The key is a track number, and the value has the file offsets of that track's packets.
using Offsets = std::map<std::uint32_t, std::vector<std::uint64_t>>;

Offsets elementsIn(MemoryDataSource source)
{
    Offsets offsets;
    KLV::Reader reader(source);
    for (std::uint64_t skipped = 0; !source.endOfStream();) {
        auto const packet = reader.nextKLV(skipped, 0);
        std::uint32_t const trackNumber = MXFIO::key2TrackNumber(packet->key());
        // A track number can be taken from other keys too. Turning it back into a key and
        // comparing the two rejects packets that are not essence, and the lower limit leaves out
        // the system item.
        if (trackNumber >> 24 >= PICTURE_ITEM && packet->key() == MXFIO::trackNumber2Key(Types::UInt32(trackNumber)))
            offsets[trackNumber].push_back(packet->keyAbsoluteOffset());
    }
    return offsets;
}

/// Reads on to the end. Only the sound of 1152 samples a unit may start before its content packages.
Offsets restOf(MXFIO::EssenceReader& essence, std::uint32_t trackWithPosTable, long long package)
{
    // The package at 40 ms begins with the sound unit from 24 ms, which is 16 ms or 2/125 s early.
    // The package at 80 ms begins with the unit from 72 ms, 8 ms early. At 120 ms both start
    // together, so the pattern repeats after three packages.
    Rational<long long> const soundStarts[] = {0, {-2, 125}, {-1, 125}};
    Offsets offsets;
    MXFIO::EssenceReader::ElementEditUnit unit;
    for (essence.nextElementEditUnit(0, unit); unit.editUnit.packet; essence.nextElementEditUnit(0, unit)) {
        auto& track = offsets[MXFIO::key2TrackNumber(unit.editUnit.packet->key())];
        // The packets seen so far, added to the number of the first package, give the place in the
        // pattern. The check must therefore come before the packet is added to the track.
        EXPECT_EQ(unit.editUnit.posTableOffset,
            unit.trackID == trackWithPosTable ? soundStarts[(package + std::ssize(track)) % 3] : 0)
            << "track " << unit.trackID;
        track.push_back(unit.editUnit.packet->keyAbsoluteOffset());
    }
    return offsets;
}

/// Writes the container into a file of several partitions. Then it must read back whole, and from the start of a GOP.
void expectReadable(
    std::function<void(TestMux&)> const& setup, MXFIO::IndexTableSegmentType type, std::uint32_t trackWithPosTable)
{
    OPBuilders::GenericOPBuilder builder(Tests::standardDictionary(), L"", L"", L"",
        Types::UUID(KLV::Bytes<16>().values), nullptr, nullptr, false, false, FORMAT_VERSION);
    TestMux mux(25, builder.metadata());
    setup(mux);
    auto container = mux.commit();
    // Bound before the container is moved into the creator, because the pointer is empty after
    // that and the essence reader still needs the package.
    auto const& package = *container->sourcePackage();

    Tests::MemoryFile file;
    MXFIO::Creator creator(builder.metadata(), file, 0, 0, FORMAT_VERSION);
    // With two edit units for each partition, the six packages spread over several partitions.
    creator.masterSecondsPerPartition({2, 25});
    creator.addEssenceContainer(
        std::move(container), MXFIO::INDEX_NEW_SEGMENTS, MXFIO::INDEX_NEW_SEGMENTS, false, type);
    while (creator.status() != MXFIO::Creator::BEFORE_FOOTER)
        creator.writeUnit(false);
    creator.writeUnit(true);

    // Taken after the last write, since the bytes could move while the file grows.
    auto const* const bytes = reinterpret_cast<std::uint8_t const*>(file.bytes.data());
    Offsets expected = elementsIn({bytes, file.bytes.size()});
    MemoryDataSource source(bytes, file.bytes.size());
    MXFIO::Reader2 reader(source, Tests::standardDictionary(), 0, MXFIO::Partition::DEFAULT_FLAGS);
    MXFIO::EssenceReader essence(
        reader, *Metadata::Structural::findPreface(*builder.metadata()), package, false, false, nullptr);
    EXPECT_EQ(restOf(essence, trackWithPosTable, 0), expected);

    constexpr int SECOND_GOP = 3;
    ASSERT_TRUE(essence.seek({SECOND_GOP, 25}));
    // After the seek each track goes on with its fourth packet. Three packages are a whole GOP and
    // also a whole cycle of the sound pattern, so both begin afresh there.
    for (auto& [trackNumber, offsets] : expected)
        offsets.erase(offsets.begin(), offsets.begin() + SECOND_GOP);
    EXPECT_EQ(restOf(essence, trackWithPosTable, SECOND_GOP), expected);
}

TEST(ReadBack, FindsEveryElementWithEveryPaddingAndIndexForm)
{
    struct Element {
        char const* name;
        Script script;
        bool pad;
    };
    // With 20 bytes of key and length, a picture of 492 bytes ends exactly on the 512-byte grid
    // and needs no fill, unlike those of 900 and 300 bytes.
    Element const pictures[] = {
        {"constant", {.unitCount = PACKAGE_COUNT, .sizes = {700}, .constant = true}, false},
        {"variable", {.unitCount = PACKAGE_COUNT, .sizes = {492, 900, 300}}, true},
        {"padded long-GOP", {.unitCount = PACKAGE_COUNT, .sizes = {600, 90}, .bound = 600, .pictures = "IPB"}, true},
    };
    Element const sounds[] = {
        {"constant", {.kind = Kind::Sound, .unitCount = PACKAGE_COUNT, .sizes = {300}, .constant = true}, false},
        {"PosTable", {.kind = Kind::Sound, .unitCount = 10, .sizes = {384}, .constant = true, .rate = {125, 3}}, false},
    };
    std::pair<char const*, void (*)(TestMux&)> const paddings[] = {
        {"to elements", [](TestMux& mux) { mux.kagSize(512); }},
        {"to elements, with a system item", [](TestMux& mux) { mux.addSystemItem(), mux.kagSize(512); }},
        {"to items", [](TestMux& mux) { mux.addSystemItem(), mux.paddToItem(200, 0, 3000, 2000, 1000); }},
        {"to edit units", [](TestMux& mux) { mux.paddToEditUnit(6000); }},
    };
    for (Element const& picture : pictures)
        for (Element const& sound : sounds)
            for (auto const& padding : paddings)
                for (auto const type : {SEGMENT_AUTOMATIC, SEGMENT_AUTOMATIC_EXTENDED, SEGMENT_VBE_EXTENDED}) {
                    SCOPED_TRACE(testing::Message() << picture.name << " pictures, " << sound.name << " sound, padded "
                                                    << padding.first << ", type " << type);
                    auto const setup = [&](TestMux& mux) {
                        mux.add(picture.script, picture.pad);
                        mux.add(sound.script, sound.pad);
                        mux.add({.kind = Kind::Data, .unitCount = PACKAGE_COUNT, .sizes = {40}, .constant = true});
                        padding.second(mux);
                    };
                    // The picture is added first and gets ID 2. A padding that adds a system item
                    // runs after the elements, so it does not shift their IDs.
                    constexpr std::uint32_t SOUND_TRACK_ID = 3;
                    // Of the sounds, just the one with 24 ms units sets a rate, and 0 matches no
                    // track. An empty text means that nothing was thrown.
                    EXPECT_EQ(Tests::failureOf(
                                  [&] { expectReadable(setup, type, sound.script.rate != 0 ? SOUND_TRACK_ID : 0); }),
                        L"");
                }
}

TEST(ReadBack, SeeksToTheKeyFrameOfTheReorderedPictures)
{
    // The stored order I P B B i B B is shown as I B B P B B i, so position 4 is the first B
    // stored after the second key frame. It also refers to the P before that key frame. The sizes
    // all differ, so 10 bytes identify the very first picture.
    Script const pictures{.unitCount = 7, .sizes = {10, 11, 12, 13, 14, 15, 16}, .pictures = "IPBBiBB"};
    std::string const file =
        Tests::wrapIntoMemory({scripted({.unitCount = 7, .sequenceHeaders = true}), scripted(pictures)});
    Tests::OpenFile const opened(std::vector<std::uint8_t>(file.begin(), file.end()));
    auto const essence = opened.essence();
    // This is a B picture of the open GOP, which needs the key frame of the GOP before it.
    ASSERT_TRUE(essence->seek({4, 25}));
    EXPECT_EQ(Tests::readAll(*essence, 2).at(1).length, pictures.sizes[0]);
}

} // namespace
} // namespace Quorvel::GenericContainer
