/*
 * Writes a set as RegXML: an element for its class, children for its properties in schema order,
 * and a uid attribute if it has a unique identifier. Owned sets are nested where the reference
 * stands, as writeValue calls back into write for them. The counters depth_ and setsWritten_ span
 * that whole recursion and bound it.
 */
#include <Quorvel/XMLBuilder/RegXML/SetWriter.h>

#include "ValueWriter.h"

#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/NestingLimit.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/XMLBuilder/RegXML/UniqueID.h>

namespace Quorvel::XMLBuilder::RegXML {

namespace {

/// RegXML repeats a set for each of its owners, so a few dozen sets could ask for a document without end.
constexpr std::uint64_t MOST_COPIES_PER_SET = 100;

MetaMetadata::MetaMetadataSet const& classOf(Metadata::MetadataSet const& set)
{
    QUORVEL_ENFORCE(InvalidElement, set.metaMetadataSet(), "metaMetadataSet != nullptr",
        "Dark MetadataSets are not allowed for Reg XML serialization.");
    return *set.metaMetadataSet();
}

} // namespace

// The class names the element through its UniqueID property, a label in dotted hexadecimal form.
// The result is null if the class has no such property, or if the set has no SimpleElement under
// that label.
Metadata::SimpleElement const* lookupUniqueIDElement(Metadata::MetadataSet const& set)
{
    wchar_t const* label = nullptr;
    if (!classOf(set).getOptionalProperty(L"UniqueID", label))
        return nullptr;
    return dynamic_cast<Metadata::SimpleElement const*>(
        set.find(Types::UniversalLabel(label, Types::DOTTED_HEXADECIMAL_REPRESENTATION)));
}

SetWriter::SetWriter(XMLDocumentSerializer& document, Metadata::PartitionMetadata const& metadata)
    : document_(document),
      metadata_(metadata)
{
}

void SetWriter::write(Metadata::MetadataSet const& set)
{
    // A cycle of owners ends here, as each round adds to the depth.
    if (++depth_ > Metadata::NESTING_LIMIT)
        QUORVEL_THROW(InvalidFormat, "The MetadataSets own each other, or are nested too deep for Reg XML.");
    // With 3 sets the limit is 300: counts 0 to 300 pass, so the 302nd call throws.
    if (setsWritten_++ > MOST_COPIES_PER_SET * metadata_.size())
        QUORVEL_THROW(InvalidFormat, "The MetadataSets have too many owners for Reg XML.");

    startNode(classOf(set));
    for (Property const& property : order_.propertiesOf(set)) {
        startNode(property.definition);
        // A required collection that the set lacks comes without a value and stays an empty
        // element.
        if (property.value)
            writeValue(*property.value, property.definition, *this);
        document_.endNode();
    }
    writeUniqueID(set);
    document_.endNode();
    --depth_;
}

void SetWriter::startNode(MetaMetadata::PropertyMap const& entry)
{
    XMLName const& name = names_.of(entry);
    document_.startNode(name.tag.c_str(), name.uri.c_str(), name.prefix.c_str());
}

void SetWriter::writeUniqueID(Metadata::MetadataSet const& set)
{
    Metadata::SimpleElement const* const uniqueID = lookupUniqueIDElement(set);
    if (!uniqueID || uniqueID->empty())
        return;
    document_.startAttribute(L"uid", REG_URI, REG_PREFIX);
    writeValue(*uniqueID->value(), *uniqueID->metaElement(), *this);
    document_.endAttribute();
}

} // namespace Quorvel::XMLBuilder::RegXML
