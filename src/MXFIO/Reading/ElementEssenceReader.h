#pragma once

#include "BaseElementEssenceReader.h"

namespace Quorvel::MXFIO {

/// This reads a track of a frame-wrapped container, in which each content package has one packet of the element.
class ElementEssenceReader : public BaseElementEssenceReader {
public:
    explicit ElementEssenceReader(ElementSetup const& setup);

    void nextEditUnit(std::uint64_t maxSkip, EditUnit& unit) override;
    void rewind() override;

protected:
    struct WithoutRewinding {};
    ElementEssenceReader(ElementSetup const& setup, WithoutRewinding) : BaseElementEssenceReader(setup) {}

    std::optional<long long> contentPackageSeek(long long contentPackage) override;
    /// Makes reading go on from where the walker stands, with the packet of this content package.
    void takePlaceOfWalker(long long firstContentPackage);
    /// Returns the next packet of the element.
    std::optional<KLV::PacketHeader> searchNextKLV(std::uint64_t maxSkip);

private:
    ContainerWalker::Place place_;
    long long firstContentPackage_ = 0; // Packets of earlier content packages are passed over.
};

} // namespace Quorvel::MXFIO
