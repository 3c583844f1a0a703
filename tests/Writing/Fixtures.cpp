/*
 * Supplies the creator tests with essence and metadata and with the usual way through a recording.
 * `Production` makes mono sound in memory, has an analyzer read it, wraps it by frame or as a
 * clip, and ties the resulting source package to its material package. `writeUnits` and `close`
 * must follow in this order, as the partitions can be rewritten for good only when the footer is
 * written. A countdown in the analyzer lets a test break the input at a chosen unit.
 */
#include "Fixtures.h"

#include <Support/Analysis.h>
#include <Support/Riff.h>
#include <Support/Slices.h>
#include <Support/StandardDictionary.h>
#include <Support/Wrapping.h>

#include <Quorvel/GenericContainer/ClipWrapper/Wrapper.h>
#include <Quorvel/GenericContainer/Multiplexer/Mux.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>
#include <Quorvel/KLV/Constant.h>

namespace Quorvel::Tests {

using namespace std::string_literals;
using GenericContainer::Wave::WaveEssenceAnalyzer;

namespace {

// 8000 samples per second at 25 edit units are 320 samples, or 640 bytes with two bytes each.
constexpr int BYTES_PER_EDIT_UNIT = 8000 / 25 * 2;
Types::UUID const PRODUCT_UID(KLV::Bytes<16>{}.values);

class FailingAnalyzer : public WaveEssenceAnalyzer {
public:
    using WaveEssenceAnalyzer::WaveEssenceAnalyzer;

    bool nextEditUnit(GenericContainer::EditUnit& unit) override
    {
        bool const hasUnit = WaveEssenceAnalyzer::nextEditUnit(unit);
        // The unit has been read before the exception, so the input has moved on and a repeated
        // call would skip it. A start value of 0 never gets back to zero and so never fails.
        if (--countdown == 0)
            QUORVEL_THROW(IOError, "The input cannot be read.");
        return hasUnit;
    }

    int countdown = 0;
};

/// Returns an analyzer of mono sound with 16 bits at 8 kHz.
Templates::SharedPtr<WaveEssenceAnalyzer> soundAnalyzer(int editUnits, int failingUnit)
{
    // The fields must agree with each other: 8000 frames of 2 bytes make the 16,000 bytes per
    // second.
    std::string const format = le16(1)        // PCM
                               + le16(1)      // channels
                               + le32(8000)   // sample frames per second
                               + le32(16'000) // bytes per second
                               + le16(2)      // bytes per sample frame
                               + le16(16);    // bits per sample
    auto analyzer = share(new FailingAnalyzer(
        inPieces(chunk("RIFF", "WAVE" + chunk("fmt ", format) + chunk("data", samples(editUnits))))));
    analyzer->countdown = failingUnit;
    return analyzer;
}

/// Each packet comes in two pieces.
class GenericData : public GenericStream::Source {
public:
    GenericData(int packets, unsigned int kagSize) : left_(packets), kagSize_(kagSize) {}

    bool next(DataIO::Chain& output, bool& unitBoundary, Templates::SharedPtr<FutureUpdater>&,
        Templates::Rational<long long>& duration) override
    {
        if (done())
            return false;
        // The flag flips with each call and `exchange` returns its old value. The first piece is
        // thus key and length without a boundary, the second the data with one.
        unitBoundary = std::exchange(packetIsOpen_, !packetIsOpen_);
        output.push_back(makeSlice(unitBoundary ? "generic data"s : KEY_AND_LENGTH));
        // Counts a packet after its second piece, so `done()` stays false while a packet is half
        // delivered.
        left_ -= unitBoundary ? 1 : 0;
        duration = {1, 50};
        return true;
    }
    bool done() const override { return left_ == 0; }
    unsigned int kagSize() const override { return kagSize_; }

private:
    // The last byte is the length 12, the size of "generic data". The two must change together.
    inline static std::string const KEY_AND_LENGTH =
        "\x06\x0e\x2b\x34\x01\x01\x01\x0c\x0d\x01\x05\x09\x01\x00\x00\x00\x0c"s;

    int left_;
    unsigned int kagSize_;
    bool packetIsOpen_ = false;
};

} // namespace

std::string samples(int editUnits)
{
    std::string bytes;
    // The pattern repeats after 251 bytes, which does not divide 640, so successive edit units
    // differ. Adding the length of the stream tells streams of different lengths apart.
    for (int i = 0; i < editUnits * BYTES_PER_EDIT_UNIT; ++i)
        bytes += static_cast<char>(i % 251 + editUnits);
    return bytes;
}

std::unique_ptr<GenericStream::Source> genericStream(int packets, unsigned int kagSize)
{
    return std::make_unique<GenericData>(packets, kagSize);
}

// `material` is initialized from `builder`, so the class must declare `builder` first.
Production::Production()
    : builder(standardDictionary(), L"Host", L"Test", L"1", PRODUCT_UID, nullptr, nullptr, false, false, {}),
      material(*builder.createMaterialPackage(Utils::TimeCode(25), 25, 0, 0))
{
}

Container Production::frameWrapped(int editUnits, unsigned int kagSize)
{
    auto const analyzer = soundAnalyzer(editUnits, failingUnit);
    GenericContainer::Multiplexer::Mux mux(metadata, analyzer->universalLabel(), 25, nullptr, 0, 1, 2, 1);
    mux.addAnalyzer(analyzer, false, 0, false);
    // The grid has to be set before `commit()`, which yields the finished container.
    mux.kagSize(kagSize);
    Container container = mux.commit();
    material.addPackage(0, *container->sourcePackage());
    return container;
}

Container Production::clipWrapped(int editUnits)
{
    auto const analyzer = soundAnalyzer(editUnits, failingUnit);
    // Set before the label is asked for, since MXF has different labels for wave essence wrapped
    // by frame and as a clip.
    analyzer->wrappingScheme(2);
    GenericContainer::ClipWrapper::Wrapper wrapper(metadata, analyzer->universalLabel(), 25, nullptr, 0);
    wrapper.addAnalyzer(analyzer, 0, false);
    Container container = wrapper.commit();
    material.addPackage(0, *container->sourcePackage());
    return container;
}

std::uint32_t Production::add(
    PullCreator& creator, int editUnits, IndexTableGeneration body, IndexTableGeneration footer)
{
    return creator.addEssenceContainer(frameWrapped(editUnits), body, footer, false, SEGMENT_VBE);
}

void Production::writeUnits(Creator& creator)
{
    builder.update();
    for (int units = 0; creator.status() != Creator::BEFORE_FOOTER; ++units) {
        // Stops a creator that makes no progress. The assertion returns from this function only,
        // so the caller goes on.
        ASSERT_LT(units, 1000) << "The file does not end.";
        creator.writeUnit(false);
    }
    // Brings the metadata up to date once the essence is complete, so that the footer is written
    // with the final values.
    builder.update();
    EXPECT_EQ(creator.writeUnit(true), Creator::FINISHED);
}

void close(Creator& creator, DataIO::RandomAccessDataSink& sink)
{
    creator.finishWork(sink);
    for (auto const& [offset, record] : creator.partitionPacks()) {
        // The sink wants a position in the file, the creator an offset behind the run-in, hence
        // the sum here and the plain offset below.
        sink.seek(creator.startOffset() + offset);
        EXPECT_TRUE(creator.updatePartition(offset, true));
    }
}

} // namespace Quorvel::Tests
