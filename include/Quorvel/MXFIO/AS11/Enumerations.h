#pragma once

#include <cstdint>

/// This namespace holds the values of the AS-11 options. Each goes into the header metadata as one byte, and a host may
/// cast any other byte to its type.
namespace Quorvel::MXFIO::AS11::Enumerations {

/// These are the values of a picture descriptor's SignalStandard (SMPTE ST 377-1).
enum SignalStandardEnum : std::uint32_t {
    SIGNAL_STANDARD_NONE = 0,
    SIGNAL_STANDARD_ITU601 = 1,
    SIGNAL_STANDARD_ITU1358 = 2,
    SIGNAL_STANDARD_SMPTE347M = 3,
    SIGNAL_STANDARD_SMPTE274M = 4,
    SIGNAL_STANDARD_SMPTE296M = 5,
    SIGNAL_STANDARD_SMPTE349M = 6,
    SIGNAL_STANDARD_SMPTE428_1 = 7,
};

/// These are the values of a picture descriptor's ActiveFormatDescriptor. Each is the whole byte: the code of SMPTE ST
/// 2016-1 times 8, plus 4 when the coded frame is 16:9. The names have the code and the shape of the frame.
enum AFD : std::uint32_t {
    AFD_0_4_3 = 0 * 8,
    AFD_2_4_3 = 2 * 8,
    AFD_3_4_3 = 3 * 8,
    AFD_4_4_3 = 4 * 8,
    AFD_8_4_3 = 8 * 8,
    AFD_9_4_3 = 9 * 8,
    AFD_10_4_3 = 10 * 8,
    AFD_11_4_3 = 11 * 8,
    AFD_13_4_3 = 13 * 8,
    AFD_14_4_3 = 14 * 8,
    AFD_15_4_3 = 15 * 8,
    AFD_0_16_9 = 0 * 8 + 4,
    AFD_2_16_9 = 2 * 8 + 4,
    AFD_3_16_9 = 3 * 8 + 4,
    AFD_4_16_9 = 4 * 8 + 4,
    AFD_8_16_9 = 8 * 8 + 4,
    AFD_9_16_9 = 9 * 8 + 4,
    AFD_10_16_9 = 10 * 8 + 4,
    AFD_11_16_9 = 11 * 8 + 4,
    AFD_13_16_9 = 13 * 8 + 4,
    AFD_14_16_9 = 14 * 8 + 4,
    AFD_15_16_9 = 15 * 8 + 4,
};

/// These are the values of the core framework's AudioTrackLayout: the allocations of EBU R 48 and EBU R 123.
enum EBUAudioAllocations : std::uint32_t {
    LAYOUT_EBU_R_48_1A = 0,
    LAYOUT_EBU_R_48_1B = 1,
    LAYOUT_EBU_R_48_1C = 2,
    LAYOUT_EBU_R_48_2A = 3,
    LAYOUT_EBU_R_48_2B = 4,
    LAYOUT_EBU_R_48_2C = 5,
    LAYOUT_EBU_R_48_3A = 6,
    LAYOUT_EBU_R_48_3B = 7,
    LAYOUT_EBU_R_48_4A = 8,
    LAYOUT_EBU_R_48_4B = 9,
    LAYOUT_EBU_R_48_4C = 10,
    LAYOUT_EBU_R_48_5A = 11,
    LAYOUT_EBU_R_48_5B = 12,
    LAYOUT_EBU_R_48_6A = 13,
    LAYOUT_EBU_R_48_6B = 14,
    LAYOUT_EBU_R_48_7A = 15,
    LAYOUT_EBU_R_48_7B = 16,
    LAYOUT_EBU_R_48_8A = 17,
    LAYOUT_EBU_R_48_8B = 18,
    LAYOUT_EBU_R_48_8C = 19,
    LAYOUT_EBU_R_48_9A = 20,
    LAYOUT_EBU_R_48_9B = 21,
    LAYOUT_EBU_R_48_10A = 22,
    LAYOUT_EBU_R_48_11A = 23,
    LAYOUT_EBU_R_48_11B = 24,
    LAYOUT_EBU_R_48_11C = 25,
    LAYOUT_EBU_R_123_2A = 26,
    LAYOUT_EBU_R_123_4A = 27,
    LAYOUT_EBU_R_123_4B = 28,
    LAYOUT_EBU_R_123_4C = 29,
    LAYOUT_EBU_R_123_8A = 30,
    LAYOUT_EBU_R_123_8B = 31,
    LAYOUT_EBU_R_123_8C = 32,
    LAYOUT_EBU_R_123_8D = 33,
    LAYOUT_EBU_R_123_8E = 34,
    LAYOUT_EBU_R_123_8F = 35,
    LAYOUT_EBU_R_123_8G = 36,
    LAYOUT_EBU_R_123_8H = 37,
    LAYOUT_EBU_R_123_8I = 38,
    LAYOUT_EBU_R_123_12A = 39,
    LAYOUT_EBU_R_123_12B = 40,
    LAYOUT_EBU_R_123_12C = 41,
    LAYOUT_EBU_R_123_12D = 42,
    LAYOUT_EBU_R_123_12E = 43,
    LAYOUT_EBU_R_123_12F = 44,
    LAYOUT_EBU_R_123_12G = 45,
    LAYOUT_EBU_R_123_12H = 46,
    LAYOUT_EBU_R_123_16A = 47,
    LAYOUT_EBU_R_123_16B = 48,
    LAYOUT_EBU_R_123_16C = 49,
    LAYOUT_EBU_R_123_16D = 50,
    LAYOUT_EBU_R_123_16E = 51,
    LAYOUT_EBU_R_123_16F = 52,
    LAYOUT_UNDEFINED = 255,
};

/// These say whether the programme has passed the flash and pattern analysis, in the UK DPP framework's FPAPass.
enum FPA_PASS : std::uint32_t {
    FPA_YES = 0,
    FPA_NO = 1,
    FPA_NOT_TESTED = 2,
};

} // namespace Quorvel::MXFIO::AS11::Enumerations
