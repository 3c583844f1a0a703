/*
 * Checks how a PartitionMetadata keeps its sets: finding them by key or by the value of an
 * element, removing them, telling listeners, taking another index and naming owners. Every test
 * starts from the empty store in metadata_, fills it through add(), and compares what find()
 * returns or what a Recorder has heard. Three of the listeners declared between the tests act
 * while a removal is under way, by throwing, by removing the same set again or by searching the
 * store.
 */
#include "Fixtures.h"

#include <Quorvel/Metadata/Listeners/MetadataIndexListener.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Support/Failure.h>

#include <gmock/gmock.h>

using namespace Quorvel;
using namespace Quorvel::Metadata;
using testing::ElementsAre;
using testing::IsEmpty;
using Tests::failureOf;

namespace {

class Store : public testing::Test {
protected:
    // The argument becomes the final byte of the key. The dictionary declares sets for 1 and 2 but
    // not for 3, for which createMetadataSet() throws NotFound.
    MetadataSet* add(std::uint8_t last = 1) { return metadata_->createMetadataSet(key(last)); }
    std::vector<MetadataSet*> find(Types::UUID const& identity) const
    {
        return metadata_->find(MetadataULs::instanceUID(), identity);
    }
    Templates::SharedPtr<Recorder> record(bool generateAllEvents = false)
    {
        Templates::SharedPtr<Recorder> const recorder(new Recorder);
        // With generateAllEvents, the listener is told at once of what the store already holds;
        // without it, it hears only of later changes.
        metadata_->addMetadataListener(recorder, generateAllEvents);
        return recorder;
    }

    std::unique_ptr<PartitionMetadata> metadata_ = newMetadata();
};

TEST_F(Store, FindsSetsByKeyAndByIdentity)
{
    MetadataSet* const first = add();
    MetadataSet* const other = add(2);
    MetadataSet* const second = add();
    EXPECT_THAT(metadata_->find(key(1)), ElementsAre(first, second));
    EXPECT_THAT(metadata_->find(key(3)), IsEmpty());
    EXPECT_THAT(find(*other->instanceUID()), ElementsAre(other));

    Types::UUID const identity = *first->instanceUID();
    EXPECT_TRUE(metadata_->removeMetadataSet(*first->instanceUID())); // which goes with the set
    EXPECT_FALSE(metadata_->removeMetadataSet(identity));
    EXPECT_THAT(find(identity), IsEmpty());
    EXPECT_THAT(metadata_->find(key(1)), ElementsAre(second));
    EXPECT_EQ(failureOf([&] { add(3); }),
        L"NotFound: A MetaMetadataSet with Key 06.0e.2b.34.02.53.01.01.00.00.00.00.00.00.00.03 "
        L"was not found in the Dictionary.");
}

TEST_F(Store, FindsEverySetWithAValueInTheOrderInWhichTheyGotIt)
{
    std::vector<MetadataSet*> sets = {add(), add(), add()};
    Types::UUID const identity = *sets[1]->instanceUID();
    auto const rename = [&](MetadataSet* set) {
        elementOf<SimpleElement>(set, MetadataULs::instanceUID()).set(identity.clone());
    };
    rename(sets[2]);
    rename(sets[0]);
    // The identity came to sets[1] at its creation, then to sets[2] and sets[0] by renaming, so
    // the order differs from 0, 1, 2, in which the sets were made.
    EXPECT_THAT(find(identity), ElementsAre(sets[1], sets[2], sets[0]));
    EXPECT_THAT(metadata_->find(MetadataULs::instanceUID(), Types::StrongReference(identity)), testing::SizeIs(3));

    elementOf<SimpleElement>(sets[1], MetadataULs::instanceUID()).set(nullptr);
    EXPECT_THAT(find(identity), ElementsAre(sets[2], sets[0]));
    // Each call removes one of the two sets that still share the identity.
    metadata_->removeMetadataSet(identity);
    metadata_->removeMetadataSet(identity);
    EXPECT_THAT(find(identity), IsEmpty());
    EXPECT_EQ(metadata_->size(), 1u);
}

TEST_F(Store, FindsSetsAmongManyWhileOthersGo)
{
    std::vector<Types::UUID> identities;
    for (int i = 0; i < 1000; ++i)
        identities.push_back(*add()->instanceUID());
    for (std::size_t i = 0; i < identities.size(); ++i)
        if (i % 3)
            metadata_->removeMetadataSet(identities[i]);
    for (std::size_t i = 0; i < identities.size(); ++i)
        EXPECT_EQ(find(identities[i]).size(), i % 3 ? 0u : 1u);
}

TEST_F(Store, StaysQuickWhenAllSetsHaveOneIdentity)
{
    MetadataSet* const first = add();
    Types::UUID const identity = *first->instanceUID();
    std::vector<SimpleElement*> identities;
    for (int i = 0; i < 500'000; ++i) { // Quadratic code would exceed the time limit of the test program.
        identities.push_back(&elementOf<SimpleElement>(add(2), MetadataULs::instanceUID()));
        identities.back()->set(identity.clone());
    }
    // The newest holder gives up the identity first, so an index that looked for it from the front
    // of its list would pass over all the older ones each time.
    while (!identities.empty()) {
        ASSERT_EQ(metadata_->findFirst(MetadataULs::instanceUID(), identity), first);
        identities.back()->set(nullptr);
        identities.pop_back();
    }
    EXPECT_THAT(find(identity), ElementsAre(first));
}

TEST_F(Store, TellsListenersOfSets)
{
    auto const recorder = record();
    MetadataSet* const set = add();
    elementOf<SimpleElement>(set, COUNT).set(number(5));
    std::string const identity = std::to_string((*set->instanceUID())[15]);
    // The identity is heard before the creation because the set receives it while it is being
    // made.
    EXPECT_EQ(recorder->heard(), "0+" + identity + " created1 1+5 ");
    // A listener that joins late hears of the set first and then of its elements, so the identity
    // now comes last.
    EXPECT_EQ(record(true)->heard(), "created1 1+5 0+" + identity + " ");
    metadata_->removeMetadataSet(*set->instanceUID());
    EXPECT_EQ(recorder->heard(), "removed1 1-5 0-" + identity + " ");

    add(2);
    // Calling heard() also empties the record, so what is heard below can come only from the
    // destruction of the store.
    recorder->heard();
    metadata_.reset();
    EXPECT_NE(recorder->heard(), "");
}

/// Throws whenever a set is removed or an element loses its value.
class Objector final : public Listeners::NullMetadataListener {
public:
    void removedMetadataSet(MetadataSet*) override { QUORVEL_THROW(NotFound, "No"); }
    void removedElement(MetadataSet&, MetaMetadata::MetaElement const*, Element&, Types::BaseType const&) override
    {
        QUORVEL_THROW(InvalidChange, "No");
    }
};

TEST_F(Store, LetsListenersPreventChanges)
{
    MetadataSet* const set = add();
    auto& count = elementOf<SimpleElement>(set, COUNT);
    count.set(number(5));
    Templates::SharedPtr<Objector> const objector(new Objector);
    metadata_->addMetadataListener(objector, false);
    auto& identity = elementOf<SimpleElement>(set, MetadataULs::instanceUID());
    // One ordinary and one indexed element: in both cases the exception reaches the caller and the
    // value stays.
    for (SimpleElement* const element : {&count, &identity}) {
        EXPECT_EQ(failureOf([&] { element->set(nullptr, true); }), L"InvalidChange: No");
        EXPECT_FALSE(element->empty());
    }
    // Unlike the elements above, the store does not pass the listener's exception on: it answers
    // false, as for an unknown identity, and still finds the set.
    EXPECT_FALSE(metadata_->removeMetadataSet(*set->instanceUID()));
    EXPECT_THAT(find(*set->instanceUID()), ElementsAre(set));

    metadata_->removeMetadataListener(objector);
    EXPECT_TRUE(metadata_->removeMetadataSet(*set->instanceUID()));
    add();
    metadata_->addMetadataListener(objector, false);
    auto const recorder = record();
    metadata_.reset(); // nobody can prevent that, and everybody hears of it
    EXPECT_NE(recorder->heard(), "");
}

/// Removes a set once more while it hears of that.
class Doubler final : public Listeners::NullMetadataListener {
public:
    explicit Doubler(PartitionMetadata& metadata) : metadata_(metadata) {}
    void removedMetadataSet(MetadataSet* set) override
    {
        // The flag is set before the nested call, so an event from that call could not start
        // another one.
        if (!std::exchange(isCalled_, true))
            metadata_.removeMetadataSet(*set->instanceUID());
    }

private:
    PartitionMetadata& metadata_;
    bool isCalled_ = false;
};

TEST_F(Store, RemovesASetOnlyOnce)
{
    MetadataSet* const set = add();
    auto const recorder = record();
    metadata_->addMetadataListener(Templates::SharedPtr<Doubler>(new Doubler(*metadata_)), false);
    std::string const identity = std::to_string((*set->instanceUID())[15]);
    EXPECT_TRUE(metadata_->removeMetadataSet(*set->instanceUID()));
    // One event for the set and one for its identity: the nested removal adds none, and the outer
    // call still reports success.
    EXPECT_EQ(recorder->heard(), "removed1 0-" + identity + " ");
    EXPECT_EQ(metadata_->size(), 0u);
}

/// Looks at dying sets, and changes the listeners during an event.
class Busybody final : public Listeners::NullMetadataListener {
public:
    explicit Busybody(PartitionMetadata& metadata) : metadata_(metadata) {}
    void removedElement(
        MetadataSet& set, MetaMetadata::MetaElement const* property, Element&, Types::BaseType const&) override
    {
        std::uint64_t bytes = 0;
        for (auto const& [label, element] : set)
            bytes += element->totalLength();
        bool const isFound =
            set.instanceUID() && !metadata_.find(MetadataULs::instanceUID(), *set.instanceUID()).empty();
        seen.push_back(std::string(property->universalLabel() == COUNT ? "count" : "identity") + " left a set of " +
                       std::to_string(bytes) + " bytes that is " + (isFound ? "found" : "not found") + " among " +
                       std::to_string(metadata_.find(key(1)).size()));
        // Adds a listener while the store is telling its listeners of an event, and asks for all
        // events, so the store also has to go through its sets in the middle of a removal.
        metadata_.addMetadataListener(Templates::SharedPtr<PartitionMetadataListener>(new NullMetadataListener), true);
    }

    std::vector<std::string> seen;

private:
    PartitionMetadata& metadata_;
};

TEST_F(Store, StaysWholeWhileSetsGo)
{
    for (int i = 0; i < 3; ++i)
        elementOf<SimpleElement>(add(), COUNT).set(number(5));
    Templates::SharedPtr<Busybody> const busybody(new Busybody(*metadata_));
    metadata_->addMetadataListener(busybody, false);
    Types::UUID const identity = *metadata_->begin()->second->instanceUID();

    EXPECT_TRUE(metadata_->removeMetadataSet(identity));
    EXPECT_THAT(find(identity), IsEmpty());
    EXPECT_EQ(metadata_->size(), 2u);
    // The 20 bytes are 16 for the UUID and 4 for the count. An element keeps its value during its
    // own event, so the count is missing only from the second sum. In both events the key no
    // longer leads to the dying set, hence 2 of 3, while its identity still does.
    EXPECT_THAT(busybody->seen, ElementsAre("count left a set of 20 bytes that is found among 2",
                                    "identity left a set of 16 bytes that is found among 2"));

    busybody->seen.clear();
    // The busybody searches the store from within its destruction, so the lookups have to work
    // until the last event.
    metadata_.reset();
    EXPECT_THAT(busybody->seen, testing::SizeIs(4)) << "Both properties of both sets go with the header metadata.";
}

/// Finds sets by their count.
class CountIndex final : public Listeners::BaseMetadataIndexListener {
public:
    bool isTarget(Types::UniversalLabel const& label) const override { return label == COUNT; }
};

TEST_F(Store, TakesAnotherIndex)
{
    MetadataSet* const set = add();
    elementOf<SimpleElement>(set, COUNT).set(number(5));
    Types::UInt32 const five(5);
    // Nothing indexes COUNT yet, so the search finds nothing although the set has the value.
    EXPECT_THAT(metadata_->find(COUNT, five), IsEmpty());
    Templates::SharedPtr<CountIndex> const index(new CountIndex);
    metadata_->addMetadataListener(index, true);
    metadata_->setMetadataIndexListener(index);
    metadata_->addMetadataListener(index, true); // which it has been through already
    EXPECT_THAT(metadata_->find(COUNT, five), ElementsAre(set));
    EXPECT_TRUE(metadata_->removeMetadataSet(*set->instanceUID()));
    EXPECT_THAT(metadata_->find(COUNT, five), IsEmpty());

    MetadataSet* const next = add();
    metadata_->setMetadataIndexListener(nullptr);
    EXPECT_THAT(find(*next->instanceUID()), ElementsAre(next));
}

TEST_F(Store, FindsTheOwnersOfASet)
{
    MetadataSet* const parent = add();
    MetadataSet* const child = add(2);
    elementOf<ReferenceElement>(parent, CHILD).set(child);
    elementOf<ArrayReferenceElement>(parent, CHILDREN).append(child);
    elementOf<BatchReferenceElement>(add(), FRIENDS).append(parent);
    std::vector<MetadataSet*> parents;
    // The parent counts once for each reference, so one through CHILD and one through CHILDREN
    // make 2.
    EXPECT_EQ(metadata_->parentSets(child, parents), 2u);
    // The set that lists parent among its FRIENDS is not counted as an owner.
    EXPECT_EQ(metadata_->parentSets(parent, parents), 0u);
    // The second call has neither added to the vector nor cleared it.
    EXPECT_THAT(parents, ElementsAre(parent, parent));
}

} // namespace
