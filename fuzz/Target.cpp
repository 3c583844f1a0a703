// The entry points of libFuzzer. `fuzzer --target=NAME` runs one target, and `fuzzer` alone lists each with its seeds.

#include "Target.h"

#include <Quorvel/Exceptions/BaseException.h>

#include <cstdio>
#include <cstdlib>
#include <map>

namespace Quorvel::Fuzzing {

namespace {

struct Entry {
    std::string seeds;
    std::function<void(Input)> function;
};

std::map<std::string, Entry>& targets()
{
    static std::map<std::string, Entry> all;
    return all;
}

Entry const* chosen = nullptr;

} // namespace

Target::Target(std::string const& name, std::string const& seeds, std::function<void(Input)> const& function)
{
    targets().emplace(name, Entry{seeds, function});
}

extern "C" int LLVMFuzzerInitialize(int* argc, char*** argv)
{
    for (auto const& [name, entry] : targets())
        if (*argc > 1 && (*argv)[1] == "--target=" + name)
            chosen = &entry;
    if (chosen)
        return 0;

    for (auto const& [name, entry] : targets())
        std::printf("%s %s\n", name.c_str(), entry.seeds.c_str());
    std::exit(*argc > 1 ? EXIT_FAILURE : EXIT_SUCCESS);
}

extern "C" int LLVMFuzzerTestOneInput(std::uint8_t const* data, std::size_t size)
{
    try {
        chosen->function({data, size});
    } catch (Exceptions::BaseException const&) {
        // Refusing a damaged input is a right answer.
    }
    return 0;
}

} // namespace Quorvel::Fuzzing
