/*
 * Cuts an input into edit units for one analyzer and keeps the essence metadata up to date with
 * them. nextEditUnit, or a read-ahead through preload and done, goes down through
 * readTimedEditUnit, getNextEditUnit and nextBlock to readBlock, which calls the codec's parsing
 * hooks. At most one edit unit is held in cache_, and state_ says whether it is there, whether
 * reading goes on or whether the essence has ended. Metadata may be attached after the read-ahead,
 * so metadataPending_ remembers that the cached unit is still to be described. finalize closes the
 * collector and customizes the descriptor a last time.
 */
#include <Quorvel/GenericContainer/EssenceAnalyzer_impl.h>

#include <Quorvel/DataIO/GuardInput.h>
#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/Metadata/Structural/FileDescriptor.h>
#include <Quorvel/Metadata/Structural/SourcePackage.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Templates/Fractions.h>

#include <utility>

namespace Quorvel::GenericContainer {

using namespace Metadata::Structural;
using Templates::Rational;

namespace {

/// Gives `to` the fields of `from`, but keeps the bytes that it has in front of the new ones.
void handOver(EditUnit&& from, EditUnit& to)
{
    // The old bytes must be put in front before the assignment, which replaces all fields of `to`,
    // its data included.
    from.data.push_front(to.data);
    to = std::move(from);
}

// Returns null without a package, without a descriptor, or when the descriptor is of another kind.
// Callers therefore need just one test.
FileDescriptor* fileDescriptorOf(SourcePackage const* package)
{
    return package ? dynamic_cast<FileDescriptor*>(package->descriptor()) : nullptr;
}

} // namespace

// reader_ is initialised from ownReader_, so ownReader_ must be declared before it in the class.
EssenceAnalyzer_impl::EssenceAnalyzer_impl(EssenceAnalyzer& owner, Templates::SharedPtr<DataIO::SliceSource> input)
    : owner_(owner),
      ownReader_(std::make_unique<DataIO::SliceReader>(std::move(input))),
      reader_(ownReader_.get())
{
}

// Here the reader is borrowed and ownReader_ stays null, so the reader must outlive this object.
EssenceAnalyzer_impl::EssenceAnalyzer_impl(EssenceAnalyzer& owner, DataIO::SliceReader& reader)
    : owner_(owner),
      reader_(&reader)
{
}

EssenceAnalyzer_impl::~EssenceAnalyzer_impl() = default;

// Handing out edit units

bool EssenceAnalyzer_impl::preload()
{
    DataIO::refuseFailedInput(inputFailed_);
    if (state_ != STATE_UNKNOWN)
        return state_ != STATE_INVALID;
    // If no edit unit can be read, the input still counts as usable when it was recognised.
    return fillCache(maximumToSkip_, true) || inputRecognised_;
}

bool EssenceAnalyzer_impl::done()
{
    if (state_ == STATE_CACHED)
        return false;
    // The only way to know whether more follows is to read it, so this may fill the cache. It does
    // not describe the unit yet; setMetadata or reliquishCache does that later.
    return state_ == STATE_INVALID || !fillCache(maximumToSkip_, false);
}

bool EssenceAnalyzer_impl::nextEditUnit(EditUnit& unit)
{
    if (state_ == STATE_INVALID || state_ == STATE_FINALIZED) {
        unit.valid = false;
        return false;
    }
    if (state_ == STATE_CACHED) {
        reliquishCache(unit);
    } else {
        EditUnit next;
        if (readTimedEditUnit(maximumToSkip_, next))
            describeEditUnit(next.data);
        // Also done when nothing was read, so that the caller gets the invalid mark and the count
        // of skipped bytes. Bytes that the caller already had in the unit stay in front.
        handOver(std::move(next), unit);
    }
    if (!unit.valid)
        state_ = STATE_INVALID;
    return unit.valid;
}

bool EssenceAnalyzer_impl::fillCache(unsigned long long maxSkip, bool describe)
{
    if (state_ == STATE_CACHED)
        return true;
    if (state_ == STATE_INVALID || state_ == STATE_FINALIZED)
        return false;
    EditUnit next;
    if (!readTimedEditUnit(maxSkip, next)) {
        state_ = STATE_INVALID;
        return false;
    }
    cache_ = std::move(next);
    state_ = STATE_CACHED;
    metadataPending_ = true;
    if (describe)
        describeCachedEditUnit();
    return true;
}

void EssenceAnalyzer_impl::reliquishCache(EditUnit& unit)
{
    // The container may have set the edit rate since the unit was read ahead.
    cache_.duration = calculateEditUnitDuration(cache_.data);
    state_ = STATE_STREAMING;
    // This must come before the hand-over, which empties the cache that it reads.
    describeCachedEditUnit();
    // Without accepted metadata the flag is still set here. If it stayed, a later setMetadata
    // would describe an empty cache.
    metadataPending_ = false;
    handOver(std::exchange(cache_, {}), unit);
}

EditUnit EssenceAnalyzer_impl::takeBackCachedEditUnit()
{
    if (state_ != STATE_CACHED)
        return {};
    // Going back to the unknown state lets preload read again and lets acceptEditRate take a
    // different rate.
    state_ = STATE_UNKNOWN;
    metadataPending_ = false;
    return std::exchange(cache_, {});
}

// Reading

bool EssenceAnalyzer_impl::readTimedEditUnit(unsigned long long maxSkip, EditUnit& unit)
{
    if (!getNextEditUnit(maxSkip, unit))
        return false;
    unit.duration = calculateEditUnitDuration(unit.data);
    // The codec gets the first slice on its own, which is the header that readBlock puts there,
    // and an empty slice if there is no data.
    unit.timecode =
        unit.data.empty() ? decodeTimecode(DataIO::Slice(), unit.data) : decodeTimecode(**unit.data.begin(), unit.data);
    return true;
}

bool EssenceAnalyzer_impl::getNextEditUnit(unsigned long long maxSkip, EditUnit& unit)
{
    unit.skippedByteCount = 0;
    // This does not repeat the guard in nextBlock, but also covers what an override does with the blocks that it has
    // read. That of DV can fail there and lose them.
    try {
        DataIO::guardInput(inputFailed_, [&] {
            do {
                EditUnit block;
                nextBlock(maxSkip, block);
                // handOver overwrites the count in the unit, so the sum must be formed in the
                // block first. If 3 bytes were skipped before the first block of a frame and 2
                // before the second, the unit ends up with 5. The bytes of both blocks are joined,
                // while the index parameters are those of the last one.
                block.skippedByteCount += unit.skippedByteCount;
                handOver(std::move(block), unit);
            } while (unit.valid && !frameComplete());
        });
    } catch (Exceptions::NotEnoughData const&) {
        unit.valid = false;
    }
    // A frame that breaks off after some of its blocks is dropped as a whole.
    if (!unit.valid)
        unit.data.clear();
    return unit.valid;
}

bool EssenceAnalyzer_impl::nextBlock(unsigned long long maxSkip, EditUnit& block)
{
    block.skippedByteCount = 0;
    block.valid = false;
    try { // Some codecs also read ahead with this outside of getNextEditUnit.
        block.valid = DataIO::guardInput(inputFailed_, [&] { return readBlock(maxSkip, block); });
    } catch (Exceptions::NotEnoughData const&) {
        // Running out of input is treated as a normal end, and a partly read block is discarded.
        // Other exceptions pass through to the caller.
        block.data.clear();
    }
    return block.valid;
}

bool EssenceAnalyzer_impl::readBlock(unsigned long long maxSkip, EditUnit& block)
{
    DataIO::SyncResult sync;
    bool const found = synchronize(maxSkip, sync);
    // Set before the test, so that skipped bytes are reported even when no further block is found.
    block.skippedByteCount = sync.skipped.size();
    if (!found)
        return false;

    auto header = readHeader();
    bool const decoded = header ? decodeHeader(*header) : decodeHeader(DataIO::Slice());
    // Decoding comes first because the move gives the header away. The header is added even if
    // decoding failed, since reject counts its bytes.
    block.data.push_back(std::move(header));
    if (!decoded)
        return reject(block);

    DataIO::Chain body;
    readBody(body);
    block.data.push_back(body);
    if (!validateBody(block.data))
        return reject(block);

    setIndexParameters(block.index);
    state_ = STATE_STREAMING;
    return true;
}

/// Ends the essence at this block, whose bytes count as skipped. The result is always false.
bool EssenceAnalyzer_impl::reject(EditUnit& block)
{
    state_ = STATE_INVALID;
    // With 3 bytes skipped before the block, a header of 7 and a body of 100, the count becomes
    // 110. The sum must be taken before the data is cleared.
    block.skippedByteCount += block.data.size();
    block.data.clear();
    return false;
}

void EssenceAnalyzer_impl::setIndexParameters(IndexParameters& index)
{
    setEditUnitParams(index.temporalReference, index.flags);
    if (canDetermineTemporalOffset())
        index.temporalOffset = editUnitTemporalOffset();
    if (canDetermineKeyFrameOffset())
        index.keyFrameOffset = editUnitKeyFrameOffset();
}

signed char EssenceAnalyzer_impl::editUnitTemporalOffset()
{
    QUORVEL_THROW(Assertion, "Unexpected call to editUnitTemporalOffset. This method needs to be overridden when "
                             "canDetermineTemporalOffset returns true.");
}

signed char EssenceAnalyzer_impl::editUnitKeyFrameOffset()
{
    QUORVEL_THROW(Assertion, "Unexpected call to editUnitKeyFrameOffset. This method needs to be overridden when "
                             "canDetermineKeyFrameOffset returns true.");
}

Rational<int> EssenceAnalyzer_impl::calculateEditUnitDuration(DataIO::Chain const&) { return periodOf(editRate_); }

Utils::TimeCode EssenceAnalyzer_impl::decodeTimecode(DataIO::Slice const&, DataIO::Chain const&) { return {}; }

// A rate of 0 means that none has been set. Setting the first rate or repeating the current one is
// accepted at any time. Replacing 25 by 30 is accepted once the essence has ended, and unless
// `allowed` is AFTER_THE_END, also while the state is unknown. A refused rate leaves editRate_
// unchanged.
void EssenceAnalyzer_impl::acceptEditRate(Rational<int> const& rate, RateChange allowed, char const* message)
{
    bool const harmless = state_ == STATE_INVALID || editRate_ == 0 || editRate_ == rate;
    if (allowed == RateChange::AFTER_THE_END) {
        QUORVEL_ENFORCE(InvalidState, harmless,
            "EssenceAnalyzer_impl::state () == STATE_INVALID || editRate_ == 0 || editRate_ == rate", message);
    } else {
        QUORVEL_ENFORCE(InvalidState, harmless || state_ == STATE_UNKNOWN,
            "EssenceAnalyzer_impl::state () == STATE_INVALID || EssenceAnalyzer_impl::state () == STATE_UNKNOWN || "
            "editRate_ == 0 || editRate_ == rate",
            message);
    }
    editRate_ = rate;
}

// Metadata

bool EssenceAnalyzer_impl::setMetadata(
    Metadata::PartitionMetadata& metadata, SourcePackage* package, unsigned int trackNumber, unsigned int trackID)
{
    MultipleDescriptor* const multipleDescriptor = multipleDescriptorOf(package);

    // A call that is refused must not take the collector's package away, nor stop it from counting.
    SourcePackage* const formerPackage = std::exchange(sourcePackage_, package);
    if (!setMetadataImpl(metadata, package, multipleDescriptor, trackNumber, trackID)) {
        // If no call was accepted before, the new package stays even after a refusal, and
        // customizeDescriptor can still find its descriptor.
        if (metadataAccepted_)
            sourcePackage_ = formerPackage;
        return false;
    }
    metadataAccepted_ = true;
    describeCachedEditUnit();
    return true;
}

std::unique_ptr<MetadataBuilder> EssenceAnalyzer_impl::makeCollector(MetadataBuilder::Setup const&) { return nullptr; }

bool EssenceAnalyzer_impl::setMetadataImpl(Metadata::PartitionMetadata& metadata, SourcePackage* package,
    MultipleDescriptor* multipleDescriptor, unsigned int trackNumber, unsigned int trackID)
{
    // There is one collector at a time, so a further call is refused until doFinalize has released
    // it. A codec whose makeCollector returns null is refused as well.
    if (collector_)
        return false;
    collector_ = makeCollector(
        {metadata, package, multipleDescriptor, trackNumber, trackID, getPreChargeDuration(), getDuration()});
    return collector_ != nullptr;
}

void EssenceAnalyzer_impl::describeCachedEditUnit()
{
    // The order of the operands matters: the flag is cleared only once metadata is accepted. Until
    // then the cached unit stays pending, and afterwards it is described just once.
    if (metadataAccepted_ && std::exchange(metadataPending_, false))
        describeEditUnit(cache_.data);
}

void EssenceAnalyzer_impl::describeEditUnit(DataIO::Chain const& data)
{
    updateMetadata(data);
    // The owner is asked after the first update, when the descriptor can already hold values from
    // the data. Without a file descriptor the flag stays false, and the next unit tries again.
    if (!descriptorCustomized_)
        customizeDescriptor();
}

void EssenceAnalyzer_impl::customizeDescriptor()
{
    if (FileDescriptor* const descriptor = fileDescriptorOf(sourcePackage_)) {
        owner_.customizeDescriptor(*descriptor);
        descriptorCustomized_ = true;
    }
}

bool EssenceAnalyzer_impl::finalize()
{
    // The state changes first, so a second call returns false and no more units are handed out,
    // even if doFinalize has nothing to finish.
    if (std::exchange(state_, STATE_FINALIZED) == STATE_FINALIZED || !doFinalize())
        return false;
    // Runs regardless of descriptorCustomized_, so that the owner has the last word over what
    // finish() has written.
    customizeDescriptor();
    return true;
}

bool EssenceAnalyzer_impl::doFinalize()
{
    if (!collector_)
        return false;
    collector_->finish();
    collector_.reset();
    return true;
}

} // namespace Quorvel::GenericContainer
