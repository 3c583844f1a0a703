#pragma once

#include <Quorvel/GenericContainer/MPEG/AVC/AVCEssenceAnalyzer.h>

namespace Quorvel::GenericContainer::MPEG::AVC {

/// An analyzer for streams whose frames are padded beyond their fixed size. It cuts each edit unit to
/// `boundedEditUnitSize()` and does not look at what it drops. Without such a size the units stay whole.
class AVCK2EssenceAnalyzer : public AVCEssenceAnalyzer {
public:
    using AVCEssenceAnalyzer::AVCEssenceAnalyzer;

    bool nextEditUnit(EditUnit& unit) override;
};

} // namespace Quorvel::GenericContainer::MPEG::AVC
