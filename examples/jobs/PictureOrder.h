#pragma once

#include "PictureHeaders.h"

#include <Quorvel/DataIO/Chain.h>

#include <map>
#include <optional>
#include <string>

namespace Jobs {

/// Notices where pictures are missing in a stream of MPEG-2 or H.264, since the numbers of their display order leave a
/// gap there. It does not see that the last pictures of a GOP are missing.
class PictureOrder {
public:
    /// Takes a kind of `analyzerOf`.
    explicit PictureOrder(std::wstring const& kind) : headers_(kind) {}

    /// Takes the next picture, which begins at an offset of the chain, and how long all before it last.
    void add(Quorvel::DataIO::Chain const& data, std::uint64_t offset, Seconds const& time);
    /// Is called when the stream has ended.
    Notes notes();

private:
    void compare(std::size_t countToKeep);

    PictureHeaders headers_;
    std::map<long long, Seconds> waiting_; // Further pictures may still come between these.
    std::optional<long long> previous_;
    long long step_ = 0; // the smallest distance of two neighbours so far
    std::optional<Seconds> gap_;
};

} // namespace Jobs
