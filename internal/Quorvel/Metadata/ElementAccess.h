#pragma once

#include <Quorvel/Metadata/Elements.h>

namespace Quorvel::Metadata {

/// How the library itself changes elements: the owner hears of it as always, but no value is refused.
struct ElementAccess {
    static void replace(Element& element, std::unique_ptr<Types::BaseType> value) { element.replace(std::move(value)); }
    static void remove(Detail::ListElement& element, unsigned int index) { element.removeUnchecked(index); }
    static void release(Element& element) noexcept { element.release(); }
};

} // namespace Quorvel::Metadata
