#pragma once

#include <Quorvel/MetaMetadata/Dictionary.h>
#include <Quorvel/MetaMetadata/MetaAttributes.h>
#include <Quorvel/Packs/PrimerPack.h>
#include <Quorvel/Templates/SharedPtr.h>

#include <memory>
#include <set>

namespace Quorvel::Metadata {

/// PartitionDictionary tells which local tags stand for which properties in one partition: those that the dictionary
/// assigns for all files, and those that the partition's primer pack assigns.
class PartitionDictionary {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// With null for the primer pack, it begins with an empty one.
    PartitionDictionary(
        Templates::SharedPtr<MetaMetadata::Dictionary> dictionary, std::unique_ptr<Packs::PrimerPack> primer);
    /// Returns a copy with a primer pack of its own.
    PartitionDictionary copy() const;

    /// Returns the label of a tag, never null. With `strict` the primer pack must have the tag, and agree with the
    /// dictionary on one that the dictionary assigns. Throws InvalidLocalTag, NotFoundInPrimer, LocalTagNotFound or
    /// UniversalLabelCollision.
    Types::UniversalLabel const* find(Types::LocalTag const& tag, bool strict) const;
    /// Returns the tag of a label in the primer pack, never null. Throws LocalTagNotFound.
    Types::LocalTag const* find(Types::UniversalLabel const& label) const;
    /// Returns the tag of a label. A label without a tag gets one: that of the dictionary, or else the next free one
    /// from 80.00 on. Throws InvalidLocalTag when all are used.
    Types::LocalTag const* findOrGenerate(Types::UniversalLabel const& label);

    struct Resolution {
        Types::UniversalLabel const* label;            ///< null when there is none
        MetaMetadata::UnknownAttribute::Reason reason; ///< why there is none
    };
    /// Works as `find` does, but returns the reason for a failure instead of throwing it.
    Resolution resolve(Types::LocalTag const& tag, bool strict) const;

    /// Tells whether the tag stands for anything in this partition.
    bool isUsed(Types::LocalTag const& tag) const;
    /// Keeps a tag that unknown bytes are written under from ever standing for a label.
    void reserve(Types::LocalTag const& tag) { reservedTags_.insert(tag); }
    /// Returns the next dynamic tag that is not used. Throws InvalidLocalTag when all are.
    Types::LocalTag generateTag();

    Templates::SharedPtr<MetaMetadata::Dictionary> dictionary() const { return dictionary_; }
    /// Returns the primer pack, which this dictionary keeps owning.
    Packs::PrimerPack* primer() const { return primer_.get(); }

private:
    Templates::SharedPtr<MetaMetadata::Dictionary> dictionary_;
    std::unique_ptr<Packs::PrimerPack> primer_;
    std::set<Types::LocalTag> reservedTags_;
    std::uint32_t nextTag_; // FF.FF is the last
};

} // namespace Quorvel::Metadata
