#pragma once

#include <Quorvel/GenericContainer/VC3/VC3Header.h>
#include <Quorvel/GenericContainer/VC3/VC3ImageInformation.h>

#include <optional>

namespace Quorvel::GenericContainer::VC3 {

/// Holds the headers of a stream to SMPTE ST 2019-1:2016, and to each other.
class StreamValidator {
public:
    /// Checks the next header, from which `current` was made. Throws OperationNotAllowed for a compression ID that
    /// needs permission, and else InvalidFormat, which lists all the rules that the header breaks.
    void validateStream(
        VC3Header const& header, VC3ImageInformation const& current, VC3ImageInformation const& previous);

    bool skipHeaderVersionValidation = false;
    bool allowPelluxGX = false;

private:
    void validateCompressionID(std::uint32_t compressionID, std::uint32_t previousID) const;

    /// This is the FFC that the next field must have. The first field of the stream may be either.
    std::optional<VC3CodingControlA::FieldFrameCount> expectedField_;
};

} // namespace Quorvel::GenericContainer::VC3
