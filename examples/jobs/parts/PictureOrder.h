#pragma once

#include "PictureHeaders.h"

#include <Quorvel/DataIO/Chain.h>

#include <map>
#include <optional>
#include <string>

namespace Jobs {

/// Notices where pictures are missing in a stream of MPEG-2 or H.264, since the numbers of their display order leave a
/// gap there. The last pictures of a GOP leave none, and H.264 without B pictures mostly has no such numbers.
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
    long long smallestStep_ = 0;
    long long largestStep_ = 0;
    Seconds timeOfLargestStep_;
};

} // namespace Jobs
