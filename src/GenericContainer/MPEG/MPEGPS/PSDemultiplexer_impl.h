#pragma once

#include <Quorvel/Essence/MPEG/StartCodeScanner.h>
#include <Quorvel/GenericContainer/MPEG/StreamDemultiplexer.h>

#include <cstdint>
#include <optional>
#include <set>

namespace Quorvel::GenericContainer::MPEG::MPEGPS {

class PSListener;

/// Reads the packs and packets of a program stream for Demultiplexer. Its items are the values of stream_id.
class PSDemultiplexer_impl : public StreamDemultiplexer {
public:
    PSDemultiplexer_impl(Templates::SharedPtr<DataIO::SliceSource> input, std::uint64_t maximumToSkip);

    void listener(PSListener* listener);
    std::set<std::uint8_t> findStreamIds(std::uint64_t limit);

private:
    struct SystemHeader {
        std::set<std::uint8_t> streamIds;
        /// This is true when audio_bound or video_bound is not 0.
        bool announcesStreams = false;
        /// This is the sum of all P-STD buffer size bounds in bytes.
        std::uint64_t bufferBoundTotal = 0;
    };

    std::optional<std::uint64_t> readPacket(unsigned int item) override;
    std::optional<std::uint8_t> findStartCode(std::uint64_t limit);
    std::uint64_t readFromStartCode(std::uint8_t startCode, unsigned int item);
    void readPackHeader();
    SystemHeader readSystemHeader();
    std::uint64_t readPESPacket(unsigned int item);

    std::optional<SystemHeader> readUpToSystemHeader(std::uint64_t limit);
    void scanBehind(SystemHeader const& header);
    void scan(unsigned int item, std::uint64_t size);
    void startScanning();
    bool isScanExhausted();
    void addCachedStreamIds();

    Essence::MPEG::StartCodeScanner scanner_;
    PSListener* listener_ = nullptr;
    std::set<std::uint8_t> streamIds_;
    /// While `findStreamIds` reads ahead, this is the position from which it does, and payload is cached.
    std::optional<std::uint64_t> scanStart_;
};

} // namespace Quorvel::GenericContainer::MPEG::MPEGPS
