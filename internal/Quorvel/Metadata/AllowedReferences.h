#pragma once

namespace Quorvel::MetaMetadata {
class MetaElement;
}

namespace Quorvel::Metadata {

class MetadataSet;

/// Throws MetadataSetReferenceNotAllowed when the dictionary does not let the property refer to sets of that class.
void checkIfSetCanBeReferenced(MetaMetadata::MetaElement const* metaElement, MetadataSet const* target);

} // namespace Quorvel::Metadata
