#pragma once

namespace Quorvel::Metadata {
class MetadataSet;
class SimpleElement;
} // namespace Quorvel::Metadata

namespace Quorvel::XMLBuilder::RegXML {

/// Returns the property by which RegXML names the set, which its class gives as "UniqueID", or null when there is none.
/// Throws InvalidElement for a set without a class, and NotFound when the class does not declare that property.
Metadata::SimpleElement const* lookupUniqueIDElement(Metadata::MetadataSet const& set);

} // namespace Quorvel::XMLBuilder::RegXML
