#pragma once

#include <cstdint>

namespace Quorvel::MetaMetadata {

/// AttributeRequiredStatus names the required statuses of SMPTE ST 377-1, which say whether a set must have a property,
/// and the texts by which dictionaries give them.
class AttributeRequiredStatus {
public:
    enum Status : std::uint32_t {
        REQUIRED,         // "Req"
        ENCODER_REQUIRED, // "E/req"
        DECODER_REQUIRED, // "D/req"
        BEST_EFFORT,      // "B.Effort"
        OPTIONAL,         // "Opt"
    };

    static AttributeRequiredStatus const& instance();

    /// Throws NotFound for any other text than these five, and for any other number.
    Status stringToStatus(wchar_t const* text) const;
    wchar_t const* statusToString(Status status) const;

private:
    AttributeRequiredStatus() = default;
};

} // namespace Quorvel::MetaMetadata
