#pragma once

#include "../jobs/parts/EssenceElements.h"

#include <Quorvel/KLV/Packet.h>
#include <Quorvel/MXFIO/Reader.h>

#include <map>
#include <set>

/// Remembers which essence of a file was saved, and finds the rest.
class SavedEssence {
public:
    explicit SavedEssence(Quorvel::MXFIO::Reader& reader) : reader_(reader) {}

    /// Counts a packet whose value has been read.
    void add(Quorvel::KLV::Packet const& packet);
    std::size_t elementCount() const { return savedEnds_.size(); }

    struct Rest {
        std::vector<Jobs::ElementName> elements; // Nothing was saved of them.
        bool goesOn = false;                     // More follows of others.
    };
    /// Leaves out the tracks that are played only in part. Only keys and lengths are read, and only at the start of
    /// each partition and behind the earliest end of a saved element, unless everything is to be searched.
    Rest findRest(std::vector<Jobs::PartlyPlayedTrack> const& partlyPlayed, bool searchesAll);

private:
    std::uint64_t earliestSavedEnd(std::uint32_t bodySID) const;
    void search(
        Quorvel::MXFIO::Partition& partition, std::uint64_t offset, bool toEnd, std::set<Jobs::ElementName>& unsaved);
    bool hasUnsavedBytes(Jobs::ElementName const& element, Quorvel::KLV::PacketHeader const& packet) const;

    Quorvel::MXFIO::Reader& reader_;
    std::map<Jobs::ElementName, std::uint64_t> savedEnds_; // The last saved bytes of each element end here in the file.
};
