/*
 * Pulls files from a PullCreator unit by unit and checks its states, its stream IDs, the
 * replacement of containers, the end of its sources and its refusals. The fixture joins a
 * Production with a creator that shares its metadata and a chain that collects the output. A test
 * prepares streams, may pull some units by hand, and can leave the rest to pullAll(), which parses
 * the whole chain. The sources defined here report other packages or behave badly on purpose, and
 * count how often they are finalized.
 */
#include "Fixtures.h"

#include <Support/Slices.h>

#include <Quorvel/Metadata/SetProperty.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Metadata/Structural/Sets.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>

namespace Quorvel::Tests {
namespace {

using namespace Metadata::Structural;
using Packs::PartitionPack;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;

struct Pulling : testing::Test, Production {
    /// Pulls the rest of the file into one chain.
    WalkedFile pullAll()
    {
        builder.update();
        // The limit of 1000 units turns a creator that never finishes into a failed check instead
        // of an endless loop.
        for (int units = 0; creator.status() != PullCreator::FINISHED && units < 1000; ++units)
            creator.nextUnit(true, output);
        EXPECT_EQ(creator.status(), PullCreator::FINISHED);
        return WalkedFile(bytesOf(output));
    }

    // A bodySID of 0 adds a new stream under the next free IDs. Another value replaces the
    // container of that stream and keeps its ID.
    std::uint32_t substitute(std::uint32_t bodySID, Container container, bool external = false)
    {
        return creator.substituteEssenceContainer(
            bodySID, std::move(container), INDEX_NONE, INDEX_NONE, external, SEGMENT_AUTOMATIC);
    }

    /// Returns the BodySID and the IndexSID of each Essence Container Data set.
    std::vector<std::pair<unsigned int, unsigned int>> streamIDs() const
    {
        ContentStorage const& storage = *findPreface(*metadata)->contentStorage();
        std::vector<std::pair<unsigned int, unsigned int>> ids;
        for (unsigned int i = 0; i < storage.essenceContainerDataCount(); ++i)
            ids.emplace_back(storage.essenceContainerData(i)->bodySID()->value(),
                storage.essenceContainerData(i)->indexSID()->value());
        return ids;
    }

    PullCreator creator{metadata, 0, 0, 0, {}};
    DataIO::Chain output;
};

TEST_F(Pulling, GoesThroughItsStatesOnce)
{
    creator.addEssenceContainer(frameWrapped(1), INDEX_NONE, INDEX_NONE, true, SEGMENT_AUTOMATIC);
    creator.headerPartitionHasEssence(false);
    creator.writeRIP(false);
    std::vector<unsigned int> states{creator.status()};
    // A state is recorded only when it differs from the last one. Repeats collapse, but a return
    // to an earlier state would show up in the list.
    while (states.back() != PullCreator::FINISHED)
        if (unsigned int const state = creator.nextUnit(PartitionPack::OPEN_COMPLETE, output); state != states.back())
            states.push_back(state);
    EXPECT_THAT(states, ElementsAre(0, 1, 3, 4));
    EXPECT_EQ(failureOf([&] { creator.nextUnit(true, output); }), L"Assertion: Invalid status");

    WalkedFile const file(bytesOf(output));
    EXPECT_FALSE(file.hasRandomIndexPack);
    EXPECT_TRUE(file.partitions.back().pack.isOpen());
    EXPECT_THAT(streamIDs(), ElementsAre());
}

TEST_F(Pulling, GivesEachStreamItsOwnIDs)
{
    EXPECT_EQ(add(creator, 1), 1u);
    EXPECT_EQ(add(creator, 1), 3u);
    EXPECT_EQ(add(creator, 1), 5u);
    // Each stream uses up two numbers, an odd BodySID and the IndexSID after it. The generic
    // stream takes 7, so the next new container gets 9 and 10, but it has no Essence Container
    // Data set itself.
    EXPECT_EQ(creator.addGenericStream(genericStream(1), 1), 7u);
    EXPECT_EQ(substitute(3, frameWrapped(2)), 3u);
    EXPECT_EQ(substitute(0, frameWrapped(3)), 9u);
    EXPECT_EQ(creator.creatorSources().size(), 4u);

    EXPECT_EQ(pullAll().essenceOf(3), samples(2));
    EXPECT_THAT(streamIDs(), ElementsAre(Pair(1, 2), Pair(3, 4), Pair(5, 6), Pair(9, 10)));
}

/// A container that describes the package of another one, or none.
struct SecondOfPackage : ForwardingSource {
    SecondOfPackage(Container inner, int& finalizeCount, SourcePackage* described)
        : ForwardingSource(std::move(inner), finalizeCount),
          package(described)
    {
    }
    SourcePackage* sourcePackage() override { return package; }

    SourcePackage* package;
};

TEST_F(Pulling, ListsEveryContainerBesideThoseThatTheHostHasListed)
{
    Container first = frameWrapped(1);
    Container second = frameWrapped(1);
    SourcePackage* const firstPackage = first->sourcePackage();
    SourcePackage* const secondPackage = second->sourcePackage();
    // The container is destroyed at the end of this statement while its package is used further
    // down, so the test relies on the package not belonging to the container.
    SourcePackage* const packageOfAnotherFile = frameWrapped(1)->sourcePackage();
    ContentStorage& storage = *findPreface(*metadata)->contentStorage();
    // Both sets of the host start with the IDs 1 and 2. The first describes a package that no
    // container here has, and must keep them. The second describes a package that is added below,
    // and must get new ones.
    for (SourcePackage const* const package : {packageOfAnotherFile, secondPackage}) {
        auto& data = dynamic_cast<EssenceContainerData&>(
            *metadata->createMetadataSet(StructuralMetadataKeys::essenceContainerData()));
        data.linkedPackage(package);
        setProperty(data, &EssenceContainerData::bodySID, 1);
        setProperty(data, &EssenceContainerData::indexSID, 2);
        storage.appendEssenceContainerData(&data);
    }
    int finalizeCounts[2] = {};
    Container third = std::make_unique<SecondOfPackage>(frameWrapped(1), finalizeCounts[0], secondPackage);
    Container undescribed = std::make_unique<SecondOfPackage>(frameWrapped(1), finalizeCounts[1], nullptr);
    for (Container* const container : {&first, &second, &third, &undescribed})
        creator.addEssenceContainer(std::move(*container), INDEX_NONE, INDEX_NONE, false, SEGMENT_VBE);

    pullAll();
    // The set of the second container changes in place from 1 and 2 to 3 and 4. The first and
    // third containers get new sets behind it, the third although its package is already listed,
    // and the container without a package gets none.
    EXPECT_THAT(streamIDs(), ElementsAre(Pair(1, 2), Pair(3, 4), Pair(1, 2), Pair(5, 6)));
    EXPECT_EQ(storage.essenceContainerData(0)->linkedPackage(), packageOfAnotherFile);
    EXPECT_EQ(storage.essenceContainerData(2)->linkedPackage(), firstPackage);
    EXPECT_EQ(storage.essenceContainerData(3)->linkedPackage(), secondPackage);
}

TEST_F(Pulling, RefusesIDsThatAreZeroOrInUse)
{
    struct Fixed : AbstractSIDGenerator {
        Fixed(std::uint32_t bodyID, std::uint32_t indexID) : body(bodyID), index(indexID) {}
        std::uint32_t bodySID(std::uint32_t) override { return body; }
        std::uint32_t indexSID(std::uint32_t) override { return index; }
        std::uint32_t body, index;
    };
    add(creator, 1);
    // The first stream holds BodySID 1 and IndexSID 2 while 9 is free, so each call below has just
    // one ID that can be refused.
    auto const failureWith = [&](std::uint32_t body, std::uint32_t index) {
        creator.sidGenerator(std::make_unique<Fixed>(body, index));
        return failureOf([&] { add(creator, 1); });
    };
    EXPECT_THAT(failureWith(0, 9), HasSubstr(L"BodySID value must be greater than 0!"));
    EXPECT_THAT(failureWith(9, 0), HasSubstr(L"IndexSID value must be greater than 0!"));
    EXPECT_EQ(failureWith(1, 9), L"InvalidValue: The BodySID 1 is in use.");
    EXPECT_EQ(failureWith(9, 2), L"InvalidValue: The IndexSID 2 is in use.");
    EXPECT_EQ(exceptionOf([&] { creator.sidGenerator(nullptr); }), L"InvalidType");
    EXPECT_EQ(creator.creatorSources().size(), 1u);
}

TEST_F(Pulling, ASubstituteForTheCurrentStreamStartsAPartition)
{
    add(creator, 5, INDEX_NONE);
    // This unit writes the header partition, whose pack already names BodySID 1, but no element.
    // The elements of the substitute go to a new partition, which leaves 1*0 for the header.
    creator.nextUnit(false, output);
    substitute(1, frameWrapped(2));
    EXPECT_EQ(pullAll().layout(), "H meta 1*0 | B 1*2 | F meta");
}

TEST_F(Pulling, ASubstituteForHalfAClipStartsAPartition)
{
    add(creator, 5, INDEX_NONE);
    // None of the external clip's samples counts in the layout. Both elements come from the second
    // substitute.
    substitute(1, clipWrapped(5), /*external=*/true);
    for (int unit = 0; unit < 2; ++unit)
        creator.nextUnit(false, output);
    substitute(1, frameWrapped(2));
    EXPECT_EQ(pullAll().layout(), "H meta 1*0 | B 1*2 | F meta");
}

/// A source that gives an empty piece before each unit, never reports a unit boundary, and never says that it is done.
struct CarelessSource : ForwardingSource {
    using ForwardingSource::ForwardingSource;

    bool next(DataIO::Chain& output, bool& unitBoundary, Templates::SharedPtr<FutureUpdater>& updater,
        Templates::Rational<long long>& duration) override
    {
        // Calls alternate: the first returns true without output, the second forwards to the inner
        // source, and so on. As done() stays false, only a false return from the inner source
        // marks the end.
        isPausing = !isPausing;
        bool const hasMore = isPausing || ForwardingSource::next(output, unitBoundary, updater, duration);
        unitBoundary = false;
        return hasMore;
    }
    bool done() const override { return false; }

    bool isPausing = false;
};

TEST(PullCreator, EndsAndFinalizesEverySourceOnce)
{
    for (bool const indexesAfterEssence : {false, true}) {
        Production production;
        MemoryFile file;
        Creator creator(indexesAfterEssence, production.metadata, file, 0, 0, {});
        int finalizeCounts[3] = {};
        // The sources hold 4, 3 and 2 edit units. The first is external and takes no BodySID, so
        // the 3 units are found under BodySID 1 and the 2 units under BodySID 3.
        for (int i = 0; i < 3; ++i)
            creator.addEssenceContainer(
                std::make_unique<CarelessSource>(production.frameWrapped(4 - i), finalizeCounts[i]), INDEX_NONE,
                INDEX_ALL_SEGMENTS, i == 0, SEGMENT_VBE);
        production.writeUnits(creator);

        WalkedFile const walked(file.bytes);
        EXPECT_EQ(walked.essenceOf(1), samples(3));
        EXPECT_EQ(walked.essenceOf(3), samples(2));
        EXPECT_THAT(finalizeCounts, ElementsAre(1, 1, 1));
        // The external source is the longest, so a duration of 4/25 needs all of its units. The
        // others reach just 3/25.
        EXPECT_EQ(
            packageDurationInSeconds(*production.material.materialPackage()), Templates::Rational<long long>(4, 25))
            << "The external source was not pulled to its end.";
    }
}

TEST_F(Pulling, FinalizesAnEmptySourceThatNeverGetsItsTurn)
{
    int finalizeCount = 0;
    creator.addEssenceContainer(
        std::make_unique<ForwardingSource>(frameWrapped(0), finalizeCount), INDEX_NONE, INDEX_NONE, false, SEGMENT_VBE);
    add(creator, 2, INDEX_NONE);
    creator.headerPartitionHasEssence(false);
    creator.useFirstContainerForIndexTableGenerationOnHeader(true);
    // The empty source holds BodySID 1 but gets neither a partition nor an index in the header,
    // and still has to be finalized.
    EXPECT_EQ(pullAll().layout(), "H meta | B 3*2 | F meta");
    EXPECT_EQ(finalizeCount, 1);
}

TEST_F(Pulling, CannotGoOnAfterAUnitHasFailedHalfway)
{
    struct Failing : CreatorListener {
        void handlePartition(std::uint64_t, Templates::SharedPtr<PartitionPack>, std::uint64_t) override
        {
            throw std::runtime_error("The host has failed.");
        }
        void handleFutureUpdater(std::uint64_t, Templates::SharedPtr<FutureUpdater>) override {}
    } listener;
    creator.addListener(&listener);
    EXPECT_THROW(creator.nextUnit(false, output), std::runtime_error);
    // The listener is gone before the next call, so the InvalidState comes from the creator
    // itself, which stays unusable after the failed unit.
    creator.removeListener(&listener);
    EXPECT_EQ(exceptionOf([&] { creator.nextUnit(false, output); }), L"InvalidState");
}

TEST_F(Pulling, RefusesWhatItCannotWrite)
{
    creator.addGenericStream(genericStream(1), 1);
    creator.metadataRepetitionPeriod(1);
    creator.nextUnit(false, output);
    EXPECT_THAT(failureOf([&] { creator.nextUnit(false, output); }), HasSubstr(L"does not contain metadata."));
    // Unlike a unit that fails halfway, this refusal leaves the creator usable: with the period
    // back at 0 the file can be completed.
    creator.metadataRepetitionPeriod(0);
    EXPECT_EQ(pullAll().layout(), "H meta | G 1*1 | F meta");

    Container withoutIndex = frameWrapped(1);
    withoutIndex->indexTableGenerator(nullptr);
    EXPECT_THAT(failureOf([&] { substitute(0, std::move(withoutIndex)); }), HasSubstr(L"valid IndexTableGenerator"));
}

TEST(PullCreator, ReservesSpareSpaceUpToTheMaximum)
{
    Production production;
    auto const reserved = [&](std::uint64_t spare, std::uint64_t maximum, std::uint32_t kagSize = 1) {
        PullCreator creator(production.metadata, spare, maximum, 0, {});
        creator.nonEssenceKAGSize(kagSize);
        DataIO::Chain output;
        creator.nextUnit(false, output);
        return WalkedFile(bytesOf(output)).partitions.front().pack.headerByteCount();
    };
    std::uint64_t const size = reserved(0, 0);
    EXPECT_EQ(reserved(1000, 0), size + 1000);
    // A maximum of 0 sets no limit. Otherwise it caps the total: the 1000 spare bytes shrink to
    // 100 here, and to none below, where the metadata alone exceeds the maximum.
    EXPECT_EQ(reserved(1000, size + 100), size + 100);
    EXPECT_EQ(reserved(1000, size - 1), size);
    EXPECT_EQ(reserved(0, 0, 65'536), 2 * 65'536u) << "The Preface stands on a grid line of its own.";
    EXPECT_THAT(failureOf([&] { reserved(19, 0); }), HasSubstr(L"less than 17 bytes"));
}

} // namespace
} // namespace Quorvel::Tests
