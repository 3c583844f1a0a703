#include <Quorvel/DataIO/BitSliceReader.h>

#include <algorithm>
#include <utility>

namespace Quorvel::DataIO {

/// Puts the reader back where it was, however the peek ends.
class BitSliceReader::Peek {
public:
    explicit Peek(BitSliceReader& reader)
        : reader_(reader),
          loaded_(std::move(reader.loaded_)),
          bitsUsed_(reader.bitsUsed_),
          current_(reader.current_),
          discarded_(reader.discarded_)
    {
    }
    Peek(Peek const&) = delete;
    Peek& operator=(Peek const&) = delete;
    ~Peek()
    {
        reader_.unget(reader_.loaded_);
        reader_.loaded_ = std::move(loaded_);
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
    unsigned int const wanted = count & 0xFF;
    for (unsigned int done = 0; done < wanted;) {
        if (bitsUsed_ == 8)
            loadByte();
        unsigned int const filled = done % 8;
        unsigned int const step = std::min({wanted - done, 8 - bitsUsed_, 8 - filled});
        unsigned int const bits = current_ << bitsUsed_ & 0xFF00 >> step & 0xFF;
        unsigned char& target = out[done / 8];
        target = static_cast<unsigned char>((filled == 0 ? 0 : target) | bits >> filled);
        bitsUsed_ += step;
        done += step;
    }
}

std::uint64_t BitSliceReader::readUnsigned(unsigned int count)
{
    std::uint64_t value = 0;
    while (count > 0) {
        if (bitsUsed_ == 8)
            loadByte();
        unsigned int const step = std::min(count, 8 - bitsUsed_);
        value = value << step | (current_ << bitsUsed_ & 0xFFu) >> (8 - step);
        bitsUsed_ += step;
        count -= step;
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
    out.push_back(loaded_);
}

void BitSliceReader::releaseCache()
{
    skipToByteBoundary();
    loaded_.clear();
}

bool BitSliceReader::discardEmulationPreventionByte(unsigned char) { return false; }

void BitSliceReader::loadByte()
{
    for (;;) {
        current_ = *require(1).begin()->data();
        read(1, loaded_);
        if (!discardEmulationPreventionByte(current_))
            break;
        ++discarded_;
    }
    bitsUsed_ = 0;
}

} // namespace Quorvel::DataIO
