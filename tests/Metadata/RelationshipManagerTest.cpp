/*
 * Checks the listener that keeps track of which metadata sets refer to which others. It answers
 * who owns a set, refuses to let a set go while others refer to it, and deletes a set along with
 * those it owns. The tests change references through the elements of the sets and then ask the
 * manager, so they show that its maps follow such changes. Sets that own each other, or that are
 * nested too deep, must end a cascade with a failure.
 */
#include "Fixtures.h"

#include <Quorvel/Metadata/Listeners/MetadataSetRelationshipManager.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Support/Failure.h>

#include <gmock/gmock.h>

using namespace Quorvel;
using namespace Quorvel::Metadata;
using Tests::exceptionOf;
using Tests::failureOf;

namespace {

/// Lets a set own another one, whatever their classes are.
void own(MetadataSet* parent, MetadataSet* child)
{
    // The reference holds the instance UID of the child, so the child must have one already.
    elementOf<ArrayReferenceElement>(parent, CHILDREN)
        .appendUnverifiedReference(std::make_unique<Types::StrongReference>(*child->instanceUID()));
}

// Starts with a chain in which root_ owns parent_ and parent_ owns child_. In addition, other_ has
// a weak reference to parent_.
class RelationshipManager : public testing::Test {
protected:
    RelationshipManager()
    {
        own(root_, parent_);
        own(parent_, child_);
        elementOf<BatchReferenceElement>(other_, FRIENDS).append(parent_);
        // The references above exist before the manager listens, and the tests rely on it knowing
        // them all the same.
        metadata_->addMetadataListener(manager_, true);
    }

    MetadataSet* add() { return metadata_->createMetadataSet(key(1)); }

    // Has to stay the first member: the initializers below run in the order of declaration, and
    // both add() and the manager use it.
    std::unique_ptr<PartitionMetadata> metadata_ = newMetadata();
    MetadataSet* root_ = add();
    MetadataSet* parent_ = add();
    MetadataSet* child_ = add();
    MetadataSet* other_ = add();
    Templates::SharedPtr<Listeners::MetadataSetRelationshipManager> manager_{
        new Listeners::MetadataSetRelationshipManager(metadata_.get())};
};

TEST_F(RelationshipManager, KnowsWhoRefersToASet)
{
    EXPECT_EQ(manager_->parentSet(parent_), root_);
    EXPECT_EQ(manager_->parentSet(root_), nullptr);
    // Both calls below add to this one set and return its size. The strong reference makes 1, and
    // the weak one then makes 2.
    std::set<Element*> elements;
    EXPECT_EQ(manager_->metadataSetStrongRefs(parent_, elements), 1u);
    EXPECT_EQ(manager_->metadataSetWeakRefs(parent_, elements), 2u);
    EXPECT_THAT(elements, testing::UnorderedElementsAre(root_->find(CHILDREN), other_->find(FRIENDS)));
    EXPECT_FALSE(manager_->canDeleteMetadataSet(child_));

    elementOf<ArrayReferenceElement>(parent_, CHILDREN).remove(0);
    EXPECT_TRUE(manager_->canDeleteMetadataSet(child_));
    // Gives child_ a new owner through a single reference, where the other helper uses a
    // collection.
    elementOf<ReferenceElement>(other_, CHILD)
        .setUnverifiedReference(std::make_unique<Types::StrongReference>(*child_->instanceUID()));
    EXPECT_EQ(manager_->parentSet(child_), other_);
    // Removing a set has to drop the references that it held, here those to parent_ and child_.
    // What remains is the one from root_ to parent_, hence a size of 1 in both maps.
    metadata_->removeMetadataSet(*other_->instanceUID());
    EXPECT_EQ(manager_->parentSet(child_), nullptr);
    EXPECT_EQ(manager_->uuid2ReferencesMap().size(), 1u);
    EXPECT_EQ(manager_->references2UUIDMap().size(), 1u);
}

/// Refuses new references.
class Refuser final : public Listeners::NullMetadataListener {
    // Throws while a reference is being added to a collection, which makes the whole change fail.
    void updatedElementCollection(MetadataSet&, MetaMetadata::MetaElement const*, Element&, Types::Collection const&,
        unsigned int, Types::BaseType const*) override
    {
        QUORVEL_THROW(InvalidChange, "No");
    }
};

TEST_F(RelationshipManager, KnowsNoReferencesThatOthersHaveRefused)
{
    metadata_->addMetadataListener(Templates::SharedPtr<Refuser>(new Refuser), false);
    EXPECT_EQ(failureOf([&] { own(root_, other_); }), L"InvalidChange: No");
    // Had the manager kept the refused reference, other_ could not be deleted although nobody
    // refers to it.
    EXPECT_TRUE(manager_->canDeleteMetadataSet(other_));
}

TEST_F(RelationshipManager, RemembersAReferenceThatIsListedTwice)
{
    // The second reference from the same element to the same set. After one is removed the other
    // still holds child_, so knowing merely that the element refers to the set is not enough.
    own(parent_, child_);
    auto& children = elementOf<ArrayReferenceElement>(parent_, CHILDREN);
    children.remove(0);
    EXPECT_FALSE(manager_->canDeleteMetadataSet(child_));
    children.remove(0);
    EXPECT_TRUE(manager_->canDeleteMetadataSet(child_));
}

TEST_F(RelationshipManager, KeepsSetsThatOthersReferTo)
{
    auto const removeParent = [&] { metadata_->removeMetadataSet(*parent_->instanceUID()); };
    EXPECT_EQ(failureOf(removeParent),
        L"OperationNotAllowed: Cannot removed this MetadataSet because is referenced by other Metadata Set");
    EXPECT_EQ(metadata_->size(), 4u);
    // Without enforcement the set goes but the reference to it stays, so root_ keeps one entry
    // that leads nowhere. Its child is not removed either: 4 sets become 3.
    manager_->enforceReferentialIntegrity(false);
    removeParent();
    EXPECT_EQ(metadata_->size(), 3u);
    EXPECT_EQ(elementOf<ArrayReferenceElement>(root_, CHILDREN).size(), 1u);
}

TEST_F(RelationshipManager, RemovesASetWithAllThatItOwns)
{
    // child_ now has two owners, and the cascade from parent_ must not take that for a circle. It
    // removes parent_ and child_, and with them both entries in root_ and the weak one in other_.
    own(root_, child_); // which is no circle
    EXPECT_TRUE(manager_->cascadeDelete(parent_));
    EXPECT_EQ(metadata_->size(), 2u);
    EXPECT_EQ(elementOf<ArrayReferenceElement>(root_, CHILDREN).size(), 0u);
    EXPECT_EQ(elementOf<BatchReferenceElement>(other_, FRIENDS).size(), 0u);
    EXPECT_TRUE(manager_->uuid2ReferencesMap().empty());
    EXPECT_FALSE(manager_->cascadeDelete(nullptr));

    // The cascade may remove sets that are still referred to; afterwards the ordinary removal has
    // to refuse this again.
    own(root_, other_);
    EXPECT_EQ(exceptionOf([&] { metadata_->removeMetadataSet(*other_->instanceUID()); }), L"OperationNotAllowed")
        << "The cascade is over.";
}

TEST_F(RelationshipManager, StopsAtSetsThatOwnEachOther)
{
    // Closes the circle from root_ over parent_ and child_ back to root_, whose UID the message
    // then names.
    own(child_, root_);
    EXPECT_EQ(failureOf([&] { manager_->cascadeDelete(root_); }),
        L"InvalidFormat: Circular reference in MXF file! InstanceUID: " +
            root_->instanceUID()->toString(Types::DOTTED_HEXADECIMAL_REPRESENTATION));
}

TEST_F(RelationshipManager, StopsWhereNoFileIsNestedSoDeep)
{
    MetadataSet* last = child_;
    // Makes a chain of 1,103 sets from root_ on, without a circle. The depth alone has to stop the
    // cascade, before it runs on to the end.
    for (int i = 0; i < 1100; ++i) {
        MetadataSet* const next = add();
        own(last, next);
        last = next;
    }
    EXPECT_EQ(exceptionOf([&] { manager_->cascadeDelete(root_); }), L"InvalidFormat");
}

} // namespace
