#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>

namespace Quorvel::Fuzzing {

using Input = std::span<std::uint8_t const>;

/// One way in which bytes from outside enter the library. Defining a static Target adds it to the program `fuzzer`.
///
/// Its function may end in any of the library's exceptions. Everything else is a finding: another exception, a crash, a
/// sanitizer's report, more than 10 seconds or more than 512 MiB.
class Target {
public:
    /// `seeds` are shell patterns for the first inputs, below the project's folder and separated by spaces, such as
    /// "tests/data/*.mxf". Patterns that begin with "build/" look into the build folder.
    Target(std::string const& name, std::string const& seeds, std::function<void(Input)> const& function);
};

} // namespace Quorvel::Fuzzing
