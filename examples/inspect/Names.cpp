/*
 * Turns keys, labels and definitions into words for the reports. For packet keys the dictionary is
 * asked first, while labels are looked up in a short table of data definitions and only then in
 * the dictionary; tests on the bytes serve for what is found in neither. The lookups share the one
 * dictionary that dictionary() holds.
 */
#include "Names.h"

#include "Text.h"

#include <Quorvel/KLV/Constant.h>
#include <Quorvel/MetaMetadata/Loading/BinaryLoader.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Packs/PrimerPack.h>
#include <Quorvel/Packs/RandomIndexPack.h>

#include <utility>

using namespace Quorvel;
using Types::UniversalLabel;

// The static local is filled once, by the first caller, and later calls return the same shared
// dictionary. An exception while loading leaves it unset, so that the next call tries again.
Templates::SharedPtr<MetaMetadata::Dictionary> dictionary()
{
    static auto const standard = [] {
        Templates::SharedPtr<MetaMetadata::Dictionary> loaded(new MetaMetadata::Dictionary);
        MetaMetadata::Loading::BinaryLoader().load(DICTIONARY, *loaded);
        return loaded;
    }();
    return standard;
}

std::string nameOf(MetaMetadata::PropertyMap const& definition)
{
    return Utils::wstringToString(definition.getProperty(L"name"));
}

std::string nameOf(Metadata::Element const& element)
{
    if (element.metaElement())
        return nameOf(*element.metaElement());
    auto const* const unknown = dynamic_cast<MetaMetadata::UnknownAttribute const*>(element.metaAttribute().get());
    return unknown ? "tag " + toText(&unknown->localTag()) : "unknown";
}

namespace {

std::string essenceName(KLV::Key const& key)
{
    // The low half of the thirteenth byte tells the kind: 0x05 and 0x15 both give 5, a picture.
    switch (key[12] & 0x0F) { // the same for both generations of generic containers
    case 4:
        return "system item";
    case 5:
        return "picture";
    case 6:
        return "sound";
    case 7:
        return "data";
    case 8:
        return "compound";
    default:
        return "essence";
    }
}

std::string operationalPatternName(UniversalLabel const& label)
{
    static constexpr KLV::ValueLabel<"01.0d.01.02.01.00.00.00.00"> pattern;
    static constexpr KLV::Constant<UniversalLabel, KLV::Bytes("ff.ff.ff.ff.ff.ff.ff.00.ff.ff.ff.ff.00.00.00.00")> mask;
    // The mask leaves out the version byte and the last four bytes, of which the first two are
    // read below: 1 and 1 give "OP1a", 3 and 2 give "OP3b".
    if (!compareMasked(label, pattern(), mask()))
        return {};
    int const items = label[12];
    int const packages = label[13];
    if (items == 0x10)
        return "OP-Atom";
    bool const isGeneral = items >= 1 && items <= 3 && packages >= 1 && packages <= 3;
    return isGeneral ? "OP" + std::to_string(items) + "abc"[packages - 1] : "";
}

} // namespace

std::string nameOf(KLV::Key const& key)
{
    if (auto const* const set = dictionary()->find(key))
        return nameOf(*set);
    if (isEssence(key))
        return essenceName(key);
    if (isFillItem(key))
        return "fill";
    if (isIndexTableKlvSegment(key))
        return "index table segment";
    if (Packs::isPartitionPack(key))
        return "partition pack";
    if (Packs::isPrimerPack(key))
        return "primer pack";
    if (Packs::isRandomIndexPack(key))
        return "random index pack";
    return isPrivateSet(key) ? "private set" : "unknown";
}

std::string nameOf(Packs::PartitionPack const& pack)
{
    char const* const kinds[] = {"header", "body", "footer"};
    // Works as long as the kinds follow one another in the order header, body, footer.
    std::string name = kinds[pack.partitionKind() - Packs::PartitionPack::HEADER_PARTITION];
    name += pack.isOpen() ? " partition, open and " : " partition, closed and ";
    return name + (pack.isComplete() ? "complete" : "incomplete");
}

std::string nameOf(UniversalLabel const& label)
{
    namespace Definitions = Metadata::Structural::DataDefinitionULs;
    static std::pair<UniversalLabel, char const*> const names[] = {
        {Definitions::picture(), "picture"},
        {Definitions::audio(), "sound"},
        {Definitions::data(), "data"},
        {Definitions::auxiliaryData(), "auxiliary data"},
        {Definitions::parsedText(), "text"},
        {Definitions::descriptiveMetadata(), "metadata"},
        {Definitions::timecode12MInactive(), "timecode"},
        {Definitions::timecode12MActive(), "timecode"},
        {Definitions::timecode309M(), "timecode"},
    };
    // The table goes before the dictionary, so that the several labels of timecode share one plain
    // name.
    for (auto const& [definition, name] : names)
        if (label == definition)
            return name;
    auto const* const property = dictionary()->findMetaElement(label);
    // For a label that is no operational pattern either, the result is empty, which tells the
    // caller that there is no name.
    return property ? nameOf(*property) : operationalPatternName(label);
}
