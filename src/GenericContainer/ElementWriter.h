#pragma once

#include "ContainerData.h"

namespace Quorvel::GenericContainer {

/// Makes KLV packets of essence, and the fill items between them. The essence is only moved, and the values of all
/// fill items are views on one block of zeros.
class ElementWriter {
public:
    /// Says how many bytes an element took with its key and length, and how many the fill item behind it.
    struct Sizes {
        std::uint64_t element;
        std::uint64_t fill;
    };

    explicit ElementWriter(unsigned int kagSize);

    /// Moves the value to the end of the content package, behind its key and length and before its fill. Throws
    /// InvalidLength when it is too large for its place, or leaves less room than a fill item needs.
    ///
    /// `fillDelta` is given when the index table has the fill item at a fixed distance from the element's key. A value
    /// that ends before that place gets a fill item of its own to reach it, which counts as a part of the element.
    Sizes write(AnalyzerEntry const& entry, DataIO::Chain& value, std::optional<std::uint64_t> fillDelta,
        DataIO::Chain& package);
    /// Appends a fill item of `size` bytes in all. Its key and length take `klLength` bytes, if the length fits.
    /// A size of 0 appends nothing.
    void createKLVFiller(std::uint64_t size, unsigned int klLength, DataIO::Chain& out) const;

private:
    std::uint64_t fillSize(AnalyzerEntry const& entry, std::uint64_t elementSize, std::uint64_t itemSize) const;

    unsigned int kagSize_;
    std::unique_ptr<DataIO::Slice> zeros_;
    std::uint64_t itemStart_ = 0; // The current item begins at this offset in the package.
};

} // namespace Quorvel::GenericContainer
