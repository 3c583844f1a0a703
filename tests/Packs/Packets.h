/*
 * Takes packs through memory and back: joined puts the bytes of a packet together, read builds a
 * pack from them and written serializes it again.
 */
#pragma once

#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/DataIO/Memory/MemoryDataSource.h>
#include <Quorvel/KLV/Reader.h>

#include <gtest/gtest.h>

#include <initializer_list>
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

template <typename Pack>
Bytes written(Pack const& pack)
{
    DataIO::Memory::MemoryDataSink sink;
    pack.serialize(sink);
    // Also holds every pack to the size it announces; EXPECT lets the bytes be returned even so.
    EXPECT_EQ(sink.serializedSize(), pack.serializedSize());
    return Bytes(sink.rawBuffer(), sink.rawBuffer() + sink.serializedSize());
}

/// Reads a pack from the bytes of its packet.
template <typename Pack>
Pack read(Bytes const& bytes)
{
    DataIO::Memory::MemoryDataSource source(bytes.data(), bytes.size());
    std::uint64_t skipped = 0;
    // The temporary reader lives until the pack is built.
    return Pack(*KLV::Reader(source).nextKLV(skipped, 0));
}

} // namespace Quorvel::Tests
