#pragma once

#include <Quorvel/Utils/ClassAllocation.h>

#include <vector>

namespace Quorvel::OPBuilders {

class OPAtomBuilder;

/// Ties the builders of several OP-Atom files into one clip, such as a picture file and its sound files. It does not
/// own them; they must live until `commit()` has returned.
///
/// The `update()` of each builder then takes the durations of the other files too, so only one thread at a time may
/// work on the files of a group. A file is complete when its header is rewritten after the essence of all has ended.
class OPAtomAggregator {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// The essence track of the n-th builder gets the TrackID n. A null builder is ignored.
    void addOPAtomBuilder(OPAtomBuilder* builder);

    /// Gives all material packages the PackageUID of the first, and the same tracks: the timecode track, with TrackID
    /// 0, and the essence tracks of all files. It is called once, when the material packages have their clips.
    ///
    /// Throws OperationNotAllowed, and renumbers nothing, for fewer than two builders, for one whose material package
    /// has no picture or sound track, and for a package in which two tracks would get the same TrackID.
    void commit();

private:
    std::vector<OPAtomBuilder*> opAtomBuilders_;
};

} // namespace Quorvel::OPBuilders
