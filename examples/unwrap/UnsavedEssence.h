#pragma once

#include <Quorvel/KLV/Packet.h>
#include <Quorvel/MXFIO/Reader.h>
#include <Quorvel/Metadata/Structural/Sets.h>

#include <map>
#include <set>
#include <string>
#include <utility>

using Seconds = Quorvel::Templates::Rational<long long>;

/// Returns what the header metadata say, which is negative when they do not know.
Seconds durationOf(Quorvel::Metadata::Structural::TimelineTrack const& track);

/// This remembers which essence of a file was saved, and tells of the rest.
class SavedEssence {
public:
    explicit SavedEssence(Quorvel::MXFIO::Reader& reader) : reader_(reader) {}

    /// Counts a packet whose value has been read.
    void add(Quorvel::KLV::Packet const& packet);
    /// Prints what the package does not play, and warns of what belongs to its tracks or to none.
    void tellOfTheRest(std::string const& file, Quorvel::Metadata::Structural::ContentStorage const& storage,
        Quorvel::Metadata::Structural::GenericPackage const& package);

private:
    /// The BodySID of a container and the track number of an element in it, without the element count, about which
    /// writers disagree.
    using Element = std::pair<std::uint32_t, std::uint32_t>;

    static Element elementOf(std::uint32_t bodySID, std::uint32_t trackNumber);
    static std::set<Element> nameUnplayedElements(Quorvel::Metadata::Structural::ContentStorage const& storage,
        Quorvel::Metadata::Structural::GenericPackage const& package);
    std::map<Element, std::uint32_t> findUnsavedElements(bool searchesAll);
    std::uint64_t earliestSavedEnd(std::uint32_t bodySID) const;
    void search(Quorvel::MXFIO::Partition& partition, std::uint64_t offset, bool toEnd,
        std::map<Element, std::uint32_t>& unsaved);
    bool hasUnsavedBytes(Element const& element, Quorvel::KLV::PacketHeader const& packet) const;

    Quorvel::MXFIO::Reader& reader_;
    std::map<Element, std::uint64_t> savedEnds_; // The last saved bytes of each element end here in the file.
};
