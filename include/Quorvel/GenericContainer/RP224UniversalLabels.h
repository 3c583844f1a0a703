#pragma once

#include <cstdint>

namespace Quorvel::Types {
class UniversalLabel;
}

namespace Quorvel::GenericContainer {

/// Tells what the essence container labels of SMPTE RP 224 say about the essence and its wrapping.
class RP224UniversalLabels {
public:
    enum EssenceKind : std::uint32_t {
        ESSENCE_UNKNOWN = 0,
        ESSENCE_AAC_ADIF = 1,
        ESSENCE_AAC_ADTS = 2,
        ESSENCE_AAC_LATM_LOAS = 3,
        ESSENCE_ACES = 4,
        /// The samples are stored as those of BWF.
        ESSENCE_AES3 = 5,
        ESSENCE_ALAW = 6,
        ESSENCE_ANC = 7,
        ESSENCE_AVC_BYTE_STREAM = 8,
        ESSENCE_AVC_NAL_STREAM = 9,
        ESSENCE_BWF = 10,
        ESSENCE_D10 = 11,
        ESSENCE_D11 = 12,
        ESSENCE_PELLUX_UNCOMPRESSED = 13,
        ESSENCE_DV = 14,
        ESSENCE_ENCRYPTED = 15,
        ESSENCE_GENERIC_DATA = 16,
        ESSENCE_HDV = 17,
        ESSENCE_JPEG2000 = 18,
        /// These are MPEG video, MPEG-4 visual and MPEG audio. The class of the descriptor and its PictureEssenceCoding
        /// tell which.
        ESSENCE_MPEG_ES = 19,
        ESSENCE_MPEG_PES = 20,
        ESSENCE_MPEG_PS = 21,
        ESSENCE_MPEG_TS = 22,
        ESSENCE_PRORES = 23,
        ESSENCE_UNCOMPRESSED = 24,
        ESSENCE_VBI = 25,
        ESSENCE_VC1 = 26,
        ESSENCE_VC3 = 27,
    };

    enum WrapKind : std::uint32_t {
        WRAP_FRAME = 0,
        WRAP_CLIP = 1,
        /// The wrapping is custom, by line or by stripe, or the label does not tell.
        WRAP_OTHER = 2,
    };

    struct EssenceContainerInfo {
        EssenceKind essenceKind = ESSENCE_UNKNOWN;
        WrapKind wrapKind = WRAP_OTHER;

        bool operator==(EssenceContainerInfo const&) const = default;
    };

    /// A label of no known mapping gives ESSENCE_UNKNOWN and WRAP_OTHER. Throws InvalidValue for a label that names a
    /// wrapping which its mapping does not have.
    static EssenceContainerInfo essenceContainerInfo(Types::UniversalLabel const& label);
};

} // namespace Quorvel::GenericContainer
