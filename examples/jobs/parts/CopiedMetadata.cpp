/*
 * Builds parts of new header metadata out of those of other files. Sets are cloned into the
 * target's PartitionMetadata by copyOf and then changed in place, so the originals stay as they
 * are. joinStretches cuts pieces out of tracks, counting in edit units of the new rate, and
 * copyReferredPackages then brings along the packages that the clips in them lead to.
 * copyDescriptor copies one descriptor and compares it with the others, set by set, so that
 * essence of different formats is refused. The target needs a Preface with a ContentStorage before
 * packages can be copied into it.
 */
#include "CopiedMetadata.h"

#include "EssenceTracks.h"

#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/StrongReferences.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/MCALabels.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataULs.h>
#include <Quorvel/Utils/Text.h>

#include <algorithm>
#include <limits>
#include <memory>
#include <set>
#include <stdexcept>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;
using Metadata::MetadataSet;
using Metadata::PartitionMetadata;
using Labels = std::set<Types::UniversalLabel>;

namespace {

template <typename Set>
Set& copyOf(Set const& original, bool deep, PartitionMetadata& target)
{
    // The cast is to a reference, so a clone of an unexpected type throws std::bad_cast here
    // instead of giving a null pointer later.
    return dynamic_cast<Set&>(*original.clone(deep, &target));
}

// Joining stretches of tracks

StructuralComponent& componentOf(Sequence const& sequence, unsigned int index)
{
    if (StructuralComponent* const component = sequence.structuralComponent(index))
        return *component;
    throw std::runtime_error("The header metadata are damaged: a track lacks a part.");
}

/// Tells whether a component is the end of the chain of clips, so that it has no place in another package.
bool endsChain(StructuralComponent const& component)
{
    // A clip without a package UID, or with one of zeros only, refers to nothing further. Other
    // components, such as timecode, give false. Callers may therefore read the UID of a clip
    // without a check once this has returned false.
    auto const* const clip = dynamic_cast<SourceClip const*>(&component);
    Types::UMID32 const* const package = clip ? clip->sourcePackageUID() : nullptr;
    return clip && (!package || std::all_of(package->rawBuffer(), package->rawBuffer() + package->serializedSize(),
                                    [](std::uint8_t byte) { return byte == 0; }));
}

/// Returns the timecode that many frames behind the start of a component, or an undefined one.
Utils::TimeCode timecodeOf(TimecodeComponent const& component, long long frames)
{
    if (!component.startTimecode() || !component.roundedTimecodeBase())
        return {};
    Utils::TimeCode time(static_cast<unsigned char>(component.roundedTimecodeBase()->value()),
        component.startTimecode()->value() + frames, component.dropFrame() && component.dropFrame()->value());
    time.frames(time.frames()); // This makes it count anew from midnight.
    return time;
}

/// Lets a component begin that many edit units later. The rates are the old one and the new one.
void skipStart(StructuralComponent& component, long long editUnits, Rate const& from, Rate const& to)
{
    // Clips that end the chain keep their start, since it is no position in another package.
    auto* const clip = dynamic_cast<SourceClip*>(&component);
    if (clip && clip->startPosition() && !endsChain(component)) {
        // The old start is converted before the units are added, which are of the new rate
        // already. With a start of 100 at 25 and 10 units to skip at 50, this gives 100 * 50 / 25
        // + 10 = 210.
        long long const old = wholePart(Seconds(clip->startPosition()->value()) * Seconds(to) / Seconds(from));
        Types::Position const start(std::max(old + editUnits, 0LL));
        clip->startPosition(&start);
    }
    auto* const timecode = dynamic_cast<TimecodeComponent*>(&component);
    // A component that is no timecode, or lacks its start or base, gives an undefined time and is
    // left alone. Otherwise the start is stored as counted from the last midnight: at 25 frames
    // per second a day has 2160000 frames, so 2159990 and 20 more become 10.
    if (Utils::TimeCode const time = timecode ? timecodeOf(*timecode, editUnits) : Utils::TimeCode();
        time.isDefined()) {
        Types::Position const start(time.toFrameCounter());
        timecode->startTimecode(&start);
    }
}

/// Appends what a track has from `start` on, in edit units of the new rate. Its last component counts as endless, since
/// some pictures are stored that do not play.
void appendStretch(Sequence& sequence, TimelineTrack const& track, long long start, long long duration,
    Rate const& editRate, PartitionMetadata& target)
{
    Rate const oldRate = track.editRate()->value();
    // This is where the current component begins in the track, in edit units of the new rate.
    // `start` moves on as pieces are taken, and `duration` is what is still wanted.
    long long position = 0;
    for (unsigned int i = 0, count = track.sequence()->structuralComponentsCount(); i < count && duration > 0; ++i) {
        StructuralComponent const& original = componentOf(*track.sequence(), i);
        long long end = std::numeric_limits<long long>::max();
        // A duration that is missing or negative counts as unknown, and the component is then
        // endless like the last one. Otherwise 50 units at 25 end 100 units after their beginning
        // at 50.
        if (i + 1 < count && original.duration() && original.duration()->value() >= 0)
            end = position + wholePart(Seconds(original.duration()->value()) * Seconds(editRate) / Seconds(oldRate));
        // Components that end before the stretch begins are passed over. With a first component of
        // 100, a start of 80 and a duration of 50, the first one gives 20 units and the next one
        // the other 30, from its beginning.
        if (end > start) {
            Types::Length const length(std::min(duration, end - start));
            unsigned int const last = sequence.structuralComponentsCount();
            StructuralComponent* const previous = last > 0 ? sequence.structuralComponent(last - 1) : nullptr;
            // Neither of two such neighbours has a position to keep, so one longer component can
            // stand for both, even where two stretches meet. The previous one has a duration,
            // because each component gets one when it is appended below.
            if (previous && endsChain(*previous) && endsChain(original)) {
                Types::Length const longer(previous->duration()->value() + length.value());
                previous->duration(&longer);
            } else {
                auto& component = copyOf(original, true, target);
                // The offset has to be taken before `start` moves on. It is above 0 only where the
                // stretch begins inside a component, as later ones are used from their beginning.
                skipStart(component, start - position, oldRate, editRate);
                component.duration(&length);
                sequence.addStructuralComponent(last, &component);
            }
            start += length.value();
            duration -= length.value();
        }
        position = end;
    }
}

/// Editors label tracks as in AAF, which few programs know.
void useDefinitionsOfMXF(Sequence& sequence)
{
    // The kind of track is read from the first component, so an empty sequence is left as it is.
    if (sequence.structuralComponentsCount() == 0)
        return;
    Types::UniversalLabel const* const old = sequence.dataDefinition();
    bool const isTimecode = dynamic_cast<TimecodeComponent*>(sequence.structuralComponent(0));
    // A timecode track whose label is no timecode definition, or which has none, gets one of MXF.
    // For other tracks the old label is translated.
    Types::UniversalLabel const definition = isTimecode && !(old && isTimecodeDataDefinition(*old))
                                                 ? DataDefinitionULs::timecode12MInactive()
                                                 : mxfDefinitionOf(*old);
    // The sequence and its components have to name the same kind of data, so they get the label
    // together.
    sequence.dataDefinition(&definition);
    for (unsigned int i = 0; i < sequence.structuralComponentsCount(); ++i)
        sequence.structuralComponent(i)->dataDefinition(&definition);
}

// Comparing and copying properties

/// No two files agree in these, and a new file has its own.
Labels const& identityLabels()
{
    using namespace StructuralMetadataULs;
    // The set is made at the first call and is never destroyed, so it can still be used while
    // other static objects are being destroyed at the end of the program.
    static Labels const& labels = *new Labels{instanceUID(), generationUID(), linkedTrackID(), containerDuration(),
        MCALabels::mcaLinkID(), MCALabels::soundfieldGroupLinkID(), MCALabels::groupOfSoundfieldGroupsLinkID()};
    return labels;
}

/// These tell of the pictures that a file happens to have, and not of their format.
Labels const& statisticsLabels()
{
    using namespace StructuralMetadataULs;
    static Labels const& labels = *new Labels{singleSequence(), constantBFrames(), closedGOP(), identicalGOP(),
        maxGOP(), bPictureCount(), bitRate(), avcDecodingDelay(), avcConstantBPictureFlag(), avcClosedGOPIndicator(),
        avcIdenticalGOPIndicator(), avcMaximumGOPSize(), avcMaximumBPictureCount(), avcMaximumBitrate(),
        avcAverageBitrate(), avcMaximumRefFrames(), avcSequenceParameterSetFlag(), avcPictureParameterSetFlag()};
    return labels;
}

/// Among the statistics, these tell whether the headers of a stream change. Two streams that agree in that may still
/// have different headers.
Labels const& constancyLabels()
{
    using namespace StructuralMetadataULs;
    // Each of these must be among statisticsLabels() too. requireAgreement asks isMeasured() about
    // them even when their values are equal, and would refuse the files otherwise.
    static Labels const& labels =
        *new Labels{singleSequence(), avcSequenceParameterSetFlag(), avcPictureParameterSetFlag()};
    return labels;
}

// Compares values of any type by their serialized form. An empty element gives an empty string, so
// two missing values agree, and a missing one differs from one that has bytes.
std::string bytesOf(Metadata::Element const& element)
{
    DataIO::Memory::MemoryDataSink sink;
    if (!element.empty())
        element.serializeValue(sink);
    return {reinterpret_cast<char const*>(sink.rawBuffer()), sink.serializedSize()};
}

// References are told apart because they hold identifiers, which differ from file to file. The
// sets behind them are compared instead.
bool isReference(Metadata::Element const& element)
{
    return dynamic_cast<Metadata::ReferenceElement const*>(&element) ||
           dynamic_cast<Metadata::CollectionReferenceElement const*>(&element);
}

std::vector<MetadataSet const*> ownedSets(MetadataSet const& set)
{
    std::vector<MetadataSet const*> children;
    std::set<Types::UUID> visited;
    Metadata::getChildStrongReferences(*set.owner(), set, children, visited, /*withInvalid*/ false);
    return children;
}

[[noreturn]] void refuseToJoin(std::string const& difference)
{
    throw std::runtime_error("The parts cannot be joined, since they differ in their " + difference + ".");
}

/// Tells whether a file has only one picture. That counts as intra-coded, whatever the encoder makes of longer clips.
bool hasOnePicture(MetadataSet const& set)
{
    using enum GenericContainer::RP224UniversalLabels::EssenceKind;
    // A set that is no file descriptor, or that does not tell its duration, gives false.
    auto const* const descriptor = dynamic_cast<FileDescriptor const*>(&set);
    Types::Length const* const duration = descriptor ? descriptor->containerDuration() : nullptr;
    auto const kind = containerInfoOf(descriptor).essenceKind;
    return duration && duration->value() == 1 && (kind == ESSENCE_MPEG_ES || kind == ESSENCE_AVC_BYTE_STREAM);
}

/// Tells whether two files differ in a property only since they have other pictures.
bool isMeasured(Types::UniversalLabel const& label, std::string const& value, std::string const& other)
{
    if (label != StructuralMetadataULs::avcCodedContentKind())
        return statisticsLabels().contains(label);
    // Encoders choose for each interlaced picture whether they code it as a frame or as two fields.
    constexpr char PROGRESSIVE[] = "\1"; // All higher values stand for interlaced pictures.
    // The strings are compared byte by byte, as unsigned numbers. So 2 and 3 may differ, but 1 and
    // 2 may not, and neither may a missing value, since an empty string is lower than any other.
    return value > PROGRESSIVE && other > PROGRESSIVE;
}

/// Returns what says that a statistic is unknown. That is no value at all, unless the standard requires one.
std::unique_ptr<Types::SimpleDataType> unknownStatistic(Types::UniversalLabel const& label)
{
    constexpr std::uint8_t UNKNOWN_DELAY = 0xFF;
    if (label == StructuralMetadataULs::avcDecodingDelay())
        return std::make_unique<Types::UInt8>(UNKNOWN_DELAY);
    return nullptr;
}

/// Compares a copy with the descriptor of another file. Of statistics that differ, the copy gets none.
void requireAgreement(MetadataSet& copy, MetadataSet const& other)
{
    // Sets of the same key are of the same kind, which the search for each label in the other set
    // relies on.
    if (copy.key() != other.key())
        refuseToJoin("kinds of essence");
    for (auto const& [label, element] : copy) {
        // The picture coding of a single picture says too little to refuse the file. The copy
        // keeps its own, which copyDescriptor takes from a longer clip if there is one.
        bool const mayDiffer = identityLabels().contains(label) ||
                               (label == StructuralMetadataULs::pictureEssenceCoding() && hasOnePicture(other));
        if (mayDiffer || isReference(*element))
            continue;
        std::string const value = bytesOf(*element), otherValue = bytesOf(*other.find(label));
        // Equal values are enough for most properties, but not for the constancy flags: two files
        // may each have a single sequence header, and the joined one then has two different ones.
        // So those flags are dropped even when both files agree.
        if (value == otherValue && !constancyLabels().contains(label))
            continue;
        auto* const property = dynamic_cast<Metadata::SimpleElement*>(element);
        // Only a simple value can be emptied. A collection that differs is refused like any
        // difference in format.
        if (!property || !isMeasured(label, value, otherValue))
            refuseToJoin(Utils::wstringToString(element->metaElement()->getProperty(L"name")));
        property->set(unknownStatistic(label));
    }
    // Owned sets are paired by their position, so the numbers have to match first, or the loop
    // would read past the end of the shorter list.
    std::vector<MetadataSet const*> const owned = ownedSets(copy), others = ownedSets(other);
    if (owned.size() != others.size())
        refuseToJoin("labels or other details");
    // The cast takes away only what ownedSets() has added: these sets belong to the copy, which
    // may be changed.
    for (std::size_t i = 0; i < owned.size(); ++i)
        requireAgreement(const_cast<MetadataSet&>(*owned[i]), *others[i]);
}

// Finds the set that a strong reference names by its instance UID, among the metadata that the
// referring set belongs to. Other references, and those that lead nowhere, give null.
MetadataSet const* findOwned(MetadataSet const& owner, Types::SimpleDataType const& reference)
{
    auto const* const strong = dynamic_cast<Types::StrongReference const*>(&reference);
    return strong ? owner.owner()->findFirst(StructuralMetadataULs::instanceUID(), strong->uuid()) : nullptr;
}

// The kind of the original element decides how it is taken over. The copy has to have an element
// of the same kind, or the cast throws std::bad_cast. Values are cloned, so the two files share
// none.
void takeValue(Metadata::Element& copy, Metadata::Element const& original, PartitionMetadata& target)
{
    using namespace Metadata;
    if (auto const* const value = dynamic_cast<SimpleElement const*>(&original))
        dynamic_cast<SimpleElement&>(copy).set(value->value()->clone());
    if (auto const* const values = dynamic_cast<CollectionElement const*>(&original))
        dynamic_cast<CollectionElement&>(copy).set(values->value()->clone());
    // The referred sets are cloned with what they own, and the copy refers to the clones.
    // References that lead nowhere are passed over.
    if (auto const* const sets = dynamic_cast<CollectionReferenceElement const*>(&original))
        for (unsigned int i = 0; i < sets->size(); ++i)
            if (MetadataSet const* const set = findOwned(original.metadataSet(), sets->at(i)))
                dynamic_cast<CollectionReferenceElement&>(copy).append(&copyOf(*set, true, target));
}

} // namespace

TimelineTrack& joinStretches(PartitionMetadata& target, std::vector<Stretch> const& stretches, Rate const& editRate)
{
    // The first stretch gives the track its properties, and an empty list throws
    // std::out_of_range. Both clones are shallow, as the components are to come from the stretches
    // and not from the whole old track, so the sequence is linked by hand.
    auto& track = copyOf(stretches.at(0).track, false, target);
    auto& sequence = copyOf(*stretches[0].track.sequence(), false, target);
    track.sequence(&sequence);
    Types::Rational const rate(editRate);
    track.editRate(&rate);

    Seconds end;
    long long position = 0;
    for (Stretch const& stretch : stretches) {
        end = end + stretch.duration;
        // Rounding the running total instead of each stretch keeps errors from adding up. Three
        // stretches of half a second at 25 end at 12.5, 25 and 37.5, so they get 12, 13 and 12
        // frames, 37 together, where rounding each down would give 36.
        long long const duration = wholePart(end * Seconds(editRate)) - position;
        appendStretch(
            sequence, stretch.track, wholePart(stretch.start * Seconds(editRate)), duration, editRate, target);
        position += duration;
    }
    Types::Length const duration(position);
    sequence.duration(&duration);
    // This comes last, since it labels just the components that are there by then.
    useDefinitionsOfMXF(sequence);
    return track;
}

void copyReferredPackages(PartitionMetadata& target, GenericPackage const& package, PartitionMetadata const& original)
{
    ContentStorage& storage = *findPreface(target)->contentStorage();
    std::list<TimelineTrack*> tracks;
    getAllTimelineTracks(package, tracks);
    for (TimelineTrack const* const track : tracks)
        for (unsigned int i = 0; track->sequence() && i < track->sequence()->structuralComponentsCount(); ++i) {
            auto const* const clip = dynamic_cast<SourceClip const*>(track->sequence()->structuralComponent(i));
            // endsChain() comes first, as it rules out a missing UID. A package that the target
            // has already is not copied again, even when several clips refer to it.
            if (!clip || endsChain(*clip) || storage.package(*clip->sourcePackageUID()))
                continue;
            GenericPackage const* const referred =
                findPreface(original)->contentStorage()->package(*clip->sourcePackageUID());
            if (!referred)
                continue; // It is in another file.
            auto const& copy = copyOf(*referred, true, target);
            // The package is stored before its own clips are followed, so that packages that refer
            // to each other are found in the storage and the recursion ends.
            storage.appendPackage(&copy);
            copyReferredPackages(target, copy, original);
        }
}

FileDescriptor& copyDescriptor(PartitionMetadata& target, std::vector<FileDescriptor const*> const& originals)
{
    // A clip of several pictures is preferred as the pattern, because its picture coding tells
    // more. With durations of 1, 250 and 1 the second descriptor is copied, and the others are
    // compared with it. If each has one picture, the first is taken.
    auto const typical = std::find_if_not(
        originals.begin(), originals.end(), [](FileDescriptor const* file) { return hasOnePicture(*file); });
    FileDescriptor const* const first = typical == originals.end() ? originals.at(0) : *typical;
    auto& copy = copyOf(*first, true, target);
    // Comparing the copy with its own original would also drop the constancy flags, which stay
    // true while there is only one source.
    for (FileDescriptor const* const other : originals)
        if (other != first) // Parts of one file share its descriptor.
            requireAgreement(copy, *other);
    return copy;
}

Utils::TimeCode timecodeAt(GenericPackage const& package, Seconds const& time)
{
    TimelineTrack const* const track = timecodeTrackOf(package);
    if (!track || !track->editRate() || !track->sequence())
        return {};
    // This counts the edit units that are still to go, from the beginning of the current
    // component.
    long long left = wholePart(time * Seconds(track->editRate()->value()));
    for (unsigned int i = 0, count = track->sequence()->structuralComponentsCount(); i < count; ++i) {
        auto const* const component = dynamic_cast<TimecodeComponent*>(track->sequence()->structuralComponent(i));
        if (!component)
            return {};
        // The last component, or one of unknown length, goes on for as long as is asked. With
        // components of 100 and 50 and 120 units to go, the second one is asked for its timecode
        // 20 units in.
        bool const isLast = i + 1 == count || !component->duration() || component->duration()->value() < 0;
        if (isLast || left < component->duration()->value())
            return timecodeOf(*component, left);
        left -= component->duration()->value();
    }
    // Only a sequence without components leads here, since the last one returns in any case.
    return {};
}

void takeProperties(MetadataSet& copy, MetadataSet const& original)
{
    using namespace StructuralMetadataULs;
    // These belong to the new file: its identity, times, structure and the format of its own
    // essence. Taking them over would break its references or contradict what was written.
    static Labels const& own = *new Labels{instanceUID(), generationUID(), packageUID(), packageCreationDate(),
        packageModifiedDate(), tracks(), descriptor(), packageMarker(), trackID(), trackNumber(), editRate(), origin(),
        sequence(), subDescriptorUIDs(), linkedTrackID(), sampleRate(), containerDuration(), essenceContainer()};
    auto& target = dynamic_cast<PartitionMetadata&>(*copy.owner());
    // Only what the original has a value for is taken, so an empty property does not erase one of
    // the copy. Labels that the copy has no element for are passed over.
    for (auto const& [label, element] : original)
        if (Metadata::Element* const counterpart = copy.findOrNull(label);
            counterpart && !element->empty() && !own.contains(label))
            takeValue(*counterpart, *element, target);
}

} // namespace Jobs
