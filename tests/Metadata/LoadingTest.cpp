/*
 * Checks where the items of a local set end up when a packet is loaded: in a property, among the
 * invalid elements, or with the whole packet in a dark set. The helpers build packets byte by
 * byte, read them through a KLV reader and load them into a PartitionMetadata. Its dictionary
 * joins a small fixed dictionary with the primer of the test. Several tests then write the set and
 * load it again, because what was kept must also survive a round trip. The last one checks what
 * remains after a failure.
 */
#include "Fixtures.h"

#include <Quorvel/MetaMetadata/MetaElement.h>
#include <Quorvel/Metadata/DMS1/DMS1MetadataULs.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Support/Failure.h>

#include <gtest/gtest.h>

using namespace Quorvel;
using namespace Quorvel::Metadata;
using MetaMetadata::UnknownAttribute;
using Tests::failureOf;

namespace {

Bytes const UNDEFINED(16, 0x90); // a label that the dictionary does not know
Bytes const IDENTITY(16, 0xAA);

// The high byte of the length is fixed at 0, so a value may have at most 255 bytes.
Bytes item(Bytes tag, Bytes const& value) { return joined({tag, {0, static_cast<std::uint8_t>(value.size())}, value}); }

/// A packet with the key of class 1, or with that key but other bytes 5 and 15.
Bytes packet(Bytes const& items, std::uint8_t coding = 0x53, std::uint8_t last = 1)
{
    Bytes key = {0x06, 0x0E, 0x2B, 0x34, 2, coding, 1, 1, 0, 0, 0, 0, 0, 0, 0, last};
    // 0x83 announces three bytes of length, which makes a length field of four bytes. Only the
    // last of them is filled, so the items together must stay below 256 bytes.
    return joined({key, {0x83, 0, 0, static_cast<std::uint8_t>(items.size())}, items});
}

/// Calls `f` with the packet of these bytes.
template <typename F>
auto withPacket(Bytes const& bytes, F f)
{
    // The source and the packet live only until `f` returns, so `f` must not keep a reference to
    // the packet.
    DataIO::Memory::MemoryDataSource source(bytes.data(), bytes.size());
    std::uint64_t skipped = 0;
    return f(*KLV::Reader(source).nextKLV(skipped, 0));
}

MetadataSet* load(PartitionMetadata& metadata, Bytes const& packet)
{
    return withPacket(packet, [&](KLV::Packet& packet) { return metadata.load(packet); });
}

Bytes written(PartitionMetadata const& metadata, MetadataSet const& set)
{
    DataIO::Memory::MemoryDataSink sink;
    set.serialize(sink, *metadata.partitionDictionary(), true);
    // The size that a set announces has to match what it writes, and this checks it for the sets
    // of several tests on the way.
    EXPECT_EQ(sink.serializedSize(), set.serializedSize(true));
    return bytesOf(sink);
}

std::string unknown(UnknownAttribute::Reason reason)
{
    // Indexed by the reason, so the names have to follow the order of the enumerators. Both sides
    // of a comparison come through here, so a wrong order would spoil the messages, not the
    // results.
    char const* const names[] = {"NotInPrimer", "NoMetaElement", "StaticTagNotInDictionary", "NullLocalTag",
        "PrimerRedefinesStaticTag", "InvalidValueLength"};
    return std::string("unknown because of ") + names[reason];
}

/// Where the one value of a set stands, and its bytes.
std::pair<std::string, Bytes> valueOf(MetadataSet const& set)
{
    auto const bytes = [](Element const& element) {
        DataIO::Memory::MemoryDataSink sink;
        element.serializeValue(sink);
        return bytesOf(sink);
    };
    // Empty properties are passed over, since a set may list them without having read anything.
    // The last byte of the label is enough to tell the properties in these tests apart.
    for (auto const& [label, element] : set)
        if (!element->empty())
            return {"property " + std::to_string(label[15]), bytes(*element)};
    // Reached when no property has a value, so there must be an invalid element. One with a meta
    // element has a label that the dictionary knows but that is no property of this class. One
    // without it carries an UnknownAttribute that gives the reason; another kind of attribute
    // would make the cast throw.
    Element const& element = **set.invalidBegin();
    if (element.metaElement())
        return {"misplaced " + std::to_string(element.metaElement()->universalLabel()[15]), bytes(element)};
    auto const& attribute = dynamic_cast<UnknownAttribute const&>(*element.metaAttribute());
    return {unknown(attribute.reason()), bytes(element)};
}

TEST(Loading, KeepsEveryItemInItsPlace)
{
    Bytes const four = {1, 2, 3, 4};
    // An empty label leaves the primer without an entry. Values that are too short stay as unknown
    // bytes, as with 2 bytes for a COUNT of 4, or a collection that announces 9 items of 4 bytes
    // and has a single byte. A longer value loses its end: 5 bytes for COUNT keep the first 4. The
    // clip identifier of 32 bytes is filled up with zeros to 64. Tag 19.01 goes to another
    // property than COUNT, although the primer names COUNT.
    struct {
        char const* what;
        Bytes tag;
        Bytes labelInPrimer;
        Bytes value;
        std::string place;
        Bytes kept;
    } const cases[] = {
        {"agreed on", {0x3C, 1}, Tests::written(COUNT), four, "property 1", four},
        {"dynamic", {0x80, 1}, Tests::written(COUNT), four, "property 1", four},
        {"static, primer alone", {0x3C, 9}, Tests::written(COUNT), four, "property 1", four},
        {"static, dictionary alone", {0x3C, 1}, {}, four, "property 1", four},
        {"other label in the primer", {0x3C, 1}, Tests::written(MISPLACED), four, "misplaced 7", four},
        {"version 1.0 packages", {0x19, 1}, Tests::written(COUNT), {0, 0, 0, 0, 0, 0, 0, 16}, "property 0",
            {0, 0, 0, 0, 0, 0, 0, 16}},
        {"nowhere", {0x80, 1}, {}, four, unknown(UnknownAttribute::NotInPrimer), four},
        {"undefined label", {0x80, 1}, UNDEFINED, four, unknown(UnknownAttribute::NoMetaElement), four},
        {"undefined static", {0x3C, 9}, UNDEFINED, four, unknown(UnknownAttribute::StaticTagNotInDictionary), four},
        {"null tag", {0, 0}, {}, four, unknown(UnknownAttribute::NullLocalTag), four},
        {"undefined label for a static tag", {0x3C, 1}, UNDEFINED, four,
            unknown(UnknownAttribute::PrimerRedefinesStaticTag), four},
        {"too short", {0x3C, 1}, Tests::written(COUNT), {1, 2}, unknown(UnknownAttribute::InvalidValueLength), {1, 2}},
        {"half a character", {0x80, 1}, Tests::written(NAME), {0, 'A', 0},
            unknown(UnknownAttribute::InvalidValueLength), {0, 'A', 0}},
        {"too short a coding", {0x80, 1}, Tests::written(CODING), four, unknown(UnknownAttribute::InvalidValueLength),
            four},
        {"too short a collection", {0x80, 1}, Tests::written(NUMBERS), {0, 0, 0, 9, 0, 0, 0, 4, 1},
            unknown(UnknownAttribute::InvalidValueLength), {0, 0, 0, 9, 0, 0, 0, 4, 1}},
        {"short clip identifier", {0x80, 1}, Tests::written(DMS1::DMS1MetadataULs::extendedClipID()), Bytes(32, 1),
            "property 0", joined({Bytes(32, 1), Bytes(32, 0)})},
        {"too long", {0x3C, 1}, Tests::written(COUNT), {1, 2, 3, 4, 5}, "property 1", four},
    };
    for (auto const& [what, tag, label, value, place, kept] : cases) {
        SCOPED_TRACE(what);
        auto primer = std::make_unique<Packs::PrimerPack>();
        if (!label.empty())
            primer->add(Types::LocalTag(tag.data()), Types::UniversalLabel(label.data()));
        PartitionMetadata metadata(std::make_unique<PartitionDictionary>(smallDictionary(), std::move(primer)));
        MetadataSet* const set = load(metadata, packet(item(tag, value)));
        EXPECT_EQ(valueOf(*set), std::pair(place, kept));

        // Writing needs tags for the properties of the set, and the primer of a case has one entry
        // at most.
        metadata.generateLocalTags();
        // Loads what was just written under the same dictionary. Unknown bytes have to come back
        // with the same reason, and not turn into a property through a tag that was given in
        // between.
        auto const again = load(metadata, written(metadata, *set));
        EXPECT_EQ(valueOf(*again), std::pair(place, kept));
    }
}

TEST(Loading, TakesTheFirstBytesOfAnItemThatTheSetCutsOff)
{
    auto const metadata = newMetadata();
    // The item announces 0x7FFF bytes, which is 32,767, while the packet ends after the few that
    // are given.
    auto const cut = [](Bytes const& tag, Bytes const& value) { return joined({tag, {0x7F, 0xFF}, value}); };
    EXPECT_EQ(valueOf(*load(*metadata, packet(cut({0x3C, 1}, {1, 2, 3, 4})))).first, "property 1");
    EXPECT_EQ(valueOf(*load(*metadata, packet(cut({0x80, 1}, {1, 2})))),
        std::pair(unknown(UnknownAttribute::NotInPrimer), Bytes{1, 2}));
}

TEST(Loading, NeverLetsACutOffItemReplaceAGoodValue)
{
    auto primer = std::make_unique<Packs::PrimerPack>();
    Bytes const tag = {0x80, 1};
    primer->add(Types::LocalTag(tag.data()), NAME);
    PartitionMetadata metadata(std::make_unique<PartitionDictionary>(smallDictionary(), std::move(primer)));
    Bytes const abc = {0, 'a', 0, 'b', 0, 'c'};
    // Announces 8 bytes and has 2, under the same tag as the good value.
    Bytes const cutOff = joined({tag, {0, 8}, {0, 'x'}});
    // Looks at the name after writing and loading again, since a leftover of the cut-off item
    // could take the place of the good value just then.
    auto const nameAfterRewriting = [&](MetadataSet const& set) {
        return Tests::written(*load(metadata, written(metadata, set))->findOrNull(NAME)->value());
    };

    // The good value comes first and the cut-off one second, so simply letting the last item win
    // would lose the name.
    EXPECT_EQ(nameAfterRewriting(*load(metadata, packet(joined({item(tag, abc), cutOff})))), abc);

    MetadataSet* const repaired = load(metadata, packet(cutOff));
    EXPECT_EQ(nameAfterRewriting(*repaired), (Bytes{0, 'x'})) << "Without a good value, the bytes that there are stay.";
    // A value that is set afterwards must win over the bytes of the cut-off item when the set is
    // written.
    elementOf<SimpleElement>(repaired, NAME).set(Tests::read<Types::UTF16String>(abc).clone());
    EXPECT_EQ(nameAfterRewriting(*repaired), abc);
}

TEST(Loading, ReadsNoOtherCodings)
{
    auto const metadata = newMetadata();
    // Calls the load of a set that exists already, so that the refusal comes from the set itself
    // and not from the choice that PartitionMetadata makes between sets and dark packets.
    MetadataSet* const set = metadata->createMetadataSet(key(1));
    for (std::uint8_t const coding : {0x13, 0x4B, 0x7B, 0x05}) {
        auto const load = [&](KLV::Packet& packet) { set->load(packet, *metadata->partitionDictionary(), true); };
        EXPECT_EQ(failureOf([&] {
            withPacket(packet({0x3C, 1, 0, 0}, coding), load);
        }),
            L"InvalidMetadataSet: Invalid Metadata Set local field length or length field length");
    }
}

TEST(Loading, KeepsPacketsOfUnknownClasses)
{
    auto const metadata = newMetadata();
    // Makes tag 80.00 stand for the instance UID, so that the first item below can be resolved.
    // Tag 90.00 stays unknown.
    metadata->partitionDictionary()->findOrGenerate(MetadataULs::instanceUID()); // 80.00
    Bytes const items = joined({item({0x80, 0}, IDENTITY), item({0x90, 0}, {1, 2, 3})});

    Bytes const group = packet(items, 0x53, 0x77);
    MetadataSet* const set = load(*metadata, group);
    // The class is unknown, so it has no properties and both items count as invalid. The instance
    // UID is found among them nevertheless, and the metadata can look the set up by it.
    EXPECT_EQ(set->size(), 0u);
    EXPECT_EQ(set->invalidSize(), 2u);
    EXPECT_TRUE(*set->instanceUID() == Types::UUID(IDENTITY.data()));
    EXPECT_EQ(metadata->find(MetadataULs::instanceUID(), *set->instanceUID()), std::vector{set});
    EXPECT_EQ(written(*metadata, *set), group);

    for (std::uint8_t const coding : {0x13, 0x03, 0x05}) { // BER lengths, short tags, no local set
        Bytes const dark = packet(items, coding, 0x77);
        EXPECT_EQ(load(*metadata, dark), nullptr);
        DataIO::Memory::MemoryDataSink sink;
        // Dark packets pile up over the loop, so the last one is the one just loaded. It has to
        // come back byte for byte.
        metadata->darkEnd()[-1]->serialize(sink);
        EXPECT_EQ(bytesOf(sink), dark);
    }
    // The dark packets do not count as sets; the one set is the group from above.
    EXPECT_EQ(metadata->size(), 1u);
}

TEST(Loading, ForgetsASetThatIsDamaged)
{
    auto const metadata = newMetadata();
    metadata->partitionDictionary()->findOrGenerate(MetadataULs::instanceUID());
    // Stands first in both packets, so the set may already be known by its UID when the damaged
    // item fails. Neither the set nor that entry may remain.
    Bytes const identity = item({0x80, 0}, IDENTITY);
    // One packet ends within a tag, the other within a length. Unlike an item whose value is cut
    // off, such an item makes loading fail.
    struct {
        Bytes packet;
        wchar_t const* failure;
    } const cases[] = {
        {packet(joined({identity, {0x3C}})), L"InvalidLength: Invalid data size in Value"},
        {packet(joined({identity, {0x3C, 1, 0}})),
            L"InvalidLength: Invalid data size in Value to create an element in the metadataSet."},
    };
    for (auto const& test : cases)
        EXPECT_EQ(failureOf([&] { load(*metadata, test.packet); }), test.failure);
    EXPECT_EQ(metadata->size(), 0u);
    EXPECT_TRUE(metadata->find(MetadataULs::instanceUID(), Types::UUID(IDENTITY.data())).empty());
}

} // namespace
