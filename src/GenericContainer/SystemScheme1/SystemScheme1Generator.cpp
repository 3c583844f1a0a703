/*
 * Produces one system element per edit unit: a set with the number of frames, their timecodes and,
 * if a provider supplies it, metadata. The timecodes gather in queue_, where frameCount puts them
 * already coded, either from the provider or by counting on from the current timecode.
 * nextEditUnit then writes the whole queue into one element and empties it. The size is limited
 * both when timecodes are queued and when metadata is added.
 */
#include <Quorvel/GenericContainer/SystemScheme1/SystemScheme1Generator.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/Packets.h>
#include <Quorvel/KLV/Constant.h>

#include <utility>

namespace Quorvel::GenericContainer::SystemScheme1 {

using Templates::SharedPtr;

namespace {

using Bytes = std::vector<std::uint8_t>;

constexpr KLV::SetKey<"53.01.01.0d.01.03.01.14.02.01.00"> ELEMENT_KEY;
constexpr KLV::Constant<KLV::Key, KLV::Bytes("06.0e.2b.34.01.01.01.01.0f.01.00.00.00.00.00.00")> METADATA_KEY;
constexpr KLV::ValueLabel<"01.0d.01.03.01.02.7f.00.00"> GENERIC_CONTAINER_UL;
constexpr std::uint16_t FRAME_COUNT_TAG = 0x0101;
constexpr std::uint16_t TIMECODE_ARRAY_TAG = 0x0102;

constexpr std::size_t TAG_SIZE = 2;
constexpr std::size_t LOCAL_LENGTH_SIZE = 2;
// The frame count item takes 8 bytes, the head of the timecode array 12, and 1144 timecodes take
// 9152. That leaves 20 bytes for the key and length of the element.
constexpr int MAXIMUM_ELEMENT_SIZE = 9192;
/// With this many timecodes an element has exactly the maximum size.
constexpr std::size_t MAXIMUM_TIMECODE_COUNT = 1144;

template <typename Number>
void appendNumber(Bytes& bytes, std::uint64_t number)
{
    bytes.resize(bytes.size() + sizeof(Number));
    ByteCoders::storeBigEndian(static_cast<Number>(number), &bytes[bytes.size() - sizeof(Number)]);
}

void appendTimecodes(Bytes& set, std::vector<Timecode12M> const& timecodes)
{
    appendNumber<std::uint16_t>(set, FRAME_COUNT_TAG);
    appendNumber<std::uint16_t>(set, sizeof(std::uint32_t));
    appendNumber<std::uint32_t>(set, timecodes.size());

    appendNumber<std::uint16_t>(set, TIMECODE_ARRAY_TAG);
    // Two timecodes give a length of 2 * 4 + 2 * 8 = 24. Even 1144 of them need only 9160, which
    // fits into the 16 bits.
    appendNumber<std::uint16_t>(set, 2 * sizeof(std::uint32_t) + timecodes.size() * sizeof(Timecode12M));
    appendNumber<std::uint32_t>(set, timecodes.size());
    appendNumber<std::uint32_t>(set, sizeof(Timecode12M));
    for (Timecode12M const& timecode : timecodes)
        set.insert(set.end(), timecode.bytes.begin(), timecode.bytes.end());
}

/// Appends an item whose tag is the start of the metadata, and whose value is a KLV packet with the rest of it.
void appendMetadata(Bytes& set, DataIO::Chain const& metadata)
{
    if (metadata.size() < TAG_SIZE)
        QUORVEL_THROW(InvalidValue, "SystemItemMetadata must begin with a local tag of two bytes.");
    // The element must leave room for the fill item that pads it to the maximum size.
    if (SHORT_KL_SIZE + set.size() + LOCAL_LENGTH_SIZE + SHORT_KL_SIZE + metadata.size() >
        MAXIMUM_ELEMENT_SIZE - SHORT_KL_SIZE)
        QUORVEL_THROW(InvalidValue, "SystemItemMetadata size is bigger than allowed.");

    // With one timecode the set has 28 bytes before this item, so the check above admits 9172 - 20
    // - 28 - 2 - 20 = 9102 bytes of metadata, its tag included.
    auto const joined = metadata.makeSlice(0, metadata.size());
    auto const packet = shortPacket(METADATA_KEY(), {joined->data() + TAG_SIZE, joined->size() - TAG_SIZE});
    set.insert(set.end(), joined->data(), joined->data() + TAG_SIZE);
    appendNumber<std::uint16_t>(set, packet->size());
    set.insert(set.end(), packet->data(), packet->data() + packet->size());
}

} // namespace

SystemScheme1Generator::SystemScheme1Generator(
    SharedPtr<TimeCodeProvider> timeCodeProvider, SharedPtr<SystemItemMetadataProvider> metadataProvider)
    : SystemScheme1Generator(Utils::TimeCode(), std::move(metadataProvider))
{
    if (!timeCodeProvider)
        QUORVEL_THROW(InvalidValue, "TimeCodeProvider is null, please check this.");
    timeCodeProvider_ = std::move(timeCodeProvider);
}

SystemScheme1Generator::SystemScheme1Generator(
    Utils::TimeCode start, SharedPtr<SystemItemMetadataProvider> metadataProvider)
    : SystemGenerator(1, GENERIC_CONTAINER_UL(), MAXIMUM_ELEMENT_SIZE),
      metadataProvider_(std::move(metadataProvider))
{
    timecode(start);
}

void SystemScheme1Generator::frameCount(unsigned int count)
{
    // The queue never grows past the maximum, so this subtraction cannot wrap. A count that does
    // not fit queues nothing: behind 1140 timecodes, 4 are accepted and 5 are rejected.
    if (count > MAXIMUM_TIMECODE_COUNT - queue_.size())
        QUORVEL_THROW(InvalidValue, "A System Scheme 1 element cannot hold more than 1144 timecodes.");
    for (unsigned int number = 0; number < count; ++number) {
        if (timeCodeProvider_)
            takeTimecodeFrom(*timeCodeProvider_);
        // Without a provider the timecode is written before it advances, so the start itself comes
        // first: two frames from 10:00:00:00 store :00 and :01, and leave :02 for the next call.
        writeTimecode12M(queue_.emplace_back(), timecode());
        if (!timeCodeProvider_)
            timecode(timecode() + 1);
    }
}

void SystemScheme1Generator::currentTimeCode(Utils::TimeCode const& timecode)
{
    // The copy is a plain timecode, without binary groups.
    SystemGenerator::timecode(Utils::TimeCode(timecode));
}

unsigned char SystemScheme1Generator::itemTypeIdentifier() const { return ItemType::GC_SYSTEM; }

bool SystemScheme1Generator::nextEditUnit(EditUnit& unit)
{
    // A provider is asked for one timecode if the host has queued none. Without a provider, an
    // empty queue gives an element with a frame count of 0.
    if (timeCodeProvider_ && queue_.empty())
        frameCount(1);
    Bytes set;
    appendTimecodes(set, queue_);
    DataIO::Chain metadata;
    if (metadataProvider_)
        metadataProvider_->systemItemMetadata(metadata);
    if (!metadata.empty())
        appendMetadata(set, metadata);

    // The metadata has been accepted by now. Had it been rejected, the unit would be untouched and
    // queue_ would still hold its timecodes.
    startEditUnit(unit);
    unit.data.push_back(shortPacket(ELEMENT_KEY(), set));
    queue_.clear();
    return true;
}

} // namespace Quorvel::GenericContainer::SystemScheme1
