#include <Quorvel/Essence/AES3/ChannelStatusLoader.h>

#include <Quorvel/Templates/Enforcement.h>

namespace Quorvel::Essence::AES3 {

void ChannelStatusLoader::reset()
{
    target_.reset();
    count_ = 0;
}

void ChannelStatusLoader::push(bool framing, bool bit)
{
    bool const recording = count_ > 0;
    if (isComplete() || (!recording && !framing))
        return;
    if (recording && framing)
        QUORVEL_THROW(InvalidFormat, "Framing bit set during a frame.");
    set(count_++, bit);
}

void ChannelStatusLoader::set(std::size_t index, bool bit)
{
    std::uint8_t& byte = target_.data_[index / 8];
    unsigned const mask = 1u << index % 8;
    byte = static_cast<std::uint8_t>(bit ? byte | mask : byte & ~mask);
}

} // namespace Quorvel::Essence::AES3
