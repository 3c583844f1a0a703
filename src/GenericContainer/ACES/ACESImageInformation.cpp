/*
 * Keeps the attributes of an OpenEXR header by name and derives picture geometry from them.
 * Attributes arrive through appendAttribute, and the getters look them up by name and type at each
 * call, so nothing derived is cached. A missing attribute or a value out of range ends in
 * InvalidFormat. Window arithmetic is done in 64 bits and narrowed at the end, so extreme
 * coordinates are refused instead of wrapping around.
 */
#include <Quorvel/GenericContainer/ACES/ACESImageInformation.h>

#include <Quorvel/Platform/Text.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Templates/SafeCast.h>

#include <cmath>
#include <limits>

namespace Quorvel::GenericContainer::ACES {

namespace {

template <typename T>
void checkType(AbstractAttributeStructure const& attribute, wchar_t const* typeName)
{
    QUORVEL_ENFORCE(InvalidFormat, valueOf<T>(attribute), "concreteAttribute != nullptr",
        L"Received " + Platform::stringToWstring(attribute.name().c_str()) + L" attribute but it is not of type " +
            typeName + L" but " + Platform::stringToWstring(attribute.typeName().c_str()) + L" instead");
}

// Returns a reference to the stored value, so it must not outlive the attribute.
template <typename T>
T const& required(ACESImageInformation const& information, std::string_view name)
{
    T const* const value = information.find<T>(name);
    QUORVEL_ENFORCE(InvalidFormat, value, ("m_" + std::string(name) + " != nullptr").c_str(), missingAttribute(name));
    return *value;
}

template <typename T>
T narrow(std::int64_t value)
{
    return Templates::safeCast<T, Exceptions::InvalidFormat>(value);
}

/// The number of pixels that a window has along the axis "x" or "y".
std::uint32_t extent(std::string const& window, std::string const& axis, std::int64_t minimum, std::int64_t maximum)
{
    // Window and axis names serve only the message. Equal bounds are refused too, so the result is
    // at least 2.
    QUORVEL_ENFORCE(InvalidFormat, maximum > minimum,
        (window + ".m_" + axis + "Max > " + window + ".m_" + axis + "Min").c_str(),
        ("Inconsistent values for " + window + " attribute: " + axis + "Max = '" + std::to_string(maximum) + "' and " +
            axis + "Min = '" + std::to_string(minimum) + "'.")
            .c_str());
    // Both bounds belong to the window: 0 to 1919 gives 1920 pixels. The full range of a 32-bit
    // coordinate would give 4294967296, which no longer fits and is refused.
    return narrow<std::uint32_t>(maximum + 1 - minimum);
}

} // namespace

std::wstring missingAttribute(std::string_view name)
{
    return L"Required " + std::wstring(name.begin(), name.end()) + L" attribute was not found in EXR frame.";
}

void ACESImageInformation::appendAttribute(std::shared_ptr<AbstractAttributeStructure const> const& attribute)
{
    std::string const& name = attribute->name();
    // The first attribute of a name wins and a duplicate is dropped, though the type check below
    // still applies to the duplicate.
    attributes_.try_emplace(name, attribute);
    if (name == "dataWindow" || name == "displayWindow")
        checkType<Box2i>(*attribute, L"Box2i");
    else if (name == "channels")
        checkType<ChList>(*attribute, L"ChList");
    else if (name == "pixelAspectRatio")
        checkType<float>(*attribute, L"float");
}

Box2i const& ACESImageInformation::getDataWindow() const { return required<Box2i>(*this, "dataWindow"); }
Box2i const& ACESImageInformation::getDisplayWindow() const { return required<Box2i>(*this, "displayWindow"); }
float ACESImageInformation::getPixelAspectRatio() const { return required<float>(*this, "pixelAspectRatio"); }

ChList const& ACESImageInformation::getChannels() const
{
    ChList const& list = required<ChList>(*this, "channels");
    std::size_t const count = list.m_channels.size();
    QUORVEL_ENFORCE(InvalidFormat, count == 3 || count == 4,
        "m_channels -> m_channels.size () >= 3 && m_channels -> m_channels.size () <= 4",
        L"Unexpected channel count of " + std::to_wstring(count) +
            L" in EXR frame. Expecting 3 or 4 depending on whether alpha is present.");
    return list;
}

// Goes through getChannels, so a count other than 3 or 4 throws instead of answering false.
bool ACESImageInformation::hasAlpha() const { return getChannels().m_channels.size() == 4; }

std::uint32_t ACESImageInformation::parseStoredWidth() const
{
    return extent("dataWindow", "x", getDataWindow().m_xMin, getDataWindow().m_xMax);
}

std::uint32_t ACESImageInformation::parseStoredHeight() const
{
    return extent("dataWindow", "y", getDataWindow().m_yMin, getDataWindow().m_yMax);
}

std::uint32_t ACESImageInformation::parseDisplayWidth() const
{
    return extent("displayWindow", "x", getDisplayWindow().m_xMin, getDisplayWindow().m_xMax);
}

std::uint32_t ACESImageInformation::parseDisplayHeight() const
{
    return extent("displayWindow", "y", getDisplayWindow().m_yMin, getDisplayWindow().m_yMax);
}

std::int32_t ACESImageInformation::parseDisplayXOffset() const
{
    // Widened so that the subtraction cannot overflow. With the data window starting at -10 and
    // the display window at 0, the offset is 10; it is negative when the display window starts
    // first.
    std::int64_t const origin = getDataWindow().m_xMin;
    return narrow<std::int32_t>(getDisplayWindow().m_xMin - origin);
}

std::int32_t ACESImageInformation::parseDisplayYOffset() const
{
    std::int64_t const origin = getDataWindow().m_yMin;
    return narrow<std::int32_t>(getDisplayWindow().m_yMin - origin);
}

Templates::Rational<int> ACESImageInformation::parseAspectRatio() const
{
    std::uint32_t const width = parseDisplayWidth();
    std::uint32_t const height = parseDisplayHeight();
    float const pixelAspectRatio = getPixelAspectRatio();
    // Scales the width to square pixels and rounds to the nearest whole number: 1828 pixels with a
    // ratio of 2.0 become 3656. The upper limit is tested before the cast to int, which would be
    // undefined for a larger or infinite number.
    double const squarePixels = std::floor(static_cast<double>(static_cast<float>(width) * pixelAspectRatio) + 0.5);
    // A ratio that is not a number fails both comparisons.
    if (!(pixelAspectRatio >= 0 && squarePixels <= std::numeric_limits<int>::max()))
        QUORVEL_THROW(InvalidFormat,
            L"The pixelAspectRatio of " + std::to_wstring(pixelAspectRatio) + L" in EXR frame gives no aspect ratio.");
    // The height may exceed what an int holds, and narrow then throws.
    return {static_cast<int>(squarePixels), narrow<int>(height)};
}

} // namespace Quorvel::GenericContainer::ACES
