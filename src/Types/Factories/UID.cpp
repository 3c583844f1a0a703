#include <Quorvel/Types/Factories/UID.h>

#include <Quorvel/ByteCoders/BCDCoder.h>
#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/Initializer.h>
#include <Quorvel/Platform/Network.h>
#include <Quorvel/Platform/RandomBytes.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/Calendar.h>
#include <Quorvel/Utils/DeterministicMode.h>

#include <algorithm>
#include <chrono>
#include <mutex>

namespace Quorvel::Types::Factories {

namespace {

using namespace std::chrono;
using namespace UID;

// All functions here but randomBytes run under the singleton mutex. Those that have an `out` leave the random bytes in
// there as they are.

constexpr std::size_t MAC_SIZE = 6;

template <std::size_t N>
using Bytes = std::array<std::uint8_t, N>;

/// Asking the system for random bytes takes longest, so no thread has to wait while another one does.
template <std::size_t N>
Bytes<N> randomBytes()
{
    Bytes<N> bytes;
    Platform::fillRandom(bytes.data(), N);
    return bytes;
}

/// The next number of the deterministic mode, the lowest byte first, and then bytes of 1.
template <std::size_t N>
Bytes<N> sequential()
{
    Bytes<N> bytes;
    bytes.fill(1);
    ByteCoders::storeLittleEndian(Utils::DeterministicMode::counter().next(), bytes.data());
    return bytes;
}

/// The time of day in milliseconds, the date and the time zone (8 bytes).
void setSMPTETimeSnap(std::uint8_t* out)
{
    constexpr int FIRST_OF_JANUARY_1970 = 40587; // as a Modified Julian Date
    auto const now = floor<milliseconds>(system_clock::now());
    auto const today = floor<days>(now);
    ByteCoders::storeLittleEndian(static_cast<std::uint32_t>((now - today).count()), out);
    ByteCoders::encodeBCD(out + 4, FIRST_OF_JANUARY_1970 + static_cast<int>(today.time_since_epoch().count()));
    out[7] = 0x80 | (Utils::Calendar::getTimeZone() & 0x3F);
}

/// The time in steps of 100 nanoseconds since the beginning of the Gregorian calendar; never the same twice.
std::uint64_t nextTime()
{
    using Steps = duration<std::uint64_t, std::ratio<1, 10'000'000>>;
    constexpr Steps BEFORE_1970 = days(141'427);
    static std::uint64_t last = 0;
    auto const now = BEFORE_1970 + duration_cast<Steps>(system_clock::now().time_since_epoch());
    return last = std::max(now.count(), last + 1);
}

/// The first 8 bytes of a UUID.
void setUUIDTimeSnap(std::uint8_t* out, TimeSnapVersion version)
{
    switch (version) {
    case TIME_SNAP_VERSION_1: {
        std::uint64_t const time = nextTime();
        ByteCoders::storeBigEndian(static_cast<std::uint32_t>(time), out);
        ByteCoders::storeBigEndian(static_cast<std::uint16_t>(time >> 32), out + 4);
        ByteCoders::storeBigEndian(static_cast<std::uint16_t>(0x1000 | time >> 48), out + 6);
        return;
    }
    case TIME_SNAP_VERSION_2:
        QUORVEL_THROW(NotImplemented, "setUUIDTimeSnap:: TIME_SNAP_VERSION_2 not implemented: use TIME_SNAP_VERSION_1");
    case TIME_SNAP_VERSION_3:
        QUORVEL_THROW(NotImplemented, "setUUIDTimeSnap:: TIME_SNAP_VERSION_3 not implemented: use TIME_SNAP_VERSION_1");
    case TIME_SNAP_VERSION_4:
        out[6] = 0x40 | (out[6] & 0x0F);
        return;
    }
    QUORVEL_THROW(Assertion, "setUUIDTimeSnap:: TIME_SNAP_VERSION_ other not implemented: use TIME_SNAP_VERSION_1");
}

void setUUID(std::uint8_t* out, TimeSnapVersion version)
{
    setUUIDTimeSnap(out, version);
    out[8] = 0x80 | (out[8] & 0x3F); // the variant of RFC 4122
    std::copy_n(Platform::Network::macAddress(), MAC_SIZE, out + 10);
}

void setMaterialNumber(std::uint8_t* out, MaterialNumberType type, TimeSnapVersion version)
{
    std::uint8_t const* const mac = Platform::Network::macAddress();
    switch (std::uint32_t{type}) {
    case 0x00:
    case MNMI_SMPTE:
        setSMPTETimeSnap(out);
        std::copy_n(mac, MAC_SIZE, out + 10);
        return;
    case MNMI_UUID:
        setUUID(out, version);
        return;
    case MNMI_MASKED:
        QUORVEL_THROW(NotImplemented, "setMaterialNumber:: MNMI_MASKED not implemented: use other type");
    case MNMI_IEEE1394NETWORK:
        setSMPTETimeSnap(out);
        std::copy_n(mac, 3, out + 8);
        std::fill_n(out + 11, 2, std::uint8_t{0xFF});
        std::copy_n(mac + 3, 3, out + 13);
        return;
    default:
        QUORVEL_THROW(Assertion, "setMaterialNumber:: default not implemented: use other type");
    }
}

void setInstanceNumber(std::uint8_t* out, InstanceNumberType type, std::uint32_t value)
{
    switch (type) {
    case INSTANCE_LOCAL:
        for (int i = 0; i < 3; ++i)
            out[i] = static_cast<std::uint8_t>(value >> (8 + 8 * i));
        return;
    case INSTANCE_NOT_DEFINED:
    case INSTANCE_RANDOM:
        return;
    case INSTANCE_COPY:
        out[0] = static_cast<std::uint8_t>(value);
        return;
    }
    QUORVEL_THROW(Assertion, "Not defined. Please use other method for InstanceNumber generation.");
}

} // namespace

UUID UID::generateUUID(TimeSnapVersion version)
{
    auto bytes = randomBytes<16>();
    std::lock_guard const lock(Initializer::instance().singletonMutex());
    if (Utils::DeterministicMode::isOn())
        return UUID(sequential<16>().data());
    setUUID(bytes.data(), version);
    return UUID(bytes.data());
}

UMID32 UID::generateBasicUMID(MaterialType materialType, MaterialNumberType materialNumberType,
    InstanceNumberType instanceNumberType, TimeSnapVersion version, std::uint32_t instanceValue)
{
    auto bytes = randomBytes<32>();
    std::lock_guard const lock(Initializer::instance().singletonMutex());
    if (Utils::DeterministicMode::isOn())
        return UMID32(sequential<32>().data());

    std::ranges::copy(
        Bytes<13>{0x06, 0x0A, 0x2B, 0x34, 0x01, 0x01, 0x01, 0x05, 0x01, 0x01, static_cast<std::uint8_t>(materialType),
            static_cast<std::uint8_t>(std::uint32_t{instanceNumberType} | materialNumberType), 0x13},
        bytes.begin());
    setInstanceNumber(&bytes[13], instanceNumberType, instanceValue);
    setMaterialNumber(&bytes[16], materialNumberType, version);
    return UMID32(bytes.data());
}

} // namespace Quorvel::Types::Factories
