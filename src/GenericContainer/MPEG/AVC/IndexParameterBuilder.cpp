/*
 * Turns a unit and its display order into the flags and offsets of an index entry. The key frame
 * offset depends on the units before, so every unit must pass through in stored order. Only a unit
 * that starts a frame moves that state on.
 */
#include "IndexParameterBuilder.h"

#include <Quorvel/GenericContainer/MPEG/Mapping.h>
#include <Quorvel/Templates/Enforcement.h>

#include <string>
#include <utility>

namespace Quorvel::GenericContainer::MPEG::AVC {

namespace {

/// The AVC mapping (SMPTE ST 381-3) sets this bit of the index flags for a picture that others refer to.
constexpr unsigned char REFERENCE_PICTURE = 0x04;

unsigned char pictureTypeFlags(AVCCodedUnitData const& unit)
{
    if (unit.codedUnitIsAnIntraUnit())
        return unit.codedUnitIsIDR() ? REFERENCE_PICTURE : 0;
    unsigned char const reference = unit.codedUnitIsReference() ? REFERENCE_PICTURE : 0;
    if (unit.codedUnitIsPUnit())
        return IndexFlags::FORWARD_PREDICTION | reference | P_PICTURE_FLAGS;
    if (unit.codedUnitIsBUnit())
        return IndexFlags::PREDICTION | reference | B_PICTURE_FLAGS;
    std::wstring const message = L"Unexpected value of '" + std::to_wstring(unit.nalUnitSliceHeader->slice_type) +
                                 L"' for the nal unit slice_type property.";
    QUORVEL_THROW(InvalidFormat, message.c_str());
}

} // namespace

IndexParameters IndexParameterBuilder::next(
    AVCCodedPictureData const& picture, TemporalOffsetInformation const& display)
{
    if (picture.startsFrame())
        keyFrameOffset_ = nextKeyFrameOffset(picture.firstUnitData);

    IndexParameters index;
    index.flags = pictureTypeFlags(picture.firstUnitData);
    if (picture.firstUnitData.codedUnitIsIDR())
        index.flags |= IndexFlags::RANDOM_ACCESS;
    // This marks the units with which an SPS was loaded, whatever their picture type.
    if (picture.spsLoadedThisFrame)
        index.flags |= IndexFlags::SEQUENCE_HEADER;
    // An offset that does not fit keeps its low 8 bits.
    if (!std::in_range<signed char>(keyFrameOffset_) || !std::in_range<signed char>(display.temporalOffset) ||
        !display.displayIndex)
        index.flags |= IndexFlags::OFFSETS_OUT_OF_RANGE;
    // An unknown display index is stored as 0, and the flag above tells it from a real 0.
    index.temporalReference = static_cast<signed char>(display.displayIndex.value_or(0));
    // The cast wraps, so an offset of 130 is stored as -126.
    index.temporalOffset = static_cast<signed char>(display.temporalOffset);
    index.keyFrameOffset = static_cast<signed char>(keyFrameOffset_);
    return index;
}

std::int64_t IndexParameterBuilder::nextKeyFrameOffset(AVCCodedUnitData const& frame)
{
    // The exchange keeps the length of the group that ends here and restarts the count for the new
    // one.
    if (frame.codedUnitIsAnIntraUnit()) {
        lastIntraDistance_ = std::exchange(framesSinceIntra_, 0);
        gopIsOpen_ = !frame.codedUnitIsIDR();
        return 0;
    }
    ++framesSinceIntra_;
    if (frame.codedUnitIsPUnit())
        gopIsOpen_ = false;
    return gopIsOpen_ ? -(framesSinceIntra_ + lastIntraDistance_ + 1) : -framesSinceIntra_;
}

} // namespace Quorvel::GenericContainer::MPEG::AVC
