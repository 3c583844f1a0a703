#pragma once

#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/Utils/BitField.h>

#include <array>
#include <cstdint>
#include <vector>

namespace Quorvel::DataIO {
class SliceReader;
}

/// The syntax of a ProRes frame (SMPTE RDD 36). Each structure keeps the bytes that it was loaded from in a chain. A
/// stream that ends inside a header or a slice table makes `load` throw NotEnoughData.
namespace Quorvel::Essence::ProRes {

enum ChromaFormat : std::uint8_t { CHROMA_422 = 2, CHROMA_444 = 3 };
enum InterlaceMode : std::uint8_t { PROGRESSIVE, TOP_FIELD_FIRST, BOTTOM_FIELD_FIRST };
enum AlphaChannelType : std::uint8_t { NO_ALPHA, ALPHA_8_BITS, ALPHA_16_BITS };

/// The first eight bytes of a frame.
struct Frame {
    DataIO::Chain chain;
    Utils::BitField<std::uint32_t, 32> frame_size;
    Utils::BitField<std::uint32_t, 32> frame_identifier;

    void load(DataIO::SliceReader& reader);
    /// Throws InvalidFormat unless frame_size has room for that many bytes.
    void checkPayloadSize(std::uint64_t payloadSize) const;
};

struct QuantizationMatrix {
    std::array<std::uint8_t, 64> entries{};

    void load(DataIO::SliceReader& reader, DataIO::Chain& chain);
};

struct FrameHeader {
    DataIO::Chain chain;
    Utils::BitField<std::uint16_t, 16> frame_header_size;
    Utils::BitField<std::uint8_t, 8> bitstream_version;
    Utils::BitField<std::uint32_t, 32> encoder_identifier;
    Utils::BitField<std::uint16_t, 16> horizontal_size;
    Utils::BitField<std::uint16_t, 16> vertical_size;
    Utils::BitField<std::uint8_t, 2> chroma_format;
    Utils::BitField<std::uint8_t, 2> interlace_mode;
    Utils::BitField<std::uint8_t, 4> aspect_ratio_information;
    Utils::BitField<std::uint8_t, 4> frame_rate_code;
    Utils::BitField<std::uint8_t, 8> color_primaries;
    Utils::BitField<std::uint8_t, 8> transfer_characteristic;
    Utils::BitField<std::uint8_t, 8> matrix_coefficients;
    Utils::BitField<std::uint8_t, 4> alpha_channel_type;
    Utils::Flag load_luma_quantization_matrix;
    Utils::Flag load_chroma_quantization_matrix;
    QuantizationMatrix luma_quantization_matrix;
    QuantizationMatrix chroma_quantization_matrix;

    /// Stops behind the last field, whatever frame_header_size says.
    void load(DataIO::SliceReader& reader);
    /// Tells whether the frame has two pictures, one for each field.
    bool isInterlaced() const { return interlace_mode == TOP_FIELD_FIRST || interlace_mode == BOTTOM_FIELD_FIRST; }
};

struct PictureHeader {
    Utils::BitField<std::uint8_t, 5> picture_header_size;
    Utils::BitField<std::uint32_t, 32> picture_size;
    Utils::BitField<std::uint16_t, 16> deprecated_number_of_slices;
    Utils::BitField<std::uint8_t, 2> log2_desired_slice_size_in_mb;

    void load(DataIO::SliceReader& reader, DataIO::Chain& chain);
};

struct SliceTable {
    /// The size in bytes of each slice, row by row.
    std::vector<std::uint16_t> coded_size_of_slice;
    std::uint64_t totalSize = 0;

    void load(DataIO::SliceReader& reader, std::size_t sliceCount, DataIO::Chain& chain);
};

/// A progressive frame's picture, or one field of an interlaced frame.
struct Picture {
    enum TemporalOrder { FIRST, SECOND };

    DataIO::Chain chain;
    PictureHeader pictureHeader;
    SliceTable sliceTable;
    std::uint16_t picture_vertical_size = 0;
    std::uint16_t width_in_mb = 0;
    std::uint16_t height_in_mb = 0;
    /// The width in macroblocks of each slice of a row.
    std::vector<std::uint16_t> slice_size_in_mb;

    /// Loads the picture that begins `offset` bytes into `frame`, without looking at its slice data. Throws
    /// InvalidFormat when the picture does not fit into the frame, or when the stream ends inside its slice data.
    void load(DataIO::SliceReader& reader, TemporalOrder order, FrameHeader const& header, Frame const& frame,
        std::uint64_t offset);

private:
    void populateSliceSizeArray();
};

} // namespace Quorvel::Essence::ProRes
