/*
 * Keeps the system metadata pack as one array of bytes, value_, which goes out unchanged as the
 * value of a packet. The setters write at fixed offsets, and those of the label, the stamps and
 * the items also keep the presence bits of the bitmap. The getters decode the same bytes, so they
 * work on a pack that was read as on one that was built. Only the rate is also kept decoded, in
 * packageRate_, because the timecode getters cannot interpret a stamp without it.
 */
#include <Quorvel/GenericContainer/SystemMetadataPack.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/GenericContainer/Packets.h>
#include <Quorvel/GenericContainer/Timecode12M.h>
#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Templates/Fractions.h>

#include <algorithm>

namespace Quorvel::GenericContainer {

using Templates::Rational;

namespace {

constexpr KLV::SetKey<"05.01.01.0d.01.03.01.04.01.01.00"> PACK_KEY;

// These are the offsets of the fields in the value. The content package type and the channel handle stay zero.
constexpr std::size_t BITMAP = 0;
constexpr std::size_t PACKAGE_RATE = 1;
constexpr std::size_t CONTINUITY_COUNT = 5;
constexpr std::size_t LABEL = 7;
// This slot reaches up to the user stamp and so has 17 bytes, but writeStamp fills only the first
// nine: the type and the eight bytes of the timecode.
constexpr std::size_t CREATION_STAMP = 23;
constexpr std::size_t USER_STAMP = 40;

// These are the bits of the system metadata bitmap.
constexpr std::uint8_t HAS_LABEL = 0x40;
constexpr std::uint8_t HAS_CREATION_STAMP = 0x20;
constexpr std::uint8_t HAS_USER_STAMP = 0x10;
constexpr std::uint8_t HAS_PICTURE_ITEM = 0x08;
constexpr std::uint8_t HAS_SOUND_ITEM = 0x04;
constexpr std::uint8_t HAS_DATA_ITEM = 0x02;
constexpr std::uint8_t HAS_CONTROL_ELEMENT = 0x01;

// The rate byte has the index into this table in bits 5 to 1. Its bit 0 divides the rate by 1.001.
constexpr std::array RATES{0, 24, 25, 30, 48, 50, 60, 72, 75, 90, 96, 100, 120};
constexpr unsigned RATE_CODE_MASK = 0x1F;
constexpr std::uint8_t RATE_IS_FRACTIONAL = 0x01;
constexpr Rational<int> FRACTIONAL_FACTOR(1000, 1001);

// Codes 30000/1001 as 7: the denominator marks it as fractional, dividing by 1000/1001 gives 30,
// which has index 3, and 3 << 1 | 1 is 7. A nominal rate that the table lacks gets index 0.
std::uint8_t codedRate(Rational<int> const& rate)
{
    bool const fractional = rate.denominator() == FRACTIONAL_FACTOR.denominator();
    int const nominal = (fractional ? rate / FRACTIONAL_FACTOR : rate).numerator();
    auto const found = std::find(RATES.begin(), RATES.end(), nominal);
    auto const code = found == RATES.end() ? 0 : found - RATES.begin();
    return static_cast<std::uint8_t>(code << 1 | (fractional ? RATE_IS_FRACTIONAL : 0));
}

// Reverses codedRate, so that 7 becomes 30000/1001 again. Five bits can hold codes up to 31, but
// the table ends at 12, so the codes behind it give a rate of 0.
Rational<int> decodedRate(std::uint8_t byte)
{
    unsigned const code = byte >> 1 & RATE_CODE_MASK;
    Rational<int> const nominal = code < RATES.size() ? RATES[code] : 0;
    return byte & RATE_IS_FRACTIONAL ? nominal * FRACTIONAL_FACTOR : nominal;
}

} // namespace

// The exact rate stays in packageRate_ even if the table cannot express it. The timecode getters
// of this object then still work, while a reader of the serialized pack finds a rate of 0.
SystemMetadataPack::SystemMetadataPack(Rational<int> const& packageRate) : packageRate_(packageRate)
{
    value_[PACKAGE_RATE] = codedRate(packageRate);
}

SystemMetadataPack::SystemMetadataPack(DataIO::SliceReader& reader)
{
    DataIO::Chain value;
    reader.read(VALUE_SIZE, value);
    QUORVEL_ENFORCE(NotEnoughData, value.size() == VALUE_SIZE, "slice -> size () == sizeof (WholePack)",
        "Not enough data to read SystemMetadataPack");
    std::copy_n(value.makeSlice(0, VALUE_SIZE)->data(), VALUE_SIZE, value_.begin());
    packageRate_ = decodedRate(value_[PACKAGE_RATE]);
}

std::unique_ptr<DataIO::Slice> SystemMetadataPack::serialize() const { return shortPacket(PACK_KEY(), value_); }

unsigned long long SystemMetadataPack::serializedSize() const { return SHORT_KL_SIZE + VALUE_SIZE; }

// The count has 16 bits and wraps from 65,535 to 0.
void SystemMetadataPack::incrementContinuityCount()
{
    auto count = ByteCoders::loadBigEndian<std::uint16_t>(&value_[CONTINUITY_COUNT]);
    ByteCoders::storeBigEndian(++count, &value_[CONTINUITY_COUNT]);
}

void SystemMetadataPack::universalLabel(Types::UniversalLabel const& label)
{
    flag(HAS_LABEL, true);
    std::copy_n(label.rawBuffer(), label.size(), &value_[LABEL]);
}

Types::UniversalLabel SystemMetadataPack::universalLabel() const { return Types::UniversalLabel(&value_[LABEL]); }

void SystemMetadataPack::creationTimecode(Utils::TimeCode const& timecode)
{
    writeStamp(HAS_CREATION_STAMP, CREATION_STAMP, timecode);
}

Utils::TimeCode SystemMetadataPack::creationTimecode() const { return readStamp(HAS_CREATION_STAMP, CREATION_STAMP); }

void SystemMetadataPack::userTimecode(Utils::TimeCode const& timecode)
{
    writeStamp(HAS_USER_STAMP, USER_STAMP, timecode);
}

Utils::TimeCode SystemMetadataPack::userTimecode() const { return readStamp(HAS_USER_STAMP, USER_STAMP); }

void SystemMetadataPack::pictureItem(bool present) { flag(HAS_PICTURE_ITEM, present); }

bool SystemMetadataPack::pictureItem() const { return flag(HAS_PICTURE_ITEM); }

void SystemMetadataPack::soundItem(bool present) { flag(HAS_SOUND_ITEM, present); }

bool SystemMetadataPack::soundItem() const { return flag(HAS_SOUND_ITEM); }

void SystemMetadataPack::dataItem(bool present) { flag(HAS_DATA_ITEM, present); }

bool SystemMetadataPack::dataItem() const { return flag(HAS_DATA_ITEM); }

void SystemMetadataPack::controlElement(bool present) { flag(HAS_CONTROL_ELEMENT, present); }

bool SystemMetadataPack::controlElement() const { return flag(HAS_CONTROL_ELEMENT); }

void SystemMetadataPack::flag(std::uint8_t bit, bool set)
{
    value_[BITMAP] = static_cast<std::uint8_t>(set ? value_[BITMAP] | bit : value_[BITMAP] & ~bit);
}

bool SystemMetadataPack::flag(std::uint8_t bit) const { return (value_[BITMAP] & bit) != 0; }

void SystemMetadataPack::writeStamp(std::uint8_t bit, std::size_t offset, Utils::TimeCode const& timecode)
{
    Timecode331M stamp;
    writeTimecode331M(stamp, timecode);
    flag(bit, true);
    value_[offset] = stamp.type;
    std::copy(stamp.timecode.bytes.begin(), stamp.timecode.bytes.end(), &value_[offset + 1]);
}

Utils::TimeCode SystemMetadataPack::readStamp(std::uint8_t bit, std::size_t offset) const
{
    // The timecode needs whole frames per second, so 30000/1001 becomes 30. A rate of 0, as an
    // unknown code gives, leads to the same empty timecode as a missing stamp.
    auto const frameRate = static_cast<unsigned char>(roundedUp(packageRate_));
    if (!flag(bit) || frameRate == 0)
        return {};
    // Only the digits and the drop-frame flag are read, because writers use the other flags as they please.
    constexpr std::array<std::uint8_t, 4> DIGITS_AND_DROP_FRAME{0x7F, 0x7F, 0x7F, 0x3F};
    Timecode12M timecode;
    // The masks clear every bit that can hold the field phase, so it comes back as false. The
    // binary groups in the last four bytes are not copied, since readTimecode12M does not look at
    // them.
    for (std::size_t i = 0; i < DIGITS_AND_DROP_FRAME.size(); ++i)
        timecode.bytes[i] = value_[offset + 1 + i] & DIGITS_AND_DROP_FRAME[i];
    return readTimecode12M(timecode, frameRate);
}

} // namespace Quorvel::GenericContainer
