#pragma once

#include <Quorvel/Metadata/Structural/GenericDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// FileDescriptor describes essence that is stored as a file or in one.
class FileDescriptor : public GenericDescriptor {
public:
    using GenericDescriptor::GenericDescriptor;
    FileDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns the TrackID of the track that has the essence. The setter takes it from the track; null, and a track
    /// without one, removes it.
    Types::UInt32 const* linkedTrack() const;
    void linkedTrack(Track const* track);

    /// Returns the rate of the essence's smallest accessible units, such as frames or samples, per second.
    Types::Rational const* sampleRate() const;
    void sampleRate(Types::Rational const* value);

    /// Returns the duration of the essence container, in units of the sample rate.
    Types::Length const* containerDuration() const;
    void containerDuration(Types::Length const* value);

    /// Returns the label of the essence container and its wrapping.
    Types::UniversalLabel const* essenceContainer() const;
    void essenceContainer(Types::UniversalLabel const* value);

    Types::UniversalLabel const* codec() const;
    void codec(Types::UniversalLabel const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
