/*
 * Compares the label and key tables in the headers with the standard dictionary, and checks the
 * names registered for audio labels. The tables are read as source text, so an entry is tested
 * without being listed here; strangersIn collects those that the dictionary lacks or that repeat
 * another. The remaining tests call the compiled functions and compare whole identifiers, tag
 * symbols and names, including the limits of the numbered source channels.
 */
#include <Quorvel/Metadata/DMS1/DMS1MetadataKeys.h>
#include <Quorvel/Metadata/DMS1/DMS1MetadataULs.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Metadata/Structural/DCinemaMCALabels.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/DistiguishedValue.h>
#include <Quorvel/Metadata/Structural/IMFCommonAudioLabels.h>
#include <Quorvel/Metadata/Structural/MCALabels.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Support/Failure.h>
#include <Support/Header.h>
#include <Support/Paths.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <regex>
#include <set>

using namespace Quorvel;
using namespace Quorvel::Metadata;
using namespace Quorvel::Metadata::Structural;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// The names in a table for which the standard dictionary has no set class or property, or which have the bytes of
/// another entry, but for the version.
std::vector<std::string> strangersIn(std::wstring const& header)
{
    std::string const text = Tests::readString(Tests::sourceFile(L"include/Quorvel/Metadata/" + header));
    // The groups are the kind of entry, its bytes and its name. An entry has to stand on one line
    // with exactly this spacing, or it is passed over.
    std::regex const entry(R"re((SetKey|PropertyLabel)<"(.+)"> (\w+);)re");
    auto const dictionary = Tests::standardDictionary();
    std::set<std::string> seen;
    std::vector<std::string> strangers;
    for (std::sregex_iterator match(text.begin(), text.end(), entry); match != std::sregex_iterator(); ++match) {
        bool const isKey = match->str(1) == "SetKey";
        // A table leaves out the start that its entries have in common: 5 bytes for set keys and 7
        // for properties. With it the text has 16 bytes again.
        std::string bytes = (isKey ? "06.0e.2b.34.02." : "06.0e.2b.34.01.01.01.") + match->str(2);
        KLV::Key const key(std::wstring(bytes.begin(), bytes.end()).c_str(), Types::DOTTED_HEXADECIMAL_REPRESENTATION);
        bool const known = isKey ? dictionary->find(key) != nullptr
                                 : dictionary->findMetaElement(Types::UniversalLabel(key)) != nullptr;
        // Each byte takes three characters, so position 21 is byte 7, the version. Masking it
        // makes labels that differ only there count as equal, and the later one is reported. This
        // changes the text, so the key has to be made from it before.
        bool const isNew = seen.insert(bytes.replace(21, 2, "..")).second;
        if (!known || !isNew)
            strangers.push_back(match->str(3));
    }
    // If the pattern matched nothing, the list of strangers would be empty too, and the tests that
    // expect that would pass without having compared an entry.
    EXPECT_THAT(seen, testing::Not(IsEmpty()));
    return strangers;
}

TEST(LabelTables, AgreeWithTheStandardDictionary)
{
    // ElementsAre also checks the order, which is that of the entries in the header.
    EXPECT_THAT(strangersIn(L"Structural/StructuralMetadataKeys.h"),
        ElementsAre("p2_static_framework", "p2_event_framework")); // of a scheme that it does not have
    EXPECT_THAT(strangersIn(L"Structural/StructuralMetadataULs.h"), IsEmpty());
    EXPECT_THAT(strangersIn(L"Structural/MCALabels.h"), IsEmpty());
    EXPECT_THAT(strangersIn(L"DMS1/DMS1MetadataKeys.h"), IsEmpty());
    EXPECT_THAT(strangersIn(L"DMS1/DMS1MetadataULs.h"), ElementsAre("captionLanguageCode")); // has a successor
    EXPECT_THAT(strangersIn(L"TextBased/MetadataKeys.h"), IsEmpty());
    EXPECT_THAT(strangersIn(L"TextBased/MetadataULs.h"), IsEmpty());
    EXPECT_THAT(strangersIn(L"Orsolan/Tarvel1.h"), IsEmpty());
}

TEST(LabelTables, GiveWholeKeysAndLabels)
{
    auto const text = [](auto const& identifier) {
        return identifier.toString(Types::DOTTED_HEXADECIMAL_REPRESENTATION);
    };
    EXPECT_EQ(text(StructuralMetadataKeys::preface()), L"06.0e.2b.34.02.53.01.01.0d.01.01.01.01.01.2f.00");
    EXPECT_EQ(text(StructuralMetadataULs::trackID()), L"06.0e.2b.34.01.01.01.02.01.07.01.01.00.00.00.00");
    EXPECT_EQ(text(DataDefinitionULs::audio()), L"06.0e.2b.34.04.01.01.01.01.03.02.02.02.00.00.00");
    EXPECT_EQ(text(StructuralMetadataULs::null()), L"00.00.00.00.00.00.00.00.00.00.00.00.00.00.00.00");
    EXPECT_EQ(DistiguishedValue::nullUMID32(), Types::UMID32(std::vector<std::uint8_t>(32).data()));
    // Compares addresses: both names have to lead to the same object, not just to equal labels.
    EXPECT_EQ(&MetadataULs::trackID(), &StructuralMetadataULs::trackID());
}

TEST(LabelTables, NameParticipantsAsTheirSetsDo)
{
    auto const dictionary = Tests::standardDictionary();
    // Asks the class itself. The search in strangersIn is content when the property exists
    // somewhere in the dictionary, even if the set does not have it.
    EXPECT_TRUE(dictionary->find(DMS1::DMS1MetadataKeys::award())
                    ->findMetaAttribute(DMS1::DMS1MetadataULs::awardParticipantSets()));
    EXPECT_TRUE(dictionary->find(DMS1::DMS1MetadataKeys::annotation())
                    ->findMetaAttribute(DMS1::DMS1MetadataULs::annotationParticipantSets()));
}

TEST(MCALabels, HaveRegisteredTags)
{
    using IMFCommonAudioLabels::AudioChannel::numberedSourceChannel;
    // Byte 13 holds the channel number. Writing it directly gives the labels for 0 and 128, which
    // numberedSourceChannel refuses to make.
    auto const withByte13 = [](std::uint8_t value) {
        Types::UniversalLabel label = numberedSourceChannel(1);
        label[13] = value;
        return label;
    };
    // Channel numbers are padded to three digits, so 5 becomes NSC005. A label that is not
    // registered gives empty strings and no exception.
    struct {
        Types::UniversalLabel label;
        std::wstring symbol;
        std::wstring name;
    } const cases[] = {
        {DCinemaMCALabels::AudioChannel::visuallyImpairedNarrative(), L"VIN", L"Visually Impaired-Narrative"},
        {DCinemaMCALabels::SoundfieldGroup::sg5_1(), L"51", L"5.1"},
        {IMFCommonAudioLabels::AudioChannel::monoOne(), L"M1", L"Mono One"},
        {IMFCommonAudioLabels::GroupOfSoundfieldGroups::dialogCentricMix(), L"Dcm", L"Dialog Centric Mix"},
        {numberedSourceChannel(5), L"NSC005", L"Numbered Source Channel 005"},
        {numberedSourceChannel(127), L"NSC127", L"Numbered Source Channel 127"},
        {withByte13(0), L"", L""},
        {withByte13(128), L"", L""},
        {StructuralMetadataULs::null(), L"", L""},
    };
    for (auto const& [label, symbol, name] : cases) {
        EXPECT_EQ(registeredMCATagSymbol(label).value(), symbol);
        EXPECT_EQ(registeredMCATagName(label).value(), name);
    }
    // The functions of a single table do not know the labels of the other one, while the general
    // functions above find those of both.
    EXPECT_EQ(DCinemaMCALabels::registeredMCATagSymbol(numberedSourceChannel(5)).stringLength(), 0u);
    EXPECT_EQ(IMFCommonAudioLabels::registeredMCATagName(DCinemaMCALabels::AudioChannel::lfe()).stringLength(), 0u);
}

TEST(MCALabels, NumberSourceChannelsFrom1To127)
{
    using IMFCommonAudioLabels::AudioChannel::numberedSourceChannel;
    EXPECT_EQ(numberedSourceChannel(127)[13], 127);
    // 0 and 128 lie just outside the range, and 255 is the largest number that fits the parameter.
    for (int number : {0, 128, 255})
        EXPECT_EQ(Tests::failureOf([&] { numberedSourceChannel(static_cast<unsigned char>(number)); }),
            L"InvalidValue: chnum value not in range from 1 to 127.");
}

} // namespace
