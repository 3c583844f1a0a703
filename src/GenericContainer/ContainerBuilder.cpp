/*
 * Collects analyzers and turns them into the ContainerData that a worker receives. While analyzers
 * are being added, admit checks one and gives it a track ID and element number, and append stores
 * it by kind and widens the KAG. At commit, startCommit creates the source package first, because
 * describeElement passes it to the analyzers. Derived builders then prepare the analyzers, claim
 * track numbers and append the finished elements. The sets of used track IDs and track numbers
 * keep both unique within a container.
 */
#include "ContainerBuilder.h"

#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/DescriptorValues.h>
#include <Quorvel/MXFIO/EssenceUtils.h>
#include <Quorvel/Metadata/NewSets.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/ContentStorage.h>
#include <Quorvel/Metadata/Structural/MultipleDescriptor.h>
#include <Quorvel/Metadata/Structural/Preface.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Metadata/Structural/SourcePackage.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Templates/Fractions.h>
#include <Quorvel/Templates/SafeCast.h>
#include <Quorvel/Types/Factories/TimeStamp.h>

#include <algorithm>
#include <limits>
#include <numeric>
#include <utility>

namespace Quorvel::GenericContainer {

using namespace Metadata::Structural;
using namespace Types::Factories::UID;
using Templates::Rational;
using Templates::safeCast;

namespace {

/// An item takes another element while it has at most this many.
constexpr std::size_t MAXIMUM_ITEM_COUNT = 127;

/// What differs between the kinds of analyzers, in the order of their values.
struct KindFacts {
    // materialType picks this value when the item holds exactly one element, and the next one when
    // it holds more.
    MaterialType oneElement;
    MaterialType severalElements;
    char const* roomExpression;
    char const* roomMessage;
};
// Indexed by kind, so the rows must keep the order of the enumeration. The system row is not used
// for material types, because ESSENCE_KINDS leaves that kind out.
constexpr KindFacts KINDS[] = {
    {MATERIAL_NOT_IDENTIFIED, MATERIAL_NOT_IDENTIFIED, "", ""},
    {MATERIAL_MIXED, MATERIAL_MIXED, "compound_.size () <= MAXIMUM_ITEM_COUNT",
        "Trying to add more CompoundAnalyzers than allowed"},
    {MATERIAL_PICTURE, MATERIAL_PICTURES, "picture_.size () <= MAXIMUM_ITEM_COUNT",
        "Trying to add more PictureAnalyzers than allowed"},
    {MATERIAL_SOUND, MATERIAL_SOUNDS, "sound_.size () <= MAXIMUM_ITEM_COUNT",
        "Trying to add more than SoundAnalyzers than allowed"},
    {MATERIAL_DATA, MATERIAL_DATA_ITEMS, "data_.size () <= MAXIMUM_ITEM_COUNT", ""},
};

// Throws instead of returning null, so createSourcePackage can use the result without a further
// check.
ContentStorage& contentStorageOf(Metadata::PartitionMetadata const& metadata)
{
    Preface const* const preface = findPreface(metadata);
    ContentStorage* const storage = preface ? preface->contentStorage() : nullptr;
    if (!storage)
        QUORVEL_THROW(InvalidStructure, "The header metadata has no ContentStorage.");
    return *storage;
}

} // namespace

bool variesInSize(EssenceAnalyzer const& analyzer)
{
    if (!analyzer.isCBE())
        return true;
    unsigned char const type = analyzer.essenceElementType();
    // The two type values identify VBI and ANC only within a data item, so the item type has to be
    // compared as well.
    return analyzer.itemTypeIdentifier() == ItemType::GC_DATA && (type == VBI_ELEMENT || type == ANC_ELEMENT);
}

ContainerBuilder::ContainerBuilder(ContainerData data, unsigned int firstTrackID, unsigned int trackIDStep)
    : data_(std::move(data)),
      nextTrackID_(firstTrackID),
      trackIDStep_(trackIDStep)
{
    // The period derived from this rate later serves as a divisor in takePrecharge and as the
    // limit for offsets in admit, so zero must not get through.
    if (data_.rate.numerator() <= 0 || data_.rate.denominator() == 0)
        QUORVEL_THROW(InvalidValue, "The rate of a generic container must be positive.");
}

// Adding analyzers

void ContainerBuilder::kagSize(unsigned int size)
{
    // The least common multiple with 0 is 0.
    data_.kagSize =
        safeCast<unsigned int, Exceptions::InvalidValue>(std::lcm<std::uint64_t, std::uint64_t>(data_.kagSize, size));
}

bool ContainerBuilder::nextBaseTrackID(unsigned int trackID)
{
    // A used ID is refused and the current base stays. This includes the ID given to the latest
    // analyzer, since admit leaves nextTrackID_ on it.
    if (usedTrackIDs_.contains(trackID))
        return false;
    nextTrackID_ = trackID;
    return true;
}

void ContainerBuilder::skipUsedTrackIDs()
{
    while (usedTrackIDs_.contains(nextTrackID_)) {
        // A step of 0 would loop forever, and a step beyond the remaining range would wrap around.
        // Comparing with the difference avoids overflow in the test itself. With 256 taken and a
        // step of 1, the next candidate is 257.
        if (trackIDStep_ == 0 || trackIDStep_ > std::numeric_limits<unsigned int>::max() - nextTrackID_)
            QUORVEL_THROW(InvalidValue, "The track ID is taken, and the step does not lead to a free one.");
        nextTrackID_ += trackIDStep_;
    }
}

// Only reserves and computes; the entry does not count towards its item until it is passed to
// append.
ContainerBuilder::PreAnalyzerEntry ContainerBuilder::admit(Templates::SharedPtr<EssenceAnalyzer> analyzer,
    unsigned char elementNumber, Rational<long long> temporalOffset, bool precharge)
{
    // Checked first because the kind indexes both items_ and KINDS below. The cast to an unsigned
    // type also turns a negative value into one that is too large.
    if (!analyzer || static_cast<std::size_t>(analyzer->essenceAnalyzerType()) >= KIND_COUNT)
        QUORVEL_THROW(Assertion, "Unknown EssenceAnalyzer type.");
    Kind const kind = analyzer->essenceAnalyzerType();

    if (precharge && temporalOffset <= 0)
        temporalOffset = takePrecharge(*analyzer, temporalOffset);
    Rational<long long> const period = widened(periodOf(data_.rate));
    // Exactly one period is still allowed in either direction. At 25 packages per second, an
    // offset of 1/25 s passes and 1/20 s throws. A negative offset that went through takePrecharge
    // is already shorter than a period.
    QUORVEL_ENFORCE(OperationNotAllowed, -period <= temporalOffset && temporalOffset <= period,
        "Templates::abs (temporalOffset) <= editUnitDuration",
        "Magnitude of temporalOffset must be smaller than or equal to the edit period.");

    // The base still holds the previous analyzer's ID, so it must move on before it is reserved
    // again.
    skipUsedTrackIDs();
    usedTrackIDs_.insert(nextTrackID_);
    // With 127 elements present one more is admitted, which makes 128; the next is refused. This
    // also guarantees that freeElementNumber finds a gap among the numbers 0 to 127.
    QUORVEL_ENFORCE(IndexOutOfBounds, items_[kind].size() <= MAXIMUM_ITEM_COUNT, KINDS[kind].roomExpression,
        kind == Kind::Data ? tooManyDataMessage() : KINDS[kind].roomMessage);
    // An explicit number is kept even if another element of the item has it; takeTrackNumber
    // rejects a resulting duplicate track number.
    if (elementNumber >= AUTOMATIC_ELEMENT_NUMBER)
        elementNumber = freeElementNumber(kind, items_[kind].size());
    return {std::move(analyzer), kind, temporalOffset, nextTrackID_, elementNumber};
}

unsigned char ContainerBuilder::freeElementNumber(Kind kind, std::size_t number) const
{
    auto const isTaken = [&](PreAnalyzerEntry const& entry) { return entry.elementNumber == number; };
    // Wraps from 127 to 0 and ends only if some number is free. If an item holds elements 0 and 2,
    // the search starts at its size, 2, finds that taken and returns 3.
    while (std::any_of(items_[kind].begin(), items_[kind].end(), isTaken))
        number = (number + 1) % AUTOMATIC_ELEMENT_NUMBER;
    return static_cast<unsigned char>(number);
}

/// Adds the whole edit units of a negative offset to the analyzer's precharge, and returns the rest of the offset.
Rational<long long> ContainerBuilder::takePrecharge(EssenceAnalyzer& analyzer, Rational<long long> const& offset) const
{
    Rational<long long> const early = -offset;
    // At 25 packages per second, an offset of -1/10 s is 2.5 edit units early. The rest is 1/50 s,
    // the precharge grows by 2/25 s, which is two edit units, and -1/50 s is returned.
    Rational<long long> const rest = early % widened(periodOf(data_.rate));
    Rational<int> const precharge = narrowed<Exceptions::InvalidState>(early - rest);
    analyzer.setPreChargeDuration(analyzer.getPreChargeDuration() + precharge);
    return -rest;
}

void ContainerBuilder::append(PreAnalyzerEntry entry)
{
    // Must come before the entry is moved from in the next statement.
    kagSize(entry.analyzer->requiredKAGSize());
    auto const& added = items_[entry.kind].emplace_back(std::move(entry));
    // The first analyzer supplies the timecode until a system analyzer replaces it. The raw
    // pointer stays valid when the vector grows, because it points to the shared analyzer and not
    // to the entry.
    if (!data_.timecodeSource || added.kind == Kind::System)
        data_.timecodeSource = added.analyzer.get();
}

std::size_t ContainerBuilder::essenceElementCount() const
{
    std::size_t count = 0;
    for (Kind const kind : ESSENCE_KINDS)
        count += items_[kind].size();
    return count;
}

// Committing

MaterialType ContainerBuilder::materialType(int mostKinds) const
{
    MaterialType type = MATERIAL_NOT_IDENTIFIED;
    int kinds = 0;
    for (Kind const kind : ESSENCE_KINDS) {
        // An empty item is not counted, thanks to the short circuit. One picture and two sounds
        // give MATERIAL_PICTURE with two kinds, which becomes MATERIAL_MIXED if mostKinds is 1.
        // Compound comes first in ESSENCE_KINDS, so its presence always yields mixed material.
        if (!items_[kind].empty() && ++kinds == 1)
            type = items_[kind].size() == 1 ? KINDS[kind].oneElement : KINDS[kind].severalElements;
    }
    return kinds > mostKinds ? MATERIAL_MIXED : type;
}

void ContainerBuilder::startCommit(Types::UMID32 const* packageUID, MaterialType materialType)
{
    // The flag is set before any work, so a commit that fails halfway cannot be started again
    // either.
    if (std::exchange(committed_, true))
        QUORVEL_THROW(InvalidState, "The container was already committed.");
    if (data_.metadata) {
        createSourcePackage(packageUID
                                ? *packageUID
                                : generateBasicUMID(materialType, MNMI_SMPTE, INSTANCE_RANDOM, TIME_SNAP_VERSION_1, 0));
    }
}

void ContainerBuilder::createSourcePackage(Types::UMID32 const& packageUID)
{
    // Looked up before any set is created, so metadata without a ContentStorage fails with nothing
    // added.
    ContentStorage& storage = contentStorageOf(*data_.metadata);
    Metadata::NewSets sets(*data_.metadata);
    auto& package = sets.create<SourcePackage>(StructuralMetadataKeys::sourcePackage());
    Types::Timestamp const now = Types::Factories::TimeStamp::getCurrentDate();
    package.packageUID(&packageUID);
    setProperty(package, &SourcePackage::packageName, L"Source Package");
    package.packageCreationDate(&now);
    package.packageModifiedDate(&now);

    // The system analyzer does not count, so a system item with one picture gets no
    // MultipleDescriptor. The package then has no descriptor yet when describeElement hands it to
    // the analyzer.
    if (essenceElementCount() > 1) {
        auto& descriptor = sets.create<MultipleDescriptor>(StructuralMetadataKeys::multipleDescriptor());
        setProperty(descriptor, &MultipleDescriptor::sampleRate, data_.rate);
        descriptor.essenceContainer(&data_.essenceContainer);
        package.descriptor(&descriptor);
    }
    storage.appendPackage(&package);
    // Called only when the package is complete and linked to the storage. The pointer in data_ is
    // set afterwards, so an earlier exception leaves it untouched.
    sets.keep();
    data_.sourcePackage = &package;
}

void ContainerBuilder::prepareAnalyzer(PreAnalyzerEntry const& added)
{
    EssenceAnalyzer& analyzer = *added.analyzer;
    analyzer.editRate(data_.rate);
    // The rate is set before preloading, and the questions about temporal dependencies and the
    // final rate come after it.
    QUORVEL_ENFORCE(InvalidFormat, analyzer.preload(), "isValid",
        L"The essence format is invalid" + elementText(added.kind, added.elementNumber));
    if (!analyzer.containsTemporalDependencies())
        return;
    QUORVEL_ENFORCE(InvalidFormat, !temporalReordering_, "temporalReordering_ == false",
        "Trying to set two sources with temporal reordoring to the same generic container. MXF only allows for one "
        "source with temporal reordoring.");
    // The analyzer was given this rate above; the comparison finds one that reports a different
    // rate after preloading.
    QUORVEL_ENFORCE(InvalidFormat, analyzer.editRate() == data_.rate, "preEntry.analyzer -> editRate () == rate_",
        "Trying to set an essence analyzer with temporal reordoring and with editRate different from the content "
        "package.");
    temporalReordering_ = true;
    // Reordered essence needs index entries even if all content packages have the same size.
    data_.extendedTable = true;
}

void ContainerBuilder::takeTrackNumber(PreAnalyzerEntry const& added, std::array<std::uint8_t, 4> const& trackNumber)
{
    // The insertion itself is the test: it reports false if the same four bytes were claimed
    // before.
    if (!usedTrackNumbers_.insert(trackNumber).second)
        QUORVEL_THROW(
            AlreadySet, L"Two elements have the same type and number" + elementText(added.kind, added.elementNumber));
}

KLV::Key ContainerBuilder::describeElement(
    PreAnalyzerEntry const& entry, std::array<std::uint8_t, 4> const& trackNumber)
{
    // The first byte becomes the most significant one, so 15 01 05 00 in hexadecimal is read as
    // 0x15010500. The analyzer and the key both get this number.
    auto const number = ByteCoders::loadBigEndian<std::uint32_t>(trackNumber.data());
    // Without metadata only the key is made. With it, startCommit must have run, since it sets the
    // source package.
    if (data_.metadata)
        entry.analyzer->setMetadata(*data_.metadata, data_.sourcePackage, number, entry.trackID);
    return MXFIO::trackNumber2Key(Types::UInt32(number));
}

void ContainerBuilder::appendElement(AnalyzerEntry entry, bool needsPosTable)
{
    // Offset times rate is the offset in edit units, and a denominator other than 1 means a
    // fraction of one. At 25 packages per second, 1/50 s gives 1/2 and needs a PosTable, while
    // 1/25 s gives 1 and does not.
    bool const startsWithinPackage = (entry.temporalOffset * widened(data_.rate)).denominator() != 1;
    entry.hasPosTable = needsPosTable || startsWithinPackage || entry.analyzer->requiresPosTable();
    // One such element is enough to extend the table for the whole container, so the flag is never
    // cleared here.
    data_.extendedTable |= entry.hasPosTable;
    // An element that starts early has more than one edit unit in the first package.
    if (entry.temporalOffset < 0)
        entry.entryByteCount = 0;
    data_.elements.push_back(std::move(entry));
}

} // namespace Quorvel::GenericContainer
