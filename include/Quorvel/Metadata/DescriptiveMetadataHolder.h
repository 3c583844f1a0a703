#pragma once

#include <Quorvel/Templates/Rational.h>
#include <Quorvel/Templates/SharedPtr.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>
#include <utility>
#include <vector>

namespace Quorvel::Types {
class UniversalLabel;
}

namespace Quorvel::Metadata::Structural {
class DMSegment;
class Track;
} // namespace Quorvel::Metadata::Structural

namespace Quorvel::Metadata {

class MetadataSet;
class PartitionMetadata;

/// Any other value asks for a timeline track too.
enum DescriptiveTracksType : std::uint32_t { STATIC_TRACK = 0, TIMELINE_TRACK = 1 };

/// Makes descriptive tracks, segments and frameworks in header metadata, and fills the frameworks. All sets belong to
/// the header metadata. What makes a set throws OperationNotAllowed before `setMetadata`, and a null argument throws
/// InvalidValue.
class DescriptiveMetadataHolder {
public:
    QUORVEL_CLASS_ALLOCATION;

    void setMetadata(Templates::SharedPtr<PartitionMetadata> metadata) { metadata_ = std::move(metadata); }
    Templates::SharedPtr<PartitionMetadata> getMetadata() const { return metadata_; }

    /// Adds a track with an empty sequence to the end of the first material package, or returns null when there is no
    /// such package. The track's position, counted from 1, is its TrackNumber, and its TrackID unless that is taken. A
    /// timeline track has the EditRate 0/1 and its sequence no duration, both of which the host sets.
    Structural::Track* createDescriptiveMetadataTrack(wchar_t const* name, DescriptiveTracksType type);

    /// Adds a segment to the end of the track. The start and the duration count edit units, and are 0 on a static
    /// track.
    ///
    /// On a timeline track segments follow one another, whatever their start: each begins where the one before it ends.
    /// So the host puts a `Filler` with the duration of the gap before every segment that begins later.
    /// `AS11Creator` and `MetadataAS11Helper` do all of that on tracks named "AS_11_Segmentation", and only there.
    Structural::DMSegment* createSegment(
        unsigned long long start, unsigned long long duration, Structural::Track* track);

    /// Makes an empty set with that key the framework of the segment. Throws NotFound when the dictionary lacks it. The
    /// host lists the framework's scheme in the Preface, with `appendDMScheme`.
    MetadataSet* createFramework(Structural::DMSegment* segment, Types::UniversalLabel const& label);

    /// These give the tracks that this holder has made. An index from the count on throws IndexOutOfBounds.
    unsigned int getTrackCount() const { return static_cast<unsigned int>(tracks_.size()); }
    Structural::Track* getTrack(unsigned int index) const;

    // These set one property. They throw NotFound when the framework does not have it, and InvalidChange when the
    // dictionary gives it another type than that of the value, which the message names. In AS-11, texts and languages
    // are a `wchar_t const*`, kinds an `unsigned char`, and years and part numbers an `unsigned short`. Values of other
    // types, such as the ISO7String of a DMS-1 language, go to `SimpleElement::set` of the element that
    // `MetadataSet::find` returns.

    void addValueToFramework(MetadataSet* framework, bool value, Types::UniversalLabel const& label);
    void addValueToFramework(MetadataSet* framework, unsigned char value, Types::UniversalLabel const& label);
    void addValueToFramework(MetadataSet* framework, unsigned short value, Types::UniversalLabel const& label);
    void addValueToFramework(MetadataSet* framework, unsigned int value, Types::UniversalLabel const& label);
    void addValueToFramework(MetadataSet* framework, unsigned long long value, Types::UniversalLabel const& label);
    void addValueToFramework(MetadataSet* framework, wchar_t const* value, Types::UniversalLabel const& label);
    void addValueToFramework(
        MetadataSet* framework, Templates::Rational<int> const& value, Types::UniversalLabel const& label);
    void addPositionToFramework(MetadataSet* framework, unsigned long long value, Types::UniversalLabel const& label);
    void addLengthToFramework(MetadataSet* framework, unsigned long long value, Types::UniversalLabel const& label);
    /// `mSec4` counts steps of 4 milliseconds.
    void addTimeStampToFramework(MetadataSet* framework, unsigned short year, unsigned char month, unsigned char day,
        unsigned char hour, unsigned char minute, unsigned char second, unsigned char mSec4,
        Types::UniversalLabel const& label);

protected:
    /// Throws OperationNotAllowed before `setMetadata`.
    PartitionMetadata& existingMetadata() const;

private:
    Templates::SharedPtr<PartitionMetadata> metadata_;
    std::vector<Structural::Track*> tracks_;
};

} // namespace Quorvel::Metadata
