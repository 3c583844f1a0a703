#pragma once

#include <Quorvel/ByteCoders/BERCoder.h>
#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/KLV/Key.h>

namespace Quorvel::KLV {

/// A packet that is being put together. It reaches its sink in one write, or not at all when its length does not fit
/// its length field.
class PacketBuffer final : public DataIO::Memory::MemoryDataSink {
public:
    PacketBuffer(Key const& key, std::uint8_t berLength, std::uint64_t valueLength)
        : MemoryDataSink(std::uint64_t{key.size()} + berLength + valueLength)
    {
        std::uint8_t field[ByteCoders::MAX_BER_SIZE];
        ByteCoders::codeBER(valueLength, berLength, field);
        write(key.rawBuffer(), key.size());
        write(field, berLength);
    }

    template <std::integral T>
    void writeNumber(T number)
    {
        std::uint8_t bytes[sizeof number];
        ByteCoders::storeBigEndian(number, bytes);
        write(bytes, sizeof bytes);
    }

    void writeTo(DataIO::DataSink& sink) const { sink.write(rawBuffer(), serializedSize()); }
};

} // namespace Quorvel::KLV
