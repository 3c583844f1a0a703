#pragma once

// This is the code of docs/guide.md, on which that of the other pages stands.

#include <Quorvel/DataIO/File/FileDataSink.h>
#include <Quorvel/DataIO/File/FileSliceSource.h>
#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/GenericContainer/MPEG/MPEG2Video/MPEG2VideoEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/Multiplexer/Mux.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>
#include <Quorvel/MXFIO/Creator.h>
#include <Quorvel/MetaMetadata/Loading/BinaryLoader.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Metadata/Structural/Sets.h>
#include <Quorvel/Metadata/Structural/Wrappings.h>
#include <Quorvel/OPBuilders/GenericOPBuilder.h>
#include <Quorvel/Utils/Text.h>

#include <functional>
#include <stdexcept>
#include <vector>

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;
using Templates::SharedPtr;
using Dictionary = SharedPtr<MetaMetadata::Dictionary>;
using Analyzer = SharedPtr<GenericContainer::EssenceAnalyzer>;

constexpr std::uint64_t MAXIMUM_TO_SKIP = 65536;
constexpr OPBuilders::WrappingContext FORMAT_VERSION(1, 3);

Dictionary loadDictionary(wchar_t const* path);
MaterialPackage& materialPackageOf(Metadata::PartitionMetadata const* metadata);
long long frameAt(Utils::TimeCode const& start, int hours, int minutes, int seconds, int frames);
SharedPtr<DataIO::SliceSource> openFile(wchar_t const* path);
std::unique_ptr<OPBuilders::GenericOPBuilder> newFile(Dictionary const& dictionary);
void wrap(std::vector<Analyzer> const& analyzers, wchar_t const* output, Dictionary const& dictionary);

template <typename Builder> // This is a GenericOPBuilder or an OPAtomBuilder.
void writeFile(Builder& builder, std::unique_ptr<GenericContainer::Source> container,
    Templates::Rational<long long> const& secondsPerPartition, wchar_t const* output)
{
    // The creator writes the partitions, and leaves the header metadata 4096 bytes to grow.
    DataIO::File::FileDataSink sink(output, false, 128 * 1024);
    MXFIO::Creator creator(builder.metadata(), sink, 4096, 0, FORMAT_VERSION);
    creator.headerPartitionHasEssence(false);
    creator.masterSecondsPerPartition(secondsPerPartition);
    creator.addEssenceContainer(
        std::move(container), MXFIO::INDEX_NEW_SEGMENTS, MXFIO::INDEX_NEW_SEGMENTS, false, MXFIO::SEGMENT_AUTOMATIC);

    builder.update();
    while (creator.status() != MXFIO::Creator::BEFORE_FOOTER) // This lasts until the essence has ended.
        creator.writeUnit(false);

    // This closes the file: it writes the durations, the footer and the lengths of clips, and each partition once more.
    builder.update();
    creator.writeUnit(true);
    creator.finishWork(sink);
    for (auto const& [offset, record] : creator.partitionPacks()) {
        sink.seek(creator.startOffset() + offset);
        if (!creator.updatePartition(offset, true))
            throw std::runtime_error("The header metadata has outgrown its space.");
    }
}
