#pragma once

#include <Quorvel/MXFIO/AS11/Enumerations.h>
#include <Quorvel/MXFIO/AS11/FixOptions.h>
#include <Quorvel/Metadata/DescriptiveMetadataHolder.h>

#include <string>
#include <vector>

namespace Quorvel::DataIO {
class RandomAccessDataSink;
}

namespace Quorvel::MXFIO {
class Creator;
}

namespace Quorvel::MXFIO::AS11 {

/// Makes an AS-11 file of one that a host writes with a builder, a multiplexer and a `Creator` of its own. To correct a
/// finished file, a host sets single properties instead, since `postProcess` overwrites all that its options stand for.
///
/// 1. Build the packages, call `setMetadata`, and add the schemes: the helper lists none by itself.
/// 2. Make the static tracks "AS_11_Core" and "UKDPP" with one segment each, whose start and duration are 0, and the
///    timeline track "AS_11_Segmentation" with a segment for each programme part, in ascending order. Give each segment
///    its framework; `AS11DMSegmentVisitor` lists the properties that these require.
/// 3. Write the file up to its footer, call the builder's `update` and then `postProcess`, and write the footer.
/// 4. Rewrite the partitions with `Creator::updatePartition`, and call `setCreator` and `postProcessPartitions`.
///
/// A call in the wrong order throws OperationNotAllowed.
class MetadataAS11Helper : private Metadata::DescriptiveMetadataHolder {
public:
    QUORVEL_CLASS_ALLOCATION;

    virtual ~MetadataAS11Helper() = default;

    /// Takes the header metadata, once, and corrects its essence container labels for the first partition pack.
    void setMetadata(Templates::SharedPtr<Metadata::PartitionMetadata> metadata);
    using DescriptiveMetadataHolder::getMetadata;
    bool hasPartitionMetadata() const { return getMetadata() != nullptr; }

    /// The host keeps the creator alive until `postProcessPartitions` has returned.
    void setCreator(Creator* creator) { creator_ = creator; }

    // The options are those of AS11Creator, and overwrite what the metadata has in the same way. Here the default of
    // the AFD is AFD_2_16_9, the version is 1.3, the line-up starts at 0 and the ident clock at 90 seconds.

    void setTitle(wchar_t const* title) { options_.title = title ? title : L""; }
    void setAFD(Enumerations::AFD afd) { options_.afd = afd; }
    void setSignalStandard(Enumerations::SignalStandardEnum standard) { options_.signalStandard = standard; }
    void setAudioFormat(Enumerations::EBUAudioAllocations allocation) { options_.audioAllocation = allocation; }
    void setFPAPass(Enumerations::FPA_PASS pass) { options_.fpaPass = pass; }
    void reOrderTrack(unsigned int order) { options_.trackOrder.push_back(order); }
    void reOrderTrack() { options_.continueTrackOrder(); }

    /// Adds the label of a scheme, as dotted hexadecimal text, which `postProcess` lists in the Preface.
    void addScheme(std::wstring scheme) { schemes_.push_back(std::move(scheme)); }

    using DescriptiveMetadataHolder::addLengthToFramework;
    using DescriptiveMetadataHolder::addPositionToFramework;
    using DescriptiveMetadataHolder::addTimeStampToFramework;
    using DescriptiveMetadataHolder::addValueToFramework;
    using DescriptiveMetadataHolder::createDescriptiveMetadataTrack;
    using DescriptiveMetadataHolder::createFramework;
    using DescriptiveMetadataHolder::createSegment;
    using DescriptiveMetadataHolder::getTrack;
    using DescriptiveMetadataHolder::getTrackCount;

    /// Finishes the header metadata, once, when the durations are final. These failures leave it as it was:
    /// InvalidLabel or InvalidLength for the text of a scheme, NotFound for a missing material package or framework,
    /// and IndexOutOfBounds for a track order that does not fit the sound tracks.
    void postProcess();

    /// Gives every partition pack in the file the MinorVersion 3, and changes no other byte. Throws IOError when the
    /// sink does not reach a pack.
    void postProcessPartitions(DataIO::RandomAccessDataSink& sink);

private:
    Creator* creator_ = nullptr;
    Detail::FixOptions options_{.afd = Enumerations::AFD_2_16_9, .minorVersion = 3};
    std::vector<std::wstring> schemes_;
    bool isPostProcessed_ = false;
};

} // namespace Quorvel::MXFIO::AS11
