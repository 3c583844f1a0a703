#pragma once

#include <Quorvel/Templates/Rational.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <vector>

namespace Quorvel::KLV {
class Key;
}

namespace Quorvel::Metadata {
class PartitionMetadata;
}

namespace Quorvel::Metadata::Structural {
class FileDescriptor;
class MultipleDescriptor;
class Preface;
class Sequence;
class SourceClip;
class SourcePackage;
class TimelineTrack;
class Track;
} // namespace Quorvel::Metadata::Structural

namespace Quorvel::Types {
class UniversalLabel;
}

namespace Quorvel::GenericContainer {

/// The base of the metadata collectors. A collector makes the track and the descriptor of one analyzer's essence,
/// counts the edit units, and writes the durations at the end. All sets belong to the header metadata.
class MetadataBuilder {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Says where the essence is to be described.
    struct Setup {
        Metadata::PartitionMetadata& metadata;
        Metadata::Structural::SourcePackage* package;
        /// This is null when the essence is the only one of the package.
        Metadata::Structural::MultipleDescriptor* multipleDescriptor;
        unsigned int trackNumber;
        unsigned int trackID;
        /// Both durations are in seconds, and `duration` is -1 when it is not known.
        Templates::Rational<int> preChargeDuration;
        Templates::Rational<int> duration;
    };

    /// Throws NotFound for header metadata without a preface, and InvalidStructure without a package.
    explicit MetadataBuilder(Setup const& setup);
    MetadataBuilder(Metadata::PartitionMetadata& metadata, Metadata::Structural::SourcePackage* package,
        Metadata::Structural::MultipleDescriptor* multipleDescriptor, unsigned int trackNumber, unsigned int trackId,
        Templates::Rational<int> const& preChargeDuration, Templates::Rational<int> const& duration);
    MetadataBuilder(MetadataBuilder const&) = delete;
    MetadataBuilder& operator=(MetadataBuilder const&) = delete;
    virtual ~MetadataBuilder();

    /// Writes the durations of the attached descriptors and of the tracks. Later calls do nothing.
    virtual void finish();
    /// Returns how many of the counted samples make a second. By default they are the edit units of the track.
    virtual Templates::Rational<int> sampleRate() const { return editRate_; }
    virtual long long currentSampleCount() const { return sampleIndex_ + 1; }

    Metadata::PartitionMetadata& partitionMetadata() const { return setup_.metadata; }
    Metadata::Structural::SourcePackage* sourcePackage() const { return setup_.package; }
    unsigned int trackNumber() const { return setup_.trackNumber; }
    /// Returns the TrackID of the first track.
    unsigned int trackId() const { return setup_.trackID; }
    unsigned int nextTrackId() const { return trackId() + static_cast<unsigned int>(tracks_.size()); }
    bool noEssenceTracks() const { return tracks_.empty(); }

    /// Adds a timeline track with one source clip to the package. Throws InvalidStructure when the package refuses it.
    Metadata::Structural::Track* createEssenceTrack(
        Types::UniversalLabel const& dataDefinition, unsigned int trackNumber);
    /// Attaches the descriptor to the multiple descriptor if there is one, and else to the package.
    void setDescriptorToPackage(Metadata::Structural::FileDescriptor* descriptor);

    /// Returns null when the sequence does not end with a source clip.
    static Metadata::Structural::SourceClip* getLastSourceClip(Metadata::Structural::Sequence* sequence);
    static bool isEssenceSequence(Metadata::Structural::Sequence const& sequence);
    static bool isDescriptiveMetadataSequence(Metadata::Structural::Sequence const& sequence);

protected:
    /// Counts an edit unit of that many samples, unless the collector is finished. The first call also sets the edit
    /// rate and makes the track. It alone returns true, and the caller then makes the descriptor.
    bool countUnit(
        Types::UniversalLabel const& dataDefinition, Templates::Rational<int> const& editRate, long long samples = 1);

    /// Makes and attaches a descriptor with SampleRate and EssenceContainer, linked to the track that was made last.
    /// For sound, too, `sampleRate` is the edit rate, in which the duration of the descriptor counts. Throws
    /// InvalidMetadataSet when the key does not stand for a set of that class.
    template <typename Descriptor>
    Descriptor& createDescriptor(
        KLV::Key const& key, Types::UniversalLabel const& containerLabel, Templates::Rational<int> const& sampleRate)
    {
        auto const isOfClass = [](Metadata::Structural::FileDescriptor const* descriptor) {
            return dynamic_cast<Descriptor const*>(descriptor) != nullptr;
        };
        return static_cast<Descriptor&>(createFileDescriptor(key, containerLabel, sampleRate, isOfClass));
    }

    /// Gives the package a multiple descriptor unless it has one. The descriptors that follow are attached to that.
    void createMultipleDescriptorAsNeeded(
        Types::UniversalLabel const& containerLabel, Templates::Rational<int> const& sampleRate);

    /// Writes the durations of a track that ends with a source clip, as `finish` does for the essence tracks.
    void closeTrack(Metadata::Structural::TimelineTrack const& track, long long containerDuration) const;

    Setup const& setup() const { return setup_; }
    Metadata::Structural::Preface& preface() const { return preface_; }
    /// Returns the track that was made last, or null.
    Metadata::Structural::TimelineTrack* lastTrack() const { return tracks_.empty() ? nullptr : tracks_.back(); }

    /// This is the number of the last sample that was counted, from 0.
    long long sampleIndex_ = 0;
    /// New tracks get this edit rate, and all durations are written in it.
    Templates::Rational<int> editRate_ = 1;
    bool finished_ = false;

private:
    Metadata::Structural::FileDescriptor& createFileDescriptor(KLV::Key const& key,
        Types::UniversalLabel const& containerLabel, Templates::Rational<int> const& sampleRate,
        bool (*isOfClass)(Metadata::Structural::FileDescriptor const*));
    long long toEditUnits(Templates::Rational<int> const& seconds) const;
    long long containerDuration() const;

    Setup setup_;
    Metadata::Structural::Preface& preface_;
    std::vector<Metadata::Structural::FileDescriptor*> descriptors_;
    std::vector<Metadata::Structural::TimelineTrack*> tracks_;
};

} // namespace Quorvel::GenericContainer
