/*
 * Produces H.264 byte streams in two ways, and runs streams through the analyzer. Ordinary streams
 * come from ffmpeg with libx264, while the others are put together bit by bit from parameter sets,
 * slices and SEI messages, each closed by `nalUnit`. The SPS and the slices that refer to it must
 * be given the same `Sequence`, because its fields decide which elements a slice header has and
 * how wide they are. The last functions run the analyzer and reduce its result to a failure text
 * or to one number per edit unit.
 */
#include "Streams.h"

#include <Support/Essence.h>
#include <Support/Failure.h>

namespace Quorvel::Tests::AVC {

namespace {

void writeVUI(Bits& bits, Sequence const& sequence)
{
    bits.flag(sequence.sampleWidth != 0); // aspect_ratio_info_present_flag
    if (sequence.sampleWidth != 0)
        bits.u(8, 255).u(16, sequence.sampleWidth).u(16, 1); // Extended_SAR, sar_width, sar_height
    bits.flag(false);                                        // overscan_info_present_flag
    bits.flag(sequence.fullRange.has_value());               // video_signal_type_present_flag
    if (sequence.fullRange)
        bits.u(3, 5).flag(*sequence.fullRange).flag(sequence.colour.has_value());
    // A colour needs `fullRange` as well, since the flag that announces these three bytes is
    // written only in the branch above.
    if (sequence.colour)
        bits.u(8, *sequence.colour).u(8, *sequence.colour).u(8, *sequence.colour);
    bits.flag(false);                   // chroma_loc_info_present_flag
    bits.flag(sequence.timeScale != 0); // timing_info_present_flag
    // A frame lasts two ticks, so the default values give 50 / (2 * 1) = 25 frames per second.
    if (sequence.timeScale != 0)
        bits.u(32, sequence.unitsInTick).u(32, sequence.timeScale).flag(true); // ..., fixed_frame_rate_flag
    bits.flag(sequence.hrdBitRateValueMinus1.has_value());                     // nal_hrd_parameters_present_flag
    if (sequence.hrdBitRateValueMinus1) {
        bits.ue(0).u(4, 2).u(4, 0); // cpb_cnt_minus1, bit_rate_scale, cpb_size_scale
        // With bit_rate_scale 2 the rate is (value + 1) * 2^(6 + 2), so a value of 999 means
        // 256000 bits per second. The 20 zero bits are four length fields of 5 bits.
        bits.ue(*sequence.hrdBitRateValueMinus1).ue(0).flag(false).u(20, 0);
    }
    bits.flag(false); // vcl_hrd_parameters_present_flag
    if (sequence.hrdBitRateValueMinus1)
        bits.flag(false);                      // low_delay_hrd_flag
    bits.flag(sequence.picStruct).flag(false); // pic_struct_present_flag, bitstream_restriction_flag
}

/// Writes intra macroblocks as raw samples whose value tells the pictures apart, and others as skipped.
void writeSliceData(Bits& bits, bool intra, int macroblocks, int orderCount)
{
    // A raw macroblock of 8-bit 4:2:0 video has 256 luma and 2 * 64 chroma samples, which makes
    // 384 bytes.
    constexpr int I_PCM = 25, SAMPLES = 384, MOST_WRITTEN = 4;
    if (!intra) {
        bits.ue(macroblocks); // mb_skip_run
        return;
    }
    // Four macroblocks fill a default 32x32 frame, and larger pictures are cut short to keep the
    // streams small. Order count 10 gives samples of 74. The value is never 0, so the samples need
    // no emulation prevention, but it repeats after 64 order counts.
    for (int i = 0; i < std::min(macroblocks, MOST_WRITTEN); ++i)
        bits.ue(I_PCM).align().append(std::string(SAMPLES, static_cast<char>(64 + orderCount % 64)));
}

template <typename Projection>
std::vector<int> ofEachUnit(Analysis const& analysis, Projection projection)
{
    std::vector<int> values;
    for (GenericContainer::EditUnit const& unit : analysis.units)
        values.push_back(projection(unit.index));
    return values;
}

} // namespace

std::string const& x264(std::string const& size, int frames, std::string const& options)
{
    // With one thread the output does not depend on the number of processor cores. The options
    // stand behind the input, so they may also hold filters and a pixel format.
    return encodedOnce("-f lavfi -i testsrc2=size=" + size + " -frames:v " + std::to_string(frames) +
                       " -c:v libx264 -threads 1 " + options + " -f h264");
}

std::string const& baselineStream() { return x264("176x144", 24, "-profile:v baseline -g 12"); }

std::string const& ibbpStream()
{
    // Without scene cuts and adaptive B frames the picture types follow a fixed pattern whatever
    // the pictures show, so the tests can rely on their order.
    return x264("176x144", 24, "-x264-params keyint=12:scenecut=0:bframes=2:b-adapt=0:b-pyramid=none:aud=1");
}

std::string const& pyramidStream()
{
    return x264("176x144", 24, "-x264-params keyint=12:scenecut=0:bframes=3:b-adapt=0:slices=3");
}

std::string const& openGOPStream()
{
    return x264("176x144", 24, "-x264-params keyint=12:scenecut=0:bframes=3:b-adapt=0:open-gop=1");
}

std::string const& longBRunStream()
{
    return x264("176x144", 21, "-x264-params scenecut=0:bframes=9:b-adapt=0:b-pyramid=none");
}

std::string const& mbaffStream()
{
    // The sample aspect ratio makes the picture 16:9, as 720 * 64 / (576 * 45) = 16 / 9.
    return x264("720x576", 6, "-vf setsar=64/45 -b:v 500k -x264-params bff=1:bframes=2:b-adapt=0:aud=1");
}

std::string const& intra50Stream()
{
    return x264("1440x1080", 3, "-pix_fmt yuv420p10le -x264-params avcintra-class=50:interlaced=1");
}

std::string const& intra100Stream()
{
    return x264("1920x1080", 3, "-pix_fmt yuv422p10le -x264-params avcintra-class=100:interlaced=1");
}

std::string nalUnit(int header, Bits payload)
{
    std::string bytes = {0, 0, 0, 1, static_cast<char>(header)};
    // The stop bit goes in first, so the last byte is never zero. A payload of 00 00 01 comes out
    // as 00 00 03 01, followed by the byte 80 with the stop bit.
    for (char const byte : payload.flag(true).bytes()) {
        // Where char is signed, a byte such as 0x80 would be negative without the cast, and would
        // wrongly get a 3 before it.
        if (static_cast<unsigned char>(byte) <= 3 && bytes.ends_with(std::string(2, 0)))
            bytes.push_back(3);
        bytes.push_back(byte);
    }
    return bytes;
}

std::string delimiter() { return nalUnit(0x09, Bits().u(3, 7)); }

// This fits only an SPS with `picStruct` and without an HRD, because the HRD's delays would have
// to stand before pic_struct.
std::string pictureTiming(int picStruct)
{
    // The four zero bits say that no clock timestamp follows, and fill the byte.
    return nalUnit(0x06, Bits().u(8, 1).u(8, 1).u(4, picStruct).u(4, 0));
}

std::string sps(Sequence const& sequence)
{
    Bits bits;
    bits.u(8, sequence.profile).u(8, 0).u(8, sequence.level).ue(0); // ..., constraints, ..., seq_parameter_set_id
    // Below profile 100 the chroma format and the bit depth are not written, so they have no
    // effect.
    if (sequence.profile >= 100) {
        bits.ue(sequence.chromaFormat);
        if (sequence.chromaFormat == 3)
            bits.flag(false); // separate_colour_plane_flag
        bits.ue(sequence.bitDepth - 8).ue(sequence.bitDepth - 8).u(2, 0);
    }
    bits.ue(sequence.log2MaxFrameNumMinus4).ue(sequence.orderCountType);
    if (sequence.orderCountType == 0)
        bits.ue(6); // pic_order_cnt_lsb has 10 bits.
    if (sequence.orderCountType == 1) {
        // The first flag says that slices carry no order count deltas, which is why `slice` writes
        // nothing for this type.
        bits.flag(true).se(0).se(0).ue(sequence.orderCountCycle);
        for (int i = 0; i < sequence.orderCountCycle; ++i)
            bits.se(2);
    }
    bits.ue(2).flag(false); // max_num_ref_frames, gaps_in_frame_num_value_allowed_flag
    // Interlaced video counts its height in field rows, so one map unit stands for 32 lines of the
    // frame, and for 16 if it is progressive.
    bits.ue(sequence.widthInMacroblocks - 1).ue(sequence.heightInMapUnits - 1).flag(sequence.progressive);
    if (!sequence.progressive)
        bits.flag(false); // mb_adaptive_frame_field_flag
    bits.flag(true);      // direct_8x8_inference_flag
    // In interlaced 4:2:0 video one cropping unit is four lines: 34 map units give 1088 lines, and
    // a `cropBottom` of 2 leaves 1080.
    bits.flag(true).ue(0).ue(0).ue(sequence.cropTop).ue(sequence.cropBottom);
    writeVUI(bits.flag(true), sequence);
    return nalUnit(0x67, bits);
}

std::string pps(int extension, int id)
{
    Bits bits;
    bits.ue(id).ue(0).u(2, 0).ue(0); // The SPS is number 0, and there is CAVLC and one slice group.
    bits.ue(0).ue(0).u(3, 0);        // There is one reference in each list, and no weighting.
    bits.se(0).se(0).se(0).u(3, 0);  // The quantisers are the default ones, and the last three flags are 0.
    if (extension != 0)
        bits.u(2, 0).se(extension);
    return nalUnit(0x68, bits);
}

std::string slice(char type, int frameNum, int orderCount, Structure structure, Sequence const& sequence)
{
    bool const intra = type == 'D' || type == 'I';
    Bits bits;
    bits.ue(0).ue(intra ? 7 : type == 'P' ? 5 : 6).ue(0); // first_mb_in_slice, slice_type, pic_parameter_set_id
    // `frameNum` has to fit this width, which is 8 bits by default.
    bits.u(sequence.log2MaxFrameNumMinus4 + 4, frameNum);
    if (!sequence.progressive)
        bits.flag(structure != FRAME);
    // A progressive sequence allows only FRAME here, as its header has no field_pic_flag to
    // announce this bit.
    if (structure != FRAME)
        bits.flag(structure == BOTTOM_FIELD);
    if (type == 'D')
        bits.ue(0); // idr_pic_id
    if (sequence.orderCountType == 0)
        bits.u(10, orderCount);
    if (type == 'B')
        bits.flag(true).u(3, 0); // Direct prediction is spatial, and the reference lists are the default ones.
    if (type == 'P')
        bits.u(2, 0); // The reference list is the default one.
    // B pictures have nal_ref_idc 0 in the header byte chosen below, so they carry no marking. The
    // two choices must stay in step.
    if (type != 'B')
        bits.u(type == 'D' ? 2 : 1, 0); // dec_ref_pic_marking
    bits.se(0);                         // slice_qp_delta
    int const mapUnits = sequence.widthInMacroblocks * sequence.heightInMapUnits;
    // A frame of interlaced video covers both fields, so the default sequence has 2 * 2 = 4
    // macroblocks in a frame and 2 in a field.
    writeSliceData(bits, intra, structure == FRAME && !sequence.progressive ? 2 * mapUnits : mapUnits, orderCount);
    return nalUnit(type == 'D' ? 0x65 : type == 'B' ? 0x01 : 0x41, bits);
}

std::string idrUnit(Sequence const& sequence) { return sps(sequence) + pps() + slice('D', 0, 0, FRAME, sequence); }

Analysis analyse(std::string_view stream, Options const& options, std::size_t pieceSize)
{
    AVCEssenceAnalyzer analyzer(inPieces(stream, pieceSize), 0xE0, true);
    return analyseWith(analyzer, options);
}

std::wstring refusalOf(std::string_view stream, Options const& options)
{
    // Construction, options and analysis all run inside `analyse`, so a failure in any of them is
    // caught.
    return failureOf([&] { analyse(stream, options); });
}

void asAVCIntra(AVCEssenceAnalyzer& analyzer) { analyzer.rp2027_2007_Constraints(true, false); }

std::vector<int> temporalOffsets(Analysis const& analysis)
{
    return ofEachUnit(analysis, [](auto const& index) { return index.temporalOffset.value(); });
}

std::vector<int> keyFrameOffsets(Analysis const& analysis)
{
    return ofEachUnit(analysis, [](auto const& index) { return index.keyFrameOffset.value(); });
}

} // namespace Quorvel::Tests::AVC
