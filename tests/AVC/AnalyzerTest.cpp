/*
 * Feeds AVC byte streams to the analyzer and checks how it cuts them into units and what it
 * records for the index table: sizes, flags, durations, and temporal and key frame offsets. The
 * streams come from x264 or are put together from single NAL units, for cases that an encoder
 * would hardly produce. Most tests pass a stream through analyse() and look at the resulting
 * Analysis; refusalOf() gives the failure as text, or an empty one. Temporal offsets are read by
 * display place and lead to the stored unit, while key frame offsets are read by stored unit and
 * lead back to its key frame. Where possible ffprobe or ffmpeg gives the expected result,
 * otherwise it is worked out by hand.
 */
#include "Streams.h"

#include <Support/Essence.h>
#include <Support/Failure.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/TemporaryFolder.h>
#include <Support/Wrapping.h>

#include <gmock/gmock.h>

#include <numeric>
#include <random>
#include <sstream>

namespace Quorvel::Tests::AVC {
namespace {

using Templates::Rational;
using testing::ElementsAre;

// The range has to lie within the values, as the iterators are not checked.
std::vector<int> part(std::vector<int> const& values, int first, int count)
{
    return {values.begin() + first, values.begin() + first + count};
}

/// Returns the numbers that ffprobe prints for one entry, such as "packet=size".
std::vector<std::uint64_t> probed(std::string const& stream, std::string const& entry)
{
    TemporaryFolder const folder;
    // The extension tells ffprobe that this is a raw H.264 stream.
    std::wstring const path = folder / L"stream.h264";
    writeString(path, stream);
    std::istringstream lines(ffprobe("-show_entries " + entry, path));
    std::vector<std::uint64_t> numbers;
    for (std::string line; std::getline(lines, line);) {
        // Lines that do not begin with a digit, such as empty ones or N/A, carry no number and are
        // left out. A missing number therefore shows up as a shorter list.
        if (!line.empty() && std::isdigit(line.front()))
            numbers.push_back(std::stoull(line));
    }
    return numbers;
}

/// Returns the places of the units in the stream, in the order in which the temporal offsets display them.
std::vector<std::uint64_t> positionsInDisplayOrder(Analysis const& analysis)
{
    std::vector<std::uint64_t> positions = analysis.unitSizes();
    // Turns the sizes into starting positions in place: sizes of 10, 20 and 30 become 0, 10 and
    // 30. The initial value is 64 bits wide so that the sum is, too.
    std::exclusive_scan(positions.begin(), positions.end(), positions.begin(), std::uint64_t{0});
    std::vector<std::uint64_t> displayed;
    for (int const offset : temporalOffsets(analysis))
        displayed.push_back(positions.at(displayed.size() + offset));
    return displayed;
}

TEST(AVCAnalyzer, CutsAndOrdersStreamsAsFFmpegDoes)
{
    std::pair<char const*, std::string> const streams[] = {
        {"baseline", baselineStream()},
        {"IBBP", ibbpStream()},
        {"pyramid", pyramidStream()},
        {"open GOP", openGOPStream()},
        {"nine B frames", longBRunStream()},
        {"MBAFF", mbaffStream()},
        {"order counts that wrap, weights and HRD",
            x264("64x48", 150,
                "-vf fade=in:0:150 -b:v 50k -x264-params keyint=100:bframes=16:b-adapt=0:ref=16:nal-hrd=vbr:"
                "vbv-maxrate=90:vbv-bufsize=90")},
        {"order counts that wrap within a group",
            x264("64x48", 80, "-x264-params keyint=80:scenecut=0:bframes=2:b-adapt=0")},
        {"intra refresh", x264("64x48", 40, "-x264-params intra-refresh=1:keyint=10:bframes=0")},
    };
    for (auto const& [name, stream] : streams) {
        SCOPED_TRACE(name);
        // The packets are in stored order and the frames in display order, so the two lists check
        // the cutting and the reordering separately.
        std::vector<std::uint64_t> const sizes = probed(stream, "packet=size");
        std::vector<std::uint64_t> const displayed = probed(stream, "frame=pkt_pos");
        // With pieces of one or seven bytes, start codes and headers are split between deliveries.
        // The result must not depend on where the pieces end.
        for (std::size_t const pieceSize : {1, 7, 65536}) {
            Analysis const analysis = analyse(stream, {}, pieceSize);
            // The streams are compared inside EXPECT_TRUE, so that a failure does not print them
            // in full.
            EXPECT_TRUE(analysis.essence() == stream);
            EXPECT_EQ(analysis.unitSizes(), sizes);
            EXPECT_EQ(positionsInDisplayOrder(analysis), displayed);
            // The last unit has no successor that could show its end or its duration, so it is the
            // one to look at.
            EXPECT_EQ(analysis.units.back().duration, Rational<int>(1, 25));
            EXPECT_EQ(analysis.duration(), std::ssize(sizes));
        }
    }
}

TEST(AVCAnalyzer, GivesFlagsAndKeyFrames)
{
    Analysis const ibbp = analyse(ibbpStream());
    // A new group begins at unit 12. The key frame offsets of units 10 and 11 still lead back to
    // unit 0, while those of 13 and 14 lead to unit 12.
    EXPECT_THAT(part(ibbp.indexFlags(), 12, 5), ElementsAre(0xC4, 0x26, 0x33, 0x33, 0x26));
    EXPECT_THAT(part(keyFrameOffsets(ibbp), 10, 5), ElementsAre(-10, -11, 0, -1, -2));
    // The P frame is stored second in its group but displayed fourth, and the temporal reference
    // counts from the start of the group.
    EXPECT_EQ(ibbp.units[13].index.temporalReference, 3);
    EXPECT_THAT(part(analyse(pyramidStream()).indexFlags(), 0, 5), ElementsAre(0xC4, 0x26, 0x37, 0x33, 0x33));

    // The B frames behind the I frame of an open group need the group before.
    Analysis const open = analyse(openGOPStream());
    EXPECT_EQ(open.units[9].index.flags, 0x40);
    EXPECT_THAT(part(keyFrameOffsets(open), 9, 5), ElementsAre(0, -10, -11, -12, -4));
}

TEST(AVCAnalyzer, FindsTheDisplayOrderWithAnyStepOfTheOrderCount)
{
    for (int const step : {1, 2, 4, 50}) {
        // The order counts of the stored units are 0, 4, 2, 1 and 3 steps, so the units are
        // displayed as 0, 3, 2, 4, 1. Subtracting the display places gives the offsets 0, 2, 0, 1,
        // -3. The analyzer cannot take the step for granted, because a stream is free to choose
        // it.
        std::string const stream = idrUnit() + slice('P', 1, 4 * step) + slice('B', 2, 2 * step) +
                                   slice('B', 2, 1 * step) + slice('B', 2, 3 * step);
        EXPECT_THAT(temporalOffsets(analyse(stream)), ElementsAre(0, 2, 0, 1, -3)) << "step " << step;
    }
}

TEST(AVCAnalyzer, FlagsOffsetsThatDoNotFit)
{
    // The P frame is displayed last, so that the analyzer gives up waiting for it.
    std::string stream = idrUnit() + slice('P', 1, 500);
    for (int i = 1; i <= 200; ++i)
        stream += slice('B', 2, i);
    // The P frame is stored as unit 1 and displayed at place 201, which is 200 places away and too
    // far for an offset of 8 bits.
    Analysis const analysis = analyse(stream);
    ASSERT_EQ(analysis.units.size(), 202u);
    // The flags of the P frame are the 0x26 of other P frames with 0x08 added, which marks an
    // offset that does not fit.
    EXPECT_THAT(part(analysis.indexFlags(), 0, 3), ElementsAre(0xC4, 0x2E, 0x33));
    EXPECT_THAT(part(temporalOffsets(analysis), 0, 3), ElementsAre(0, 1, 1));
    // Unit 128 can just express its distance of -128. Unit 129 would need -129, so it gets 127 and
    // the bit 0x08, which turns 0x33 into 0x3B.
    EXPECT_THAT(part(keyFrameOffsets(analysis), 128, 2), ElementsAre(-128, 127));
    EXPECT_THAT(part(analysis.indexFlags(), 128, 2), ElementsAre(0x33, 0x3B));
}

/// The ways in which a frame can be coded.
enum Form { AS_FRAME, AS_JOINED_FIELDS, AS_SEPARATE_FIELDS };

/// Returns the frames I P B B P B B, each in the form that `forms` has at its place, taken round and round.
std::string sevenFrames(std::vector<Form> const& forms, char secondFieldOfIDR)
{
    // The frames are listed as they are stored, and `displayed` is the place at which each is
    // shown. Type D is the IDR picture.
    struct Frame {
        char type;
        int frameNum;
        int displayed;
    };
    constexpr Frame FRAMES[] = {
        {'D', 0, 0}, {'P', 1, 3}, {'B', 2, 1}, {'B', 2, 2}, {'P', 2, 6}, {'B', 3, 4}, {'B', 3, 5}};
    std::string stream = sps() + pps();
    // The forms are used cyclically: with three forms, frames 0, 3 and 6 get the first one.
    for (std::size_t i = 0; auto const [type, frameNum, displayed] : FRAMES) {
        Form const form = forms[i++ % forms.size()];
        // A delimiter opens a new access unit. The IDR picture needs none in front, since the
        // parameter sets already begin its unit.
        if (form == AS_SEPARATE_FIELDS && type != 'D')
            stream += delimiter();
        // Each frame takes two order counts, an even one for the frame or its top field and the
        // odd one behind it for the bottom field. The frame at display place 3 thus has 6 and 7.
        stream += slice(type, frameNum, 2 * displayed, form == AS_FRAME ? FRAME : TOP_FIELD);
        if (form == AS_SEPARATE_FIELDS)
            stream += delimiter();
        // Only the IDR picture may have a second field of another type, because the second field
        // of an IDR picture is not an IDR picture itself.
        if (form != AS_FRAME)
            stream += slice(type == 'D' ? secondFieldOfIDR : type, frameNum, 2 * displayed + 1, BOTTOM_FIELD);
    }
    return stream;
}

TEST(AVCAnalyzer, CountsFramesHoweverTheirFieldsCome)
{
    struct Case {
        char const* name;
        std::vector<Form> forms;
        char secondFieldOfIDR;
    };
    Case const cases[] = {
        {"joined fields", {AS_JOINED_FIELDS}, 'P'},
        {"separate fields", {AS_SEPARATE_FIELDS}, 'P'},
        {"two intra fields", {AS_SEPARATE_FIELDS}, 'I'},
        {"frames and fields", {AS_FRAME, AS_SEPARATE_FIELDS, AS_JOINED_FIELDS}, 'P'},
        {"joined fields right behind a second field", {AS_SEPARATE_FIELDS, AS_JOINED_FIELDS}, 'I'},
    };
    for (auto const& [name, forms, secondFieldOfIDR] : cases) {
        SCOPED_TRACE(name);
        std::vector<int> temporal, keyFrame;
        std::vector<Rational<int>> durations;
        // One offset per frame in display order, for the stored order I P B B P B B. Place 1 shows
        // the frame stored at 2, hence 1, and place 3 shows the one stored at 1, hence -2.
        for (int frame = 0; int const offset : {0, 1, 1, -2, 1, 1, -2}) {
            // Only separate fields make two units. Both carry the offsets of their frame, which
            // count frames and not units, and each lasts half as long: 1/50 second instead of
            // 1/25.
            int const units = forms[frame % forms.size()] == AS_SEPARATE_FIELDS ? 2 : 1;
            temporal.insert(temporal.end(), units, offset);
            // The frame number is advanced here, after its form has been looked up above.
            keyFrame.insert(keyFrame.end(), units, -frame++);
            durations.insert(durations.end(), units, Rational<int>(1, 25 * units));
        }
        std::string const stream = sevenFrames(forms, secondFieldOfIDR);
        // Confirms that the handmade stream is valid and has seven frames for another decoder,
        // before the analyzer is judged by it.
        EXPECT_EQ(probed(stream, "frame=pkt_pos").size(), 7u);
        Analysis const analysis = analyse(stream);
        EXPECT_EQ(temporalOffsets(analysis), temporal);
        EXPECT_EQ(keyFrameOffsets(analysis), keyFrame);
        for (std::size_t i = 0; i < analysis.units.size(); ++i)
            EXPECT_EQ(analysis.units[i].duration, durations.at(i)) << "unit " << i;
        EXPECT_EQ(analysis.duration(), 7);
    }
}

TEST(AVCAnalyzer, LetsAFieldWithoutAPartnerStandForAFrame)
{
    // The stream has five units: the IDR frame, a lone top field, a top and a bottom field that
    // the delimiter keeps in separate units, and another lone top field. The pair counts as one
    // frame and each lone field as a whole one, which makes four frames. Both fields of the pair
    // have the key frame offset -2, and the lone field behind them has -3.
    Analysis const analysis = analyse(idrUnit() + slice('P', 1, 2, TOP_FIELD) + slice('P', 2, 4, TOP_FIELD) +
                                      delimiter() + slice('P', 2, 5, BOTTOM_FIELD) + slice('P', 3, 6, TOP_FIELD));
    EXPECT_THAT(keyFrameOffsets(analysis), ElementsAre(0, -1, -2, -2, -3));
    EXPECT_EQ(analysis.units.at(1).duration, Rational<int>(1, 25));
    EXPECT_EQ(analysis.duration(), 4);
}

TEST(AVCAnalyzer, JoinsNoFieldToTheFrameBehindIt)
{
    std::string const sets = sps() + pps();
    std::string const intraFrame = slice('D', 0, 0, TOP_FIELD) + slice('I', 0, 1, BOTTOM_FIELD);
    std::string const secondField = slice('I', 0, 1, BOTTOM_FIELD);
    // The stream begins in the middle of a frame. The stray bottom field stays a unit of its own
    // together with the parameter sets; if it took the next top field, all later frames would be
    // paired wrongly.
    EXPECT_EQ(analyse(sets + secondField + times(3, intraFrame)).unitSizes(),
        (std::vector{sets.size() + secondField.size(), intraFrame.size(), intraFrame.size(), intraFrame.size()}));
    // The frame already has both fields, so a further bottom field with the same numbers cannot
    // belong to it.
    EXPECT_EQ(analyse(sets + intraFrame + secondField + intraFrame).unitSizes(),
        (std::vector{sets.size() + intraFrame.size(), secondField.size(), intraFrame.size()}));

    std::string const lastOfB = slice('B', 1, 3, BOTTOM_FIELD);
    std::string const predicted = slice('P', 1, 4, TOP_FIELD) + slice('P', 1, 5, BOTTOM_FIELD);
    // The bottom field and the frame behind it share the frame_num 1, so the number alone does not
    // separate them. A top field behind a bottom field has to begin a new frame here.
    EXPECT_EQ(analyse(sets + intraFrame + lastOfB + predicted).unitSizes(),
        (std::vector{sets.size() + intraFrame.size(), lastOfB.size(), predicted.size()}));
}

TEST(AVCAnalyzer, KeepsSlicesWithDifferentPPSInOnePicture)
{
    // Writes the slice header by hand, because the tests need a free choice of first macroblock
    // and PPS. The widths of frame_num and pic_order_cnt_lsb must match those that sps() declares,
    // or all later fields are read from the wrong bits.
    auto const idrSlice = [](int firstMacroblock, int ppsId) {
        Bits bits;
        bits.ue(firstMacroblock).ue(7).ue(ppsId); // first_mb_in_slice, slice_type, pic_parameter_set_id
        bits.u(8, 0).flag(false).ue(0).u(10, 0);  // frame_num, field_pic_flag, idr_pic_id, pic_order_cnt_lsb
        return nalUnit(0x65, bits.u(2, 0).se(0)); // dec_ref_pic_marking, slice_qp_delta
    };
    std::string const first = sps() + pps(0, 0) + pps(0, 1) + idrSlice(0, 0) + idrSlice(2, 1);
    std::string const second = idrSlice(0, 1) + idrSlice(2, 0); // Only its first PPS tells it from the picture before.
    // In stored order the slices use PPS 0, 1, 1, 0. The PPS changes inside each picture but not
    // at the border between them, so a comparison of neighbouring slices would cut in the wrong
    // places. The first slices of the two pictures, with 0 and 1, do differ.
    EXPECT_THAT(analyse(first + second).unitSizes(), ElementsAre(first.size(), second.size()));
}

TEST(AVCAnalyzer, MakesFilesThatFFmpegPlaysLikeTheStream)
{
    struct Case {
        char const* name;
        std::string stream;
        bool useAVCSubDescriptor;
        double seconds;
    };
    // The durations follow from the frame count at 25 per second. The second stream has two times
    // seven frames, and 14 / 25 is 0.56, although its separate fields add more units than that.
    Case const cases[] = {
        {"the MPEG-2 descriptor", pyramidStream(), false, 0.96},
        {"fields", times(2, sevenFrames({AS_SEPARATE_FIELDS, AS_FRAME, AS_JOINED_FIELDS}, 'P')), true, 0.56},
    };
    auto const checksumOf = [](std::wstring const& path) {
        // Passing the frames through keeps ffmpeg from repeating or dropping any to suit the
        // timestamps. The sum then depends only on the decoded pictures and their order.
        return outputOf("ffmpeg -v error -i " + shellWord(path) + " -fps_mode passthrough -f md5 -");
    };
    TemporaryFolder const folder;
    for (auto const& [name, stream, useAVCSubDescriptor, seconds] : cases) {
        SCOPED_TRACE(name);
        writeString(folder / L"raw.h264", stream);
        wrapIntoFile({share(new AVCEssenceAnalyzer(inPieces(stream), 0xE0, useAVCSubDescriptor))}, folder / L"a.mxf");
        EXPECT_EQ(checksumOf(folder / L"a.mxf"), checksumOf(folder / L"raw.h264"));
        EXPECT_DOUBLE_EQ(std::stod(ffprobe("-show_entries format=duration", folder / L"a.mxf")), seconds);
    }
}

TEST(AVCAnalyzer, MakesFilesInWhichTheReaderPlacesEachPictureOfALongGOP)
{
    // The picture that is stored at 256 is displayed at 255, so the two places differ when they are counted in 8 bits.
    constexpr int FRAMES = 261;
    // With a key frame interval of 300, all 261 frames form one group, so the places really count
    // beyond 255.
    std::string const& stream = x264("32x32", FRAMES, "-x264-params keyint=300:scenecut=0:b-adapt=0:b-pyramid=none");
    auto const analyzer = share(new AVCEssenceAnalyzer(inPieces(stream), 0xE0, true));
    analyzer->wrappingScheme(2);
    std::string const bytes = wrapIntoMemory({analyzer}, {.layout = Layout::CLIP_WRAPPED});
    std::vector<std::uint8_t> const file(bytes.begin(), bytes.end());
    Deliveries const pictures = readAll(*OpenFile(file).essence());
    // This has to stop the test, since the loop below relies on one delivery per frame.
    ASSERT_EQ(pictures.size(), FRAMES);
    for (int displayed = 0; int const offset : temporalOffsets(analyse(stream))) {
        // The deliveries come in stored order. Each must carry the place at which it is displayed,
        // not the one at which it is stored.
        EXPECT_EQ(pictures.at(displayed + offset).position, displayed);
        ++displayed;
    }
}

TEST(AVCAnalyzer, BeginsOnlyWhereTheStreamCanBeDecoded)
{
    std::string const sei = pictureTiming(0);
    std::string const leadingPicture = delimiter() + slice('P', 1, 2);
    struct Case {
        char const* name;
        std::string skipped;
        std::string start;
    };
    // A delimiter directly before the SPS belongs to the first unit and is kept. In the last case
    // the first delimiter goes with the picture that is skipped, and only the second stays.
    Case const cases[] = {
        {"an SPS", "", ""},
        {"a delimiter and an SPS", "", delimiter()},
        {"other bytes", "\1\2\3\4\5", ""},
        {"an SEI", sei, ""},
        {"a picture without its parameter sets", leadingPicture, delimiter()},
    };
    for (auto const& [name, skipped, start] : cases) {
        SCOPED_TRACE(name);
        auto const skipping = [stream = skipped + start + idrUnit()](std::size_t limit) {
            return analyse(stream, [=](auto& analyzer) { analyzer.maximumToSkip(limit); });
        };
        // The limit is inclusive: exactly as many bytes as have to be skipped are enough, and the
        // largest possible limit must not overflow.
        for (std::size_t const limit : {skipped.size(), ~std::size_t{0}}) {
            Analysis const analysis = skipping(limit);
            EXPECT_EQ(analysis.essence(), start + idrUnit());
            EXPECT_EQ(analysis.units.at(0).skippedByteCount, skipped.size());
        }
        // One byte less is too little, and the analyzer finds no start. The check for an empty
        // prefix comes first because 0 - 1 would wrap to the largest limit.
        EXPECT_TRUE(skipped.empty() || !skipping(skipped.size() - 1).preloaded);
    }
    EXPECT_FALSE(analyse(idrUnit().substr(1)).preloaded) << "The first start code must have four bytes.";
    // Parameter sets alone do not make a unit; there has to be a picture.
    EXPECT_FALSE(analyse(sps() + pps()).preloaded);
    EXPECT_FALSE(analyse("").preloaded);
}

TEST(AVCAnalyzer, LosesNoFrameToACutOrAShortStartCode)
{
    std::string const& stream = pyramidStream();
    std::vector<std::uint64_t> sizes = analyse(stream).unitSizes();
    // Adds up the sizes of all units before the given one. It refers to `sizes` itself, so it may
    // only be used before the expected sizes are altered below.
    auto const startOf = [&](int unit) { return std::accumulate(sizes.begin(), sizes.begin() + unit, std::size_t{0}); };
    // The cut leaves five bytes of unit 8, a start code and one byte more. This remainder must not
    // count as a unit, and the eight units before it must stay whole.
    EXPECT_EQ(analyse(stream.substr(0, startOf(8) + 5)).unitSizes(), std::vector(sizes.begin(), sizes.begin() + 8));

    // Removes the first zero of a start code, which leaves the form with three bytes. The unit
    // then is one byte shorter, and its neighbours keep their sizes.
    std::string const shortened = std::string(stream).erase(startOf(5), 1);
    --sizes[5];
    EXPECT_EQ(analyse(shortened).unitSizes(), sizes);
}

TEST(AVCAnalyzer, SurvivesDamage)
{
    std::string const stream = dataBytes(L"avc-interlaced.h264");
    // A stream that simply ends early is no error, not even when it is empty or ends inside a
    // parameter set.
    for (std::size_t length = 0; length < stream.size(); length += 5)
        EXPECT_EQ(refusalOf(stream.substr(0, length)), L"") << "cut at " << length;
    // The generator has its default seed, so every run damages the same bytes and a failure can be
    // repeated.
    std::mt19937 random;
    for (int round = 0; round < 300; ++round) {
        std::string damaged = stream;
        for (int i = 0; i < 4; ++i)
            damaged[random() % damaged.size()] = static_cast<char>(random());
        // Whether a damaged stream is refused or accepted is left open, so the result is not
        // looked at. The test only demands that the analyzer comes back in an orderly way.
        refusalOf(damaged);
    }
}

TEST(AVCAnalyzer, RefusesWhatItCannotIndex)
{
    Sequence const cycle{.orderCountType = 1, .orderCountCycle = 1};
    // The 17 P frames have the order counts 4 to 36, and the B frame that is added in the table
    // has 2. It belongs directly behind the IDR picture but arrives 17 frames late, and is refused
    // like an order count that occurs twice.
    std::string seventeenLater = idrUnit();
    for (int i = 1; i <= 17; ++i)
        seventeenLater += slice('P', i, 2 * i + 2);
    struct Case {
        char const* name;
        std::string stream;
        wchar_t const* failure;
    };
    // Some rows lie just beyond a limit: a log2_max_frame_num of 13 + 4 = 17 exceeds the 16 bits
    // that the standard allows, and 400,000 bytes exceed the search range of 327,680. The frame
    // rate is the time scale divided by twice the units in a tick, so 60000 and 1001 give
    // 30000/1001. A time scale of 0xFFFFFFFF is too large for a signed number of 32 bits.
    Case const cases[] = {
        {"no SPS", pps() + slice('D', 0, 0), L"without a previous Sequence Parameter Set."},
        {"no PPS", sps() + slice('D', 0, 0), L"without a previous Picture Parameter Set."},
        {"one order count twice", idrUnit() + slice('P', 1, 2) + slice('P', 2, 2), L"the same Temporal Reference."},
        {"reordering by 17 frames", seventeenLater + slice('B', 18, 2), L"the same Temporal Reference."},
        {"order count type 3", idrUnit({.orderCountType = 3}), L"pic_order_cnt_type value of '3' in SPS"},
        {"a cycle", idrUnit(cycle) + slice('P', 1, 0, FRAME, cycle), L"NotImplemented: Index table creation"},
        {"a frame_num of 17 bits", idrUnit({.log2MaxFrameNumMinus4 = 13}), L"InvalidFormat: log2_max_frame_num"},
        {"an oversized NAL unit", idrUnit() + delimiter() + nalUnit(0x0C, Bits().append(std::string(400'000, '\xFF'))),
            L"InvalidFormat: Found no start code within 327680 bytes"},
        {"no timing", idrUnit({.timeScale = 0}), L"Edit rate is neither set explicitly"},
        {"no ticks", idrUnit({.unitsInTick = 0}), L"Edit rate is neither set explicitly"},
        {"a rate that does not fit", idrUnit({.timeScale = 0xFFFFFFFF}), L"InvalidFormat: Type size exceeded"},
        {"a rate that changes", idrUnit() + idrUnit({.timeScale = 60000, .unitsInTick = 1001}),
            L"Mismatching EditRate found in media. It was 25/1 and changed to 30000/1001."},
        {"picture timing of a field before a frame",
            sps({.picStruct = true}) + pps() + pictureTiming(1) + slice('D', 0, 0),
            L"field_pic_flag should be 1 and bottom_field_flag should be 0 when pic_struct is 1."},
    };
    // The rows have only the telling part of the message, so the text is searched for it. An
    // accepted stream gives an empty text and fails as well.
    for (auto const& [name, stream, failure] : cases)
        EXPECT_NE(refusalOf(stream).find(failure), std::wstring::npos) << name << ": " << refusalOf(stream);
    EXPECT_EQ(refusalOf(idrUnit({.orderCountType = 1})), L"") << "All deltas are 0, so the slice header has none.";
}

TEST(AVCAnalyzer, TakesTheHostsRateOnlyWhereTheStreamHasNone)
{
    // The stream's own 25 frames per second win over the host's 30: a contradiction is reported
    // and not resolved silently.
    auto const at30 = [](auto& analyzer) { analyzer.editRate(30); };
    EXPECT_EQ(analyse(idrUnit({.timeScale = 0}), at30).units.at(0).duration, Rational<int>(1, 30));
    EXPECT_EQ(exceptionOf([&] { analyse(idrUnit(), at30); }), L"EditRateMismatch");
}

TEST(AVCAnalyzer, TakesPicturesWithoutPictureTimingForWholeFrames)
{
    std::string const sets = sps({.picStruct = true}) + pps();
    std::string const fields = slice('D', 0, 0, TOP_FIELD) + slice('P', 0, 1, BOTTOM_FIELD);
    // The SPS announces picture timing, but the first two streams have none. A single frame and
    // two joined fields must both last 1/25 second, just like the frame whose picture timing says
    // so.
    for (std::string const& stream :
        {sets + slice('D', 0, 0), sets + fields, sets + pictureTiming(0) + slice('D', 0, 0)})
        EXPECT_EQ(analyse(stream).units.at(0).duration, Rational<int>(1, 25));
}

TEST(AVCAnalyzer, CanDemandParameterSetsAtIntraPictures)
{
    auto const demanding = [](auto& analyzer) { analyzer.checkForParameterSetsPresenceAtIFrames(true); };
    EXPECT_EQ(refusalOf(openGOPStream(), demanding), L"");
    EXPECT_TRUE(refusalOf(idrUnit() + slice('I', 1, 2), demanding)
                    .ends_with(L"Did not receive a SequenceParameterSet before an I or IDR access unit."));
    EXPECT_TRUE(refusalOf(idrUnit() + sps() + slice('I', 1, 2), demanding)
                    .ends_with(L"Did not receive a PictureParameterSet before an I or IDR access unit."));
}

TEST(AVCAnalyzer, CanProcessParameterSetsOnce)
{
    // The picture timing of the top field must not be held against the bottom field, and the later SPS is not read.
    std::string const stream = sps({.picStruct = true}) + pps() + pictureTiming(1) + slice('D', 0, 0, TOP_FIELD) +
                               pictureTiming(2) + slice('P', 0, 1, BOTTOM_FIELD) + idrUnit({.level = 40});
    Analysis const analysis = analyse(stream, [](auto& analyzer) { analyzer.processParameterSetsOnce(true); });
    // The flags of the last unit lack the 0x40 that the first unit has, because its SPS was passed
    // over. The bytes themselves still go through unchanged, as the next check shows.
    EXPECT_THAT(analysis.indexFlags(), ElementsAre(0xC4, 0x26, 0x84));
    EXPECT_EQ(analysis.essence(), stream);
}

TEST(AVCAnalyzer, NamesItsWrapping)
{
    using Kind = AVCEssenceAnalyzer::WrappingKind;
    struct Case {
        Kind kind;
        unsigned char scheme;
        char const* label;
        int itemType;
        int elementType;
    };
    constexpr Case CASES[] = {
        {Kind::ByteStream, 1, "0a.0d.01.03.01.02.10.61.01", 0x15, 0x05},
        {Kind::NALUnitStream, 2, "0a.0d.01.03.01.02.0f.61.02", 0x15, 0x06},
        {Kind::ProgramStream, 2, "0a.0d.01.03.01.02.08.08.02", 0x17, 0x06},
        {Kind::TransportStream, 1, "0a.0d.01.03.01.02.09.09.01", 0x15, 0x05},
    };
    // One analyzer serves all rows, so each row also shows that nothing of the previous kind or
    // scheme is left behind. The last byte of the label is the wrapping scheme.
    AVCEssenceAnalyzer analyzer(inPieces(""), 0xE1, true);
    for (Case const& row : CASES) {
        analyzer.wrappingKind(row.kind);
        analyzer.wrappingScheme(row.scheme);
        EXPECT_EQ(endOf(analyzer.universalLabel()), row.label);
        EXPECT_EQ(analyzer.itemTypeIdentifier(), row.itemType) << row.label;
        EXPECT_EQ(analyzer.essenceElementType(), row.elementType) << row.label;
    }
    EXPECT_EQ(exceptionOf([&] { analyzer.wrappingScheme(3); }), L"NotImplemented");
    // The refused scheme 3 has changed nothing: the label still ends in the 01 of the last row,
    // and only the version byte turns from 0a into 0d.
    analyzer.essenceContainerVersionNumber(0x0D);
    EXPECT_EQ(endOf(analyzer.universalLabel()), "0d.0d.01.03.01.02.09.09.01");
}

} // namespace
} // namespace Quorvel::Tests::AVC
