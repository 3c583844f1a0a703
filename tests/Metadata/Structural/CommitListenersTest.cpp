/*
 * Checks two listeners that gather changed sets and write about them only when commit() is called.
 * GenerationUIDWriterListener links the changed sets to an Identification in the preface, and
 * LastModifiedDateUpdaterListener dates the preface and the packages that own changed sets. The
 * fixture first links preface, storage, package, track and sequence and then registers both
 * listeners; the tests change or remove sets, commit and look at the result.
 */
#include "Sets.h"

#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/Listeners/GenerationUIDWriterListener.h>
#include <Quorvel/Metadata/Listeners/LastModifiedDateUpdaterListener.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataULs.h>
#include <Support/Failure.h>

#include <gtest/gtest.h>

using namespace Quorvel;
using namespace Quorvel::Metadata;
using namespace Quorvel::Metadata::Listeners;
using namespace Quorvel::Metadata::Structural;
using Tests::add;
using Tests::failureOf;

namespace {

/// A preface with a package that has a track.
class CommitListeners : public testing::Test {
protected:
    CommitListeners()
    {
        preface_.contentStorage(&storage_);
        storage_.appendPackage(&package_);
        package_.addTrack(0, &track_);
        track_.sequence(&sequence_);
        // Registered last and without events for the existing sets, so building the tree does not
        // count as a change.
        metadata_->addMetadataListener(generations_, false);
        metadata_->addMetadataListener(dates_, false);
    }

    static void change(Sequence& sequence)
    {
        // Writing the same duration again also counts as a change, so a test can call this
        // repeatedly.
        Types::Length const duration(1);
        sequence.duration(&duration);
    }

    std::unique_ptr<PartitionMetadata> metadata_ = Tests::newHeader();
    Preface& preface_ = add<Preface>(*metadata_);
    ContentStorage& storage_ = add<ContentStorage>(*metadata_);
    SourcePackage& package_ = add<SourcePackage>(*metadata_);
    SourcePackage& otherPackage_ = add<SourcePackage>(*metadata_);
    TimelineTrack& track_ = add<TimelineTrack>(*metadata_);
    Sequence& sequence_ = add<Sequence>(*metadata_);
    // Shared with the metadata, so the listeners can still be used after metadata_ is destroyed.
    Templates::SharedPtr<GenerationUIDWriterListener> generations_{new GenerationUIDWriterListener};
    Templates::SharedPtr<LastModifiedDateUpdaterListener> dates_{new LastModifiedDateUpdaterListener};
};

TEST_F(CommitListeners, NameTheApplicationThatHasChangedASet)
{
    generations_->commit();
    EXPECT_EQ(preface_.identificationsCount(), 0u) << "Nothing has changed.";

    change(sequence_);
    auto& newSet = add<Filler>(*metadata_);
    generations_->commit();
    ASSERT_EQ(preface_.identificationsCount(), 1u);
    Identification* const first = preface_.identification(0);
    EXPECT_EQ(sequence_.generation(), first);
    EXPECT_EQ(newSet.generation(), first);
    EXPECT_EQ(preface_.generation(), first);
    // The package is not marked for a change in a set that it owns; only the date listener goes up
    // to the owners.
    EXPECT_EQ(package_.generation(), nullptr);
    // Later commits use the same Identification until reset() is called.
    generations_->commit();
    change(sequence_);
    generations_->commit();
    EXPECT_EQ(preface_.identificationsCount(), 1u);

    generations_->reset();
    change(sequence_);
    generations_->commit();
    ASSERT_EQ(preface_.identificationsCount(), 2u);
    EXPECT_EQ(sequence_.generation(), preface_.identification(1));
    EXPECT_EQ(newSet.generation(), first);

    generations_->setIdentification(first);
    change(sequence_);
    generations_->commit();
    EXPECT_EQ(sequence_.generation(), first);
    metadata_->removeMetadataSet(*first->instanceUID());
    change(sequence_);
    generations_->commit();
    // The preface still lists the removed Identification, so the new one is third, at index 2.
    EXPECT_EQ(preface_.identificationsCount(), 3u);
    EXPECT_EQ(sequence_.generation(), preface_.identification(2));
}

TEST_F(CommitListeners, DateThePackagesThatHaveChanged)
{
    change(sequence_);
    dates_->commit();
    EXPECT_TRUE(preface_.lastModifiedDate());
    EXPECT_TRUE(package_.packageModifiedDate());
    EXPECT_FALSE(otherPackage_.packageModifiedDate());
}

TEST_F(CommitListeners, PassOverSetsThatAreGone)
{
    change(sequence_);
    metadata_->removeMetadataSet(*sequence_.instanceUID());
    metadata_->removeMetadataSet(*add<Filler>(*metadata_).instanceUID());
    generations_->commit();
    dates_->commit();
    // With no changed set left, commit() adds no Identification at all.
    EXPECT_EQ(preface_.identificationsCount(), 0u);
    EXPECT_FALSE(package_.packageModifiedDate());
}

TEST_F(CommitListeners, SurviveTheirPartition)
{
    change(sequence_);
    metadata_.reset();
    // Changes were still pending when the metadata went, and both commits must pass over them
    // without touching the destroyed sets.
    generations_->commit();
    dates_->commit();

    metadata_ = Tests::newHeader();
    metadata_->addMetadataListener(generations_, false);
    auto& preface = add<Preface>(*metadata_);
    generations_->commit();
    EXPECT_TRUE(preface.generation());
}

TEST_F(CommitListeners, TryAgainAfterAFailure)
{
    auto const metadata = Tests::newHeader();
    metadata->addMetadataListener(generations_, false);
    auto& filler = add<Filler>(*metadata);
    EXPECT_EQ(failureOf([&] { generations_->commit(); }), L"NotFound: Didn't find MetadataSet with specified key.");
    add<Preface>(*metadata);
    // The failed commit has kept the filler among the changed sets, or this one would pass it
    // over.
    generations_->commit();
    EXPECT_TRUE(filler.generation());
}

TEST_F(CommitListeners, StandSetsThatOwnEachOther)
{
    auto& element = dynamic_cast<ReferenceElement&>(*preface_.find(StructuralMetadataULs::contentStorage()));
    // Makes the preface its own owner, so a search for owners that did not stop at sets it has
    // seen would never end.
    element.setUnverifiedReference(std::make_unique<Types::StrongReference>(*preface_.instanceUID()));
    dates_->commit();
    EXPECT_TRUE(preface_.lastModifiedDate());
}

} // namespace
