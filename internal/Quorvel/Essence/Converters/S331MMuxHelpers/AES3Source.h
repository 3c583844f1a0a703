#pragma once

#include <Quorvel/Essence/AES3/S302M/PacketReader.h>
#include <Quorvel/Essence/Converters/S331MMuxHelpers/EssenceSource.h>

namespace Quorvel::Essence::Converters::S331MMuxHelpers {

/// An input of SMPTE 302M packets, whose validity, user and channel status bits it keeps. It converts two channels of
/// 16 or 24 bits, and throws when it is asked to convert anything else.
class AES3Source final : public EssenceSource {
public:
    /// Looks at the first header. A stream without one counts as two channels that have ended.
    static std::unique_ptr<AES3Source> create(Templates::SharedPtr<DataIO::SliceSource> packets);

private:
    AES3Source(
        std::unique_ptr<AES3::S302M::PacketReader> packets, AES3::S302M::Header const& header, unsigned bitsPerSample);

    std::unique_ptr<DataIO::Slice> loadFrames() override;
    void encode(std::uint8_t const* frames, std::uint64_t count, std::uint8_t* words, unsigned firstChannel) override;

    std::unique_ptr<AES3::S302M::PacketReader> packets_;
    AES3::S302M::Header header_;
};

} // namespace Quorvel::Essence::Converters::S331MMuxHelpers
