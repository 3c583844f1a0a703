#pragma once

#include <Quorvel/GenericContainer/ACES/ACESAttributes.h>
#include <Quorvel/Templates/Rational.h>
#include <Quorvel/Utils/SMPTETimeCode.h>

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>

namespace Quorvel::GenericContainer::ACES {

/// What the header of one frame says about its picture. Copies share the attributes.
///
/// The get and parse operations throw InvalidFormat when an attribute that they need is missing or makes no sense, and
/// when their result does not fit its type.
class ACESImageInformation {
public:
    /// Keeps the attribute unless there is one of its name already. Throws InvalidFormat when one of the four
    /// attributes that the geometry needs has the wrong type.
    void appendAttribute(std::shared_ptr<AbstractAttributeStructure const> const& attribute);
    bool hasAttributes() const { return !attributes_.empty(); }

    /// The value of the attribute of that name, or null when there is none or it is of another type.
    template <typename T>
    T const* find(std::string_view name) const
    {
        auto const found = attributes_.find(name);
        return found == attributes_.end() ? nullptr : valueOf<T>(*found->second);
    }

    Box2i const& getDataWindow() const;
    Box2i const& getDisplayWindow() const;
    /// The channels, of which there are three or four.
    ChList const& getChannels() const;
    float getPixelAspectRatio() const;

    std::uint32_t parseStoredWidth() const;
    std::uint32_t parseStoredHeight() const;
    std::uint32_t parseDisplayWidth() const;
    std::uint32_t parseDisplayHeight() const;
    std::int32_t parseDisplayXOffset() const;
    std::int32_t parseDisplayYOffset() const;
    bool hasAlpha() const;
    /// The aspect ratio of the display window.
    Templates::Rational<int> parseAspectRatio() const;

    std::uint32_t m_versionField = 0;
    /// The number of bytes in the frame, its header and filler included; 0 until the frame is read.
    std::uint64_t m_frameSize = 0;
    Utils::TimeCode m_timeCode;

private:
    std::map<std::string, std::shared_ptr<AbstractAttributeStructure const>, std::less<>> attributes_;
};

/// The message that tells of an attribute that a frame must have and lacks.
std::wstring missingAttribute(std::string_view name);

} // namespace Quorvel::GenericContainer::ACES
