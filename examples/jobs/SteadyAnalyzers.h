#pragma once

// An MXF file has one aspect ratio for all its pictures. These analyzers notice where it changes, and `wrap` throws
// then.

#include "WatchedAnalyzer.h"

#include <Quorvel/GenericContainer/DV/DVEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/DV/DVListener.h>
#include <Quorvel/GenericContainer/MPEG/MPEG2Video/MPEG2VideoEssenceAnalyzer.h>

#include <optional>

namespace Jobs {

class AspectRatioCheck : public Noting {
public:
    Notes notes(Seconds const& essenceSeconds) const override;

protected:
    /// Takes the code that the stream has for the aspect ratio, or 0 when the picture does not tell it.
    void check(int aspectRatio, Rate const& duration);

private:
    int aspectRatio_ = 0;
    Seconds seconds_;
    std::optional<Seconds> change_;
};

class MPEG2Analyzer : public Quorvel::GenericContainer::MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer,
                      public AspectRatioCheck {
public:
    using MPEG2VideoEssenceAnalyzer::MPEG2VideoEssenceAnalyzer;

    bool nextEditUnit(Quorvel::GenericContainer::EditUnit& unit) override;
};

class DVAnalyzer : Quorvel::GenericContainer::DV::DVListener,
                   public Quorvel::GenericContainer::DV::DVEssenceAnalyzer,
                   public AspectRatioCheck {
public:
    explicit DVAnalyzer(Bytes const& stream) : DVEssenceAnalyzer(stream, this) {}

private:
    void processEditUnit(Quorvel::GenericContainer::DV::DVInfo& info) override;
};

} // namespace Jobs
