/*
 * Checks how identifiers turn into text and back, and how keys and labels are classified and
 * compared by their bytes. The first tests write each type in its forms, read every form back, and
 * then feed loose and broken texts through reread, which reports either the text that results or
 * the failure. The later tests change or spell out single bytes of a key or label and watch the
 * answers. One of them sets the version of the fill item key, which is shared by the whole
 * process, and sets it again before it ends.
 */
#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/KLV/Key.h>
#include <Quorvel/KLV/KeyPatterns.h>
#include <Quorvel/Types/AUID.h>
#include <Quorvel/Types/LocalTag.h>
#include <Quorvel/Types/UMID.h>
#include <Quorvel/Types/UUID.h>
#include <Quorvel/Types/UniversalLabel.h>
#include <Support/Failure.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>

using namespace Quorvel;
using namespace Quorvel::Types;

namespace {

using Form = StringRepresentationEncodingType;

/// What an identifier makes of a text: its bytes as text again, or the class and message of the failure.
template <typename Identifier>
std::wstring reread(wchar_t const* text, Form form)
{
    try {
        // Reading and writing use the same form, so a result that differs from the input shows
        // what lenient reading made of it.
        return Identifier(text, form).toString(form);
    } catch (Exceptions::BaseException const& failure) {
        return Tests::classOf(failure) + L": " + failure.message();
    }
}

constexpr std::uint8_t LABEL[] = {0x06, 0x0E, 0x2B, 0x34, 4, 1, 1, 1, 1, 3, 2, 2, 1, 0, 0, 0};
constexpr std::uint8_t RFC_EXAMPLE[] = {
    0x6B, 0xA7, 0xB8, 0x10, 0x9D, 0xAD, 0x11, 0xD1, 0x80, 0xB4, 0x00, 0xC0, 0x4F, 0xD4, 0x30, 0xC8};

TEST(IdentifierText, EachIdentifierHasItsForms)
{
    // UMID64 takes all 64 bytes and UMID32 the first 32.
    std::uint8_t counting[64];
    std::iota(std::begin(counting), std::end(counting), std::uint8_t{0});
    KLV::Key const key(KLV::INDEXTABLE_SEGMENT_KEY);
    UniversalLabel const label(LABEL);
    UUID const uuid(RFC_EXAMPLE);
    AUID const auid(RFC_EXAMPLE);
    LocalTag const tag(std::vector<std::uint8_t>{0x3C, 0x0A}.data());
    UMID32 const umid(counting);

    // The OID forms leave out the first two bytes and the zeros at the end, and write 0x2B, which
    // is 43 = 1 * 40 + 3, as 1.3. So the key's 06.0e.2b.34.02.53 begins as 1.3.52.2.83, and its
    // last 00 is gone.
    struct {
        std::wstring text;
        std::wstring expected;
    } const cases[] = {
        {key.toString(DOTTED_HEXADECIMAL_REPRESENTATION), L"06.0e.2b.34.02.53.01.01.0d.01.02.01.01.10.01.00"},
        {key.toString(OID_REPRESENTATION), L"1.3.52.2.83.1.1.13.1.2.1.1.16.1"},
        {key.toString(SMPTE_URN_REPRESENTATION), L"urn:smpte:ul:060e2b34.02530101.0d010201.01100100"},
        {label.toString(PREFERRED_REPRESENTATION), L"1.3.52.4.1.1.1.1.3.2.2.1"},
        {label.toString(URN_REPRESENTATION), L"urn:smpte:ul:060e2b34.04010101.01030202.01000000"},
        {uuid.toString(PREFERRED_REPRESENTATION), L"6ba7b810-9dad-11d1-80b4-00c04fd430c8"},
        {uuid.toString(URN_REPRESENTATION), L"urn:uuid:6ba7b810-9dad-11d1-80b4-00c04fd430c8"},
        {auid.toString(RFC4122_REPRESENTATION), L"6ba7b810-9dad-11d1-80b4-00c04fd430c8"},
        {tag.toString(DOTTED_HEXADECIMAL_REPRESENTATION), L"3c.0a"},
        {tag.toString(PREFERRED_REPRESENTATION), L"0x3c0a"},
        {umid.toString(SMPTE_URN_REPRESENTATION),
            L"urn:smpte:umid:00010203.04050607.08090a0b.0c0d0e0f.10111213.14151617.18191a1b.1c1d1e1f"},
    };
    for (auto const& [text, expected] : cases)
        EXPECT_EQ(text, expected);
    // 64 bytes give 128 digits, and the 16 groups of four bytes need 15 dots between them: 143.
    EXPECT_EQ(UMID64(counting).toString(SMPTE_URN_BODY_REPRESENTATION).size(), 143u);
}

TEST(IdentifierText, EveryFormReadsWhatItWrites)
{
    std::uint8_t bytes[64];
    // Counting from 0x21 keeps every byte above zero. Zeros at the end would not appear in the OID
    // forms, so this round trip could not tell whether they were read or filled in.
    std::iota(std::begin(bytes), std::end(bytes), std::uint8_t{0x21});
    std::copy_n(KLV::groupKeyPattern, 5, bytes); // what the OID forms take for granted
    auto const roundTrips = [&](auto const& identifier) {
        using Identifier = std::remove_cvref_t<decltype(identifier)>;
        int forms = 0;
        for (int form = 0; form <= 8; ++form) { // 8 is none
            std::wstring text;
            try {
                text = identifier.toString(static_cast<Form>(form));
            } catch (Exceptions::InvalidFormat const&) {
                // A form that cannot be written must be refused for reading too, and by the same
                // exception class.
                EXPECT_THROW(Identifier(L"", static_cast<Form>(form)), Exceptions::InvalidFormat) << form;
                continue;
            }
            ++forms;
            // Compares the identifiers and not their texts, so a byte lost in both directions is
            // noticed.
            EXPECT_TRUE(Identifier(text.c_str(), static_cast<Form>(form)) == identifier) << form;
        }
        return forms;
    };
    // The counts are needed because a refused form is skipped above: a type that lost a form in
    // both directions would otherwise still pass.
    EXPECT_EQ(roundTrips(KLV::Key(bytes)), 5);
    EXPECT_EQ(roundTrips(UniversalLabel(bytes)), 6);
    EXPECT_EQ(roundTrips(UUID(bytes)), 4);
    EXPECT_EQ(roundTrips(AUID(bytes)), 3);
    EXPECT_EQ(roundTrips(LocalTag(bytes)), 3);
    EXPECT_EQ(roundTrips(UMID32(bytes)), 5);
    EXPECT_EQ(roundTrips(UMID64(bytes)), 5);
}

TEST(IdentifierText, ReadsLooselyWhereItMay)
{
    // Capitals and other separators are accepted, but the output goes back to small letters and
    // hyphens.
    EXPECT_EQ(reread<UUID>(L"6BA7B810_9DAD_11D1_80B4_00C04FD430C8", RFC4122_REPRESENTATION),
        L"6ba7b810-9dad-11d1-80b4-00c04fd430c8");
    EXPECT_EQ(reread<LocalTag>(L"3C-0A", DOTTED_HEXADECIMAL_REPRESENTATION), L"3c.0a");
    // The prefix is passed over by its length, not compared: "urn:smpte:ul:" has 13 characters as
    // well.
    EXPECT_EQ(reread<UniversalLabel>(L"any 13 chars:060e2b34.04010101.01030202.01000000", URN_REPRESENTATION),
        L"urn:smpte:ul:060e2b34.04010101.01030202.01000000");
    // An element that is no number counts as 0, and the elements after it keep their places.
    EXPECT_EQ(reread<UniversalLabel>(L"1.3.52.4.x.1", OID_REPRESENTATION), L"1.3.52.4.0.1");
}

TEST(IdentifierText, RefusesWhatDoesNotFit)
{
    std::wstring const notEnough = L"InvalidLength: Not enough data";
    struct {
        std::wstring result;
        std::wstring expected;
    } const cases[] = {
        {reread<LocalTag>(L"3c.0", DOTTED_HEXADECIMAL_REPRESENTATION), notEnough},
        {reread<LocalTag>(L"3c.0g", DOTTED_HEXADECIMAL_REPRESENTATION),
            L"InvalidLabel: Label contains non Hexadecimal characters"},
        {reread<LocalTag>(L"0X3c0a", PLAIN_HEXADECIMAL_REPRESENTATION),
            L"InvalidLabel: Expecting 0x in the start of the plain hexadecimal string representation"},
        {reread<UUID>(L"6ba7b81009dad-11d1-80b4-00c04fd430c8", RFC4122_REPRESENTATION),
            L"InvalidLabel: Expected a separator that is not an hexadecimal character"},
        {reread<UUID>(L"urn:", URN_REPRESENTATION), notEnough},
        {reread<KLV::Key>(L"1.3.52.2", OID_REPRESENTATION), notEnough},
        {reread<KLV::Key>(L"1.2.52.2.1", OID_REPRESENTATION),
            L"InvalidLabel: OID contains initial values not according to type"},
        {reread<KLV::Key>(L"1.3.52.2.4294967297", OID_REPRESENTATION),
            L"InvalidLabel: OID contains values not in [0 - 255]."},
        {reread<KLV::Key>(L"1.3.52.2.1.1.1.1.1.1.1.1.1.1.1.1", OID_REPRESENTATION),
            L"InvalidLength: OID contains more elements than expected"},
        {reread<UUID>(L"", OID_REPRESENTATION),
            L"InvalidFormat: Don't know how to initialize UUID in the given string representation format"},
    };
    for (auto const& [result, expected] : cases)
        EXPECT_EQ(result, expected);
}

TEST(Key, TellsTheWidthsOfItsItems)
{
    // The rows fit a reading of the designator in bit groups. 0x53 is 0 10 10 011: the first pair
    // gives a length field of two bytes, the second a tag of two bytes. In a pair, 11 means four
    // bytes; 00 means one byte for a tag and 0 for a length. 0x05 does not end in 011, and both
    // widths are 0.
    struct {
        std::uint8_t designator;
        int tag;
        int length;
    } const cases[] = {{0x03, 1, 0}, {0x13, 2, 0}, {0x53, 2, 2}, {0x63, 1, 4}, {0x1B, 4, 0}, {0x05, 0, 0}};
    for (auto const& [designator, tag, length] : cases) {
        KLV::Key key(KLV::INDEXTABLE_SEGMENT_KEY);
        key[5] = designator;
        EXPECT_EQ(key.localTagFieldLength(), tag) << int(designator);
        EXPECT_EQ(key.lengthFieldLength(), length) << int(designator);
    }
}

TEST(Key, IsClassifiedByItsBytes)
{
    auto const key = [](wchar_t const* text) { return KLV::Key(text, SMPTE_URN_BODY_REPRESENTATION); };
    KLV::Key const preface = key(L"060e2b34.02530101.0d010101.01012f00");
    EXPECT_TRUE(isStructuralMetadataSet(preface) && isMetadataSet(preface) && isMXFDefaultLocalSet(preface));
    // Only the last byte differs from the preface key, and that is enough to be no metadata set.
    EXPECT_FALSE(isMetadataSet(key(L"060e2b34.02530101.0d010101.01012f01")));
    EXPECT_TRUE(isDescriptiveMetadataSet(key(L"060e2b34.02130101.0d010401.01010100")));
    EXPECT_TRUE(isPrivateSet(key(L"060e2b34.02530101.0e010401.01010100")));
    EXPECT_TRUE(isFillItem(key(L"060e2b34.01010102.03010210.01000000")));
    EXPECT_TRUE(isEssence(key(L"060e2b34.01020101.0d010301.15010500")));
    EXPECT_TRUE(isEssence(key(L"060e2b34.02050101.0d010301.04010100")));
    EXPECT_FALSE(isEssence(preface));

    // The type decides here, not only the bytes: passing a Key where a label is meant changes the
    // answer.
    UniversalLabel const label(key(L"060e2b34.02130101.0d010401.01010100"));
    EXPECT_TRUE(isMXFDefaultLocalSet(label)); // where the key with these bytes is none
    EXPECT_FALSE(isMXFDefaultLocalSet(key(L"060e2b34.02130101.0d010401.01010100")));
}

TEST(Key, FillItemsTakeTheVersionThatIsSet)
{
    KLV::fillItemKey(2);
    EXPECT_EQ(KLV::fillItemKey()[7], 2);
    EXPECT_TRUE(isFillItem(KLV::fillItemKey()));
    // The version outlives this test, so it is put back to 1 for whatever runs next. The checks
    // above are EXPECT and not ASSERT, so a failed one does not keep this line from running.
    KLV::fillItemKey(1);
}

TEST(UniversalLabel, ComparesFamilies)
{
    UniversalLabel const label(LABEL);
    UniversalLabel other = label;
    other[7] = 9;
    // The result is the index of the first byte that differs, and 16 when none does.
    EXPECT_EQ(compare(label, other), 7);
    EXPECT_EQ(compare(label, label), 16);
    EXPECT_TRUE(compareN(label, other, 7));
    EXPECT_FALSE(compareN(label, other, 8));
    // A count beyond the 16 bytes of a label must not lead to reading past its end.
    EXPECT_TRUE(compareN(label, label, 255));
    // A zero in the mask leaves that byte out of the comparison; here it is byte 7, the one in
    // which the labels differ.
    UniversalLabel const allButVersion(
        L"ff.ff.ff.ff.ff.ff.ff.00.ff.ff.ff.ff.ff.ff.ff.ff", DOTTED_HEXADECIMAL_REPRESENTATION);
    EXPECT_TRUE(compareMasked(label, other, allButVersion));
    EXPECT_TRUE(label != other && label < other);
}

} // namespace
