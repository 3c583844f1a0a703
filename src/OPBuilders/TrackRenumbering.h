#pragma once

#include "BasicOPBuilder_impl.h"

#include <vector>

namespace Quorvel::OPBuilders {

/// Gives the tracks of one OP-Atom file the TrackIDs that they have in a group of files: the picture or sound track
/// gets the number of the file, and the timecode track 0. This concerns the material package and the file packages.
class TrackRenumbering {
public:
    /// Changes nothing yet. Throws OperationNotAllowed for a file that cannot be number `number` of `fileCount` files.
    TrackRenumbering(BasicOPBuilder_impl const& builder, unsigned int number, unsigned int fileCount);

    /// Renumbers the tracks, mends the clips and descriptors that refer to them, and moves the timecode tracks to the
    /// front of their packages.
    void apply();

    Structural::MaterialPackage& materialPackage() const { return *materialPackage_; }
    /// The picture or sound track of the material package.
    Structural::Track const& essenceTrack() const { return *essenceTrack_; }

private:
    struct Change {
        Structural::GenericPackage* package;
        Structural::Track* track;
        unsigned int oldID;
        unsigned int newID;
    };

    /// `takenIDs` are those that tracks of other files will have in the package.
    void plan(Structural::GenericPackage& package, std::set<unsigned int> takenIDs);
    void mendClipsOf(Structural::Sequence const& sequence) const;
    static void renumber(Change const& change);

    BasicOPBuilder_impl const& builder_;
    unsigned int number_;
    Structural::MaterialPackage* materialPackage_ = nullptr;
    Structural::Track const* essenceTrack_ = nullptr;
    std::vector<Change> changes_;
};

} // namespace Quorvel::OPBuilders
