#pragma once

#include <array>
#include <cstdint>
#include <span>

// The Huffman codebooks and the scale factor bands of AAC (ISO/IEC 14496-3).

namespace Quorvel::Essence::MPEG::AAC {

struct CodeWord {
    /// The word stands in the lowest `length` bits.
    std::uint32_t bits;
    std::uint8_t length;
    /// The index from which the standard derives the coded values.
    std::uint16_t index;
};

/// A complete prefix code, the shortest words first: any string of bits begins with one of its words.
using Codebook = std::span<CodeWord const>;

struct SpectrumCodebook {
    Codebook words;
    /// The words of an unsigned codebook are followed by a sign bit for each value that is not 0.
    bool isUnsigned;
    /// The number of values that a word stands for.
    unsigned int dimension;
    unsigned int largestAbsoluteValue;
};

struct SamplingFrequency {
    int hertz;
    /// These hold swb_offset: the first coefficient of each scale factor band, and then the length of the window.
    std::span<std::uint16_t const> longWindowBands;
    std::span<std::uint16_t const> shortWindowBands;
};

extern Codebook const SCALE_FACTOR_CODEBOOK;
/// The first entry is codebook 1.
extern std::array<SpectrumCodebook, 11> const SPECTRUM_CODEBOOKS;
/// The index is sampling_frequency_index.
extern std::array<SamplingFrequency, 13> const AAC_SAMPLING_FREQUENCIES_MPEG4;

} // namespace Quorvel::Essence::MPEG::AAC
