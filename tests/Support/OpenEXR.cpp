/*
 * Turns the plain OpenEXR files that ffmpeg writes into ACES frames by adding attributes to their
 * headers. The attributes go in front of the existing ones, so everything behind them moves, and
 * the absolute positions in the line offset table must move by the same amount.
 */
#include "OpenEXR.h"

#include "Essence.h"

#include <Quorvel/ByteCoders/Endian.h>

namespace Quorvel::Tests {

namespace {

// The magic number and the version field, four bytes each, come before the attributes.
constexpr std::size_t FIRST_ATTRIBUTE = 8;

std::uint8_t* at(std::string& bytes, std::size_t offset) { return reinterpret_cast<std::uint8_t*>(&bytes.at(offset)); }

// Returns the offset behind the header, where the line offset table starts. An attribute is a name
// and a type, each ended by a zero byte, then a four-byte size and the value. An empty name ends
// the list.
std::size_t endOfHeader(std::string& file)
{
    std::size_t offset = FIRST_ATTRIBUTE;
    while (file.at(offset) != 0) {
        offset = file.find('\0', file.find('\0', offset) + 1) + 1;
        offset += 4 + ByteCoders::loadLittleEndian<std::uint32_t>(at(file, offset));
    }
    return offset + 1;
}

/// Inserts attributes, and moves the entries of the line offset table on by their size.
std::string withAttributes(std::string file, int height, std::string const& attributes)
{
    std::size_t const table = endOfHeader(file);
    for (int line = 0; line < height; ++line) {
        // Without compression each line has its own entry of eight bytes. The table is changed
        // before the insertion, while its offset still holds. The three attributes of acesFrames
        // take 35, 66 and 33 bytes, so there each entry grows by 134.
        std::uint8_t* const entry = at(file, table + 8 * line);
        ByteCoders::storeLittleEndian(ByteCoders::loadLittleEndian<std::uint64_t>(entry) + attributes.size(), entry);
    }
    return file.insert(FIRST_ATTRIBUTE, attributes);
}

} // namespace

std::string exrIntegers(std::initializer_list<std::int64_t> numbers)
{
    std::string bytes;
    for (std::int64_t const number : numbers) {
        bytes.append(4, 0);
        // The cast keeps the low 32 bits, so negative numbers are stored in two's complement.
        ByteCoders::storeLittleEndian(static_cast<std::uint32_t>(number), at(bytes, bytes.size() - 4));
    }
    return bytes;
}

std::string exrAttribute(std::string const& name, std::string const& type, std::string const& value)
{
    return name + '\0' + type + '\0' + exrIntegers({static_cast<std::int64_t>(value.size())}) + value;
}

std::string acesFrames(std::string const& source, int height, int count)
{
    std::string const attributes = exrAttribute("acesImageContainerFlag", "int", exrIntegers({1})) +
                                   exrAttribute("chromaticities", "chromaticities", std::string(32, 0)) +
                                   exrAttribute("captureRate", "rational", exrIntegers({24, 1}));
    std::string const files = encoded("-f lavfi -i " + source + " -frames:v " + std::to_string(count) +
                                      " -c:v exr -format half -compression none -pix_fmt gbrpf32le -f rawvideo");
    // Uncompressed frames of one size and format make files of equal length, so a division finds
    // where each begins.
    std::size_t const size = files.size() / count;
    std::string frames;
    for (int i = 0; i < count; ++i)
        frames += withAttributes(files.substr(i * size, size), height, attributes);
    return frames;
}

} // namespace Quorvel::Tests
