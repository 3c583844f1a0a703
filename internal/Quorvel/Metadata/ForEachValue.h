#pragma once

#include <Quorvel/Metadata/ElementAccess.h>
#include <Quorvel/Metadata/MetadataSet.h>

namespace Quorvel::Metadata {

/// Calls `f` with the valid elements that have a value, in the order of their labels, and `withInvalid` with the
/// invalid ones after them. It may add invalid elements.
template <typename F>
void forEachValue(MetadataSet const& set, bool withInvalid, F f)
{
    for (std::uint32_t i = 0; i < set.size(); ++i)
        if (Element* const element = ElementAccess::valued(set, i))
            f(*element);
    for (std::uint32_t i = 0; withInvalid && i < set.invalidSize(); ++i)
        if (Element& element = *set.invalidBegin()[i]; !element.empty())
            f(element);
}

} // namespace Quorvel::Metadata
