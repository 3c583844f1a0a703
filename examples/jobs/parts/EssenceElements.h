#pragma once

// Which essence in a file belongs to which track.

#include "Common.h"

#include <Quorvel/KLV/Key.h>

#include <compare>
#include <list>
#include <string>
#include <vector>

namespace Jobs {

/// Names the essence of a track in a file: the BodySID of a container and the track number of an element in it.
struct ElementName {
    std::uint32_t bodySID;
    std::uint32_t trackNumber;

    /// The element count plays no part, as writers disagree about it.
    friend std::strong_ordering operator<=>(ElementName const& left, ElementName const& right);
    friend bool operator==(ElementName const& left, ElementName const& right) { return left <=> right == 0; }
};

/// Tells whether a key names an essence element that may have a track, whatever organisation has registered it.
bool isEssenceElement(Quorvel::KLV::Key const& key);
/// Tells whether an element has pictures, alone or together with sound.
bool hasPictures(ElementName const& element);
/// Tells whether an element is one of data, which many files have without a track for it.
bool isData(ElementName const& element);
/// Says that nothing was saved of an element.
std::string tellOfUnsaved(ElementName const& element);

/// Returns the essence tracks that can be told apart and measured.
std::list<Quorvel::Metadata::Structural::TimelineTrack*> timedEssenceTracks(
    Quorvel::Metadata::Structural::GenericPackage const& package);
/// Returns what the header metadata say, which is negative when they do not know.
Seconds durationOf(Quorvel::Metadata::Structural::TimelineTrack const& track);

/// A track of a source package of which a programme plays only a part: its clips may be shorter, or it is one of
/// several.
struct PartlyPlayedTrack {
    std::uint32_t trackID;
    ElementName element;
};
std::vector<PartlyPlayedTrack> partlyPlayedTracks(Quorvel::Metadata::Structural::ContentStorage const& storage,
    Quorvel::Metadata::Structural::GenericPackage const& programme);

} // namespace Jobs
