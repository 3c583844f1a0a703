// Prints what the library understands of MXF files: inspect FILE...

#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/Exceptions/BaseException.h>
#include <Quorvel/KLV/Reader.h>
#include <Quorvel/MetaMetadata/Dictionary.h>
#include <Quorvel/MetaMetadata/Loading/BinaryLoader.h>
#include <Quorvel/Packs/PartitionPack.h>
#include <Quorvel/Packs/PrimerPack.h>
#include <Quorvel/Packs/RandomIndexPack.h>
#include <Quorvel/Types/Collection.h>
#include <Quorvel/Utils/Text.h>

#include <algorithm>
#include <cstdio>
#include <utility>
#include <vector>

using namespace Quorvel;
using namespace Quorvel::Packs;

namespace {

/// The number with a comma after every three digits.
std::string grouped(std::uint64_t number)
{
    // Commas go in from the right, so that an insertion does not shift the places still to come:
    // 1234567 becomes 1234,567 and then 1,234,567. Numbers of up to three digits stay as they are.
    std::string digits = std::to_string(number);
    for (std::size_t i = digits.size(); i > 3; i -= 3)
        digits.insert(i - 3, 1, ',');
    return digits;
}

/// "060e2b34.02050101.0d010201.01020400"
template <typename Identifier>
std::string hexadecimal(Identifier const& id)
{
    return Utils::wstringToString(id.toString(Types::SMPTE_URN_BODY_REPRESENTATION));
}

// The dictionary is loaded when a name is first needed and then serves all the files of the run.
// Files without metadata sets and without tags of their own do not cause it to be loaded.
MetaMetadata::Dictionary const& dictionary()
{
    static MetaMetadata::Dictionary const standard = [] {
        MetaMetadata::Dictionary loaded;
        MetaMetadata::Loading::BinaryLoader().load(DICTIONARY, loaded);
        return loaded;
    }();
    return standard;
}

/// Adds the name of a set or a property, unless the dictionary does not have it.
std::string withName(std::string text, MetaMetadata::PropertyMap const* definition)
{
    if (definition)
        text.append(" ").append(Utils::wstringToString(definition->getProperty(L"name")));
    return text;
}

// The columns match the heading that inspect prints. A key takes 35 characters, which are four
// groups of eight digits and three dots.
void printPacket(std::uint64_t offset, std::uint64_t length, KLV::Key const& key, std::string const& kind)
{
    std::printf("%15s %15s  %s  %s\n", grouped(offset).c_str(), grouped(length).c_str(), hexadecimal(key).c_str(),
        kind.c_str());
}

using Detail = std::pair<std::string, std::string>;

/// Prints names and values that belong to the packet above, as many in each line as `columns`.
void printDetails(std::vector<Detail> const& details, std::size_t columns = 1)
{
    // The indent of 33 is 15 + 1 + 15 + 2, which puts the details below the key column. The last
    // value in a line gets no padding, and a list that ends in the middle of a line still gets its
    // line break. `columns` must not be 0, since it is a divisor.
    for (std::size_t i = 0; i < details.size(); ++i) {
        bool const isFirst = i % columns == 0;
        bool const isLast = (i + 1) % columns == 0 || i + 1 == details.size();
        std::printf("%*s%-20s%-*s%s", isFirst ? 33 : 0, "", details[i].first.c_str(), isLast ? 0 : 16,
            details[i].second.c_str(), isLast ? "\n" : "");
    }
}

// The low half of the byte tells the kind, so 0x05 and 0x15 are both a picture. The byte has this
// meaning just in essence keys, which is why kindOf tests isEssence first.
std::string essenceKind(KLV::Key const& key)
{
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

// The first test that holds decides. A metadata set without a definition in the dictionary is
// still printed as "metadata set", but without a name.
std::string kindOf(KLV::Key const& key)
{
    if (isEssence(key))
        return essenceKind(key);
    if (isFillItem(key))
        return "fill";
    if (isIndexTableKlvSegment(key))
        return "index table segment";
    if (isMetadataSet(key))
        return withName("metadata set", dictionary().find(key));
    return isPrivateSet(key) ? "private set" : "unknown";
}

/// The essence of a partition, of which there may be any number of packets: a line for each key, not for each packet.
class EssenceSummary {
public:
    ~EssenceSummary() { print(); } // also when the file breaks off

    /// False when the packet does not belong to it.
    bool add(KLV::Packet const& packet)
    {
        // Fill belongs to the summary once some essence has been collected. Fill between pictures
        // is therefore added up in one line, while fill that comes before any essence is refused
        // here and gets a line of its own.
        if (!isEssence(packet.key()) && (lines_.empty() || !isFillItem(packet.key())))
            return false;
        auto line = lines_.begin();
        while (line != lines_.end() && !(line->key == packet.key()))
            ++line;
        // A new line goes to the end, so the lines keep the order in which their keys first
        // appear. It starts with zero length and zero packets, and the additions below then count
        // its first packet like any other.
        if (line == lines_.end())
            line = lines_.insert(line, {packet.key(), packet.keyAbsoluteOffset()});
        line->length += packet.length();
        ++line->packets;
        return true;
    }

    void print()
    {
        for (Line const& line : lines_) {
            std::string kind = kindOf(line.key);
            if (line.packets > 1)
                kind += " in " + grouped(line.packets) + " packets";
            printPacket(line.offset, line.length, line.key, kind);
        }
        // An empty list lets the next partition start afresh, and keeps the destructor from
        // printing the same lines again after a normal end.
        lines_.clear();
    }

private:
    // The offset is that of the first packet with the key, while the length is the sum over its
    // packets, so the two need not describe one continuous stretch of the file.
    struct Line {
        KLV::Key key;
        std::uint64_t offset;
        std::uint64_t length = 0;
        std::uint64_t packets = 0;
    };
    std::vector<Line> lines_;
};

void printPartition(KLV::Packet& packet)
{
    PartitionPack const pack(packet);
    char const* const kinds[] = {"header", "body", "footer"};
    // The index relies on the three kinds having consecutive values from HEADER_PARTITION on, in
    // the order of the array.
    std::string kind = kinds[pack.partitionKind() - PartitionPack::HEADER_PARTITION];
    kind += pack.isOpen() ? " partition, open and " : " partition, closed and ";
    kind += pack.isComplete() ? "complete" : "incomplete";

    std::printf("\n");
    printPacket(packet.keyAbsoluteOffset(), packet.length(), packet.key(), kind);
    // The pairs fill the two columns row by row, so "this partition" and "body SID" share the
    // first line. A pair that is added in the middle moves all later ones to the other column.
    printDetails({{"this partition", grouped(pack.thisPartition())}, {"body SID", grouped(pack.bodySID())},
                     {"previous partition", grouped(pack.previousPartition())},
                     {"body offset", grouped(pack.bodyOffset())}, {"footer partition", grouped(pack.footerPartition())},
                     {"index SID", grouped(pack.indexSID())}, {"header byte count", grouped(pack.headerByteCount())},
                     {"index byte count", grouped(pack.indexByteCount())}, {"KAG size", grouped(pack.kagSize())},
                     {"version", std::to_string(pack.majorVersion()) + "." + std::to_string(pack.minorVersion())}},
        2);
    std::vector<Detail> labels = {{"operational pattern", hexadecimal(pack.operationalPattern())}};
    Types::Batch const& containers = pack.essenceContainers();
    for (std::uint32_t i = 0; i < containers.size(); ++i)
        labels.emplace_back("essence container", hexadecimal(Types::UniversalLabel(containers.at(i).rawBuffer())));
    printDetails(labels);
}

/// Of the tags only those that the file assigns itself: the others are the same in all files.
void printPrimer(KLV::Packet& packet)
{
    // The count in the heading includes the static tags that the loop leaves out, so it may be
    // greater than the number of lines below it.
    PrimerPack const primer(packet);
    printPacket(packet.keyAbsoluteOffset(), packet.length(), packet.key(),
        "primer pack for " + grouped(primer.count()) + " tags");
    std::vector<Detail> tags;
    for (auto const& [tag, label] : primer.entries())
        if (!tag.isStaticLocalTag())
            tags.emplace_back("tag " + Utils::wstringToString(tag.toString(Types::DOTTED_HEXADECIMAL_REPRESENTATION)),
                withName(hexadecimal(label), dictionary().findMetaElement(label)));
    printDetails(tags);
}

// The entries are listed by offset and not by body SID, because partitions can share a SID: those
// without essence have 0.
void printRandomIndex(KLV::Packet& packet)
{
    RandomIndexPack const pack(packet);
    std::printf("\n");
    printPacket(packet.keyAbsoluteOffset(), packet.length(), packet.key(), "random index pack");
    std::vector<Detail> partitions;
    for (auto const& [offset, bodySID] : pack.offsetIndexedMap())
        partitions.emplace_back("body SID " + std::to_string(bodySID), "partition at " + grouped(offset));
    printDetails(partitions);
}

// A pack that cannot be parsed costs one line and not the rest of the file. The print functions
// construct the pack before they print anything, so a failure there leaves just the line with
// "damaged".
void printAnyPacket(KLV::Packet& packet)
{
    KLV::Key const& key = packet.key();
    try {
        if (isPartitionPack(key))
            printPartition(packet);
        else if (isPrimerPack(key))
            printPrimer(packet);
        else if (isRandomIndexPack(key))
            printRandomIndex(packet);
        else
            printPacket(packet.keyAbsoluteOffset(), packet.length(), key, kindOf(key));
    } catch (Exceptions::BaseException const& failure) {
        printPacket(
            packet.keyAbsoluteOffset(), packet.length(), key, "damaged: " + Utils::wstringToString(failure.message()));
    }
}

void inspect(char const* path)
{
    DataIO::File::FileDataSource source(Utils::stringToWstring(path).c_str(), -1);
    std::printf("%s, %s bytes\n\n%15s %15s  %-35s  %s\n", path, grouped(source.remaining()).c_str(), "offset", "length",
        "key", "kind");

    KLV::Reader reader(source);
    EssenceSummary essence;
    std::uint64_t missing = 0;
    while (!source.endOfStream()) {
        std::uint64_t skipped = 0;
        auto const packet = reader.nextKLV(skipped, source.remaining());
        // The gap starts at the offset of the packet less the skipped bytes. If 100 bytes were
        // skipped and the key is at 100, the gap began at 0 and is a run-in; with the key at 5,100
        // it began at 5,000 and is reported as "no packet".
        if (skipped > 0)
            std::printf("%15s %15s  %s\n", grouped(packet->keyAbsoluteOffset() - skipped).c_str(),
                grouped(skipped).c_str(), packet->keyAbsoluteOffset() == skipped ? "run-in" : "no packet");
        // The minimum keeps the unsigned subtraction from wrapping: a length of 1,000 with 400
        // bytes left gives 600, and with 1,000 or more left it gives 0. Each turn overwrites the
        // value, so after the loop it tells of the last packet.
        missing = packet->length() - std::min(packet->length(), source.remaining());
        if (essence.add(*packet))
            continue;
        // The summary has to come out before the packet that ends it, so that the listing follows
        // the order of the file.
        essence.print();
        printAnyPacket(*packet);
    }
    essence.print();
    if (missing > 0)
        std::printf("The last packet lacks %s bytes.\n", grouped(missing).c_str());
}

} // namespace

// A file that fails does not stop the ones after it, but the exit status is then 1. A pack that
// printAnyPacket reports as damaged leaves the status alone.
int main(int argc, char* argv[])
{
    int result = 0;
    for (int i = 1; i < argc; ++i) {
        try {
            inspect(argv[i]);
        } catch (Exceptions::BaseException const& failure) {
            // Standard output may be buffered while the error stream is not. The flush puts the
            // message after the lines already printed for this file.
            std::fflush(stdout);
            std::fprintf(stderr, "%s: %s\n", argv[i], Utils::wstringToString(failure.message()).c_str());
            result = 1;
        }
    }
    return result;
}
