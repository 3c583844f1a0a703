/*
 * Lets a caller build descriptive metadata step by step: a track on the first material package,
 * segments on a track, a framework on a segment and then values in the framework. The creating
 * calls throw if the header metadata has not been set. They obtain their sets through NewSets and
 * call keep after linking them, so a call that throws earlier never gets to keep. Values are
 * wrapped in metadata types and go through store into the framework.
 */
#include <Quorvel/Metadata/DescriptiveMetadataHolder.h>

#include <Quorvel/KLV/Key.h>
#include <Quorvel/Metadata/Accessors.h>
#include <Quorvel/Metadata/DescriptiveTracks.h>
#include <Quorvel/Metadata/NewSets.h>
#include <Quorvel/Metadata/Structural/Children.h>
#include <Quorvel/Metadata/Structural/DMSegment.h>
#include <Quorvel/Metadata/Structural/MaterialPackage.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Types/Values.h>

namespace Quorvel::Metadata {

using namespace Structural;
using Types::UniversalLabel;

namespace {

// Serves as edit rate for tracks that are not static, since the caller passes none.
constexpr Templates::Rational<int> UNKNOWN_RATE(0);

template <typename T>
T* notNull(T* argument)
{
    if (!argument)
        QUORVEL_THROW(InvalidValue, "A track, a segment, a framework or a text is null.");
    return argument;
}

void store(MetadataSet* framework, UniversalLabel const& label, Types::SimpleDataType const& value)
{
    setValue(*notNull(framework), label, &value);
}

} // namespace

PartitionMetadata& DescriptiveMetadataHolder::existingMetadata() const
{
    if (!metadata_)
        QUORVEL_THROW(OperationNotAllowed, "The header metadata must be given with setMetadata first.");
    return *metadata_;
}

Track* DescriptiveMetadataHolder::createDescriptiveMetadataTrack(wchar_t const* name, DescriptiveTracksType type)
{
    auto const packages = packagesOf<MaterialPackage>(existingMetadata());
    // Without a material package there is nowhere to put the track, and the caller gets null
    // instead of an exception.
    if (packages.empty())
        return nullptr;
    NewSets sets(*metadata_);
    // No edit rate makes addDescriptiveTrack create a static track; any other type gets a timeline
    // track.
    auto const editRate = type == STATIC_TRACK ? std::nullopt : std::optional(UNKNOWN_RATE);
    Track& track = addDescriptiveTrack(sets, *packages.front(), name, editRate);
    sets.keep();
    // Recorded after keep, so a call that failed before takes up no index in getTrack.
    return tracks_.emplace_back(&track);
}

DMSegment* DescriptiveMetadataHolder::createSegment(unsigned long long start, unsigned long long duration, Track* track)
{
    NewSets sets(existingMetadata());
    DMSegment& segment = newSegment(sets, start, duration);
    // A null track throws here, before keep is reached, although the segment has already been
    // created.
    appendSegment(*notNull(track), segment);
    sets.keep();
    return &segment;
}

MetadataSet* DescriptiveMetadataHolder::createFramework(DMSegment* segment, UniversalLabel const& label)
{
    NewSets sets(existingMetadata());
    auto& framework = sets.create<MetadataSet>(KLV::Key(label.rawBuffer()));
    notNull(segment)->dmFramework(&framework);
    sets.keep();
    return &framework;
}

// Indices follow the order in which the tracks were recorded: with two tracks, 0 and 1 are valid
// and 2 throws.
Track* DescriptiveMetadataHolder::getTrack(unsigned int index) const
{
    if (index >= tracks_.size())
        QUORVEL_THROW(IndexOutOfBounds, L"There is no descriptive track " + std::to_wstring(index) + L".");
    return tracks_[index];
}

// The C++ type of the argument selects the overload and with it the stored type: 5 as unsigned
// short becomes a UInt16, 5 as unsigned int a UInt32.
void DescriptiveMetadataHolder::addValueToFramework(MetadataSet* framework, bool value, UniversalLabel const& label)
{
    store(framework, label, Types::Boolean(value));
}

void DescriptiveMetadataHolder::addValueToFramework(
    MetadataSet* framework, unsigned char value, UniversalLabel const& label)
{
    store(framework, label, Types::UInt8(value));
}

void DescriptiveMetadataHolder::addValueToFramework(
    MetadataSet* framework, unsigned short value, UniversalLabel const& label)
{
    store(framework, label, Types::UInt16(value));
}

void DescriptiveMetadataHolder::addValueToFramework(
    MetadataSet* framework, unsigned int value, UniversalLabel const& label)
{
    store(framework, label, Types::UInt32(value));
}

void DescriptiveMetadataHolder::addValueToFramework(
    MetadataSet* framework, unsigned long long value, UniversalLabel const& label)
{
    store(framework, label, Types::UInt64(value));
}

void DescriptiveMetadataHolder::addValueToFramework(
    MetadataSet* framework, wchar_t const* value, UniversalLabel const& label)
{
    store(framework, label, Types::UTF16String(notNull(value)));
}

void DescriptiveMetadataHolder::addValueToFramework(
    MetadataSet* framework, Templates::Rational<int> const& value, UniversalLabel const& label)
{
    store(framework, label, Types::Rational(value));
}

// Positions and lengths have methods of their own because an unsigned long long passed to
// addValueToFramework is stored as UInt64. The cast turns values above 9223372036854775807
// negative.
void DescriptiveMetadataHolder::addPositionToFramework(
    MetadataSet* framework, unsigned long long value, UniversalLabel const& label)
{
    store(framework, label, Types::Position(static_cast<long long>(value)));
}

void DescriptiveMetadataHolder::addLengthToFramework(
    MetadataSet* framework, unsigned long long value, UniversalLabel const& label)
{
    store(framework, label, Types::Length(static_cast<long long>(value)));
}

void DescriptiveMetadataHolder::addTimeStampToFramework(MetadataSet* framework, unsigned short year,
    unsigned char month, unsigned char day, unsigned char hour, unsigned char minute, unsigned char second,
    unsigned char mSec4, UniversalLabel const& label)
{
    store(framework, label, Types::Timestamp(year, month, day, hour, minute, second, mSec4));
}

} // namespace Quorvel::Metadata
