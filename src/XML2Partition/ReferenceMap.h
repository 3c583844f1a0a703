#pragma once

#include <Quorvel/Types/UUID.h>
#include <Quorvel/XMLUtils/Xerces.h>

#include <optional>
#include <string>
#include <unordered_map>

namespace Quorvel::XML2Partition {

/// Leads from the InstanceUIDs that a document writes, which are only compared as texts, to those of the imported sets.
using ReferenceMap = std::unordered_map<std::u16string, Types::UUID>;

/// Tells a "_REF" element from that of a nested set.
bool isLink(xercesc::DOMElement const& element);

/// Returns the InstanceUID that a "_REF" element writes, if it has an attribute for it.
std::optional<std::u16string> targetOf(xercesc::DOMElement const& link);

/// Returns the InstanceUID in a property element, in the dotted form in which "_REF" elements write it.
std::u16string instanceUIDIn(xercesc::DOMElement const& property);

} // namespace Quorvel::XML2Partition
