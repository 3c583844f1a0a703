/*
 * Decides which bytes of a NAL unit are payload: discardEmulationPreventionByte is given one byte
 * at a time and answers true when that byte must be dropped. It judges from two members, the
 * number of zeros just seen and whether a byte was just dropped. Both cache operations clear that
 * state before they call the base class, so earlier bytes do not affect the bytes judged next.
 */
#include <Quorvel/Essence/MPEG/AVC/AVCBitSliceReader.h>

#include <Quorvel/Templates/Enforcement.h>

#include <string>

namespace Quorvel::Essence::MPEG::AVC {

namespace {

constexpr unsigned char EMULATION_PREVENTION_THREE_BYTE = 0x03;

} // namespace

void AVCBitSliceReader::readCache(DataIO::Chain& out)
{
    forgetPrecedingBytes();
    BitSliceReader::readCache(out);
}

void AVCBitSliceReader::releaseCache()
{
    forgetPrecedingBytes();
    BitSliceReader::releaseCache();
}

bool AVCBitSliceReader::discardEmulationPreventionByte(unsigned char byte)
{
    // After 00 00 the next byte must be at least 03. So 00 00 03 01 yields 00 00 01, while a bare
    // 00 00 01 is refused. This also keeps zeroCount_ from passing 2.
    if (zeroCount_ == 2) {
        QUORVEL_ENFORCE(InvalidFormat, byte >= EMULATION_PREVENTION_THREE_BYTE,
            "byteRead >= EMULATION_PREVENTION_THREE_BYTE",
            L"Encountered an invalid three-byte sequence inside a NAL unit at offset " +
                std::to_wstring(absoluteOffset()));
        if (byte == EMULATION_PREVENTION_THREE_BYTE) {
            afterEmulationPrevention_ = true;
            zeroCount_ = 0;
            return true;
        }
    }
    if (afterEmulationPrevention_) {
        afterEmulationPrevention_ = false;
        // An escape belongs just before 00 to 03, so 00 00 03 04 is refused.
        QUORVEL_ENFORCE(InvalidFormat, byte <= EMULATION_PREVENTION_THREE_BYTE,
            "byteRead <= MAXIMUM_BYTE_VALUE_EXPECTED_AFTER_EMULATION",
            "Unexpected byte value after emulation_prevention_three_byte");
    }
    zeroCount_ = byte == 0 ? zeroCount_ + 1 : 0;
    return false;
}

void AVCBitSliceReader::forgetPrecedingBytes()
{
    zeroCount_ = 0;
    afterEmulationPrevention_ = false;
}

} // namespace Quorvel::Essence::MPEG::AVC
