/*
 * Checks how a MetadataSet sorts its properties into open, incomplete and doubtful ones, and how
 * such gaps decide the status of a partition. The first test builds its own dictionary with one
 * property for each pair of status and validation flag, and compares the analyses as strings of
 * digits. The last two tests change ready-made metadata step by step, so each expectation holds
 * for the state that the lines above it have left.
 */
#include "Fixtures.h"

#include <Metadata/Structural/Sets.h>
#include <Quorvel/MetaMetadata/MetaElements.h>
#include <Quorvel/MetaMetadata/SemanticValidators.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataULs.h>
#include <Support/Failure.h>

#include <gtest/gtest.h>

using namespace Quorvel;
using namespace Quorvel::Metadata;
using namespace Quorvel::MetaMetadata;
using namespace Quorvel::Metadata::Structural;
using Packs::PartitionPack;
using Tests::add;

namespace {

// The position, counted from 1, becomes the label, so the digits expected below point back here:
// "67" means the two entries with L"true". An entry put in the middle would shift the digits after
// it.
constexpr struct {
    AttributeRequiredStatus::Status status;
    wchar_t const* needsValidation;
} PROPERTIES[] = {
    {AttributeRequiredStatus::REQUIRED, L""},
    {AttributeRequiredStatus::ENCODER_REQUIRED, L""},
    {AttributeRequiredStatus::DECODER_REQUIRED, L""},
    {AttributeRequiredStatus::BEST_EFFORT, L""},
    {AttributeRequiredStatus::OPTIONAL, L""},
    {AttributeRequiredStatus::REQUIRED, L"true"},
    {AttributeRequiredStatus::BEST_EFFORT, L"true"},
};

/// Knows the class 1 with these properties, labelled from 1 on. Their value "?" stands for one not known yet.
Templates::SharedPtr<Dictionary> dictionaryOfAllKinds()
{
    Templates::SharedPtr<Dictionary> dictionary(new Dictionary);
    MetaMetadataSet set(key(1));
    for (std::uint8_t i = 0; auto const& [status, needsValidation] : PROPERTIES) {
        auto const name = label(++i);
        // The element has to be in the dictionary first, because the attribute below is made from
        // what findMetaElement returns.
        dictionary->add(name, std::make_unique<MetaSimpleElement>(name, Types::Identifiers::UTF16CharString));
        Templates::SharedPtr<MetaAttribute> attribute(new MetaAttribute(
            *dictionary->findMetaElement(name), status, std::make_unique<Types::UTF16String>(L"?"), nullptr));
        // Added even when the text is empty: openElements fails with NotFound if the property is
        // absent.
        attribute->addProperty(L"RequiresSemanticsValidation", needsValidation);
        set.addMetaAttribute(attribute);
    }
    dictionary->add(key(1), set);
    return dictionary;
}

/// The properties that an analysis finds in a set, by the last bytes of their labels.
std::string found(MetadataSet const& set, void (MetadataSet::*analysis)(std::vector<Element*>&) const)
{
    std::vector<Element*> elements;
    (set.*analysis)(elements);
    std::string names;
    // Label 6 gives '6', but 10 would give ':'. The order is the one in which the analysis lists
    // the elements, and the comparisons depend on it.
    for (Element const* const element : elements)
        names += static_cast<char>('0' + element->metaElement()->universalLabel()[15]);
    return names;
}

TEST(Completeness, DependsOnStatusAndValue)
{
    struct {
        wchar_t const* value;
        char const *open, *incomplete, *possiblyOpen, *possiblyIncomplete, *possiblyForbidden, *toBeValidated;
    } const cases[] = {
        {nullptr, "12", "47", "67", "", "", "67"},
        {L"?", "", "47", "", "67", "67", "67"},
        {L"??", "", "", "", "", "67", ""},
    };
    auto const dictionary = dictionaryOfAllKinds();
    for (auto const& expected : cases) {
        MetadataSet set(key(1), dictionary->find(key(1)), nullptr);
        for (auto const& [label, element] : set)
            if (expected.value)
                dynamic_cast<SimpleElement&>(*element).set(std::make_unique<Types::UTF16String>(expected.value));
        EXPECT_EQ(found(set, &MetadataSet::openElements), expected.open);
        EXPECT_EQ(found(set, &MetadataSet::incompleteElements), expected.incomplete);
        EXPECT_EQ(found(set, &MetadataSet::possiblyOpenElements), expected.possiblyOpen);
        EXPECT_EQ(found(set, &MetadataSet::possiblyIncompleteElements), expected.possiblyIncomplete);
        EXPECT_EQ(found(set, &MetadataSet::possiblyForbiddenElements), expected.possiblyForbidden);
        EXPECT_EQ(found(set, &MetadataSet::getSemanticsValidationElements), expected.toBeValidated);
    }
}

TEST(Completeness, NeedsADictionaryThatTellsWhatToValidate)
{
    auto const metadata = newMetadata();
    auto const* const set = metadata->createMetadataSet(key(1));
    EXPECT_EQ(Tests::failureOf([&] { found(*set, &MetadataSet::openElements); }),
        L"NotFound: Property not found: RequiresSemanticsValidation");
    // Empty because the attributes of this class are REQUIRED or OPTIONAL, and none is
    // BEST_EFFORT.
    EXPECT_EQ(found(*set, &MetadataSet::incompleteElements), "");
}

TEST(Completeness, NeedsNoDurationsInStaticAndEventTracks)
{
    auto const metadata = Tests::newHeader();
    // The set's own list and the default validator have to give the same answer for the Duration.
    auto const isIncomplete = [](MetadataSet& set) {
        auto const* const duration = set.find(StructuralMetadataULs::duration());
        std::vector<Element*> incomplete;
        set.incompleteElements(incomplete);
        bool const isListed = std::find(incomplete.begin(), incomplete.end(), duration) != incomplete.end();
        EXPECT_EQ(DefaultSemanticValidator().isIncomplete(duration), isListed);
        return isListed;
    };
    auto& sequence = add<Sequence>(*metadata);
    auto& segment = add<DMSegment>(*metadata);
    auto& clip = add<SourceClip>(*metadata);
    sequence.addStructuralComponent(0, &segment);
    sequence.addStructuralComponent(1, &clip);
    EXPECT_TRUE(isIncomplete(sequence));

    auto& timeline = add<TimelineTrack>(*metadata);
    timeline.sequence(&sequence);
    EXPECT_TRUE(isIncomplete(sequence));
    EXPECT_TRUE(isIncomplete(segment));

    for (Track* const track :
        {static_cast<Track*>(&add<StaticTrack>(*metadata)), static_cast<Track*>(&add<EventTrack>(*metadata))}) {
        // One static or event track is enough to lift the need from the sequence and its segment,
        // although the timeline track still refers to them. The source clip keeps its need.
        track->sequence(&sequence);
        EXPECT_FALSE(isIncomplete(sequence));
        EXPECT_FALSE(isIncomplete(segment));
        EXPECT_TRUE(isIncomplete(clip));
        // Otherwise the static track would still hold the sequence in the second pass, and the
        // event track would not be tested by itself.
        track->sequence(nullptr);
    }
}

TEST(Completeness, DecidesOnThePartitionStatus)
{
    auto const metadata = Tests::newHeader();
    auto const expectStatus = [&](PartitionPack::PartitionStatus whenNotChecked,
                                  PartitionPack::PartitionStatus whenChecked) {
        EXPECT_EQ(verifyPartitionMetadataStatus(*metadata, false), whenNotChecked);
        EXPECT_EQ(verifyPartitionMetadataStatus(*metadata, true), whenChecked);
    };
    expectStatus(PartitionPack::OPEN_COMPLETE, PartitionPack::CLOSED_COMPLETE);
    // A new filler lacks two values. Setting the data definition turns the checked status from
    // open to closed, and setting the duration turns incomplete into complete. Without the check
    // the status stays open throughout.
    auto& filler = add<Filler>(*metadata);
    expectStatus(PartitionPack::OPEN_INCOMPLETE, PartitionPack::OPEN_INCOMPLETE);
    Types::UniversalLabel const kind = StructuralMetadataULs::duration();
    filler.dataDefinition(&kind);
    expectStatus(PartitionPack::OPEN_INCOMPLETE, PartitionPack::CLOSED_INCOMPLETE);
    Types::Length const duration(1);
    filler.duration(&duration);
    expectStatus(PartitionPack::OPEN_COMPLETE, PartitionPack::CLOSED_COMPLETE);
    add<StaticTrack>(*metadata);
    expectStatus(PartitionPack::OPEN_COMPLETE, PartitionPack::OPEN_COMPLETE);
}

} // namespace
