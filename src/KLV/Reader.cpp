/*
 * Searches a data source for keys, decodes the length behind each and opens or skips the value.
 * nextHeader() leaves the source at the first byte of the value, so openValue() or skipValue() has
 * to deal with that value before the next header is read. A peeked key is kept in peeked_ and
 * holds only while the source still stands at peekedEnd_.
 */
#include <Quorvel/KLV/Reader.h>

#include <Quorvel/ByteCoders/BERCoder.h>
#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/StreamingDataSource.h>
#include <Quorvel/DataIO/WaitForBytes.h>
#include <Quorvel/KLV/Sizes.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/Hexadecimal.h>

#include <algorithm>

namespace Quorvel::KLV {

namespace {

constexpr std::uint64_t START_SIZE = 5; // the bytes by which a key is recognised

// Needs START_SIZE bytes. For PEEK_KEY the fifth must be 0 to 3 or 5; other kinds accept any value
// there.
bool startsKey(std::uint8_t const* bytes, Reader::PEEK_KIND kind)
{
    bool const isOfKey = bytes[4] <= 5 && bytes[4] != 4; // the categories but labels
    return ByteCoders::loadBigEndian<std::uint32_t>(bytes) == 0x060E2B34 && (isOfKey || kind != Reader::PEEK_KEY);
}

[[noreturn]] void throwKeyNotFound(std::uint64_t skipped, std::uint64_t position)
{
    using Utils::hexadecimal;
    // The search began START_SIZE and the skipped bytes before the position: at 108 with 3
    // skipped, it was 100.
    QUORVEL_THROW(KeyNotFound, L"Exceeded maximum bytes to skip before finding a key. Started to search at 0x" +
                                   hexadecimal(position - START_SIZE - skipped) + L" Skipped 0x" +
                                   hexadecimal(skipped) + L" current position: 0x" + hexadecimal(position));
}

} // namespace

Reader::Reader(DataIO::DataSource& source)
    : source_(&source),
      growing_(dynamic_cast<DataIO::StreamingDataSource*>(&source))
{
}

// findKey() asks this only after startsKey() has said no, so a true result widens what counts as a
// key.
bool Reader::isValidStartKey(std::uint8_t const*, std::uint64_t) { return false; }

std::unique_ptr<Packet> Reader::nextKLV(std::uint64_t& skipped, std::uint64_t maxSkip)
{
    return openValue(nextHeader(skipped, maxSkip));
}

PacketHeader Reader::nextHeader(std::uint64_t& skipped, std::uint64_t maxSkip)
{
    Key const key = peekNextKey(skipped, maxSkip);

    std::uint8_t field[ByteCoders::MAX_BER_SIZE];
    readExactly(field, 1);
    std::uint8_t const berLength = ByteCoders::decodeBERSize(field[0]);
    // Must come before the next read, because field has room for MAX_BER_SIZE bytes only.
    QUORVEL_ENFORCE(InvalidFormat, berLength <= ByteCoders::MAX_BER_SIZE, "berLength <= 9",
        "Invalid BER length. Please refer to S377M, heading 5.3.4 for more details.");
    // The size counts the first byte too: 0x83 announces 3 more, so 83 00 10 00 is read as 4096. A
    // size of 1 asks for nothing here.
    readExactly(field + 1, berLength - 1u);
    std::uint64_t length = 0;
    ByteCoders::decodeBER(field, berLength, length);

    peeked_.reset();
    return {key, berLength, length, peekedEnd_ - KEY_SIZE};
}

std::unique_ptr<Packet> Reader::openValue(PacketHeader const& header)
{
    return std::make_unique<Packet>(header.key, header.berLength, header.length, *source_, header.keyOffset, growing_);
}

void Reader::skipValue(PacketHeader const& header) { Value(*source_, header.length, growing_).discard(); }

// Leaves the source behind the key, not in front of it. If the key was peeked before, skipped is
// 0, as the bytes were reported by the call that found it.
Key Reader::peekNextKey(std::uint64_t& skipped, PEEK_KIND kind, std::uint64_t maxSkip)
{
    skipped = 0;
    if (!peeked_ || source_->absoluteOffset() != peekedEnd_) {
        peeked_ = findKey(skipped, kind, maxSkip);
        peekedEnd_ = source_->absoluteOffset();
    }
    return *peeked_;
}

Key Reader::findKey(std::uint64_t& skipped, PEEK_KIND kind, std::uint64_t maxSkip)
{
    std::uint8_t bytes[KEY_SIZE];
    readExactly(bytes, START_SIZE);
    while (!startsKey(bytes, kind) && !isValidStartKey(bytes, START_SIZE)) {
        // Moves the window on by one byte, so that a key is found at any offset. With a maxSkip of
        // 0 the first mismatch already throws, after one more byte has been read.
        std::copy(bytes + 1, bytes + START_SIZE, bytes);
        readExactly(bytes + START_SIZE - 1, 1);
        if (++skipped > maxSkip)
            throwKeyNotFound(skipped, source_->absoluteOffset());
    }
    readExactly(bytes + START_SIZE, KEY_SIZE - START_SIZE);
    return Key(bytes);
}

void Reader::readExactly(std::uint8_t* buffer, std::uint64_t size)
{
    std::uint64_t got = 0;
    while (got < size) {
        std::uint64_t const count = source_->read(buffer + got, size - got);
        got += count;
        if (count > 0)
            continue;
        // A read of 0 bytes is final for an ordinary source, but a growing one may still receive
        // data, so it is asked again until its end is reached.
        if (!growing_ || source_->endOfStream())
            QUORVEL_THROW(NotEnoughData, "Not enough data");
        DataIO::waitForBytes();
    }
}

} // namespace Quorvel::KLV
