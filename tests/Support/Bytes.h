#pragma once

#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/DataIO/Memory/MemoryDataSource.h>
#include <Quorvel/KLV/Reader.h>

#include <gtest/gtest.h>

#include <initializer_list>
#include <utility>
#include <vector>

namespace Quorvel::Tests {

using Bytes = std::vector<std::uint8_t>;

inline Bytes joined(std::initializer_list<Bytes> parts)
{
    Bytes all;
    for (Bytes const& part : parts)
        all.insert(all.end(), part.begin(), part.end());
    return all;
}

inline Bytes bytesOf(DataIO::Memory::MemoryDataSink const& sink)
{
    return {sink.rawBuffer(), sink.rawBuffer() + sink.serializedSize()};
}

/// What a value or a pack writes, which must have the size that it says.
template <typename T>
Bytes written(T const& object)
{
    DataIO::Memory::MemoryDataSink sink;
    object.serialize(sink);
    if constexpr (requires { object.serializedSize(); }) {
        EXPECT_EQ(sink.serializedSize(), object.serializedSize());
    }
    return bytesOf(sink);
}

/// Makes a T from a KLV value of these bytes.
template <typename T, typename... Arguments>
T read(Bytes const& bytes, Arguments&&... arguments)
{
    DataIO::Memory::MemoryDataSource source(bytes.data(), bytes.size());
    KLV::Value value(source, bytes.size());
    return T(value, std::forward<Arguments>(arguments)...);
}

/// Makes a pack from the bytes of its packet.
template <typename Pack>
Pack readPacket(Bytes const& bytes)
{
    DataIO::Memory::MemoryDataSource source(bytes.data(), bytes.size());
    std::uint64_t skipped = 0;
    return Pack(*KLV::Reader(source).nextKLV(skipped, 0));
}

} // namespace Quorvel::Tests
