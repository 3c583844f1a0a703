#include <Quorvel/DataIO/BitSliceReader.h>

#include <algorithm>
#include <utility>

namespace Quorvel::DataIO {

/// Puts the reader back where it was, however the peek ends.
class BitSliceReader::Peek {
public:
    explicit Peek(BitSliceReader& reader)
        : reader_(reader),
          loaded_(std::move(reader.taken())),
          bitsUsed_(reader.bitsUsed_),
          current_(reader.current_),
          discarded_(reader.discarded_)
    {
    }
    Peek(Peek const&) = delete;
    Peek& operator=(Peek const&) = delete;
    ~Peek()
    {
        reader_.unget(reader_.taken());
        reader_.taken() = std::move(loaded_);
        reader_.bitsUsed_ = bitsUsed_;
        reader_.current_ = current_;
        reader_.discarded_ = discarded_;
    }

private:
    BitSliceReader& reader_;
    Chain loaded_;
    unsigned int bitsUsed_;
    std::uint8_t current_;
    std::uint64_t discarded_;
};

void BitSliceReader::readBits(unsigned int count, unsigned char* out)
{
    for (unsigned int bitsLeft = count % 256; bitsLeft > 0; ++out) {
        unsigned int const width = std::min(bitsLeft, 8u);
        unsigned int const padding = 8 - width;
        *out = static_cast<unsigned char>(readUnsigned(width) << padding);
        bitsLeft -= width;
    }
}

std::uint64_t BitSliceReader::readUnsigned(unsigned int count)
{
    std::uint64_t value = 0;
    while (count > 0) {
        if (bitsUsed_ == 8)
            loadByte();
        unsigned int const width = std::min(count, 8 - bitsUsed_);
        auto const unreadBits = static_cast<std::uint8_t>(current_ << bitsUsed_);
        unsigned int const nextBits = unreadBits >> (8 - width);
        value = (value << width) | nextBits;
        bitsUsed_ += width;
        count -= width;
    }
    return value;
}

void BitSliceReader::peekBits(unsigned int count, unsigned char* out) const
{
    auto& self = const_cast<BitSliceReader&>(*this);
    Peek const peek(self);
    self.readBits(count, out);
}

void BitSliceReader::skipBits(unsigned int count)
{
    while (count > 0) {
        if (bitsUsed_ == 8)
            loadByte();
        unsigned int const step = std::min(count, 8 - bitsUsed_);
        bitsUsed_ += step;
        count -= step;
    }
}

void BitSliceReader::readCache(Chain& out)
{
    skipToByteBoundary();
    out.push_back(taken());
}

void BitSliceReader::releaseCache()
{
    skipToByteBoundary();
    taken().clear();
}

bool BitSliceReader::discardEmulationPreventionByte(unsigned char) { return false; }

void BitSliceReader::loadByte()
{
    for (;;) {
        current_ = takeByte();
        if (!discardEmulationPreventionByte(current_))
            break;
        ++discarded_;
    }
    bitsUsed_ = 0;
}

} // namespace Quorvel::DataIO
