#pragma once

#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>
#include <set>

namespace Quorvel::GenericContainer::MPEG::MPEGPS {

class PSDemultiplexer_impl;
class PSListener;

/// Splits an MPEG-2 program stream (ISO/IEC 13818-1) or an MPEG-1 system stream into its elementary streams, which
/// analyzers can read. Private stream 1 is one stream here, whatever it holds.
///
/// Pictures and sound seldom start together, and the outputs have no time stamps that would tell how far they are
/// apart. A host that needs those reads each stream with a `PESParser` over the whole input instead.
///
/// A host enables every stream that it wants before it reads any of them, because what goes by of the others is lost.
///
/// The outputs may be read by different threads, which keep in step, and may outlive the demultiplexer. Reading one
/// queues the payload of all others that are enabled, without a limit, and a queued slice keeps its whole block of the
/// input in memory. So a host enables only the streams that it reads.
///
/// Reading throws NotFound where no start code comes within the maximum to skip, and InvalidFormat at a header whose
/// length is impossible. An input that ends within a packet is no error.
class Demultiplexer {
public:
    QUORVEL_CLASS_ALLOCATION;

    Demultiplexer(Templates::SharedPtr<DataIO::SliceSource> input, std::uint64_t maximumToSkip);
    Demultiplexer(Demultiplexer const&) = delete;
    Demultiplexer& operator=(Demultiplexer const&) = delete;
    virtual ~Demultiplexer();

    /// Returns the values of stream_id: those that the first system header lists, and those of the packets in front of
    /// it. Where that header says "all audio streams" (0xB8) or "all video streams" (0xB9), these ids are in the result
    /// together with those of the following packets, padding included. Each of the two searches reads at most 10 MiB,
    /// and streams that are enabled afterwards lose nothing of it.
    ///
    /// `limit` is the most bytes that are passed over in search of each pack or packet up to the system header. Once
    /// streams have been found, later calls give the same result.
    std::set<std::uint8_t> initialize(std::uint64_t limit);

    /// Returns the payload of the stream's packets. The source is the same until the stream is disabled.
    virtual Templates::SharedPtr<DataIO::SliceSource> enableSliceSource(std::uint8_t streamId);
    /// Ends the source of the stream behind what it has queued.
    void disableSliceSource(std::uint8_t streamId);

    /// The listener is not owned, and null removes it.
    void listener(PSListener* listener);
    /// Reads on until the listener has taken more than `size` bytes of private streams, or the input ends. Payload for
    /// the output of `item` counts too.
    void readPrivateItem(unsigned int item, std::uint64_t size);

private:
    Templates::SharedPtr<PSDemultiplexer_impl> worker_;
    std::set<std::uint8_t> streamIds_;
};

} // namespace Quorvel::GenericContainer::MPEG::MPEGPS
