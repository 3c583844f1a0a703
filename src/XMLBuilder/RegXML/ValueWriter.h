#pragma once

#include <Quorvel/XMLBuilder/RegXML/SetWriter.h>

namespace Quorvel::XMLBuilder::RegXML {

/// Writes the value of a property into the attribute or element that is open. The sets that it owns go to `sets`.
void writeValue(Types::BaseType const& value, MetaMetadata::MetaElement const& definition, SetWriter& sets);

} // namespace Quorvel::XMLBuilder::RegXML
