/*
 * Reads and writes the components of an RGBA layout, which lie in the wire bytes as pairs of code
 * and size.
 */
#include <Quorvel/Types/RGBALayout.h>

#include <Quorvel/Templates/Enforcement.h>

namespace Quorvel::Types {

namespace {

std::size_t offsetOf(unsigned int index)
{
    // Eight pairs of two bytes fill 16 bytes, so index 7 uses bytes 14 and 15.
    if (index >= 8)
        QUORVEL_THROW(InvalidValue, "Cannot set in this index");
    return 2 * index;
}

} // namespace

void RGBALayout::set(unsigned int index, RGBAComponent component)
{
    std::size_t const offset = offsetOf(index);
    wire_.bytes[offset] = component.code;
    wire_.bytes[offset + 1] = component.componentSize;
}

RGBALayout::RGBAComponent RGBALayout::get(unsigned int index) const
{
    std::size_t const offset = offsetOf(index);
    return {static_cast<RGBAComponent::Code>(wire_.bytes[offset]), wire_.bytes[offset + 1]};
}

} // namespace Quorvel::Types
