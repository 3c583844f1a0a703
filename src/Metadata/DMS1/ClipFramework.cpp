/*
 * Builds a clip framework holding a language code and a clip kind, and attaches it to a timeline
 * track by way of a new segment in the track's sequence. The sequence is looked up before any set
 * is created, and keep is called after the framework, the segment and the sequence are linked.
 */
#include <Quorvel/Metadata/DMS1/ClipFramework.h>

#include <Quorvel/Metadata/Accessors.h>
#include <Quorvel/Metadata/DMS1/DMS1MetadataKeys.h>
#include <Quorvel/Metadata/DMS1/DMS1MetadataULs.h>
#include <Quorvel/Metadata/NewSets.h>
#include <Quorvel/Metadata/Structural/DMSegment.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/Sequence.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Metadata/Structural/TimelineTrack.h>
#include <Quorvel/Templates/Enforcement.h>

namespace Quorvel::Metadata::DMS1 {

std::wstring clipKindToWString(ClipFrameworkClipKind kind)
{
    switch (kind) {
    case ClipFrameworkClipKind::Still:
        return L"Still";
    case ClipFrameworkClipKind::Graphic:
        return L"Graphic";
    case ClipFrameworkClipKind::MovingPictures:
        return L"Moving Pictures";
    case ClipFrameworkClipKind::Sound:
        return L"Sound";
    case ClipFrameworkClipKind::Other:
        return L"Other";
    }
    // Reached by a value that no case names, such as an integer cast to the enumeration; the
    // switch has no default.
    return L"Unknown";
}

MetadataSet* createClipFramework(PartitionMetadata& metadata, Structural::TimelineTrack* track,
    std::string const& languageCode, ClipFrameworkClipKind kind)
{
    Structural::Sequence* const sequence = track ? track->sequence() : nullptr;
    // A null track and a track without a sequence both end here.
    if (!sequence)
        QUORVEL_THROW(InvalidValue, "Only a track with a sequence can have a clip framework.");
    Types::ISO7String const language(languageCode.c_str());
    Types::UTF16String const kindText(clipKindToWString(kind).c_str());

    NewSets sets(metadata);
    auto& segment = sets.create<Structural::DMSegment>(Structural::StructuralMetadataKeys::dmSegment());
    segment.dataDefinition(&Structural::DataDefinitionULs::descriptiveMetadata());
    auto& framework = sets.create<MetadataSet>(DMS1MetadataKeys::clipFramework());
    setValue(framework, DMS1MetadataULs::frameworkExtendedTextLanguageCode(), &language);
    setValue(framework, DMS1MetadataULs::clipKind(), &kindText);
    segment.dmFramework(&framework);
    // Position 0 puts the segment ahead of any components that the sequence already has.
    sequence->addStructuralComponent(0, &segment);
    sets.keep();
    return &framework;
}

} // namespace Quorvel::Metadata::DMS1
