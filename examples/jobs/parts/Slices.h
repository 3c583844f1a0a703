#pragma once

// Makes slices and streams of bytes in memory.

#include <Quorvel/DataIO/BufferSliceSource.h>
#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/DataIO/Memory/MemoryBlockFactory.h>
#include <Quorvel/DataIO/Slice.h>
#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Templates/SharedPtr.h>

#include <algorithm>
#include <cstdint>
#include <memory>
#include <span>
#include <utility>

namespace Jobs {

/// Makes a slice of so many bytes, which the caller fills.
inline std::unique_ptr<Quorvel::DataIO::Slice> newSlice(std::uint64_t size)
{
    auto const memory = Quorvel::DataIO::Memory::MemoryBlockFactory::instance()->create(size);
    return std::make_unique<Quorvel::DataIO::Slice>(memory.block());
}

/// Makes a slice of equal bytes.
inline std::unique_ptr<Quorvel::DataIO::Slice> filled(std::uint64_t size, std::uint8_t byte)
{
    auto slice = newSlice(size);
    std::fill_n(slice->data(), size, byte);
    return slice;
}

/// Moves all slices of a chain into a stream.
inline void writeAll(Quorvel::DataIO::Chain& bytes, Quorvel::DataIO::BufferSliceSource& stream)
{
    while (!bytes.empty())
        stream.write(bytes.pop_front());
}

/// Makes a stream of the bytes themselves.
inline Quorvel::Templates::SharedPtr<Quorvel::DataIO::SliceSource> streamOf(Quorvel::DataIO::Chain bytes)
{
    Quorvel::Templates::SharedPtr<Quorvel::DataIO::BufferSliceSource> const stream(
        new Quorvel::DataIO::BufferSliceSource);
    writeAll(bytes, *stream);
    stream->close();
    return stream;
}

/// Makes a stream that has a copy of the bytes.
inline Quorvel::Templates::SharedPtr<Quorvel::DataIO::SliceSource> streamOf(std::span<std::uint8_t const> bytes)
{
    auto slice = newSlice(bytes.size());
    std::copy(bytes.begin(), bytes.end(), slice->data());
    Quorvel::DataIO::Chain copy;
    copy.push_back(std::move(slice));
    return streamOf(std::move(copy));
}

/// Returns the next bytes of a stream, at most so many, and leaves them there.
inline std::unique_ptr<Quorvel::DataIO::Slice> peek(Quorvel::DataIO::SliceReader& stream, std::uint64_t size)
{
    Quorvel::DataIO::Chain next;
    stream.read(size, next);
    auto bytes = next.makeSlice(0, next.size());
    stream.unget(next);
    return bytes;
}

} // namespace Jobs
