#include <Quorvel/GenericContainer/PelluxPacked/PlaneType.h>

#include <Quorvel/ByteCoders/Endian.h>

#include <ostream>
#include <utility>

namespace Quorvel::GenericContainer::PelluxPacked {

namespace {

using enum PlaneFormat::Component;

constexpr std::pair<std::string_view, PlaneFormat::Component> COMPONENTS[] = {{"y2", YCBCR_422}, {"y4", YCBCR_444},
    {"y", Y}, {"cb", CB}, {"cr", CR}, {"rg", RGB}, {"r", R}, {"g", G}, {"b", B}, {"a", ALPHA},
    {"rl", VARIABLE_SIZE_ALPHA}};

constexpr PlaneFormat::Samples SAMPLES[] = {{"08", 8, false}, {"10", 10, false}, {"12", 12, false}, {"16", 16, false},
    {"h", 253, false}, {"f", 254, false}, {"p6", 10, true}, {"p4", 12, true}, {"S1", 254, true}};

struct Renaming {
    char older[5];
    char present[5];
};

constexpr Renaming RENAMINGS[] = {{"  f2", " y2f"}, {"  h2", " y2h"}, {"  f4", " y4f"}, {"  h4", " y4h"},
    {"cb f", " cbf"}, {"cr f", " crf"}, {"rg f", " rgf"}, {"cb h", " cbh"}, {"cr h", " crh"}, {"rg h", " rgh"}};

} // namespace

std::string charactersOf(std::uint32_t code)
{
    std::uint8_t bytes[sizeof code];
    ByteCoders::storeLittleEndian(code, bytes);
    return {std::begin(bytes), std::end(bytes)};
}

PlaneType IntToPlaneType(std::uint32_t code)
{
    for (Renaming const& renaming : RENAMINGS) {
        if (code == fourCC(renaming.older))
            return PlaneType{fourCC(renaming.present)};
    }
    PlaneType const type{code};
    return type == Stitched || formatOf(type) ? type : Undefined;
}

std::optional<PlaneFormat> formatOf(PlaneType type)
{
    std::string code = charactersOf(type);
    code.erase(0, code.find_first_not_of(' '));
    for (auto const& [letters, component] : COMPONENTS) {
        if (!code.starts_with(letters))
            continue;
        std::string_view const suffix = std::string_view(code).substr(letters.size());
        for (PlaneFormat::Samples const& samples : SAMPLES) {
            PlaneFormat const format{component, samples};
            if (suffix == samples.suffix && (!format.isAlpha() || suffix == "08" || suffix == "16"))
                return format;
        }
    }
    return std::nullopt;
}

std::ostream& operator<<(std::ostream& stream, PlaneInfo const& plane)
{
    return stream << charactersOf(plane.type) << ' ' << std::to_string(plane.width) << 'x'
                  << std::to_string(plane.height);
}

} // namespace Quorvel::GenericContainer::PelluxPacked
