/*
 * Walks the syntax of one ADTS frame body to learn how far whole raw data blocks reach, how many
 * channels its program configurations declare and whether it has SBR data. walkFrame() runs
 * adts_frame(), which takes block after block, and each block hands its elements to
 * syntacticElement() by their 3-bit identifier. All elements share one reader and one
 * ChannelStream, so each must consume exactly its own bits for the next to be understood. Damaged
 * syntax and SBR data end the walk through a false result, missing bits through an exception, and
 * the findings up to then remain in contents_.
 */
#include <Quorvel/Essence/MPEG/AAC/FrameWalk.h>

#include "ChannelStream.h"

#include <Quorvel/Essence/MPEG/AAC/ADTSHeader.h>

namespace Quorvel::Essence::MPEG::AAC {

namespace {

using Utils::readBits;
using Utils::readFlag;

// The values are the identifiers in the stream, so the order of the enumerators matters.
enum SyntacticElement { ID_SCE, ID_CPE, ID_CCE, ID_LFE, ID_DSE, ID_PCE, ID_FIL, ID_END };
enum ExtensionType { EXT_DATA_ELEMENT = 2, EXT_DYNAMIC_RANGE = 11, EXT_SBR_DATA = 13, EXT_SBR_DATA_CRC = 14 };

constexpr unsigned int ANC_DATA = 0;
constexpr unsigned int MS_MASK_PER_BAND = 1;
constexpr unsigned int CRC_BITS = 16;
constexpr unsigned int TAG_BITS = 4;
constexpr int ESCAPE_OF_BYTE = 255;
constexpr int ESCAPE_OF_FILL_COUNT = 15;

/// The syntax of one frame. The functions that answer a bool answer false when the walk is to end.
class Walk {
public:
    Walk(ADTSHeader const& header, std::span<std::uint8_t const> body)
        : header_(header),
          reader_(body),
          channel_(reader_, AAC_SAMPLING_FREQUENCIES_MPEG4[header.sampling_frequency_index])
    {
    }

    void adts_frame();
    FrameContents const& contents() const { return contents_; }

private:
    bool raw_data_block();
    bool syntacticElement(unsigned int id_syn_ele);
    bool single_channel_element();
    bool channel_pair_element();
    bool coupling_channel_element();
    void data_stream_element();
    void program_config_element();
    bool fill_element();
    // These four answer the number of bytes that they have passed over.
    int extension_payload(int cnt);
    int ancillaryData();
    int dynamic_range_info();
    int excluded_channels();

    ADTSHeader const& header_;
    // channel_ refers to this reader, so both advance the same position. A copied Walk would have
    // a channel_ that still uses the reader of its source.
    DataIO::MemoryBitReader reader_;
    ChannelStream channel_;
    FrameContents contents_;
};

void Walk::adts_frame()
{
    int const blocks = header_.rawDataBlockCount();
    // Four blocks have 3 positions of 16 bits and the CRC, 64 bits in all. A single block has the
    // CRC alone.
    if (!header_.protection_absent)
        reader_.skipBits((blocks - 1) * 16 + CRC_BITS); // raw_data_block_position, crc_check
    for (int i = 0; i < blocks && raw_data_block(); ++i) {
        // With several blocks each one is followed by its own CRC, while a single block is covered
        // by the one passed over above.
        if (blocks > 1 && !header_.protection_absent)
            reader_.skipBits(CRC_BITS); // crc_check
        // Set only after a whole block, so a block that fails or runs out of data does not count.
        // Blocks end on a byte boundary, so the division loses nothing.
        contents_.walkedSize = reader_.bitPosition() / 8;
    }
}

bool Walk::raw_data_block()
{
    for (unsigned int id_syn_ele; (id_syn_ele = readBits(reader_, 3)) != ID_END;) {
        if (!syntacticElement(id_syn_ele))
            return false;
    }
    reader_.skipToByteBoundary();
    return true;
}

bool Walk::syntacticElement(unsigned int id_syn_ele)
{
    switch (id_syn_ele) {
    case ID_SCE:
    case ID_LFE:
        return single_channel_element();
    case ID_CPE:
        return channel_pair_element();
    case ID_CCE:
        return coupling_channel_element();
    case ID_DSE:
        data_stream_element();
        return true;
    case ID_PCE:
        program_config_element();
        return true;
    // Only ID_FIL gets here, because raw_data_block() ends at ID_END and the identifier has just 3
    // bits.
    default:
        return fill_element();
    }
}

bool Walk::single_channel_element()
{
    reader_.skipBits(TAG_BITS); // element_instance_tag
    return channel_.individual_channel_stream(false);
}

bool Walk::channel_pair_element()
{
    reader_.skipBits(TAG_BITS); // element_instance_tag
    bool const common_window = readFlag(reader_);
    if (common_window) {
        if (!channel_.ics_info(true))
            return false;
        // The mask has a bit for each band of each group, so 3 groups of 12 bands take 36 bits.
        // The other values have no bits here. bandCount() relies on the ics_info() call just
        // before.
        if (readBits(reader_, 2) == MS_MASK_PER_BAND) // ms_mask_present
            reader_.skipBits(channel_.bandCount());   // ms_used
    }
    // Without a common window each channel reads its own ics_info(), which replaces that of the
    // first. A failure in the first channel leaves the second unread.
    return channel_.individual_channel_stream(common_window) && channel_.individual_channel_stream(common_window);
}

bool Walk::coupling_channel_element()
{
    reader_.skipBits(TAG_BITS); // element_instance_tag
    bool const ind_sw_cce_flag = readFlag(reader_);
    unsigned int const num_coupled_elements = readBits(reader_, 3);
    unsigned int num_gain_element_lists = 0;
    // The field is one less than the number of coupled elements, hence the `<=`.
    for (unsigned int c = 0; c <= num_coupled_elements; ++c) {
        ++num_gain_element_lists;
        bool const cc_target_is_cpe = readFlag(reader_);
        reader_.skipBits(TAG_BITS); // cc_target_tag_select
        if (cc_target_is_cpe) {
            bool const cc_l = readFlag(reader_);
            bool const cc_r = readFlag(reader_);
            // A pair has a second list only when both of its channels are coupled. One single
            // channel and one such pair make 3 lists.
            num_gain_element_lists += cc_l && cc_r;
        }
    }
    reader_.skipBits(1); // cc_domain
    reader_.skipBits(1); // gain_element_sign
    reader_.skipBits(2); // gain_element_scale
    if (!channel_.individual_channel_stream(false))
        return false;
    // The first list has no gains in the stream, so 3 lists mean 2 rounds.
    for (unsigned int c = 1; c < num_gain_element_lists; ++c) {
        // An independently switched element always has a common gain and no flag bit for it; the
        // `||` keeps that bit from being read. Without a common gain there is a code word for each
        // coded band of the channel stream just read.
        bool const cge = ind_sw_cce_flag || readFlag(reader_); // common_gain_element_present
        for (unsigned int gains = cge ? 1 : channel_.codedBandCount(); gains > 0; --gains)
            decode_huffman(reader_, SCALE_FACTOR_CODEBOOK);
    }
    return true;
}

void Walk::data_stream_element()
{
    reader_.skipBits(TAG_BITS); // element_instance_tag
    bool const data_byte_align_flag = readFlag(reader_);
    int cnt = readBits<int>(reader_, 8); // count
    // A count byte of 255 is extended by the next byte: 255 and 10 make 265 bytes.
    if (cnt == ESCAPE_OF_BYTE)
        cnt += readBits<int>(reader_, 8); // esc_count
    // The alignment lies between the count and the data, so it cannot move to either side of them.
    if (data_byte_align_flag)
        reader_.skipToByteBoundary();
    reader_.skipBits(8 * cnt); // data_stream_byte
}

void Walk::program_config_element()
{
    reader_.skipBits(TAG_BITS); // element_instance_tag
    reader_.skipBits(2);        // object_type
    reader_.skipBits(4);        // sampling_frequency_index
    unsigned int const num_front_channel_elements = readBits(reader_, 4);
    unsigned int const num_side_channel_elements = readBits(reader_, 4);
    unsigned int const num_back_channel_elements = readBits(reader_, 4);
    unsigned int const num_lfe_channel_elements = readBits(reader_, 2);
    unsigned int const num_assoc_data_elements = readBits(reader_, 3);
    unsigned int const num_valid_cc_elements = readBits(reader_, 4);
    if (readFlag(reader_))       // mono_mixdown_present
        reader_.skipBits(4);     // mono_mixdown_element_number
    if (readFlag(reader_))       // stereo_mixdown_present
        reader_.skipBits(4);     // stereo_mixdown_element_number
    if (readFlag(reader_))       // matrix_mixdown_idx_present
        reader_.skipBits(2 + 1); // matrix_mixdown_idx, pseudo_surround_enable

    // Each LFE element is one channel, the others one or two. A single and a pair in front, a pair
    // at the back and one LFE make 1 + 2 + 2 + 1 = 6.
    unsigned int channels = num_lfe_channel_elements;
    unsigned int const elements = num_front_channel_elements + num_side_channel_elements + num_back_channel_elements;
    for (unsigned int i = 0; i < elements; ++i) {
        channels += readFlag(reader_) ? 2 : 1; // element_is_cpe
        reader_.skipBits(TAG_BITS);            // element_tag_select
    }
    reader_.skipBits(num_lfe_channel_elements * TAG_BITS);    // lfe_element_tag_select
    reader_.skipBits(num_assoc_data_elements * TAG_BITS);     // assoc_data_element_tag_select
    reader_.skipBits(num_valid_cc_elements * (1 + TAG_BITS)); // cc_element_is_ind_sw, valid_cc_element_tag_select
    reader_.skipToByteBoundary();
    unsigned int const comment_field_bytes = readBits(reader_, 8);
    reader_.skipBits(8 * comment_field_bytes); // comment_field_data
    // Added last, so an element that is cut short adds nothing. Several program configurations add
    // up.
    contents_.programChannelCount += channels;
}

bool Walk::fill_element()
{
    int cnt = readBits<int>(reader_, 4); // count
    // The escape adds one less than its byte: 15 and then 10 make 24 bytes.
    if (cnt == ESCAPE_OF_FILL_COUNT)
        cnt += readBits<int>(reader_, 8) - 1; // esc_count
    // SBR data returns 0 bytes, so the loop needs the flag to end. A payload that claims more than
    // is left makes the count negative, which ends it too.
    while (cnt > 0 && !contents_.hasSBR)
        cnt -= extension_payload(cnt);
    // SBR data is not passed over, so the position is of no use for further elements and the whole
    // walk stops.
    return !contents_.hasSBR;
}

int Walk::extension_payload(int cnt)
{
    switch (readBits(reader_, 4)) { // extension_type
    case EXT_SBR_DATA:
    case EXT_SBR_DATA_CRC:
        contents_.hasSBR = true;
        return 0;
    case EXT_DYNAMIC_RANGE:
        return dynamic_range_info();
    case EXT_DATA_ELEMENT:
        // The type and the version fill one byte together, which is the 1 in both sums below.
        if (readBits(reader_, 4) == ANC_DATA) // data_element_version
            return 1 + ancillaryData();
        reader_.skipBits(8 * (cnt - 1));
        return cnt;
    default: // Fill, SAC data and unknown payloads take all that is left of the element.
        // The 4 bits of the type are already read and belong to the count: for 3 bytes, 20 bits
        // remain.
        reader_.skipBits(8 * cnt - 4);
        return cnt;
    }
}

int Walk::ancillaryData()
{
    int loopCounter = 0;
    int dataElementLength = 0;
    int dataElementLengthPart = 0;
    do {
        dataElementLengthPart = readBits<int>(reader_, 8);
        dataElementLength += dataElementLengthPart;
        // The length bytes count as well. Parts of 255, 255 and 10 give 520 data bytes, and the
        // result is 523.
        ++loopCounter;
    } while (dataElementLengthPart == ESCAPE_OF_BYTE);
    reader_.skipBits(8 * dataElementLength); // data_element_byte
    return dataElementLength + loopCounter;
}

int Walk::dynamic_range_info()
{
    // The first byte is the 4-bit extension type with the four presence flags that are read below.
    int n = 1;
    // Without band data there is still one band, and so one control byte at the end.
    int drc_num_bands = 1;
    if (readFlag(reader_)) {     // pce_tag_present
        reader_.skipBits(4 + 4); // pce_instance_tag, drc_tag_reserved_bits
        ++n;
    }
    if (readFlag(reader_)) // excluded_chns_present
        n += excluded_channels();
    if (readFlag(reader_)) {                        // drc_bands_present
        drc_num_bands += readBits<int>(reader_, 4); // drc_band_incr
        reader_.skipBits(4);                        // drc_interpolation_scheme
        reader_.skipBits(8 * drc_num_bands);        // drc_band_top
        // One byte holds the increment and the scheme, and each band adds a byte for its top. An
        // increment of 2 makes 3 bands, and with no other option the result is 1 + 4 + 3 = 8.
        n += 1 + drc_num_bands;
    }
    if (readFlag(reader_)) {     // prog_ref_level_present
        reader_.skipBits(7 + 1); // prog_ref_level, prog_ref_level_reserved_bits
        ++n;
    }
    reader_.skipBits((1 + 7) * drc_num_bands); // dyn_rng_sgn, dyn_rng_ctl
    return n + drc_num_bands;
}

int Walk::excluded_channels()
{
    int n = 0;
    do {
        // Seven mask bits and the flag that continues the list make up one byte.
        reader_.skipBits(7); // exclude_mask
        ++n;
    } while (readFlag(reader_)); // additional_excluded_chns
    return n;
}

} // namespace

FrameContents walkFrame(ADTSHeader const& header, std::span<std::uint8_t const> body)
{
    // Lives outside the try block, so that its contents can still be returned after the exception.
    // Exceptions of other types go on to the caller.
    Walk walk(header, body);
    try {
        walk.adts_frame();
    } catch (Exceptions::NotEnoughData const&) {
        // The syntax runs past the end of the frame. What was found before that holds.
    }
    return walk.contents();
}

} // namespace Quorvel::Essence::MPEG::AAC
