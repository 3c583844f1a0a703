// The example of the README as a host, which links the installed library and loads the installed dictionary.

#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/KLV/Reader.h>
#include <Quorvel/MetaMetadata/Loading/BinaryLoader.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Metadata/Structural/Sets.h>

#include <cstdio>

using namespace Quorvel;
using namespace Quorvel::Metadata;

int main()
{
    Templates::SharedPtr<MetaMetadata::Dictionary> dictionary(new MetaMetadata::Dictionary);
    MetaMetadata::Loading::BinaryLoader().load(DICTIONARY, *dictionary);

    DataIO::File::FileDataSource file(CLIP, -1);
    KLV::Reader reader(file);
    std::unique_ptr<PartitionMetadata> metadata;
    std::uint64_t skipped = 0;
    while (!file.endOfStream()) {
        auto const packet = reader.nextKLV(skipped, 0);
        if (Packs::isPrimerPack(packet->key()))
            metadata = std::make_unique<PartitionMetadata>(
                std::make_unique<PartitionDictionary>(dictionary, std::make_unique<Packs::PrimerPack>(*packet)));
        else if (isMetadataSet(packet->key()))
            metadata->load(*packet);
    }
    std::printf("%ls\n", Structural::findPreface(*metadata)->identification(0)->companyName()->value());

    try {
        reader.nextKLV(skipped, 0);
    } catch (Exceptions::NotEnoughData const&) {
        return 0;
    }
    return 1;
}
