#pragma once

#include <Quorvel/MXFIO/FutureUpdater.h>
#include <Quorvel/Templates/Rational.h>
#include <Quorvel/Templates/SharedPtr.h>

namespace Quorvel::MXFIO {

/// The KLV packets of one stream, which a partition writer pulls unit by unit.
class KLVSource {
public:
    virtual ~KLVSource() = default;

    /// Appends the next unit to `output`, or returns false when nothing more will come. The call that returns false
    /// may still append last bytes, and the writer writes them.
    ///
    /// `unitBoundary` becomes true when a partition may end behind these bytes, and false while a KLV is still open.
    /// `updater` becomes the pending patch of these bytes, or empty. `duration` becomes the seconds that they cover.
    virtual bool next(DataIO::Chain& output, bool& unitBoundary, Templates::SharedPtr<FutureUpdater>& updater,
        Templates::Rational<long long>& duration) = 0;
    /// Tells whether `next` would produce nothing more.
    virtual bool done() const = 0;
    /// Returns the size of the KLV alignment grid that the bytes follow; 0 and 1 mean that there is none.
    virtual unsigned int kagSize() const = 0;
};

} // namespace Quorvel::MXFIO
