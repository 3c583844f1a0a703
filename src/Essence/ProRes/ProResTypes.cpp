/*
 * Reads a ProRes frame into its fields and keeps the raw bytes of each part in chains. The caller
 * loads the Frame first, then the FrameHeader, then the pictures, since a picture takes its
 * dimensions from the header and its size limit from frame_size. Picture::load() works out the
 * number of slices from the dimensions, reads a table with their sizes and then reads the slices
 * as one run of bytes. Sizes are checked against the frame before the bytes they describe are
 * read.
 */
#include <Quorvel/Essence/ProRes/ProResTypes.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/ReadFields.h>
#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>
#include <string>

namespace Quorvel::Essence::ProRes {

namespace {

// These sizes are in bytes.
constexpr std::uint64_t FRAME_START_SIZE = 8;
constexpr std::uint64_t FRAME_HEADER_FIELDS_SIZE = 20;
constexpr std::uint64_t PICTURE_HEADER_SIZE = 8;
constexpr std::uint64_t SLICE_TABLE_ENTRY_SIZE = 2;

// Rounds up, so that a partly filled macroblock counts: 1080 lines give 1095 / 16 = 68, and 1920
// samples give 120.
std::uint16_t macroblocksIn(std::uint16_t samples)
{
    constexpr int MACROBLOCK_SIZE = 16;
    return static_cast<std::uint16_t>((samples + MACROBLOCK_SIZE - 1) / MACROBLOCK_SIZE);
}

// For 487 lines with the top field first, the first picture gets 488 / 2 = 244 lines and the
// second 487 / 2 = 243. With 486 lines both get 243, as the division drops the added half.
std::uint16_t linesOf(Picture::TemporalOrder order, FrameHeader const& header)
{
    if (header.interlace_mode == PROGRESSIVE)
        return header.vertical_size;
    // The top field has the extra line of an odd height.
    bool const topField = header.interlace_mode == (order == Picture::FIRST ? TOP_FIELD_FIRST : BOTTOM_FIELD_FIRST);
    return static_cast<std::uint16_t>((header.vertical_size + (topField ? 1 : 0)) / 2);
}

} // namespace

void Frame::load(DataIO::SliceReader& reader)
{
    auto bits = DataIO::readFields(reader, FRAME_START_SIZE, chain);
    frame_size.load(bits);
    frame_identifier.load(bits);
}

// The payload may be smaller than the frame, in which case the rest counts as stuffing.
void Frame::checkPayloadSize(std::uint64_t payloadSize) const
{
    QUORVEL_ENFORCE(InvalidFormat, payloadSize <= frame_size, "stuffingSize >= 0",
        L"ProRes frame_size value of " + std::to_wstring(frame_size.data()) +
            L" is inferior to actual payload size of " + std::to_wstring(payloadSize) + L".");
}

void QuantizationMatrix::load(DataIO::SliceReader& reader, DataIO::Chain& chain)
{
    auto const bytes = DataIO::readBytes(reader, entries.size(), chain);
    std::copy(bytes.begin(), bytes.end(), entries.begin());
}

void FrameHeader::load(DataIO::SliceReader& reader)
{
    auto bits = DataIO::readFields(reader, FRAME_HEADER_FIELDS_SIZE, chain);
    frame_header_size.load(bits);
    bits.skipBits(8); // reserved
    bitstream_version.load(bits);
    encoder_identifier.load(bits);
    horizontal_size.load(bits);
    vertical_size.load(bits);
    chroma_format.load(bits);
    bits.skipBits(2); // reserved
    interlace_mode.load(bits);
    bits.skipBits(2); // reserved
    aspect_ratio_information.load(bits);
    frame_rate_code.load(bits);
    color_primaries.load(bits);
    transfer_characteristic.load(bits);
    matrix_coefficients.load(bits);
    bits.skipBits(4); // reserved
    alpha_channel_type.load(bits);
    bits.skipBits(14); // reserved
    load_luma_quantization_matrix.load(bits);
    load_chroma_quantization_matrix.load(bits);
    // The matrices lie behind the fixed fields, luma first. When the luma flag is off, the chroma
    // matrix directly follows the fields.
    if (load_luma_quantization_matrix)
        luma_quantization_matrix.load(reader, chain);
    if (load_chroma_quantization_matrix)
        chroma_quantization_matrix.load(reader, chain);
}

void PictureHeader::load(DataIO::SliceReader& reader, DataIO::Chain& chain)
{
    auto bits = DataIO::readFields(reader, PICTURE_HEADER_SIZE, chain);
    picture_header_size.load(bits);
    bits.skipBits(3); // reserved
    picture_size.load(bits);
    // Read to keep the position; Picture::load() computes the slice count itself.
    deprecated_number_of_slices.load(bits);
    bits.skipBits(2); // reserved
    log2_desired_slice_size_in_mb.load(bits);
    bits.skipBits(4); // reserved
}

void SliceTable::load(DataIO::SliceReader& reader, std::size_t sliceCount, DataIO::Chain& chain)
{
    auto const table = DataIO::readBytes(reader, sliceCount * SLICE_TABLE_ENTRY_SIZE, chain);
    coded_size_of_slice.resize(sliceCount);
    for (std::size_t i = 0; i < sliceCount; ++i) {
        coded_size_of_slice[i] = ByteCoders::loadBigEndian<std::uint16_t>(&table[i * SLICE_TABLE_ENTRY_SIZE]);
        // The total is added to without a reset, so a table must be loaded just once.
        totalSize += coded_size_of_slice[i];
    }
}

void Picture::load(DataIO::SliceReader& reader, TemporalOrder order, FrameHeader const& header, Frame const& frame,
    std::uint64_t offset)
{
    pictureHeader.load(reader, chain);
    picture_vertical_size = linesOf(order, header);
    width_in_mb = macroblocksIn(header.horizontal_size);
    height_in_mb = macroblocksIn(picture_vertical_size);
    // Needs width_in_mb and the desired slice size from the picture header, so it comes after
    // both.
    populateSliceSizeArray();

    // A progressive 1920x1080 picture with slices of 8 macroblocks has 68 rows of 15 slices. That
    // makes 1020 slices and 8 + 1020 * 2 = 2048 bytes of headers.
    std::size_t const sliceCount = height_in_mb * slice_size_in_mb.size();
    std::uint64_t const headersSize = PICTURE_HEADER_SIZE + sliceCount * SLICE_TABLE_ENTRY_SIZE;
    // The first check refuses a table that cannot fit the frame before it is read. The second has
    // to wait until the table has given the size of the slices.
    frame.checkPayloadSize(offset + headersSize);
    sliceTable.load(reader, sliceCount, chain);

    std::uint64_t const size = headersSize + sliceTable.totalSize;
    frame.checkPayloadSize(offset + size);
    reader.read(sliceTable.totalSize, chain);
    // Input that ends early shows up as a chain that is too short. The comparison counts from the
    // picture header, so the chain must be empty when loading starts.
    QUORVEL_ENFORCE(InvalidFormat, chain.size() == size, "slicesBuffer.get () != nullptr",
        "Unable to read enough data from bitstream to complete given slice data.");
}

/// Fills a row with slices of the desired size, and what remains of it with slices of half the size each time.
void Picture::populateSliceSizeArray()
{
    int remaining = width_in_mb;
    // A row of 45 macroblocks with a desired size of 8 gets five slices of 8, one of 4, none of 2
    // and one of 1. At size 1 nothing remains, so the loop ends before the size can reach 0.
    for (int size = 1 << pictureHeader.log2_desired_slice_size_in_mb; remaining > 0; size /= 2) {
        slice_size_in_mb.insert(slice_size_in_mb.end(), remaining / size, static_cast<std::uint16_t>(size));
        remaining %= size;
    }
}

} // namespace Quorvel::Essence::ProRes
