#pragma once

#include <Quorvel/GenericContainer/EditUnit.h>
#include <Quorvel/KLV/Key.h>
#include <Quorvel/Types/UniversalLabel.h>
#include <Quorvel/Utils/ClassAllocation.h>

namespace Quorvel::Metadata {
class PartitionMetadata;
}

namespace Quorvel::Metadata::Structural {
class FileDescriptor;
class SourcePackage;
} // namespace Quorvel::Metadata::Structural

namespace Quorvel::GenericContainer {

/// Cuts a stream of essence into edit units, says how a generic container wraps them, and describes them in the header
/// metadata.
///
/// A host configures an analyzer and gives it to a `Multiplexer::Mux` or a `ClipWrapper::Wrapper`. That calls
/// `editRate`, `preload` and `setMetadata`, then `nextEditUnit` until the essence ends, and at last `finalize`. An
/// analyzer derives from one of the five kinds below, usually through `AnalyzerFacade`.
///
/// An exception of the source, but for NotEnoughData, passes on, and what was read of the edit unit is lost. So the
/// library's analyzers do not go on after an IOError: `preload`, `nextEditUnit` and `done` then throw InvalidState.
class EssenceAnalyzer {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// The kind of an analyzer is the item of the content package that its element belongs to.
    enum EssenceAnalyzerType { System, Compound, Picture, Sound, Data };

    virtual ~EssenceAnalyzer();

    /// Proposes the edit rate. An analyzer whose essence has a rate of its own may keep that, and one that has begun to
    /// read may throw InvalidState.
    virtual void editRate(Templates::Rational<int> const& rate) = 0;
    /// Sets how many bytes may be passed over in search of the start of an edit unit. They do not get into the file. At
    /// first none may, so that a gap between two edit units usually ends the essence.
    virtual void maximumToSkip(unsigned long long byteCount) = 0;
    virtual unsigned long long maximumToSkip() const = 0;

    /// Reads the first edit unit ahead, and tells whether the input is usable.
    virtual bool preload() = 0;
    /// Names the package and the track that the analyzer is to describe. Returns false when it has them already.
    virtual bool setMetadata(Metadata::PartitionMetadata& metadata, Metadata::Structural::SourcePackage* package,
        unsigned int trackNumber, unsigned int trackID) = 0;
    /// Fills `unit`, to whose data the essence is appended. Returns false at the end of the essence.
    virtual bool nextEditUnit(EditUnit& unit) = 0;
    /// Ends the analysis and completes the metadata. Returns false when there was nothing to complete.
    virtual bool finalize() = 0;

    /// Returns the essence container label.
    virtual Types::UniversalLabel universalLabel() const = 0;
    /// Tells whether all edit units have the same size.
    virtual bool isCBE() const = 0;
    /// Returns the size in bytes that no edit unit exceeds. A value that is not positive means that there is none.
    virtual int boundedEditUnitSize() const = 0;
    /// Tells whether edit units are predicted from others, and may be stored out of their display order.
    virtual bool containsTemporalDependencies() const = 0;
    virtual Templates::Rational<int> editRate() const = 0;
    /// Returns an undefined timecode when the essence carries none.
    virtual Utils::TimeCode currentTimeCode() const = 0;
    /// Returns byte 12 of the element key, counted from 0: 0x15 for a picture item of the generic container.
    virtual unsigned char itemTypeIdentifier() const = 0;
    /// Returns byte 14 of the element key.
    virtual unsigned char essenceElementType() const = 0;
    /// Returns the size of the KLV alignment grid that the mapping demands, or 1.
    virtual unsigned int requiredKAGSize() const = 0;
    /// Tells whether no edit unit is left. The analyzer may have to read ahead to know.
    virtual bool done() = 0;
    /// Promises that no edit unit is larger, so that the container can pad all of them to one size.
    virtual void boundedEditUnitSize(int size) = 0;
    virtual EssenceAnalyzerType essenceAnalyzerType() = 0;

    /// Returns the element key to use in place of the one that the container has chosen; by default that same key.
    virtual KLV::Key proposeKey(KLV::Key const& key);
    /// Lets a derived class change the descriptor of the package, which is the multiple descriptor if there is one. It
    /// is called after the first edit unit was described, and again by `finalize`.
    virtual void customizeDescriptor(Metadata::Structural::FileDescriptor& descriptor);
    /// Announces the duration of the essence in seconds, with its precharge, so that the header has it before the
    /// essence is written. The tracks last no longer than that, and what follows is rollout.
    virtual void setDuration(Templates::Rational<int> const& seconds);
    /// Returns -1 when no duration is known.
    virtual Templates::Rational<int> getDuration() const;
    /// Says how many seconds of the essence come before position 0 of its track.
    virtual void setPreChargeDuration(Templates::Rational<int> const& seconds);
    virtual Templates::Rational<int> getPreChargeDuration() const;
    /// Returns byte 13 of the element key, given the number of elements in the item; by default that number.
    virtual unsigned char essenceElementCount(unsigned char count);

    /// Switches on or off the checks that the stream keeps its parameters and obeys its mapping.
    virtual void validate(bool validate) = 0;
    virtual bool validate() const = 0;
    /// Returns the number of bytes in which the length of the element is to be coded.
    virtual unsigned char desiredBERSize() const = 0;
    /// Tells whether the index entries need a PosTable value, because edit units do not start with content packages.
    virtual bool requiresPosTable() const = 0;
};

/// An analyzer of system items. Its edit units are whole KLV packets.
class SystemAnalyzer : public EssenceAnalyzer {
public:
    EssenceAnalyzerType essenceAnalyzerType() override;
};

/// An analyzer of essence that has picture and sound in one element.
class CompoundAnalyzer : public EssenceAnalyzer {
public:
    EssenceAnalyzerType essenceAnalyzerType() override;
};

class PictureAnalyzer : public EssenceAnalyzer {
public:
    EssenceAnalyzerType essenceAnalyzerType() override;
};

class SoundAnalyzer : public EssenceAnalyzer {
public:
    EssenceAnalyzerType essenceAnalyzerType() override;

    /// Returns the number of samples per second.
    virtual Templates::Rational<int> audioSamplingRate() const = 0;
    /// Asks the analyzer to hand out that many edit units as one.
    virtual void groupEditUnits(unsigned int count) = 0;
};

class DataAnalyzer : public EssenceAnalyzer {
public:
    EssenceAnalyzerType essenceAnalyzerType() override;
};

} // namespace Quorvel::GenericContainer
