/*
 * Steps through the bits of an AAC channel stream without decoding any audio, to find where it
 * ends. ics_info() sets the window sequence, the band limit and the grouping, section_data() then
 * fills in a codebook for each band, and the scale factor and spectral steps use both to tell how
 * many code words follow. The order of the calls is therefore fixed, and state from one channel
 * stays until the next one overwrites it.
 */
#include "ChannelStream.h"

#include <Quorvel/Utils/BitField.h>

#include <algorithm>
#include <utility>

namespace Quorvel::Essence::MPEG::AAC {

namespace {

using Utils::readBits;
using Utils::readFlag;

// The values are the two bits that ics_info() reads, and they also pick the row of
// GAIN_CONTROL_WINDOWS, so the order of both must stay the same.
enum WindowSequence { ONLY_LONG_SEQUENCE, LONG_START_SEQUENCE, EIGHT_SHORT_SEQUENCE, LONG_STOP_SEQUENCE };

// The codebooks above NOISE_HCB are those of intensity stereo. Only 1 to ESC_HCB have spectral data.
enum SectionCodebook { ZERO_HCB = 0, ESC_HCB = 11, RESERVED_HCB = 12, NOISE_HCB = 13 };

constexpr unsigned int ESC_FLAG = 16;
constexpr unsigned int MAX_LTP_LONG_SFB = 40;

/// The windows that gain_control_data() has in a window sequence, and the width of their aloccode.
struct GainControlWindows {
    unsigned int count;
    unsigned int firstLocationBits;
    unsigned int otherLocationBits;
};
constexpr GainControlWindows GAIN_CONTROL_WINDOWS[] = {{1, 5, 5}, {2, 4, 2}, {8, 2, 2}, {2, 4, 5}};

void escape_sequence(DataIO::MemoryBitReader& reader)
{
    std::uint64_t prefixLength = 0;
    while (readFlag(reader)) // escape_prefix, escape_separator
        ++prefixLength;
    // The flag that ended the loop was the separator. Two set bits before it mean an escape word
    // of 2 + 4 = 6 bits.
    reader.skipBits(prefixLength + 4); // escape_word
}

/// Passes over one code word with its sign bits and escape sequences.
void skipSpectralValues(DataIO::MemoryBitReader& reader, SpectrumCodebook const& codebook)
{
    unsigned int index = decode_huffman(reader, codebook.words);
    // Signed codebooks have the sign within the index, so nothing follows their code words.
    if (!codebook.isUnsigned)
        return;
    unsigned int const base = codebook.largestAbsoluteValue + 1;
    unsigned int escapes = 0;
    // The index is a number whose digits are the values, lowest digit last in the stream. With a
    // largest value of 16 the base is 17, and index 33 = 1 * 17 + 16 gives the values 16 and 1:
    // two sign bits and one escape. The reversed order does no harm, as only the counts matter.
    for (unsigned int i = 0; i < codebook.dimension; ++i, index /= base) {
        unsigned int const value = index % base;
        if (value != 0)
            reader.skipBits(1); // quad_sign_bits, pair_sign_bits
        if (value == ESC_FLAG)
            ++escapes;
    }
    // Escape sequences come after all sign bits of the code word, so they need a loop of their
    // own.
    for (; escapes > 0; --escapes)
        escape_sequence(reader);
}

} // namespace

unsigned int decode_huffman(DataIO::MemoryBitReader& reader, Codebook codebook)
{
    std::uint32_t bits = 0;
    unsigned int length = 0;
    // The code is complete, so the search ends at the last word at the latest.
    for (auto word = codebook.begin();; ++word) {
        // Reads only the bits that this word has beyond the one before it: lengths of 1, 3 and 3
        // read 1, 2 and 0 bits. The words must be sorted by rising length, or this unsigned
        // subtraction wraps.
        unsigned int const missing = word->length - std::exchange(length, word->length);
        bits = bits << missing | readBits(reader, missing);
        if (bits == word->bits)
            return word->index;
    }
}

bool ChannelStream::hasShortWindows() const { return window_sequence_ == EIGHT_SHORT_SEQUENCE; }

unsigned int ChannelStream::codedBandCount() const
{
    unsigned int count = 0;
    for (unsigned int g = 0; g < num_window_groups_; ++g)
        for (unsigned int sfb = 0; sfb < max_sfb_; ++sfb)
            count += sfb_cb_[g][sfb] != ZERO_HCB;
    return count;
}

bool ChannelStream::individual_channel_stream(bool common_window)
{
    reader_.skipBits(8); // global_gain
    // With a common window the caller has already run ics_info(true), and both channels use what
    // it stored.
    if (!common_window && !ics_info(false))
        return false;
    if (!section_data())
        return false;
    scale_factor_data();
    if (readFlag(reader_)) // pulse_data_present
        pulse_data();
    if (readFlag(reader_)) // tns_data_present
        tns_data();
    if (readFlag(reader_)) // gain_control_data_present
        gain_control_data();
    spectral_data();
    return true;
}

bool ChannelStream::ics_info(bool common_window)
{
    reader_.skipBits(1); // ics_reserved_bit
    window_sequence_ = readBits(reader_, 2);
    reader_.skipBits(1); // window_shape
    unsigned int scale_factor_grouping = 0;
    if (hasShortWindows()) {
        max_sfb_ = readBits(reader_, 4);
        scale_factor_grouping = readBits(reader_, 7);
    } else {
        max_sfb_ = readBits(reader_, 6);
        if (readFlag(reader_)) {   // predictor_data_present
            if (readFlag(reader_)) // ltp_data_present
                ltp_data();
            // The second channel of a pair has its own flag and data here, because a shared window
            // has only one ics_info().
            if (common_window && readFlag(reader_)) // ltp_data_present
                ltp_data();
        }
    }
    scalefactor_bands_and_grouping(scale_factor_grouping);
    // spectral_data() reads the offset at sfb + 1, so max_sfb_ itself must be a valid index. With
    // 50 offsets the highest limit accepted is 49.
    return max_sfb_ < swb_offset_.size();
}

void ChannelStream::ltp_data()
{
    reader_.skipBits(11);                                   // ltp_lag
    reader_.skipBits(3);                                    // ltp_coef
    reader_.skipBits(std::min(max_sfb_, MAX_LTP_LONG_SFB)); // ltp_long_used
}

void ChannelStream::scalefactor_bands_and_grouping(unsigned int scale_factor_grouping)
{
    swb_offset_ = hasShortWindows() ? frequency_.shortWindowBands : frequency_.longWindowBands;
    num_window_groups_ = 1;
    // This also sets the other lengths to zero, so that the increments below do not build on an
    // earlier grouping.
    window_group_length_ = {1};
    if (!hasShortWindows())
        return;
    // Each window after the first has a bit, which is set when it stays in the group of the window before it.
    for (int bit = SHORT_WINDOW_COUNT - 2; bit >= 0; --bit) {
        // The highest bit belongs to the second window. Bits 1100000 give groups of 3, 1, 1, 1, 1
        // and 1 windows.
        if ((scale_factor_grouping >> bit & 1) == 0)
            ++num_window_groups_;
        ++window_group_length_[num_window_groups_ - 1];
    }
}

bool ChannelStream::section_data()
{
    unsigned int const lengthBits = hasShortWindows() ? 3 : 5;
    unsigned int const sect_esc_val = (1u << lengthBits) - 1;
    for (unsigned int g = 0; g < num_window_groups_; ++g) {
        for (unsigned int k = 0; k < max_sfb_;) {
            auto const sect_cb = readBits<std::uint8_t>(reader_, 4);
            unsigned int sect_len = 0;
            unsigned int sect_len_incr = 0;
            // A length part with all bits set says that another part follows. For long windows, 31
            // and then 4 make a section of 35 bands.
            do {
                sect_len_incr = readBits(reader_, lengthBits);
                sect_len += sect_len_incr;
            } while (sect_len_incr == sect_esc_val);
            // k never exceeds max_sfb_ here, so the subtraction cannot wrap. The check keeps the
            // fill below within the row for this group.
            if (sect_cb == RESERVED_HCB || sect_len > max_sfb_ - k)
                return false;
            std::fill_n(sfb_cb_[g].begin() + k, sect_len, sect_cb);
            k += sect_len; // An empty section still takes bits, so the end of the frame bounds the loop.
        }
    }
    return true;
}

void ChannelStream::scale_factor_data()
{
    bool noise_pcm_flag = true;
    for (unsigned int g = 0; g < num_window_groups_; ++g) {
        for (unsigned int sfb = 0; sfb < max_sfb_; ++sfb) {
            // Only the first noise band in all groups together has a plain 9-bit value. Later
            // noise bands, like intensity bands, have a code word as ordinary bands do. The flag
            // is cleared only when a noise band is met, since the exchange is not evaluated
            // otherwise.
            if (sfb_cb_[g][sfb] == NOISE_HCB && std::exchange(noise_pcm_flag, false))
                reader_.skipBits(9); // dpcm_noise_nrg
            else if (sfb_cb_[g][sfb] != ZERO_HCB)
                decode_huffman(reader_, SCALE_FACTOR_CODEBOOK);
        }
    }
}

void ChannelStream::pulse_data()
{
    unsigned int const number_pulse = readBits(reader_, 2);
    reader_.skipBits(6);                            // pulse_start_sfb
    // The field holds one less than the number of pulses, so 0 still means one pulse of 9 bits and
    // 3 means 36 bits.
    reader_.skipBits((number_pulse + 1) * (5 + 4)); // pulse_offset, pulse_amp
}

void ChannelStream::tns_data()
{
    bool const isShort = hasShortWindows();
    unsigned int const num_windows = isShort ? SHORT_WINDOW_COUNT : 1;
    for (unsigned int w = 0; w < num_windows; ++w) {
        unsigned int const n_filt = readBits(reader_, isShort ? 1 : 2);
        // The resolution is stored once for all filters of the window, and only when there is at
        // least one.
        unsigned int const coef_res = n_filt != 0 ? readBits(reader_, 1) : 0;
        for (unsigned int filt = 0; filt < n_filt; ++filt) {
            reader_.skipBits(isShort ? 4 : 6); // length
            unsigned int const order = readBits(reader_, isShort ? 3 : 5);
            if (order != 0) {
                reader_.skipBits(1); // direction
                unsigned int const coef_compress = readBits(reader_, 1);
                // A coefficient takes 2 to 4 bits. Order 5 with coef_res 1 and no compression
                // skips 5 * 4 = 20 bits.
                reader_.skipBits(order * (3 + coef_res - coef_compress)); // coef
            }
        }
    }
}

void ChannelStream::gain_control_data()
{
    // The sequence comes from a 2-bit field, so it cannot reach past the four rows.
    GainControlWindows const& windows = GAIN_CONTROL_WINDOWS[window_sequence_];
    unsigned int const max_band = readBits(reader_, 2);
    for (unsigned int bd = 1; bd <= max_band; ++bd) {
        for (unsigned int wd = 0; wd < windows.count; ++wd) {
            unsigned int const adjust_num = readBits(reader_, 3);
            unsigned int const locationBits = wd == 0 ? windows.firstLocationBits : windows.otherLocationBits;
            reader_.skipBits(adjust_num * (4 + locationBits)); // alevcode, aloccode
        }
    }
}

void ChannelStream::spectral_data()
{
    // Every band is a multiple of 4 coefficients wide, so no code word reaches from one band into the next.
    for (unsigned int g = 0; g < num_window_groups_; ++g) {
        for (unsigned int sfb = 0; sfb < max_sfb_; ++sfb) {
            unsigned int const sect_cb = sfb_cb_[g][sfb];
            // Noise and intensity bands have no coefficients in the stream. What passes is 1 to
            // 11, hence the index less one below.
            if (sect_cb == ZERO_HCB || sect_cb > ESC_HCB)
                continue;
            SpectrumCodebook const& codebook = SPECTRUM_CODEBOOKS[sect_cb - 1];
            // A group codes the band for all its windows together: a width of 4 in a group of 3
            // windows gives 12 coefficients, which are 3 code words of dimension 4.
            unsigned int const coefficients = (swb_offset_[sfb + 1] - swb_offset_[sfb]) * window_group_length_[g];
            for (unsigned int k = 0; k < coefficients; k += codebook.dimension)
                skipSpectralValues(reader_, codebook);
        }
    }
}

} // namespace Quorvel::Essence::MPEG::AAC
