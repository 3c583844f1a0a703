#pragma once

#include <Quorvel/GenericContainer/EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/Source.h>

#include <cstdint>
#include <memory>

namespace Quorvel::Types {
class UMID32;
}

namespace Quorvel::GenericContainer::Multiplexer {

/// Builds a frame-wrapped generic container (SMPTE ST 379) from essence analyzers. A host adds the analyzers, chooses
/// the padding, and calls `commit` once. The source that it gets goes to a file writer and outlives the multiplexer.
///
/// The constructors throw InvalidValue for a package rate that is not positive.
class Mux {
public:
    QUORVEL_CLASS_ALLOCATION;

    enum PaddingType : std::uint32_t { PAD_TO_ELEMENT = 0, PAD_TO_ITEM = 1, PAD_TO_EDIT_UNIT = 2 };

    /// `commit` will add a source package to the metadata, with a copy of `packageUID` or, for null, a new UMID. The
    /// analyzers' tracks get the IDs from `firstTrackID` on, in steps of `trackIDStep`. `essenceContainer` labels the
    /// essence as a whole where there are several elements, and may always be `Wrappings::multipleWrapping()`.
    Mux(Templates::SharedPtr<Metadata::PartitionMetadata> metadata, Types::UniversalLabel const& essenceContainer,
        Templates::Rational<int> const& packageRate, Types::UMID32 const* packageUID, unsigned int timecodeTrackNumber,
        unsigned int timecodeTrackID, unsigned int firstTrackID, unsigned int trackIDStep);
    /// The essence is already described by `package`, which gets no new sets, but its origins and durations. The host
    /// gives each of its tracks the TrackNumber of the element, which is the end of the element key. That leads readers
    /// to the essence.
    Mux(Metadata::Structural::SourcePackage* package, Types::UniversalLabel const& essenceContainer,
        Templates::Rational<int> const& packageRate);
    ~Mux();

    /// Adds the next element of the analyzer's item. The timecode comes from the system analyzer, or else from the
    /// analyzer that was added first.
    ///
    /// With `pad`, an element of variable size is filled up to the analyzer's bounded size.
    ///
    /// `temporalOffset` is the time in seconds at which the essence starts, at most one edit unit early or late. More
    /// throws OperationNotAllowed, but with `precharge` the whole edit units of a negative offset become precharge.
    /// Essence that was cut within a GOP needs it on every track: one without has empty elements there.
    ///
    /// Throws AlreadySet for a second system analyzer, IndexOutOfBounds for the 129th analyzer of a kind, and
    /// InvalidFormat for a second VBI or ANC analyzer.
    void addAnalyzer(Templates::SharedPtr<EssenceAnalyzer> analyzer, bool pad,
        Templates::Rational<long long> const& temporalOffset, bool precharge);
    /// Does the same with the last byte of the element key given, in which elements of one type must differ. From 128
    /// on the multiplexer chooses one that is free.
    void addAnalyzer(Templates::SharedPtr<EssenceAnalyzer> analyzer, bool pad,
        Templates::Rational<long long> const& temporalOffset, unsigned char elementNumber, bool precharge);

    /// Sets the TrackID for the next analyzer. Returns false, and changes nothing, when that ID is taken.
    bool nextBaseTrackID(unsigned int trackID);
    unsigned int nextBaseTrackID() const;
    /// With true the items follow the order in which their first analyzers were added, and not the order compound,
    /// picture, sound, data. The system item is always the first.
    void useAnalyzerInputOrderToSortContainer(bool useInputOrder);
    bool useAnalyzerInputOrderToSortContainer() const;
    /// With true the container goes on until the longest essence ends, and not only until the shortest does. Sound that
    /// starts a fraction of an edit unit late and ends within the last picture needs it, or loses its last short unit.
    ///
    /// All tracks still get the duration of the shortest, and players may stop there. A host that wants the rest played
    /// sets the durations of the sequences and clips in the source package itself, before the last `update` of the
    /// builder.
    void multiplexAllEssence(bool all);

    /// Adds a demand on the KLV alignment grid, which is the least common multiple of all demands and of those of the
    /// analyzers. A demand of 0 switches the grid off for good.
    void kagSize(unsigned int size);

    // The padding is chosen after the analyzers are added, and throws NotImplemented when the analyzers of one item
    // desire different BER sizes. The limits are in bytes, and are rounded up to the grid. They must leave 20 bytes for
    // a fill item behind the largest essence. Under a limit, VBI and ANC data that varies needs no bounded size, and a
    // host sets none unless it is the last element there.

    /// Aligns each element to the grid. This is the default.
    void paddToElement();
    /// Fills each item up to its limit, unless that is 0 or less.
    void paddToItem(int systemLimit, int compoundLimit, int pictureLimit, int soundLimit, int dataLimit);
    /// Fills each content package up to the limit.
    void paddToEditUnit(unsigned int limit);
    PaddingType paddingType() const;
    /// Has no effect: the segment type that is given to the file writer says whether fill items are indexed.
    void indexFillPackets(bool index);

    /// Gives the start timecode for essence that has none, or with `overrideEssence` for any essence. It is that of the
    /// first stored edit unit, so position 0 is later by the precharge.
    ///
    /// At 48, 50 and 60 frames per second `frames` counts pairs, as in `Utils::TimeCode`. A value that stands for no
    /// frame becomes 0. At 30000/1001 and 60000/1001 the timecode drops frames, unless it exists only without that, as
    /// 10:01:00:00 does. A host that wants another count corrects DropFrame and StartTimecode of the package's
    /// TimecodeComponent behind `commit`.
    void defaultStartTimecode(
        bool overrideEssence, unsigned char hours, unsigned char minutes, unsigned char seconds, unsigned char frames);
    /// With true the timecode runs on evenly where that of the essence jumps. Otherwise each jump starts a new timecode
    /// component, which takes 111 bytes of the space that the file writer leaves the header metadata to grow. Joined
    /// streams and DV with many recordings have many jumps.
    ///
    /// But a timecode that stands still for three frames, or jumps back by two, counts as constant: its track then gets
    /// no duration and follows no later jump, and the header metadata stays incomplete. With true that cannot happen.
    /// Streams whose GOP headers all have the same timecode need it, and so do joined ones that start with the same.
    void suppressTimecodeDiscontinuities(bool suppress);
    /// With false the package gets no timecode track.
    void generateTimecodeTrack(bool generate);

    /// Describes the essence in the header metadata, and returns the source of the content packages. Throws
    /// InvalidFormat for essence that its analyzer cannot read, or that cannot be reordered within this container,
    /// AlreadySet for two elements of the same type and number, and InvalidState when it is called again.
    std::unique_ptr<Source> commit();

private:
    class Impl;
    std::unique_ptr<Impl> impl_;
};

} // namespace Quorvel::GenericContainer::Multiplexer
