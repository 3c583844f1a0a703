#pragma once

#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/Essence/MPEG/AVC/SyntaxElements.h>
#include <Quorvel/Templates/SharedPtr.h>

#include <vector>

namespace Quorvel::Essence::MPEG::AVC {

struct SequenceParameterSet;
struct SliceHeader;
struct VUIParameters;

/// The parsed payload of an SEI message.
class AbstractSEIPayloadMessage {
public:
    /// The values are the standard's payload type numbers. Those above STEREO_VIDEO_INFO are refused.
    enum SEIPayloadType : std::uint32_t {
        BUFFERING_PERIOD = 0,
        PIC_TIMING = 1,
        FILLER_PAYLOAD = 3,
        USER_DATA_REGISTERED_ITU_T_T35 = 4,
        USER_DATA_UNREGISTERED = 5,
        RECOVERY_POINT = 6,
        STEREO_VIDEO_INFO = 21,
    };

    virtual ~AbstractSEIPayloadMessage() = default;

    virtual void load(DataIO::BitSliceReader& reader, std::uint64_t payloadSize, VUIParameters* vui) = 0;
    virtual SEIPayloadType messageType() const = 0;
    /// Throws InvalidFormat when the message contradicts the picture to which it belongs.
    virtual void validate(
        VUIParameters const* vui, SliceHeader const* sliceHeader, SequenceParameterSet const& sps) const = 0;
};

struct SEIPayload {
    /// Parses the payload, if it is picture timing, and leaves the reader at its end, also when the parse fails. The
    /// bytes that were consumed go to `rawBytes`, except for the last few, which the reader's next readCache delivers.
    void load(DataIO::BitSliceReader& reader, DataIO::Chain& rawBytes, AbstractSEIPayloadMessage::SEIPayloadType type,
        std::uint64_t payloadSize, VUIParameters* vui);

    /// This is empty for a payload that was passed over.
    Templates::SharedPtr<AbstractSEIPayloadMessage> message;
};

/// One SEI message (clause 7.3.2.3.1).
struct SEIMessage {
    void load(DataIO::BitSliceReader& reader, DataIO::Chain& rawBytes, VUIParameters* vui);

    AbstractSEIPayloadMessage::SEIPayloadType type{};
    std::uint64_t payloadType = 0;
    std::uint64_t payloadSize = 0;
    SEIPayload payload;
};

/// The messages of an SEI NAL unit (clause 7.3.2.3). The chain holds the bytes from which they were loaded; the
/// trailing bits stay in the reader.
struct SupplementalEnhancementInformation : DataIO::Chain {
    /// Without `vui`, picture timing messages are left empty.
    void load(DataIO::BitSliceReader& reader, VUIParameters* vui);
    /// Validates every parsed message against the picture to which it belongs.
    void validate(VUIParameters const* vui, SliceHeader const* sliceHeader, SequenceParameterSet const& sps) const;

    std::vector<SEIMessage> messages;
};

} // namespace Quorvel::Essence::MPEG::AVC
