#pragma once

#include <Quorvel/MetaMetadata/Dictionary.h>

#include <string>

namespace Quorvel::MetaMetadata {

/// What a dictionary says, whichever loader has filled it, in lines: the properties with their types and the sets that
/// they refer to, the sets with their members, and the static local tags.
std::string listing(Dictionary const& dictionary);

} // namespace Quorvel::MetaMetadata
