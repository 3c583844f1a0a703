/*
 * Reports an Exp-Golomb code that is too long for its data type as InvalidFormat, from one
 * non-template function.
 */
#include <Quorvel/Utils/BitField.h>

#include <Quorvel/Templates/Enforcement.h>

namespace Quorvel::Utils {

void refuseExpGolombCode()
{
    Templates::enforcementFailed<Exceptions::InvalidFormat>(
        "trailingBits == 0 || leadingZeroBits < sizeof (DataType) * BITS_IN_A_BYTE",
        "Exceeded maximum size in ExpGolombField permited by chosen data type.", __FILE__, __LINE__);
}

} // namespace Quorvel::Utils
