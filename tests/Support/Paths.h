#pragma once

#include <string>

namespace Quorvel::Tests {

/// A file of tests/data.
std::wstring dataFile(std::wstring const& name);
/// A file that stands by its path below the project's folder, or below the build folder.
std::wstring sourceFile(std::wstring const& path);
std::wstring builtFile(std::wstring const& path);
/// The standard dictionary in its binary form.
std::wstring dictionaryFile();

} // namespace Quorvel::Tests
