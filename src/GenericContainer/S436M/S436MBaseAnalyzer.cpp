/*
 * Cuts an S436M stream into edit units, each holding one element: a packet count followed by that
 * many packets. nextEditUnit reads through readElement, readPacket and readBytes, and
 * processPayload sees each payload on the way. inputFailed_ and endsInsideElement_ carry trouble
 * with the input from one call to the next. If setMetadata has attached a collector, it counts the
 * units, and finalize lets it write the final durations.
 */
#include <Quorvel/GenericContainer/S436M/S436MBaseAnalyzer.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/GuardInput.h>
#include <Quorvel/Essence/CheckEditRate.h>
#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/Packets.h>
#include <Quorvel/GenericContainer/S436M/S436MMetadataCollector.h>
#include <Quorvel/Templates/Fractions.h>

#include <utility>

namespace Quorvel::GenericContainer::S436M {

using ByteCoders::loadBigEndian;
using Templates::Rational;

namespace {

constexpr std::uint64_t PACKET_COUNT_SIZE = 2;

// A packet or line begins with its line number (2 bytes), wrapping type (1), sample coding (1) and sample count (2).
// The header of its payload array follows: the number of elements (4) and their size (4).
constexpr std::uint64_t ARRAY_COUNT_OFFSET = 6;
constexpr std::uint64_t ARRAY_ELEMENT_SIZE_OFFSET = 10;
constexpr std::uint64_t PACKET_HEADER_SIZE = 14;

} // namespace

S436MBaseAnalyzer::S436MBaseAnalyzer(Templates::SharedPtr<DataIO::SliceSource> source, Rational<int> editRate)
    : reader_(std::move(source)),
      editRate_(editRate)
{
    Essence::checkEditRate(editRate);
}

S436MBaseAnalyzer::~S436MBaseAnalyzer() = default;

// The collector takes the rate when it is built, so a change after setMetadata alters the unit
// durations but not the collector's rate.
void S436MBaseAnalyzer::editRate(Rational<int> const& rate)
{
    Essence::checkEditRate(rate);
    editRate_ = rate;
}

unsigned char S436MBaseAnalyzer::itemTypeIdentifier() const { return ItemType::GC_DATA; }

unsigned char S436MBaseAnalyzer::desiredBERSize() const { return SHORT_BER_SIZE; }

bool S436MBaseAnalyzer::setMetadata(Metadata::PartitionMetadata& metadata, Metadata::Structural::SourcePackage* package,
    unsigned int trackNumber, unsigned int trackID)
{
    // Only the first call attaches a collector. Later ones return false and leave it as it is.
    if (collector_)
        return false;
    MetadataBuilder::Setup const setup{
        metadata, package, multipleDescriptorOf(package), trackNumber, trackID, preChargeDuration_, duration_};
    collector_ = std::make_unique<S436MMetadataCollector>(setup, *this);
    return true;
}

bool S436MBaseAnalyzer::finalize()
{
    // The result tells whether metadata was set up. A repeated call gives the same result, as
    // finish does its work once.
    if (collector_)
        collector_->finish();
    return collector_ != nullptr;
}

bool S436MBaseAnalyzer::preload()
{
    DataIO::refuseFailedInput(inputFailed_);
    return true;
}

bool S436MBaseAnalyzer::done()
{
    return DataIO::guardInput(inputFailed_, [this] { return endsInsideElement_ || !reader_.hasData(); });
}

bool S436MBaseAnalyzer::nextEditUnit(EditUnit& unit)
{
    // The unit is marked invalid first, so that it does not pass for a good one at the end of the
    // input or when reading throws.
    unit.valid = false;
    if (done())
        return false;
    DataIO::Chain element;
    DataIO::guardInput(inputFailed_, [&] { readElement(element); });
    unit.data.push_back(element);
    unit.duration = periodOf(editRate_);
    unit.skippedByteCount = 0;
    unit.valid = true;
    if (collector_)
        collector_->incrementPositionCounter();
    return true;
}

void S436MBaseAnalyzer::readElement(DataIO::Chain& element)
{
    // The count stays at the front of the element, so a count of 0 gives an element of just these
    // two bytes.
    element = readBytes(PACKET_COUNT_SIZE);
    auto const packetCount = loadBigEndian<std::uint16_t>(element.makeSlice(0, PACKET_COUNT_SIZE)->data());
    for (unsigned int packet = 0; packet < packetCount; ++packet)
        readPacket(element);
}

void S436MBaseAnalyzer::readPacket(DataIO::Chain& element)
{
    auto header = readBytes(PACKET_HEADER_SIZE).makeSlice(0, PACKET_HEADER_SIZE);
    // Both factors are widened to 64 bits, because the product of two 32-bit numbers may not fit
    // into 32. A count of 8 with a size of 4 makes a payload of 32 bytes.
    std::uint64_t const count = loadBigEndian<std::uint32_t>(header->data() + ARRAY_COUNT_OFFSET);
    std::uint64_t const size = loadBigEndian<std::uint32_t>(header->data() + ARRAY_ELEMENT_SIZE_OFFSET);
    DataIO::Chain payload = readBytes(count * size);
    processPayload(*payload.makeSlice(0, payload.size()));
    element.push_back(std::move(header));
    element.push_back(payload);
}

DataIO::Chain S436MBaseAnalyzer::readBytes(std::uint64_t size)
{
    DataIO::Chain bytes;
    reader_.read(size, bytes);
    if (bytes.size() < size) {
        // This is set before the throw because done() reads it: a stream cut off inside an element
        // counts as ended.
        endsInsideElement_ = true;
        QUORVEL_THROW(InvalidFormat, "Input stream is not according to format.");
    }
    return bytes;
}

} // namespace Quorvel::GenericContainer::S436M
