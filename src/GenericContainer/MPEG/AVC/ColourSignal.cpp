/*
 * Gathers the range and the colour codes that the SPSs of a stream signal, and writes them to a
 * picture descriptor. Each of the four values is unknown, steady or CHANGED. `receive` merges an
 * SPS into them and tells whether that altered any; `describe` leaves the property of an unknown
 * value alone, writes a steady one and passes null for one that has changed.
 */
#include "ColourSignal.h"

#include <Quorvel/Metadata/Structural/CDCIEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/CodingEquationsULs.h>
#include <Quorvel/Metadata/Structural/ColorPrimariesULs.h>
#include <Quorvel/Metadata/Structural/RGBAEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/TransferCharacteristicsULs.h>

#include <span>

namespace Quorvel::GenericContainer::MPEG::AVC {

using namespace Metadata::Structural;

namespace {

constexpr int CHANGED = -1;

// CHANGED is final, because no signalled value is negative and so none can equal it: the values 1,
// 1, 9, 1 lead to 1, 1, -1, -1.
void follow(std::optional<int>& known, int value) { known = !known || known == value ? value : CHANGED; }

struct CodeLabel {
    int code;
    Types::UniversalLabel const& label;
};

// The codes are those of H.264 Tables E-3, E-4 and E-5.
constexpr CodeLabel PRIMARIES[] = {{1, ColorPrimariesULs::itu709()}, {5, ColorPrimariesULs::itu470_pal()},
    {6, ColorPrimariesULs::st170m()}, {7, ColorPrimariesULs::st170m()}, {9, ColorPrimariesULs::itu2020()},
    {10, ColorPrimariesULs::st_dcdm()}, {12, ColorPrimariesULs::p3d65()}};
constexpr CodeLabel TRANSFER_CHARACTERISTICS[] = {{1, TransferCharacteristicsULs::itu709()},
    {4, TransferCharacteristicsULs::itu470_pal()}, {5, TransferCharacteristicsULs::itu470_pal()},
    {6, TransferCharacteristicsULs::itu709()}, {7, TransferCharacteristicsULs::st240m()},
    {8, TransferCharacteristicsULs::linear()}, {11, TransferCharacteristicsULs::iec6196624_xvYCC()},
    {12, TransferCharacteristicsULs::itu1361()}, {14, TransferCharacteristicsULs::itu2020()},
    {15, TransferCharacteristicsULs::itu2020()}, {16, TransferCharacteristicsULs::st2084()},
    {17, TransferCharacteristicsULs::st_dcdm()}, {18, TransferCharacteristicsULs::hlg_oetf()}};
constexpr CodeLabel MATRICES[] = {{0, CodingEquationsULs::gbr()}, {1, CodingEquationsULs::itu709()},
    {5, CodingEquationsULs::itu601()}, {6, CodingEquationsULs::itu601()}, {7, CodingEquationsULs::st240m()},
    {8, CodingEquationsULs::yCgCo()}, {9, CodingEquationsULs::itu2020_ncl()}};

/// Returns null for a code without a label.
Types::UniversalLabel const* labelOf(std::span<CodeLabel const> table, int code)
{
    // No table has a row for -1, so CHANGED yields null just as an unlisted code does.
    for (CodeLabel const& row : table) {
        if (row.code == code)
            return &row.label;
    }
    return nullptr;
}

void describeRange(GenericPictureEssenceDescriptor& descriptor, SequenceProperties const& sequence, int fullRange)
{
    // Limited-range samples of 8 bits have these levels, which are scaled up to the depth.
    constexpr std::uint32_t BLACK = 16, WHITE = 235, COLOUR_STEPS = 224;
    // Both depths must be at least 8, or the shift counts would wrap. With 10 bits the limited
    // range gives black 64, white 940 and 897 colour levels; the full range gives 0, 1023 and
    // 1023.
    std::uint32_t const luma = sequence.lumaBitDepth, chroma = sequence.chromaBitDepth;
    Types::UInt32 const black(fullRange ? 0 : BLACK << (luma - 8));
    Types::UInt32 const white(fullRange ? (1u << luma) - 1 : WHITE << (luma - 8));
    Types::UInt32 const colours(fullRange ? (1u << chroma) - 1 : (COLOUR_STEPS << (chroma - 8)) + 1);
    // CHANGED counts as true above, so full-range levels are computed for it, but here they are
    // replaced by null. The pointer is to a local variable of this function.
    auto const ifSteady = [=](Types::UInt32 const& level) { return fullRange == CHANGED ? nullptr : &level; };

    if (auto* const cdci = dynamic_cast<CDCIEssenceDescriptor*>(&descriptor)) {
        cdci->blackRefLevel(ifSteady(black));
        cdci->whiteRefLevel(ifSteady(white));
        cdci->colorRange(ifSteady(colours));
    } else if (auto* const rgba = dynamic_cast<RGBAEssenceDescriptor*>(&descriptor)) {
        // The alpha limits equal those of the components, and all of them follow the luma depth.
        rgba->componentMinRef(ifSteady(black));
        rgba->componentMaxRef(ifSteady(white));
        rgba->alphaMinRef(ifSteady(black));
        rgba->alphaMaxRef(ifSteady(white));
    }
}

} // namespace

bool ColourSignal::receive(SequenceParameterSet const& sps)
{
    // An SPS that signals nothing does not contradict an earlier one, so the known values stay.
    if (!sps.vuiParameters || !sps.vuiParameters->videoSignalTypeData)
        return false;
    VUIParameters_VideoSignalType_Data const& signal = *sps.vuiParameters->videoSignalTypeData;
    ColourSignal const before = *this;
    follow(fullRange_, signal.video_full_range_flag);
    if (signal.colour_description_present_flag) {
        follow(primaries_, signal.colour_primaries);
        follow(transfer_, signal.transfer_characteristics);
        follow(matrix_, signal.matrix_coefficients);
    }
    // The first value to arrive counts as a change too, as does the step to CHANGED.
    return *this != before;
}

void ColourSignal::describe(GenericPictureEssenceDescriptor& descriptor, SequenceProperties const& sequence) const
{
    // This asks whether the range is known, not whether it is full: a limited range, stored as 0,
    // is written as well.
    if (fullRange_)
        describeRange(descriptor, sequence, *fullRange_);
    if (primaries_)
        descriptor.colorPrimaries(labelOf(PRIMARIES, *primaries_));
    if (transfer_)
        descriptor.captureGamma(labelOf(TRANSFER_CHARACTERISTICS, *transfer_));
    if (matrix_)
        descriptor.codingEquations(labelOf(MATRICES, *matrix_));
}

} // namespace Quorvel::GenericContainer::MPEG::AVC
