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

    std::optional<long long> seekStoredUnit(long long contentPackage) override;
    /// Makes reading start where the walker stands, with a content package. The walker stands at that, or at the start
    /// of the container when nothing tells where it is; then all packets before it are passed over.
    void startAtWalker(long long contentPackage);
    /// Returns the next packet of the element. It comes again until the reader's place is moved on to the walker's.
    std::optional<KLV::PacketHeader> searchNextKLV(std::uint64_t maxSkip);
    ContainerWalker::Place const& place() const { return place_; }
    void place(ContainerWalker::Place const& place) { place_ = place; }

private:
    void settlePlace();
    bool indexHasMore() const;

    ContainerWalker::Place place_;
    long long firstContentPackage_ = 0; // Packets of earlier content packages are passed over.
};

} // namespace Quorvel::MXFIO
