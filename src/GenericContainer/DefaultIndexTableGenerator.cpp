/*
 * Gathers index entries into index table segments and writes the segments that are due in a body
 * or footer partition. The list is made on first use, which requires setupIndexSegments to have
 * been called if an index is wanted. With index entries, its last segment is the open one:
 * writeIndexEntry appends to it, and updateIndex closes it and starts the next at position_.
 * writeIndexSegments closes the open segment if it has entries, writes what dueSegments selects,
 * and records in serializedCount_ how many segments at the front of the list have been written.
 */
#include <Quorvel/GenericContainer/DefaultIndexTableGenerator.h>

#include "PackageLayout.h"

#include <Quorvel/GenericContainer/Packets.h>
#include <Quorvel/IndexTables/IndexTableSegment.h>
#include <Quorvel/Types/Factories/UID.h>
#include <Quorvel/Types/ValueOr.h>

#include <limits>

namespace Quorvel::GenericContainer {

using IndexTables::IndexTableSegment;
using enum MXFIO::IndexTableGeneration;

namespace {

/// A segment of this size takes one more entry at most, so that its IndexEntryArray stays below 65,535 bytes.
constexpr std::uint64_t FULL_SEGMENT_SIZE = 0xFC00;

// Appends at the current count. The casts rely on the limits that describeLayout checks before it
// calls this.
void addDeltaEntry(IndexTableSegment& segment, int posTableIndex, PackageLayout::Place const& place)
{
    segment.addDeltaEntry(segment.deltaEntryCount(),
        {static_cast<signed char>(posTableIndex), static_cast<std::uint8_t>(place.slice), byteCount32(place.delta)});
}

void describeLayout(IndexTableSegment& segment, PackageLayout const& layout)
{
    segment.editUnitByteCount(Types::UInt32(byteCount32(layout.editUnitByteCount())));
    // With a single element of constant size, the edit unit byte count is enough to find an edit
    // unit, so no delta entries are added.
    if (layout.type() == MXFIO::SEGMENT_CBE_SINGLE_ELEMENT)
        return;
    if (layout.sliceCount() > std::numeric_limits<std::uint8_t>::max())
        QUORVEL_THROW(InvalidValue, "An index table cannot have more than 255 slice offsets in an entry.");
    // A PosTableIndex is signed, and a negative one would mark its element as reordered.
    if (layout.posTableCount() > std::numeric_limits<signed char>::max())
        QUORVEL_THROW(InvalidValue, "An index table cannot have more than 127 PosTable values in an entry.");

    segment.sliceCount(Types::UInt8(static_cast<std::uint8_t>(layout.sliceCount())));
    // The property is left out if the count is zero, and posTableCount() reads a missing property
    // as zero.
    if (layout.posTableCount() != 0)
        segment.posTableCount(Types::UInt8(static_cast<std::uint8_t>(layout.posTableCount())));
    for (PackageLayout::Element const& element : layout.elements()) {
        // A segment without index entries has no slice offsets, so it cannot lead past an element of variable size.
        if (element.place.slice > layout.sliceCount())
            break;
        // A fill item gets its own delta entry right after its element, with PosTable index 0.
        addDeltaEntry(segment, element.posTableIndex, element.place);
        if (element.fill)
            addDeltaEntry(segment, 0, *element.fill);
    }
}

/// Makes a segment that was one of several in the body a new one, which says that the index table is in one place.
void moveToSingleLocation(IndexTableSegment& segment)
{
    // Leaves segments without the property alone, and also those already set to true, so that a
    // second call does not give a new UID again.
    if (!segment.singleIndexLocation() || segment.singleIndexLocation()->value())
        return;
    segment.instanceUID(Types::Factories::UID::generateUUID(Types::Factories::UID::TIME_SNAP_VERSION_1));
    segment.singleIndexLocation(Types::Boolean(true));
}

} // namespace

// Settings

void DefaultIndexTableGenerator::indexStrategies(
    MXFIO::IndexTableGeneration headerAndBody, MXFIO::IndexTableGeneration footer, MXFIO::IndexTableSegmentType type)
{
    bodyGeneration_ = headerAndBody;
    footerGeneration_ = footer;
    // Before setup the type is stored as requested, and setupIndexSegments resolves it later.
    // Segments that exist already keep their layout, so the strategies belong before the first
    // segment.
    type_ = info_ ? resolvedType(type, *info_) : type;
}

void DefaultIndexTableGenerator::setupIndexSegments(IndexSegmentInfo const& info)
{
    QUORVEL_ENFORCE(
        InvalidState, !info_, "indexSegmentInfo_.get () == 0", "DefaultIndexTableGenerator was already configured.");
    info_ = info;
    type_ = resolvedType(type_, info);
}

bool DefaultIndexTableGenerator::noIndex() const
{
    return bodyGeneration_ == INDEX_NONE && footerGeneration_ == INDEX_NONE;
}

bool DefaultIndexTableGenerator::hasIndexEntries() const { return !noIndex() && isVariableSize(type_); }

// Relies on the order of the enumerators: from INDEX_ALL_SEGMENTS_IF_VBE upwards the footer counts
// only if there are index entries, below that it counts unless it is INDEX_NONE.
bool DefaultIndexTableGenerator::indexesAfterEndOfEssence() const
{
    return footerGeneration_ >= INDEX_ALL_SEGMENTS_IF_VBE ? hasIndexEntries() : footerGeneration_ != INDEX_NONE;
}

unsigned char DefaultIndexTableGenerator::posTableCount() const
{
    // May create the first segment, and so throws InvalidState if entries are wanted but setup has
    // not been done.
    return hasIndexEntries() ? valueOr(segments().back()->posTableCount(), std::uint8_t{0}) : 0;
}

unsigned char DefaultIndexTableGenerator::sliceCount() const
{
    return hasIndexEntries() ? valueOr(segments().back()->sliceCount(), std::uint8_t{0}) : 0;
}

// Building the segments

/// Returns the segments, of which there is at least one if any partition is to get an index table.
DefaultIndexTableGenerator::SegmentList const& DefaultIndexTableGenerator::segments() const
{
    if (segments_.empty() && !noIndex())
        segments_.push_back(newSegment());
    return segments_;
}

DefaultIndexTableGenerator::SegmentList::value_type DefaultIndexTableGenerator::newSegment() const
{
    if (!info_)
        QUORVEL_THROW(InvalidState, "DefaultIndexTableGenerator must be configured with setupIndexSegments first.");
    // One segment describes one clip-wrapped element at most, so a second one is refused before
    // anything is built.
    if (info_->wrapKind() == IndexSegmentInfo::CLIP_WRAPPING && info_->indexEntryDataCount() > 1) {
        QUORVEL_THROW(NotImplemented, "Cannot generate IndexTables for more then one Clip wrapped element. Please use "
                                      "OP1b or higher or discard indexTables.");
    }
    SegmentList::value_type segment(new IndexTableSegment(SHORT_BER_SIZE));
    segment->bodySID(Types::UInt32(bodySID_));
    segment->indexSID(Types::UInt32(indexSID_));
    segment->indexEditRate(Types::Rational(info_->indexRate()));
    // The start is the position at the time of the call, so position_ must be up to date whenever
    // a segment is opened.
    segment->indexStartPosition(Types::Position(static_cast<long long>(position_)));
    describeLayout(*segment, PackageLayout(*info_, type_));
    return segment;
}

void DefaultIndexTableGenerator::currentContentInfo(unsigned long long position, unsigned long long)
{
    segments(); // The first segment starts at the position that is being left.
    position_ = position;
}

bool DefaultIndexTableGenerator::isCurrentFull() const
{
    // Tested before an entry is added, which is why the limit leaves room for one more.
    return !segments().empty() && segments_.back()->serializedSize() > FULL_SEGMENT_SIZE;
}

void DefaultIndexTableGenerator::writeIndexEntry(IndexTables::IndexEntry const& entry, unsigned long long vbeByteCount)
{
    if (!hasIndexEntries())
        return;
    // Closing a full segment here sets its duration from position_, so position_ must already be
    // that of the new entry, which then opens the next segment.
    if (isCurrentFull())
        updateIndex();
    IndexTableSegment& segment = *segments().back();
    segment.addIndexEntry(segment.indexEntryCount(), entry);
    if (!serializeVBEByteCount_)
        return;
    // The value belongs to the whole segment, so the last entry decides: a zero removes what an
    // earlier entry has set.
    if (vbeByteCount != 0)
        segment.vbeByteCount(Types::UInt64(vbeByteCount));
    else
        segment.clearVBEByteCount();
}

void DefaultIndexTableGenerator::updateIndex()
{
    if (segments().empty() || !hasIndexEntries())
        return;
    // Made before the list is touched, so that an exception from newSegment leaves the open
    // segment in place.
    auto next = newSegment();
    IndexTableSegment& current = *segments_.back();
    // An empty segment is replaced instead of closed. Otherwise the duration runs up to position_:
    // a start of 100 and a position of 250 give 150, and the next segment starts at 250.
    if (current.indexEntryCount() == 0)
        segments_.pop_back();
    else
        current.indexDuration(Types::Length(static_cast<long long>(position_) - current.indexStartPosition().value()));
    dropWrittenSegments();
    segments_.push_back(std::move(next));
}

/// Frees the segments before the one that was written last, if no partition is going to repeat them.
void DefaultIndexTableGenerator::dropWrittenSegments()
{
    // Generation modes above INDEX_NEW_SEGMENTS count as repeating old segments, so either
    // partition kind having one keeps the whole list.
    if (bodyGeneration_ > INDEX_NEW_SEGMENTS || footerGeneration_ > INDEX_NEW_SEGMENTS || serializedCount_ == 0)
        return;
    // With three written segments, two are erased and the count becomes 1, so that it still leads
    // to the first unwritten segment.
    segments_.erase(segments_.begin(), segments_.begin() + static_cast<std::ptrdiff_t>(serializedCount_ - 1));
    serializedCount_ = 1;
}

// Writing the segments

auto DefaultIndexTableGenerator::dueSegments(bool footer) const -> std::span<SegmentList::value_type const>
{
    MXFIO::IndexTableGeneration const generation = footer ? footerGeneration_ : bodyGeneration_;
    std::span<SegmentList::value_type const> due = segments();
    if (generation == INDEX_NONE)
        return {};
    // Without entries there is just one segment. It goes into the first body partition that asks
    // for it, and again into the footer if that has an index.
    if (!hasIndexEntries())
        return anySerialized_ && !footer ? due.first(0) : due;
    // The open segment is left out while it is empty, as it describes no edit units yet.
    if (due.back()->indexEntryCount() == 0)
        due = due.first(due.size() - 1);
    // For new segments only, the written ones at the front are skipped. If three of four are
    // written and the fourth has entries, the fourth alone is due.
    return generation == INDEX_NEW_SEGMENTS && anySerialized_ ? due.subspan(serializedCount_) : due;
}

// Selects through dueSegments, as writing does, and gives zero if nothing is due.
unsigned long long DefaultIndexTableGenerator::rawIndexByteCount(bool footer) const
{
    unsigned long long byteCount = 0;
    for (auto const& segment : dueSegments(footer))
        byteCount += segment->serializedSize();
    return byteCount;
}

void DefaultIndexTableGenerator::writeIndexSegments(bool footer, DataIO::DataSink& sink)
{
    if (dueSegments(footer).empty())
        return;
    // A segment that has been written must have its duration, and must get no more entries.
    if (segments_.back()->indexEntryCount() != 0)
        updateIndex();
    // Repeated segments stand together in the footer, so they are marked as being in one place.
    // New ones written there for the first time stay as they are.
    bool const repeatsBody = footer && hasIndexEntries() && footerGeneration_ != INDEX_NEW_SEGMENTS;
    // Asked for again, because updateIndex may have changed the list and made an earlier span
    // invalid.
    for (auto const& segment : dueSegments(footer)) {
        if (repeatsBody)
            moveToSingleLocation(*segment);
        writeIndexSegment(*segment, sink);
    }
    // The last segment is now open and empty, so it is not counted: three closed segments and the
    // open one give 3. Without entries the count stays 0, and anySerialized_ alone tells that the
    // segment was written.
    serializedCount_ = hasIndexEntries() ? segments_.size() - 1 : 0;
    setAnySerialized(true);
}

void DefaultIndexTableGenerator::writeIndexSegment(IndexTableSegment& segment, DataIO::DataSink& sink)
{
    segment.serialize(sink);
}

} // namespace Quorvel::GenericContainer
