#pragma once

// What the examples need alike to be well-behaved programs.

#include "jobs/parts/Common.h"

#include <fcntl.h>

#include <cerrno>
#include <stdexcept>
#include <string>
#include <system_error>

namespace Host {

/// The build defines the paths: DICTIONARY is the standard one, REGXML_DICTIONARY that for RegXML.
inline auto loadDictionary() { return Jobs::loadDictionary(DICTIONARY); }

/// Returns the path by which the library opens a file. The library's paths are text, so a file whose name is not UTF-8
/// is opened here, with the flags of open(2), and named by its descriptor.
inline std::wstring libraryPath(std::string const& name, int flags = O_RDONLY)
{
    try {
        return Jobs::pathOf(name);
    } catch (std::range_error const&) {
        int const descriptor = ::open(name.c_str(), flags | O_CLOEXEC, 0666);
        if (descriptor < 0)
            throw std::system_error(errno, std::generic_category());
        return L"/dev/fd/" + std::to_wstring(descriptor);
    }
}

/// This is a failure with the file that it concerns.
struct Failure {
    std::string file;
    std::string reason;
};

/// Runs an action, and names the file in what that throws, unless another file is named already.
template <typename Action>
auto withFile(std::string const& file, Action action)
{
    try {
        return action();
    } catch (Failure const&) {
        throw;
    } catch (...) {
        throw Failure{file, Jobs::currentReason()};
    }
}

} // namespace Host
