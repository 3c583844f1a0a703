#pragma once

#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/DataIO/Memory/MemoryDataSource.h>
#include <Quorvel/KLV/Value.h>
#include <Quorvel/Types/BaseType.h>

#include <utility>
#include <vector>

namespace Quorvel::Tests {

using Bytes = std::vector<std::uint8_t>;

/// Makes a T from a KLV value of these bytes.
template <typename T, typename... Arguments>
T read(Bytes const& bytes, Arguments&&... arguments)
{
    DataIO::Memory::MemoryDataSource source(bytes.data(), bytes.size());
    KLV::Value value(source, bytes.size());
    return T(value, std::forward<Arguments>(arguments)...);
}

inline Bytes written(Types::BaseType const& value)
{
    DataIO::Memory::MemoryDataSink sink;
    value.serialize(sink);
    return {sink.rawBuffer(), sink.rawBuffer() + sink.serializedSize()};
}

} // namespace Quorvel::Tests
