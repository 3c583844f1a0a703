#pragma once

#include "ElementWriter.h"
#include "IndexEntryBuilder.h"
#include "PackageLayout.h"
#include "TimecodeHandler.h"
#include "TrackState.h"

#include <Quorvel/GenericContainer/Source.h>

namespace Quorvel::GenericContainer {

/// What frame wrapping and clip wrapping have in common: the states of the elements, the making of content packages,
/// the index table, the timecode track, and the durations at the end. It owns the set-up of the container.
class BaseWorkerImpl : public Source {
public:
    QUORVEL_CLASS_ALLOCATION;

    BaseWorkerImpl(BaseWorkerImpl const&) = delete;
    BaseWorkerImpl& operator=(BaseWorkerImpl const&) = delete;

    unsigned int kagSize() const override { return data_.kagSize; }
    Metadata::Structural::SourcePackage* sourcePackage() override { return data_.sourcePackage; }
    Types::UniversalLabel const& essenceContainerUL() const override { return data_.essenceContainer; }
    Templates::Rational<int> const& packageRate() const override { return data_.rate; }
    bool isCBE() const override;
    void indexTableGenerator(std::unique_ptr<MXFIO::IndexTableGenerator> generator) override;
    MXFIO::IndexTableGenerator* indexTableGenerator() override { return generator_.get(); }
    void finalize() override;

protected:
    /// Writes what is known before the first content package into the header metadata: the origins, the announced
    /// durations and the timecode track.
    BaseWorkerImpl(ContainerData data, IndexSegmentInfo::ContentWrapKind wrapKind);

    /// Appends the next content package, and returns the seconds that its longest element lasts.
    Templates::Rational<long long> writeContentPackage(DataIO::Chain& out);
    /// Appends the bare essence of the element's next content package, and returns the seconds that it lasts.
    Templates::Rational<long long> writeClipUnit(TrackState& state, DataIO::Chain& out);
    /// Ends the element's essence, so that the counts of packages and bytes begin anew for the next clip.
    void endClip(TrackState& state);

    std::vector<TrackState>& states() { return states_; }
    std::vector<TrackState> const& states() const { return states_; }
    ElementWriter const& elementWriter() const { return elementWriter_; }
    bool multiplexesAllEssence() const { return data_.multiplexAllEssence; }
    /// Tells whether some element has run out, or whether there never was any essence.
    bool shortestElementHasEnded() const { return shortestElementHasEnded_; }
    /// Tells whether all elements have run out. A system item is not waited for.
    bool allAnalyzersDone() const;

private:
    void prepareHeaderMetadata();
    IndexSegmentInfo indexSegmentInfo() const;
    PackageLayout const& layout();

    void gatherEditUnits();
    bool hasRoomForOverhangingUnit(TrackState& taker);
    void followTimecode(TrackState& state);
    void indexEditUnit(TrackState& state, PackageLayout::Element const& element, bool unitBeginsHere);
    unsigned long long writeElement(TrackState& state, std::size_t number, DataIO::Chain& package);
    void countContent(long long packages, std::uint64_t bytes);
    void passClipEditUnits(TrackState& state, long long editUnits, std::uint64_t bytes, bool unitBeginsHere);
    bool writesDefaultIndex() const;
    void checkConstantClipUnit(EditUnit const& unit, std::uint64_t editUnitByteCount) const;

    ContainerData data_;
    IndexSegmentInfo::ContentWrapKind wrapKind_;
    Templates::Rational<int> precharge_; // This is the longest precharge of all elements, in seconds.
    std::vector<TrackState> states_;
    ElementWriter elementWriter_;
    TimecodeHandler timecodeHandler_;

    std::unique_ptr<MXFIO::IndexTableGenerator> generator_;
    // These two exist only with a generator that takes index entries.
    GenericContainerIndexTableGenerator* entryGenerator_ = nullptr;
    std::optional<IndexEntryBuilder> indexEntry_;
    std::optional<PackageLayout> layout_;

    bool shortestElementHasEnded_ = false;
    long long packageCount_ = 0;
    std::uint64_t byteCount_ = 0;
};

} // namespace Quorvel::GenericContainer
