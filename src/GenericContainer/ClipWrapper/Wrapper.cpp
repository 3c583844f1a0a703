/*
 * Collects the analyzers and settings of a clip-wrapped container and turns them into the Source
 * that writes it. The public Wrapper only forwards to Impl, which builds on ContainerBuilder.
 * Analyzers are admitted and stored first; commit then goes through them kind by kind, gives each
 * a key and an index size, and passes the result to a Worker_impl. Whatever should affect the
 * output has to be set before commit.
 */
#include <Quorvel/GenericContainer/ClipWrapper/Wrapper.h>

#include "../ContainerBuilder.h"
#include "Worker_impl.h"

#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/GenericContainer/CodecHelpers.h>

#include <algorithm>
#include <utility>

namespace Quorvel::GenericContainer::ClipWrapper {

using Templates::Rational;
using Templates::SharedPtr;

namespace {

/// Each analyzer has this many track IDs for itself.
constexpr unsigned int TRACK_ID_STEP = 256;

} // namespace

/// Adds to the builder what only clip wrapping has: the buffer and the known length.
class Wrapper::Impl : public ContainerBuilder {
public:
    Impl(ContainerData data, ClipSettings clipSettings)
        : ContainerBuilder(std::move(data), DEFAULT_FIRST_TRACK_ID, TRACK_ID_STEP),
          settings(std::move(clipSettings))
    {
    }

    void addAnalyzer(SharedPtr<EssenceAnalyzer> analyzer, unsigned char elementNumber,
        Rational<long long> const& temporalOffset, bool precharge);
    std::unique_ptr<Source> commit();

    // This is public because Wrapper fills in the demultiplexer source after construction.
    ClipSettings settings;

private:
    char const* tooManyDataMessage() const override { return "Trying to add more DataAnalyzers than allowed"; }
    void setupAnalyzer(PreAnalyzerEntry const& added);
};

void Wrapper::Impl::addAnalyzer(SharedPtr<EssenceAnalyzer> analyzer, unsigned char elementNumber,
    Rational<long long> const& temporalOffset, bool precharge)
{
    // The kind is read from the admitted entry, and a system analyzer is turned away before
    // append, so it never joins the elements to be committed.
    PreAnalyzerEntry entry = admit(std::move(analyzer), elementNumber, temporalOffset, precharge);
    if (entry.kind == Kind::System)
        QUORVEL_THROW(InvalidElement, "Trying to add a SystemAnalyzer");
    append(std::move(entry));
}

std::unique_ptr<Source> Wrapper::Impl::commit()
{
    // The worker holds each clip to this same length, and throws if one is longer or shorter. A
    // buffer is exempt because all its elements share a single clip.
    if (settings.clipLength != 0 && !settings.buffer && essenceElementCount() > 1)
        QUORVEL_THROW(InvalidLength, "One clip length cannot stand for the clips of several elements.");
    startCommit(nullptr, materialType(/*mostKinds=*/2));
    // Elements are set up by kind and not in the order in which they were added. The worker writes
    // one clip after another in the order of its elements.
    for (Kind const kind : ESSENCE_KINDS) {
        for (PreAnalyzerEntry const& added : item(kind))
            setupAnalyzer(added);
    }
    skipUsedTrackIDs();
    // The worker gets copies, so a demultiplexer source set after this does not reach it.
    return std::make_unique<Worker_impl>(data_, settings);
}

void Wrapper::Impl::setupAnalyzer(PreAnalyzerEntry const& added)
{
    EssenceAnalyzer& analyzer = *added.analyzer;
    prepareAnalyzer(added);

    // What a buffer holds is a whole multiplex, which counts as one data element.
    bool const isMultiplex = settings.buffer != nullptr;
    // The four bytes are the item type, the number of elements of this kind, the element type and
    // the element number. With two sound analyzers and no buffer, both have 2 as the second byte,
    // and the last byte tells them apart.
    std::array const trackNumber{isMultiplex ? ItemType::GC_DATA : analyzer.itemTypeIdentifier(),
        static_cast<std::uint8_t>(item(added.kind).size()), analyzer.essenceElementType(),
        isMultiplex ? std::uint8_t{0} : added.elementNumber};
    if (!isMultiplex)
        takeTrackNumber(added, trackNumber);
    // With a buffer, the worker writes its single KLV under the key of the first element.
    KLV::Key const key = describeElement(added, trackNumber);

    AnalyzerEntry entry{.analyzer = added.analyzer, .key = key, .temporalOffset = added.temporalOffset};
    // The index counts edit units of the container, which have the analyzer's size only if they are the analyzer's.
    bool const hasOwnRate = analyzer.editRate() != 0 && analyzer.editRate() != data_.rate;
    // The count stays 0, for a varying size, unless all these conditions hold. In a container at
    // 25 edit units a second, a CBE analyzer at 25 with a bounded size of 1000 gets 1000, but one
    // at 50 gets 0, and so does one with a temporal offset.
    if (!isMultiplex && analyzer.isCBE() && !hasOwnRate && added.temporalOffset == 0)
        entry.entryByteCount = static_cast<unsigned int>(std::max(analyzer.boundedEditUnitSize(), 0));
    // One element of varying size is enough to make the table extended, and later constant ones do
    // not undo that.
    data_.extendedTable |= entry.entryByteCount == 0;
    appendElement(std::move(entry), false);
}

// The public face

Wrapper::Wrapper(SharedPtr<Metadata::PartitionMetadata> metadata, Types::UniversalLabel const& essenceContainer,
    Rational<int> const& editRate, SharedPtr<DataIO::BufferSliceSource> buffer, unsigned long long clipLength)
    : impl_(std::make_unique<Impl>(ContainerData{std::move(metadata), nullptr, essenceContainer, editRate},
          ClipSettings{std::move(buffer), clipLength}))
{
}

// Describes the container in a given package and leaves the partition metadata null; the other
// constructor does the reverse.
Wrapper::Wrapper(Metadata::Structural::SourcePackage* package, Types::UniversalLabel const& essenceContainer,
    Rational<int> const& editRate, SharedPtr<DataIO::BufferSliceSource> buffer, unsigned long long clipLength)
    : impl_(std::make_unique<Impl>(
          ContainerData{nullptr, package, essenceContainer, editRate}, ClipSettings{std::move(buffer), clipLength}))
{
}

// Impl is complete only in this source file, and deleting it needs the complete type.
Wrapper::~Wrapper() = default;

void Wrapper::addAnalyzer(
    SharedPtr<EssenceAnalyzer> analyzer, Rational<long long> const& temporalOffset, bool precharge)
{
    addAnalyzer(std::move(analyzer), Impl::AUTOMATIC_ELEMENT_NUMBER, temporalOffset, precharge);
}

void Wrapper::addAnalyzer(SharedPtr<EssenceAnalyzer> analyzer, unsigned char elementNumber,
    Rational<long long> const& temporalOffset, bool precharge)
{
    impl_->addAnalyzer(std::move(analyzer), elementNumber, temporalOffset, precharge);
}

// The worker uses the source only along with a buffer. Once all analyzers are done it reads
// `readSize` at a time until the source ends, and takes the bytes from the buffer, not from the
// result of the read.
void Wrapper::demultiplexerSource(SharedPtr<DataIO::SliceSource> source, unsigned int readSize)
{
    impl_->settings.demultiplexerSource = std::move(source);
    impl_->settings.demultiplexerReadSize = readSize;
}

// Only multiples of 256 can be accepted, which keeps the ID ranges of the analyzers aligned: 512
// goes on to the builder, which may still refuse it, while 300 returns false at once.
bool Wrapper::nextBaseTrackID(unsigned int trackID)
{
    return trackID % TRACK_ID_STEP == 0 && impl_->nextBaseTrackID(trackID);
}

unsigned int Wrapper::nextBaseTrackID() const { return impl_->nextBaseTrackID(); }

void Wrapper::kagSize(unsigned int size) { impl_->kagSize(size); }

void Wrapper::defaultStartTimecode(
    bool overrideEssence, unsigned char hours, unsigned char minutes, unsigned char seconds, unsigned char frames)
{
    impl_->timecode().defaultStart = {overrideEssence, hours, minutes, seconds, frames};
}

void Wrapper::suppressTimecodeDiscontinuities(bool suppress) { impl_->timecode().suppressDiscontinuities = suppress; }

void Wrapper::generateTimecodeTrack(bool generate) { impl_->timecode().generateTrack = generate; }

std::unique_ptr<Source> Wrapper::commit() { return impl_->commit(); }

} // namespace Quorvel::GenericContainer::ClipWrapper
