#pragma once

#include <Quorvel/OPBuilders/MaterialPackageProxy.h>
#include <Quorvel/OPBuilders/WrappingContext.h>
#include <Quorvel/Templates/SharedPtr.h>
#include <Quorvel/Types/UMID.h>
#include <Quorvel/Types/UniversalLabel.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <memory>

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

/// Builds the header metadata of a new file in one of the generalized operational patterns, OP1a to OP3c. Which one it
/// is follows from the material packages and clips that the host adds. The builder owns the handles that it returns;
/// the sets belong to the header metadata, which may outlive it.
class GenericOPBuilder {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Makes header metadata with a Preface, an Identification of the host and an empty ContentStorage. The product
    /// version may be null, and a null date stands for the present time. The two flags are the qualifiers of the
    /// operational pattern: the essence is in other files, and the file cannot be played as a stream.
    GenericOPBuilder(Templates::SharedPtr<MetaMetadata::Dictionary> dictionary, wchar_t const* companyName,
        wchar_t const* productName, wchar_t const* versionString, Types::UUID const& productUID,
        Types::ProductVersion const* productVersion, Types::Timestamp const* modificationDate, bool externalEssence,
        bool nonStream, WrappingContext const& wrappingContext);
    ~GenericOPBuilder();

    Templates::SharedPtr<Metadata::PartitionMetadata> metadata() const;

    /// Adds a material package with a timecode track that begins at `start`, which must be defined: a track with 0
    /// frames per second makes other programs fail. `editRate` is that of the timecode. The first form makes a new
    /// PackageUID.
    MaterialPackageProxy* createMaterialPackage(Utils::TimeCode const& start, Templates::Rational<int> const& editRate,
        unsigned int timecodeTrackNumber, unsigned int timecodeTrackID);
    MaterialPackageProxy* createMaterialPackage(Utils::TimeCode const& start, Templates::Rational<int> const& editRate,
        Types::UMID32 const& packageUID, unsigned int timecodeTrackNumber, unsigned int timecodeTrackID);

    /// The label of the operational pattern as far as it is known; `update()` completes it.
    Types::UniversalLabel currentOP() const;

    /// While the essence is external, `update()` leaves the Preface's EssenceContainers empty.
    void externalEssence(bool external) { externalEssence_ = external; }
    /// Lets `update()` leave the label for multiple wrappings out of the Preface's EssenceContainers.
    void suppressMultipleWrappingsUL(bool suppress) { suppressMultipleWrappingsUL_ = suppress; }

    /// Computes the durations of the material packages from those of the source packages, and the Preface's
    /// OperationalPattern and EssenceContainers. A host calls it before the first unit of the file is written, and
    /// again when the creator's status is BEFORE_FOOTER: only then do the footer and the rewritten header get the final
    /// durations. Throws InvalidFormat for a source package that lacks what is needed.
    void update();

private:
    std::unique_ptr<BasicOPBuilder_impl> basic_;
    bool externalEssence_;
    bool suppressMultipleWrappingsUL_ = false;
};

} // namespace Quorvel::OPBuilders
