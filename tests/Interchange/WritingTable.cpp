/*
 * Builds the table of test cases for wrapping raw essence into MXF: the inputs to be made, the
 * options for `wrap`, and the edit units, rate and timecode expected of the result. Small helpers
 * assemble ffmpeg arguments and put them, as a deferred maker, into an input beside the stream
 * description that ffprobe should report. Building the table therefore starts no program; a file
 * comes into being when a test calls its maker. Lengths of pictures and sound are chosen together:
 * at 25 pictures a second, 1920 samples at 48 kHz last as long as one picture.
 */
#include "WritingTable.h"

#include <Support/OpenEXR.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>

namespace Quorvel::Tests::Writing {

namespace {

/// Returns the arguments with which ffmpeg makes moving pictures, all different.
std::string pictures(int count, std::string const& size = "176x144", std::string const& rate = "25")
{
    // The trailing space lets callers append their options directly. Since -frames:v applies to
    // the output, no further -i may follow this text; dv() limits its pictures in another way for
    // that reason.
    return "-f lavfi -i testsrc2=size=" + size + ":rate=" + rate + " -frames:v " + std::to_string(count) + " ";
}

/// Returns the arguments with which ffmpeg makes sound at 48 kHz that never repeats itself.
std::string noise(long long samples, int seed = 1)
{
    // The trim ends the otherwise endless source after exactly this many samples. The same seed
    // gives the same sound again, so two tracks that must be told apart need different seeds.
    return "-f lavfi -i anoisesrc=r=48000:seed=" + std::to_string(seed) +
           ",atrim=end_sample=" + std::to_string(samples) + " ";
}

// Stereo sound of 16 bits, 4 bytes for a sample of both channels. The count fixes the edit units:
// 48048 samples last 1.001 seconds, which is 30 pictures at 30000/1001.
Input pcm(long long samples, int seed = 1)
{
    return {L".wav", byFfmpeg(noise(samples, seed) + "-ac 2 -c:a pcm_s16le"), "pcm_s16le,48000,2"};
}

/// Returns a WAVE file of a fifth of a second.
Input wave(std::string const& options, std::string const& stream)
{
    // The 9600 samples are counted at 48 kHz, before the options take effect. Resampling to 44.1
    // kHz leaves about 8820 of them, but still a fifth of a second and so five edit units at 25.
    // The sound is mono unless the options say otherwise.
    return {L".wav", byFfmpeg(noise(9600) + options), stream};
}

// ffmpeg splits metadata at the first equals sign, so the value of coding_history is "A=PCM". It
// goes into the bext chunk, which gives the file a chunk besides format and samples.
constexpr char const* BROADCAST_24_BITS = "-ac 6 -c:a pcm_s24le -write_bext 1 -metadata coding_history=A=PCM";

Input mpeg2(int count, std::string const& options = "", std::string const& rate = "25")
{
    // B pictures make the coded order differ from the order of display, so wrapping has to keep
    // the two apart for a seek to find its picture.
    return {L".m2v", byFfmpeg(pictures(count, "176x144", rate) + "-c:v mpeg2video -g 12 -bf 2 " + options),
        "mpeg2video,176,144"};
}

Input avc(int count, std::string const& options, std::string const& rate = "25")
{
    // The options decide where decoding can begin. With keyint=12 and scenecut=0 the key pictures
    // are 0, 12, 24, 36 and so on, which is why the row with pyramids can seek to picture 36.
    return {L".h264", byFfmpeg(pictures(count, "176x144", rate) + "-c:v libx264 " + options), "h264,176,144"};
}

/// ffmpeg puts the SEI of the first picture in front of the SPS when it copies a stream out of an MP4 file.
Input avcOutOfMP4(int count, std::string const& options)
{
    // The options are captured by value because the maker runs long after this function has
    // returned. The temporary folder lives only as long as one call, which is enough for the film
    // in between.
    auto const make = [=](std::wstring const& path) {
        TemporaryFolder const folder;
        auto const movie = ffmpeg(pictures(count) + "-c:v libx264 " + options, folder / L"movie.mp4");
        // Copying keeps the coded pictures as they are; ffmpeg merely replaces the length fields
        // of MP4 by the start codes of a raw stream.
        ffmpeg("-i " + shellWord(movie) + " -c copy", path);
    };
    return {L".h264", make, "h264,176,144"};
}

Input avcIntra100()
{
    // x264 offers this class for 10-bit 4:2:2 pictures. Each picture is coded on its own, so the
    // row may seek to picture 2 although that begins no longer group.
    std::string const options = "-c:v libx264 -pix_fmt yuv422p10le -x264-params avcintra-class=100:interlaced=1";
    return {L".h264", byFfmpeg(pictures(3, "1920x1080") + options), "h264,1920,1080"};
}

Input vc3(int width, int height, std::string const& options)
{
    std::string const size = std::to_string(width) + "x" + std::to_string(height);
    // The extension is there for our analyzer. ffmpeg is told the format by name, once for writing
    // and again in the input options for reading the file back.
    return {L".vc3", byFfmpeg(pictures(3, size) + "-c:v dnxhd " + options + " -f dnxhd"),
        "dnxhd," + std::to_string(width) + "," + std::to_string(height), "-f dnxhd"};
}

Input jpeg2000(std::string const& options)
{
    // With -format j2k the encoder leaves out the boxes of a JP2 file, and the rawvideo muxer sets
    // the bare codestreams one behind the other. j2k_pipe takes such a sequence apart again.
    return {L".j2c", byFfmpeg(pictures(4) + options + " -format j2k -f rawvideo"), "jpeg2000,176,144", "-f j2k_pipe"};
}

/// ffmpeg does not know the label of ACES.
Input aces()
{
    auto const make = [](std::wstring const& path) {
        std::string const frames = acesFrames("testsrc2=s=128x72", 72, 3);
        writeString(path, frames);
    };
    // With an empty description for the first input, the test stops after the partition check and
    // the unwrapping.
    return {L".exr", make, ""};
}

Input dv(std::string const& size, std::string const& rate, std::string const& options)
{
    // The source itself is trimmed to pictures 0, 1 and 2. -frames:v would not do here, because
    // the options may begin with a second input for the sound, and ffmpeg refuses an output option
    // in front of an input.
    std::string const source = "-f lavfi -i testsrc2=size=" + size + ":rate=" + rate + ",trim=end_frame=3 ";
    // The description names the codec alone; as it is compared as a prefix, the picture size goes
    // unchecked. The timecode written here is the one that the DV rows expect from the wrapped
    // file.
    return {L".dv", byFfmpeg(source + options + " -timecode 10:00:00:00"), "dvvideo"};
}

Input mpeg4(int count, std::string const& options)
{
    // The options name the encoder, since mpeg4 and libxvid both make streams that ffprobe calls
    // mpeg4.
    return {L".m4v", byFfmpeg(pictures(count) + options + " -f m4v"), "mpeg4,176,144"};
}

/// The 125 frames last three seconds.
Input mp2() { return {L".mp2", byFfmpeg(noise(125 * 1152) + "-ac 2"), "mp2,48000,2"}; }

/// The encoder adds a frame, and the 75 frames last 1.6 seconds. ffmpeg does not know the labels of AAC.
Input aac() { return {L".aac", byFfmpeg(noise(74 * 1024)), ""}; }

} // namespace

// Names must differ from each other, because googletest makes test names of them. The order of the
// inputs matters too: it is the order of the tracks, and the first input is the one for seeking.
std::vector<Row> rows()
{
    // Edit units follow from length and rate: 96000 samples last two seconds, which makes 48 units
    // at 24/1 but 50 at the default 25/1. A row at another rate must state it here even if no
    // option sets it, as the DV rows at 30000/1001 do. The semicolon in a timecode marks
    // drop-frame counting.
    return {
        // MPEG-2 video and PCM
        {.name = "MPEG2_and_PCM_in_three_partitions",
            .options = "",
            .inputs = {mpeg2(600, "-timecode 10:00:00:00"), pcm(600 * 1920)},
            .editUnits = 600,
            .timecode = "10:00:00:00",
            .seekPicture = 550},
        {.name = "PCM_before_MPEG2_at_29_97",
            .options = "",
            .inputs = {pcm(48'048), mpeg2(30, "", "30000/1001"), pcm(48'048, 2)},
            .editUnits = 30,
            .rateNumerator = 30'000,
            .rateDenominator = 1001,
            .timecode = "00:00:00;00"},
        {.name = "MPEG2_clip", .options = "--clip", .inputs = {mpeg2(50)}, .editUnits = 50},
        {.name = "MPEG2_atom", .options = "--op-atom", .inputs = {mpeg2(50)}, .editUnits = 50},
        {.name = "PCM_at_24", .options = "--rate 24/1", .inputs = {pcm(96'000)}, .editUnits = 48, .rateNumerator = 24},
        {.name = "PCM_clip", .options = "--clip", .inputs = {pcm(96'000)}, .editUnits = 50},
        {.name = "PCM_atom", .options = "--op-atom", .inputs = {pcm(96'000)}, .editUnits = 50},

        // The other forms of WAVE
        {.name = "Broadcast_WAVE_twice",
            .options = "",
            .inputs = {wave(BROADCAST_24_BITS, "pcm_s24le,48000,6"), wave(BROADCAST_24_BITS, "pcm_s24le,48000,6")},
            .editUnits = 5},
        {.name = "PCM_of_32_bits_at_44_1_kHz",
            .options = "",
            .inputs = {wave("-ar 44100 -c:a pcm_s32le", "pcm_s32le,44100,1")},
            .editUnits = 5},
        {.name = "PCM_clip_at_29_97",
            .options = "--clip --rate 30000/1001",
            .inputs = {pcm(48'048)},
            .editUnits = 30,
            .rateNumerator = 30'000,
            .rateDenominator = 1001,
            .timecode = "00:00:00;00"},
        {.name = "A_law", .options = "", .inputs = {wave("-c:a pcm_alaw", "pcm_alaw,48000,1")}, .editUnits = 5},

        // AVC
        {.name = "AVC_pyramids_and_PCM",
            .options = "",
            .inputs = {avc(60, "-x264-params keyint=12:scenecut=0:b-adapt=0"), pcm(60 * 1920)},
            .editUnits = 60,
            .seekPicture = 36},
        {.name = "AVC_open_GOP_at_29_97_atom",
            .options = "--op-atom",
            .inputs = {avc(30, "-vf setfield=tff -flags +ildct -x264-params keyint=12:open-gop=1", "30000/1001")},
            .editUnits = 30,
            .rateNumerator = 30'000,
            .rateDenominator = 1001,
            .timecode = "00:00:00;00"},
        {.name = "AVC_out_of_MP4",
            .options = "",
            .inputs = {avcOutOfMP4(24, "-vf setfield=bff -flags +ildct -g 12")},
            .editUnits = 24},
        {.name = "AVC_Intra_100", .options = "", .inputs = {avcIntra100()}, .editUnits = 3, .seekPicture = 2},

        // MPEG-4 visual, MPEG audio and AAC
        {.name = "MPEG4_and_MP2",
            .options = "",
            .inputs = {mpeg4(75, "-c:v mpeg4 -g 12 -bf 2"), mp2()},
            .editUnits = 75,
            .seekPicture = 24},
        {.name = "MPEG4_with_sprites", .options = "", .inputs = {mpeg4(25, "-c:v libxvid -gmc 1")}, .editUnits = 25},
        {.name = "MPEG4_clip", .options = "--clip", .inputs = {mpeg4(25, "-c:v mpeg4 -bf 2")}, .editUnits = 25},
        {.name = "MP2_clip", .options = "--clip", .inputs = {mp2()}, .editUnits = 75},
        {.name = "AAC", .options = "", .inputs = {aac()}, .editUnits = 40},
        {.name = "AAC_atom", .options = "--op-atom", .inputs = {aac()}, .editUnits = 40},

        // VC-3
        {.name = "VC3_and_PCM_at_24",
            .options = "--rate 24/1",
            .inputs = {vc3(256, 128, "-profile:v dnxhr_lb -pix_fmt yuv422p"), pcm(3 * 2000)},
            .editUnits = 3,
            .rateNumerator = 24,
            .seekPicture = 2},
        {.name = "VC3_RGB_clip",
            .options = "--clip",
            .inputs = {vc3(256, 128, "-profile:v dnxhr_444 -pix_fmt yuv444p10le")},
            .editUnits = 3},
        {.name = "VC3_720p_atom",
            .options = "--op-atom",
            .inputs = {vc3(960, 720, "-b:v 42M -pix_fmt yuv422p")},
            .editUnits = 3,
            .seekPicture = 1},

        // JPEG 2000, ACES and DV. ffmpeg cannot read raw ProRes, which therefore has a test of its own.
        {.name = "JPEG2000_and_PCM",
            .options = "",
            .inputs = {jpeg2000("-c:v jpeg2000 -pix_fmt yuv422p"), pcm(4 * 1920)},
            .editUnits = 4,
            .seekPicture = 2},
        {.name = "JPEG2000_RGB_clip",
            .options = "--clip",
            .inputs = {jpeg2000("-c:v jpeg2000 -pix_fmt rgb24")},
            .editUnits = 4},
        {.name = "JPEG2000_cinema",
            .options = "--rate 24/1",
            .inputs = {jpeg2000("-c:v libopenjpeg -profile:v cinema2k -cinema_mode 2k_24 -pix_fmt xyz12le")},
            .editUnits = 4,
            .rateNumerator = 24},
        {.name = "ACES", .options = "", .inputs = {aces()}, .editUnits = 3, .rateNumerator = 24},
        {.name = "ACES_clip", .options = "--clip", .inputs = {aces()}, .editUnits = 3, .rateNumerator = 24},
        {.name = "DV25_with_sound",
            .options = "",
            .inputs = {dv("720x576", "25", noise(3 * 1920) + "-ac 2 -pix_fmt yuv420p")},
            .editUnits = 3,
            .timecode = "10:00:00:00",
            .seekPicture = 2},
        {.name = "DV50_at_29_97_atom",
            .options = "--op-atom",
            .inputs = {dv("720x480", "30000/1001", "-pix_fmt yuv422p")},
            .editUnits = 3,
            .rateNumerator = 30'000,
            .rateDenominator = 1001,
            .timecode = "10:00:00:00"},
        {.name = "DV100_720p",
            .options = "",
            .inputs = {dv("960x720", "50", "-pix_fmt yuv422p")},
            .editUnits = 3,
            .rateNumerator = 50,
            .timecode = "10:00:00:00"},
    };
}

} // namespace Quorvel::Tests::Writing
