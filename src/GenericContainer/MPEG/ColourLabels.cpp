/*
 * Translates the three colour codes of an MPEG stream into the labels of a picture descriptor.
 * Each code has its own mapping, because one number can mean different things for primaries,
 * transfer and matrix. setColourLabels is the entry point: it can refuse codes of 0 first and then
 * sets all three labels, leaving a label empty where its code has no mapping.
 */
#include <Quorvel/GenericContainer/MPEG/ColourLabels.h>

#include <Quorvel/Essence/MPEG/ColourDescription.h>
#include <Quorvel/GenericContainer/DescriptorValues.h>
#include <Quorvel/Metadata/Structural/CodingEquationsULs.h>
#include <Quorvel/Metadata/Structural/ColorPrimariesULs.h>
#include <Quorvel/Metadata/Structural/TransferCharacteristicsULs.h>

namespace Quorvel::GenericContainer::MPEG {

using namespace Metadata::Structural;

namespace {

using Label = std::optional<Types::UniversalLabel>;

enum ColourCode { FORBIDDEN = 0, BT_709 = 1, BT_470_BG = 5, SMPTE_170M = 6, SMPTE_240M = 7, LINEAR = 8 };

// Codes 6 and 7 name the same primaries and share a label. LINEAR is meaningful for the transfer
// characteristic alone, so 8 yields no label here.
Label computeColorPrimaries(std::uint8_t code)
{
    switch (code) {
    case BT_709:
        return ColorPrimariesULs::itu709();
    case BT_470_BG:
        return ColorPrimariesULs::itu470_pal();
    case SMPTE_170M:
    case SMPTE_240M:
        return ColorPrimariesULs::st170m();
    default:
        return std::nullopt;
    }
}

Label computeTransferCharacteristic(std::uint8_t code)
{
    switch (code) {
    case BT_709:
    // SMPTE 170M uses the same transfer curve as BT.709, so both codes get that label.
    case SMPTE_170M:
        return TransferCharacteristicsULs::itu709();
    case BT_470_BG:
        return TransferCharacteristicsULs::itu470_pal();
    case SMPTE_240M:
        return TransferCharacteristicsULs::st240m();
    case LINEAR:
        return TransferCharacteristicsULs::linear();
    default:
        return std::nullopt;
    }
}

Label computeCodingEquations(std::uint8_t code)
{
    switch (code) {
    case BT_709:
        return CodingEquationsULs::itu709();
    case BT_470_BG:
    // Codes 5 and 6 both stand for the BT.601 matrix.
    case SMPTE_170M:
        return CodingEquationsULs::itu601();
    case SMPTE_240M:
        return CodingEquationsULs::st240m();
    default:
        return std::nullopt;
    }
}

void refuseForbidden(std::uint8_t code, std::wstring const& field)
{
    QUORVEL_ENFORCE(InvalidFormat, code != FORBIDDEN, "!this -> validate_", L"The " + field + L" field can't be 0");
}

} // namespace

void setColourLabels(PictureValues& values, Essence::MPEG::ColourDescription const& codes, bool validate)
{
    // All checks run before the first assignment, so a refusal leaves the values as they were.
    // Without validation a 0 reaches the default cases and gives an empty label.
    if (validate) {
        refuseForbidden(codes.colour_primaries, L"colour_primaries");
        refuseForbidden(codes.transfer_characteristics, L"transfer_characteristics");
        refuseForbidden(codes.matrix_coefficients, L"matrix_coefficients");
    }
    // For example, the codes 1, 1 and 6 give itu709 for primaries and transfer but itu601 for the
    // coding equations.
    values.colorPrimaries = computeColorPrimaries(codes.colour_primaries);
    values.captureGamma = computeTransferCharacteristic(codes.transfer_characteristics);
    values.codingEquations = computeCodingEquations(codes.matrix_coefficients);
}

} // namespace Quorvel::GenericContainer::MPEG
