/*
 * Writes H.264 syntax elements by hand and lets the library's parsers load them, to check single
 * fields, the bytes given back and the messages of failures. Most tests put their bits into a
 * `Payload`, which makes a NAL unit of them and leaves a reader just behind its header, ready for
 * the parser under test. The bits have to come in the order of the standard's syntax, since one
 * wrong width shifts all that follows. Many tests therefore check an element near the end, which
 * comes out right only if those before it were read in full.
 */
#include "Streams.h"

#include <Quorvel/Essence/MPEG/AVC/AVCBitSliceReader.h>
#include <Quorvel/Essence/MPEG/AVC/PictureTimingSEIMessage.h>
#include <Quorvel/Essence/MPEG/AVC/SliceLayers.h>
#include <Support/Failure.h>
#include <Support/Slices.h>

#include <gmock/gmock.h>

// These tests cover the syntax that libx264 never writes. The analyzer's tests cover the rest.

namespace Quorvel::Tests::AVC {
namespace {

using namespace Essence::MPEG::AVC;
using namespace std::string_literals;
using testing::EndsWith;

/// A reader that stands behind the header of a NAL unit, which another NAL unit follows.
struct Payload {
    // The first five bytes dropped are the start code and the header byte, which the reader gets
    // again without the start code. The delimiter behind them gives the unit an end. Pieces of
    // three bytes make elements run across the borders between pieces.
    Payload(int headerByte, Bits const& bits, std::size_t pieceSize = 3)
        : bytes(nalUnit(headerByte, bits).substr(5)),
          reader(inPieces(static_cast<char>(headerByte) + bytes + delimiter(), pieceSize))
    {
        header.load(reader);
    }

    // This must be declared before `reader`, whose initializer uses it.
    std::string bytes;
    AVCBitSliceReader reader;
    NalUnitHeader header;
};

TEST(AVCBitSliceReader, DropsEmulationPreventionBytesAndKeepsThemInTheRawBytes)
{
    // The first two 3s each follow two zeros and are dropped. The third follows a single zero and
    // is data, so the 12 raw bytes leave 10, enough for two reads of 40 bits.
    std::string const raw = "\0\0\3\0\0\3\1\0\3\0\0\4"s;
    AVCBitSliceReader reader(inPieces(raw, 2));
    EXPECT_EQ(reader.readUnsigned(40), 0x00'00'00'00'01u);
    EXPECT_EQ(reader.readUnsigned(40), 0x00'03'00'00'04u);
    EXPECT_EQ(reader.emulationPreventionBytesDiscarded(), 2u);
    DataIO::Chain consumed;
    reader.readCache(consumed);
    EXPECT_EQ(bytesOf(consumed), raw);
}

TEST(AVCBitSliceReader, RefusesWhatNoNalUnitHolds)
{
    // Both inputs below are long enough for 32 bits, so the failures come from the values of the
    // bytes and not from the end of the data.
    auto const failureAt = [](std::string const& bytes) {
        return failureOf([&] { AVCBitSliceReader(inPieces(bytes)).skipBits(32); });
    };
    EXPECT_THAT(failureAt("\7\0\0\1"s), EndsWith(L"invalid three-byte sequence inside a NAL unit at offset 4"));
    EXPECT_THAT(failureAt("\0\0\3\4\5"s), EndsWith(L"Unexpected byte value after emulation_prevention_three_byte"));

    AVCBitSliceReader reader(inPieces("\0\0\1"s));
    reader.skipBits(16);
    // Without this call the byte 1 would follow two zeros and be refused as a start code.
    reader.releaseCache();
    EXPECT_EQ(reader.readUnsigned(8), 1u) << "The zero bytes before releaseCache do not count.";
}

TEST(AVCSequenceParameterSet, ReadsScalingListsOrderCountCyclesAndTheVCLHRD)
{
    Bits bits;
    bits.u(8, 244).u(8, 0x10).u(8, 51).ue(32);           // profile, constraint_set3_flag, level, identifier
    bits.ue(3).flag(true).ue(2).ue(4).flag(false);       // 4:4:4 in separate planes, with 10 and 12 bits
    bits.flag(true);                                     // seq_scaling_matrix_present_flag
    // A list starts from the scale 8, and each delta is added to the last scale. Here 8 - 8 = 0
    // comes at once, which selects the default list.
    bits.flag(true).se(-8);                              // The first list is the default one.
    // The scales are 8 + 2 = 10 and 10 + 5 = 15. Then 15 - 15 = 0 ends the deltas, and the rest of
    // the list repeats 15.
    bits.flag(true).se(2).se(5).se(-15);                 // The second has 10, and then 15 up to its end.
    // The nine zero bits leave out the third to the eleventh list. 4:4:4 video has twelve, so this
    // one is the last of the 8x8 lists.
    bits.u(9, 0).flag(true).se(1).se(-9);                // The twelfth has 9 throughout.
    bits.ue(0).ue(1).flag(false).se(-1).se(1);           // frame_num, order count type 1 and its offsets
    bits.ue(2).se(4).se(-6);                             // offset_for_ref_frame
    // 65535 is the largest value of a 16-bit field, and its code is 33 bits long: 16 zeros and
    // then 65536 in 17 bits.
    bits.ue(4).flag(false).ue(65535).ue(8);              // references, gaps, width, height
    bits.flag(true).flag(true).flag(false).flag(true);   // frames only, direct_8x8, no cropping, VUI
    bits.flag(false).flag(true).flag(true).flag(false);  // no aspect ratio, overscan, no signal type
    bits.flag(true).ue(2).ue(3).flag(false).flag(false); // chroma location, no timing, no NAL HRD
    bits.flag(true).ue(1).u(4, 1).u(4, 2);               // The VCL HRD has two schedules.
    // Each schedule has a rate, a size and a flag. Three lengths of 5 bits follow, and then
    // time_offset_length 7.
    bits.ue(10).ue(11).flag(false).ue(20).ue(21).flag(true).u(15, 0).u(5, 7);
    bits.flag(true).flag(true).flag(false); // low delay, pic_struct, no restriction
    Payload payload(0x67, bits);
    SequenceParameterSet sps;
    sps.load(payload.reader);

    EXPECT_TRUE(sps.constraint_set3_flag);
    // The planes are coded separately, so the array type is 0 although chroma_format_idc is 3.
    EXPECT_EQ(sps.chromaArrayType(), 0);
    SeqScalingMatrix const& matrix = *sps.highProfileOnlyData->seqScalingMatrix;
    EXPECT_TRUE(matrix.list4x4.at(0).useDefaultScalingMatrixFlag);
    EXPECT_FALSE(matrix.list4x4.at(1).useDefaultScalingMatrixFlag);
    EXPECT_EQ(matrix.list4x4.at(1).scalingList.front(), 10);
    EXPECT_EQ(matrix.list4x4.at(1).scalingList.back(), 15);
    EXPECT_THAT(matrix.list8x8.at(5).scalingList, testing::Each(9));
    EXPECT_EQ(sps.picOrderCntType1Data->offset_for_ref_frame.at(1).data(), -6);
    EXPECT_EQ(sps.pic_width_in_mbs_minus1.data(), 65535);
    VUIParameters const& vui = *sps.vuiParameters;
    EXPECT_EQ(vui.chroma_sample_loc_type_bottom_field.data(), 3);
    EXPECT_EQ(vui.vclHrdParameters->schedSelIdxData.at(1).cpb_size_value_minus1.data(), 21u);
    EXPECT_EQ(vui.vclHrdParameters->time_offset_length.data(), 7);
    EXPECT_TRUE(vui.low_delay_hrd_flag && vui.pic_struct_present_flag && !vui.bitstreamRestrictionData);
    // The set gives back the bytes it was read from. The stop bit either shares the last of them
    // or takes one more byte, so at most one may be left.
    EXPECT_EQ(bytesOf(sps), payload.bytes.substr(0, sps.size()));
    EXPECT_LE(payload.bytes.size() - sps.size(), 1u);
}

/// Loads a PPS with three slice groups, whose map `writeMap` writes, and with chroma_qp_index_offset 12.
PictureParameterSet ppsWithSliceGroups(int mapType, std::function<void(Bits&)> const& writeMap)
{
    Bits bits;
    // The value 2 stands for three slice groups, and each `writeMap` has to supply as many entries
    // as its map type asks for.
    writeMap(bits.ue(0).ue(0).u(2, 0).ue(2).ue(mapType));
    bits.ue(0).ue(0).u(3, 0).se(-26).se(0).se(12).u(3, 0);
    Payload payload(0x68, bits);
    PictureParameterSet pps;
    pps.load(payload.reader);
    // This element stands behind the map, so it is 12 only if the parser took exactly the bits of
    // the map.
    EXPECT_EQ(pps.chroma_qp_index_offset.data(), 12) << "map type " << mapType;
    return pps;
}

TEST(AVCPictureParameterSet, ReadsEachKindOfSliceGroupMap)
{
    auto const interleaved = ppsWithSliceGroups(0, [](Bits& bits) { bits.ue(5).ue(6).ue(7); });
    EXPECT_EQ(interleaved.sliceGroupData->interleavedData->run_length_minus1.at(2).data(), 7u);
    ppsWithSliceGroups(1, [](Bits&) {});
    // Two rectangles are given for three groups, because the last group takes what is left over.
    auto const foreground = ppsWithSliceGroups(2, [](Bits& bits) { bits.ue(1).ue(2).ue(3).ue(4); });
    EXPECT_EQ(foreground.sliceGroupData->foregroundAndLeftoverData->groups.at(1).bottom_right.data(), 4);
    auto const wipe = ppsWithSliceGroups(5, [](Bits& bits) { bits.flag(true).ue(9); });
    EXPECT_EQ(wipe.sliceGroupData->changingData->slice_group_change_rate_minus1.data(), 9);
    // The map has 2 + 1 = 3 units, and each identifier takes 2 bits, as needed to tell three
    // groups apart.
    auto const listed = ppsWithSliceGroups(6, [](Bits& bits) { bits.ue(2).u(2, 0).u(2, 1).u(2, 2); });
    EXPECT_EQ(listed.sliceGroupData->explicitAssignmentData->slice_group_id.at(2).data(), 2);
    EXPECT_EQ(failureOf([] { ppsWithSliceGroups(7, [](Bits&) {}); }),
        L"InvalidFormat: Unexpected value for slice_group_map_type.");
}

/// Returns an SPS of frames with 4 bits of frame_num and no order count in the slice header.
SequenceParameterSet plainSPS()
{
    // Slices written for this set must have a frame_num of 4 bits and neither field flags nor an
    // order count.
    SequenceParameterSet sps;
    sps.frame_mbs_only_flag.data() = true;
    sps.pic_order_cnt_type.data() = 2;
    return sps;
}

TEST(AVCSliceHeader, ReadsTheReferencePartsOfAnExtensionSlice)
{
    PictureParameterSet pps;
    // These two settings make the slice header carry a weight table and redundant_pic_cnt, so the
    // bits below have to contain both.
    pps.weighted_bipred_idc.data() = 1;
    pps.redundant_pic_cnt_present_flag.data() = true;
    Bits bits;
    bits.ue(0).ue(6).ue(0).u(4, 9).ue(3);   // A B slice has frame_num 9 and redundant_pic_cnt 3.
    bits.flag(true).flag(true).ue(0).ue(1); // It has one and two references.
    bits.flag(true).ue(4).ue(7).ue(3);      // List 0 is modified by a view index,
    bits.flag(true).ue(2).ue(5).ue(3);      // and list 1 by a long-term number.
    bits.ue(5).ue(6).u(2, 0).u(2, 0);       // The first two references have no weights.
    // The second reference of list 1 has luma weight 1 and offset 2, then 3 and 4 for the first
    // chroma component and 5 and -6 for the second.
    bits.flag(true).se(1).se(2).flag(true).se(3).se(4).se(5).se(-6);
    bits.flag(true).ue(1).ue(8).ue(3).ue(9).ue(2).ue(5).ue(0); // The marking has the operations 1, 3 and 5.
    bits.se(-7);                                               // slice_qp_delta
    Payload payload(0x34, bits);
    SliceHeader slice;
    slice.load(payload.reader, payload.header, plainSPS(), pps);

    EXPECT_EQ(slice.redundant_pic_cnt.data(), 3);
    // The closing operation 3 is kept as an entry, so one modification makes two.
    EXPECT_EQ(slice.refPicListMVCModification.l0.size(), 2u);
    EXPECT_EQ(slice.refPicListMVCModification.l0.at(0).abs_diff_view_idx_minus1.data(), 7);
    EXPECT_EQ(slice.refPicListMVCModification.l1.at(0).long_term_pic_num.data(), 5);
    EXPECT_EQ(slice.predWeightTable->l1.at(1).chroma_offset[1].data(), -6);
    // Operations 1 and 3 both carry this element, with 8 and then 9, and the field holds the later
    // one.
    EXPECT_EQ(slice.decRefPicMarking->difference_of_pic_nums_minus1.data(), 9);
    EXPECT_EQ(slice.slice_qp_delta.data(), -7);
}

TEST(AVCSliceHeader, SizesTheChangeCycleByThePicture)
{
    struct Case {
        std::uint16_t widthMinus1, heightMinus1, rateMinus1;
        unsigned int bits;
    };
    // The cycle takes Ceil(Log2(size / rate + 1)) bits. 11 * 9 = 99 units at rate 1 give 100 and
    // so 7 bits, and 22 * 18 = 396 at rate 2 give 199 and so 8. In the third case 3 / 2 + 1 = 2.5
    // needs 2 bits, where a division rounded down would give 1. In the last, 2^32 units need 33
    // bits, more than 32-bit arithmetic can hold.
    for (auto const [width, height, rate, cycleBits] :
        {Case{10, 8, 0, 7}, Case{21, 17, 1, 8}, Case{2, 0, 1, 2}, Case{65535, 65535, 0, 33}}) {
        SequenceParameterSet sps = plainSPS();
        sps.pic_width_in_mbs_minus1.data() = width;
        sps.pic_height_in_map_units_minus1.data() = height;
        auto const pps = ppsWithSliceGroups(4, [rate = rate](Bits& bits) { bits.flag(false).ue(rate); });
        // Partition A of an SP slice has sp_for_switch_flag and slice_qs_delta before the cycle, and slice_id behind
        // it.
        Payload payload(0x02, Bits().ue(0).ue(3).ue(0).u(4, 0).u(2, 0).se(0).flag(true).se(2).u(cycleBits, 3).ue(77));
        SliceDataPartitionALayer layer;
        layer.load(payload.reader, payload.header, sps, pps);
        EXPECT_EQ(layer.sliceHeader.slice_group_change_cycle.data(), 3u) << cycleBits << " bits";
        // slice_id directly follows the cycle, so a wrong width would spoil it even if the cycle
        // looked right.
        EXPECT_EQ(layer.slice_id.data(), 77u) << cycleBits << " bits";
    }
}

TEST(AVCSliceHeader, LocatesTheIDRPicId)
{
    Payload payload(0x65, Bits().ue(0).ue(7).ue(0).u(4, 0).ue(300).u(2, 0).se(0));
    SliceHeader slice;
    slice.load(payload.reader, payload.header, plainSPS(), PictureParameterSet());
    EXPECT_EQ(slice.idrPicIdData->idr_pic_id.data(), 300);
    // The offset counts from the header byte of the NAL unit, which has 8 bits. The elements
    // before idr_pic_id take 1 + 7 + 1 + 4 = 13 more.
    EXPECT_EQ(slice.idrPicIdData->byteOffset * 8 + slice.idrPicIdData->bitOffset, 8u + 13u);
}

TEST(AVCSliceHeader, RefusesUnknownSetsAndOperations)
{
    SPSMap spsMap;
    PPSMap ppsMap;
    // The same slice is loaded anew each time while the maps fill up, so each call gets one step
    // further. The payload is rebuilt because loading uses up its reader.
    auto const failure = [&] {
        Payload payload(0x41, Bits().ue(0).ue(7).ue(0).u(4, 0).flag(true).ue(7));
        return failureOf([&] { SliceHeader().load(payload.reader, payload.header, spsMap, ppsMap); });
    };
    EXPECT_THAT(failure(), EndsWith(L"Did not receive PictureParameterSet referred by pic_parameter_set_id."));
    ppsMap[0].reset(new PictureParameterSet);
    EXPECT_THAT(failure(), EndsWith(L"Did not receive SequenceParameterSet referred by seq_parameter_set_id."));
    spsMap[0].reset(new SequenceParameterSet(plainSPS()));
    EXPECT_THAT(failure(), EndsWith(L"Unexpected value for memory_management_control_operation."));
}

TEST(AVCSEI, PassesOverPayloadsAndReadsPictureTiming)
{
    VUIParameters vui;
    vui.vcl_hrd_parameters_present_flag.data() = true;
    vui.pic_struct_present_flag.data() = true;
    vui.vclHrdParameters.reset(new HRDParameters);
    vui.vclHrdParameters->cpb_removal_delay_length_minus1.data() = 23;
    vui.vclHrdParameters->time_offset_length.data() = 3;

    // The user data of 300 bytes needs emulation prevention in its midst, and across its end.
    Bits bits;
    // The size is 255 + 45 = 300, and inserted bytes do not count towards it. The seven zeros get
    // three of them, and the two at the end get one because the next message starts with a 1.
    bits.u(8, 5).u(8, 255).u(8, 45).append(std::string(200, 'x') + std::string(7, 0) + std::string(91, 1) + "\0\0"s);
    bits.u(8, 1).u(8, 14).u(24, 2).u(1, 1).u(4, 3); // The picture timing has delays, and pic_struct 3.
    bits.flag(true).u(8, 0).flag(true).u(2, 0).u(8, 24).u(6, 59).u(6, 58).u(5, 23).u(3, 5);
    // The delays and pic_struct take 29 bits, and the two timestamps 40 and 31. These 100 bits
    // fill 13 bytes after the alignment, and 0xFF is the fourteenth. The parser has to pass over
    // it to find the next message.
    bits.flag(true).u(11, 0).u(8, 7).flag(true).u(6, 30).flag(false).u(3, 1).align().u(8, 0xFF);
    bits.u(8, 6).u(8, 1).u(8, 0xC4); // This is a recovery point.
    for (std::size_t const pieceSize : {1, 5, 1000}) {
        Payload payload(0x06, bits, pieceSize);
        SupplementalEnhancementInformation sei;
        sei.load(payload.reader, &vui);
        ASSERT_EQ(sei.messages.size(), 3u);
        EXPECT_EQ(sei.messages[0].payloadSize, 300u);
        EXPECT_EQ(sei.messages[2].type, AbstractSEIPayloadMessage::RECOVERY_POINT);
        auto const& timing = dynamic_cast<PictureTimingSEIMessage const&>(*sei.messages[1].payload.message);
        EXPECT_EQ(timing.cpb_removal_delay.data(), 2u);
        EXPECT_EQ(timing.clockTimestamps.at(0).hours_value.data(), 23);
        EXPECT_EQ(timing.clockTimestamps.at(1).seconds_value.data(), 30);
        EXPECT_EQ(timing.clockTimestamps.at(1).time_offset.data(), 1u);
        // The messages end on a byte border, so the stop bit has a byte of its own. All else, with
        // the emulation prevention bytes, must come back unchanged.
        EXPECT_EQ(bytesOf(sei) + "\x80", payload.bytes);
    }
}

TEST(AVCSEI, RefusesBadMessages)
{
    VUIParameters vui;
    // Without an HRD there are no delays, so pic_struct is the first 4 bits of the message, and
    // 0x90 gives 9.
    vui.pic_struct_present_flag.data() = true;
    struct Case {
        char const* name;
        std::string message;
        wchar_t const* failure;
    };
    // Type 256 is written as 255 + 1. The size 3 in the fourth case has only the x and the stop
    // byte to draw on, so it reaches one byte into the next start code. With the size 0x7F the
    // reader goes on to the third zero of that start code, the eighth byte after five of header,
    // type, size, x and stop byte.
    Case const cases[] = {
        {"type 22", "\x16\1x", L"Unexpected SEI Payload Type."},
        {"type 256", "\xFF\1\1x", L"Unexpected SEI Payload Type."},
        {"pic_struct 9", "\1\1\x90", L"Unexpected/Reserved value for pic_struct."},
        {"one byte too long", "\6\3x", L"An SEI message was larger than expected."},
        {"far too long", "\6\x7Fx", L"inside a NAL unit at offset 8"},
    };
    for (auto const& [name, message, failure] : cases) {
        Payload payload(0x06, Bits().append(message));
        EXPECT_THAT(
            failureOf([&] { SupplementalEnhancementInformation().load(payload.reader, &vui); }), EndsWith(failure))
            << name;
    }
}

} // namespace
} // namespace Quorvel::Tests::AVC
