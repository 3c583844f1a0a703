#pragma once

// Elements of content packages, as `cut` copies them.

#include <Quorvel/DataIO/Slice.h>
#include <Quorvel/GenericContainer/EditUnit.h>
#include <Quorvel/MXFIO/ElementReader.h>

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

namespace Jobs {

/// An element of a content package, with what the index says of it.
struct StoredElement {
    std::unique_ptr<Quorvel::DataIO::Slice> bytes; // This is null behind the last element.
    Quorvel::GenericContainer::IndexParameters index = {};
    bool isFiller = false; // The track has ended before its pictures.
};

/// Returns the next element of a track.
using Elements = std::function<StoredElement()>;

/// The size of a track's elements in bytes.
struct ElementSize {
    int largest = 0; // This is 0 when there is no limit.
    bool isConstant = false;

    bool operator==(ElementSize const&) const = default;
};

/// Reads the next element. Throws when the file ends within it.
StoredElement readElement(Quorvel::MXFIO::ElementReader& reader);

/// Returns the bytes that were read of a value already, and the rest of it. Throws when the file ends within it. Memory
/// grows only with what is there, whatever length the file claims.
std::unique_ptr<Quorvel::DataIO::Slice> readRest(std::vector<std::uint8_t> const& start, Quorvel::KLV::Value& value);

} // namespace Jobs
