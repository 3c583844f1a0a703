#include <Quorvel/GenericContainer/PelluxPacked/PelluxPackedEssenceAnalyzer.h>

#include "PelluxStitchedSetup.h"
#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/PelluxPacked/PackAnalyzer_impl.h>
#include <Quorvel/Templates/Enforcement.h>

#include <deque>
#include <optional>
#include <utility>

namespace Quorvel::GenericContainer::PelluxPacked {

using PelluxStitchedExtension::PelluxStitchedSetup;

/// All frames pass through a queue that lies below the state machine: `readAhead` fills it, for the state machine or
/// for a tile that needs more bytes, and `nextBlock` takes from it. So each frame is counted once and in its turn.
class PelluxPackedEssenceAnalyzer::Impl : public PackAnalyzer_impl {
public:
    Impl(EssenceAnalyzer& owner, Templates::SharedPtr<DataIO::SliceSource> source, Templates::Rational<int> const& rate,
        PackedAnalyzerType type)
        : PackAnalyzer_impl(owner, std::move(source), rate),
          analyzerType_(type)
    {
    }

    bool isCBE() const override { return false; }
    int boundedEditUnitSize() const override { return hostBoundedSizeOr(0); }
    bool done() override { return queue_.empty() && PackAnalyzer_impl::done(); }

    /// Reads the next frame into the queue, and returns a view of it. That is not valid at the end of the stream.
    EditUnit readAhead();
    /// Takes the oldest frame out of the queue and appends it to the unit. Returns false when there is none.
    bool takeQueuedFrame(EditUnit& unit);

private:
    /// The payload is the data of the frame's stitched plane, as long as no set-up has seen it.
    using Payload = std::unique_ptr<DataIO::Slice>;

    struct Frame {
        EditUnit unit;
        Payload payload;
    };

    bool nextBlock(unsigned long long, EditUnit& block) override;
    void readPlaneData(DataIO::Chain& body, bool isInsideICMP) override;
    bool setMetadataImpl(Metadata::PartitionMetadata& metadata, Metadata::Structural::SourcePackage* package,
        Metadata::Structural::MultipleDescriptor* multipleDescriptor, unsigned int trackNumber,
        unsigned int trackID) override;
    void updateMetadata(DataIO::Chain const&) override;
    bool doFinalize() override;

    void createStitchedSetup();
    void processFramesReadSoFar();

    PackedAnalyzerType analyzerType_;
    std::deque<Frame> queue_;
    bool streamHasEnded_ = false;
    Payload payloadBeingRead_;
    Payload payloadTakenLast_;
    std::optional<MetadataBuilder::Setup> metaSetup_; // This is what setMetadata has given.
    std::unique_ptr<PelluxStitchedSetup> stitchedSetup_;
};

bool PelluxPackedEssenceAnalyzer::Impl::nextBlock(unsigned long long, EditUnit& block)
{
    if (queue_.empty() && !readAhead().valid)
        return block.valid = false;
    state(STATE_STREAMING);
    return takeQueuedFrame(block);
}

bool PelluxPackedEssenceAnalyzer::Impl::takeQueuedFrame(EditUnit& unit)
{
    if (queue_.empty())
        return unit.valid = false;
    Frame& frame = queue_.front();
    frame.unit.data.push_front(unit.data);
    unit = std::move(frame.unit);
    unit.duration = calculateEditUnitDuration(unit.data); // The edit rate may have been set since the frame was read.
    payloadTakenLast_ = std::move(frame.payload);
    queue_.pop_front();
    return true;
}

EditUnit PelluxPackedEssenceAnalyzer::Impl::readAhead()
{
    if (streamHasEnded_)
        return {};
    State const stateBefore = state();
    EditUnit unit;
    payloadBeingRead_.reset();
    streamHasEnded_ = !PackAnalyzer_impl::nextBlock(0, unit);
    state(stateBefore); // The state machine has not seen this frame yet.
    if (streamHasEnded_)
        return {};

    unit.duration = calculateEditUnitDuration(unit.data);
    queue_.push_back({unit.clone(), std::move(payloadBeingRead_)});
    if (metaSetup_ && queue_.back().payload) {
        if (!stitchedSetup_)
            createStitchedSetup();
        // The tiles may now read further frames, which line up behind this one.
        Payload const payload = std::move(queue_.back().payload);
        stitchedSetup_->addFrame(*payload);
        stitchedSetup_->analyzeTiles();
    }
    return unit;
}

void PelluxPackedEssenceAnalyzer::Impl::readPlaneData(DataIO::Chain& body, bool isInsideICMP)
{
    analyzerType_ = planes().back().type == Stitched ? PackedAnalyzerType::PelluxStitched : PackedAnalyzerType::Plain;
    if (analyzerType_ == PackedAnalyzerType::Plain)
        return PackAnalyzer_impl::readPlaneData(body, isInsideICMP);
    QUORVEL_ENFORCE(InvalidFormat, !isInsideICMP, "m_analyzerType != PackedAnalyzerType::PelluxStitched",
        "PelluxStitched does not support multiple planes inside the ICMP blob.");
    readSdat(
        &reader(), body, [&](DataIO::Slice const& data) { payloadBeingRead_ = std::make_unique<DataIO::Slice>(data); });
}

bool PelluxPackedEssenceAnalyzer::Impl::setMetadataImpl(Metadata::PartitionMetadata& metadata,
    Metadata::Structural::SourcePackage* package, Metadata::Structural::MultipleDescriptor* multipleDescriptor,
    unsigned int trackNumber, unsigned int trackID)
{
    if (stitchedSetup_ || state() == STATE_FINALIZED)
        return false;
    metaSetup_.emplace(MetadataBuilder::Setup{metadata, package, multipleDescriptor, trackNumber, trackID, {}, {}});
    if (analyzerType_ == PackedAnalyzerType::PelluxStitched) {
        createStitchedSetup();
        processFramesReadSoFar();
        QUORVEL_ENFORCE(InvalidFormat, preload(), "m_PelluxStitchedSetup -> preload ()",
            "Failed to preload PelluxPackedEssenceAnalyzer with PelluxStitched extension.");
    }
    return true;
}

void PelluxPackedEssenceAnalyzer::Impl::createStitchedSetup()
{
    metaSetup_->preChargeDuration = getPreChargeDuration();
    metaSetup_->duration = getDuration();
    stitchedSetup_ = std::make_unique<PelluxStitchedSetup>(
        *metaSetup_, getUniversalLabel(), editRate_, [this] { return readAhead().valid; });
}

/// A container preloads before it calls setMetadata, and the first frame may be the only one with parameter sets.
void PelluxPackedEssenceAnalyzer::Impl::processFramesReadSoFar()
{
    if (Payload const payload = std::move(payloadTakenLast_))
        stitchedSetup_->addFrame(*payload);
    for (Frame& frame : queue_) {
        if (Payload const payload = std::move(frame.payload))
            stitchedSetup_->addFrame(*payload);
    }
    stitchedSetup_->analyzeTiles();
}

void PelluxPackedEssenceAnalyzer::Impl::updateMetadata(DataIO::Chain const&)
{
    if (stitchedSetup_ && stitchedSetup_->descriptor())
        stitchedSetup_->resolveGenericPictureDescriptor();
}

bool PelluxPackedEssenceAnalyzer::Impl::doFinalize()
{
    streamHasEnded_ = true;
    if (cachedEditUnit().valid)
        queue_.push_front({cachedEditUnit().clone(), nullptr});
    if (auto const setup = std::move(stitchedSetup_))
        setup->finish();
    return true;
}

PelluxPackedEssenceAnalyzer::PelluxPackedEssenceAnalyzer(
    Templates::SharedPtr<DataIO::SliceSource> source, Templates::Rational<int> const& editRate, PackedAnalyzerType type)
    : AnalyzerFacade(std::in_place_type<Impl>, std::move(source), editRate, type)
{
}

bool PelluxPackedEssenceAnalyzer::nextEditUnit(EditUnit& unit)
{
    if (impl().state() == Impl::STATE_FINALIZED)
        return impl<Impl>().takeQueuedFrame(unit);
    return AnalyzerFacade::nextEditUnit(unit);
}

bool PelluxPackedEssenceAnalyzer::nextEditUnitCached(EditUnit& unit)
{
    unit = impl<Impl>().readAhead();
    return unit.valid;
}

unsigned char PelluxPackedEssenceAnalyzer::itemTypeIdentifier() const { return ItemType::GC_PICTURE; }

unsigned char PelluxPackedEssenceAnalyzer::essenceElementType() const
{
    return impl<Impl>().essenceElementType(L"PelluxPackedEssenceAnalyzer");
}

void PelluxPackedEssenceAnalyzer::wrappingScheme(unsigned char scheme) { impl().wrappingScheme(scheme); }

} // namespace Quorvel::GenericContainer::PelluxPacked
