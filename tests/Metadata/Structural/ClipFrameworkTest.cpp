/*
 * Checks createClipFramework(), which makes a framework set and a DMSegment that refers to it, and
 * puts the segment at the front of the track's sequence. The tests look at the finished sets and
 * at what is left in the metadata when the call fails, and finally at the names of the clip kinds.
 */
#include "Sets.h"

#include <Quorvel/Metadata/DMS1/ClipFramework.h>
#include <Quorvel/Metadata/DMS1/DMS1MetadataKeys.h>
#include <Quorvel/Metadata/DMS1/DMS1MetadataULs.h>
#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/Listeners/NullMetadataListener.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Support/Failure.h>

#include <gtest/gtest.h>

using namespace Quorvel;
using namespace Quorvel::Metadata;
using namespace Quorvel::Metadata::DMS1;
using namespace Quorvel::Metadata::Structural;
using Tests::add;
using Tests::exceptionOf;

namespace {

TEST(ClipFramework, StandsAtTheFrontOfATrack)
{
    auto const metadata = Tests::newHeader();
    auto& track = add<TimelineTrack>(*metadata);
    auto const create = [&] { return createClipFramework(*metadata, &track, "en", ClipFrameworkClipKind::Sound); };
    // The track has no sequence yet, so there is no place for the segment; the call fails and the
    // track remains the only set.
    EXPECT_EQ(exceptionOf(create), L"InvalidValue");
    EXPECT_EQ(metadata->size(), 1u);

    auto& sequence = add<Sequence>(*metadata);
    track.sequence(&sequence);
    // With a filler already there, index 0 tells insertion at the front from appending.
    sequence.addStructuralComponent(0, &add<Filler>(*metadata));
    MetadataSet const* const framework = create();
    ASSERT_EQ(sequence.structuralComponentsCount(), 2u);
    auto const* const segment = dynamic_cast<DMSegment const*>(sequence.structuralComponent(0));
    ASSERT_TRUE(segment);
    EXPECT_EQ(segment->dmFramework(), framework);
    EXPECT_EQ(*segment->dataDefinition(), DataDefinitionULs::descriptiveMetadata());
    auto const valueOf = [&](Types::UniversalLabel const& label) -> Types::SimpleDataType const& {
        return *dynamic_cast<SimpleElement const&>(*framework->find(label)).value();
    };
    EXPECT_EQ(
        dynamic_cast<Types::UTF16String const&>(valueOf(DMS1MetadataULs::clipKind())), Types::UTF16String(L"Sound"));
    EXPECT_EQ(dynamic_cast<Types::ISO7String const&>(valueOf(DMS1MetadataULs::frameworkExtendedTextLanguageCode())),
        Types::ISO7String("en"));
}

TEST(ClipFramework, LeavesNothingBehindWhenTheClassIsAnother)
{
    struct Replacement : Listeners::NullMetadataListener {
        // The key arrives by reference before the set is made, so a listener can have a set of
        // another class created in its place.
        void metadataSetKey(KLV::Key& key) override
        {
            if (key == DMS1MetadataKeys::clipFramework())
                key = DMS1MetadataKeys::titles();
        }
    };
    auto const metadata = Tests::newHeader();
    auto& track = add<TimelineTrack>(*metadata);
    auto& sequence = add<Sequence>(*metadata);
    track.sequence(&sequence);
    metadata->addMetadataListener(Templates::SharedPtr<PartitionMetadataListener>(new Replacement), false);
    EXPECT_EQ(
        exceptionOf([&] { createClipFramework(*metadata, &track, "en", ClipFrameworkClipKind::Still); }), L"NotFound");
    EXPECT_EQ(sequence.structuralComponentsCount(), 0u);
    // Neither a segment nor the set with the replaced key is left: the 2 are the track and its
    // sequence.
    EXPECT_EQ(metadata->size(), 2u);
}

TEST(ClipFramework, NamesTheKindsOfClips)
{
    EXPECT_EQ(clipKindToWString(ClipFrameworkClipKind::MovingPictures), L"Moving Pictures");
    // The enumeration can hold numbers without a name, here 0 and 6, which give a text instead of
    // an exception.
    EXPECT_EQ(clipKindToWString(ClipFrameworkClipKind{}), L"Unknown");
    EXPECT_EQ(clipKindToWString(ClipFrameworkClipKind{6}), L"Unknown");
}

} // namespace
