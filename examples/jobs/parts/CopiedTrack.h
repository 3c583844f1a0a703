#pragma once

// Copies the essence of a track packet by packet. `cut` stands on it.

#include "Common.h"
#include "StoredElements.h"

#include <Quorvel/Types/UniversalLabel.h>

#include <cstdint>
#include <functional>
#include <vector>

namespace Jobs {

/// What a `CopiedTrack` has to know.
struct CopiedEssence {
    /// A run of content packages.
    struct Part {
        std::function<Elements()> open;
        long long size;
    };

    /// These are the TrackNumber and the essence container label of the original, which may be clip-wrapped.
    std::uint32_t trackNumber;
    Quorvel::Types::UniversalLabel label;
    Rate rate;
    std::vector<Part> parts = {};
    /// The elements are pictures that are predicted from each other.
    bool isPredicted = false;
    ElementSize size = {};
    /// Describes the essence, with this label, TrackNumber and TrackID.
    std::function<void(Quorvel::Metadata::PartitionMetadata& metadata,
        Quorvel::Metadata::Structural::SourcePackage& package, Quorvel::Types::UniversalLabel const& label,
        std::uint32_t trackNumber, std::uint32_t trackID)>
        describe = nullptr;
};

/// Hands on elements as they are stored, and each lasts a frame. So it need not know the codec.
class CopiedTrack final : public Quorvel::GenericContainer::EssenceAnalyzer {
public:
    /// Throws for a clip whose kind of essence has no frame wrapping.
    explicit CopiedTrack(CopiedEssence essence);

    /// Returns how many frames had no element, and were filled up.
    long long fillerCount() const { return fillerCount_; }

    bool preload() override { return true; }
    bool nextEditUnit(Quorvel::GenericContainer::EditUnit& unit) override;
    bool done() override { return left_ == 0 && next_ == essence_.parts.size(); }
    bool finalize() override { return true; }
    bool setMetadata(Quorvel::Metadata::PartitionMetadata& metadata,
        Quorvel::Metadata::Structural::SourcePackage* package, unsigned int trackNumber, unsigned int trackID) override;

    Quorvel::Types::UniversalLabel universalLabel() const override { return essence_.label; }
    EssenceAnalyzerType essenceAnalyzerType() override;
    unsigned char itemTypeIdentifier() const override { return static_cast<unsigned char>(essence_.trackNumber >> 24); }
    unsigned char essenceElementType() const override { return static_cast<unsigned char>(essence_.trackNumber >> 8); }
    unsigned int requiredKAGSize() const override;
    Rate editRate() const override { return essence_.rate; }
    bool isCBE() const override { return essence_.size.isConstant; }
    int boundedEditUnitSize() const override { return essence_.size.largest; }
    bool containsTemporalDependencies() const override { return essence_.isPredicted; }
    void setDuration(Rate const& seconds) override { duration_ = seconds; }
    Rate getDuration() const override { return duration_; }
    void setPreChargeDuration(Rate const& seconds) override { precharge_ = seconds; }
    Rate getPreChargeDuration() const override { return precharge_; }

    // There is nothing to choose.
    void editRate(Rate const&) override {}
    void maximumToSkip(unsigned long long) override {}
    unsigned long long maximumToSkip() const override { return 0; }
    void boundedEditUnitSize(int) override {}
    Quorvel::Utils::TimeCode currentTimeCode() const override { return {}; }
    void validate(bool) override {}
    bool validate() const override { return true; }
    unsigned char desiredBERSize() const override { return 4; }
    bool requiresPosTable() const override { return false; }

private:
    CopiedEssence essence_;
    Rate duration_ = -1;
    Rate precharge_;
    Elements elements_;    // of the current part
    long long left_ = 0;   // in the current part
    std::size_t next_ = 0; // This is the part behind it.
    long long fillerCount_ = 0;
};

} // namespace Jobs
