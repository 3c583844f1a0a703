/*
 * Drives an essence source to its end as a file writer would, and keeps what it gives for tests to
 * examine. The constructor joins the units into one byte string, applies the postponed patches
 * once the source is finalized, and only then parses the packets and lets the index generator
 * write its segments. The other methods read the parsed packets or the metadata of the source,
 * which the object owns.
 */
#include "Written.h"

#include "Support/Slices.h"

#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/DataIO/Memory/MemoryDataSource.h>
#include <Quorvel/GenericContainer/Multiplexer/SystemItemGenerator.h>
#include <Quorvel/KLV/Reader.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/Sequence.h>
#include <Quorvel/Metadata/Structural/TimecodeComponent.h>
#include <Quorvel/Metadata/Structural/TimelineTrack.h>

namespace Quorvel::GenericContainer {

using namespace Metadata::Structural;

namespace {

// Parses the bytes packet by packet and hands each packet to the action. The loop keeps no packet,
// so an action has to copy what it needs later.
template <typename Action>
void forEachPacket(void const* bytes, std::uint64_t size, Action action)
{
    DataIO::Memory::MemoryDataSource source(static_cast<std::uint8_t const*>(bytes), size);
    KLV::Reader reader(source);
    for (std::uint64_t skipped = 0; !source.endOfStream();)
        action(*reader.nextKLV(skipped, 0));
}

} // namespace

void TestMux::addSystemItem()
{
    // At 25 frames a second, ten hours are 10 * 3600 * 25 = 900,000 frames.
    Utils::TimeCode const start(25, TEN_O_CLOCK, false);
    addAnalyzer(SharedPtr<EssenceAnalyzer>(new Multiplexer::SystemItemGenerator(25, start, LABEL())), false, 0, false);
}

Segments writtenSegments(MXFIO::IndexTableGenerator& generator, bool footer)
{
    generator.updateIndex();
    // Asked before the write, so that the comparison below holds a forecast against the bytes that
    // really come.
    auto const announced = generator.rawIndexByteCount(footer);
    DataIO::Memory::MemoryDataSink sink;
    generator.writeIndexSegments(footer, sink);
    EXPECT_EQ(sink.serializedSize(), announced);
    Segments segments;
    forEachPacket(sink.rawBuffer(), sink.serializedSize(), [&](KLV::Packet& packet) {
        segments.push_back(std::make_unique<IndexTables::IndexTableSegment>(packet, nullptr));
    });
    return segments;
}

Written::Written(
    std::unique_ptr<Source> committed, MXFIO::IndexTableSegmentType type, MXFIO::IndexTableGeneration generation)
    : source(std::move(committed))
{
    source->indexTableGenerator()->indexStrategies(MXFIO::INDEX_NONE, generation, type);
    std::vector<std::pair<std::uint64_t, SharedPtr<MXFIO::FutureUpdater>>> patches;
    for (bool more = true; more;) {
        DataIO::Chain unit;
        bool boundary = false;
        SharedPtr<MXFIO::FutureUpdater> updater;
        Rational<long long> duration;
        more = source->next(unit, boundary, updater, duration);
        if (updater)
            patches.emplace_back(bytes.size(), updater);
        // The updater is stored before this line, so its position is the start of its unit. The
        // last unit, which comes with a false `more`, is appended as well.
        bytes += Tests::bytesOf(unit);
        if (boundary)
            boundaries.push_back(bytes.size());
    }
    EXPECT_TRUE(source->done());
    source->finalize();

    for (auto const& [position, updater] : patches) {
        EXPECT_TRUE(updater->ready());
        unsigned long long target = 0;
        DataIO::Chain patch;
        updater->update(position, target, patch);
        // The patch overwrites as many bytes as it has, so the offsets in `boundaries` stay right.
        bytes.replace(target, patch.size(), Tests::bytesOf(patch));
    }
    forEachPacket(bytes.data(), bytes.size(), [&](KLV::Packet& packet) {
        packets.push_back({packet.keyAbsoluteOffset(), packet.key(), packet.length()});
    });
    segments = writtenSegments(*source->indexTableGenerator(), true);
}

std::vector<std::uint64_t> Written::lengthsOf(std::uint8_t itemType) const
{
    std::vector<std::uint64_t> lengths;
    for (Packet const& packet : packets) {
        if (packet.key[12] == itemType)
            lengths.push_back(packet.length);
    }
    return lengths;
}

TimelineTrack& Written::track(unsigned int trackID) const
{
    // A track of another kind makes the cast to a reference throw std::bad_cast.
    return dynamic_cast<TimelineTrack&>(*source->sourcePackage()->track(Types::UInt32(trackID)));
}

long long Written::duration(unsigned int trackID) const { return track(trackID).sequence()->duration()->value(); }

long long Written::containerDuration(unsigned int trackID) const
{
    return fileDescriptorForTrack(*source->sourcePackage(), trackID)->containerDuration()->value();
}

std::string Written::timecodes() const
{
    TimelineTrack const* const timecodeTrack = getTimecodeTrack(*source->sourcePackage());
    std::string text;
    for (unsigned int index = 0; timecodeTrack && index < timecodeTrack->sequence()->structuralComponentsCount();
         ++index) {
        auto const& component =
            dynamic_cast<TimecodeComponent&>(*timecodeTrack->sequence()->structuralComponent(index));
        // A start of 900000 for 50 frames and then a drop-frame start of 0 for 25 give "900000+50
        // 0 drop+25". Without a timecode track the text stays empty.
        text += (index == 0 ? "" : " ") + std::to_string(component.startTimecode()->value()) +
                (component.dropFrame()->value() ? " drop+" : "+") + std::to_string(component.duration()->value());
    }
    return text;
}

} // namespace Quorvel::GenericContainer
