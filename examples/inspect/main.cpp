// Shows what is in MXF files.

#include "Reports.h"

#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/Exceptions/BaseException.h>
#include <Quorvel/Utils/Text.h>

#include <cstdio>
#include <cstring>

using namespace Quorvel;

namespace {

constexpr char USAGE[] = "Usage: inspect [--metadata | --packets | --all-packets] FILE...\n"
                         "Shows who wrote the files, their packages, and what is wrong with them.\n"
                         "  --metadata     all header metadata as a tree\n"
                         "  --packets      the packets, those of essence summed up\n"
                         "  --all-packets  the packets one by one\n";

using Report = void (*)(DataIO::RandomAccessDataSource& source);

Report reportOf(char const* option)
{
    if (std::strcmp(option, "--metadata") == 0)
        return printMetadata;
    if (std::strcmp(option, "--packets") == 0)
        return printPackets;
    if (std::strcmp(option, "--all-packets") == 0)
        return printAllPackets;
    return nullptr;
}

/// Returns false when the file cannot be read.
bool inspect(char const* path, Report report)
{
    std::printf("%s\n\n", path);
    try {
        DataIO::File::FileDataSource source(Utils::stringToWstring(path).c_str(), -1);
        report(source);
    } catch (Exceptions::BaseException const& failure) {
        std::fflush(stdout);
        std::fprintf(stderr, "%s cannot be read: %s\n", path, Utils::wstringToString(failure.message()).c_str());
        return false;
    }
    std::printf("\n");
    return true;
}

} // namespace

int main(int argc, char* argv[])
{
    Report const option = argc > 1 ? reportOf(argv[1]) : nullptr;
    int const first = option ? 2 : 1;
    if (first >= argc || argv[first][0] == '-') {
        std::fputs(USAGE, stderr);
        return 2;
    }
    bool good = true;
    for (int i = first; i < argc; ++i)
        good &= inspect(argv[i], option ? option : printSummary);
    return good ? 0 : 1;
}
