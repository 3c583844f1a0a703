#include "WritingTable.h"

namespace Quorvel::Tests::Writing {

namespace {

/// Returns the arguments with which ffmpeg makes moving pictures, all different.
std::string pictures(int count, std::string const& size = "176x144", std::string const& rate = "25")
{
    return "-f lavfi -i testsrc2=size=" + size + ":rate=" + rate + " -frames:v " + std::to_string(count) + " ";
}

/// Returns the arguments with which ffmpeg makes sound at 48 kHz that never repeats itself.
std::string noise(long long samples, int seed = 1)
{
    return "-f lavfi -i anoisesrc=r=48000:seed=" + std::to_string(seed) +
           ",atrim=end_sample=" + std::to_string(samples) + " ";
}

Input pcm(long long samples, int seed = 1)
{
    return {L".wav", byFfmpeg(noise(samples, seed) + "-ac 2 -c:a pcm_s16le"), "pcm_s16le,48000,2"};
}

Input mpeg2(int count, std::string const& options = "", std::string const& rate = "25")
{
    return {L".m2v", byFfmpeg(pictures(count, "176x144", rate) + "-c:v mpeg2video -g 12 -bf 2 " + options),
        "mpeg2video,176,144"};
}

} // namespace

std::vector<Row> rows()
{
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
    };
}

} // namespace Quorvel::Tests::Writing
