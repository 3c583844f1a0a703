#pragma once

#include "BaseElementEssenceReader.h"
#include "MasterEditUnits.h"

namespace Quorvel::MXFIO {

/// This reads a clip-wrapped track that has an index. Each packet is a window on the clip that lasts one master edit
/// unit, so a clip of any size is read without copying.
class ElementEssenceReaderClipWrapEmulated final : public BaseElementEssenceReader {
public:
    ElementEssenceReaderClipWrapEmulated(ElementSetup const& setup, KLV::PacketHeader const& clip);

    void nextEditUnit(std::uint64_t maxSkip, EditUnit& unit) override;
    Templates::Rational<int> masterEditRate() const override { return masterEditUnits_.editRate(); }
    bool masterEditRate(Templates::Rational<int> const& rate) override;

private:
    std::optional<long long> seekStoredUnit(long long storedUnit) override;
    bool endsTrackWithinLastIndexUnit(long long position) const;

    KLV::PacketHeader clip_;
    MasterEditUnits masterEditUnits_;
};

} // namespace Quorvel::MXFIO
