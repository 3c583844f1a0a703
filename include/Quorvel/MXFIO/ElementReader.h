#pragma once

#include <Quorvel/IndexTables/IndexEntry.h>
#include <Quorvel/KLV/Packet.h>
#include <Quorvel/Types/Rational.h>

#include <memory>

namespace Quorvel::Metadata::Structural {
class FileDescriptor;
}

namespace Quorvel::MXFIO {

/// An element reader delivers a range of one track of one essence container, edit unit by edit unit, in the order in
/// which they are stored. Unless said otherwise, numbers count edit units of that track from the start of the range.
///
/// The readers of one container may be called in any order, but by one thread at a time.
class ElementReader {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// This is one piece of essence with what is known about it.
    struct EditUnit {
        /// This is null when nothing was delivered. Its value is read from the source only on demand, and must be read
        /// before the next call on any reader of that source. In a file that is cut short it may end too early.
        std::unique_ptr<KLV::Packet> packet;
        /// The packet holds this many edit units of the track.
        std::uint32_t duration = 0;
        /// This many of them lie before the position that was sought. They are needed for decoding only. PCM does not
        /// need them, so a host drops as many edit units from the start of the packet.
        std::uint32_t precharge = 0;
        /// This many of them lie behind the end of the range. A host drops those of PCM too.
        std::uint32_t rollout = 0;
        /// The three counts are rounded. Where packets do not begin and end with edit units, the packet plays this much
        /// less than they say, or more when this is negative.
        Templates::Rational<long long> excess;
        /// There is a precharge or a rollout.
        bool trimmed = false;
        /// The packet is displayed this many edit units after the position that was sought. Where the index does not
        /// tell the display order, pictures count as they are stored: in some H.264 files, and in the last seconds of a
        /// file that grows or was cut short.
        long long position = 0;

        /// These come from the index entry, and keep their initial values without one.
        signed char temporalOffset = 0;
        std::uint8_t flags = IndexTables::IndexEntry::RANDOM_ACCESS;
        signed char keyFrameOffset = 0;
        /// This is the place of the picture in its GOP in display order, or 0xFFFF when the index does not tell.
        std::uint16_t displayGopPosition = 0;
        bool closedGop = true;
        /// The element is presented this many seconds later than its content package. When this is negative, as with
        /// compressed sound, it counts from the end of the edit unit `position`, but in clip wrapping always from the
        /// start.
        Templates::Rational<long long> posTableOffset;

        void reset() { *this = EditUnit(); }
    };

    virtual ~ElementReader() = default;

    /// Returns the descriptor of the essence, or null.
    virtual Metadata::Structural::FileDescriptor* descriptor() const = 0;
    /// Returns the position of the element in the content package.
    virtual std::uint32_t elementPosition() const = 0;
    virtual std::uint32_t trackNumber() const = 0;
    virtual Types::Rational editRate() const = 0;
    /// Returns where the range starts on the track.
    virtual long long startPosition() const = 0;
    /// Returns the length of the range, or -1 when it is unknown.
    virtual long long duration() const = 0;
    /// Tells whether the index says that edit units are stored in another order than they are displayed.
    virtual bool temporalReordering() const = 0;
    /// Tells whether an edit unit may need others to be decoded.
    virtual bool hasFramePrediction() const = 0;
    /// True makes the reader go on beyond the end of the range, until the container ends.
    virtual void readRollout(bool read) = 0;

    /// Fills in the next edit unit, whose packet is null at the end. At most `maxSkip` bytes that are no KLV packet are
    /// passed over; more throw KeyNotFound. On a source that grows, it waits for the next key.
    virtual void nextEditUnit(std::uint64_t maxSkip, EditUnit& editUnit) = 0;

    /// Goes to the start of the range, and its precharge.
    virtual void rewind() = 0;
    /// Goes to where the edit unit is stored. The seeks return false for one that cannot be found. Without an index
    /// they go by the average size of an edit unit, and are approximate. A negative one is in the file's precharge.
    virtual bool seek(long long editUnit) = 0;
    /// Goes to where decoding must start to display the edit unit.
    virtual bool seekToRandomAccessPoint(long long editUnit) = 0;
    /// Goes to a stored position that counts from the start of the container. Positions go on counting as before.
    virtual bool seekToAbsolutePoint(long long trackEditUnit) = 0;
    /// Returns where the last packet is displayed, counted so that the range starts at the track's origin.
    virtual long long editUnit() const = 0;
    /// Returns the most bytes that an edit unit takes, or 0 when the index does not tell.
    virtual std::uint32_t maximumEditUnitSize() const = 0;

    /// Each packet lasts one edit unit of this rate.
    virtual Templates::Rational<int> masterEditRate() const = 0;
    /// Returns false when the wrapping leaves no choice. Otherwise a rate that is not positive throws InvalidValue.
    virtual bool masterEditRate(Templates::Rational<int> const& rate) = 0;
    virtual bool isCustomWrapped() const = 0;
    /// Returns the position that was sought.
    virtual long long seekPosition() const = 0;
};

} // namespace Quorvel::MXFIO
