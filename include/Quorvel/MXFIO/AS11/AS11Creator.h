#pragma once

#include <Quorvel/KLV/Key.h>
#include <Quorvel/MXFIO/AS11/AS11DMSegmentVisitor.h>
#include <Quorvel/MXFIO/AS11/Enumerations.h>
#include <Quorvel/MXFIO/AS11/FixOptions.h>
#include <Quorvel/MXFIO/AS11/MetadataVisitor.h>
#include <Quorvel/MXFIO/Creator.h>
#include <Quorvel/Templates/Rational.h>
#include <Quorvel/Templates/SharedPtr.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

// Hosts of the writers know the types of the options by these global names.
using Quorvel::MXFIO::AS11::Enumerations::AFD;
using Quorvel::MXFIO::AS11::Enumerations::EBUAudioAllocations;
using Quorvel::MXFIO::AS11::Enumerations::FPA_PASS;
using Quorvel::MXFIO::AS11::Enumerations::SignalStandardEnum;

namespace Quorvel::DataIO {
class RandomAccessDataSink;
class SliceSource;
} // namespace Quorvel::DataIO

namespace Quorvel::GenericContainer {
class EssenceAnalyzer;
class Source;
} // namespace Quorvel::GenericContainer

namespace Quorvel::MetaMetadata {
class Dictionary;
}

namespace Quorvel::Metadata::Structural {
class MaterialPackage;
class Track;
} // namespace Quorvel::Metadata::Structural

namespace Quorvel::OPBuilders {
class GenericOPBuilder;
}

namespace Quorvel::MXFIO::AS11 {

/// This is a start timecode. It never drops frames.
struct timeCodeParams_s {
    std::uint8_t hours = 0;
    std::uint8_t minutes = 0;
    std::uint8_t seconds = 0;
    std::uint8_t frames = 0;
};

/// Writes an AMWA AS-11 file: frame-wrapped OP1a with one picture track, sound and data tracks, and descriptive
/// frameworks. Most hosts use one of the derived writers, and `examples/jobs/Delivering.cpp` goes the whole way:
///
/// 1. Add the sound and data tracks, and set the options of the structure.
/// 2. Make the static tracks "AS_11_Core" and, for the UK DPP, "UKDPP", and a segmentation track with its parts.
/// 3. Call `writeUnit` until it returns FINISHED. The file ends with the first of its tracks that ends, be that one of
///    data, and an analyzer may end at damage without an exception. A host therefore checks the duration.
/// 4. Call `verifyPartitionMetadataStatus(*getMetadata(), true)`. It returns CLOSED_COMPLETE if the file is closed. The
///    file stays open when a required property is missing.
///
/// **Step 1 ends when the structural metadata is built**, which `setTitle`, `addScheme`, the descriptive tracks,
/// `createCreator` and `writeUnit` do on demand. A call in the wrong order throws OperationNotAllowed, and a null
/// analyzer or source InvalidValue.
class AS11Creator {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// The file will begin where the sink stands when the writing starts.
    AS11Creator(Templates::SharedPtr<DataIO::RandomAccessDataSink> sink,
        Templates::SharedPtr<MetaMetadata::Dictionary> dictionary);
    AS11Creator(AS11Creator const&) = delete;
    AS11Creator& operator=(AS11Creator const&) = delete;
    virtual ~AS11Creator();

    // Essence, before the structural metadata is built

    /// Sets or replaces the picture analyzer, which must know its edit rate when the structural metadata is built.
    void videoEssenceAnalyzer(Templates::SharedPtr<GenericContainer::EssenceAnalyzer> analyzer);
    void addAudioEssenceAnalyzer(Templates::SharedPtr<GenericContainer::EssenceAnalyzer> analyzer);

    /// These add data of SMPTE ST 436, whose elements are padded to `boundedEditUnitSize` bytes unless that is 0. No
    /// element may be larger. A source holds the value of an element for each frame, which is two zero bytes when the
    /// frame has no data. It takes the edit rate of the pictures, so those come first. Unreadable essence throws
    /// InvalidFormat.
    void addANCDataTrack(Templates::SharedPtr<GenericContainer::EssenceAnalyzer> analyzer, int boundedEditUnitSize);
    void addANCDataTrack(Templates::SharedPtr<DataIO::SliceSource> source, int boundedEditUnitSize);
    void addVBIDataTrack(Templates::SharedPtr<GenericContainer::EssenceAnalyzer> analyzer, int boundedEditUnitSize);
    void addVBIDataTrack(Templates::SharedPtr<DataIO::SliceSource> source, int boundedEditUnitSize);

    // Options of the structure. They have no effect once the structural metadata is built.

    /// Sets the size of the KLV alignment grid. The default is 1.
    void setKagSize(unsigned int size) { kagSize_ = size; }
    /// Gives each content package a system item, which is the default.
    void generateSystemItem(bool generate) { hasSystemItem_ = generate; }
    /// Pads pictures of variable size to their bounded size, which is the default.
    void setPad(bool pad) { padsPictures_ = pad; }
    /// The first sets the start of the material package, and the second that of the system items and the file package.
    /// A host sets both alike. The default is 00:00:00:00, and 09:58:00:00 in the writers for the UK DPP.
    void setInitialTimeCode(timeCodeParams_s start) { startTimecode_ = start; }
    void setInitialTimeCode_SystemItem(timeCodeParams_s start) { systemItemTimecode_ = start; }

    // Options of the layout. They have no effect once the writing has started.

    /// Puts index table segments into partitions of their own. The default is false.
    void separatePartitionsForIndex(bool separate) { hasIndexPartitions_ = separate; }
    /// Reserves the bytes by which the header metadata may grow after the first unit; the default is 10,240. They hold
    /// the title, the fillers between the parts (88 bytes each), parts that are added late (about 160 bytes each) and
    /// the jumps of the essence's timecode.
    void setMetadataSpareSpace(unsigned long long bytes) { spareSpace_ = bytes; }

    // Options that are written when the essence has ended. They overwrite what an analyzer or a visitor has put there,
    // even with their defaults. A file with only a picture track keeps its descriptor as the analyzer made it.

    /// Sets the ProgrammeTitle and the name of the material package, and builds the structural metadata.
    void setTitle(wchar_t const* title);
    /// The file gets the version 1.`version`. The default is 2.
    void setMinorVersion(unsigned char version) { options_.minorVersion = version; }
    /// The default is SIGNAL_STANDARD_NONE.
    void setSignalStandard(SignalStandardEnum standard) { options_.signalStandard = standard; }
    /// The default is AFD_0_16_9.
    void setAFD(AFD afd) { options_.afd = afd; }
    /// Sets the AudioTrackLayout. The default is LAYOUT_UNDEFINED.
    void setAudioFormat(EBUAudioAllocations allocation) { options_.audioAllocation = allocation; }
    /// The default is FPA_NOT_TESTED.
    void setFPAPass(FPA_PASS pass) { options_.fpaPass = pass; }
    /// These count from the beginning of the file, whatever its timecode. They are multiplied by the whole frames per
    /// second, which are 29 at 30000/1001. The defaults, 0 and 90, suit a file that starts at 09:58:00:00.
    void setLineUpStart(int seconds) { options_.lineUpStartSeconds = seconds; }
    void setIdentClockStart(int seconds) { options_.identClockStartSeconds = seconds; }

    /// Gives the next sound track its order, counted from 1, which becomes its TrackNumber in the material package. A
    /// host gives an order for all tracks or for none. More orders than sound tracks, or one above their count, make
    /// the start or the end of the writing throw IndexOutOfBounds.
    void reOrderTrack(unsigned int order) { options_.trackOrder.push_back(order); }
    /// Gives the next sound track its position, counted from 0, as its order. Does nothing while no track has one.
    void reOrderTrack() { options_.continueTrackOrder(); }

    /// Sets the one visitor that sees the finished header metadata.
    void subscribePostProcessVisitor(Templates::SharedPtr<MetadataVisitor> visitor);

    // Descriptive metadata. It may be added until the footer is written, as far as the spare space lasts. A
    // `DescriptiveMetadataHolder` that has the metadata of `getMetadata` makes the same tracks and segments.

    /// Lists a further scheme in the Preface, behind those of the AS-11 core and segmentation.
    void addScheme(KLV::Key const& scheme);

    /// Adds a static track with one segment, which the visitor gets unless it is null. The core and the UK DPP
    /// framework are found only on tracks named exactly "AS_11_Core" and "UKDPP". Such a track without its framework
    /// throws NotFound when the writing starts, or here when it has started.
    void createStaticMetadataTrack(Templates::SharedPtr<AS11DMSegmentVisitor> visitor, wchar_t const* name);

    /// Adds a track "AS_11_Segmentation", and returns its index among those, counted from 0.
    unsigned int createMetadataSegmentTrack();

    /// Adds a programme part, whose segment the visitor gets unless it is null. Without a visitor the part has no
    /// number in the file, and other programs do not show it. The start and the duration count edit units from the
    /// beginning of the file. A host adds the parts in ascending order: they stay in the order of the calls, and only a
    /// gap between two neighbours gets a filler. Throws IndexOutOfBounds for an index that `createMetadataSegmentTrack`
    /// has not returned, and InvalidValue for an end beyond the largest Position.
    void addMetadataSegmentToTrack(unsigned long long start, unsigned long long duration,
        Templates::SharedPtr<AS11DMSegmentVisitor> visitor, unsigned int index);

    // Building and writing

    /// Builds the packages and descriptors, once. After a failure the creator is of no further use.
    virtual Templates::SharedPtr<Metadata::PartitionMetadata> createStructuralMetadata();
    /// Returns null before the structural metadata is built.
    virtual Templates::SharedPtr<Metadata::PartitionMetadata> getMetadata() { return metadata_; }

    /// These are steps of `createStructuralMetadata`. It calls an override of the first, but never one of the second.
    virtual std::unique_ptr<OPBuilders::GenericOPBuilder> createOPBuilder(
        Templates::SharedPtr<MetaMetadata::Dictionary> dictionary);
    virtual std::unique_ptr<GenericContainer::Source> createFrameWrapWorker(OPBuilders::GenericOPBuilder& builder);

    /// Returns the frames per second, rounded up. The structural metadata must have been built.
    unsigned char packageRate() const;

    /// Makes the file writer, once. Only a host that wants to change its settings calls this, before the first unit.
    /// The writer must not be used once the sink is gone.
    Templates::SharedPtr<Creator> createCreator();

    /// Writes the next unit of the file and returns the status behind it. The call that follows BEFORE_FOOTER writes
    /// the footer, finishes the header metadata and rewrites all partitions. FINISHED says that all of it is in the
    /// sink, and a further call throws Assertion.
    ///
    /// When the sink throws, the next call resumes the work. InvalidLength says that the header metadata has outgrown
    /// its spare space, so that the header partition is still open.
    Creator::Status writeUnit();

protected:
    /// Throws OperationNotAllowed once the structural metadata is built.
    void checkEssenceMayChange() const;
    std::size_t soundTrackCount() const;
    /// Gives the sound track that was added last its order, and 0 to earlier ones that have none.
    void orderLastSoundTrack(unsigned int order);

private:
    /// Each state names what comes next.
    enum class State {
        GatherEssence,
        MakeWriter,
        WriteEssence,
        FixMetadata,
        VisitMetadata,
        RewritePartitions,
        Finished,
        Broken,
    };

    void addDataTrack(Templates::SharedPtr<GenericContainer::EssenceAnalyzer> analyzer, int boundedEditUnitSize,
        wchar_t const* failure);
    void checkHasPictures() const;
    void buildStructureOnDemand();
    void prepareForDescriptiveMetadata();
    void finish();
    void rewritePartitions();

    Templates::SharedPtr<DataIO::RandomAccessDataSink> sink_;
    Templates::SharedPtr<MetaMetadata::Dictionary> dictionary_;
    State state_ = State::GatherEssence;

    unsigned int kagSize_ = 1;
    bool hasSystemItem_ = true;
    bool padsPictures_ = true;
    bool hasIndexPartitions_ = false;
    std::uint64_t spareSpace_ = 10240;
    timeCodeParams_s startTimecode_;
    timeCodeParams_s systemItemTimecode_;
    Detail::FixOptions options_{.afd = Enumerations::AFD_0_16_9, .minorVersion = 2};
    Templates::SharedPtr<MetadataVisitor> postProcessVisitor_;

    std::unique_ptr<OPBuilders::GenericOPBuilder> builder_;
    Templates::SharedPtr<Metadata::PartitionMetadata> metadata_;
    Metadata::Structural::MaterialPackage* materialPackage_ = nullptr;
    std::vector<Metadata::Structural::Track*> segmentationTracks_;
    Templates::Rational<int> packageRate_;

    Templates::SharedPtr<GenericContainer::EssenceAnalyzer> pictureAnalyzer_;
    std::vector<Templates::SharedPtr<GenericContainer::EssenceAnalyzer>> otherAnalyzers_;
    std::unique_ptr<GenericContainer::Source> worker_; // The file writer takes it over.
    Templates::SharedPtr<Creator> creator_;
};

} // namespace Quorvel::MXFIO::AS11
