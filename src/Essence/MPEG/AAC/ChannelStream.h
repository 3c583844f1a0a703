#pragma once

#include <Quorvel/DataIO/MemoryBitReader.h>
#include <Quorvel/Essence/MPEG/AAC/Tables.h>

#include <array>
#include <cstdint>
#include <span>

namespace Quorvel::Essence::MPEG::AAC {

/// Passes over the individual_channel_stream() of one channel, or of the two that share a window, and keeps what
/// decides the length of the syntax that follows. The functions that answer a bool answer false for damaged syntax.
class ChannelStream {
public:
    ChannelStream(DataIO::MemoryBitReader& reader, SamplingFrequency const& frequency)
        : reader_(reader),
          frequency_(frequency)
    {
    }

    [[nodiscard]] bool ics_info(bool common_window);
    [[nodiscard]] bool individual_channel_stream(bool common_window);

    /// The number of scale factor bands in all window groups together.
    unsigned int bandCount() const { return num_window_groups_ * max_sfb_; }
    /// The number of those bands whose codebook is not ZERO_HCB.
    unsigned int codedBandCount() const;

private:
    static constexpr unsigned int SHORT_WINDOW_COUNT = 8;
    static constexpr unsigned int MAX_BANDS = 64; // max_sfb has at most 6 bits

    bool hasShortWindows() const;
    void scalefactor_bands_and_grouping(unsigned int scale_factor_grouping);
    void ltp_data();
    [[nodiscard]] bool section_data();
    void scale_factor_data();
    void pulse_data();
    void tns_data();
    void gain_control_data();
    void spectral_data();

    DataIO::MemoryBitReader& reader_;
    SamplingFrequency const& frequency_;
    unsigned int window_sequence_ = 0;
    unsigned int max_sfb_ = 0;
    unsigned int num_window_groups_ = 1;
    std::array<unsigned int, SHORT_WINDOW_COUNT> window_group_length_{};
    std::span<std::uint16_t const> swb_offset_;
    std::array<std::array<std::uint8_t, MAX_BANDS>, SHORT_WINDOW_COUNT> sfb_cb_{};
};

/// Reads one code word and answers its index.
unsigned int decode_huffman(DataIO::MemoryBitReader& reader, Codebook codebook);

} // namespace Quorvel::Essence::MPEG::AAC
