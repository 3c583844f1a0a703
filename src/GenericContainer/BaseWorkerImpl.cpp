#include "BaseWorkerImpl.h"

#include "PackageTimes.h"

#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/GenericContainer/DefaultIndexTableGenerator.h>
#include <Quorvel/Templates/Fractions.h>
#include <Quorvel/Utils/Time.h>

#include <algorithm>
#include <string>
#include <utility>

namespace Quorvel::GenericContainer {

using Templates::Rational;
using Utils::Time::convertSecondsToEditUnit;

namespace {

Rational<int> longestPrecharge(std::vector<AnalyzerEntry> const& elements)
{
    Rational<int> longest;
    for (AnalyzerEntry const& entry : elements)
        longest = std::max(longest, entry.analyzer->getPreChargeDuration());
    return longest;
}

IndexSegmentInfo::IndexEntryData indexEntryDataOf(AnalyzerEntry const& entry)
{
    return {
        .elementByteCount = entry.entryByteCount,
        .boundedSize = static_cast<unsigned int>(std::max(entry.analyzer->boundedEditUnitSize(), 0)),
        .itemLimit = entry.itemLimit,
        .klLength = entry.entryKLLength,
        .temporalDependencies = entry.analyzer->containsTemporalDependencies(),
        .posTable = entry.hasPosTable,
        .fill = entry.hasFill,
        .itemClosing = entry.closesItem,
        // A system item is padded to its bounded size, but may well be shorter.
        .constantSize = !variesInSize(*entry.analyzer) && !entry.isWholeKLV,
        .itemOpening = entry.opensItem,
    };
}

/// Returns the size of the last thing in a package that the index lists, if that varies, and else 0. In an extended
/// segment that is the fill item behind the element, and in any other the element with its fill.
std::uint64_t vbeByteCountOf(
    AnalyzerEntry const& entry, ElementWriter::Sizes const& sizes, MXFIO::IndexTableSegmentType type)
{
    bool const extentVaries = entry.entryByteCount == 0;
    if (type != MXFIO::SEGMENT_VBE_EXTENDED)
        return extentVaries ? sizes.element + sizes.fill : 0;
    bool const isPaddedToItsBound = !entry.closesItem && variesInSize(*entry.analyzer);
    return extentVaries || isPaddedToItsBound ? sizes.fill : 0;
}

/// Returns how many of the unit's `size` bytes come before that time, which counts edit units from its start. Sound is
/// cut at the nearest sample frame, as its analyzer does it. What cannot be cut all comes before.
std::uint64_t bytesBefore(
    Rational<long long> const& time, EditUnit const& unit, std::uint64_t size, Rational<int> const& editRate)
{
    std::uint64_t const frameSize = unit.index.sampleFrameSize;
    if (frameSize == 0 || unit.duration == 0)
        return size;
    Rational<long long> const frameCount = static_cast<long long>(size / frameSize);
    auto const frames = roundedToNearest(frameCount / (widened(unit.duration) * widened(editRate)) * time);
    return std::min(static_cast<std::uint64_t>(std::max(frames, 0LL)) * frameSize, size);
}

} // namespace

// Set-up

BaseWorkerImpl::BaseWorkerImpl(ContainerData data, IndexSegmentInfo::ContentWrapKind wrapKind)
    : data_(std::move(data)),
      wrapKind_(wrapKind),
      precharge_(longestPrecharge(data_.elements)),
      elementWriter_(data_.kagSize),
      timecodeHandler_(data_, precharge_)
{
    states_.reserve(data_.elements.size());
    for (AnalyzerEntry const& entry : data_.elements) {
        // Every package has a system item, also when its analyzer does not keep the precharge that it is told.
        if (entry.isWholeKLV)
            entry.analyzer->setPreChargeDuration(precharge_);
        auto const delay = entry.isWholeKLV ? 0 : widened(precharge_) - widened(entry.analyzer->getPreChargeDuration());
        // 0 means no limit: clips have no fill between edit units, and the last element of a padded item may use all
        // its room.
        bool const hasPlace = wrapKind == IndexSegmentInfo::FRAME_WRAPPING && !entry.closesItem;
        states_.emplace_back(
            entry, data_.rate, convertSecondsToEditUnit(delay, data_.rate), hasPlace ? entry.entryByteCount : 0);
    }
    shortestElementHasEnded_ = allAnalyzersDone() || std::any_of(states_.begin(), states_.end(),
                                                         [](TrackState const& state) { return state.doneReading(); });
    BaseWorkerImpl::indexTableGenerator(std::make_unique<DefaultIndexTableGenerator>());
    prepareHeaderMetadata();
}

void BaseWorkerImpl::prepareHeaderMetadata()
{
    PackageTimes const times(data_, states_);
    long long const duration = times.updateDurationsOfSequencesAndSourceClips();
    bool const isClip = wrapKind_ == IndexSegmentInfo::CLIP_WRAPPING;
    for (TrackState const& state : states_) {
        EssenceAnalyzer& analyzer = *state.entry().analyzer;
        if (&analyzer != data_.timecodeSource)
            continue;
        analyzer.preload();
        timecodeHandler_.setupTimecodeTrack(analyzer.currentTimeCode(), state.origin(), isClip ? -1 : duration);
        break;
    }
    times.updateTrackOrigins(precharge_);
}

void BaseWorkerImpl::indexTableGenerator(std::unique_ptr<MXFIO::IndexTableGenerator> generator)
{
    auto* const entryGenerator = dynamic_cast<GenericContainerIndexTableGenerator*>(generator.get());
    if (entryGenerator)
        entryGenerator->setupIndexSegments(indexSegmentInfo());
    indexEntry_.reset();
    layout_.reset();
    generator_ = std::move(generator);
    entryGenerator_ = entryGenerator;
    if (entryGenerator)
        indexEntry_.emplace(*entryGenerator);
}

IndexSegmentInfo BaseWorkerImpl::indexSegmentInfo() const
{
    IndexSegmentInfo info(data_.rate, data_.paddedSize, wrapKind_, data_.extendedTable);
    for (AnalyzerEntry const& entry : data_.elements)
        info.indexEntryData(indexEntryDataOf(entry));
    return info;
}

/// Returns the layout for the generator's segment type, which the file writer chooses only after construction.
PackageLayout const& BaseWorkerImpl::layout()
{
    if (!layout_)
        layout_.emplace(indexSegmentInfo(), entryGenerator_->indexSegmentType());
    return *layout_;
}

bool BaseWorkerImpl::isCBE() const
{
    return std::all_of(data_.elements.begin(), data_.elements.end(),
        [](AnalyzerEntry const& entry) { return entry.entryByteCount != 0; });
}

bool BaseWorkerImpl::allAnalyzersDone() const
{
    return std::all_of(states_.begin(), states_.end(),
        [](TrackState const& state) { return state.entry().isWholeKLV || state.doneReading(); });
}

// Content packages

Rational<long long> BaseWorkerImpl::writeContentPackage(DataIO::Chain& out)
{
    if (indexEntry_)
        indexEntry_->prepareNewEntry(byteCount_);
    gatherEditUnits();

    DataIO::Chain package;
    Rational<int> duration;
    unsigned long long vbeByteCount = 0;
    for (std::size_t number = 0; number < states_.size(); ++number) {
        TrackState& state = states_[number];
        followTimecode(state);
        vbeByteCount = writeElement(state, number, package);
        duration = std::max(duration, state.unit().duration);
        state.advance(1);
    }

    if (indexEntry_)
        indexEntry_->appendIndexEntry(vbeByteCount);
    countContent(1, package.size());
    out.push_back(package);
    return widened(duration);
}

/// Leaves in the state of each element what the current content package takes of it.
void BaseWorkerImpl::gatherEditUnits()
{
    bool endsNow = false;
    for (TrackState& state : states_) {
        state.startPackage(packageCount_);
        endsNow = endsNow || (!shortestElementHasEnded_ && state.endsWithThisPackage());
    }
    for (TrackState& state : states_) {
        if (state.endPackage())
            state.takeFillerUnit();
    }
    for (TrackState& state : states_) {
        // There may be no next package for such a unit.
        if (endsNow && !state.endPackage() && hasRoomForOverhangingUnit(state))
            state.takeOverhangingUnit();
    }
    shortestElementHasEnded_ |= endsNow;
}

/// Tells whether the element has such a unit, and whether the content package still keeps its sizes with it.
bool BaseWorkerImpl::hasRoomForOverhangingUnit(TrackState& taker)
{
    EditUnit const* const overhanging = taker.overhangingUnit(data_.multiplexAllEssence);
    if (!overhanging)
        return false;
    try {
        DataIO::Chain trial;
        for (std::size_t number = 0; number < states_.size(); ++number) {
            DataIO::Chain value = states_[number].unit().data.clone();
            if (&states_[number] == &taker)
                value.push_back(overhanging->data.clone());
            auto const fillDelta = indexEntry_ ? layout().elements()[number].fixedFillDelta() : std::nullopt;
            elementWriter_.write(states_[number].entry(), value, fillDelta, trial);
        }
        return true;
    } catch (Exceptions::InvalidLength const&) {
        return false;
    }
}

/// Writes and indexes one element. Returns what VBEByteCount is if the package ends with it.
unsigned long long BaseWorkerImpl::writeElement(TrackState& state, std::size_t number, DataIO::Chain& package)
{
    AnalyzerEntry const& entry = state.entry();
    if (!indexEntry_) {
        elementWriter_.write(entry, state.unit().data, std::nullopt, package);
        return 0;
    }
    PackageLayout::Element const& element = layout().elements()[number];
    indexEditUnit(state, element, /*unitBeginsHere=*/true);
    std::uint64_t const offset = package.size();
    auto const sizes = elementWriter_.write(entry, state.unit().data, element.fixedFillDelta(), package);
    if (element.place.startsSlice)
        indexEntry_->addSliceOffset(offset);
    if (element.fill && element.fill->startsSlice)
        indexEntry_->addSliceOffset(offset + sizes.element);
    return vbeByteCountOf(entry, sizes, layout().type());
}

void BaseWorkerImpl::indexEditUnit(TrackState& state, PackageLayout::Element const& element, bool unitBeginsHere)
{
    EditUnit& unit = state.unit();
    if (element.posTableIndex > 0)
        indexEntry_->addPosTableValue(state.unitStart());
    if (!state.entry().analyzer->containsTemporalDependencies()) {
        indexEntry_->addIndependentElement(unit.index);
        return;
    }
    // A picture that the container will not reach must not be pointed at.
    bool const isLastPackage =
        wrapKind_ == IndexSegmentInfo::FRAME_WRAPPING && shortestElementHasEnded_ && !data_.multiplexAllEssence;
    if (isLastPackage && unit.index.temporalOffset > 0)
        unit.index.temporalOffset.reset();
    bool const looksAhead = !unit.index.temporalOffset && !isLastPackage;
    indexEntry_->addDependentElement(
        unit.index, !unitBeginsHere || unit.data.empty(), looksAhead ? state.distanceToNextB() : std::nullopt);
}

void BaseWorkerImpl::followTimecode(TrackState& state)
{
    if (state.entry().analyzer.get() == data_.timecodeSource)
        timecodeHandler_.checkTimeCode(state.unit());
}

void BaseWorkerImpl::countContent(long long packages, std::uint64_t bytes)
{
    packageCount_ += packages;
    byteCount_ += bytes;
    if (entryGenerator_)
        entryGenerator_->currentContentInfo(static_cast<unsigned long long>(packageCount_), byteCount_);
}

// Clips

Rational<long long> BaseWorkerImpl::writeClipUnit(TrackState& state, DataIO::Chain& out)
{
    state.startPackage(packageCount_);
    if (state.endPackage())
        return 0;
    followTimecode(state);
    EditUnit& unit = state.unit();
    if (state.entry().entryByteCount != 0 && writesDefaultIndex())
        checkConstantClipUnit(unit, state.entry().entryByteCount);

    long long const count = state.clipEditUnits();
    if (!indexEntry_ || !isVariableSize(layout().type())) {
        passClipEditUnits(state, count, unit.data.size(), /*unitBeginsHere=*/true);
        out.push_back(unit.data);
        return widened(unit.duration);
    }
    // With a PosTable every edit unit begins as late as the first, and else on time, even if the first has more.
    Rational<long long> const start = state.entry().hasPosTable ? 0 : state.unitStart();
    std::uint64_t const size = unit.data.size();
    std::uint64_t passed = 0;
    for (long long number = 1; number <= count; ++number) {
        std::uint64_t const end = number == count ? size : bytesBefore(-start + number, unit, size, data_.rate);
        passClipEditUnits(state, 1, end - std::exchange(passed, end), /*unitBeginsHere=*/number == 1);
    }
    out.push_back(unit.data);
    return widened(unit.duration);
}

/// Moves on by so many edit units of a clip, which have the next `bytes` of it, and makes one index entry for them.
void BaseWorkerImpl::passClipEditUnits(TrackState& state, long long editUnits, std::uint64_t bytes, bool unitBeginsHere)
{
    if (indexEntry_) {
        indexEntry_->prepareNewEntry(byteCount_);
        indexEditUnit(state, layout().elements()[static_cast<std::size_t>(&state - states_.data())], unitBeginsHere);
        indexEntry_->appendIndexEntry(0);
    }
    countContent(editUnits, bytes);
    state.advance(editUnits);
}

bool BaseWorkerImpl::writesDefaultIndex() const
{
    auto const* const generator = dynamic_cast<DefaultIndexTableGenerator const*>(entryGenerator_);
    return generator && !generator->noIndex();
}

/// A clip has no fill, so its EditUnitByteCount is true only if no unit is larger, and none but the last is smaller.
void BaseWorkerImpl::checkConstantClipUnit(EditUnit const& unit, std::uint64_t editUnitByteCount) const
{
    auto const editUnits = static_cast<std::uint64_t>(roundedUp(widened(unit.duration) * widened(data_.rate)));
    bool const startsInPlace = byteCount_ == static_cast<std::uint64_t>(packageCount_) * editUnitByteCount;
    if (!unit.data.empty() && (!startsInPlace || unit.data.size() > editUnits * editUnitByteCount)) {
        QUORVEL_THROW(InvalidLength, L"The clip is indexed with " + std::to_wstring(editUnitByteCount) +
                                         L" bytes for each edit unit, but its analyzer (CBE) has produced another size "
                                         L"at or just before edit unit " +
                                         std::to_wstring(packageCount_) + L".");
    }
}

void BaseWorkerImpl::endClip(TrackState& state)
{
    state.finalize(packageCount_);
    packageCount_ = 0;
    byteCount_ = 0;
}

// The end

void BaseWorkerImpl::finalize()
{
    for (TrackState& state : states_)
        state.finalize(packageCount_);
    PackageTimes const times(data_, states_);
    times.updateContainerDurations();
    if (!times.updateTrackDurations(!timecodeHandler_.constantTimecode()))
        timecodeHandler_.finish();
}

} // namespace Quorvel::GenericContainer
