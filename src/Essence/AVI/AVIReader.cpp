#include <Quorvel/Essence/AVI/AVIReader.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/ByteCoders/FourCC.h>
#include <Quorvel/DataIO/GuardInput.h>
#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Essence/Riff.h>
#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>
#include <limits>
#include <span>
#include <utility>

namespace Quorvel::Essence::AVI {

using ByteCoders::fourCC;
using ByteCoders::loadLittleEndian;

namespace {

constexpr std::uint32_t RIFF = fourCC("RIFF");
constexpr std::uint32_t LIST = fourCC("LIST");
constexpr std::uint32_t MOVI = fourCC("movi");

constexpr std::uint32_t UNKNOWN_SIZE = 0xFFFFFFFF;
/// A list with so many bytes left ends with the file.
constexpr std::uint64_t UNBOUNDED = std::numeric_limits<std::uint64_t>::max();

/// The payload of "avih" and of "strh" has this size.
constexpr std::uint32_t HEADER_PAYLOAD_SIZE = 56;
constexpr std::uint32_t SUPER_INDEX_CHUNK_ID_OFFSET = 8;
constexpr std::size_t BITMAP_COMPRESSION_OFFSET = 16;

using HeaderPayload = std::array<std::uint8_t, HEADER_PAYLOAD_SIZE>;

std::uint64_t padded(std::uint32_t size) { return std::uint64_t{size} + size % 2; }

/// A list that is too small for a child has a size that its writer did not know.
std::uint64_t reduced(std::uint64_t remaining, std::uint64_t size)
{
    return size > remaining ? UNBOUNDED : remaining - size;
}

/// Reads `size` bytes, at most a header's; the fields that they do not reach are 0.
HeaderPayload readHeaderPayload(DataIO::SliceReader& reader, std::uint32_t size)
{
    HeaderPayload payload{};
    std::copy_n(reader.readAligned(size)->data(), size, payload.begin());
    return payload;
}

AVIMainHeader parseMainHeader(HeaderPayload const& payload)
{
    auto next = [field = payload.data()]() mutable {
        return loadLittleEndian<std::uint32_t>(std::exchange(field, field + sizeof(std::uint32_t)));
    };
    AVIMainHeader header;
    header.microSecondsPerFrame = next();
    header.maximumBytesPerSecond = next();
    header.paddingGranularity = next();
    header.flags = next();
    header.totalFrames = next();
    header.initialFrames = next();
    header.numberOfStreams = next();
    header.suggestedBufferSize = next();
    header.width = next();
    header.height = next();
    for (std::uint32_t& word : header.reserved)
        word = next();
    return header;
}

/// Reads `size` bytes, or those that are left.
std::vector<std::uint8_t> readBytes(DataIO::SliceReader& reader, std::uint32_t size)
{
    DataIO::Chain chain;
    reader.read(size, chain);
    auto const bytes = chain.makeSlice(0, chain.size());
    return {bytes->data(), bytes->data() + bytes->size()};
}

template <typename T>
T fieldOrZero(std::span<std::uint8_t const> bytes, std::size_t offset)
{
    return bytes.size() >= offset + sizeof(T) ? loadLittleEndian<T>(&bytes[offset]) : 0;
}

std::uint32_t compressionOf(std::uint32_t type, std::uint32_t handler, std::span<std::uint8_t const> format)
{
    switch (type) {
    case fourCC("vids"):
        return fieldOrZero<std::uint32_t>(format, BITMAP_COMPRESSION_OFFSET);
    case fourCC("auds"):
        return fieldOrZero<std::uint16_t>(format, 0);
    case fourCC("iavs"):
        return handler;
    default:
        return 0;
    }
}

} // namespace

AVIMainHeader const* AVIReader::initialize()
{
    return DataIO::guardInput(inputFailed_, [this]() -> AVIMainHeader const* {
        if (!lists_.empty())
            return &mainHeader_;
        unsigned int noStream = 0;
        DataIO::Chain noEssence;
        do {
            if (!parseElement(noStream, noEssence))
                return nullptr;
        } while (!lists_.empty() && !isAmongEssence());
        return &mainHeader_;
    });
}

AVIStreamInfo AVIReader::info(unsigned int stream) const
{
    if (stream >= streams_.size())
        QUORVEL_THROW(IndexOutOfBounds, "Invalid AVI stream.");
    StreamRecord const& record = streams_[stream];
    AVIStreamInfo info;
    info.type = record.type;
    info.handler = record.handler;
    info.compression = compressionOf(record.type, record.handler, record.format);
    info.streamWord = streamWordOf(stream);
    info.format = record.format.empty() ? nullptr : record.format.data();
    info.formatSize = static_cast<std::uint32_t>(record.format.size());
    return info;
}

bool AVIReader::read(unsigned int& streamNumber, DataIO::Chain& chain)
{
    return DataIO::guardInput(inputFailed_, [&] {
        do {
            if (!parseElement(streamNumber, chain))
                return false;
        } while (!isAmongEssence());
        return true;
    });
}

/// Takes one step: into a list, out of one, or over a chunk.
bool AVIReader::parseElement(unsigned int& streamNumber, DataIO::Chain& chain)
{
    if (lists_.empty())
        return parseTopLevelElement();
    if (isListAtEnd()) {
        leaveList();
        return true;
    }
    ChunkHeader const header = readChunkHeader();
    std::uint64_t& remaining = lists_.back().remaining;
    bool const isSizeKnown = remaining > 0 && remaining != UNBOUNDED;
    remaining = reduced(remaining, Riff::CHUNK_HEADER_SIZE + padded(header.size));
    if (header.id == LIST || header.id == RIFF)
        return enterList(header);
    // The last chunk of a file that was cut still fits its list.
    if (isAmongEssence() && isSizeKnown && remaining == UNBOUNDED && !reader_.hasData(header.size))
        QUORVEL_THROW(InvalidFormat, "A chunk of the AVI file is damaged: it reaches beyond its list and the file.");

    std::uint64_t consumed = header.size;
    if (!isAmongEssence()) {
        consumed = parseHeaderChunk(header);
    } else if (header.size != 0) {
        streamNumber = header.id;
        reader_.read(header.size, chain);
    }
    reader_.skip(padded(header.size) - consumed);
    return true;
}

bool AVIReader::parseTopLevelElement()
{
    if (!reader_.hasData())
        return false;
    ChunkHeader const header = readChunkHeader();
    if (header.id == fourCC("JUNK"))
        reader_.skip(padded(header.size));
    return header.id == RIFF && enterList(header);
}

AVIReader::ChunkHeader AVIReader::readChunkHeader()
{
    auto const bytes = reader_.readAligned(Riff::CHUNK_HEADER_SIZE);
    return {loadLittleEndian<std::uint32_t>(bytes->data()), loadLittleEndian<std::uint32_t>(bytes->data() + 4)};
}

bool AVIReader::enterList(ChunkHeader const& header)
{
    std::uint32_t type = 0;
    reader_.readLittleEndian(type);
    if (header.id == RIFF && type != fourCC("AVI ") && type != fourCC("AVIX"))
        return false;
    bool const holdsEssence = type == MOVI || (type == fourCC("rec ") && isAmongEssence());
    lists_.push_back(
        {type, holdsEssence, header.size == UNKNOWN_SIZE ? UNBOUNDED : reduced(padded(header.size), Riff::LABEL_SIZE)});
    return true;
}

/// A writer that cannot seek, or was stopped, leaves its "movi" list with the size that it had without any chunks.
bool AVIReader::isListAtEnd()
{
    if (!reader_.hasData())
        return true;
    return lists_.back().remaining == 0 && (lists_.back().type != MOVI || !isAtStreamChunk());
}

/// Tells whether the next chunk has an id that begins with the number of a stream.
bool AVIReader::isAtStreamChunk()
{
    auto const isDigit = [](std::uint8_t character) { return character >= '0' && character <= '9'; };
    if (!reader_.hasData(Riff::CHUNK_HEADER_SIZE))
        return false;
    auto header = reader_.readAligned(Riff::CHUNK_HEADER_SIZE);
    bool const hasNumber = isDigit(header->data()[0]) && isDigit(header->data()[1]);
    reader_.unget(std::move(header));
    return hasNumber;
}

void AVIReader::leaveList()
{
    lists_.pop_back();
    if (pendingStream_)
        streams_.push_back(*std::exchange(pendingStream_, std::nullopt));
}

/// Returns how many bytes of the payload it has read.
std::uint64_t AVIReader::parseHeaderChunk(ChunkHeader const& header)
{
    std::uint32_t const headerSize = std::min(header.size, HEADER_PAYLOAD_SIZE);
    switch (header.id) {
    case fourCC("avih"):
        mainHeader_ = parseMainHeader(readHeaderPayload(reader_, headerSize));
        return headerSize;
    case fourCC("strh"): {
        HeaderPayload const payload = readHeaderPayload(reader_, headerSize);
        pendingStream().type = loadLittleEndian<std::uint32_t>(&payload[0]);
        pendingStream().handler = loadLittleEndian<std::uint32_t>(&payload[4]);
        return headerSize;
    }
    case fourCC("strf"):
        pendingStream().format = readBytes(reader_, header.size);
        return header.size;
    case fourCC("indx"): {
        auto const bytes = readBytes(reader_, headerSize);
        pendingStream().indexedChunkId.reset();
        if (bytes.size() >= SUPER_INDEX_CHUNK_ID_OFFSET + sizeof(std::uint32_t))
            pendingStream().indexedChunkId = loadLittleEndian<std::uint32_t>(&bytes[SUPER_INDEX_CHUNK_ID_OFFSET]);
        return headerSize;
    }
    default:
        return 0;
    }
}

AVIReader::StreamRecord& AVIReader::pendingStream()
{
    if (!pendingStream_)
        pendingStream_ = StreamRecord();
    return *pendingStream_;
}

std::uint32_t AVIReader::streamWordOf(unsigned int stream) const
{
    if (auto const chunkId = streams_[stream].indexedChunkId)
        return rotateStreamNumberMask_ ? *chunkId >> 16 : *chunkId & 0xFFFF;
    std::uint8_t const digits[]{
        static_cast<std::uint8_t>('0' + stream / 10), static_cast<std::uint8_t>('0' + stream % 10)};
    return loadLittleEndian<std::uint16_t>(digits);
}

} // namespace Quorvel::Essence::AVI
