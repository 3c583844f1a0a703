#pragma once

#include <Quorvel/DataIO/SyncWordFinder.h>
#include <Quorvel/Essence/MPEG/AVC/AVCBitSliceReader.h>
#include <Quorvel/Essence/MPEG/AVC/NalUnitHeader.h>

#include <cstdint>
#include <utility>

namespace Quorvel::GenericContainer::MPEG::AVC {

/// Walks through the NAL units of a byte stream (H.264 Annex B). A NAL unit begins with its start code, or with the
/// zero byte before that, and reaches up to the next one. Of the current NAL unit only the header has been read, and
/// what its user has loaded since.
class NalUnitScanner {
public:
    /// The reader must outlive the scanner.
    explicit NalUnitScanner(Essence::MPEG::AVC::AVCBitSliceReader& reader);

    /// Goes to the first NAL unit that has a start code of four bytes. At most `limit` bytes may precede it, which are
    /// moved to `skipped`. Returns false when there is none.
    bool start(std::uint64_t limit, DataIO::Chain& skipped);
    /// Moves the current NAL unit to `out` and goes to the next one. Returns false when the stream ends, or when more
    /// than `limit` unread bytes precede the next start code.
    bool advance(std::uint64_t limit, DataIO::Chain& out);
    /// Gives up the current NAL unit, which the end of the stream has cut short.
    void stop() { hasNalUnit_ = false; }

    /// Tells whether there is a current NAL unit.
    bool hasNalUnit() const { return hasNalUnit_; }
    Essence::MPEG::AVC::NalUnitHeader const& header() const { return header_; }
    std::uint8_t type() const { return header_.data.nal_unit_type; }
    /// Returns the number of bytes that were read of the current NAL unit.
    std::uint64_t bytesRead() const { return bytes_.size(); }

    /// Loads a syntax structure from the current NAL unit. Its raw bytes stay with the NAL unit.
    template <typename Structure, typename... Arguments>
    void load(Structure& structure, Arguments&&... arguments)
    {
        structure.load(reader_, std::forward<Arguments>(arguments)...);
        bytes_.push_back(structure);
    }
    /// Adds the next bytes to the current NAL unit without looking for start codes in them.
    void passOver(std::uint64_t size) { reader_.read(size, bytes_); }
    /// Tells whether the stream has unread bytes.
    bool hasData() { return reader_.hasData(); }

private:
    Essence::MPEG::AVC::AVCBitSliceReader& reader_;
    DataIO::SyncWordFinder finder_;
    bool hasNalUnit_ = false;
    Essence::MPEG::AVC::NalUnitHeader header_;
    DataIO::Chain bytes_;
};

} // namespace Quorvel::GenericContainer::MPEG::AVC
