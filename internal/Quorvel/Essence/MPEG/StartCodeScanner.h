#pragma once

#include <Quorvel/DataIO/SyncWordFinder.h>

#include <cstdint>
#include <limits>
#include <optional>

namespace Quorvel::Essence::MPEG {

/// A start code is the prefix 00 00 01 and the byte that is its value.
inline constexpr std::uint64_t START_CODE_SIZE = 4;

/// Among the headers of a video stream, the next start code is looked for in this many bytes.
inline constexpr std::uint64_t MAX_HEADER_DISTANCE = 327'680;

/// Finds the start codes of MPEG video and systems streams in a reader, which must outlive the scanner.
///
/// A search appends the bytes that it passes over to `passed`. It answers the value of the start code, on which the
/// reader then stands, or nothing when it has passed over `limit` bytes or reached the end.
class StartCodeScanner {
public:
    using Predicate = bool (*)(std::uint8_t value);

    static constexpr std::uint64_t UNLIMITED = std::numeric_limits<std::uint64_t>::max();

    explicit StartCodeScanner(DataIO::SliceReader& reader);

    std::optional<std::uint8_t> find(std::uint64_t limit, DataIO::Chain& passed);
    /// Passes over the start codes that are not accepted. Their own bytes do not count against the limit.
    std::optional<std::uint8_t> find(Predicate accepts, std::uint64_t limit, DataIO::Chain& passed);

private:
    DataIO::SliceReader& reader_;
    DataIO::SyncWordFinder finder_;
};

} // namespace Quorvel::Essence::MPEG
