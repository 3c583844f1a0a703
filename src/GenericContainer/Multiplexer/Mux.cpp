/*
 * Collects analyzers, groups them into items, works out how many bytes each element takes of a
 * content package and makes the worker that writes the packages. Mux only forwards to Impl, which
 * stores analyzers and settings until commit() turns them into a list of elements. The system
 * element comes first in that list, then the other items, and fill that spans several elements is
 * arranged once those are in place. Grid and padding go into the sizes, so they must be set before
 * commit(). The padding calls also read the length sizes of the analyzers present, so they belong
 * after the last addAnalyzer().
 */
#include <Quorvel/GenericContainer/Multiplexer/Mux.h>

#include "../ContainerBuilder.h"
#include "FrameWorker_impl.h"

#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/Templates/Fractions.h>
#include <Quorvel/Utils/Padding.h>

#include <algorithm>
#include <utility>

namespace Quorvel::GenericContainer::Multiplexer {

using Templates::Rational;
using Templates::SharedPtr;

/// Adds to the builder what only frame wrapping has: the system item, the order of the items, and the padding.
class Mux::Impl : public ContainerBuilder {
public:
    /// These are the limits of the system, compound, picture, sound and data items.
    using ItemLimits = std::array<int, KIND_COUNT>;

    Impl(ContainerData data, unsigned int firstTrackID, unsigned int trackIDStep)
        : ContainerBuilder(std::move(data), firstTrackID, trackIDStep)
    {
        // The array has no initial values of its own, and commit() reads it even if no padding was
        // ever chosen.
        berSizes_.fill(SHORT_BER_SIZE);
    }

    void addAnalyzer(SharedPtr<EssenceAnalyzer> analyzer, bool pad, Rational<long long> const& temporalOffset,
        unsigned char elementNumber, bool precharge);
    void padding(PaddingType type, ItemLimits const& itemLimits, unsigned int packageLimit);
    PaddingType paddingType() const { return paddingType_; }
    void multiplexAllEssence(bool all) { data_.multiplexAllEssence = all; }
    std::unique_ptr<Source> commit();

    std::optional<Types::UMID32> packageUID;
    bool useInputOrder = false;

private:
    char const* tooManyDataMessage() const override { return "Trying to add more than DataAnalyzers than allowed"; }
    unsigned char automaticDataElementNumber(EssenceAnalyzer const& analyzer);
    unsigned char commonBERSize(Kind kind) const;
    unsigned int alignedLimit(long long limit, unsigned char berSize) const;
    unsigned int itemLimit(Kind kind) const { return alignedLimit(itemLimits_[kind], berSizes_[kind]); }
    unsigned int sumOfItemLimits() const;

    void setupSystemElement(PreAnalyzerEntry const& added);
    void setupItem(Kind kind);
    void setupElement(PreAnalyzerEntry const& added, unsigned char elementCount);
    long long editUnitsPerPackage(EssenceAnalyzer const& analyzer) const;
    bool needsRoomForFill(AnalyzerEntry const& entry, std::uint64_t size) const;
    void sizeElement(AnalyzerEntry& entry, bool pad) const;
    void padToLimit(std::size_t firstElement, unsigned int limit);

    std::vector<Kind> inputOrder_;
    bool vbiDataAnalyzerExists_ = false;
    bool ancPacketsAnalyzerExists_ = false;

    PaddingType paddingType_ = PAD_TO_ELEMENT;
    ItemLimits itemLimits_{};
    unsigned int packageLimit_ = 0;
    std::array<unsigned char, KIND_COUNT> berSizes_; // The fill of each item has a length of this size.
};

// Adding analyzers

void Mux::Impl::addAnalyzer(SharedPtr<EssenceAnalyzer> analyzer, bool pad, Rational<long long> const& temporalOffset,
    unsigned char elementNumber, bool precharge)
{
    PreAnalyzerEntry entry = admit(std::move(analyzer), elementNumber, temporalOffset, precharge);
    Kind const kind = entry.kind;
    // This must run before append(), which would make the system item non-empty.
    QUORVEL_ENFORCE(AlreadySet, kind != Kind::System || item(kind).empty(), "system_.get () == nullptr",
        "Trying to add more than one SystemAnalyzer");
    entry.pad = pad;
    // Only data elements without an explicit number are numbered here; a number that the caller
    // chose stays as it is.
    if (kind == Kind::Data && elementNumber >= AUTOMATIC_ELEMENT_NUMBER)
        entry.elementNumber = automaticDataElementNumber(*entry.analyzer);
    append(std::move(entry));
    // A kind is noted when its first analyzer arrives, so sound, picture, sound gives the order
    // sound, picture. The system item is left out because commit() places it first in any case.
    if (kind != Kind::System && item(kind).size() == 1)
        inputOrder_.push_back(kind);
}

/// SMPTE ST 436 gives its one VBI and its one ANC element the number 1, so other data elements count from 2.
unsigned char Mux::Impl::automaticDataElementNumber(EssenceAnalyzer const& analyzer)
{
    bool const isGenericData = analyzer.itemTypeIdentifier() == ItemType::GC_DATA;
    if (isGenericData && analyzer.essenceElementType() == VBI_ELEMENT) {
        // The check itself sets the flag, so the first VBI analyzer passes and a second one
        // throws.
        QUORVEL_ENFORCE(InvalidFormat, !std::exchange(vbiDataAnalyzerExists_, true), "!vbiDataAnalyzerExists_",
            "There can be only one VBIDataAnalyzer per Content Package (S436M-4.2).");
        return 1;
    }
    if (isGenericData && analyzer.essenceElementType() == ANC_ELEMENT) {
        QUORVEL_ENFORCE(InvalidFormat, !std::exchange(ancPacketsAnalyzerExists_, true), "!ancPacketsAnalyzerExists_",
            "There can be only one ANCPacketsAnalyzer per Content Package (S436M-4.2).");
        return 1;
    }
    // The new element is not in the item yet. With none there the number sought starts at 2, and
    // with three there at 5.
    return freeElementNumber(Kind::Data, item(Kind::Data).size() + 2);
}

// Padding

void Mux::Impl::padding(PaddingType type, ItemLimits const& itemLimits, unsigned int packageLimit)
{
    // The sizes are taken from the analyzers added so far; one that is added later does not change
    // them. They are read first, so that a conflict throws before the type and the limits are
    // replaced.
    berSizes_[Kind::System] = commonBERSize(Kind::System);
    for (Kind const kind : ESSENCE_KINDS)
        berSizes_[kind] = commonBERSize(kind);
    paddingType_ = type;
    itemLimits_ = itemLimits;
    packageLimit_ = packageLimit;
}

unsigned char Mux::Impl::commonBERSize(Kind kind) const
{
    // Zero means that no size is known yet. An item without analyzers gets the short size, while
    // sizes of 4 and 4 give 4, and 4 followed by 8 throws.
    unsigned char size = item(kind).empty() ? SHORT_BER_SIZE : 0;
    for (PreAnalyzerEntry const& entry : item(kind)) {
        QUORVEL_ENFORCE(NotImplemented, size == 0 || size == entry.analyzer->desiredBERSize(),
            "desiredBERSize == 0 || desiredBERSize == preAnalyzerEntry.analyzer -> desiredBERSize ()",
            "More than one analyzer of the same type exist with different configuration of desired BER type. This is "
            "not currently supported. See EssenceAnalyzer::desiredBERSize for more information.");
        size = entry.analyzer->desiredBERSize();
    }
    return size;
}

/// Returns the limit on the grid, with room for a fill item if it had to grow, or 0 for no limit.
unsigned int Mux::Impl::alignedLimit(long long limit, unsigned char berSize) const
{
    if (limit <= 0)
        return 0;
    auto const size = static_cast<std::uint64_t>(limit);
    // The last argument is the least room that a fill item needs, a key and a length. On a grid of
    // 512 with a length of 4 bytes, a limit of 1000 becomes 1024, since 24 bytes hold the 20
    // needed. A limit of 1010 leaves only 14 and so becomes 1536.
    return byteCount32(size + Utils::alignBytes(data_.kagSize, size, KEY_SIZE + berSizeFor(size, berSize)));
}

/// Returns the size of a content package if each of its items has a limit, and else 0.
unsigned int Mux::Impl::sumOfItemLimits() const
{
    std::uint64_t sum = 0;
    for (Kind const kind : {Kind::System, Kind::Compound, Kind::Picture, Kind::Sound, Kind::Data}) {
        if (item(kind).empty())
            continue;
        // One item without a limit makes the size of the whole package unknown, whatever the
        // others have. Items without analyzers take no space and were passed over above.
        if (itemLimit(kind) == 0)
            return 0;
        sum += itemLimit(kind);
    }
    return byteCount32(sum);
}

/// Makes the elements from that one to the last so far take exactly `limit` bytes together.
void Mux::Impl::padToLimit(std::size_t firstElement, unsigned int limit)
{
    // The list must hold at least one element from firstElement on, which both callers make sure
    // of. If there is just one, it opens and closes the item itself. The limit is kept at the last
    // element because the fill follows there.
    data_.elements[firstElement].opensItem = true;
    AnalyzerEntry& last = data_.elements.back();
    last.closesItem = true;
    last.hasFill = true;
    last.itemLimit = limit;
}

// Committing

std::unique_ptr<Source> Mux::Impl::commit()
{
    startCommit(packageUID ? &*packageUID : nullptr, materialType(/*mostKinds=*/1));
    for (PreAnalyzerEntry const& system : item(Kind::System))
        setupSystemElement(system);
    for (Kind const kind : useInputOrder ? std::span<Kind const>(inputOrder_) : ESSENCE_KINDS)
        setupItem(kind);

    // This waits until all elements are in the list, since the last of them carries the fill. The
    // item limits are all zero with this type, so setupItem has not marked any element before.
    if (paddingType_ == PAD_TO_EDIT_UNIT && !data_.elements.empty()) {
        data_.paddedSize = alignedLimit(packageLimit_, SHORT_BER_SIZE);
        padToLimit(0, data_.paddedSize);
    } else {
        // Without item limits the sum is 0, which stands for a package of no fixed size.
        data_.paddedSize = sumOfItemLimits();
    }
    return std::make_unique<FrameWorker_impl>(data_);
}

void Mux::Impl::setupSystemElement(PreAnalyzerEntry const& added)
{
    prepareAnalyzer(added);
    // The analyzer delivers its key and length as part of the value, so sizeElement must not count
    // them again.
    AnalyzerEntry entry{.analyzer = added.analyzer, .isWholeKLV = true};
    sizeElement(entry, added.pad);
    if (unsigned int const limit = itemLimit(Kind::System)) {
        QUORVEL_ENFORCE(InvalidFormat, entry.entryByteCount <= limit,
            "static_cast <Platform::Int32> (entry.entryByteCount) <= systemItemMaximumSize",
            "Trying to force into the GC a system Item maximum value smaller then the system Item size. Please "
            "increate the system item maximum size");
        // The item takes its whole limit even if the element is smaller: 600 bytes under a limit
        // of 1024 are entered as 1024.
        entry.entryByteCount = limit;
    }
    appendElement(std::move(entry), editUnitsPerPackage(*added.analyzer) > 1);
}

void Mux::Impl::setupItem(Kind kind)
{
    // An index is taken and not a reference, because the list may move its elements while it
    // grows. Taken before the loop, it stands for the first element of this item.
    std::size_t const firstElement = data_.elements.size();
    for (PreAnalyzerEntry const& added : item(kind))
        setupElement(added, static_cast<unsigned char>(item(kind).size()));
    if (!item(kind).empty() && itemLimit(kind) != 0)
        padToLimit(firstElement, itemLimit(kind));
}

void Mux::Impl::setupElement(PreAnalyzerEntry const& added, unsigned char elementCount)
{
    EssenceAnalyzer& analyzer = *added.analyzer;
    prepareAnalyzer(added);
    // Reordered frames depend on others in the stream, so a shift against the container is
    // accepted only for essence without such dependencies.
    QUORVEL_ENFORCE(InvalidFormat, !analyzer.containsTemporalDependencies() || added.temporalOffset == 0,
        "preEntry.temporalOffset.numerator () == 0",
        "A source with temporal reordoring must start at offset zero to the essence container.");

    // The four bytes are, in order, the item type, the number of elements in the item, the element
    // type and the element number.
    std::array const trackNumber{analyzer.itemTypeIdentifier(), analyzer.essenceElementCount(elementCount),
        analyzer.essenceElementType(), added.elementNumber};
    takeTrackNumber(added, trackNumber);
    KLV::Key const key = describeElement(added, trackNumber);
    AnalyzerEntry entry{
        .analyzer = added.analyzer, .key = analyzer.proposeKey(key), .temporalOffset = added.temporalOffset};
    // With the other padding types the fill belongs to the end of the item or package, so a single
    // element must not ask for its own.
    sizeElement(entry, added.pad && paddingType_ == PAD_TO_ELEMENT);
    appendElement(std::move(entry), editUnitsPerPackage(analyzer) > 1);
}

/// Returns how many of the analyzer's edit units a content package has room for.
long long Mux::Impl::editUnitsPerPackage(EssenceAnalyzer const& analyzer) const
{
    // Adding the package rate less one before the division rounds a started unit up. At 48000
    // units per second and 30000/1001 packages per second there are 1601.6 units per package,
    // which gives 1602.
    Rational<long long> const count = (widened(analyzer.editRate()) + widened(data_.rate) - 1) / widened(data_.rate);
    // Essence slower than the packages could come out as 0, but an element has room for at least
    // one unit.
    return std::max(truncated(count), 1LL);
}

/// Tells whether a value that is smaller than its bound may leave too little of `size` bytes for a fill item.
bool Mux::Impl::needsRoomForFill(AnalyzerEntry const& entry, std::uint64_t size) const
{
    EssenceAnalyzer& analyzer = *entry.analyzer;
    if (!analyzer.isCBE())
        return true;
    if (!variesInSize(analyzer))
        return false;
    // VBI and ANC data has that room where the grid adds a fill item, and at the end of a padded item or package.
    if (paddingType_ == PAD_TO_ELEMENT)
        return Utils::alignBytes(data_.kagSize, size, entry.entryKLLength) == 0;
    // If neither the item nor the package is padded, no later fill can take up the bytes that a
    // short value leaves, so the element has to reserve the room itself.
    return packageLimit_ == 0 && itemLimit(analyzer.essenceAnalyzerType()) == 0;
}

/// Works out how many bytes the element takes of each package, if its edit units have one size or are to be padded.
void Mux::Impl::sizeElement(AnalyzerEntry& entry, bool pad) const
{
    EssenceAnalyzer const& analyzer = *entry.analyzer;
    int const unitSize = analyzer.boundedEditUnitSize();
    // Without a bound there is nothing to calculate with, and a varying size is worked out only if
    // padding is wanted. The element then gets no byte count here, and fill makes sense only on a
    // grid wider than one byte.
    if (unitSize <= 0 || (!pad && !analyzer.isCBE())) {
        entry.hasFill = pad && data_.kagSize > 1;
        return;
    }
    long long const unitCount = editUnitsPerPackage(analyzer);
    // The product is formed in 64 bits, because the count times the unit size may exceed 32.
    std::uint64_t const valueSize = std::uint64_t{byteCount32(unitCount)} * static_cast<unsigned int>(unitSize);
    entry.entryKLLength = KEY_SIZE + berSizeFor(valueSize, analyzer.desiredBERSize());
    unsigned int const klLength = entry.isWholeKLV ? 0 : entry.entryKLLength;

    std::uint64_t size = klLength + valueSize;
    // The extra bytes have the size of a key and a length, enough for a fill item without a value.
    // For a whole KLV klLength is 0, so nothing is added.
    if (needsRoomForFill(entry, size))
        size += klLength;
    if (paddingType_ != PAD_TO_ELEMENT) {
        // Several units per package leave the count at 0, so only an element with a single unit
        // gets a fixed size here.
        entry.entryByteCount = unitCount > 1 ? 0 : byteCount32(size);
        entry.hasFill = pad;
        return;
    }
    std::uint64_t const alignment = Utils::alignBytes(data_.kagSize, size, entry.entryKLLength);
    // On a grid of 512, a value of 1000 bytes with a key and length of 20 takes 1020. The 4 bytes
    // up to 1024 cannot hold a fill item of 20, so the element grows to 1536.
    entry.entryByteCount = byteCount32(size + alignment);
    // Several units need fill even on the grid, because the count was rounded up: a package with
    // 1601 units in a place for 1602 has bytes left over.
    entry.hasFill = alignment != 0 || unitCount > 1;
}

// The public face

Mux::Mux(SharedPtr<Metadata::PartitionMetadata> metadata, Types::UniversalLabel const& essenceContainer,
    Rational<int> const& packageRate, Types::UMID32 const* packageUID, unsigned int timecodeTrackNumber,
    unsigned int timecodeTrackID, unsigned int firstTrackID, unsigned int trackIDStep)
    : impl_(std::make_unique<Impl>(
          ContainerData{std::move(metadata), nullptr, essenceContainer, packageRate}, firstTrackID, trackIDStep))
{
    // The identifier is copied, so the caller's object need not outlive the constructor.
    if (packageUID)
        impl_->packageUID = *packageUID;
    impl_->timecode().trackNumber = timecodeTrackNumber;
    impl_->timecode().trackID = timecodeTrackID;
}

// The caller supplies the package here, so there is neither header metadata nor an identifier to
// pass on.
Mux::Mux(Metadata::Structural::SourcePackage* package, Types::UniversalLabel const& essenceContainer,
    Rational<int> const& packageRate)
    : impl_(std::make_unique<Impl>(
          ContainerData{nullptr, package, essenceContainer, packageRate}, Impl::DEFAULT_FIRST_TRACK_ID, 1))
{
}

Mux::~Mux() = default;

void Mux::addAnalyzer(
    SharedPtr<EssenceAnalyzer> analyzer, bool pad, Rational<long long> const& temporalOffset, bool precharge)
{
    // The marker for an automatic number takes the place of a real one, so numbering is left to
    // Impl.
    addAnalyzer(std::move(analyzer), pad, temporalOffset, Impl::AUTOMATIC_ELEMENT_NUMBER, precharge);
}

void Mux::addAnalyzer(SharedPtr<EssenceAnalyzer> analyzer, bool pad, Rational<long long> const& temporalOffset,
    unsigned char elementNumber, bool precharge)
{
    impl_->addAnalyzer(std::move(analyzer), pad, temporalOffset, elementNumber, precharge);
}

bool Mux::nextBaseTrackID(unsigned int trackID) { return impl_->nextBaseTrackID(trackID); }

unsigned int Mux::nextBaseTrackID() const { return impl_->nextBaseTrackID(); }

void Mux::useAnalyzerInputOrderToSortContainer(bool useInputOrder) { impl_->useInputOrder = useInputOrder; }

bool Mux::useAnalyzerInputOrderToSortContainer() const { return impl_->useInputOrder; }

void Mux::multiplexAllEssence(bool all) { impl_->multiplexAllEssence(all); }

void Mux::kagSize(unsigned int size) { impl_->kagSize(size); }

// Each of the three padding calls replaces type and limits together, so the last one wins and
// nothing of an earlier choice remains.
void Mux::paddToElement() { impl_->padding(PAD_TO_ELEMENT, {}, 0); }

void Mux::paddToItem(int systemLimit, int compoundLimit, int pictureLimit, int soundLimit, int dataLimit)
{
    // The limits are looked up by kind, so they must stay in this order.
    impl_->padding(PAD_TO_ITEM, {systemLimit, compoundLimit, pictureLimit, soundLimit, dataLimit}, 0);
}

void Mux::paddToEditUnit(unsigned int limit) { impl_->padding(PAD_TO_EDIT_UNIT, {}, limit); }

Mux::PaddingType Mux::paddingType() const { return impl_->paddingType(); }

void Mux::indexFillPackets(bool) {}

void Mux::defaultStartTimecode(
    bool overrideEssence, unsigned char hours, unsigned char minutes, unsigned char seconds, unsigned char frames)
{
    impl_->timecode().defaultStart = {overrideEssence, hours, minutes, seconds, frames};
}

void Mux::suppressTimecodeDiscontinuities(bool suppress) { impl_->timecode().suppressDiscontinuities = suppress; }

void Mux::generateTimecodeTrack(bool generate) { impl_->timecode().generateTrack = generate; }

std::unique_ptr<Source> Mux::commit() { return impl_->commit(); }

} // namespace Quorvel::GenericContainer::Multiplexer
