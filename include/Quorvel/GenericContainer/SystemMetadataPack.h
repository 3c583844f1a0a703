#pragma once

#include <Quorvel/Templates/Rational.h>
#include <Quorvel/Types/UniversalLabel.h>
#include <Quorvel/Utils/ClassAllocation.h>
#include <Quorvel/Utils/SMPTETimeCode.h>

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>

namespace Quorvel::DataIO {
class Slice;
class SliceReader;
} // namespace Quorvel::DataIO

namespace Quorvel::GenericContainer {

/// The system metadata pack with which a system item begins (SMPTE ST 326 and ST 385). A pack that was read keeps every
/// byte of its value.
class SystemMetadataPack {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Makes a pack that has nothing but the rate. A rate that the standard has no code for gets the code 0.
    explicit SystemMetadataPack(Templates::Rational<int> const& packageRate);
    /// Reads the value of a pack whose key and length the caller has read. Throws NotEnoughData when it is cut short.
    explicit SystemMetadataPack(DataIO::SliceReader& reader);

    /// Returns the whole KLV packet.
    std::unique_ptr<DataIO::Slice> serialize() const;
    unsigned long long serializedSize() const;

    void incrementContinuityCount();
    /// Returns 0 for a pack that was read with an unknown rate code.
    Templates::Rational<int> packageRate() const { return packageRate_; }

    void universalLabel(Types::UniversalLabel const& label);
    Types::UniversalLabel universalLabel() const;

    // A stamp that is absent, or that stands in a pack without a rate, reads as an undefined timecode.
    void creationTimecode(Utils::TimeCode const& timecode);
    Utils::TimeCode creationTimecode() const;
    void userTimecode(Utils::TimeCode const& timecode);
    Utils::TimeCode userTimecode() const;

    // These flags say what else the content package holds.
    void pictureItem(bool present);
    bool pictureItem() const;
    void soundItem(bool present);
    bool soundItem() const;
    void dataItem(bool present);
    bool dataItem() const;
    void controlElement(bool present);
    bool controlElement() const;

private:
    static constexpr std::size_t VALUE_SIZE = 57;

    void flag(std::uint8_t bit, bool set);
    bool flag(std::uint8_t bit) const;
    void writeStamp(std::uint8_t bit, std::size_t offset, Utils::TimeCode const& timecode);
    Utils::TimeCode readStamp(std::uint8_t bit, std::size_t offset) const;

    std::array<std::uint8_t, VALUE_SIZE> value_{};
    Templates::Rational<int> packageRate_;
};

} // namespace Quorvel::GenericContainer
