#pragma once

// An MXF file says once for all pictures what aspect ratio, depth and sampling they have. These analyzers notice where
// that changes, and `wrap` throws then.

#include "WatchedAnalyzer.h"

#include <Quorvel/DataIO/Slice.h>
#include <Quorvel/GenericContainer/DV/DVEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/DV/DVListener.h>
#include <Quorvel/GenericContainer/JPEG2000/JPEG2000EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/MPEG2Video/MPEG2VideoEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/ProRes/ProResEssenceAnalyzer.h>

#include <optional>
#include <string>

namespace Jobs {

class FormatCheck : public Noting {
public:
    Notes notes(Seconds const& essenceSeconds) const override;

protected:
    /// Takes what the stream says of its format, in any form. An empty text stands for a picture that does not tell it.
    void check(std::string format, Rate const& duration);

private:
    std::string format_;
    Seconds seconds_;
    std::optional<Seconds> change_;
};

/// `FORMAT_OF` returns what `check` takes, from the first bytes of a picture.
template <typename Kind, std::string (*FORMAT_OF)(Quorvel::DataIO::Slice const& start)>
class SteadyAnalyzer : public Kind, public FormatCheck {
public:
    using Kind::Kind;

    bool nextEditUnit(Quorvel::GenericContainer::EditUnit& unit) override
    {
        constexpr int START_SIZE = 64;
        std::uint64_t const start = unit.data.size();
        if (!Kind::nextEditUnit(unit))
            return false;
        check(FORMAT_OF(*unit.data.makeSlice(start, START_SIZE)), unit.duration);
        return true;
    }
};

std::string formatOfMPEG2(Quorvel::DataIO::Slice const& start);
std::string formatOfProRes(Quorvel::DataIO::Slice const& start);
std::string formatOfJPEG2000(Quorvel::DataIO::Slice const& start);

using MPEG2Analyzer =
    SteadyAnalyzer<Quorvel::GenericContainer::MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer, formatOfMPEG2>;
using ProResAnalyzer = SteadyAnalyzer<Quorvel::GenericContainer::ProRes::ProResEssenceAnalyzer, formatOfProRes>;
using JPEG2000Analyzer = SteadyAnalyzer<Quorvel::GenericContainer::JPEG2000::JPEG2000EssenceAnalyzer, formatOfJPEG2000>;

class DVAnalyzer : Quorvel::GenericContainer::DV::DVListener,
                   public Quorvel::GenericContainer::DV::DVEssenceAnalyzer,
                   public FormatCheck {
public:
    explicit DVAnalyzer(Bytes const& stream) : DVEssenceAnalyzer(stream, this) {}

private:
    void processEditUnit(Quorvel::GenericContainer::DV::DVInfo& info) override;
};

} // namespace Jobs
