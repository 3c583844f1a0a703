#pragma once

// Makes analyzers for essence that the library does not know. A host writes only what its format is.

#include "Wrapping.h" // has `wrap`, which takes these analyzers

#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/KLV/Constant.h> // has the labels of a format

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace Jobs {

/// A frame of pictures or sound, as it stands in the stream.
struct Frame {
    Quorvel::DataIO::Chain data = {};
    /// All that must be the same for the whole track, such as the size of the pictures. The form does not matter, and
    /// a frame with another text throws.
    std::string format = {};
    /// The bytes in front of the frame, which are left out. Anything but a row of equal bytes throws.
    Quorvel::DataIO::Chain padding = {};
    /// These are only for streams that tell them. The rate is that of pictures.
    Rate rate = 0;
    Quorvel::Utils::TimeCode timecode = {};

    /// Says what a picture needs, for formats with `arePredicted`.
    enum Type : std::uint8_t {
        CLOSED_I, ///< No picture behind it needs one from before, as an IDR picture of HEVC.
        OPEN_I,   ///< Only the pictures that are shown before it need one from before, as a CRA picture of HEVC.
        P,
        B,
    };
    Type type = CLOSED_I;
    /// Pictures are shown in the order of these numbers, which begin anew at each CLOSED_I, as the picture order count
    /// of HEVC.
    int displayNumber = 0;
};

/// A format of your own. Each object reads one stream, so it may remember what it has read, such as parameter sets.
class OwnFormat {
public:
    virtual ~OwnFormat() = default;

    /// Reads the next frame. Returns false at the end, and where the last frame is cut short, or throws NotEnoughData
    /// there, as the reader does. If more is left than the largest frame, the stream counts as damaged.
    virtual bool readFrame(Quorvel::DataIO::SliceReader& input, Frame& frame) = 0;
    /// Returns the label of the essence container, which names the format and the wrapping. `scheme` is FRAME_WRAPPING
    /// or CLIP_WRAPPING.
    virtual Quorvel::Types::UniversalLabel containerLabel(unsigned char scheme) const = 0;
    /// Returns the element type of the essence element keys.
    virtual unsigned char elementType(unsigned char /*scheme*/) const { return 0x7F; }
    /// Returns the size in bytes where all frames have the same, which makes the index table small, and else 0.
    virtual int frameSize() const { return 0; }
};

class OwnPictures : public OwnFormat {
public:
    /// Describes the pictures when the first has been read.
    virtual void describe(Quorvel::Metadata::Structural::CDCIEssenceDescriptor& descriptor) = 0;
    /// Tells whether some pictures are predicted from others. Each frame then has its type and its display number.
    virtual bool arePredicted() const { return false; }
};

class OwnSound : public OwnFormat {
public:
    virtual void describe(Quorvel::Metadata::Structural::GenericSoundEssenceDescriptor& descriptor) = 0;
    virtual int samplingRate() const = 0;
    virtual int samplesOfAFrame() const = 0;
};

/// These make an analyzer for `wrap`. `rate` is that of the pictures, also for their sound. `scheme` is FRAME_WRAPPING
/// or CLIP_WRAPPING.
Analyzer analyzerOf(
    std::unique_ptr<OwnPictures> format, Bytes const& essence, Rate const& rate, unsigned char scheme = FRAME_WRAPPING);
Analyzer analyzerOf(
    std::unique_ptr<OwnSound> format, Bytes const& essence, Rate const& rate, unsigned char scheme = FRAME_WRAPPING);

/// Moves to the next start word, which is compared with four bytes as a little-endian number, under the mask. Returns
/// false at the end. Throws unless it follows at once, or behind as much padding as you allow.
bool findStart(Quorvel::DataIO::SliceReader& input, std::uint32_t startWord, std::uint32_t mask, Frame& frame,
    std::uint64_t maximumPadding = 0);

/// What stands in front of a packet in a multiplex of your own.
struct PacketHeader {
    unsigned int stream;
    std::uint64_t size; // of what follows
};
/// Reads a header. Returns nothing at the end, or throws NotEnoughData as the reader does. Throws at damage.
using ReadPacketHeader = std::function<std::optional<PacketHeader>(Quorvel::DataIO::SliceReader& input)>;

/// Splits a multiplex. Each stream that is returned takes the place of a file of essence.
std::vector<Bytes> streamsOf(
    Bytes const& multiplex, std::vector<unsigned int> const& streams, ReadPacketHeader const& readHeader);

} // namespace Jobs
