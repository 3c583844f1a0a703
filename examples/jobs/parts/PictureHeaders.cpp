/*
 * Finds out the type, display order and decoding properties of a coded picture from the bytes at
 * its start. The codec is fixed at construction, and read passes the packet to the MPEG-2 or the
 * H.264 branch, both of which walk from start code to start code until they reach a picture or
 * slice. State lasts from one call to the next: the decoder headers, the parameter sets that
 * slices name by number, and the order from which the next is counted. Pictures must therefore
 * come in stored order, or restart must be called before a jump.
 */
#include "PictureHeaders.h"

#include "EssenceTracks.h"
#include "Slices.h"

#include <Quorvel/Essence/MPEG/AVC/AVCBitSliceReader.h>

#include <algorithm>
#include <array>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::Essence::MPEG;
using Metadata::Structural::FileDescriptor;
using Packet = std::span<std::uint8_t const>;

namespace {

constexpr std::array<std::uint8_t, 3> START_CODE{0, 0, 1};

/// Returns the rest of the packet from its next start code on, behind the given number of bytes.
Packet fromStartCode(Packet packet, std::size_t behind)
{
    // Limiting the step keeps the iterator within the packet. If no start code follows, the result
    // is empty, which ends the loops of the callers.
    auto const start = packet.begin() + std::min(behind, packet.size());
    return {std::search(start, packet.end(), START_CODE.begin(), START_CODE.end()), packet.end()};
}

/// Loads a structure of H.264 from a NAL unit with its start code.
template <typename Load>
void load(Packet unit, Load load)
{
    AVC::AVCBitSliceReader reader(streamOf(unit.subspan(START_CODE.size())));
    AVC::NalUnitHeader header;
    header.load(reader);
    load(reader, header);
}

/// Tells whether an SEI NAL unit says that decoding can start with the picture behind it. With intra refresh, only
/// later pictures are whole.
bool hasRecoveryPoint(Packet sei)
{
    constexpr std::uint8_t CONTINUED = 0xFF, RECOVERY_POINT = 6;
    std::size_t at = START_CODE.size() + 1;
    // A number is a run of 0xFF bytes, each worth 255, plus the byte that ends it, so FF 05 is
    // 260. Each access is checked against the end, since the unit may be cut off.
    auto const readNumber = [&] {
        std::size_t number = 0;
        while (at < sei.size() && sei[at] == CONTINUED)
            number += sei[at++];
        return at < sei.size() ? number + sei[at++] : number;
    };
    // For 00 00 01 06 06 01 C4 80, reading begins at byte 4 with type 6 and size 1. The payload C4
    // has its top bit set, so the result is true. A message of another type is passed over by its
    // size.
    while (at + 2 < sei.size()) { // The last byte has the trailing bits.
        bool const isRecoveryPoint = readNumber() == RECOVERY_POINT;
        std::size_t const size = readNumber();
        if (isRecoveryPoint)
            return at < sei.size() && (sei[at] & 0x80) != 0; // The first bit of a recovery_frame_cnt of 0 is set.
        at += size;
    }
    return false;
}

} // namespace

PictureHeaders::PictureHeaders(FileDescriptor const* descriptor)
{
    using GenericContainer::RP224UniversalLabels;
    switch (containerInfoOf(descriptor).essenceKind) {
    case RP224UniversalLabels::ESSENCE_MPEG_ES:
    case RP224UniversalLabels::ESSENCE_D10:
        codec_ = isMPEG4(descriptor) ? Codec::OTHER : Codec::MPEG2;
        break;
    case RP224UniversalLabels::ESSENCE_AVC_BYTE_STREAM:
    case RP224UniversalLabels::ESSENCE_AVC_NAL_STREAM:
        codec_ = Codec::H264;
        break;
    default:
        break;
    }
}

PictureHeaders::PictureHeaders(std::wstring const& kind)
    : codec_(kind == L"m2v"    ? Codec::MPEG2
             : kind == L"h264" ? Codec::H264
                               : Codec::OTHER)
{
}

std::optional<PictureHeader> PictureHeaders::read(Packet packet)
{
    switch (codec_) {
    case Codec::MPEG2:
        return readMPEG2(packet);
    case Codec::H264:
        try {
            return readH264(packet);
        } catch (Exceptions::BaseException const&) {
            return std::nullopt; // The parameter sets are missing, or the headers are damaged.
        }
    default:
        return std::nullopt;
    }
}

/// Goes on counting where a number of a few bits has wrapped around.
long long PictureHeaders::continueOrder(long long lowBits, long long range, PictureHeader const& picture)
{
    // Picks the number with these low bits that lies nearest to the previous one. With a range of
    // 32 and a previous order of 30, low bits of 2 have the distance 4 and give 34, while 28 has
    // the distance 30, which counts as -2 and gives 28. The second modulo makes negative
    // remainders positive.
    long long order = lowBits;
    if (previousOrder_ && !picture.startsSequence) {
        long long const distance = ((lowBits - *previousOrder_) % range + range) % range;
        order = *previousOrder_ + (distance <= range / 2 ? distance : distance - range); // H.264, 8.2.1.1
    }
    // Only reference pictures move the base, so an order counted for a B picture in between does
    // not shift those that follow.
    if (picture.isReference)
        previousOrder_ = order;
    return order;
}

std::optional<PictureHeader> PictureHeaders::readMPEG2(Packet packet)
{
    enum : std::uint8_t { PICTURE = 0x00, SEQUENCE_HEADER = 0xB3, GROUP = 0xB8 };
    constexpr std::size_t HEADER_SIZE = 8;
    PictureHeader picture;
    Packet sequenceHeader;
    for (Packet unit = fromStartCode(packet, 0); unit.size() >= HEADER_SIZE; unit = fromStartCode(unit, 3)) {
        std::uint8_t const code = unit[3];
        if (code == SEQUENCE_HEADER)
            sequenceHeader = unit;
        // Copies all from the sequence header up to this unit, so extensions in between come
        // along. Emptying the view keeps a picture header behind a group header from copying
        // again.
        if ((code == GROUP || code == PICTURE) && !sequenceHeader.empty()) {
            decoderHeaders_.assign(sequenceHeader.begin(), unit.begin());
            sequenceHeader = {};
            picture.hasDecoderHeaders = true;
        }
        if (code == GROUP) {
            picture.startsSequence = true;
            picture.isClosed = unit[7] & 0x40;
        }
        if (code == PICTURE) {
            constexpr int P_PICTURE = 2, B_PICTURE = 3;
            // Ten bits of temporal reference come first, then three of type. The bytes 00 D0 give
            // the reference 3 and type 2, a P picture. The reference is doubled to count fields,
            // so its order is 6 and the range doubles as well.
            int const type = unit[5] >> 3 & 7;
            picture.type = type == P_PICTURE   ? PictureHeader::P
                           : type == B_PICTURE ? PictureHeader::B
                                               : PictureHeader::I;
            picture.isReference = picture.type != PictureHeader::B;
            picture.startsDecoding = picture.type == PictureHeader::I;
            picture.order = continueOrder(2 * (unit[4] << 2 | unit[5] >> 6), 2 * 1024, picture);
            return picture;
        }
    }
    return std::nullopt;
}

std::optional<PictureHeader> PictureHeaders::readH264(Packet packet)
{
    PictureHeader picture;
    Packet unit = fromStartCode(packet, 0);
    while (unit.size() > START_CODE.size()) {
        int const type = unit[START_CODE.size()] & 0x1F;
        if (type == AVC::NAL_SLICE || type == AVC::NAL_IDR_SLICE || type == AVC::NAL_SLICE_DATA_PARTITION_A)
            return readSlice(unit, picture) ? std::optional(picture) : std::nullopt;
        Packet const next = fromStartCode(unit, START_CODE.size());
        if (type == AVC::NAL_SEI)
            picture.startsDecoding = picture.startsDecoding || hasRecoveryPoint(unit.first(unit.size() - next.size()));
        if (type == AVC::NAL_SEQUENCE_PARAMETER_SET || type == AVC::NAL_PICTURE_PARAMETER_SET) {
            // The first parameter set of a picture drops those kept from earlier ones. Further
            // sets of the same picture are added behind it.
            if (!picture.hasDecoderHeaders)
                decoderHeaders_.clear();
            picture.hasDecoderHeaders = true;
            decoderHeaders_.insert(decoderHeaders_.end(), unit.begin(), next.begin());
            readParameterSet(unit.first(unit.size() - next.size()));
        }
        unit = next;
    }
    return std::nullopt;
}

void PictureHeaders::readParameterSet(Packet unit)
{
    // A set replaces an earlier one with the same number. The others stay, so that later pictures
    // can do without sets of their own.
    load(unit, [&](DataIO::BitSliceReader& reader, AVC::NalUnitHeader const& header) {
        if (header.data.nal_unit_type == AVC::NAL_SEQUENCE_PARAMETER_SET) {
            Templates::SharedPtr<AVC::SequenceParameterSet> const set(new AVC::SequenceParameterSet);
            set->load(reader);
            sequenceParameterSets_[set->seq_parameter_set_id] = set;
        } else {
            Templates::SharedPtr<AVC::PictureParameterSet> const set(new AVC::PictureParameterSet);
            set->load(reader);
            pictureParameterSets_[set->pic_parameter_set_id] = set;
        }
    });
}

bool PictureHeaders::readSlice(Packet unit, PictureHeader& picture)
{
    constexpr std::size_t HEADER_SIZE = 4096;
    AVC::SliceHeader slice;
    load(unit.first(std::min(unit.size(), HEADER_SIZE)),
        [&](DataIO::BitSliceReader& reader, AVC::NalUnitHeader const& header) {
            slice.load(reader, header, sequenceParameterSets_, pictureParameterSets_);
            picture.isReference = header.data.nal_ref_idc != 0;
            picture.startsSequence = picture.isClosed = header.data.nal_unit_type == AVC::NAL_IDR_SLICE;
            picture.startsDecoding = picture.startsDecoding || picture.isClosed;
        });
    picture.type = slice.isIntra() ? PictureHeader::I : slice.isBiPredictive() ? PictureHeader::B : PictureHeader::P;
    auto const& parameters = *pictureParameterSets_.at(slice.pic_parameter_set_id);
    auto const& sequence = *sequenceParameterSets_.at(parameters.seq_parameter_set_id);
    constexpr int STORED_ORDER = 2;
    if (sequence.pic_order_cnt_type == STORED_ORDER) {
        // Here display order equals stored order, so the number just goes up by 2: 0, 2, 4. Every
        // picture moves the base, not only reference pictures as in continueOrder.
        picture.order = picture.startsSequence || !previousOrder_ ? 0 : *previousOrder_ + 2;
        previousOrder_ = picture.order;
        return true;
    }
    if (!slice.picOrderCntType0Data)
        return false;
    long long const range = 16LL << sequence.picOrderCntType0Data->log2_max_pic_order_cnt_lsb_minus4;
    // The field offset is added only after continueOrder has stored its base, so it does not carry
    // over to later pictures. The earlier field counts: an order of 8 with an offset of -1 gives
    // 7, with 1 it stays 8.
    picture.order = continueOrder(slice.picOrderCntType0Data->pic_order_cnt_lsb, range, picture) +
                    std::min(slice.picOrderCntType0Data->delta_pic_order_cnt_bottom.data(), 0);
    return true;
}

} // namespace Jobs
