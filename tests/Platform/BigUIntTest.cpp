/*
 * Checks multiplication, conversion and comparison of BigUInt in several bases, with operands
 * chosen at the limits of 64 bits. product() builds both factors in one base, since mixing bases
 * throws.
 */
#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/Platform/BigUInt.h>

#include <gtest/gtest.h>

#include <limits>

using namespace Quorvel;
using Platform::BigUInt;

namespace {

constexpr unsigned long long MAX = std::numeric_limits<unsigned long long>::max();

BigUInt product(unsigned long long a, unsigned long long b, unsigned short base)
{
    return BigUInt(a, base) *= BigUInt(b, base);
}

TEST(BigUInt, MultipliesAndConvertsBackInEveryBase)
{
    for (unsigned short const base : {2, 10, 255, 256}) {
        // These products fit into 64 bits; 3 * (MAX / 3) is exactly MAX. The result starts at 1 so
        // that a product of 0 has to be stored.
        for (auto const& [a, b] :
            {std::pair{0ull, 7ull}, {255ull, 255ull}, {256ull, 2ull}, {1ull, MAX}, {3ull, MAX / 3}}) {
            unsigned long long value = 1;
            EXPECT_TRUE(product(a, b, base).value(value));
            EXPECT_EQ(value, a * b) << "base " << base;
            EXPECT_EQ(product(b, a, base), BigUInt(a * b, base));
        }
        // 2^32 * 2^32 is 2^64, one more than fits.
        unsigned long long value;
        EXPECT_FALSE(product(1ull << 32, 1ull << 32, base).value(value));
    }
}

TEST(BigUInt, ComparesBeyond64Bits)
{
    // With M for MAX, the products are M*M - 2M and M*M - 2M + 1, so they differ by just one.
    auto const smaller = product(MAX, MAX - 2, 256);
    auto const larger = product(MAX - 1, MAX - 1, 256);
    EXPECT_LT(smaller, larger);
    EXPECT_GT(smaller, BigUInt(MAX, 256));
    EXPECT_NE(smaller, larger);
}

TEST(BigUInt, RefusesOtherBases)
{
    EXPECT_THROW(BigUInt(5, 1), Exceptions::InvalidValue);
    EXPECT_THROW(BigUInt(5, 257), Exceptions::InvalidValue);
    EXPECT_THROW((void)(BigUInt(5, 10) < BigUInt(5, 16)), Exceptions::InvalidValue);
    EXPECT_THROW(BigUInt(5, 10) *= BigUInt(5, 16), Exceptions::InvalidValue);
}

} // namespace
