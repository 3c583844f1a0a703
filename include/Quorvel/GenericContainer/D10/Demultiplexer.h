#pragma once

#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>
#include <map>

namespace Quorvel::GenericContainer::D10 {

/// Splits a stream of D-10 content packages, whose items each have a type byte and a little-endian length, into a slice
/// source for each type of item.
///
/// Reading one source reads the stream up to its next item. Other items wait in their sources if those are enabled, and
/// are dropped if not. The sources may outlive the demultiplexer. They end quietly where the stream is cut, and throw
/// InvalidFormat when no item begins within the maximum to skip, an item has more than 16 MiB or an element is larger
/// than its item.
class Demultiplexer {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Reads nothing yet.
    Demultiplexer(Templates::SharedPtr<DataIO::SliceSource> input, std::uint64_t maximumToSkip);
    ~Demultiplexer();

    /// Returns the source of whole system items, as SystemItemAnalyzer takes them.
    Templates::SharedPtr<DataIO::SliceSource> enableSystemsSliceSource();
    /// These three return the data of the items' elements, without any headers. An MPEG2VideoEssenceAnalyzer for D-10
    /// takes the pictures, and an AES3EssenceAnalyzer the sound.
    Templates::SharedPtr<DataIO::SliceSource> enablePictureSliceSource();
    Templates::SharedPtr<DataIO::SliceSource> enableAudioSliceSource();
    Templates::SharedPtr<DataIO::SliceSource> enableAuxiliaryBlockSource();

private:
    class Worker;

    Templates::SharedPtr<DataIO::SliceSource> enable(std::uint8_t itemType);

    Templates::SharedPtr<Worker> worker_;
    std::map<std::uint8_t, Templates::SharedPtr<DataIO::SliceSource>> outputs_;
};

} // namespace Quorvel::GenericContainer::D10
