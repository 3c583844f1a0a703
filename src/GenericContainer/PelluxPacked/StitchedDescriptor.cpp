#include <Quorvel/GenericContainer/PelluxPacked/StitchedDescriptor.h>

#include <Quorvel/GenericContainer/DescriptorValues.h>
#include <Quorvel/Metadata/Structural/CDCIEssenceDescriptor.h>
#include <Quorvel/Templates/Fractions.h>

#include <algorithm>

namespace Quorvel::GenericContainer::PelluxPacked::PelluxStitchedExtension {

namespace {

using CDCI = Metadata::Structural::CDCIEssenceDescriptor;

/// Collects the differences between two descriptors. A property that both lack is no difference.
class Comparison {
public:
    Comparison(CDCI const& one, CDCI const& other) : one_(one), other_(other) {}

    template <typename Value, typename Owner>
    void compare(wchar_t const* name, Value const* (Owner::*property)() const)
    {
        note(name, agree((one_.*property)(), (other_.*property)()));
    }

    /// Compares the lengths of an array, and then each entry that both descriptors have.
    template <typename Value, typename Owner>
    void compareArray(wchar_t const* countName, unsigned int (Owner::*count)() const, wchar_t const* entryName,
        Value const* (Owner::*entry)(unsigned int) const)
    {
        note(countName, (one_.*count)() == (other_.*count)());
        for (unsigned int i = 0; i < std::min((one_.*count)(), (other_.*count)()); ++i)
            note(entryName, agree((one_.*entry)(i), (other_.*entry)(i)));
    }

    std::wstring const& differences() const { return differences_; }

private:
    template <typename Value>
    static bool agree(Value const* one, Value const* other)
    {
        return one && other ? *one == *other : one == other;
    }

    void note(wchar_t const* name, bool agrees)
    {
        if (!agrees)
            differences_ += std::wstring(name) + L" differs between descriptors; ";
    }

    CDCI const& one_;
    CDCI const& other_;
    std::wstring differences_;
};

std::uint32_t times(unsigned int count, Types::UInt32 const& length)
{
    return Templates::safeCast<std::uint32_t, Exceptions::InvalidFormat>(std::uint64_t{count} * length.value());
}

PictureValues sizesOfGrid(CDCI const& tile, unsigned int columns, unsigned int rows)
{
    PictureValues sizes;
    sizes.storedWidth = times(columns, *tile.storedWidth());
    sizes.storedHeight = times(rows, *tile.storedHeight());
    if (tile.sampledWidth() && tile.sampledHeight()) {
        sizes.sampledWidth = times(columns, *tile.sampledWidth());
        sizes.sampledHeight = times(rows, *tile.sampledHeight());
    }
    if (tile.displayWidth() && tile.displayHeight()) {
        sizes.displayWidth = times(columns, *tile.displayWidth());
        sizes.displayHeight = times(rows, *tile.displayHeight());
    }
    Types::Rational const* const ratio = tile.aspectRatio();
    if (ratio && !ratio->isUndefined() && columns != rows) {
        Templates::Rational<long long> const shapeOfGrid(columns, rows);
        sizes.aspectRatio = narrowed<Exceptions::InvalidFormat>(widened(ratio->value()) * shapeOfGrid);
    }
    return sizes;
}

} // namespace

std::wstring comparePictureDescriptors(CDCI const& one, CDCI const& other)
{
    Comparison tiles(one, other);
    tiles.compare(L"signalStandard", &CDCI::signalStandard);
    tiles.compare(L"frameLayout", &CDCI::frameLayout);
    tiles.compare(L"storedWidth", &CDCI::storedWidth);
    tiles.compare(L"storedHeight", &CDCI::storedHeight);
    tiles.compare(L"storedF2Offset", &CDCI::storedF2Offset);
    tiles.compare(L"sampledWidth", &CDCI::sampledWidth);
    tiles.compare(L"sampledHeight", &CDCI::sampledHeight);
    tiles.compare(L"sampledXOffset", &CDCI::sampledXOffset);
    tiles.compare(L"sampledYOffset", &CDCI::sampledYOffset);
    tiles.compare(L"displayHeight", &CDCI::displayHeight);
    tiles.compare(L"displayWidth", &CDCI::displayWidth);
    tiles.compare(L"displayXOffset", &CDCI::displayXOffset);
    tiles.compare(L"displayYOffset", &CDCI::displayYOffset);
    tiles.compare(L"displayF2Offset", &CDCI::displayF2Offset);
    tiles.compare(L"activeHeight", &CDCI::activeHeight);
    tiles.compare(L"activeWidth", &CDCI::activeWidth);
    tiles.compare(L"activeXOffset", &CDCI::activeXOffset);
    tiles.compare(L"activeYOffset", &CDCI::activeYOffset);
    tiles.compare(L"aspectRatio", &CDCI::aspectRatio);
    tiles.compare(L"activeFormatDescriptor", &CDCI::activeFormatDescriptor);
    tiles.compareArray(L"alternativeCenterCutsCount", &CDCI::alternativeCenterCutsCount, L"alternativeCenterCut",
        &CDCI::alternativeCenterCut);
    tiles.compareArray(L"videoLineMapCount", &CDCI::videoLineMapCount, L"videoLineMap", &CDCI::videoLineMap);
    tiles.compare(L"alphaTransparency", &CDCI::alphaTransparency);
    tiles.compare(L"captureGamma", &CDCI::captureGamma);
    tiles.compare(L"imageAlignmentOffset", &CDCI::imageAlignmentOffset);
    tiles.compare(L"imageStartOffset", &CDCI::imageStartOffset);
    tiles.compare(L"imageEndOffset", &CDCI::imageEndOffset);
    tiles.compare(L"fieldDominance", &CDCI::fieldDominance);
    tiles.compare(L"pictureEssenceCoding", &CDCI::pictureEssenceCoding);
    tiles.compare(L"codingEquations", &CDCI::codingEquations);
    tiles.compare(L"colorPrimaries", &CDCI::colorPrimaries);
    tiles.compare(L"componentDepth", &CDCI::componentDepth);
    tiles.compare(L"horizontalSubsampling", &CDCI::horizontalSubsampling);
    tiles.compare(L"verticalSubsampling", &CDCI::verticalSubsampling);
    tiles.compare(L"colorSiting", &CDCI::colorSiting);
    tiles.compare(L"reversedByteOrder", &CDCI::reversedByteOrder);
    tiles.compare(L"paddingBits", &CDCI::paddingBits);
    tiles.compare(L"alphaSampleDepth", &CDCI::alphaSampleDepth);
    tiles.compare(L"blackRefLevel", &CDCI::blackRefLevel);
    tiles.compare(L"whiteRefLevel", &CDCI::whiteRefLevel);
    tiles.compare(L"colorRange", &CDCI::colorRange);
    return tiles.differences();
}

void describeGrid(CDCI& stitched, CDCI const& tile, unsigned int columns, unsigned int rows)
{
    stitched.frameLayout(tile.frameLayout());
    stitched.storedF2Offset(tile.storedF2Offset());
    stitched.sampledXOffset(tile.sampledXOffset());
    stitched.sampledYOffset(tile.sampledYOffset());
    stitched.displayXOffset(tile.displayXOffset());
    stitched.displayYOffset(tile.displayYOffset());
    stitched.displayF2Offset(tile.displayF2Offset());
    stitched.activeFormatDescriptor(tile.activeFormatDescriptor());
    stitched.alphaTransparency(tile.alphaTransparency());
    stitched.captureGamma(tile.captureGamma());
    stitched.imageAlignmentOffset(tile.imageAlignmentOffset());
    stitched.imageStartOffset(tile.imageStartOffset());
    stitched.imageEndOffset(tile.imageEndOffset());
    stitched.fieldDominance(tile.fieldDominance());
    stitched.codingEquations(tile.codingEquations());
    stitched.colorPrimaries(tile.colorPrimaries());
    stitched.componentDepth(tile.componentDepth());
    stitched.horizontalSubsampling(tile.horizontalSubsampling());
    stitched.verticalSubsampling(tile.verticalSubsampling());
    stitched.colorSiting(tile.colorSiting());
    stitched.reversedByteOrder(tile.reversedByteOrder());
    stitched.paddingBits(tile.paddingBits());
    stitched.alphaSampleDepth(tile.alphaSampleDepth());
    stitched.blackRefLevel(tile.blackRefLevel());
    stitched.whiteRefLevel(tile.whiteRefLevel());
    stitched.colorRange(tile.colorRange());
    for (unsigned int i = 0; i < tile.videoLineMapCount(); ++i)
        stitched.addVideoLineMap(i, *tile.videoLineMap(i));
    stitched.aspectRatio(tile.aspectRatio()); // A grid that is not square replaces this.
    describe(stitched, sizesOfGrid(tile, columns, rows));
}

} // namespace Quorvel::GenericContainer::PelluxPacked::PelluxStitchedExtension
