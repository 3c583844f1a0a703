#pragma once

#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/MetadataSet.h>

namespace Quorvel::Metadata {

/// How the library itself gets at elements and changes them: the owner hears of it as always, but no value is refused.
struct ElementAccess {
    static void replace(Element& element, std::unique_ptr<Types::BaseType> value) { element.replace(std::move(value)); }
    static void remove(Detail::ListElement& element, unsigned int index) { element.removeUnchecked(index); }
    static void release(Element& element) noexcept { element.release(); }
    /// The valid element in that place among the class's attributes; null when it is empty. Asking does not make it.
    static Element* valued(MetadataSet const& set, std::size_t index)
    {
        Element* const element = set.elements_[index].get();
        return element && !element->empty() ? element : nullptr;
    }
};

} // namespace Quorvel::Metadata
