#pragma once

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Essence/MPEG/AVC/NalUnitHeader.h>
#include <Quorvel/GenericContainer/MPEG/AVC/AVCEssenceAnalyzer.h>

#include <string_view>
#include <utility>

namespace Jobs {

/// An AVC analyzer that also takes a stream with SEI in front of its first SPS, as one that was copied out of an MP4
/// file has. The library wants the SPS first, and `maximumToSkip` would drop the SEI with their picture timing and
/// captions. So the library is shown a copy of the SPS in advance, which is taken out of the first edit unit again.
class AVCAnalyzer : public Quorvel::GenericContainer::MPEG::AVC::AVCEssenceAnalyzer {
public:
    AVCAnalyzer(Quorvel::Templates::SharedPtr<Quorvel::DataIO::SliceReader> const& reader, unsigned char streamId)
        : AVCEssenceAnalyzer(reader, streamId, true)
    {
        Quorvel::DataIO::Chain start;
        reader->read(SEARCHED_BYTES, start);
        auto const bytes = start.makeSlice(0, start.size());
        std::string_view const text(reinterpret_cast<char const*>(bytes->data()), bytes->size());
        auto const [offset, size] = spsBehindSEI(text);
        start.push_front(start.makeSlice(offset, size));
        reader->unget(start);
        copiedBytes_ = size;
    }

    bool nextEditUnit(Quorvel::GenericContainer::EditUnit& unit) override
    {
        Quorvel::DataIO::Chain earlierBytes = std::move(unit.data), copy;
        bool const delivered = AVCEssenceAnalyzer::nextEditUnit(unit);
        unit.data.chopBegin(std::exchange(copiedBytes_, 0), copy);
        unit.data.push_front(earlierBytes);
        return delivered;
    }

private:
    static constexpr std::size_t SEARCHED_BYTES = 65536;

    /// Returns the offset and the size of the first SPS with its four-byte start code. The size is 0 unless there are
    /// SEI in front of it, and nothing else but a delimiter.
    static std::pair<std::size_t, std::size_t> spsBehindSEI(std::string_view bytes)
    {
        using namespace Quorvel::Essence::MPEG::AVC;
        constexpr std::string_view START_CODE("\0\0\1", 3);
        constexpr int NAL_UNIT_TYPE_MASK = 0x1F;
        bool behindSEI = false;
        for (std::size_t at = bytes.find(START_CODE), next = 0; at != bytes.npos; at = next) {
            next = bytes.find(START_CODE, at + START_CODE.size());
            int const type = next == bytes.npos ? 0 : bytes[at + START_CODE.size()] & NAL_UNIT_TYPE_MASK;
            if (type == NAL_SEQUENCE_PARAMETER_SET && behindSEI)
                return {at - 1, next - at + 1};
            if (type != NAL_SEI && type != NAL_ACCESS_UNIT_DELIMITER)
                break;
            behindSEI = behindSEI || type == NAL_SEI;
        }
        return {0, 0};
    }

    std::size_t copiedBytes_ = 0;
};

} // namespace Jobs
