/*
 * Puts the source or the build folder in front of relative paths. The build must define both
 * macros as string literals, since "/" is joined to them at compile time.
 */
#include <Support/Paths.h>

#include <Quorvel/Platform/Text.h>

namespace Quorvel::Tests {

std::wstring dataFile(std::wstring const& name) { return sourceFile(L"tests/data/" + name); }

std::wstring sourceFile(std::wstring const& path) { return Platform::stringToWstring(QUORVEL_SOURCE_DIR "/") + path; }

std::wstring builtFile(std::wstring const& path) { return Platform::stringToWstring(QUORVEL_BINARY_DIR "/") + path; }

std::wstring dictionaryFile() { return builtFile(L"dictionary/mxf.bin"); }

} // namespace Quorvel::Tests
