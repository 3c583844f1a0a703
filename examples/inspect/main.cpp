// Shows what is in an MXF file.

#include "../Host.h"
#include "Reports.h"

#include <Quorvel/DataIO/File/FileDataSource.h>

#include <cstdio>
#include <iostream>
#include <stdexcept>

using namespace Quorvel;

namespace {

// Opens one MXF file, finds its header metadata and prints a report on standard output. main
// checks the arguments and turns what is thrown into a message and the status 1, while inspect
// chooses the reports. Nothing is printed there until the metadata has been found.
constexpr char USAGE[] = "Usage: inspect [--metadata | --index] FILE\n"
                         "Shows who wrote the file, its packages, partitions and index table segments.\n"
                         "  --metadata  all header metadata as a tree\n"
                         "  --index     every entry of the index tables\n";

constexpr std::uint64_t LONGEST_RUN_IN = 65'535;

void inspect(std::string const& name, std::string const& option)
{
    DataIO::File::FileDataSource file(Host::libraryPath(name).c_str(), -1);
    MXFIO::Reader2 reader(
        file, Host::loadDictionary(), LONGEST_RUN_IN, MXFIO::Partition::TOLERATE_WRONG_INDEX_BYTE_COUNT);
    reader.loadRIP();
    auto const metadata = reader.backwardFirstPartitionWithFinalMetadata()->metadata();
    if (!metadata)
        throw std::runtime_error("The file has no header metadata.");

    if (option == "--metadata")
        return printMetadata(*metadata);
    // With --index the summary is left out, and only the partitions follow, with each index entry.
    if (option.empty())
        printSummary(*metadata);
    printPartitions(reader, option == "--index");
}

} // namespace

int main(int argc, char* argv[])
{
    std::string const option = argc == 3 ? argv[1] : "";
    bool const isUnderstood = argc == 2 || option == "--metadata" || option == "--index";
    // A dash in front of the last argument means that FILE was forgotten, as in "inspect --index".
    // Without arguments the first test already decides, and argv is not read.
    if (!isUnderstood || argv[argc - 1][0] == '-') {
        std::cerr << USAGE;
        return 1;
    }
    try {
        inspect(argv[argc - 1], option);
        if (!std::cout.flush() || std::fclose(stdout) != 0) // A file server may tell only now that it is full.
            throw std::runtime_error("The output cannot be written.");
        return 0;
    } catch (...) {
        std::cerr << argv[argc - 1] << ": " << Jobs::currentReason() << '\n';
        return 1;
    }
}
