/*
 * Checks ACES images against the container rules in two independent steps and throws InvalidFormat
 * at the first violation. validateRequiredAttributes looks at one image: the attributes must be
 * there, and some must hold fixed values. validateBitstreamConsistency compares two images and
 * demands the same geometry and the same channels. Neither keeps state, so the caller has to hold
 * on to the previous image.
 */
#include <Quorvel/GenericContainer/ACES/ACESValidation.h>

#include <Quorvel/GenericContainer/ACES/ACESImageInformation.h>
#include <Quorvel/Templates/Enforcement.h>

#include <string>
#include <string_view>

namespace Quorvel::GenericContainer::ACES {

namespace {

constexpr unsigned char NO_COMPRESSION = 0;
constexpr unsigned char INCREASING_Y = 0;
constexpr unsigned char DECREASING_Y = 1;

// Throws when find yields null, so callers may use the result without a test. The reference points
// to the attribute that find returned and must not outlive it.
template <typename T>
T const& required(ACESImageInformation const& information, std::string_view name)
{
    T const* const value = information.find<T>(name);
    QUORVEL_ENFORCE(InvalidFormat, value, (std::string(name) + " != nullptr").c_str(), missingAttribute(name));
    return *value;
}

// Takes the found value as an int, so that an unsigned char is printed as a number: a compression
// of 3 appears as '3' and not as a control character.
std::wstring wrongValue(std::wstring const& section, wchar_t const* name, wchar_t const* allowed, int found)
{
    return L"As determined by section " + section + L" @ SMPTE ST 2065-4:2013, " + name +
           L" attribute shall contain the value " + allowed + L", but the value '" + std::to_wstring(found) +
           L"' was found instead.";
}

std::wstring textOf(std::uint32_t size) { return std::to_wstring(size); }

// Together with the overload for sizes this lets one generic check print each kind of value; a
// ratio of 1/1 reads "1:1".
std::wstring textOf(Templates::Rational<int> const& ratio)
{
    return std::to_wstring(ratio.numerator()) + L":" + std::to_wstring(ratio.denominator());
}

} // namespace

void validateRequiredAttributes(ACESImageInformation const& information)
{
    int const flag = required<int>(information, "acesImageContainerFlag");
    QUORVEL_ENFORCE(InvalidFormat, flag == 1, "*acesImageContainerFlag == 1",
        wrongValue(L"9.2", L"acesImageContainerFlag", L"'1'", flag));
    // The result is dropped, because only the presence of this attribute matters here. The same
    // holds for the two screen window attributes below.
    required<Chromaticities>(information, "chromaticities");
    unsigned char const compression = required<unsigned char>(information, "compression");
    QUORVEL_ENFORCE(InvalidFormat, compression == NO_COMPRESSION, "*compression == 0",
        wrongValue(L"9.19", L"compression", L"'0'", compression));
    unsigned char const lineOrder = required<unsigned char>(information, "lineOrder");
    QUORVEL_ENFORCE(InvalidFormat, lineOrder == INCREASING_Y || lineOrder == DECREASING_Y,
        "*lineOrder == 0 || *lineOrder == 1", wrongValue(L"9.19", L"lineOrder", L"'0' or '1'", lineOrder));
    required<V2F>(information, "screenWindowCenter");
    required<float>(information, "screenWindowWidth");
}

void validateBitstreamConsistency(ACESImageInformation const& previous, ACESImageInformation const& current)
{
    // Takes a pointer to a member function, so one lambda serves sizes, ratio and flag. The unit
    // text is put before the old value only.
    auto const check = [&](auto operation, std::string const& name, wchar_t const* what, wchar_t const* unit = L"") {
        auto const before = (previous.*operation)();
        auto const now = (current.*operation)();
        QUORVEL_ENFORCE(InvalidFormat, before == now,
            ("m_previousImageInformation." + name + " () == m_imageInformation." + name + " ()").c_str(),
            L"Inconsistent " + std::wstring(what) + L" received in bitstream, changed from " + unit + textOf(before) +
                L" to " + textOf(now) + L".");
    };
    check(&ACESImageInformation::parseStoredWidth, "parseStoredWidth", L"StoredWidth");
    check(&ACESImageInformation::parseStoredHeight, "parseStoredHeight", L"StoredHeight");
    check(&ACESImageInformation::parseDisplayWidth, "parseDisplayWidth", L"DisplayWidth");
    check(&ACESImageInformation::parseDisplayHeight, "parseDisplayHeight", L"DisplayHeight");
    check(&ACESImageInformation::parseAspectRatio, "parseAspectRatio", L"AspectRatio");
    // A bool has no textOf of its own and is converted to std::uint32_t, so lost alpha reads
    // "changed from flag value 1 to 0".
    check(&ACESImageInformation::hasAlpha, "hasAlpha", L"Alpha channel presence", L"flag value ");
}

} // namespace Quorvel::GenericContainer::ACES
