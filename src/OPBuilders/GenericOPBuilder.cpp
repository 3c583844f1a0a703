/*
 * Builds header metadata with a generalized operational pattern and keeps its label and its list
 * of essence containers current. The metadata itself is made by basic_, whose calculator gathers
 * what the clips demand while the host adds them. The host adds packages and clips first; update()
 * then examines them, completes the durations and writes label and containers to the Preface.
 * Changes made after that need another update().
 */
#include <Quorvel/OPBuilders/GenericOPBuilder.h>

#include "BasicOPBuilder_impl.h"

#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/Wrappings.h>

namespace Quorvel::OPBuilders {

using namespace Structural;

namespace {

// Counts by the data definition of each track's sequence, so a timecode track does not add to the
// result. A track that lacks a sequence or a definition ends the count with InvalidFormat.
unsigned int countEssenceTracks(SourcePackage const& package)
{
    unsigned int count = 0;
    for (unsigned int i = 0; i < package.tracksCount(); ++i) {
        Track const* const track = package.track(i);
        QUORVEL_ENFORCE(InvalidFormat, track, "track != nullptr", "Track is null");
        Sequence const* const sequence = track->sequence();
        QUORVEL_ENFORCE(InvalidFormat, sequence, "seq != nullptr", "Track has no sequence");
        Types::UniversalLabel const* const definition = sequence->dataDefinition();
        QUORVEL_ENFORCE(InvalidFormat, definition, "definition != nullptr", "Sequence has no Data Definition");
        if (isEssenceDataDefinition(*definition))
            ++count;
    }
    return count;
}

// One source package with two essence tracks is enough; two packages with one each are not.
bool checkMultiTrack(std::vector<SourcePackage*> const& packages)
{
    return std::any_of(packages.begin(), packages.end(),
        [](SourcePackage const* package) { return countEssenceTracks(*package) > 1; });
}

} // namespace

GenericOPBuilder::GenericOPBuilder(Templates::SharedPtr<MetaMetadata::Dictionary> dictionary,
    wchar_t const* companyName, wchar_t const* productName, wchar_t const* versionString, Types::UUID const& productUID,
    Types::ProductVersion const* productVersion, Types::Timestamp const* modificationDate, bool externalEssence,
    bool nonStream, WrappingContext const& wrappingContext)
    : basic_(new BasicOPBuilder_impl(std::move(dictionary),
          {companyName, productName, versionString, productUID, productVersion}, modificationDate, wrappingContext)),
      externalEssence_(externalEssence)
{
    OPCalculator& calculator = basic_->calculator();
    calculator.qualify(OPCalculator::EXTERNAL_ESSENCE, externalEssence);
    calculator.qualify(OPCalculator::NON_STREAM_FILE, nonStream);
    // The Preface gets a pattern here already, before the first update(). NON_STREAM_FILE is
    // decided here alone, as update() does not touch it.
    basic_->preface().operationalPattern(&calculator.label());
}

GenericOPBuilder::~GenericOPBuilder() = default;

Templates::SharedPtr<Metadata::PartitionMetadata> GenericOPBuilder::metadata() const { return basic_->metadata(); }

MaterialPackageProxy* GenericOPBuilder::createMaterialPackage(Utils::TimeCode const& start, EditRate const& editRate,
    unsigned int timecodeTrackNumber, unsigned int timecodeTrackID)
{
    return basic_->createMaterialPackage({start, editRate, timecodeTrackNumber, timecodeTrackID}, nullptr);
}

MaterialPackageProxy* GenericOPBuilder::createMaterialPackage(Utils::TimeCode const& start, EditRate const& editRate,
    Types::UMID32 const& packageUID, unsigned int timecodeTrackNumber, unsigned int timecodeTrackID)
{
    return basic_->createMaterialPackage({start, editRate, timecodeTrackNumber, timecodeTrackID}, &packageUID);
}

// This already reflects the item complexity that added clips have demanded, while ganged packages
// and multiple tracks enter the label only in update().
Types::UniversalLabel GenericOPBuilder::currentOP() const { return basic_->calculator().label(); }

void GenericOPBuilder::update()
{
    OPCalculator& calculator = basic_->calculator();
    calculator.qualify(OPCalculator::EXTERNAL_ESSENCE, externalEssence_);
    // Unlike the complexities, this qualifier is withdrawn again once no source package has more
    // than one essence track.
    calculator.qualify(OPCalculator::MULTI_TRACK, checkMultiTrack(basic_->packages<SourcePackage>()));
    auto const& materialPackages = basic_->materialPackages();
    // This compares the packages of first clips and needs no durations, but it has to come before
    // the label is written below.
    if (materialPackages.size() == 1 && materialPackages.front()->playsSeveralPackages())
        calculator.require(OPCalculator::GANGED_PACKAGES);

    basic_->updateMaterialPackages();
    basic_->preface().operationalPattern(&calculator.label());

    basic_->clearEssenceContainers();
    // With external essence the list stays empty, and the descriptors are not asked for labels, so
    // one without a label raises no exception here.
    if (externalEssence_)
        return;
    auto labels = basic_->getEssenceContainers();
    if (suppressMultipleWrappingsUL_)
        labels.erase(Wrappings::multipleWrapping());
    basic_->appendEssenceContainers(labels);
}

} // namespace Quorvel::OPBuilders
