#pragma once

#include <Quorvel/GenericContainer/MPEG/AVC/AVCEssenceAnalyzer.h>
#include <Support/Analysis.h>
#include <Support/Bits.h>

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

/// Makes H.264 streams for the tests. libx264 makes the ordinary ones. Those with field pictures, other order counts or
/// faults are written by hand, and ffmpeg decodes them as far as they are legal.
namespace Quorvel::Tests::AVC {

using GenericContainer::MPEG::AVC::AVCEssenceAnalyzer;

/// Returns what libx264 makes of that many test pictures. Equal requests are encoded only once.
std::string const& x264(std::string const& size, int frames, std::string const& options);

std::string const& baselineStream();
/// Each group of 12 frames has runs of two B frames and delimiters.
std::string const& ibbpStream();
/// Each group of 12 frames has B pyramids, and each frame three slices.
std::string const& pyramidStream();
std::string const& openGOPStream();
/// The runs of B frames are nine frames long.
std::string const& longBRunStream();
/// This is interlaced 576-line video whose bottom field comes first.
std::string const& mbaffStream();
/// These have three frames of 1080i/50 each.
std::string const& intra50Stream();
std::string const& intra100Stream();

/// Returns a NAL unit with a long start code, the trailing bits and the emulation prevention bytes.
std::string nalUnit(int header, Bits payload);
std::string delimiter();
/// Returns an SEI NAL unit with a picture timing message.
std::string pictureTiming(int picStruct);

/// The choices in a hand-made SPS. By default it is Main profile, 32x32, interlaced, at 25 frames per second.
struct Sequence {
    int profile = 77;
    int level = 30;
    int chromaFormat = 1;
    int bitDepth = 8;
    int log2MaxFrameNumMinus4 = 4;
    int orderCountType = 0;
    /// For order count type 1 this is the length of the cycle. All deltas are then 0.
    int orderCountCycle = 0;
    int widthInMacroblocks = 2;
    int heightInMapUnits = 1;
    bool progressive = false;
    int cropTop = 0;
    int cropBottom = 0;
    /// This is the width of a sample whose height is 1, or 0 for no aspect ratio.
    int sampleWidth = 1;
    std::optional<bool> fullRange{};
    /// This is the code of the primaries, of the transfer characteristics and of the matrix alike.
    std::optional<int> colour{};
    /// With 0 there is no timing information.
    std::uint32_t timeScale = 50;
    std::uint32_t unitsInTick = 1;
    std::optional<std::uint32_t> hrdBitRateValueMinus1{};
    bool picStruct = false;
};

std::string sps(Sequence const& sequence = {});
/// `extension` is second_chroma_qp_index_offset, which stands behind the elements that the library parses.
std::string pps(int extension = 0, int id = 0);

enum Structure { FRAME, TOP_FIELD, BOTTOM_FIELD };

/// Returns the one slice of a picture. The type is 'D' for IDR, 'I', 'P' or 'B'; B pictures are no references.
std::string slice(char type, int frameNum, int orderCount, Structure structure = FRAME, Sequence const& sequence = {});
/// Returns the parameter sets and one IDR frame.
std::string idrUnit(Sequence const& sequence = {});

using Options = std::function<void(AVCEssenceAnalyzer&)>;

/// Runs an analyzer with the AVC sub-descriptor over the stream.
Analysis analyse(std::string_view stream, Options const& options = {}, std::size_t pieceSize = 65536);
/// Returns the class and the message of what `analyse` throws, or an empty text.
std::wstring refusalOf(std::string_view stream, Options const& options = {});
void asAVCIntra(AVCEssenceAnalyzer& analyzer);

std::vector<int> temporalOffsets(Analysis const& analysis);
std::vector<int> keyFrameOffsets(Analysis const& analysis);

} // namespace Quorvel::Tests::AVC
