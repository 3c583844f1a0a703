#pragma once

#include "ElementEssenceReader.h"

namespace Quorvel::MXFIO {

/// This reads a track of a frame-wrapped container that has one packet for each edit unit of the track, however many of
/// those fall into a content package.
class ElementEssenceReaderPacketPerUnit final : public ElementEssenceReader {
public:
    explicit ElementEssenceReaderPacketPerUnit(ElementSetup const& setup);

    void rewind() override { BaseElementEssenceReader::rewind(); }
    using ElementEssenceReader::masterEditRate;
    Templates::Rational<int> masterEditRate() const override { return setup().trackEditRate; }

private:
    std::optional<long long> seekStoredUnit(long long editUnit) override;
};

} // namespace Quorvel::MXFIO
