#include "Streams.h"

#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>

namespace Quorvel::Tests {

namespace {

std::string fileBytes(std::wstring const& path)
{
    auto const bytes = readFile(path);
    return {bytes.begin(), bytes.end()};
}

} // namespace

std::string encoded(std::string const& arguments)
{
    TemporaryFolder const folder;
    return fileBytes(ffmpeg(arguments, folder / L"stream"));
}

std::string dataBytes(std::wstring const& name) { return fileBytes(dataFile(name)); }

std::string startCode(int value) { return {0, 0, 1, static_cast<char>(value)}; }

std::string times(int count, std::string const& text)
{
    std::string all;
    while (count-- > 0)
        all += text;
    return all;
}

std::string endOf(Types::UniversalLabel const& label)
{
    std::string dotted;
    for (int i = 7; i < 16; ++i)
        dotted += {'.', "0123456789abcdef"[label[i] >> 4], "0123456789abcdef"[label[i] & 15]};
    return dotted.substr(1);
}

std::string text(Templates::Rational<int> const& fraction)
{
    return std::to_string(fraction.numerator()) + "/" + std::to_string(fraction.denominator());
}

std::vector<int> flagsOf(Analysis const& analysis)
{
    std::vector<int> flags;
    for (auto const& unit : analysis.units)
        flags.push_back(unit.index.flags);
    return flags;
}

} // namespace Quorvel::Tests
