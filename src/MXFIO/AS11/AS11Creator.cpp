/*
 * Writes an AS-11 MXF file from one picture analyzer and any number of sound and data analyzers,
 * with state_ deciding what is allowed. The first title, scheme, descriptive track or unit builds
 * the structural metadata, and from then on the essence is fixed. createCreator hands the worker
 * to the file writer, and writeUnit is called until it returns FINISHED. Its last call writes the
 * footer, applies the fixes, runs the visitor and rewrites the metadata in the partitions. Steps
 * that cannot be repeated set Broken while they run, so a failure there blocks later use.
 */
#include <Quorvel/MXFIO/AS11/AS11Creator.h>

#include "Checks.h"
#include "Fixes.h"
#include "Lookups.h"

#include <Quorvel/DataIO/SeekOrThrow.h>
#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/GenericContainer/Multiplexer/Mux.h>
#include <Quorvel/GenericContainer/Multiplexer/SystemItemGenerator.h>
#include <Quorvel/GenericContainer/S436M/ANCPacketsAnalyzer.h>
#include <Quorvel/GenericContainer/S436M/VBIDataAnalyzer.h>
#include <Quorvel/GenericContainer/Source.h>
#include <Quorvel/Metadata/AS11/CoreMetadataKeys.h>
#include <Quorvel/Metadata/AS11/SegmentationMetadataKeys.h>
#include <Quorvel/Metadata/DescriptiveTracks.h>
#include <Quorvel/Metadata/NewSets.h>
#include <Quorvel/Metadata/Structural/DMSegment.h>
#include <Quorvel/Metadata/Structural/ExistingPreface.h>
#include <Quorvel/Metadata/Structural/MaterialPackage.h>
#include <Quorvel/Metadata/Structural/Preface.h>
#include <Quorvel/Metadata/Structural/Wrappings.h>
#include <Quorvel/OPBuilders/GenericOPBuilder.h>
#include <Quorvel/Templates/Fractions.h>
#include <Quorvel/Templates/SafeCast.h>
#include <Quorvel/Templates/Saturating.h>
#include <Quorvel/Types/Factories/TimeStamp.h>
#include <Quorvel/Types/ProductVersion.h>
#include <Quorvel/Types/UUID.h>
#include <Quorvel/Version.h>

#include <algorithm>
#include <limits>

namespace Quorvel::MXFIO::AS11 {

using namespace Metadata::Structural;
using GenericContainer::EssenceAnalyzer;
using Metadata::PartitionMetadata;
using Templates::SharedPtr;

namespace {

constexpr wchar_t COMPANY_NAME[] = L"Orsolan";
constexpr wchar_t PRODUCT_NAME[] = L"Orsolan Quorvel AS-11 Creator";
constexpr KLV::Bytes PRODUCT_UID("c4.5e.1a.73.08.d9.4b.62.9f.31.a6.5b.e0.27.8c.14");

/// The packs have this version until they are rewritten with that of the options.
constexpr OPBuilders::WrappingContext FORMAT_VERSION(1, 2);
constexpr int SECONDS_PER_PARTITION = 600;

// The timecode tracks of both packages get their final TrackIDs with the fixes.
constexpr unsigned int TIMECODE_TRACK_NUMBER = 0;
constexpr unsigned int TIMECODE_TRACK_ID = 0;
constexpr unsigned int FIRST_TRACK_ID = 256;
constexpr unsigned int TRACK_ID_STEP = 256;

// Rounds up, so 30000/1001 gives 30 and 25/1 gives 25. A result that does not fit an unsigned
// char, such as 300, is refused with InvalidValue.
unsigned char framesPerSecond(Templates::Rational<int> const& rate)
{
    return Templates::safeCast<unsigned char, Exceptions::InvalidValue>(roundedUp(rate));
}

Utils::TimeCode timecodeAt(Templates::Rational<int> const& rate, timeCodeParams_s const& start)
{
    return {framesPerSecond(rate), start.hours, start.minutes, start.seconds, start.frames, false, false};
}

/// Returns false when the header metadata does not fit into the partition any more.
bool rewritePartition(Creator& creator, std::uint64_t offset)
{
    try {
        return creator.updatePartition(offset, true);
    } catch (Exceptions::InvalidValue const&) {
        return false; // The rest of the space is too small for a fill item.
    }
}

} // namespace

AS11Creator::AS11Creator(SharedPtr<DataIO::RandomAccessDataSink> sink, SharedPtr<MetaMetadata::Dictionary> dictionary)
    : sink_(given(std::move(sink))),
      dictionary_(given(std::move(dictionary)))
{
}

AS11Creator::~AS11Creator() = default;

// Essence

void AS11Creator::checkEssenceMayChange() const
{
    if (state_ != State::GatherEssence)
        QUORVEL_THROW(OperationNotAllowed, "Essence must be added before the title, the schemes and the descriptive "
                                           "tracks, since those build the structural metadata.");
}

// A second call replaces the analyzer. It is stored without a preload, so the caller must have
// done that, as the constructors of the HD and SD writers do.
void AS11Creator::videoEssenceAnalyzer(SharedPtr<EssenceAnalyzer> analyzer)
{
    checkEssenceMayChange();
    pictureAnalyzer_ = given(std::move(analyzer));
}

void AS11Creator::addAudioEssenceAnalyzer(SharedPtr<EssenceAnalyzer> analyzer)
{
    checkEssenceMayChange();
    otherAnalyzers_.push_back(given(std::move(analyzer)));
}

std::size_t AS11Creator::soundTrackCount() const
{
    // Sound and data analyzers share one list, so its size would count ANC and VBI tracks too.
    return static_cast<std::size_t>(std::count_if(otherAnalyzers_.begin(), otherAnalyzers_.end(),
        [](auto const& analyzer) { return analyzer->essenceAnalyzerType() == EssenceAnalyzer::Sound; }));
}

// Must follow the adding of the sound track it is about. If the third sound track is the first to
// get an order, the list grows to three entries, the first two are value-initialized and the third
// takes the order.
void AS11Creator::orderLastSoundTrack(unsigned int order)
{
    std::size_t const count = soundTrackCount();
    if (options_.trackOrder.size() < count)
        options_.trackOrder.resize(count);
    options_.trackOrder.at(count - 1) = order;
}

void AS11Creator::addDataTrack(SharedPtr<EssenceAnalyzer> analyzer, int boundedEditUnitSize, wchar_t const* failure)
{
    constexpr std::size_t ELEMENT_NUMBER = 1; // SMPTE ST 436 gives it to the one ANC and the one VBI element.
    checkEssenceMayChange();
    // Zero leaves the analyzer's own setting alone. The size is set before the preload, which
    // already reads an edit unit.
    if (boundedEditUnitSize != 0)
        analyzer->boundedEditUnitSize(boundedEditUnitSize);
    preloadOrThrow(*analyzer, ELEMENT_NUMBER, failure);
    otherAnalyzers_.push_back(std::move(analyzer));
}

void AS11Creator::addANCDataTrack(SharedPtr<EssenceAnalyzer> analyzer, int boundedEditUnitSize)
{
    addDataTrack(given(std::move(analyzer)), boundedEditUnitSize, L"ANC file does not contain valid essence");
}

void AS11Creator::addANCDataTrack(SharedPtr<DataIO::SliceSource> source, int boundedEditUnitSize)
{
    // The new analyzer takes its edit rate from the picture analyzer, which must therefore be
    // there already.
    QUORVEL_ENFORCE(OperationNotAllowed, pictureAnalyzer_, "videoEssenceAnalyzer_.get() != 0",
        "ANC Tracks must be added after video tracks");
    SharedPtr<EssenceAnalyzer> const analyzer(
        new GenericContainer::S436M::ANCPacketsAnalyzer(given(std::move(source)), pictureAnalyzer_->editRate()));
    addANCDataTrack(analyzer, boundedEditUnitSize);
}

void AS11Creator::addVBIDataTrack(SharedPtr<EssenceAnalyzer> analyzer, int boundedEditUnitSize)
{
    addDataTrack(given(std::move(analyzer)), boundedEditUnitSize, L"VBI file does not contain valid essence");
}

void AS11Creator::addVBIDataTrack(SharedPtr<DataIO::SliceSource> source, int boundedEditUnitSize)
{
    QUORVEL_ENFORCE(OperationNotAllowed, pictureAnalyzer_, "videoEssenceAnalyzer_.get() != 0",
        "VBI Tracks must be added after video tracks");
    SharedPtr<EssenceAnalyzer> const analyzer(
        new GenericContainer::S436M::VBIDataAnalyzer(given(std::move(source)), pictureAnalyzer_->editRate()));
    addVBIDataTrack(analyzer, boundedEditUnitSize);
}

// Structural metadata

std::unique_ptr<OPBuilders::GenericOPBuilder> AS11Creator::createOPBuilder(
    SharedPtr<MetaMetadata::Dictionary> dictionary)
{
    Types::ProductVersion const version(
        Version::major(), Version::minor(), Version::patch(), Version::build(), Types::RELEASE_RELEASED);
    Types::Timestamp const now = Types::Factories::TimeStamp::getCurrentDate();
    return std::make_unique<OPBuilders::GenericOPBuilder>(std::move(dictionary), COMPANY_NAME, PRODUCT_NAME,
        Version::versionString(), Types::UUID(PRODUCT_UID.values), &version, &now, false, false, FORMAT_VERSION);
}

std::unique_ptr<GenericContainer::Source> AS11Creator::createFrameWrapWorker(OPBuilders::GenericOPBuilder& builder)
{
    using namespace GenericContainer::Multiplexer;
    checkHasPictures();
    // A file with pictures alone keeps the label of its picture analyzer; one more analyzer makes
    // it a multiple wrapping. The system item does not count here, since it is not in
    // otherAnalyzers_.
    auto const label = otherAnalyzers_.empty() ? pictureAnalyzer_->universalLabel() : Wrappings::multipleWrapping();
    auto const rate = pictureAnalyzer_->editRate();
    Mux mux(builder.metadata(), label, rate, nullptr, TIMECODE_TRACK_NUMBER, TIMECODE_TRACK_ID, FIRST_TRACK_ID,
        TRACK_ID_STEP);
    mux.addAnalyzer(pictureAnalyzer_, padsPictures_, 0, false);
    for (auto const& analyzer : otherAnalyzers_)
        mux.addAnalyzer(analyzer, true, 0, false);
    if (hasSystemItem_) {
        SharedPtr<EssenceAnalyzer> const systemItems(
            new SystemItemGenerator(rate, timecodeAt(rate, systemItemTimecode_), label));
        mux.addAnalyzer(systemItems, true, 0, false);
    }
    mux.kagSize(kagSize_);
    return mux.commit();
}

void AS11Creator::checkHasPictures() const
{
    if (!pictureAnalyzer_)
        QUORVEL_THROW(OperationNotAllowed, "The picture analyzer must be set before the structural metadata is built.");
}

SharedPtr<PartitionMetadata> AS11Creator::createStructuralMetadata()
{
    if (state_ != State::GatherEssence)
        QUORVEL_THROW(OperationNotAllowed, "The structural metadata can be built only once.");
    checkHasPictures();

    state_ = State::Broken; // An analyzer describes itself only once, so a failure allows no second attempt.
    builder_ = createOPBuilder(dictionary_);
    // The qualified name calls the version of this class, whatever a derived class defines.
    worker_ = AS11Creator::createFrameWrapWorker(*builder_);
    packageRate_ = worker_->packageRate();
    OPBuilders::MaterialPackageProxy* const proxy = builder_->createMaterialPackage(
        timecodeAt(packageRate_, startTimecode_), packageRate_, TIMECODE_TRACK_NUMBER, TIMECODE_TRACK_ID);
    proxy->addPackage(0, *worker_->sourcePackage());
    builder_->update();
    materialPackage_ = proxy->materialPackage();
    metadata_ = builder_->metadata();
    // This must come before addScheme, which calls buildStructureOnDemand and would find the state
    // Broken and throw.
    state_ = State::MakeWriter;

    addScheme(Metadata::AS11::CoreMetadataKeys::as11CoreScheme());
    addScheme(Metadata::AS11::SegmentationMetadataKeys::as11SegmentationScheme());
    return metadata_;
}

// Lets callers skip an explicit createStructuralMetadata. When a build fails, its own exception
// reaches the caller that started it; later callers find Broken and get the exception below.
void AS11Creator::buildStructureOnDemand()
{
    if (state_ == State::GatherEssence)
        createStructuralMetadata();
    if (state_ == State::Broken)
        QUORVEL_THROW(OperationNotAllowed, "The header metadata is unusable after an earlier failure.");
}

unsigned char AS11Creator::packageRate() const
{
    if (!metadata_)
        QUORVEL_THROW(OperationNotAllowed, "The package rate is not known before the structural metadata is built.");
    return framesPerSecond(packageRate_);
}

// Descriptive metadata

void AS11Creator::setTitle(wchar_t const* title)
{
    // Even a title alone builds the structural metadata, so all essence must have been added by
    // now.
    buildStructureOnDemand();
    options_.title = title ? title : L"";
}

// Can be called in any state, and a null pointer removes the visitor. It has an effect only until
// finish has passed VisitMetadata.
void AS11Creator::subscribePostProcessVisitor(SharedPtr<MetadataVisitor> visitor)
{
    postProcessVisitor_ = std::move(visitor);
}

void AS11Creator::addScheme(KLV::Key const& scheme)
{
    buildStructureOnDemand();
    existingPreface(*metadata_).appendDMScheme(Types::UniversalLabel(scheme));
}

void AS11Creator::prepareForDescriptiveMetadata()
{
    buildStructureOnDemand();
    if (state_ > State::FixMetadata)
        QUORVEL_THROW(OperationNotAllowed, "Tracks and programme parts must be added before the footer is written.");
}

void AS11Creator::createStaticMetadataTrack(SharedPtr<AS11DMSegmentVisitor> visitor, wchar_t const* name)
{
    prepareForDescriptiveMetadata();
    Metadata::NewSets sets(*metadata_);
    DMSegment& segment = newSegment(sets);
    if (visitor)
        visitor->visit(metadata_.get(), &segment);
    // Once the writer exists, the check in createCreator has already been passed, so a named
    // framework is checked as it arrives. The visitor has filled the segment before that.
    if (creator_ && name)
        checkFramework(name, &segment);
    Metadata::appendSegment(addDescriptiveTrack(sets, *materialPackage_, name, std::nullopt), segment);
    // This is reached only when the visitor, the check and the append have not thrown.
    sets.keep();
}

unsigned int AS11Creator::createMetadataSegmentTrack()
{
    prepareForDescriptiveMetadata();
    Metadata::NewSets sets(*metadata_);
    Track& track = addDescriptiveTrack(sets, *materialPackage_, SEGMENTATION_TRACK, pictureAnalyzer_->editRate());
    sets.keep();
    segmentationTracks_.push_back(&track);
    // The index stays valid for addMetadataSegmentToTrack, because tracks are only ever appended
    // to the list. The first track gets 0.
    return static_cast<unsigned int>(segmentationTracks_.size() - 1);
}

void AS11Creator::addMetadataSegmentToTrack(
    unsigned long long start, unsigned long long duration, SharedPtr<AS11DMSegmentVisitor> visitor, unsigned int index)
{
    if (index >= segmentationTracks_.size())
        QUORVEL_THROW(IndexOutOfBounds, L"There is no segmentation track " + std::to_wstring(index) + L".");
    // A plain sum could wrap: a start of 2^64 - 1 with a duration of 2 would give 1 and pass. The
    // saturated sum stays at the maximum and is refused.
    if (Templates::saturatingSum(start, duration) > std::numeric_limits<long long>::max())
        QUORVEL_THROW(InvalidValue, "The programme part ends beyond the largest position.");
    prepareForDescriptiveMetadata();
    Metadata::NewSets sets(*metadata_);
    DMSegment& segment = newSegment(sets, start, duration);
    if (visitor)
        visitor->visit(metadata_.get(), &segment);
    Metadata::appendSegment(*segmentationTracks_[index], segment);
    sets.keep();
}

// Writing

SharedPtr<Creator> AS11Creator::createCreator()
{
    buildStructureOnDemand();
    if (state_ != State::MakeWriter)
        QUORVEL_THROW(OperationNotAllowed, "The file writer can be made only once, before the first unit.");
    // This runs while the state is still MakeWriter, so a host whose options are refused can
    // correct them and try again.
    checkFixesApply(*metadata_, *materialPackage_, options_);
    updateD10Descriptor(*metadata_);

    state_ = State::Broken; // A writer that fails takes the worker with it.
    SharedPtr<Creator> creator(new Creator(metadata_, *sink_, spareSpace_, 0, FORMAT_VERSION));
    creator->masterSecondsPerPartition(SECONDS_PER_PARTITION);
    creator->serializationOrder(PartitionMetadata::MaterialPackageFirst);
    creator->addEssenceContainer(std::move(worker_), INDEX_NEW_SEGMENTS, INDEX_NONE, false, SEGMENT_AUTOMATIC);
    creator->writeRIP(true);
    creator->headerPartitionHasEssence(false);
    creator->footerHasMetadata(false);
    creator->useFirstContainerForIndexTableGenerationOnHeader(true);
    creator->createSeparatePartitionsForIndex(hasIndexPartitions_);
    // The member is set only when the writer is fully configured, together with the state that
    // lets writeUnit use it.
    creator_ = std::move(creator);
    state_ = State::WriteEssence;
    return creator_;
}

// Each call writes one unit until the writer reports BEFORE_FOOTER; the next call runs finish
// instead. If finish throws in a step that can be repeated, calling writeUnit again resumes there,
// since the state is then neither WriteEssence nor Finished.
Creator::Status AS11Creator::writeUnit()
{
    buildStructureOnDemand();
    if (state_ == State::MakeWriter)
        createCreator();
    // A finished writer refuses the unit.
    if (state_ == State::Finished || (state_ == State::WriteEssence && creator_->status() != Creator::BEFORE_FOOTER))
        return creator_->writeUnit(false);
    finish();
    return Creator::FINISHED;
}

/// Goes through the steps that follow the essence. After a failure it resumes with the step that has failed.
void AS11Creator::finish()
{
    if (state_ == State::WriteEssence) {
        builder_->update();
        creator_->writeUnit(true);
        state_ = State::FixMetadata;
    }
    if (state_ == State::FixMetadata) {
        checkFixesApply(*metadata_, *materialPackage_, options_);
        state_ = State::Broken; // The fixes cannot be applied twice.
        applyFixes(*metadata_, *materialPackage_, options_);
        // This changes the packs in memory only; rewritePartitions brings the new version into the
        // file.
        for (auto const& [offset, record] : creator_->partitionPacks())
            record.pack->minorVersion(options_.minorVersion);
        state_ = State::VisitMetadata;
    }
    if (state_ == State::VisitMetadata) {
        // The local copy keeps the visitor alive even if its visit calls
        // subscribePostProcessVisitor. If the visit throws, the next call runs it again on the
        // same metadata.
        if (auto const visitor = postProcessVisitor_)
            visitor->visit(metadata_);
        state_ = State::RewritePartitions;
    }
    rewritePartitions();
    state_ = State::Finished;
}

void AS11Creator::rewritePartitions()
{
    bool allFit = true;
    for (auto const& [offset, record] : creator_->partitionPacks()) {
        // The offsets count from the start of the file, which need not be the start of the sink:
        // with a startOffset of 1000, the partition at 4096 is sought at 5096.
        DataIO::seekOrThrow(*sink_, creator_->startOffset() + offset);
        // The operator does not short-circuit, so the partitions after one that is too small are
        // rewritten as well. The exception follows at the end and leaves the state at
        // RewritePartitions.
        allFit &= rewritePartition(*creator_, offset);
    }
    if (!allFit)
        QUORVEL_THROW(InvalidLength, "The header metadata has outgrown its space, so the file is still open. Reserve "
                                     "more with setMetadataSpareSpace.");
}

} // namespace Quorvel::MXFIO::AS11
