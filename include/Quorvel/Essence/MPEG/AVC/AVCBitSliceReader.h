#pragma once

#include <Quorvel/DataIO/BitSliceReader.h>

namespace Quorvel::Essence::MPEG::AVC {

/// Reads the bits of NAL units from an H.264 byte stream. It drops the emulation prevention bytes, and throws
/// InvalidFormat for byte sequences that cannot occur inside a NAL unit, so its user must stop before the next start
/// code. peekBits must not be used.
class AVCBitSliceReader : public DataIO::BitSliceReader {
public:
    using BitSliceReader::BitSliceReader;

    /// These two also forget the zero bytes that were read last.
    void readCache(DataIO::Chain& out) override;
    void releaseCache() override;

    bool discardEmulationPreventionByte(unsigned char byte) override;

private:
    void forgetPrecedingBytes();

    unsigned int zeroCount_ = 0;
    bool afterEmulationPrevention_ = false;
};

} // namespace Quorvel::Essence::MPEG::AVC
