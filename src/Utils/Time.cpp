/*
 * Turns seconds into a whole number of edit units and refuses results that do not exist or do not
 * fit.
 */
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/Time.h>

namespace Quorvel::Utils::Time {

long long convertSecondsToEditUnit(
    Templates::Rational<long long> const& seconds, Templates::Rational<int> const& editRate)
{
    if (seconds == -1)
        return -1;
    // The product may exceed 64 bits. For 10 seconds at 30000/1001 it is 300000, and 300000 / 1001
    // gives 299, without the fraction.
    auto const numerator = Templates::Int128{seconds.numerator()} * editRate.numerator();
    if (numerator == 0)
        return 0;
    auto const denominator = Templates::Int128{seconds.denominator()} * editRate.denominator();
    if (denominator == 0)
        QUORVEL_THROW(InvalidValue, "Infinite number of edit units.");
    auto const editUnits = numerator / denominator;
    if (editUnits != static_cast<long long>(editUnits))
        QUORVEL_THROW(InvalidValue, "Too many edit units.");
    return static_cast<long long>(editUnits);
}

} // namespace Quorvel::Utils::Time
