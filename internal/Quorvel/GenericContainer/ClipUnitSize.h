#pragma once

#include <Quorvel/Templates/Enforcement.h>

#include <cstdint>
#include <optional>
#include <string>

namespace Quorvel::GenericContainer {

/// Holds the edit units of a clip to the size of the first one, if that has promised a constant size. Such a clip is
/// indexed by one EditUnitByteCount, and unlike a frame-wrapped element a unit in it cannot be padded.
class ClipUnitSize {
public:
    /// Is called for each unit, with the analyzer's `isCBE()`. Throws InvalidFormat for a unit of another size.
    void check(std::uint64_t size, bool isConstant)
    {
        if (!first_)
            first_ = {size, isConstant};
        if (first_->isConstant && size != first_->size)
            QUORVEL_THROW(InvalidFormat, L"An edit unit of " + std::to_wstring(size) +
                                             L" bytes does not fit into a clip whose edit units have " +
                                             std::to_wstring(first_->size) + L" bytes.");
    }

private:
    struct Unit {
        std::uint64_t size;
        bool isConstant;
    };

    std::optional<Unit> first_;
};

} // namespace Quorvel::GenericContainer
