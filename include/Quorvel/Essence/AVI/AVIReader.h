#pragma once

#include <Quorvel/Essence/AVI/AVIHeaders.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>
#include <optional>
#include <vector>

namespace Quorvel::DataIO {
class Chain;
class SliceReader;
} // namespace Quorvel::DataIO

namespace Quorvel::Essence::AVI {

/// Walks an AVI file forwards, its OpenDML continuations included, and hands out the chunks of its "movi" lists without
/// interpreting them. A file that ends inside a header throws NotEnoughData; a payload that is cut is delivered short.
/// A "movi" list reaches as far as chunks of streams follow, since a writer may not have known its size. Where damage
/// makes a chunk reach beyond its list and the file, `read` throws InvalidFormat.
class AVIReader {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// The slice reader stands at the start of the file and must outlive this object. Nothing is read yet.
    explicit AVIReader(DataIO::SliceReader& reader) : reader_(reader) {}

    /// Parses up to the first chunk of essence. Gives null when the input is no AVI file.
    AVIMainHeader const* initialize();
    /// Throws IndexOutOfBounds when no stream of this number has been met.
    AVIStreamInfo info(unsigned int stream) const;

    /// Appends the payload of the next chunk to `chain` and sets `streamNumber` to the chunk's whole id, such as
    /// "01wb". It also answers true, and changes neither, for an empty chunk and where a list begins or ends among the
    /// chunks. It answers false at the end of the file and behind a top-level element that is no AVI list.
    bool read(unsigned int& streamNumber, DataIO::Chain& chain);

    /// Makes info() take a stream's word from the second half of the chunk id in its super index.
    void rotateStreamNumberMask(bool rotate) { rotateStreamNumberMask_ = rotate; }
    bool rotateStreamNumberMask() const { return rotateStreamNumberMask_; }

private:
    struct ChunkHeader {
        std::uint32_t id;
        std::uint32_t size;
    };
    struct ListEntry {
        std::uint32_t type;
        /// Is true for a "movi" list and for the "rec " lists in it.
        bool holdsEssence;
        std::uint64_t remaining;
    };
    struct StreamRecord {
        std::uint32_t type = 0;
        std::uint32_t handler = 0;
        std::vector<std::uint8_t> format;
        std::optional<std::uint32_t> indexedChunkId;
    };

    bool parseElement(unsigned int& streamNumber, DataIO::Chain& chain);
    bool parseTopLevelElement();
    ChunkHeader readChunkHeader();
    bool enterList(ChunkHeader const& header);
    bool isListAtEnd();
    bool isAtStreamChunk();
    void leaveList();
    std::uint64_t parseHeaderChunk(ChunkHeader const& header);
    StreamRecord& pendingStream();
    bool isAmongEssence() const { return !lists_.empty() && lists_.back().holdsEssence; }
    std::uint32_t streamWordOf(unsigned int stream) const;

    DataIO::SliceReader& reader_;
    bool inputFailed_ = false;
    AVIMainHeader mainHeader_;
    std::optional<StreamRecord> pendingStream_;
    std::vector<StreamRecord> streams_;
    std::vector<ListEntry> lists_; // The open lists, with the innermost last.
    bool rotateStreamNumberMask_ = false;
};

} // namespace Quorvel::Essence::AVI
