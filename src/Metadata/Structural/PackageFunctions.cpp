#include <Quorvel/Metadata/Structural/PackageFunctions.h>

#include <Quorvel/Metadata/NewSets.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/EnteredDescriptors.h>
#include <Quorvel/Metadata/Structural/ExistingPreface.h>
#include <Quorvel/Metadata/Structural/Sets.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Templates/Enforcement.h>

#include <optional>
#include <unordered_set>

namespace Quorvel::Metadata::Structural {

namespace {

using Types::UniversalLabel;

/// What the track says that it carries, or null.
UniversalLabel const* dataDefinitionOf(Track const* track)
{
    Sequence const* const sequence = track ? track->sequence() : nullptr;
    return sequence ? sequence->dataDefinition() : nullptr;
}

template <typename Condition>
void appendTimelineTracks(GenericPackage const& package, std::list<TimelineTrack*>& tracks, Condition condition)
{
    unsigned int const count = package.tracksCount();
    for (unsigned int i = 0; i < count; ++i)
        if (auto* const track = dynamic_cast<TimelineTrack*>(package.track(i)); track && condition(track))
            tracks.push_back(track);
}

} // namespace

// Tracks

bool isEssenceDataDefinition(UniversalLabel const& label)
{
    return label == DataDefinitionULs::picture() || label == DataDefinitionULs::audio() ||
           label == DataDefinitionULs::data();
}

bool isTimecodeDataDefinition(UniversalLabel const& label)
{
    return label == DataDefinitionULs::timecode12MInactive() || label == DataDefinitionULs::timecode12MActive() ||
           label == DataDefinitionULs::timecode309M();
}

bool isEssenceTrack(Track const* track)
{
    UniversalLabel const* const definition = dataDefinitionOf(track);
    return definition && isEssenceDataDefinition(*definition);
}

bool isTimeCodeTrack(Track const* track)
{
    UniversalLabel const* const definition = dataDefinitionOf(track);
    return definition && isTimecodeDataDefinition(*definition);
}

void getAllTimelineTracks(GenericPackage const& package, std::list<TimelineTrack*>& tracks)
{
    appendTimelineTracks(package, tracks, [](Track const*) { return true; });
}

void getAllEssenceTracks(GenericPackage const& package, std::list<TimelineTrack*>& tracks)
{
    appendTimelineTracks(package, tracks, isEssenceTrack);
}

TimelineTrack* getTimecodeTrack(GenericPackage const& package)
{
    std::list<TimelineTrack*> tracks;
    appendTimelineTracks(package, tracks, isTimeCodeTrack);
    return tracks.empty() ? nullptr : tracks.front();
}

// Descriptors

namespace {

bool describesTrack(FileDescriptor const& descriptor, unsigned int trackID, bool isOnlyTrack)
{
    Types::UInt32 const* const linkedTrack = descriptor.linkedTrack();
    return linkedTrack ? linkedTrack->value() == trackID : isOnlyTrack;
}

bool isOfKind(FileDescriptor const& descriptor, UniversalLabel const& dataDefinition)
{
    if (dataDefinition == DataDefinitionULs::audio())
        return dynamic_cast<GenericSoundEssenceDescriptor const*>(&descriptor);
    return dataDefinition == DataDefinitionULs::picture() &&
           dynamic_cast<GenericPictureEssenceDescriptor const*>(&descriptor);
}

/// The descriptor itself or the one in it that is of the kind; null when there is none, or more than one.
FileDescriptor const* onlyDescriptorOfKind(
    FileDescriptor const* descriptor, UniversalLabel const& dataDefinition, EnteredDescriptors& entered)
{
    if (!descriptor || isOfKind(*descriptor, dataDefinition))
        return descriptor;
    auto const* const multiple = dynamic_cast<MultipleDescriptor const*>(descriptor);
    if (!multiple || !entered.enter(*multiple))
        return nullptr;
    FileDescriptor const* only = nullptr;
    for (unsigned int i = 0; i < multiple->subDescriptorsCount(); ++i) {
        auto const* const found = onlyDescriptorOfKind(multiple->subDescriptor(i), dataDefinition, entered);
        if (found && only)
            return nullptr;
        if (found)
            only = found;
    }
    return only;
}

using SearchedDescriptors = std::unordered_set<FileDescriptor const*>;

/// Whether the descriptor or one in it has locators. Each is searched only once, as a damaged file may refer to it
/// again and again. The locators of a MultipleDescriptor itself do not count.
bool hasLocators(GenericDescriptor const* descriptor, SearchedDescriptors& searched)
{
    std::vector<GenericDescriptor const*> pending{descriptor};
    while (!pending.empty()) {
        auto const* const file = dynamic_cast<FileDescriptor const*>(pending.back());
        pending.pop_back();
        if (!file || !searched.insert(file).second)
            continue;
        auto const* const multiple = dynamic_cast<MultipleDescriptor const*>(file);
        if (!multiple && file->locatorsCount() != 0)
            return true;
        for (unsigned int i = 0; multiple && i < multiple->subDescriptorsCount(); ++i)
            pending.push_back(multiple->subDescriptor(i));
    }
    return false;
}

ContentStorage& existingContentStorage(PartitionMetadata const& metadata)
{
    ContentStorage* const storage = existingPreface(metadata).contentStorage();
    QUORVEL_ENFORCE(InvalidFormat, storage, "contentStorage != 0", "Preface has no ContentStorage");
    return *storage;
}

/// Whether partitions of this file hold the essence of the package.
bool isInFile(ContentStorage const& storage, SourcePackage const& package)
{
    QUORVEL_ENFORCE(InvalidFormat, package.packageUID(), "package.packageUID () != 0", "Package has no packageUID");
    EssenceContainerData const* const data = storage.essenceContainerData(*package.packageUID());
    return data && data->bodySID() && data->bodySID()->value() != 0;
}

} // namespace

FileDescriptor* fileDescriptorForTrack(SourcePackage const& package, unsigned int trackID)
{
    bool const isOnlyTrack = package.tracksCount() == 1;
    GenericDescriptor* const descriptor = package.descriptor();
    if (auto const* const multiple = dynamic_cast<MultipleDescriptor const*>(descriptor)) {
        for (unsigned int i = 0; i < multiple->subDescriptorsCount(); ++i) {
            FileDescriptor* const candidate = multiple->subDescriptor(i);
            if (candidate && describesTrack(*candidate, trackID, isOnlyTrack))
                return candidate;
        }
        return nullptr;
    }
    auto* const file = dynamic_cast<FileDescriptor*>(descriptor);
    return file && describesTrack(*file, trackID, isOnlyTrack) ? file : nullptr;
}

UniversalLabel const* essenceULOfTrack(SourcePackage const& package, TimelineTrack const* track)
{
    Types::UInt32 const* const trackID = track ? track->trackID() : nullptr;
    if (!trackID)
        return nullptr;
    if (FileDescriptor const* const descriptor = fileDescriptorForTrack(package, trackID->value()))
        return descriptor->essenceContainer();
    UniversalLabel const* const dataDefinition = dataDefinitionOf(track);
    if (!dataDefinition)
        return nullptr;
    EnteredDescriptors entered;
    FileDescriptor const* const only =
        onlyDescriptorOfKind(dynamic_cast<FileDescriptor*>(package.descriptor()), *dataDefinition, entered);
    return only ? only->essenceContainer() : nullptr;
}

bool isExternalEssence(PartitionMetadata const& metadata, SourcePackage const& package)
{
    SearchedDescriptors searched;
    return hasLocators(package.descriptor(), searched) && !isInFile(existingContentStorage(metadata), package);
}

bool hasExternalEssence(PartitionMetadata const& metadata)
{
    ContentStorage const& storage = existingContentStorage(metadata);
    SearchedDescriptors searched;
    for (unsigned int i = 0; i < storage.packagesCount(); ++i) {
        auto const* const package = dynamic_cast<SourcePackage const*>(storage.package(i));
        if (package && hasLocators(package->descriptor(), searched) && !isInFile(storage, *package))
            return true;
    }
    return false;
}

// Time

namespace {

using Seconds = Templates::Rational<long long>;

constexpr Seconds UNKNOWN_DURATION(-1);

struct Bounds {
    Seconds start;
    Seconds end;
};

/// The result of a calculation with numbers from a file, or nothing when it is out of range.
template <typename Calculation>
auto inRange(Calculation calculate) -> std::optional<decltype(calculate())>
{
    try {
        return calculate();
    } catch (Exceptions::InvalidValue const&) {
        return std::nullopt;
    }
}

/// Nothing when the track has none, or one that is no rate.
std::optional<Seconds> editRateOf(TimelineTrack const& track)
{
    Types::Rational const* const rate = track.editRate();
    if (!rate || rate->isUndefined() || rate->numerator() == 0)
        return std::nullopt;
    return Seconds(rate->value());
}

std::optional<Bounds> boundsOf(TimelineTrack const& track)
{
    Sequence const* const sequence = track.sequence();
    Types::Length const* const duration = sequence ? sequence->duration() : nullptr;
    Types::Position const* const origin = track.origin();
    auto const rate = editRateOf(track);
    if (!duration || duration->value() == -1 || !origin || !rate)
        return std::nullopt;
    return inRange([&] {
        Seconds const start = Seconds(origin->value()) / *rate;
        return Bounds{start, start + Seconds(duration->value()) / *rate};
    });
}

long long roundUp(Seconds const& value)
{
    return value.numerator() / value.denominator() + (value.numerator() % value.denominator() > 0);
}

/// The edit rate in whole frames per second; 0 when no time code has that rate.
std::uint8_t frameRateOf(TimelineTrack const& track)
{
    auto const rate = editRateOf(track);
    long long const frames = rate ? roundUp(*rate) : 0;
    return frames > 0 && frames <= 255 ? static_cast<std::uint8_t>(frames) : 0;
}

} // namespace

bool trackBoundsInSeconds(TimelineTrack const* track, Seconds& start, Seconds& end)
{
    auto const bounds = track ? boundsOf(*track) : std::nullopt;
    if (!bounds)
        return false;
    start = bounds->start;
    end = bounds->end;
    return true;
}

Seconds packageDurationInSeconds(GenericPackage const& package)
{
    std::list<TimelineTrack*> tracks;
    getAllEssenceTracks(package, tracks);
    std::optional<Bounds> all;
    for (TimelineTrack const* const track : tracks) {
        auto const bounds = boundsOf(*track);
        if (!bounds)
            return UNKNOWN_DURATION;
        all = all ? Bounds{std::min(all->start, bounds->start), std::max(all->end, bounds->end)} : *bounds;
    }
    return all ? inRange([&] { return all->end - all->start; }).value_or(UNKNOWN_DURATION) : UNKNOWN_DURATION;
}

Utils::TimeCode packageDurationAsTimeCode(GenericPackage const& package)
{
    TimelineTrack const* const track = getTimecodeTrack(package);
    std::uint8_t const frameRate = track ? frameRateOf(*track) : 0;
    Seconds const duration = frameRate ? packageDurationInSeconds(package) : UNKNOWN_DURATION;
    if (duration == UNKNOWN_DURATION)
        return {};
    auto const frames = inRange([&] { return roundUp(duration * *editRateOf(*track)); });
    return frames ? Utils::TimeCode(frameRate, *frames, isDropFrame(track)) : Utils::TimeCode();
}

Utils::TimeCode startTimecode(GenericPackage const& package)
{
    TimelineTrack const* const track = getTimecodeTrack(package);
    std::uint8_t const frameRate = track ? frameRateOf(*track) : 0;
    if (!frameRate || track->sequence()->structuralComponentsCount() == 0)
        return {};
    auto const* const component = dynamic_cast<TimecodeComponent const*>(track->sequence()->structuralComponent(0));
    Types::Position const* const start = component ? component->startTimecode() : nullptr;
    return start ? Utils::TimeCode(frameRate, start->value(), isDropFrame(track)) : Utils::TimeCode();
}

bool isDropFrame(TimelineTrack const* track)
{
    Sequence const* const sequence = track ? track->sequence() : nullptr;
    QUORVEL_ENFORCE(InvalidFormat, sequence, "seq != 0", "Timecode track has no sequence");
    QUORVEL_ENFORCE(InvalidFormat, sequence->structuralComponentsCount() != 0, "count != 0",
        "Timecode track has no timecode components");
    StructuralComponent const* const component = sequence->structuralComponent(0);
    QUORVEL_ENFORCE(InvalidFormat, component, "component != 0", "Timecode track has no timecode components");
    auto const* const timecode = dynamic_cast<TimecodeComponent const*>(component);
    QUORVEL_ENFORCE(InvalidFormat, timecode, "tc != 0", "Timecode component has invalid type");
    Types::Boolean const* const dropFrame = timecode->dropFrame();
    QUORVEL_ENFORCE(InvalidFormat, dropFrame, "b != 0", "Timecode component does not have the 'dropFrame' element");
    return dropFrame->value();
}

// Building

TimelineTrack* createTimelineTrack(PartitionMetadata& metadata, GenericPackage& package,
    UniversalLabel const& dataDefinition, unsigned int trackID, unsigned int trackNumber, Types::Position origin,
    Templates::Rational<int> editRate, long long duration)
{
    Types::UInt32 const id(trackID);
    Types::UInt32 const number(trackNumber);
    Types::Rational const rate(editRate);
    Types::Length const length(duration);

    NewSets sets(metadata);
    try {
        auto& track = sets.create<TimelineTrack>(StructuralMetadataKeys::timelineTrack());
        track.trackID(&id);
        track.trackNumber(&number);
        track.editRate(&rate);
        track.origin(&origin);
        auto& sequence = sets.create<Sequence>(StructuralMetadataKeys::sequence());
        sequence.dataDefinition(&dataDefinition);
        sequence.duration(&length);
        track.sequence(&sequence);
        package.addTrack(package.tracksCount(), &track);
        sets.keep();
        return &track;
    } catch (Exceptions::InvalidChange const&) {
        return nullptr;
    }
}

SourceClip* addSourceClip(PartitionMetadata& metadata, Sequence* sequence, UniversalLabel const& dataDefinition,
    unsigned long long startPosition, long long duration)
{
    Types::Position const start(static_cast<long long>(startPosition));
    Types::Length const length(duration);

    NewSets sets(metadata);
    auto& clip = sets.create<SourceClip>(StructuralMetadataKeys::sourceClip());
    clip.dataDefinition(&dataDefinition);
    clip.startPosition(&start);
    clip.duration(&length);
    clip.sourceTrack(nullptr);
    clip.sourcePackage(nullptr);
    sequence->addStructuralComponent(sequence->structuralComponentsCount(), &clip);
    sets.keep();
    return &clip;
}

} // namespace Quorvel::Metadata::Structural
