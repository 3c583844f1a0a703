#pragma once

#include "BaseElementEssenceReader.h"

namespace Quorvel::MXFIO {

/// This reads a clip-wrapped track that has no index, so the whole clip comes as one packet.
class ElementEssenceReaderClipWrap final : public BaseElementEssenceReader {
public:
    ElementEssenceReaderClipWrap(ElementSetup const& setup, KLV::PacketHeader const& clip);

    void nextEditUnit(std::uint64_t maxSkip, EditUnit& unit) override;
    long long editUnit() const override { return deliveredUpTo_.value_or(-1); }

private:
    std::optional<long long> seekStoredUnit(long long storedUnit) override;

    KLV::PacketHeader clip_;
    std::optional<long long> deliveredUpTo_;
};

} // namespace Quorvel::MXFIO
