#pragma once

#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/Essence/AVI/AVIHeaders.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>
#include <map>

namespace Quorvel::GenericContainer::AVI {

/// Splits an AVI file into one slice source for each of its streams, without copying the essence.
///
/// Reading one source reads the file as far as that needs. The chunks of other enabled streams wait in their sources,
/// without a limit, and all others are dropped. The sources may outlive the demultiplexer and be read by several
/// threads. They end where the file does, even if that is within a chunk. Reading throws InvalidFormat where damage
/// makes a chunk reach beyond its list and the file.
class Demultiplexer {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Reads nothing yet.
    explicit Demultiplexer(Templates::SharedPtr<DataIO::SliceSource> input);
    virtual ~Demultiplexer();

    /// Reads the headers, and gives null when the input is no AVI file. Call it before `info` and the first read.
    Essence::AVI::AVIMainHeader const* initialize();
    /// Throws IndexOutOfBounds when the file has no stream with this index.
    Essence::AVI::AVIStreamInfo info(std::uint32_t streamIndex) const;

    /// Returns the source of the stream with this `streamWord`, the same one each time. PCM comes without a WAVE
    /// header, which a PCMToWave can put in front.
    ///
    /// Empty chunks are passed over. Programs that capture write one in place of each picture that they lost, so later
    /// pictures come too early. A file has some if the `totalFrames` of its header exceeds the number of pictures.
    virtual Templates::SharedPtr<DataIO::SliceSource> enableSliceSource(std::uint32_t itemId);

    /// Makes `info` take a stream's word from the second half of the chunk id in its super index.
    void rotateStreamNumberMask(bool rotate);
    bool rotateStreamNumberMask() const;

private:
    class Worker;

    Templates::SharedPtr<Worker> worker_;
    std::map<std::uint32_t, Templates::SharedPtr<DataIO::SliceSource>> outputs_;
};

} // namespace Quorvel::GenericContainer::AVI
