#pragma once

// Groups of pictures that are predicted from each other, as `cut` needs them.

#include "PictureHeaders.h"
#include "StoredElements.h"

#include <functional>
#include <memory>
#include <vector>

namespace Jobs {

/// The pictures from one at which decoding can start up to the next. They are displayed in the places in which they are
/// stored, but in another order.
struct PictureGroup {
    long long start = 0; // The positions are those of content packages.
    std::vector<PictureHeader> pictures = {};

    /// Returns the place in which the picture of each place is stored. Places count from the start.
    std::vector<long long> storedPlaces() const;
    /// Tells whether the picture that is displayed at a position comes before the one that is stored first, and needs
    /// the group before.
    bool needsEarlierGroup(long long position) const;
};

/// A track of pictures that are predicted from each other. It goes by their headers, since many an index lacks the
/// display order, and that of a recording may end within a group.
class PredictedPictures {
public:
    /// Returns a new reader of the track, which goes on to the end of the file.
    using Open = std::function<std::unique_ptr<Quorvel::MXFIO::ElementReader>()>;

    PredictedPictures(Open open, bool isFinished);

    bool isAVC() const { return isAVC_; }
    /// Throws when the file does not have the whole group yet.
    PictureGroup groupAt(long long position) const;
    /// Returns a function that returns so many pictures, one after the other. Where only the first picture of the file
    /// has the headers that a decoder needs, the first of these gets them too.
    Elements read(long long position, long long count) const;

private:
    class Cursor;
    class GroupReader;

    Open open_;
    bool isFinished_;
    PictureHeaders headers_;  // These know the parameter sets of the first picture.
    bool knowsCodec_ = false; // Otherwise only the index tells.
    bool isAVC_ = false;
};

} // namespace Jobs
