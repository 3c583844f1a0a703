/*
 * Converts between the packed S328M record and Utils::TimeCode. Decoding and encoding walk through
 * the same bit layout in the same order, so a change to one function needs the matching change in
 * the other. Numbers are stored as a tens digit of two or three bits and a units digit of four.
 * The thirtyFrameFamily argument decides which of two bit positions holds the field phase and
 * whether the drop-frame bit counts.
 */
#include <Quorvel/Essence/MPEG/S328MHelpers.h>

#include <Quorvel/DataIO/BitWriter.h>
#include <Quorvel/DataIO/MemoryBitReader.h>
#include <Quorvel/Templates/Fractions.h>
#include <Quorvel/Templates/SafeCast.h>
#include <Quorvel/Utils/BitField.h>

namespace Quorvel::Essence::MPEG::S328MHelpers {

namespace {

constexpr unsigned int UNITS_BITS = 4;
constexpr unsigned int BINARY_GROUPS_BITS = 16; // between two marker bits
constexpr int HIGHEST_RATE_WITHOUT_FIELD_PHASE = 30;

std::uint8_t readDigits(DataIO::MemoryBitReader& reader, unsigned int tensBits)
{
    // The tens are read in a statement of their own, because C++ does not fix the order of two
    // reads within one sum. With three tens bits, 101 1001 gives 59.
    unsigned int const tens = Utils::readBits(reader, tensBits);
    return static_cast<std::uint8_t>(10 * tens + Utils::readBits(reader, UNITS_BITS));
}

/// Writes the lowest `count` bits of the value.
void write(DataIO::BitWriter& writer, unsigned int count, unsigned int value)
{
    writer.writeBits(static_cast<std::uint8_t>(value), 8 - count, count);
}

// The tens digit must fit its bits, as write() drops higher ones: two bits reach up to 39, three
// up to 79.
void writeDigits(DataIO::BitWriter& writer, unsigned int tensBits, unsigned int number)
{
    write(writer, tensBits, number / 10);
    write(writer, UNITS_BITS, number % 10);
}

void writeMarker(DataIO::BitWriter& writer) { write(writer, 1, 1); }

/// Leaves a field at the zeros with which the record starts.
void leaveZero(DataIO::BitWriter& writer, unsigned int count) { writer.seek(writer.bitOffset() + count); }

} // namespace

Utils::TimeCode decodeS328MTimecode(
    S328M_TIME_CODE const& record, Templates::Rational<int> rate, bool thirtyFrameFamily)
{
    DataIO::MemoryBitReader reader(record.bytes);
    reader.skipBits(1); // colour frame flag
    bool const dropFrame = Utils::readFlag(reader);
    auto const frames = readDigits(reader, 2);
    bool const fieldPhaseAtThirty = Utils::readFlag(reader);
    auto const seconds = readDigits(reader, 3);
    reader.skipBits(1); // marker bit
    reader.skipBits(1); // binary group flag
    auto const minutes = readDigits(reader, 3);
    bool const fieldPhaseAtTwentyFive = Utils::readFlag(reader);
    reader.skipBits(1); // binary group flag
    auto const hours = readDigits(reader, 2);

    // Rounding up turns 30000/1001 into 30, which is not above the limit, so the field phase bit
    // is ignored there; 60000/1001 becomes 60 and uses it. A result that does not fit a byte
    // throws InvalidValue.
    auto const frameRate = Templates::safeCast<std::uint8_t, Exceptions::InvalidValue>(roundedUp(rate));
    bool const fieldPhase = frameRate > HIGHEST_RATE_WITHOUT_FIELD_PHASE &&
                            (thirtyFrameFamily ? fieldPhaseAtThirty : fieldPhaseAtTwentyFive);
    return {frameRate, hours, minutes, seconds, frames, thirtyFrameFamily && dropFrame, fieldPhase};
}

S328M_TIME_CODE encodeS328MTimecode(Utils::TimeCode const& timeCode, bool thirtyFrameFamily)
{
    S328M_TIME_CODE record;
    DataIO::BitWriter writer(record.bytes.data(), record.bytes.size());
    leaveZero(writer, 1); // colour frame flag
    write(writer, 1, thirtyFrameFamily && timeCode.dropFrame());
    writeDigits(writer, 2, timeCode.frames());
    // One of the two field phase positions is written as zero, depending on the family, just as
    // the decoder ignores it.
    write(writer, 1, thirtyFrameFamily && timeCode.fieldPhase());
    writeDigits(writer, 3, timeCode.seconds());
    writeMarker(writer);
    leaveZero(writer, 1); // binary group flag
    writeDigits(writer, 3, timeCode.minutes());
    write(writer, 1, !thirtyFrameFamily && timeCode.fieldPhase());
    leaveZero(writer, 1); // binary group flag
    writeDigits(writer, 2, timeCode.hours());
    writeMarker(writer);
    // The set marker bits around the binary groups keep runs of zeros to 16 bits at most, too
    // short for the 23 zeros that begin a start code prefix.
    leaveZero(writer, BINARY_GROUPS_BITS);
    writeMarker(writer);
    leaveZero(writer, BINARY_GROUPS_BITS);
    writeMarker(writer);
    return record;
}

} // namespace Quorvel::Essence::MPEG::S328MHelpers
