#pragma once

#include <Quorvel/Metadata/MetadataSet.h>

namespace Quorvel::Metadata {

/// Calls `f` with the valid elements in the order of their labels and, `withInvalid`, with the invalid ones after them.
/// It may add invalid elements.
template <typename F>
void forEachElement(MetadataSet const& set, bool withInvalid, F f)
{
    for (auto const& [label, element] : set)
        f(*element);
    for (std::uint32_t i = 0; withInvalid && i < set.invalidSize(); ++i)
        f(*set.invalidBegin()[i]);
}

} // namespace Quorvel::Metadata
