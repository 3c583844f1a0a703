#include <Quorvel/Platform/Random.h>

#include <Quorvel/Platform/RandomBytes.h>

#include <sys/random.h>

namespace Quorvel::Platform {

void srand() {}

std::uint8_t rand()
{
    // No buffer of more: a fork would copy it.
    std::uint8_t byte = 0;
    fillRandom(&byte, 1);
    return byte;
}

void fillRandom(std::uint8_t* out, std::size_t size)
{
    // What is that short comes whole, unless a signal comes before the system is ready to give any.
    while (::getrandom(out, size, 0) != static_cast<ssize_t>(size)) {
    }
}

} // namespace Quorvel::Platform
