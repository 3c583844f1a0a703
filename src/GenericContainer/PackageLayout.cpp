/*
 * Walks through the elements of a content package in order and works out where each key lies, as a
 * slice number and a byte delta within that slice. next_ runs ahead of the walk and holds the
 * place of the coming key. A delta can be relied on while everything before it in the slice has a
 * fixed size, so a part of varying size makes the next key start a new slice.
 */
#include "PackageLayout.h"

#include <algorithm>
#include <utility>

namespace Quorvel::GenericContainer {

using enum MXFIO::IndexTableSegmentType;

namespace {

bool allHaveFixedSize(IndexSegmentInfo const& info)
{
    // A byte count of 0 marks an element whose size varies.
    return std::all_of(info.elements().begin(), info.elements().end(),
        [](auto const& element) { return element.elementByteCount != 0; });
}

} // namespace

MXFIO::IndexTableSegmentType resolvedType(MXFIO::IndexTableSegmentType type, IndexSegmentInfo const& info)
{
    if (type != SEGMENT_AUTOMATIC && type != SEGMENT_AUTOMATIC_EXTENDED)
        return type;
    bool const extended = type == SEGMENT_AUTOMATIC_EXTENDED;
    if (info.extendedTable() || !allHaveFixedSize(info))
        return extended ? SEGMENT_VBE_EXTENDED : SEGMENT_VBE;
    // One element of fixed size gets this type even if the extended form was asked for.
    if (info.indexEntryDataCount() == 1)
        return SEGMENT_CBE_SINGLE_ELEMENT;
    return extended ? SEGMENT_CBE_EXTENDED : SEGMENT_CBE;
}

PackageLayout::PackageLayout(IndexSegmentInfo const& info, MXFIO::IndexTableSegmentType type) : type_(type)
{
    for (ElementData const& data : info.elements())
        add(data, info.paddedSize());
    // Padding makes packages equal in size even when their elements vary. Without it, the sum
    // counts if no element varies, and otherwise the size stays 0.
    if (info.paddedSize() != 0)
        editUnitByteCount_ = info.paddedSize();
    else if (allHaveFixedSize(info))
        editUnitByteCount_ = packageSize_;
}

void PackageLayout::add(ElementData const& data, unsigned int paddedSize)
{
    if (data.itemOpening) {
        itemSize_ = 0;
        itemSizeIsFixed_ = true;
    }
    // The order matters, since both calls read and may move next_: the fill lies behind the key
    // that was just placed.
    Place const place = takePlace();
    std::optional<Place> const fill = placeFill(data);
    elements_.push_back({place, fill, takePosTableIndex(data)});

    // The extent of an element reaches to the next one. It must be the same in all packages for a delta to cross it.
    std::uint64_t extent = data.elementByteCount;
    bool extentIsFixed = data.elementByteCount != 0;
    if (data.itemClosing) {
        std::uint64_t const limit = data.itemLimit != 0 ? data.itemLimit : paddedSize;
        // The last element reaches to the end of its item. With a limit of 1000 and 300 bytes
        // before it, its extent is 700. If an earlier element of the item varies, so does this
        // remainder.
        extent = limit - std::min(limit, std::exchange(itemSize_, 0));
        extentIsFixed &= std::exchange(itemSizeIsFixed_, true);
    } else {
        itemSize_ += extent;
        itemSizeIsFixed_ &= extentIsFixed;
    }
    packageSize_ += extent;
    next_.delta += extent;
    // If the next key starts a slice, takePlace discards the delta that was just added up.
    next_.startsSlice = !extentIsFixed || (fill && fill->startsSlice) || (data.posTable && isVariableSize(type_));
}

int PackageLayout::takePosTableIndex(ElementData const& data)
{
    if (data.temporalDependencies)
        return -1;
    return data.posTable && isVariableSize(type_) ? static_cast<int>(++posTableCount_) : 0;
}

std::optional<PackageLayout::Place> PackageLayout::placeFill(ElementData const& data)
{
    if (!data.fill || (type_ != SEGMENT_CBE_EXTENDED && type_ != SEGMENT_VBE_EXTENDED))
        return std::nullopt;
    // An element with a PosTable has more edit units in some packages than in others, even if they are of one size.
    if (data.constantSize && data.elementByteCount != 0 && !data.posTable)
        return Place{next_.slice, next_.delta + data.klLength + data.boundedSize};
    // Without index entries there are no slice offsets, so a fill at a varying distance cannot be
    // given a place.
    if (!isVariableSize(type_))
        return std::nullopt;
    next_.startsSlice = true;
    return takePlace();
}

PackageLayout::Place PackageLayout::takePlace()
{
    bool const startsSlice = next_.startsSlice;
    // The new slice begins with delta 0 and a cleared flag, so slice 0 with delta 5000 is followed
    // by slice 1 with delta 0. The flag was saved above because the returned place still needs it.
    if (startsSlice)
        next_ = {.slice = next_.slice + 1};
    return {next_.slice, next_.delta, startsSlice};
}

} // namespace Quorvel::GenericContainer
