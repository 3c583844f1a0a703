#pragma once

#include <Quorvel/GenericContainer/MetadataBuilder.h>
#include <Quorvel/Types/UniversalLabel.h>

#include <cstdint>

namespace Quorvel::GenericContainer::MPEG::MPEG4 {

struct MPEGHeaders;

/// Describes MPEG-4 visual with a CDCI descriptor, by the headers of the first edit unit.
class MPEG4VideoMetadataCollector : public MetadataBuilder {
public:
    /// With `validate` a later change of the size or the interlacing throws InvalidFormat.
    MPEG4VideoMetadataCollector(Setup const& setup, Types::UniversalLabel const& essenceContainer, bool validate);

    /// Takes the headers of the next edit unit.
    void receiveHeaders(MPEGHeaders const& headers);

private:
    struct StoredRectangle {
        std::uint32_t width = 0;
        std::uint32_t frameHeight = 0;
        bool interlaced = false;

        /// Returns the StoredHeight, which for interlaced pictures is that of a field.
        std::uint32_t height() const { return interlaced ? frameHeight / 2 : frameHeight; }
    };

    StoredRectangle extractStoredRectangle(MPEGHeaders const& headers) const;
    void createDescriptors(MPEGHeaders const& headers);
    void validateHeaders(MPEGHeaders const& headers) const;

    Types::UniversalLabel essenceContainer_;
    bool validate_;
    StoredRectangle stored_;
};

} // namespace Quorvel::GenericContainer::MPEG::MPEG4
