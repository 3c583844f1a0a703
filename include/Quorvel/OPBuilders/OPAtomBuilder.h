#pragma once

#include <Quorvel/OPBuilders/MaterialPackageProxy.h>
#include <Quorvel/OPBuilders/WrappingContext.h>
#include <Quorvel/Templates/SharedPtr.h>
#include <Quorvel/Types/UniversalLabel.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <vector>

namespace Quorvel::MetaMetadata {
class Dictionary;
}
namespace Quorvel::Metadata {
class PartitionMetadata;
}
namespace Quorvel::Types {
class ProductVersion;
class Timestamp;
class UUID;
} // namespace Quorvel::Types
namespace Quorvel::Utils {
class TimeCode;
}

namespace Quorvel::OPBuilders {

class BasicOPBuilder_impl;

/// Builds the header metadata of a new OP-Atom file (SMPTE ST 390), whose file package has one essence track. The
/// builder owns the handles that it returns; the sets belong to the header metadata, which may outlive it.
///
/// All essence of such a file is in one body partition, and its footer has the whole index table. So the host calls
/// `headerPartitionHasEssence(false)` on the creator, and sets no limit for the length of partitions.
class OPAtomBuilder {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Makes header metadata with a Preface, an Identification of the host and an empty ContentStorage. The product
    /// version may be null, and a null date stands for the present time.
    OPAtomBuilder(Templates::SharedPtr<MetaMetadata::Dictionary> dictionary, wchar_t const* companyName,
        wchar_t const* productName, wchar_t const* versionString, Types::UUID const& productUID,
        Types::ProductVersion const* productVersion, Types::Timestamp const* modificationDate,
        WrappingContext const& wrappingContext);
    OPAtomBuilder(OPAtomBuilder const&) = delete;
    OPAtomBuilder& operator=(OPAtomBuilder const&) = delete;
    ~OPAtomBuilder();

    Templates::SharedPtr<Metadata::PartitionMetadata> metadata() const;

    /// Adds a material package with a timecode track that begins at `start` and has the TrackID 0. `start` must be
    /// defined: a track with 0 frames per second makes other programs fail. `editRate` is that of the timecode.
    MaterialPackageProxy* createMaterialPackage(Utils::TimeCode const& start, Templates::Rational<int> const& editRate);

    /// Makes the package the Preface's PrimaryPackage, as OP-Atom demands of the package whose essence the file holds.
    void topLevelFilePackage(Metadata::Structural::SourcePackage const& package);

    /// Computes the durations of the material packages from those of the source packages, and the Preface's
    /// OperationalPattern and EssenceContainers. A host calls it before the first unit of the file is written, and
    /// again when the creator's status is BEFORE_FOOTER: only then do the footer and the rewritten header get the final
    /// durations. Throws InvalidFormat for a source package that lacks what is needed.
    void update();

private:
    friend class OPAtomAggregator;

    /// A track of the material package that stands for the essence of another file of the same clip.
    struct ClonedTrack {
        Templates::SharedPtr<BasicOPBuilder_impl> otherBuilder;
        Metadata::Structural::Track const* original;
        Metadata::Structural::Track* clone;
    };

    void addCloneOf(OPAtomBuilder const& other, Metadata::Structural::Track const& original,
        Metadata::Structural::MaterialPackage& package, unsigned int index);
    void updateQualifiers();

    Templates::SharedPtr<BasicOPBuilder_impl> basic_;
    Types::UniversalLabel label_;
    std::vector<ClonedTrack> clonedTracks_;
};

} // namespace Quorvel::OPBuilders
