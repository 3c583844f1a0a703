#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

/// The attributes of an OpenEXR header (SMPTE ST 2065-4), and the types of their values.
namespace Quorvel::GenericContainer::ACES {

/// A rectangle of pixels, its maxima included.
struct Box2i {
    std::int32_t m_xMin;
    std::int32_t m_yMin;
    std::int32_t m_xMax;
    std::int32_t m_yMax;
};

struct Channel {
    std::string name;
    std::int32_t pixelType;
    /// The pLinear byte together with the three reserved bytes behind it.
    std::uint32_t pLinear;
    std::int32_t xSampling;
    std::int32_t ySampling;
};

struct ChList {
    std::vector<Channel> m_channels;
};

struct V2F {
    float x;
    float y;
};

struct V3F {
    float x;
    float y;
    float z;
};

struct Chromaticities {
    V2F red;
    V2F green;
    V2F blue;
    V2F white;
};

/// A SMPTE 12M timecode.
struct ACESTimeCode {
    std::uint32_t timeAndFlags;
    std::uint32_t userData;
};

/// An attribute of any type. Its users find the type with a dynamic cast to an AttributeStructure.
class AbstractAttributeStructure {
public:
    virtual ~AbstractAttributeStructure() = default;

    virtual std::string const& name() const = 0;
    virtual std::string const& typeName() const = 0;
    /// The number of bytes that the value has in the file.
    virtual int size() const = 0;
};

template <typename T>
class AttributeStructure final : public AbstractAttributeStructure {
public:
    AttributeStructure(std::string name, std::string typeName, int size, T value)
        : m_value(std::move(value)),
          name_(std::move(name)),
          typeName_(std::move(typeName)),
          size_(size)
    {
    }

    std::string const& name() const override { return name_; }
    std::string const& typeName() const override { return typeName_; }
    int size() const override { return size_; }

    T m_value;

private:
    std::string name_;
    std::string typeName_;
    int size_;
};

/// The value of the attribute, or null when it is of another type.
template <typename T>
T const* valueOf(AbstractAttributeStructure const& attribute)
{
    auto const* const concrete = dynamic_cast<AttributeStructure<T> const*>(&attribute);
    return concrete ? &concrete->m_value : nullptr;
}

} // namespace Quorvel::GenericContainer::ACES
