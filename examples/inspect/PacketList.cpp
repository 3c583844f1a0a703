/*
 * Lists the packets of a file with offset, length, key and name, and below the packs their fields.
 * forEachPacket() drives the listing through two callbacks, one for packets and one for faults,
 * which share one EssenceSummary. While essence is summed up, its packets collect there without
 * being printed; another packet or a fault prints the collected lines first, so that these stand
 * before what follows them in the file.
 */
#include "Names.h"
#include "Packets.h"
#include "Reports.h"
#include "Text.h"

#include <Quorvel/Packs/PartitionPack.h>
#include <Quorvel/Packs/PrimerPack.h>
#include <Quorvel/Packs/RandomIndexPack.h>
#include <Quorvel/Types/Collection.h>

#include <cstdio>
#include <vector>

using namespace Quorvel;
using namespace Quorvel::Packs;

namespace {

void printLine(std::uint64_t offset, std::uint64_t length, std::string const& what)
{
    // The strings from grouped() live until printf returns, so their c_str() may be passed. The
    // key starts after 13 + 1 + 13 + 2 = 29 characters, the width that the fault rows use as well.
    std::printf("%13s %13s  %s\n", grouped(offset).c_str(), grouped(length).c_str(), what.c_str());
}

void printPacket(KLV::Packet const& packet, std::string const& name)
{
    printLine(packet.keyAbsoluteOffset(), packet.length(), hexadecimal(packet.key()) + "  " + name);
}

// What belongs to the packet above.

void printDetail(std::string const& name, std::string const& value)
{
    printRow(std::string(15, ' ') + name, 36, value);
}

void printDetails(char const* left, std::uint64_t leftNumber, char const* right, std::uint64_t rightNumber)
{
    // 15 blanks and a name of 21 make 36, the width that printDetail() uses, so that the values of
    // both line up.
    std::printf("%15s%-21s%-16s%-18s%s\n", "", left, grouped(leftNumber).c_str(), right, grouped(rightNumber).c_str());
}

void printPartition(KLV::Packet& packet)
{
    PartitionPack const pack(packet);
    std::printf("\n%s\n", nameOf(pack).c_str());
    printPacket(packet, "partition pack");
    printDetails("this partition", pack.thisPartition(), "index SID", pack.indexSID());
    printDetails("previous partition", pack.previousPartition(), "index byte count", pack.indexByteCount());
    printDetails("footer partition", pack.footerPartition(), "body SID", pack.bodySID());
    printDetails("header byte count", pack.headerByteCount(), "body offset", pack.bodyOffset());
    printDetail("KAG size", grouped(pack.kagSize()));
    printDetail("version", std::to_string(pack.majorVersion()) + "." + std::to_string(pack.minorVersion()));
    printDetail("operational pattern", toText(&pack.operationalPattern()));
    Types::Batch const& containers = pack.essenceContainers();
    for (std::uint32_t i = 0; i < containers.size(); ++i)
        printDetail("essence container", toText(&containers.at(i)));
}

/// Of the tags only those that the file assigns itself: the others are the same in all files.
void printPrimer(KLV::Packet& packet)
{
    PrimerPack const primer(packet);
    printPacket(packet, "primer pack for " + grouped(primer.count()) + " tags");
    for (auto const& [tag, label] : primer.entries())
        if (!tag.isStaticLocalTag())
            printDetail(toText(&tag), toText(&label));
}

void printRandomIndex(KLV::Packet& packet)
{
    RandomIndexPack const pack(packet);
    std::printf("\n");
    printPacket(packet, "random index pack");
    for (auto const& [offset, bodySID] : pack.offsetIndexedMap())
        printDetail("partition at " + grouped(offset), "body SID " + std::to_string(bodySID));
}

/// The essence of a partition, of which there may be any number of packets: a line for each key, not for each packet.
class EssenceSummary {
public:
    /// False when the packet does not belong to it.
    bool add(KLV::Packet const& packet)
    {
        // Fill counts only once there is essence for it to follow; before that it is refused and
        // printed as a packet of its own. Accepted fill gets a line under its own key.
        if (!isEssence(packet.key()) && (lines_.empty() || !isFillItem(packet.key())))
            return false;
        auto line = lines_.begin();
        while (line != lines_.end() && !(line->key == packet.key()))
            ++line;
        // A new line takes its offset from the first packet of its key, and its sums start at 0.
        // Appending keeps the keys in the order in which they first appear.
        if (line == lines_.end())
            line = lines_.insert(line, {packet.key(), packet.keyAbsoluteOffset()});
        line->length += packet.length();
        ++line->packets;
        return true;
    }

    void print()
    {
        for (Line const& line : lines_)
            printLine(line.offset, line.length,
                hexadecimal(line.key) + "  " + nameOf(line.key) +
                    (line.packets > 1 ? " in " + grouped(line.packets) + " packets" : ""));
        // Empties the summary, so that the next run of essence starts afresh and a second call
        // prints nothing.
        lines_.clear();
    }

private:
    struct Line {
        KLV::Key key;
        std::uint64_t offset;
        std::uint64_t length = 0;
        std::uint64_t packets = 0;
    };
    std::vector<Line> lines_;
};

void printOther(KLV::Packet& packet)
{
    if (isPartitionPack(packet.key()))
        printPartition(packet);
    else if (isPrimerPack(packet.key()))
        printPrimer(packet);
    else if (isRandomIndexPack(packet.key()))
        printRandomIndex(packet);
    else
        printPacket(packet, nameOf(packet.key()));
}

void printPackets(DataIO::RandomAccessDataSource& source, bool sumUpEssence)
{
    std::printf("%13s %13s  %-35s  %s\n", "offset", "length", "key", "packet");
    // A run-in of 0 bytes gets no line.
    if (std::uint64_t const runIn = skipRunIn(source))
        printLine(0, runIn, "run-in");

    EssenceSummary essence;
    auto const print = [&](KLV::Packet& packet) {
        // Without sumUpEssence add() is not called, so the summary stays empty and essence packets
        // go to printOther() like the rest.
        if (sumUpEssence && essence.add(packet))
            return;
        essence.print();
        printOther(packet);
    };
    auto const printFault = [&essence](std::uint64_t offset, std::string const& fault) {
        essence.print();
        printRow("FAULT at " + grouped(offset), 29, fault);
    };
    forEachPacket(source, print, printFault);
    // Essence at the end of the file has no packet behind it to bring out its lines.
    essence.print();
}

} // namespace

void printPackets(DataIO::RandomAccessDataSource& source) { printPackets(source, true); }

void printAllPackets(DataIO::RandomAccessDataSource& source) { printPackets(source, false); }
