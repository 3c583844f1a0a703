#pragma once

#include <compare>
#include <cstdint>
#include <vector>

namespace Quorvel::Platform {

/// BigUInt is an unsigned integer of any size, held as digits of a base from 2 to 256. Numbers of different bases
/// neither multiply nor compare: that throws InvalidValue.
class BigUInt {
public:
    BigUInt(unsigned long long value, unsigned short base);

    BigUInt& operator*=(BigUInt const& multiplier);

    std::strong_ordering operator<=>(BigUInt const& other) const;
    bool operator==(BigUInt const& other) const { return (*this <=> other) == 0; }

    /// Stores the number and returns true when it fits; otherwise returns false, and `result` is not the number.
    bool value(unsigned long long& result) const;

private:
    std::uint16_t base_;
    /// The least significant digit comes first, and there are no zeros at the top.
    std::vector<std::uint8_t> digits_;
};

} // namespace Quorvel::Platform
