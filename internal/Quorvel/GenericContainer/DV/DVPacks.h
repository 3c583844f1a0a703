#pragma once

#include <Quorvel/GenericContainer/DV/ChannelFrame.h>
#include <Quorvel/Utils/BitField.h>

#include <cstddef>
#include <cstdint>

/// The syntax of the header block, and of the packs that have a fixed place in the first DIF sequence of a channel
/// frame (IEC 61834, SMPTE 314M and SMPTE 370M). Each structure is made from the block or the frame that holds it.
namespace Quorvel::GenericContainer::DV {

struct HeaderBlock {
    /// The place of TF1 in the bytes of the block.
    static constexpr std::size_t TF1_BYTE = 5;
    static constexpr std::uint8_t TF1_BIT = 0x80;

    HeaderBlock() = default;
    explicit HeaderBlock(DIFBlock block);

    /// The two flags that number the DIF channel.
    Utils::Flag FSC;
    Utils::Flag FSP;
    /// The flag is set for 625/50 and clear for 525/60.
    Utils::Flag DSF;
    /// The application IDs of the track, the audio, the video and the subcode.
    Utils::BitField<std::uint8_t, 3> APT;
    Utils::BitField<std::uint8_t, 3> AP1;
    Utils::BitField<std::uint8_t, 3> AP2;
    Utils::BitField<std::uint8_t, 3> AP3;
    /// These flags are set when the audio, the video with its VAUX, or the subcode is not valid.
    Utils::Flag TF1;
    Utils::Flag TF2;
    Utils::Flag TF3;
};

struct TimecodePack {
    static constexpr std::uint8_t HEADER = 0x13;

    /// Two BCD digits.
    struct Digits {
        Utils::BitField<std::uint8_t, 3> tens;
        Utils::BitField<std::uint8_t, 4> units;

        bool isAtMost(int maximumTens) const { return tens <= maximumTens && units <= 9; }
        std::uint8_t value() const { return static_cast<std::uint8_t>(10 * tens + units); }
    };

    explicit TimecodePack(ChannelFrame const& frame);

    Utils::BitField<std::uint8_t, 8> packHeader;
    /// The drop-frame flag.
    Utils::Flag DF;
    Digits frames;
    Digits seconds;
    Digits minutes;
    Digits hours;
};

struct VAUXSourcePack {
    explicit VAUXSourcePack(ChannelFrame const& frame);

    /// The video signal type.
    Utils::BitField<std::uint8_t, 5> STYPE;
};

struct VAUXSourceControlPack {
    /// The values of DISP. The last is defined by IEC 61834 alone.
    enum DisplayMode : std::uint8_t { DISP_4_3 = 0b000, DISP_16_9 = 0b010, DISP_16_9_FULL_FORMAT = 0b111 };
    /// The place of the block that holds this pack.
    static constexpr std::size_t BLOCK = 5;

    explicit VAUXSourceControlPack(ChannelFrame const& frame);

    /// Writes DISP into the bytes of the block that holds this pack.
    static void writeDisplayMode(std::uint8_t* block, DisplayMode mode);

    Utils::BitField<std::uint8_t, 3> DISP;
    /// The flag is set for interlaced pictures.
    Utils::Flag IL;
};

/// The VAUX binary group pack, in whose user bits a camera in native mode states the rate of its pictures.
struct NativeModePack {
    explicit NativeModePack(ChannelFrame const& frame);

    /// The pack has the right header and check byte.
    bool isValid = false;
    /// The flag is clear when the rate is 1000/1001 of `picturesPerSecond`.
    Utils::Flag wholeRate;
    /// The flag is set when the pack leaves the rate to the host.
    Utils::Flag rateFromHost;
    /// Both bits are set in native mode.
    Utils::BitField<std::uint8_t, 2> mode;
    int picturesPerSecond = 0;
};

struct AAUXSourcePack {
    explicit AAUXSourcePack(ChannelFrame const& frame);

    /// The number of samples beyond the least that a frame has.
    Utils::BitField<std::uint8_t, 6> AF_SIZE;
    /// The number of audio channels in a block, less one.
    Utils::BitField<std::uint8_t, 2> CHN;
    /// The flag is set for a 50 Hz system. The top bit of STYPE, which follows it, counts as it does.
    Utils::BitField<bool, 2> is50Hz;
    /// The codes of the sampling rate and of the quantization.
    Utils::BitField<std::uint8_t, 3> SMP;
    Utils::BitField<std::uint8_t, 3> QU;
};

} // namespace Quorvel::GenericContainer::DV
