/*
 * Hands out one counter per name; the map is never destroyed, so the pointers stay valid until the
 * program ends.
 */
#include <Quorvel/Utils/Counter.h>

#include <map>
#include <string>

namespace Quorvel::Utils {

Counter* Counter::counter(char const* name)
{
    static auto& counters = *new std::map<std::string, Counter>;
    return &counters[name];
}

} // namespace Quorvel::Utils
