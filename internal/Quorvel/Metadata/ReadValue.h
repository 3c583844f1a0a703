#pragma once

#include <Quorvel/Types/BaseType.h>

#include <memory>

namespace Quorvel::KLV {
class Value;
}

namespace Quorvel::MetaMetadata {
class MetaElement;
}

namespace Quorvel::Metadata {

/// Reads a value of the type that the property has.
std::unique_ptr<Types::BaseType> readValue(MetaMetadata::MetaElement const& metaElement, KLV::Value& value);

} // namespace Quorvel::Metadata
