/*
 * Joins several OPAtom builders so that the material package of each shows the essence tracks of
 * all. The host registers the builders and then calls commit(), which updates them, renumbers
 * their tracks, gives their material packages one common UID and clones each essence track into
 * the other packages. The clones affect a builder's operational pattern label only from its next
 * update() on.
 */
#include <Quorvel/OPBuilders/OPAtomAggregator.h>

#include "TrackRenumbering.h"

#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/OPBuilders/OPAtomBuilder.h>

#include <set>

namespace Quorvel::OPBuilders {

void OPAtomAggregator::addOPAtomBuilder(OPAtomBuilder* builder)
{
    // A null pointer is ignored. The builders are not owned and must still exist when commit()
    // runs.
    if (builder)
        opAtomBuilders_.push_back(builder);
}

void OPAtomAggregator::commit()
{
    auto const count = static_cast<unsigned int>(opAtomBuilders_.size());
    QUORVEL_ENFORCE(
        OperationNotAllowed, count > 1, "opAtomBuilders_.size () > 1", "Can only aggregate 2 or more OPAtomBuilder's.");
    // The set drops repeated pointers, so a smaller size reveals a builder that was added twice.
    if (std::set(opAtomBuilders_.begin(), opAtomBuilders_.end()).size() != count)
        QUORVEL_THROW(OperationNotAllowed, "Cannot aggregate an OPAtomBuilder with itself.");

    // A material track tells its data definition only after an update.
    for (OPAtomBuilder* const builder : opAtomBuilders_)
        builder->update();

    std::vector<TrackRenumbering> files;
    for (unsigned int i = 0; i < count; ++i)
        files.emplace_back(*opAtomBuilders_[i]->basic_, i + 1, count);
    // Renumbering precedes the cloning below, so the clones are made from tracks that have been
    // through it.
    for (TrackRenumbering& file : files)
        file.apply();

    for (unsigned int i = 0; i < count; ++i) {
        Structural::MaterialPackage& package = files[i].materialPackage();
        if (i > 0)
            package.packageUID(files.front().materialPackage().packageUID());
        unsigned int const firstEssenceIndex = Structural::getTimecodeTrack(package) ? 1 : 0;
        // Each builder receives a clone from each of the others: three builders make six clones.
        for (unsigned int other = 0; other < count; ++other)
            if (other != i)
                opAtomBuilders_[i]->addCloneOf(
                    *opAtomBuilders_[other], files[other].essenceTrack(), package, firstEssenceIndex + other);
    }
}

} // namespace Quorvel::OPBuilders
