#pragma once

#include <Quorvel/Metadata/Structural/WAVEAudioEssenceDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// AES3AudioEssenceDescriptor describes sound that comes from an AES3 signal. The lists have an item for each channel,
/// or one for all.
class AES3AudioEssenceDescriptor : public WAVEAudioEssenceDescriptor {
public:
    AES3AudioEssenceDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    Types::UInt8 const* emphasis() const;
    void emphasis(Types::UInt8 const* value);

    /// Returns after how many samples the first channel status block begins.
    Types::UInt16 const* blockStartOffset() const;
    void blockStartOffset(Types::UInt16 const* value);

    Types::UInt8 const* auxBitsMode() const;
    void auxBitsMode(Types::UInt8 const* value);

    /// These properties tell how the channel status is stored, and hold its bytes when they are the same throughout.
    unsigned int channelStatusModeCount() const;
    Types::UInt8 const* channelStatusMode(unsigned int index) const;
    void addChannelStatusMode(unsigned int index, Types::UInt8 const& value);
    void removeChannelStatusMode(unsigned int index);
    unsigned int fixedChannelStatusDataCount() const;
    Types::DataStream const* fixedChannelStatusData(unsigned int index) const;
    void addFixedChannelStatusData(unsigned int index, Types::DataStream const& value);
    void removeFixedChannelStatusData(unsigned int index);

    /// These properties tell the same of the user data.
    unsigned int userDataModeCount() const;
    Types::UInt8 const* userDataMode(unsigned int index) const;
    void addUserDataMode(unsigned int index, Types::UInt8 const& value);
    void removeUserDataMode(unsigned int index);
    unsigned int fixedUserDataCount() const;
    Types::DataStream const* fixedUserData(unsigned int index) const;
    void addFixedUserData(unsigned int index, Types::DataStream const& value);
    void removeFixedUserData(unsigned int index);

    /// Returns the TrackID of the track with the timecode of the signal.
    Types::UInt32 const* linkedTimecodeTrackID() const;
    void linkedTimecodeTrackID(Types::UInt32 const* value);

    /// Returns the data stream number of the SMPTE ST 337 data that the signal carries.
    Types::UInt8 const* smpte337mDataStreamNumber() const;
    void smpte337mDataStreamNumber(Types::UInt8 const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
