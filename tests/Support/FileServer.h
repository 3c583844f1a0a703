#pragma once

#include <cerrno>
#include <linux/magic.h>
#include <sys/syscall.h>
#include <sys/vfs.h>
#include <unistd.h>
#include <utility>

namespace Quorvel::Tests {

/// The server on which all files of the program lie. Only one source file of a program can include this header, whose
/// functions take the place of the C library's.
struct FileServer {
    /// With this error it answers the next close, after it has lost what was written.
    inline static int lossReason = 0;
    inline static int closeCount = 0;
    inline static bool speaksNFS = false;
};

} // namespace Quorvel::Tests

extern "C" int close(int descriptor)
{
    using Quorvel::Tests::FileServer;
    ++FileServer::closeCount;
    long const result = ::syscall(SYS_close, descriptor);
    if (FileServer::lossReason == 0)
        return static_cast<int>(result);
    errno = std::exchange(FileServer::lossReason, 0);
    return -1;
}

extern "C" int fstatfs(int descriptor, struct statfs* system) noexcept
{
    long const result = ::syscall(SYS_fstatfs, descriptor, system);
    if (Quorvel::Tests::FileServer::speaksNFS)
        system->f_type = NFS_SUPER_MAGIC;
    return static_cast<int>(result);
}
