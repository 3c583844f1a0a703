#include <Quorvel/Utils/Counter.h>

#include <map>
#include <string>

namespace Quorvel::Utils {

Counter* Counter::counter(char const* name)
{
    static std::map<std::string, Counter> counters;
    return &counters[name];
}

} // namespace Quorvel::Utils
