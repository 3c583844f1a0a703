/*
 * Builds header metadata with the OPAtom pattern and keeps its label, durations and essence
 * containers current. After the host has added packages and clips, update() completes the
 * builder's own material packages, refreshes the tracks cloned from other builders, and then
 * derives the label's qualifiers from the material package. A builder in an aggregated group keeps
 * pointers to the other builders' metadata, so these must stay alive while it is updated.
 */
#include <Quorvel/OPBuilders/OPAtomBuilder.h>

#include "BasicOPBuilder_impl.h"

#include <Quorvel/Metadata/Structural/PackageFunctions.h>

#include <algorithm>

namespace Quorvel::OPBuilders {

using namespace Structural;

namespace {

constexpr KLV::ValueLabel<"02.0d.01.02.01.10.00.00.00"> OP_ATOM;
constexpr int QUALIFIER_BYTE = 13;
constexpr std::uint8_t SEVERAL_SOURCE_CLIPS = 0x01;
constexpr std::uint8_t SEVERAL_ESSENCE_TRACKS = 0x02;

/// The material package that the qualifiers describe, or null.
MaterialPackage const* getMaterialPackage(BasicOPBuilder_impl const& builder)
{
    // After topLevelFilePackage() the primary package is a source package, so the cast gives null
    // and the first material package in the content storage is taken.
    if (auto const* const primary = dynamic_cast<MaterialPackage const*>(builder.preface().primaryPackage()))
        return primary;
    auto const packages = builder.packages<MaterialPackage>();
    return packages.empty() ? nullptr : packages.front();
}

void copyDurations(Sequence const& from, Sequence& to)
{
    to.duration(from.duration());
    // Components are matched by position, up to the shorter of the two sequences, and a pair with
    // a null component is skipped.
    unsigned int const count = std::min(from.structuralComponentsCount(), to.structuralComponentsCount());
    for (unsigned int i = 0; i < count; ++i) {
        StructuralComponent const* const original = from.structuralComponent(i);
        StructuralComponent* const clone = to.structuralComponent(i);
        if (original && clone)
            clone->duration(original->duration());
    }
}

} // namespace

OPAtomBuilder::OPAtomBuilder(Templates::SharedPtr<MetaMetadata::Dictionary> dictionary, wchar_t const* companyName,
    wchar_t const* productName, wchar_t const* versionString, Types::UUID const& productUID,
    Types::ProductVersion const* productVersion, Types::Timestamp const* modificationDate,
    WrappingContext const& wrappingContext)
    : basic_(new BasicOPBuilder_impl(std::move(dictionary),
          {companyName, productName, versionString, productUID, productVersion}, modificationDate, wrappingContext)),
      label_(OP_ATOM())
{
    basic_->preface().operationalPattern(&label_);
}

OPAtomBuilder::~OPAtomBuilder() = default;

Templates::SharedPtr<Metadata::PartitionMetadata> OPAtomBuilder::metadata() const { return basic_->metadata(); }

MaterialPackageProxy* OPAtomBuilder::createMaterialPackage(Utils::TimeCode const& start, EditRate const& editRate)
{
    // Track number and track ID keep their default of 0, so the IDs of added tracks are sought
    // from 1 upwards.
    return basic_->createMaterialPackage({start, editRate}, nullptr);
}

void OPAtomBuilder::topLevelFilePackage(SourcePackage const& package) { basic_->preface().primaryPackage(&package); }

void OPAtomBuilder::update()
{
    basic_->updateMaterialPackages();
    for (ClonedTrack const& track : clonedTracks_) {
        // The result must not depend on the order in which the host updates the builders of a group.
        track.otherBuilder->updateMaterialPackages();
        // The clone has no proxy that would update it, so the durations are carried over from the
        // original, which has just been brought up to date.
        copyDurations(sequenceOf(*track.original), sequenceOf(*track.clone));
    }
    // The qualifiers depend on the clips and tracks present now, so the label is written to the
    // Preface again after this.
    updateQualifiers();
    basic_->preface().operationalPattern(&label_);
    basic_->clearEssenceContainers();
    basic_->appendEssenceContainers(basic_->getEssenceContainers());
}

// Bits are only added, so a qualifier stays once it has applied. Two essence tracks, one of them
// with two clips, give 0x01 | 0x02 = 0x03. Tracks cloned into the package by an aggregation count
// as well.
void OPAtomBuilder::updateQualifiers()
{
    std::list<TimelineTrack*> tracks;
    if (MaterialPackage const* const package = getMaterialPackage(*basic_))
        getAllEssenceTracks(*package, tracks);
    for (TimelineTrack const* const track : tracks)
        if (track->sequence()->structuralComponentsCount() > 1)
            label_[QUALIFIER_BYTE] |= SEVERAL_SOURCE_CLIPS;
    if (tracks.size() > 1)
        label_[QUALIFIER_BYTE] |= SEVERAL_ESSENCE_TRACKS;
}

void OPAtomBuilder::addCloneOf(
    OPAtomBuilder const& other, Track const& original, MaterialPackage& package, unsigned int index)
{
    auto& clone = dynamic_cast<Track&>(*original.clone(true, basic_->metadata().get()));
    // The original names the Identification of the other builder, which belongs to other metadata,
    // so track and sequence are made to name this builder's own.
    clone.generation(&basic_->identification());
    sequenceOf(clone).generation(&basic_->identification());
    package.addTrack(index, &clone);
    // Only pointers to both tracks are kept; update() reads the original through them each time.
    clonedTracks_.push_back({other.basic_, &original, &clone});
}

} // namespace Quorvel::OPBuilders
