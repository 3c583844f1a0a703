#pragma once

#include <Quorvel/MetaMetadata/Dictionary.h>

namespace Quorvel::Tests {

/// Loaded at the first call.
Templates::SharedPtr<MetaMetadata::Dictionary> standardDictionary();

/// Returns the standard dictionary with all that RegXML needs, which is loaded at the first call.
Templates::SharedPtr<MetaMetadata::Dictionary> regXMLDictionary();

} // namespace Quorvel::Tests
