#pragma once

#include "Common.h"

#include <Quorvel/Essence/MPEG/AVC/SliceHeader.h>

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace Jobs {

/// What the headers in front of a coded picture tell.
struct PictureHeader {
    enum Type : std::uint8_t { I, P, B };

    Type type = I;
    /// Pictures are displayed in the order of these numbers. Two neighbours mostly differ by 2, which counts fields.
    long long order = 0;
    /// Everything from here on is displayed behind all that is stored before. The numbers begin anew.
    bool startsSequence = false;
    /// A decoder can start here, and then has all pictures that are displayed behind this one. An I picture of H.264
    /// alone does not allow that, since later pictures may refer to earlier ones.
    bool startsDecoding = false;
    /// No later picture needs one from before this.
    bool isClosed = false;
    bool isReference = false;
    /// The headers that a decoder needs at first come with this picture.
    bool hasDecoderHeaders = false;
};

/// Reads the headers of MPEG-2 and H.264 pictures in the order in which they are stored. They tell what the index of
/// many files lacks: the display order, and whether decoding can start.
class PictureHeaders {
public:
    /// The headers lie within so many bytes from the start of a packet.
    static constexpr std::size_t SIZE = 65536;

    /// The descriptor may be null.
    explicit PictureHeaders(Quorvel::Metadata::Structural::FileDescriptor const* descriptor);
    /// Takes a kind of `analyzerOf`.
    explicit PictureHeaders(std::wstring const& kind);

    /// Tells whether the essence is MPEG-2 or H.264.
    bool knowCodec() const { return codec_ != Codec::OTHER; }
    /// Returns null for all other essence, and for headers that cannot be read.
    std::optional<PictureHeader> read(std::span<std::uint8_t const> packet);
    /// Lets the next picture be any one.
    void restart() { previousOrder_.reset(); }
    /// Returns the sequence header, or the parameter sets, that were read last.
    std::vector<std::uint8_t> const& decoderHeaders() const { return decoderHeaders_; }

private:
    std::optional<PictureHeader> readMPEG2(std::span<std::uint8_t const> packet);
    std::optional<PictureHeader> readH264(std::span<std::uint8_t const> packet);
    void readParameterSet(std::span<std::uint8_t const> unit);
    bool readSlice(std::span<std::uint8_t const> unit, PictureHeader& picture);
    long long continueOrder(long long lowBits, long long range, PictureHeader const& picture);

    enum class Codec { MPEG2, H264, OTHER } codec_ = Codec::OTHER;
    std::vector<std::uint8_t> decoderHeaders_;
    Quorvel::Essence::MPEG::AVC::SPSMap sequenceParameterSets_;
    Quorvel::Essence::MPEG::AVC::PPSMap pictureParameterSets_;
    std::optional<long long> previousOrder_; // of the last reference picture
};

} // namespace Jobs
