#include <Quorvel/Platform/Random.h>

#include <sys/random.h>

namespace Quorvel::Platform {

void srand() {}

std::uint8_t rand()
{
    // One byte at a time, without a buffer: a fork would copy it.
    std::uint8_t byte = 0;
    while (::getrandom(&byte, 1, 0) != 1) { // interrupted by a signal
    }
    return byte;
}

} // namespace Quorvel::Platform
