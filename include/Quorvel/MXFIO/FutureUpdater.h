#pragma once

namespace Quorvel::DataIO {
class Chain;
}

namespace Quorvel::MXFIO {

/// A patch for bytes that a KLVSource had to hand out before it knew them, such as the length of a clip-wrapped KLV.
class FutureUpdater {
public:
    virtual ~FutureUpdater() = default;

    /// Appends the final bytes to `chain` and sets `patchPosition` to where they belong in the file. `position` is
    /// where the unit that came with this updater begins in the file.
    virtual void update(unsigned long long position, unsigned long long& patchPosition, DataIO::Chain& chain) = 0;
    /// Tells whether the final bytes are known, so that `update` may be called.
    virtual bool ready() const = 0;
};

} // namespace Quorvel::MXFIO
