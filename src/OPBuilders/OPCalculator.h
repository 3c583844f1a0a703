/*
 * Holds one label and changes single bytes of it as builders and track proxies report what the
 * file contains. Complexities are raised to a minimum, whereas qualifiers are bits that can be set
 * and withdrawn.
 */
#pragma once

#include <Quorvel/KLV/Constant.h>

#include <algorithm>
#include <cstdint>

namespace Quorvel::OPBuilders {

/// Keeps the label of a generalized operational pattern (SMPTE ST 377-1). Its complexities only ever grow.
class OPCalculator {
public:
    enum ItemComplexity : std::uint8_t { SINGLE_ITEM = 1, PLAY_LIST_ITEMS = 2, EDIT_ITEMS = 3 };
    enum PackageComplexity : std::uint8_t { SINGLE_PACKAGE = 1, GANGED_PACKAGES = 2, ALTERNATE_PACKAGES = 3 };
    enum Qualifier : std::uint8_t { EXTERNAL_ESSENCE = 0x02, NON_STREAM_FILE = 0x04, MULTI_TRACK = 0x08 };

    // The enum type of the argument selects the byte, so the two complexities cannot be mixed up.
    void require(ItemComplexity complexity) { raise(ITEM_COMPLEXITY_BYTE, complexity); }
    void require(PackageComplexity complexity) { raise(PACKAGE_COMPLEXITY_BYTE, complexity); }

    void qualify(Qualifier qualifier, bool applies)
    {
        std::uint8_t& qualifiers = label_[QUALIFIER_BYTE];
        // From 0x03, applying MULTI_TRACK gives 0x0B, and withdrawing EXTERNAL_ESSENCE then gives
        // 0x09. The cast undoes the promotion to int.
        qualifiers = static_cast<std::uint8_t>(applies ? qualifiers | qualifier : qualifiers & ~qualifier);
    }

    Types::UniversalLabel const& label() const { return label_; }

private:
    static constexpr KLV::ValueLabel<"01.0d.01.02.01.01.01.01.00"> OP1A{};
    static constexpr int ITEM_COMPLEXITY_BYTE = 12;
    static constexpr int PACKAGE_COMPLEXITY_BYTE = 13;
    static constexpr int QUALIFIER_BYTE = 14;

    // A smaller demand has no effect: after EDIT_ITEMS, PLAY_LIST_ITEMS leaves the byte at 3.
    void raise(int byte, std::uint8_t minimum) { label_[byte] = std::max(label_[byte], minimum); }

    Types::UniversalLabel label_ = OP1A();
};

} // namespace Quorvel::OPBuilders
