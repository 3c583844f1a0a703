#pragma once

#include <Quorvel/IndexTables/IndexTableSegment.h>
#include <Quorvel/MXFIO/IndexTableGenerator.h>
#include <Quorvel/Templates/Rational.h>

namespace Quorvel::GenericContainer::MPEG::AVC {

class AVCEssenceAnalyzer;

/// Indexes clip-wrapped AVC-Intra in which only the first frame has the 512-byte parameter-set header. Two segments of
/// constant size describe all the essence in advance: one is for the first frame and one for all others. They are
/// written once before the footer, and again in it.
///
/// The analyzer must have `rp2027_2007_Constraints` on and must have been preloaded; it is not used after construction.
/// The constructors throw InvalidFormat for another analyzer. With an unknown length the second segment has the
/// IndexDuration -1.
class P2AVCIntraIndexTableGenerator : public MXFIO::IndexTableGenerator {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// `essenceByteCount` is the size of all frames together, or 0 when that is not known.
    P2AVCIntraIndexTableGenerator(AVCEssenceAnalyzer& analyzer, unsigned long long essenceByteCount);
    /// `duration` is in seconds, or -1 when it is not known.
    P2AVCIntraIndexTableGenerator(AVCEssenceAnalyzer& analyzer, Templates::Rational<int> const& duration);

    unsigned long long rawIndexByteCount(bool footer) const override;
    void writeIndexSegments(bool footer, DataIO::DataSink& sink) override;
    void indexSID(unsigned int indexSID) override;
    void bodySID(unsigned int bodySID) override;
    MXFIO::IndexTableSegmentType indexSegmentType() const override { return MXFIO::SEGMENT_CBE_SINGLE_ELEMENT; }
    bool indexesAfterEndOfEssence() const override { return true; }

    // The two segments are fixed, so these do nothing.
    void updateIndex() override {}
    void indexStrategies(
        MXFIO::IndexTableGeneration, MXFIO::IndexTableGeneration, MXFIO::IndexTableSegmentType) override
    {
    }
    void serializeVBEByteCountIfApplicable(bool) override {}

private:
    static constexpr std::uint8_t BER_LENGTH = 4;

    explicit P2AVCIntraIndexTableGenerator(AVCEssenceAnalyzer const& analyzer);
    void frameCount(long long count);

    IndexTables::IndexTableSegment firstFrame_{BER_LENGTH};
    IndexTables::IndexTableSegment laterFrames_{BER_LENGTH};
    bool written_ = false;
};

} // namespace Quorvel::GenericContainer::MPEG::AVC
