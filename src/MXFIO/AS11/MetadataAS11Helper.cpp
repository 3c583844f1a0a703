/*
 * Takes the header metadata of a file and turns it into AS-11 metadata in steps whose order
 * matters. setMetadata comes first and postProcess later, once, when the durations are final.
 * postProcessPartitions then patches the partition packs that are already written, and needs the
 * creator for their offsets.
 */
#include <Quorvel/MXFIO/AS11/MetadataAS11Helper.h>

#include "Checks.h"
#include "Fixes.h"

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/File/FlushOrThrow.h>
#include <Quorvel/DataIO/SeekOrThrow.h>
#include <Quorvel/MXFIO/Creator.h>
#include <Quorvel/Metadata/Structural/Children.h>
#include <Quorvel/Metadata/Structural/MaterialPackage.h>
#include <Quorvel/Types/UniversalLabel.h>

namespace Quorvel::MXFIO::AS11 {

using namespace Metadata::Structural;

void MetadataAS11Helper::setMetadata(Templates::SharedPtr<Metadata::PartitionMetadata> metadata)
{
    if (hasPartitionMetadata())
        QUORVEL_THROW(OperationNotAllowed, "A helper takes header metadata only once.");
    // The labels are corrected before the metadata is handed on, because the move leaves nothing
    // to work with here.
    updateD10Descriptor(*given(metadata));
    DescriptiveMetadataHolder::setMetadata(std::move(metadata));
}

void MetadataAS11Helper::postProcess()
{
    if (isPostProcessed_)
        QUORVEL_THROW(OperationNotAllowed, "The header metadata can be post-processed only once.");
    Metadata::PartitionMetadata& metadata = existingMetadata();
    // The labels are made, and the fixes checked, before the first change to the metadata.
    std::vector<Types::UniversalLabel> schemes;
    for (std::wstring const& text : schemes_)
        schemes.emplace_back(text.c_str(), Types::DOTTED_HEXADECIMAL_REPRESENTATION);
    auto const packages = packagesOf<MaterialPackage>(metadata);
    if (packages.empty())
        QUORVEL_THROW(NotFound, "The header metadata has no material package.");
    checkFixesApply(metadata, *packages.front(), options_);

    // The flag is set after the checks and before the first change. A failed check can thus be
    // followed by another call, but fixes that broke off halfway cannot be applied again.
    isPostProcessed_ = true;
    for (Types::UniversalLabel const& scheme : schemes)
        existingPreface(metadata).appendDMScheme(scheme);
    applyFixes(metadata, *packages.front(), options_);
}

void MetadataAS11Helper::postProcessPartitions(DataIO::RandomAccessDataSink& sink)
{
    if (!creator_)
        QUORVEL_THROW(OperationNotAllowed, "The file writer must be given with setCreator first.");
    std::uint8_t minorVersion[sizeof(std::uint16_t)];
    ByteCoders::storeBigEndian<std::uint16_t>(options_.minorVersion, minorVersion);

    // The whole pack is not written, because a rewrite that has failed leaves it marked as closed in the record.
    for (auto const& [offset, record] : creator_->partitionPacks()) {
        Packs::PartitionPack& pack = *record.pack;
        // The pack in memory gets the same version as the bytes in the file.
        pack.minorVersion(options_.minorVersion);
        // The minor version lies behind the key, the length field and the major version: with 16,
        // 4 and 2 bytes, that is 22 bytes into the pack.
        std::uint64_t const offsetInPack = pack.key().size() + pack.berLength() + sizeof pack.majorVersion();
        DataIO::seekOrThrow(sink, creator_->startOffset() + offset + offsetInPack);
        sink.write(minorVersion, sizeof minorVersion);
    }
    DataIO::File::flushIfFile(sink);
}

} // namespace Quorvel::MXFIO::AS11
