#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace Quorvel::Tests {

/// A folder that goes with its files when the object does.
class TemporaryFolder {
public:
    TemporaryFolder();
    TemporaryFolder(TemporaryFolder const&) = delete;
    TemporaryFolder& operator=(TemporaryFolder const&) = delete;
    ~TemporaryFolder();

    /// The path of a file in the folder.
    std::wstring operator/(std::wstring const& name) const;

private:
    std::string path_;
};

std::vector<std::uint8_t> readFile(std::wstring const& path);
void writeFile(std::wstring const& path, std::vector<std::uint8_t> const& bytes);

// These two do the same for bytes that a test keeps in a string.
std::string readString(std::wstring const& path);
void writeString(std::wstring const& path, std::string_view bytes);

} // namespace Quorvel::Tests
