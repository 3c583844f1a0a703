#pragma once

#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <map>

namespace Quorvel::GenericContainer::DV {

class DemultiplexerDV_impl;

/// Splits a DV stream into a source of its pictures and a source of PCM for each pair of audio channels.
///
/// Reading one source reads the stream on, and queues without limit what turns up for the others. So a host enables all
/// the sources that it wants before it reads any, and no others. The sources may outlive the demultiplexer; they take
/// no lock, and belong to one thread. What a validating DVEssenceAnalyzer throws passes through them.
class Demultiplexer {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// `syncLimit` is the most bytes that are passed over in search of a channel frame.
    Demultiplexer(Templates::SharedPtr<DataIO::SliceSource> source, unsigned long long syncLimit);
    Demultiplexer(Demultiplexer const&) = delete;
    Demultiplexer& operator=(Demultiplexer const&) = delete;
    ~Demultiplexer();

    /// Returns the source of the DIF data. They keep their audio blocks, and a DVEssenceAnalyzer does not look at TF1
    /// by default, so a host that wraps them beside the PCM calls `ignoreAudio(true)` on that analyzer.
    Templates::SharedPtr<DataIO::SliceSource> enablePictureSliceSource();
    /// Returns the source of two interleaved channels of 16-bit little-endian PCM. Pictures without sound in that pair
    /// add nothing to it: later sound moves up, and a pair that the recording does not use stays empty. A host that
    /// needs silence there reads the stream a second time, with a DVEssenceAnalyzer and a DVSoundListener. A DVListener
    /// tells the sampling rate. Throws InvalidValue unless the number is below `audioPairCount()`.
    Templates::SharedPtr<DataIO::SliceSource> enableAudioSliceSource(unsigned int audioPairNumber);
    /// Reads the first picture and returns the number of pairs that its format has room for, whether they are used or
    /// not, or 0 if there is none.
    unsigned int audioPairCount() const;

    /// Decides whether the pictures get TF1 set, which marks their audio as not valid. By default they do.
    void markAudioAsInvalid(bool mark);
    bool markAudioAsInvalid() const;

private:
    Templates::SharedPtr<DataIO::SliceSource> enable(unsigned int item);

    Templates::SharedPtr<DemultiplexerDV_impl> worker_;
    std::map<unsigned int, Templates::SharedPtr<DataIO::SliceSource>> outputs_;
};

} // namespace Quorvel::GenericContainer::DV
