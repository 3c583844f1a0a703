/*
 * Lays out essence elements in a content package as key, length and value, and pads each with fill
 * items up to its place. write appends the element, asks fillSize how much must follow, and lets
 * createKLVFiller append that much. The offsets are taken from the size of the package, so the
 * elements of one item must be written in order into the same package. itemStart_ carries the
 * start of the item from its opening element to its closing one.
 */
#include "ElementWriter.h"

#include <Quorvel/DataIO/NewSlice.h>
#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/Utils/Dotted.h>
#include <Quorvel/Utils/Padding.h>

#include <algorithm>
#include <string>

namespace Quorvel::GenericContainer {

namespace {

constexpr std::uint64_t ZERO_BLOCK_SIZE = 64 * 1024;

/// Returns how much an element leaves free of the `byteCount` bytes that it has in every package.
std::uint64_t roomLeft(AnalyzerEntry const& entry, std::uint64_t elementSize, std::uint64_t byteCount)
{
    // The check must come before the subtraction, which is unsigned and would wrap to a huge fill
    // size.
    if (elementSize > byteCount) {
        QUORVEL_THROW(InvalidLength,
            L"One analyzer (CBE) has produced an edit unit larger than expected. Worker received " +
                std::to_wstring(elementSize) + L" bytes, which is larger than the configured value of " +
                std::to_wstring(byteCount) + L" bytes, on track with KLV::Key: " + Utils::dotted(entry.key) + L".");
    }
    return byteCount - elementSize;
}

} // namespace

ElementWriter::ElementWriter(unsigned int kagSize) : kagSize_(kagSize), zeros_(DataIO::newSlice(ZERO_BLOCK_SIZE))
{
    std::fill_n(zeros_->data(), zeros_->size(), 0);
}

ElementWriter::Sizes ElementWriter::write(
    AnalyzerEntry const& entry, DataIO::Chain& value, std::optional<std::uint64_t> fillDelta, DataIO::Chain& package)
{
    std::uint64_t const start = package.size();
    if (entry.opensItem)
        itemStart_ = start;
    // A value that is a whole KLV packet already brings its key and length. For others the length
    // is taken here, before the value is moved into the package.
    if (!entry.isWholeKLV)
        package.push_back(
            keyAndLength(entry.key, value.size(), berSizeFor(value.size(), entry.analyzer->desiredBERSize())));
    package.push_back(value);
    // If key, length and value take 120 bytes and the delta is 200, a fill item of 80 bytes
    // follows here, and the element counts as 200 bytes.
    if (fillDelta)
        createKLVFiller(roomLeft(entry, package.size() - start, *fillDelta), entry.entryKLLength, package);

    std::uint64_t const size = package.size() - start;
    std::uint64_t const fill = fillSize(entry, size, package.size() - itemStart_);
    createKLVFiller(fill, entry.entryKLLength, package);
    return {size, fill};
}

/// Returns the size of the fill item behind an element. `itemSize` is that of its item so far, with the element.
std::uint64_t ElementWriter::fillSize(
    AnalyzerEntry const& entry, std::uint64_t elementSize, std::uint64_t itemSize) const
{
    if (entry.closesItem) {
        if (itemSize >= entry.itemLimit)
            QUORVEL_THROW(
                InvalidLength, "Trying to store more data in the Generic Container then the edit unit can hold.");
        return entry.itemLimit - itemSize;
    }
    // An entry without a fixed byte count is padded to the KAG grid instead, with the size of a
    // fill item's key and length taken into account.
    if (entry.entryByteCount == 0)
        return Utils::alignBytes(kagSize_, elementSize, entry.entryKLLength);
    return roomLeft(entry, elementSize, entry.entryByteCount);
}

void ElementWriter::createKLVFiller(std::uint64_t size, unsigned int klLength, DataIO::Chain& out) const
{
    if (!KLV::canBeFilled(size, klLength))
        QUORVEL_THROW(InvalidLength, "Not enough size to create filler in essence.");
    // An empty fill must leave here, since the subtractions below would wrap.
    if (size == 0)
        return;
    unsigned char const berSize = berSizeFor(size - klLength, static_cast<unsigned char>(klLength - KEY_SIZE));
    // The value takes what the key and the length really use up, so the total stays `size` even if
    // the length needs more bytes than asked for.
    std::uint64_t remaining = size - KEY_SIZE - berSize;
    out.push_back(keyAndLength(KLV::fillItemKey(), remaining, berSize));
    // A value longer than the zero block is made of several views. For 150000 bytes these are
    // 65536, 65536 and 18928 bytes long.
    while (remaining > 0) {
        std::uint64_t const count = std::min(remaining, zeros_->size());
        out.push_back(std::make_unique<DataIO::Slice>(zeros_->block(), 0, count));
        remaining -= count;
    }
}

} // namespace Quorvel::GenericContainer
