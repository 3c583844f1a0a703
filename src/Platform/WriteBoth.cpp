#include <Quorvel/Platform/WriteBoth.h>

#include <sys/uio.h>

#include <algorithm>
#include <cerrno>

namespace Quorvel::Platform {

bool writeBoth(int descriptor, std::span<std::uint8_t const> first, std::span<std::uint8_t const> second) noexcept
{
    while (!first.empty() || !second.empty()) {
        iovec const pieces[] = {{const_cast<std::uint8_t*>(first.data()), first.size()},
            {const_cast<std::uint8_t*>(second.data()), second.size()}};
        ssize_t const count = ::writev(descriptor, pieces, 2);
        if (count < 0 && errno == EINTR)
            continue;
        if (count <= 0)
            return false;
        auto const written = static_cast<std::size_t>(count);
        std::size_t const ofFirst = std::min(written, first.size());
        first = first.subspan(ofFirst);
        second = second.subspan(written - ofFirst);
    }
    return true;
}

} // namespace Quorvel::Platform
