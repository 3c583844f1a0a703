/*
 * Compares the frame rate of the bitstream with the edit rate, adopting it if none is set yet.
 */
#include <Quorvel/GenericContainer/MPEG/VideoChecks.h>

#include <Quorvel/GenericContainer/CodecHelpers.h>

namespace Quorvel::GenericContainer::MPEG {

bool keepFrameRate(Templates::Rational<int>& editRate, Templates::Rational<int> const& frameRate, bool validate)
{
    if (editRate == 0)
        editRate = frameRate;
    // With validation a difference throws; without it the caller learns of it from the result.
    QUORVEL_ENFORCE(InvalidFormat, !validate || editRate == frameRate,
        "this -> validate () == false || editRate_ == frameRate",
        L"Sample rate was changed in the bitstream from '" + fractionText(editRate) + L"' to '" +
            fractionText(frameRate) + L"'.");
    return editRate == frameRate;
}

} // namespace Quorvel::GenericContainer::MPEG
