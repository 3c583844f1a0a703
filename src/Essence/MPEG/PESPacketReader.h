#pragma once

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Essence/MPEG/StartCodeScanner.h>

#include <cstdint>
#include <exception>
#include <optional>

namespace Quorvel::Essence::MPEG {

/// Loads the packets of one stream for PESParser, which describes the arguments and the failures.
class PESPacketReader {
public:
    QUORVEL_CLASS_ALLOCATION;

    enum class Outcome { PAYLOAD, SEARCH_FAILED, END_OF_INPUT };

    PESPacketReader(
        Templates::SharedPtr<DataIO::SliceSource> input, std::uint64_t maximumToSkip, bool keepSkippedBytes);

    /// Chooses the stream and loads its first packet. After a success, later calls do nothing.
    void start();
    /// Loads packets until there is payload. A failed search passes over at least one byte.
    Outcome loadPayload();

    /// Returns the bytes of the current packet that the caller has not taken out yet.
    DataIO::Chain& payload() { return payload_; }
    std::uint64_t pts() const { return pts_; }
    bool endOfStream() const { return payload_.empty() && !inputFailed_ && reader_.endOfStream(); }

private:
    void loadFirstPacket();
    std::uint8_t findFirstStream();
    std::optional<std::uint8_t> findStartCode(DataIO::Chain& passed);
    bool findPacket();
    void passOver(std::uint8_t startCode);
    void loadPacket();
    void loadUnboundedPayload();

    DataIO::SliceReader reader_;
    StartCodeScanner scanner_;
    std::uint64_t maximumToSkip_;
    bool keepSkippedBytes_;

    std::optional<std::uint8_t> streamId_;
    std::exception_ptr startFailure_;
    bool inputFailed_ = false;
    DataIO::Chain skipped_;
    DataIO::Chain payload_;
    std::uint64_t pts_ = 0;
};

} // namespace Quorvel::Essence::MPEG
