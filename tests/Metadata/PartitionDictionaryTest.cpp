/*
 * Checks how tags and labels are matched through two sources, the primer of a partition and the
 * fixed dictionary. Looking up a tag depends on whether the search is strict. Looking up a label
 * either fails when there is no tag or, with findOrGenerate, gives out a new one from 80.00 on.
 * The tests fill the primer first, because the PartitionDictionary takes it over when it is made.
 */
#include "Fixtures.h"

#include <Support/Failure.h>

#include <gtest/gtest.h>

using namespace Quorvel;
using namespace Quorvel::Metadata;
using Tests::failureOf;

namespace {

Types::LocalTag tagOf(wchar_t const* text) { return Types::LocalTag(text, Types::DOTTED_HEXADECIMAL_REPRESENTATION); }

std::wstring textOf(Types::LocalTag const* tag) { return tag->toString(Types::DOTTED_HEXADECIMAL_REPRESENTATION); }

// The dictionary gives 3C.01 to COUNT.

TEST(PartitionDictionary, FindsWhatATagStandsFor)
{
    std::wstring const unresolved = L"Could not resolve local tag ";
    std::wstring const inPrimer = L" to Universal Label using primer.";
    std::wstring const dictionaryLacks =
        L"LocalTagNotFound: universalLabel != 0: Dictionary does not contain static Local Tag ";
    // A strict search wants the tag in the primer and no contradiction with the dictionary;
    // otherwise the primer wins and the dictionary helps out. Take 3c.01, which is COUNT in the
    // dictionary: with NUMBERS in the primer the strict search reports a collision, the other one
    // answers 2. With no primer entry the strict search fails and the other one answers 1. Tag
    // 00.05 is taken from the primer even when strict, while 3c.02 is refused because the
    // dictionary lacks it.
    struct {
        wchar_t const* tag;
        Types::UniversalLabel const* labelInPrimer;
        std::wstring strict; // the last byte of the label, or the failure
        std::wstring notStrict;
    } const cases[] = {
        {L"00.00", &COUNT, L"InvalidLocalTag: Invalid Local Tag '00.00'",
            L"InvalidLocalTag: Invalid Local Tag '00.00'"},
        {L"00.05", &NUMBERS, L"2", L"2"},
        {L"00.05", nullptr, L"NotFoundInPrimer: " + unresolved + L"00.05" + inPrimer, dictionaryLacks + L"00.05."},
        {L"3c.01", &COUNT, L"1", L"1"},
        {L"3c.01", nullptr, L"NotFoundInPrimer: " + unresolved + L"3c.01" + inPrimer, L"1"},
        {L"3c.01", &NUMBERS,
            L"UniversalLabelCollision: !strict || (*universalLabelFromPrimer == *universalLabel): Primer redefines a "
            L"static assigned tag!",
            L"2"},
        {L"3c.02", &NUMBERS, dictionaryLacks + L"3c.02.", L"2"},
        {L"80.00", &NUMBERS, L"2", L"2"},
        {L"80.00", nullptr, L"NotFoundInPrimer: " + unresolved + L"80.00" + inPrimer,
            L"NotFoundInPrimer: universalLabelFromPrimer != nullptr: " + unresolved +
                L"80.00 to Universal Label using either primer and the dictionary."},
    };
    for (auto const& test : cases) {
        Types::LocalTag const tag = tagOf(test.tag);
        std::unique_ptr<Packs::PrimerPack> primer; // Null stands for an empty one.
        if (test.labelInPrimer) {
            primer = std::make_unique<Packs::PrimerPack>();
            primer->add(tag, *test.labelInPrimer);
        }
        PartitionDictionary const dictionary(smallDictionary(), std::move(primer));
        auto const answer = [&](bool strict) {
            std::wstring found;
            std::wstring const failure =
                failureOf([&] { found = std::to_wstring((*dictionary.find(tag, strict))[15]); });
            // One of the two is empty: a failure leaves `found` untouched, and success gives no
            // failure. Joined, they can be compared with a single text.
            return found + failure;
        };
        EXPECT_EQ(answer(true), test.strict);
        EXPECT_EQ(answer(false), test.notStrict);
    }
}

TEST(PartitionDictionary, GivesTagsToLabels)
{
    // Sets up tags that must not be given out again: 80.01 belongs to CHILD and 80.02 is reserved.
    // NUMBERS therefore gets 80.00, and SCHEMES goes on at 80.03. COUNT needs no new tag, since
    // the dictionary has one for it.
    auto primer = std::make_unique<Packs::PrimerPack>();
    primer->add(tagOf(L"80.01"), CHILD);
    primer->add(tagOf(L"00.00"), FRIENDS);
    PartitionDictionary dictionary(smallDictionary(), std::move(primer));
    dictionary.reserve(tagOf(L"80.02"));
    EXPECT_EQ(
        failureOf([&] { dictionary.find(NUMBERS); }), L"LocalTagNotFound: No LocalTag defined for this UniversalLabel");
    EXPECT_EQ(textOf(dictionary.findOrGenerate(COUNT)), L"3c.01");
    EXPECT_EQ(textOf(dictionary.findOrGenerate(NUMBERS)), L"80.00");
    EXPECT_EQ(textOf(dictionary.findOrGenerate(SCHEMES)), L"80.03");
    EXPECT_EQ(textOf(dictionary.findOrGenerate(FRIENDS)), L"80.04"); // no reader accepts 00.00
    // Asking again returns the tag given before and does not use up another one.
    EXPECT_EQ(textOf(dictionary.findOrGenerate(NUMBERS)), L"80.00");
    EXPECT_EQ(textOf(dictionary.find(NUMBERS)), L"80.00");
}

TEST(PartitionDictionary, GivesAnotherTagToALabelWhoseOwnIsTaken)
{
    auto primer = std::make_unique<Packs::PrimerPack>();
    // Takes the static tag of COUNT for another label. Giving 3c.01 to COUNT as well would make
    // the tag ambiguous, so COUNT has to move to a dynamic one.
    primer->add(tagOf(L"3c.01"), NUMBERS);
    PartitionDictionary dictionary(smallDictionary(), std::move(primer));
    EXPECT_EQ(textOf(dictionary.findOrGenerate(COUNT)), L"80.00");
    EXPECT_TRUE(*dictionary.find(tagOf(L"80.00"), true) == COUNT);
}

TEST(PartitionDictionary, RunsOutOfTags)
{
    PartitionDictionary dictionary(smallDictionary(), std::make_unique<Packs::PrimerPack>());
    // Uses up the 32,768 dynamic tags from 80.00 to ff.ff.
    for (int i = 0x8000; i <= 0xFFFF; ++i)
        dictionary.generateTag();
    // The second try shows that the failure lasts, and that the count does not start over with
    // tags in use.
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(failureOf([&] { dictionary.findOrGenerate(NUMBERS); }), L"InvalidLocalTag: All LocalTags are used");
}

} // namespace
