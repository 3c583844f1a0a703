#pragma once

#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/Essence/AES3/AES3Info.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>
#include <memory>

namespace Quorvel::Essence::AES3::S302M {

class PacketReader;

/// Decodes a stream of SMPTE 302M packets to interleaved little-endian PCM; 20-bit samples fill the top of three bytes.
///
/// A stream whose first packet is bad is invalid and gives nothing. A later packet that is cut or holds no whole number
/// of sample frames ends the sound behind its last whole frame; one with other channels or bits throws InvalidFormat.
///
/// The first call of `preload`, `info` or a read looks for bursts in the packets of up to 75 ms behind the first one. A
/// host that needs the time stamp of the first sample asks `PESParser::pts()` before that.
class Source : public DataIO::SliceSource {
public:
    QUORVEL_CLASS_ALLOCATION;

    explicit Source(Templates::SharedPtr<DataIO::SliceSource> packets);
    ~Source() override;

    /// Reads the first packet unless that is done, and tells whether the stream is valid.
    bool preload();
    /// What the first packet tells of the stream, and the data type of the bursts if one begins within the first 42 ms.
    /// Bursts in more than two channels count as PCM. Throws InvalidFormat when the stream is invalid.
    AES3Info const& info() const;

    /// Gives the sound of one packet, whatever the size asked for.
    std::unique_ptr<DataIO::Slice> read(std::uint64_t size) override;
    /// Appends `sampleCount` sample frames, or those that are left, and returns how many.
    std::uint64_t readSamples(std::uint64_t sampleCount, DataIO::Chain& out);
    bool endOfStream() const override;
    /// Tells whether the sound has ended at a bad packet although the stream goes on for more than that packet.
    bool endedInMidstream() const;
    /// These two count the bytes of the packets, not those of the decoded sound.
    std::uint64_t absoluteOffset() const override;
    std::uint64_t skip(std::uint64_t size) override;

private:
    enum class State { Unloaded, Valid, Invalid };

    bool isValid() const;
    bool loadFirstPacket() const;
    bool hasDecodedSound();

    // The first packet is read on demand, also by info().
    std::unique_ptr<PacketReader> packets_;
    mutable State state_ = State::Unloaded;
    mutable DataIO::Chain decoded_;
    mutable AES3Info info_;
};

} // namespace Quorvel::Essence::AES3::S302M
