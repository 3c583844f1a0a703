/*
 * Gives tests a folder of their own, and reads and writes whole files by wide paths. The string
 * variants go through the byte variants.
 */
#include <Support/TemporaryFolder.h>

#include <Quorvel/Platform/Text.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <stdexcept>

namespace Quorvel::Tests {

TemporaryFolder::TemporaryFolder() : path_(std::filesystem::temp_directory_path() / "quorvel-XXXXXX")
{
    // mkdtemp replaces the X's in place, so path_ holds the real name afterwards.
    if (!::mkdtemp(path_.data()))
        throw std::runtime_error("no temporary folder");
}

TemporaryFolder::~TemporaryFolder() { std::filesystem::remove_all(path_); }

std::wstring TemporaryFolder::operator/(std::wstring const& name) const
{
    return Platform::stringToWstring(path_.c_str()) + L"/" + name;
}

std::vector<std::uint8_t> readFile(std::wstring const& path)
{
    std::ifstream file(Platform::wstringToString(path.c_str()), std::ios::binary | std::ios::ate);
    // The file is opened at its end, so tellg gives its size. A file that cannot be opened yields
    // an empty vector, not an exception.
    std::vector<std::uint8_t> bytes(file ? static_cast<std::size_t>(file.tellg()) : 0);
    file.seekg(0).read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    return bytes;
}

void writeFile(std::wstring const& path, std::vector<std::uint8_t> const& bytes)
{
    // The stream is a temporary, so the file is closed when this statement ends.
    std::ofstream(Platform::wstringToString(path.c_str()), std::ios::binary)
        .write(reinterpret_cast<char const*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
}

std::string readString(std::wstring const& path)
{
    auto const bytes = readFile(path);
    return {bytes.begin(), bytes.end()};
}

void writeString(std::wstring const& path, std::string_view bytes) { writeFile(path, {bytes.begin(), bytes.end()}); }

} // namespace Quorvel::Tests
