#pragma once

#include "Support/Analysis.h"
#include "Support/Failure.h"
#include "Support/ScriptedAnalyzer.h"

#include <Quorvel/GenericContainer/Multiplexer/Mux.h>
#include <Quorvel/IndexTables/IndexTableSegment.h>

#include <gmock/gmock.h>

namespace Quorvel::GenericContainer {

using Kind = EssenceAnalyzer::EssenceAnalyzerType;
using Templates::Rational;
using Templates::SharedPtr;
using testing::ElementsAre;
using Tests::exceptionOf;
using Tests::Script;
using Tests::scripted;

inline constexpr KLV::ValueLabel<"03.0d.01.03.01.02.7f.01.00"> LABEL;
/// Under this label, a reader holds the first content package against the constant size of the index.
inline constexpr KLV::ValueLabel<"02.0d.01.03.01.02.04.60.01"> FRAME_WRAPPED_MPEG;
inline constexpr unsigned int TIMECODE_TRACK_ID = 1;
inline constexpr long long TEN_O_CLOCK = 900'000;

/// A multiplexer over new header metadata, whose essence tracks have the IDs 2, 3 and so on.
class TestMux : public Multiplexer::Mux {
public:
    explicit TestMux(
        Rational<int> const& rate = 25, SharedPtr<Metadata::PartitionMetadata> header = Tests::newHeaderMetadata())
        : Mux(header, FRAME_WRAPPED_MPEG(), rate, nullptr, 0, TIMECODE_TRACK_ID, 2, 1)
    {
    }

    void add(Script const& script, bool pad = false) { addAnalyzer(scripted(script), pad, 0, false); }
    /// Adds a system item generator that starts at 10:00:00:00.
    void addSystemItem();
};

using Segments = std::vector<std::unique_ptr<IndexTables::IndexTableSegment>>;
/// Lets the generator write the segments that are due, checks their announced size, and reads them back.
Segments writtenSegments(MXFIO::IndexTableGenerator& generator, bool footer);

/// All that a source gives when it is driven as a file writer drives it, with the index table in the footer.
struct Written {
    struct Packet {
        std::uint64_t offset;
        KLV::Key key;
        std::uint64_t length;
    };

    explicit Written(std::unique_ptr<Source> source, MXFIO::IndexTableSegmentType type = MXFIO::SEGMENT_AUTOMATIC,
        MXFIO::IndexTableGeneration generation = MXFIO::INDEX_ALL_SEGMENTS);

    /// Returns the value lengths of the packets of an item type, such as 0x16 for sound.
    std::vector<std::uint64_t> lengthsOf(std::uint8_t itemType) const;
    /// Returns one field of all index entries.
    template <typename Field>
    std::vector<int> entries(Field (IndexTables::IndexEntry::*field)() const) const
    {
        std::vector<int> values;
        for (auto const& segment : segments) {
            for (std::uint32_t index = 0; index < segment->indexEntryCount(); ++index)
                values.push_back(static_cast<int>((segment->indexEntry(index).*field)()));
        }
        return values;
    }

    Metadata::Structural::TimelineTrack& track(unsigned int trackID) const;
    long long duration(unsigned int trackID) const;
    long long containerDuration(unsigned int trackID) const;
    /// Returns the components of the timecode track as "start+duration", with spaces between them. A drop-frame start
    /// is followed by " drop".
    std::string timecodes() const;

    std::unique_ptr<Source> source;
    /// The bytes have all patches applied.
    std::string bytes;
    /// These are the offsets at which the source said that a partition may begin, from 0 to the end.
    std::vector<std::uint64_t> boundaries{0};
    std::vector<Packet> packets;
    Segments segments;
};

} // namespace Quorvel::GenericContainer
