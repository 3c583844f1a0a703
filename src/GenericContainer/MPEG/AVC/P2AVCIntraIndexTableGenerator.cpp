/*
 * Describes AVC-Intra essence with two index segments of constant edit unit size, as the first
 * frame is longer than the others by the parameter set header. The first segment covers frame 0,
 * and the second starts at position 1. The public constructors differ only in how they find the
 * number of frames, which sets the duration of the second segment.
 */
#include <Quorvel/GenericContainer/MPEG/AVC/P2AVCIntraIndexTableGenerator.h>

#include "ParameterSetHeader.h"
#include <Quorvel/GenericContainer/MPEG/AVC/AVCEssenceAnalyzer.h>

#include <algorithm>

namespace Quorvel::GenericContainer::MPEG::AVC {

P2AVCIntraIndexTableGenerator::P2AVCIntraIndexTableGenerator(AVCEssenceAnalyzer const& analyzer)
{
    QUORVEL_ENFORCE(InvalidFormat, analyzer.rp2027_2007_Constraints(), "avcEssenceAnalyzer_.rp2027_2007_Constraints ()",
        "P2AVCIntraIndexTableGenerator can only be used with rp2027_2007_Constraints");
    int const size = analyzer.boundedEditUnitSize();
    // The size of the later frames is what remains after the header, so it must be above 0. The
    // count from the byte size divides by it.
    QUORVEL_ENFORCE(InvalidFormat, size > PARAMETER_SET_HEADER_SIZE,
        "avcEssenceAnalyzer_.boundedEditUnitSize () > FIRST_FRAME_HEADER_SIZE",
        "Unexpected size for bounded edit unit size");
    Types::Rational const rate(analyzer.editRate());

    firstFrame_.indexEditRate(rate);
    firstFrame_.indexDuration(Types::Length(1));
    firstFrame_.editUnitByteCount(Types::UInt32(static_cast<std::uint32_t>(size)));
    laterFrames_.indexEditRate(rate);
    laterFrames_.indexStartPosition(Types::Position(1));
    laterFrames_.editUnitByteCount(Types::UInt32(static_cast<std::uint32_t>(size - PARAMETER_SET_HEADER_SIZE)));
}

P2AVCIntraIndexTableGenerator::P2AVCIntraIndexTableGenerator(
    AVCEssenceAnalyzer& analyzer, unsigned long long essenceByteCount)
    : P2AVCIntraIndexTableGenerator(analyzer)
{
    // The minimum keeps the unsigned subtraction from wrapping when the essence is shorter than a
    // header. With later frames of 10000 bytes, an essence of 50512 bytes gives 50000 / 10000 = 5
    // frames.
    auto const header = std::min<unsigned long long>(essenceByteCount, PARAMETER_SET_HEADER_SIZE);
    frameCount(static_cast<long long>((essenceByteCount - header) / laterFrames_.editUnitByteCount()->value()));
}

P2AVCIntraIndexTableGenerator::P2AVCIntraIndexTableGenerator(
    AVCEssenceAnalyzer& analyzer, Templates::Rational<int> const& duration)
    : P2AVCIntraIndexTableGenerator(analyzer)
{
    // The factor 1LL widens the products, which could overflow an int. A rate of 30000/1001 and a
    // duration of 10/1 give 300000 / 1001, cut down to 299 frames.
    long long const numerator = 1LL * analyzer.editRate().numerator() * duration.numerator();
    long long const denominator = 1LL * analyzer.editRate().denominator() * duration.denominator();
    frameCount(denominator == 0 ? 0 : numerator / denominator);
}

unsigned long long P2AVCIntraIndexTableGenerator::rawIndexByteCount(bool footer) const
{
    // This condition must match the one in writeIndexSegments, or the announced size would differ
    // from the bytes written. Ask for the size before writing, as writing changes the answer.
    return written_ && !footer ? 0 : firstFrame_.serializedSize() + laterFrames_.serializedSize();
}

void P2AVCIntraIndexTableGenerator::writeIndexSegments(bool footer, DataIO::DataSink& sink)
{
    if (written_ && !footer)
        return;
    firstFrame_.serialize(sink);
    laterFrames_.serialize(sink);
    written_ = true;
}

void P2AVCIntraIndexTableGenerator::indexSID(unsigned int indexSID)
{
    firstFrame_.indexSID(Types::UInt32(indexSID));
    laterFrames_.indexSID(Types::UInt32(indexSID));
}

void P2AVCIntraIndexTableGenerator::bodySID(unsigned int bodySID)
{
    firstFrame_.bodySID(Types::UInt32(bodySID));
    laterFrames_.bodySID(Types::UInt32(bodySID));
}

/// Sets the number of all frames, where 0 or less stands for an unknown number.
void P2AVCIntraIndexTableGenerator::frameCount(long long count)
{
    // The first frame has its own segment, so 5 frames give a duration of 4. An unknown number
    // gives -1.
    laterFrames_.indexDuration(Types::Length(std::max(count, 0LL) - 1));
}

} // namespace Quorvel::GenericContainer::MPEG::AVC
