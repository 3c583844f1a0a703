#pragma once

#include <Quorvel/Metadata/Structural/GenericDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// Describes essence that is stored as a file or in one.
class FileDescriptor : public GenericDescriptor {
public:
    using GenericDescriptor::GenericDescriptor;
    FileDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// The TrackID of the track that has the essence. The setter takes it from the track; null, and a track without
    /// one, removes it.
    Types::UInt32 const* linkedTrack() const;
    void linkedTrack(Track const* track);

    /// How many units that can be accessed on their own the essence has per second.
    Types::Rational const* sampleRate() const;
    void sampleRate(Types::Rational const* value);

    /// In units of the sample rate.
    Types::Length const* containerDuration() const;
    void containerDuration(Types::Length const* value);

    /// The kind of container that the essence is in.
    Types::UniversalLabel const* essenceContainer() const;
    void essenceContainer(Types::UniversalLabel const* value);

    Types::UniversalLabel const* codec() const;
    void codec(Types::UniversalLabel const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
