#pragma once

#include <Quorvel/MetaMetadata/Dictionary.h>

namespace Quorvel::Tests {

/// Loaded at the first call.
Templates::SharedPtr<MetaMetadata::Dictionary> standardDictionary();

} // namespace Quorvel::Tests
