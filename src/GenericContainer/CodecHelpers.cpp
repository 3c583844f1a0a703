/*
 * Provides stateless checks and text builders for code that reads or wraps essence. The checks
 * throw an exception that describes the problem and otherwise return quietly. The text builders
 * produce message fragments, such as the element suffix that ContainerBuilder appends to its
 * errors.
 */
#include <Quorvel/GenericContainer/CodecHelpers.h>

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/DataIO/SyncWordFinder.h>
#include <Quorvel/Metadata/Structural/MultipleDescriptor.h>
#include <Quorvel/Metadata/Structural/SourcePackage.h>
#include <Quorvel/Templates/Enforcement.h>

namespace Quorvel::GenericContainer {

unsigned char elementTypeFor(
    unsigned char scheme, unsigned char frameWrapped, unsigned char clipWrapped, std::wstring_view analyzer)
{
    // After this check, anything that is not FRAME must be CLIP, so the return below needs no
    // third case.
    if (scheme != WrappingSchemes::FRAME && scheme != WrappingSchemes::CLIP)
        QUORVEL_THROW(InvalidValue, L"Unknown wrapping kind for " + std::wstring(analyzer) + L".");
    return scheme == WrappingSchemes::FRAME ? frameWrapped : clipWrapped;
}

Types::UniversalLabel withBytes(Types::UniversalLabel label, int first, std::initializer_list<std::uint8_t> bytes)
{
    // The label was passed by value, so the caller's own stays unchanged. With first = 14 and two
    // bytes, positions 14 and 15 are replaced; the run must end within the label.
    for (std::uint8_t const byte : bytes)
        label[first++] = byte;
    return label;
}

void enforceNoLaterFrame(DataIO::SliceReader& reader, DataIO::SyncWordFinder& frameStart, std::wstring const& codec)
{
    constexpr std::uint64_t STEP = 1 << 20;
    // Taken before the search moves on, so that the message names the damaged place and not the
    // later frame.
    std::uint64_t const offset = reader.absoluteOffset();
    // Searches the rest of the input in steps of 1 MiB. Reaching the end without a frame start is
    // accepted, so damage behind the last frame does not throw.
    while (reader.hasData()) {
        DataIO::SyncResult dropped;
        if (frameStart.find(STEP, dropped))
            QUORVEL_THROW(InvalidFormat, L"The " + codec + L" stream is damaged at offset " + std::to_wstring(offset) +
                                             L", and more frames follow.");
    }
}

Metadata::Structural::MultipleDescriptor* multipleDescriptorOf(Metadata::Structural::SourcePackage const* package)
{
    // A null package or a package without a descriptor gives null. Only a descriptor of another
    // type throws.
    auto* const descriptor = package ? package->descriptor() : nullptr;
    auto* const multipleDescriptor = dynamic_cast<Metadata::Structural::MultipleDescriptor*>(descriptor);
    QUORVEL_ENFORCE(InvalidStructure, !descriptor || multipleDescriptor, "multipleDescriptor != 0",
        "Expecting a MultipleDescriptor in the SourcePackage.");
    return multipleDescriptor;
}

std::wstring fractionText(Templates::Rational<int> const& fraction)
{
    return std::to_wstring(fraction.numerator()) + L"/" + std::to_wstring(fraction.denominator());
}

std::wstring elementText(EssenceAnalyzer::EssenceAnalyzerType kind, std::size_t number)
{
    // Indexed by the analyzer kind, so the order must follow the enumeration's values. Sound with
    // number 2 gives " (sound element 2)".
    constexpr wchar_t const* KINDS[] = {L"system", L"compound", L"picture", L"sound", L"data"};
    return L" (" + std::wstring(KINDS[kind]) + L" element " + std::to_wstring(number) + L")";
}

void enforceUnchanged(char const* expression, char const* what, long long before, long long now, long long frame)
{
    QUORVEL_ENFORCE(InvalidFormat, before == now, expression,
        L"Bitstream " + Platform::stringToWstring(what) + L" information has changed. It was '" +
            std::to_wstring(before) + L"' and changed to '" + std::to_wstring(now) + L"' for frame " +
            std::to_wstring(frame) + L".");
}

} // namespace Quorvel::GenericContainer
