#pragma once

#include <Quorvel/GenericContainer/EssenceAnalyzer_impl.h>
#include <Quorvel/GenericContainer/PelluxPacked/Boxes.h>

#include <string_view>
#include <vector>

namespace Quorvel::GenericContainer::PelluxPacked {

/// What the analyzers of packed and of uncompressed pictures share. It reads one 'pack' box as a block, lists the
/// planes in that, and holds them to those of the first frame.
class PackAnalyzer_impl : public EssenceAnalyzer_impl {
public:
    PackAnalyzer_impl(
        EssenceAnalyzer& owner, Templates::SharedPtr<DataIO::SliceSource> source, Templates::Rational<int> const& rate);

    Types::UniversalLabel getUniversalLabel() const override;
    using EssenceAnalyzer_impl::editRate;
    void editRate(Templates::Rational<int> const& rate) override { acceptEditRate(rate, RateChange::AFTER_THE_END); }
    /// Throws InvalidValue, which names the analyzer, for an unknown wrapping scheme.
    unsigned char essenceElementType(std::wstring_view analyzer) const;

protected:
    bool validateBody(DataIO::Chain const& frame) override;

    /// Reads the 'sdat' box of the plane that was listed last.
    virtual void readPlaneData(DataIO::Chain& body, bool isInsideICMP);
    /// Reads what follows the header of a box that is no plane. By default the bytes are carried unread.
    virtual void readOtherBox(BoxHeader const& box, DataIO::Chain& body);

    /// Returns the planes of the frame that was read last, in their order.
    std::vector<PlaneInfo> const& planes() const { return planes_; }

private:
    bool synchronize(unsigned long long maxSkip, DataIO::SyncResult& result) override;
    std::unique_ptr<DataIO::Slice> readHeader() override;
    bool decodeHeader(DataIO::Slice const& header) override;
    void readBody(DataIO::Chain& body) override;

    void readChildBox(DataIO::Chain& body);
    void enforceLastFrame(DataIO::Chain& body);

    DataIO::SyncWordFinder finder_;
    bool hasFoundFrame_ = false;
    std::uint64_t frameStart_ = 0;
    std::uint32_t packSize_ = 0;
    std::vector<PlaneInfo> planes_;
    std::vector<PlaneInfo> referencePlanes_; // These are the planes of the first frame that was validated.
};

} // namespace Quorvel::GenericContainer::PelluxPacked
