/*
 * Parses the header of an OpenEXR frame into typed attributes while collecting its raw bytes. Each
 * attribute is a name, a type name, a size and a value; the type name selects a row of
 * ATTRIBUTE_TYPES, whose size check runs before its reader touches the value. The readers take
 * bytes off the front of a span without checking its length, so they rely on that check. An
 * attribute of an unlisted type is kept as raw bytes, and broken rules end in an exception.
 */
#include <Quorvel/GenericContainer/ACES/ACESHeader.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/ReadFields.h>
#include <Quorvel/DataIO/SyncWordFinder.h>
#include <Quorvel/GenericContainer/ACES/ACESImageInformation.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Templates/SafeCast.h>
#include <Quorvel/Types/OpaqueValues.h>

#include <algorithm>
#include <bit>
#include <limits>
#include <span>
#include <string>
#include <string_view>

namespace Quorvel::GenericContainer::ACES {

namespace {

/// The bytes of an attribute's value. What reads from them takes them off the front, and its caller has seen to it that
/// they are there.
using Value = std::span<std::uint8_t const>;
using Attribute = std::shared_ptr<AbstractAttributeStructure const>;

// Requires at least sizeof(T) bytes in the value. The caller's span shrinks, so the next read
// starts behind this number.
template <std::integral T>
T readInteger(Value& value)
{
    T const number = ByteCoders::loadLittleEndian<T>(value.data());
    value = value.subspan(sizeof(T));
    return number;
}

float readFloat(Value& value) { return std::bit_cast<float>(readInteger<std::uint32_t>(value)); }
// Braces guarantee evaluation from left to right, which matters because each call consumes bytes.
// With parentheses the order would be open and the fields could be swapped. The other readers that
// return a braced list depend on this too.
V2F readV2F(Value& value) { return {readFloat(value), readFloat(value)}; }
V3F readV3F(Value& value) { return {readFloat(value), readFloat(value), readFloat(value)}; }
// Takes the whole value and, unlike the number readers, leaves the span as it was.
std::string readText(Value& value) { return {value.begin(), value.end()}; }
Types::DataStream readRawBytes(Value& value) { return {value.data(), value.size()}; }

Chromaticities readChromaticities(Value& value)
{
    return {readV2F(value), readV2F(value), readV2F(value), readV2F(value)};
}

Box2i readBox2i(Value& value)
{
    return {readInteger<int>(value), readInteger<int>(value), readInteger<int>(value), readInteger<int>(value)};
}

ACESTimeCode readTimeCode(Value& value)
{
    return {readInteger<std::uint32_t>(value), readInteger<std::uint32_t>(value)};
}

Templates::Rational<int> readRational(Value& value)
{
    auto const numerator = readInteger<std::int32_t>(value);
    auto const denominator = readInteger<std::uint32_t>(value);
    // The file stores an unsigned denominator, but Rational<int> holds a signed one, so anything
    // above 2147483647 is refused.
    return {numerator, Templates::safeCast<int, Exceptions::TypeNotSupportedException>(denominator)};
}

/// Reads a field of a channel, for which the standard allows one value.
template <std::integral T>
T readChannelField(Value& value, wchar_t const* name, T allowed, char const* expression)
{
    T const field = readInteger<T>(value);
    QUORVEL_ENFORCE(InvalidFormat, field == allowed, expression,
        L"As specified in section 9.16 @ SMPTE ST 2065-4:2013, " + std::wstring(name) + L" value shall be '" +
            std::to_wstring(allowed) + L"'. Unexpected value of '" + std::to_wstring(field) + L"' received instead.");
    return field;
}

Channel readChannel(Value& value)
{
    // Four fields of four bytes each.
    constexpr std::size_t FIELDS_SIZE = 16;
    constexpr std::int32_t HALF = 1;

    Channel channel;
    channel.name.assign(value.begin(), std::find(value.begin(), value.end(), 0));
    // A channel named "R" needs 1 + 1 + 16 = 18 bytes. If the null byte is missing, the name spans
    // the whole value and the test fails as well. It must come before the fields are read, as
    // their reader checks no length.
    if (value.size() < channel.name.size() + 1 + FIELDS_SIZE)
        QUORVEL_THROW(InvalidFormat, "A channel does not fit into its chlist object.");
    value = value.subspan(channel.name.size() + 1);
    channel.pixelType = readChannelField<std::int32_t>(value, L"pixelType", HALF, "pixelType == 1");
    channel.pLinear = readChannelField<std::uint32_t>(value, L"pLinear", 0, "pLinear == 0");
    channel.xSampling = readChannelField<std::int32_t>(value, L"xSampling", 1, "xSampling == 1");
    channel.ySampling = readChannelField<std::int32_t>(value, L"ySampling", 1, "ySampling == 1");
    return channel;
}

ChList readChList(Value& value)
{
    ChList list;
    // The last byte is the terminator, so one remaining byte ends the list. For channels R, G and
    // B the value has 3 * 18 + 1 = 55 bytes and shrinks to 37, 19 and 1.
    while (value.size() > 1)
        list.m_channels.push_back(readChannel(value));
    // The value is empty here if the last channel used up the byte meant for the terminator.
    QUORVEL_ENFORCE(InvalidFormat, !value.empty() && value.front() == 0, "*buffer.begin () == 0x00",
        "Expected a null byte (0x00) terminating a chlist object.");
    return list;
}

/// Makes the attribute whose value READ reads.
template <auto READ>
Attribute make(std::string const& name, std::string const& typeName, Value value)
{
    // Taken before READ runs, since READ may shrink the span and the order in which function
    // arguments are evaluated is not fixed.
    int const size = static_cast<int>(value.size());
    return std::make_shared<AttributeStructure<decltype(READ(value))>>(name, typeName, size, READ(value));
}

// Ties a type name in the file to the reader for its value. The sizeCheck text goes into the
// exception when the size is wrong.
struct AttributeType {
    std::string_view name;
    /// The number of bytes in a value, or VARIABLE_SIZE.
    std::size_t size;
    Attribute (*make)(std::string const& name, std::string const& typeName, Value value);
    char const* sizeCheck;
};

// Cannot be mistaken for a real size, because readAttributeStructure refuses sizes below 1.
constexpr std::size_t VARIABLE_SIZE = 0;

// The size of a fixed row must equal what its reader consumes, for example 12 for the three floats
// of v3f; a smaller number would let the reader run past the value. Names are compared exactly,
// including case.
constexpr AttributeType ATTRIBUTE_TYPES[] = {
    {"int", 4, make<readInteger<int>>, "attributeSize == sizeof (Platform::Int32)"},
    {"unsignedInt", 4, make<readInteger<unsigned int>>, "attributeSize == sizeof (Platform::UInt32)"},
    {"short", 2, make<readInteger<short>>, "attributeSize == sizeof (Platform::Int16)"},
    {"unsignedShort", 2, make<readInteger<unsigned short>>, "attributeSize == sizeof (Platform::UInt16)"},
    {"unsignedLong", 8, make<readInteger<unsigned long long>>, "attributeSize == sizeof (Platform::UInt64)"},
    {"box2i", 16, make<readBox2i>, "attributeSize == sizeof (Platform::Int32) * 4"},
    {"chlist", VARIABLE_SIZE, make<readChList>, "attributeSize > 1"},
    {"chromaticities", 32, make<readChromaticities>, "attributeSize == sizeof (float) * 8"},
    {"compression", 1, make<readInteger<unsigned char>>, "attributeSize == sizeof (Platform::UInt8)"},
    {"lineOrder", 1, make<readInteger<unsigned char>>, "attributeSize == sizeof (Platform::UInt8)"},
    {"unsignedChar", 1, make<readInteger<unsigned char>>, "attributeSize == sizeof (Platform::UInt8)"},
    {"float", 4, make<readFloat>, "attributeSize == sizeof (float)"},
    {"v2f", 8, make<readV2F>, "attributeSize == sizeof (float) * 2"},
    {"v3f", 12, make<readV3F>, "attributeSize == sizeof (float) * 3"},
    {"rational", 8, make<readRational>, "attributeSize == sizeof (Platform::Int32) + sizeof (Platform::UInt32)"},
    {"string", VARIABLE_SIZE, make<readText>, "attributeSize > 1"},
    {"timecode", 8, make<readTimeCode>, "attributeSize == sizeof (Platform::UInt32) * 2"},
};

Attribute createAttribute(std::string const& name, std::string const& typeName, Value value)
{
    auto const* const type = std::find_if(std::begin(ATTRIBUTE_TYPES), std::end(ATTRIBUTE_TYPES),
        [&](AttributeType const& known) { return known.name == typeName; });
    if (type == std::end(ATTRIBUTE_TYPES))
        return make<readRawBytes>(name, typeName, value);

    // Types of variable size need at least two bytes; the others must match their size exactly,
    // neither shorter nor longer.
    if (type->size == VARIABLE_SIZE)
        QUORVEL_ENFORCE(InvalidFormat, value.size() > 1, type->sizeCheck,
            ("Expected non-0 size of Attribute of type '" + typeName + "'.").c_str());
    else
        QUORVEL_ENFORCE(InvalidFormat, value.size() == type->size, type->sizeCheck,
            ("Expected size of Attribute of type '" + typeName + "' is " + std::to_string(type->size) +
                ", but received size of " + std::to_string(value.size()) + " instead.")
                .c_str());
    return type->make(name, typeName, value);
}

std::int32_t readInt(DataIO::SliceReader& reader, DataIO::Chain& header)
{
    return ByteCoders::loadLittleEndian<std::int32_t>(DataIO::readBytes(reader, sizeof(std::int32_t), header).data());
}

// Peeks at the next byte: it is given back, so a name that starts there is still read whole.
bool nextByteIsNull(DataIO::SliceReader& reader)
{
    auto byte = reader.readAligned(1);
    bool const isNull = *byte->data() == 0;
    reader.unget(std::move(byte));
    return isNull;
}

/// Reads a name up to its null byte. Its first byte belongs to it whatever its value.
std::string readString(DataIO::SliceReader& reader, DataIO::Chain& header)
{
    DataIO::SyncResult name;
    name.skipped.push_back(reader.readAligned(1));
    // The search starts behind the first byte and stops in front of the null byte, which stays in
    // the reader.
    DataIO::SyncWordFinder(reader, 0x00, 0xFF).find(std::numeric_limits<std::uint64_t>::max(), name);

    std::string text;
    for (DataIO::Slice const* slice : name.skipped)
        text.append(slice->data(), slice->data() + slice->size());
    header.push_back(name.skipped);
    // The null byte goes into the raw header but not into the text.
    header.push_back(reader.readAligned(1));
    return text;
}

// An attribute "compression" of type "compression" takes 12 + 12 + 4 + 1 = 29 bytes: two names
// with their null bytes, the size and the value.
Attribute readAttributeStructure(DataIO::SliceReader& reader, DataIO::Chain& header)
{
    std::string const name = readString(reader, header);
    std::string const typeName = readString(reader, header);
    int const size = readInt(reader, header);
    QUORVEL_ENFORCE(InvalidFormat, size > 0, "attributeSize > 0",
        L"According to section 7.5.2 @ SMPTE ST 2065-4:2013 the attribute size shall be non-negative. "
        L"Received size of '" +
            std::to_wstring(size) + L"'.");
    // Checked before the value is read, so a damaged size does not cause a huge read.
    QUORVEL_ENFORCE(InvalidFormat, size < ACES_MAXIMUM_HEADER_SIZE, "attributeSize < ACES_MAXIMUM_HEADER_SIZE",
        L"Attribute exceeds the maximum allowed header size of '" + std::to_wstring(ACES_MAXIMUM_HEADER_SIZE) +
            L"'. Attribute is '" + std::to_wstring(size) + L"' bytes long.");
    return createAttribute(name, typeName, DataIO::readBytes(reader, static_cast<std::uint64_t>(size), header));
}

void checkVersionField(std::int32_t version)
{
    constexpr std::int32_t VERSION = 2;
    constexpr std::int32_t LONG_NAMES = 0x400;
    // Clearing the one optional bit leaves 2 for both 2 and 1026 (0x402). Any other set bit
    // survives and fails, as in 0x802.
    QUORVEL_ENFORCE(InvalidFormat, (version & ~LONG_NAMES) == VERSION,
        "m_imageInformation.m_versionField == 1026 || m_imageInformation.m_versionField == 2",
        L"According to section 7.4 @ SMTPE ST 2065-4:2013, version field shall be an int with the value of 1026 or 2. "
        L"The value found in frame is " +
            std::to_wstring(version) + L" instead.");
}

} // namespace

// The reader must stand at the magic number, which is skipped without a comparison. The
// information should come in empty and may be partly filled when an exception leaves this
// function. The slice returned runs from the magic number through the final null byte.
std::unique_ptr<DataIO::Slice> readFrameHeader(DataIO::SliceReader& reader, ACESImageInformation& information)
{
    DataIO::Chain header;
    readInt(reader, header); // magic number
    std::int32_t const version = readInt(reader, header);
    information.m_versionField = static_cast<std::uint32_t>(version);
    checkVersionField(version);
    // A null byte where a name would begin ends the list of attributes.
    while (!nextByteIsNull(reader))
        information.appendAttribute(readAttributeStructure(reader, header));
    reader.read(1, header); // end of header
    return header.makeSlice(0, header.size());
}

} // namespace Quorvel::GenericContainer::ACES
