#pragma once

#include <MetaMetadata/Fixtures.h>
#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/Listeners/NullMetadataListener.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Types/Values.h>
#include <Support/Bytes.h>

#include <sstream>
#include <string>

namespace Quorvel::Metadata {

using MetaMetadata::key;
using MetaMetadata::label;
using MetaMetadata::tag;
using Tests::Bytes;
using Tests::bytesOf;
using Tests::joined;

// One property for each kind of element.
inline Types::UniversalLabel const COUNT = label(1);     // a required UInt32 with the tag 3C.01
inline Types::UniversalLabel const NUMBERS = label(2);   // array of one or two UInt32
inline Types::UniversalLabel const SCHEMES = label(3);   // batch of labels
inline Types::UniversalLabel const CHILD = label(4);     // strong reference to a set of class 2
inline Types::UniversalLabel const CHILDREN = label(5);  // array of them
inline Types::UniversalLabel const FRIENDS = label(6);   // batch of one or more weak references to sets of class 1
inline Types::UniversalLabel const MISPLACED = label(7); // UInt32 that no class declares
inline Types::UniversalLabel const EXPERIMENTAL = [] {   // UInt32
    Types::UniversalLabel experimental = label(8);
    experimental[8] = 0x0F;
    return experimental;
}();

inline Types::UniversalLabel const NAME = label(9);    // UTF-16 string
inline Types::UniversalLabel const CODING = label(10); // of JPEG 2000

/// Knows the classes 1 and Preface, with all these properties that are not misplaced, with packages and with an
/// ExtendedClipID, and the class 2 with nothing but its InstanceUID.
Templates::SharedPtr<MetaMetadata::Dictionary> smallDictionary();

std::unique_ptr<PartitionMetadata> newMetadata();

template <typename T>
T& elementOf(MetadataSet* set, Types::UniversalLabel const& label)
{
    return dynamic_cast<T&>(*set->find(label));
}

inline std::unique_ptr<Types::SimpleDataType> number(std::uint32_t value)
{
    return std::make_unique<Types::UInt32>(value);
}

/// Writes down what it hears. Labels, keys and values stand for themselves with their last byte: "created1 1+5 1:5>6
/// 2:{5}[1]+7 2:{5 7}[0]- 2-{7} ".
class Recorder final : public Listeners::NullMetadataListener {
public:
    /// What happened since the last call.
    std::string heard();

    void createdMetadataSet(MetadataSet* set) override;
    void removedMetadataSet(MetadataSet* set) override;
    void addedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::BaseType const& value) override;
    void updatedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::SimpleDataType const& oldValue, Types::SimpleDataType const& newValue) override;
    void updatedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::Collection const& oldCollection, Types::Collection const& newCollection) override;
    void updatedElementCollection(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::Collection const& collection, unsigned int index, Types::BaseType const* item) override;
    void removedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::BaseType const& oldValue) override;

private:
    std::ostringstream log_;
};

} // namespace Quorvel::Metadata
