/*
 * Derives the frame layout, the label version and the essence container label from a wrapping
 * scheme.
 */
#include <Quorvel/GenericContainer/JPEG2000/Wrapping.h>

#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/KLV/Constant.h>

namespace Quorvel::GenericContainer::JPEG2000 {

void Wrapping::choose(Analyzer::WrappingScheme newScheme)
{
    scheme = newScheme;
    // An undefined scheme is stored all the same, but the layout and the label version keep the
    // values they had before.
    if (!hasDefinedScheme())
        return;
    bool const fields = hasFieldRate() || codestreamsPerEditUnit() == 2;
    frameLayout = fields ? FrameLayoutModes::SeparateFields : FrameLayoutModes::FullFrame;
    labelVersion = scheme <= Analyzer::CLIP_WRAPPING ? 0x07 : 0x0D;
}

Types::UniversalLabel Wrapping::essenceContainer() const
{
    constexpr KLV::ValueLabel<"07.0d.01.03.01.02.0c.01.00"> ESSENCE_CONTAINER;
    return withBytes(withBytes(ESSENCE_CONTAINER(), 7, {labelVersion}), 14, {static_cast<std::uint8_t>(scheme)});
}

} // namespace Quorvel::GenericContainer::JPEG2000
