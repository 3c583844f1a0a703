#include "Packets.h"

#include "Names.h"
#include "Text.h"

#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/KLV/KeyPatterns.h>
#include <Quorvel/KLV/Reader.h>

#include <memory>

using namespace Quorvel;
using DataIO::RandomAccessDataSource;

namespace {

/// Moves to the next key, or to the end when there is none.
void findPacket(RandomAccessDataSource& source)
{
    std::uint64_t const start = source.absoluteOffset();
    try {
        for (;;) {
            std::uint64_t skipped = 0;
            KLV::Key const key = KLV::Reader(source).peekNextKey(skipped, source.remaining());
            std::uint64_t const found = source.absoluteOffset() - key.size();
            // Among bytes that belong to no packet there may be labels, which look like the keys of other kinds.
            if (found == start || key[4] == KLV::groupKeyPattern[4] || isEssence(key) || isFillItem(key)) {
                source.seek(found);
                return;
            }
        }
    } catch (Exceptions::NotEnoughData const&) {
        source.discard();
    }
}

/// Uses the packet at the source's position, unless the file ends within it.
void usePacket(RandomAccessDataSource& source, PacketUse const& use, FaultReport const& report)
{
    std::uint64_t skipped = 0;
    auto packet = KLV::Reader(source).nextKLV(skipped, 0);
    if (packet->length() <= source.remaining())
        return use(*packet);

    std::uint64_t const value = source.absoluteOffset();
    report(packet->keyAbsoluteOffset(), nameOf(packet->key()) + " of " + grouped(packet->length()) +
                                            " bytes, of which the file has " + grouped(source.remaining()));
    if (isEssence(packet->key()))
        return;
    packet.reset();
    source.seek(value); // its length may be wrong
    findPacket(source);
}

} // namespace

std::uint64_t skipRunIn(RandomAccessDataSource& source)
{
    std::uint64_t skipped = 0;
    KLV::Reader(source).peekNextKey(skipped, 65535); // the longest run-in of SMPTE ST 377-1
    return source.seek(skipped);
}

void forEachPacket(RandomAccessDataSource& source, PacketUse const& use, FaultReport const& report)
{
    while (!source.endOfStream()) {
        std::uint64_t const start = source.absoluteOffset();
        findPacket(source);
        std::uint64_t const offset = source.absoluteOffset();
        if (offset > start)
            report(start, grouped(offset - start) + " bytes that belong to no packet");
        try {
            if (!source.endOfStream())
                usePacket(source, use, report);
        } catch (Exceptions::BaseException const& failure) {
            report(offset, Utils::wstringToString(failure.message()));
        }
    }
}
