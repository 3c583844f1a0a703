#pragma once

#include <Quorvel/MXFIO/FutureUpdater.h>
#include <Quorvel/Packs/PartitionPack.h>
#include <Quorvel/Templates/SharedPtr.h>

#include <cstdint>

namespace Quorvel::MXFIO {

/// Hears from a PullCreator what has to be rewritten when the file is finished. It is called in the middle of a unit.
/// Offsets count from the first byte of the header partition pack, so they leave out a run-in.
class CreatorListener {
public:
    virtual ~CreatorListener() = default;

    /// A partition begins at `offset`. `packByteCount` is the size of its pack with the fill item behind it.
    virtual void handlePartition(
        std::uint64_t offset, Templates::SharedPtr<Packs::PartitionPack> pack, std::uint64_t packByteCount) = 0;
    /// The unit that begins at `offset` has bytes whose final value the updater will give later.
    virtual void handleFutureUpdater(std::uint64_t offset, Templates::SharedPtr<FutureUpdater> updater) = 0;
};

} // namespace Quorvel::MXFIO
