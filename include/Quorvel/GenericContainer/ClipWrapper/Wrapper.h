#pragma once

#include <Quorvel/DataIO/BufferSliceSource.h>
#include <Quorvel/GenericContainer/EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/Source.h>

#include <memory>

namespace Quorvel::GenericContainer::ClipWrapper {

/// Builds a clip-wrapped generic container (SMPTE ST 379), in which the whole essence of each analyzer is one KLV. A
/// host adds the analyzers and calls `commit` once. The source that it gets outlives the wrapper.
///
/// With a `clipLength` of 0 the length of each KLV is patched in at the end, which needs a sink that can seek. Any
/// other value is written at once, and the source throws InvalidLength when the essence has more or fewer bytes.
/// It also does when essence that is indexed as constant in size changes its size, except for a short last unit.
///
/// With a `buffer`, the one KLV holds what the host writes into the buffer, such as a whole transport stream. The
/// analyzers then only describe and time the essence. The index table describes the content packages that they would
/// make, and not the bytes that are written.
///
/// The constructors throw InvalidValue for an edit rate that is not positive.
class Wrapper {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// `commit` will add a source package to the metadata. `essenceContainer` labels the essence as a whole where there
    /// are several elements, and may always be `Wrappings::multipleWrapping()`.
    Wrapper(Templates::SharedPtr<Metadata::PartitionMetadata> metadata, Types::UniversalLabel const& essenceContainer,
        Templates::Rational<int> const& editRate, Templates::SharedPtr<DataIO::BufferSliceSource> buffer,
        unsigned long long clipLength);
    /// The essence is already described by `package`, which gets no new sets, but its origins and durations. The host
    /// gives each of its tracks the TrackNumber of the element, which is the end of the element key. That leads readers
    /// to the essence.
    Wrapper(Metadata::Structural::SourcePackage* package, Types::UniversalLabel const& essenceContainer,
        Templates::Rational<int> const& editRate, Templates::SharedPtr<DataIO::BufferSliceSource> buffer,
        unsigned long long clipLength);
    ~Wrapper();

    /// Adds an element. The timecode comes from the analyzer that was added first. An index table can describe only one
    /// element, so a container with one takes a single analyzer.
    ///
    /// **The host first calls `wrappingScheme(2)` on the analyzer**, or 4 for AES3. Otherwise the label says frame
    /// wrapping, and other programs find a single edit unit. D-10 and ProRes have no clip wrapping.
    ///
    /// `temporalOffset` is the time in seconds at which the essence starts, at most one edit unit early or late. More
    /// throws OperationNotAllowed, but with `precharge` the whole edit units of a negative offset become precharge.
    /// Throws InvalidElement for a system analyzer, and IndexOutOfBounds for the 129th analyzer of a kind.
    void addAnalyzer(Templates::SharedPtr<EssenceAnalyzer> analyzer,
        Templates::Rational<long long> const& temporalOffset, bool precharge);
    /// Does the same with the last byte of the element key given, in which elements of one type must differ. From 128
    /// on the wrapper chooses one that is free. With a buffer they all have the number 0.
    void addAnalyzer(Templates::SharedPtr<EssenceAnalyzer> analyzer, unsigned char elementNumber,
        Templates::Rational<long long> const& temporalOffset, bool precharge);
    /// Names a source that is read, `readSize` bytes at a time, after the analyzers have ended, so that the rest of the
    /// input still flows into the buffer.
    void demultiplexerSource(Templates::SharedPtr<DataIO::SliceSource> source, unsigned int readSize);

    /// Sets the TrackID for the next analyzer. Returns false, and changes nothing, when that ID is taken or is no
    /// multiple of 256.
    bool nextBaseTrackID(unsigned int trackID);
    unsigned int nextBaseTrackID() const;
    /// Adds a demand on the KLV alignment grid, which is the least common multiple of all demands and of those of the
    /// analyzers. A demand of 0 switches the grid off for good.
    void kagSize(unsigned int size);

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

    /// Describes the essence in the header metadata, and returns the source of the clips. Throws InvalidFormat for
    /// essence that its analyzer cannot read, InvalidLength for one known length with several clips, AlreadySet for two
    /// elements of the same type and number, and InvalidState when it is called again.
    std::unique_ptr<Source> commit();

private:
    class Impl;
    std::unique_ptr<Impl> impl_;
};

} // namespace Quorvel::GenericContainer::ClipWrapper
