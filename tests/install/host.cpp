/*
 * Opens an MXF file and prints the company name from each identification in its preface. The
 * dictionary is loaded first, because the reader gets it to work with the file's metadata. A
 * failure of the library is printed to the error stream and gives exit code 1.
 */
#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/Exceptions/BaseException.h>
#include <Quorvel/MXFIO/Reader.h>
#include <Quorvel/MetaMetadata/Loading/BinaryLoader.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Metadata/Structural/Sets.h>
#include <Quorvel/Utils/Text.h>

#include <iostream>

using namespace Quorvel;

int main(int argc, char* argv[])
{
    try {
        Templates::SharedPtr<MetaMetadata::Dictionary> dictionary(new MetaMetadata::Dictionary);
        MetaMetadata::Loading::BinaryLoader().load(DICTIONARY, *dictionary);

        // Without an argument, clip.mxf in the working directory is read.
        DataIO::File::FileDataSource file(Utils::stringToWstring(argc > 1 ? argv[1] : "clip.mxf").c_str(), -1);
        MXFIO::Reader reader(file, dictionary, 65536, MXFIO::Partition::DEFAULT_FLAGS); // 64 KiB of run-in at most
        auto const metadata = reader.firstPartitionWithFinalMetadata()->metadata();
        // Metadata or preface may be absent. The pointer is then null, the loop below does not
        // start, and the program ends with 0 and no output.
        auto const* const preface = metadata ? Metadata::Structural::findPreface(*metadata) : nullptr;

        for (unsigned int i = 0; preface && i < preface->identificationsCount(); ++i) {
            auto const* const writer = preface->identification(i);
            // An identification can be null or lack a company name, and it is then passed over.
            if (writer && writer->companyName())
                std::cout << "Written by " << Utils::wstringToString(writer->companyName()->value()) << '\n';
        }
        return 0;
    } catch (Exceptions::BaseException const& failure) {
        std::cerr << Utils::wstringToString(failure.message()) << '\n';
        return 1;
    }
}
