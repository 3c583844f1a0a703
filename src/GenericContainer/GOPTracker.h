#pragma once

#include <Quorvel/GenericContainer/EditUnit.h>

#include <optional>

namespace Quorvel::IndexTables {
class IndexEntry;
}

namespace Quorvel::GenericContainer {

/// Follows the pictures of the one element that has temporal dependencies, and gives each index entry its key-frame
/// offset and its temporal offset: those of the analyzer, or else ones that are derived from the picture types.
///
/// The derivation takes B pictures to be shown in their stored order, before the I or P picture that precedes them.
class GOPTracker {
public:
    /// Sets the offsets of the entry, whose flags also tell of the other elements. If the next stored picture is a B
    /// picture, `distanceToNextB` says how many content packages later it comes.
    void addPicture(IndexTables::IndexEntry& entry, IndexParameters const& picture, std::optional<int> distanceToNextB);
    /// Marks the entry of a content package that has no picture as predicted, so that no decoder starts there.
    void addGap(IndexTables::IndexEntry& entry);

private:
    long long deriveKeyFrameOffset(IndexTables::IndexEntry& entry, std::uint8_t flags);
    long long deriveTemporalOffset(std::optional<int> distanceToNextB);

    // The positions are those of content packages, counted from the first picture.
    long long position_ = -1;
    /// A stream that begins with a predicted picture has its key frame somewhere before the start.
    long long keyFrame_ = -2;
    bool sawKeyFrame_ = false;
    /// The B pictures that follow the key frame of an open GOP need the key frame before it, if there is one.
    bool inOpenGOPStart_ = false;
    std::optional<long long> earlierKeyFrame_;
    /// This is the last I or P picture.
    std::optional<long long> anchor_;
};

} // namespace Quorvel::GenericContainer
