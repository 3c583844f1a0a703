#pragma once

#include "ElementEssenceReader.h"
#include "MasterEditUnits.h"

namespace Quorvel::MXFIO {

/// This reads a custom-wrapped track, whose packets need not hold one edit unit each.
///
/// When the container has one element and its index counts the bytes of the values, these are cut into master edit
/// units; only a unit that spans packets is copied. Otherwise each packet comes whole, as in frame wrapping.
class ElementEssenceReaderCustomWrapped final : public ElementEssenceReader {
public:
    explicit ElementEssenceReaderCustomWrapped(ElementSetup const& setup);

    void nextEditUnit(std::uint64_t maxSkip, EditUnit& unit) override;
    void rewind() override;
    Templates::Rational<int> masterEditRate() const override { return masterEditUnits_.editRate(); }
    bool masterEditRate(Templates::Rational<int> const& rate) override;
    bool isCustomWrapped() const override { return true; }

private:
    bool indexCountsValueBytes() const;
    std::optional<long long> seekStoredUnit(long long storedUnit) override;
    Partition* partitionWithValueOffset(std::uint64_t offset, long long editUnit) const;
    void cutEditUnit(std::uint64_t maxSkip, EditUnit& unit);
    bool findUnreadBytes(std::uint64_t maxSkip);
    std::unique_ptr<KLV::Packet> takeBytes(std::uint64_t size, std::uint64_t maxSkip);
    std::unique_ptr<KLV::Packet> assemble(std::uint64_t size, std::uint64_t maxSkip);
    std::uint64_t unreadBytes() const { return packet_->length - usedBytes_; }

    MasterEditUnits masterEditUnits_;
    bool cutsValues_;
    std::optional<KLV::PacketHeader> packet_;
    // The next unit starts this many bytes behind the start of that packet's value, or of the first value after a seek.
    std::uint64_t usedBytes_ = 0;
};

} // namespace Quorvel::MXFIO
