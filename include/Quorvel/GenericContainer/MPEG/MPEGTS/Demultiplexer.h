#pragma once

#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>
#include <map>

namespace Quorvel::GenericContainer::MPEG::MPEGTS {

class TSDemultiplexer_impl;
class TSListener;

/// Splits an MPEG-2 transport stream (ISO/IEC 13818-1) into the payloads of its PIDs. A `PESParser` over such a payload
/// gives the elementary stream, which an analyzer can read.
///
/// Packets have 188 bytes, 192 with the arrival times that camcorders write, or 204 with parity bytes. They are passed
/// on as they come: error indicators, scrambling and continuity counters are not looked at.
///
/// Pictures and sound seldom start together, in recordings too. The time stamps that the `PESParser` reads tell how far
/// they are apart.
///
/// A host enables every stream that it wants before it reads any of them, because what goes by of the others is lost.
///
/// The outputs may be read by different threads, which keep in step, and may outlive the demultiplexer. Reading one
/// queues the payload of all others that are enabled, and throws InvalidFormat when one of them has more than 20 MiB.
///
/// Reading also throws InvalidFormat at an adaptation field that is too long, and where the maximum to skip is passed
/// without a sync byte, unless all its bytes are 0. An input that ends within a packet is no error.
class Demultiplexer {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// What a program map table says about a stream.
    struct ElementaryStreamData {
        std::uint8_t streamType = 0;
        std::uint16_t elementaryPID = 0;
        std::uint16_t programNumber = 0;
        /// This comes from the registration descriptor of a stream of private data (type 0x06), and is otherwise 0.
        std::uint32_t formatIdentifier = 0;
    };
    /// The key is the elementary PID.
    using ElementaryStreams = std::map<std::uint16_t, ElementaryStreamData>;

    Demultiplexer(Templates::SharedPtr<DataIO::SliceSource> input, std::uint64_t maximumToSkip);
    Demultiplexer(Demultiplexer const&) = delete;
    Demultiplexer& operator=(Demultiplexer const&) = delete;
    virtual ~Demultiplexer();

    /// Returns the streams of all programs. It reads the first section of each table, without checking its CRC, and
    /// follows no later version. A stream that is enabled afterwards begins with the first PES packet that started
    /// meanwhile. If none did, it begins with its next transport packet, which may lie within a PES packet.
    ///
    /// The search for a table ends with the input, or when more than `psiBudget` bytes of other packets have gone by. A
    /// program whose table has not come by then, because it was not recorded, is left out. When none has come, this
    /// throws NotEnoughData or InvalidFormat. It also throws InvalidFormat for a table whose lengths do not agree. Once
    /// streams have been found, later calls return them.
    ElementaryStreams initialize(std::uint64_t psiBudget);

    /// Returns the payload of the PID's packets. The source and the listener, which may be null and is not owned, stay
    /// the same until the PID is disabled.
    virtual Templates::SharedPtr<DataIO::SliceSource> enableSliceSource(std::uint16_t pid, TSListener* listener);
    /// Ends the source of the PID behind what it has queued.
    virtual void disableSliceSource(std::uint16_t pid);

private:
    Templates::SharedPtr<TSDemultiplexer_impl> worker_;
    ElementaryStreams streams_;
};

} // namespace Quorvel::GenericContainer::MPEG::MPEGTS
