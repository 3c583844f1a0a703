/*
 * Holds an unsigned number of any size as digits in a base from 2 to 256, the lowest digit first.
 * There are no zeros at the high end, so zero has no digits at all; comparison relies on this and
 * multiplication restores it. Numbers of different bases are refused.
 */
#include <Quorvel/Platform/BigUInt.h>

#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>

namespace Quorvel::Platform {

BigUInt::BigUInt(unsigned long long value, unsigned short base) : base_(base)
{
    QUORVEL_ENFORCE(InvalidValue, base >= 2 && base <= 256,
        "IS_INSIDE(Quorvel::Platform::Int16 (BINARY), base, Quorvel::Platform::Int16 (HEXADECIMAL))", "Invalid base.");
    // In base 256, 300 gives 44 and then 1. A base below 2 would divide by zero or never end.
    for (; value != 0; value /= base)
        digits_.push_back(static_cast<std::uint8_t>(value % base));
}

BigUInt& BigUInt::operator*=(BigUInt const& multiplier)
{
    QUORVEL_ENFORCE(InvalidValue, base_ == multiplier.base_, "base_ == multiplier.base_",
        "The two objects, must have the same base.");
    std::vector<std::uint8_t> product(digits_.size() + multiplier.digits_.size());
    for (std::size_t i = 0; i < digits_.size(); ++i) {
        unsigned carry = 0;
        for (std::size_t j = 0; j < multiplier.digits_.size(); ++j) {
            // At most 255 + 255 * 255 + 255 = 65535, so the carry never exceeds 255 and fits a
            // digit.
            carry += product[i + j] + unsigned{digits_[i]} * multiplier.digits_[j];
            product[i + j] = static_cast<std::uint8_t>(carry % base_);
            carry /= base_;
        }
        // Assigned, not added, as earlier rows end one place below.
        product[i + multiplier.digits_.size()] = static_cast<std::uint8_t>(carry);
    }
    while (!product.empty() && product.back() == 0)
        product.pop_back();
    digits_ = std::move(product);
    return *this;
}

std::strong_ordering BigUInt::operator<=>(BigUInt const& other) const
{
    QUORVEL_ENFORCE(
        InvalidValue, base_ == other.base_, "base_ == compar.base_", "The two objects, must have the same base.");
    if (digits_.size() != other.digits_.size())
        return digits_.size() <=> other.digits_.size();
    return std::lexicographical_compare_three_way(
        digits_.rbegin(), digits_.rend(), other.digits_.rbegin(), other.digits_.rend());
}

bool BigUInt::value(unsigned long long& result) const
{
    result = 0;
    // Builds the number from the highest digit down and stops at the first overflow, when `result`
    // is of no use.
    return std::all_of(digits_.rbegin(), digits_.rend(), [&](std::uint8_t digit) {
        return !__builtin_mul_overflow(result, base_, &result) && !__builtin_add_overflow(result, digit, &result);
    });
}

} // namespace Quorvel::Platform
