/*
 * Checks the base machinery for analyzers, which cut an essence stream into edit units and
 * describe them in metadata. A small text codec supplies the steps: find a mark, read and decode
 * the header, read and validate the body, and say whether the unit is complete. The base joins the
 * blocks to units and passes each unit to a collector, which counts samples and creates the
 * descriptor. The tests cover damaged streams, shared packages, failing sources and the moments
 * when the rate may change.
 */
#include "Support/Analysis.h"
#include "Support/Failure.h"
#include "Support/ScriptedAnalyzer.h"
#include "Support/Slices.h"

#include <Quorvel/GenericContainer/AnalyzerFacade.h>
#include <Quorvel/GenericContainer/D10/SystemItemAnalyzer.h>
#include <Quorvel/GenericContainer/EssenceAnalyzer_impl.h>
#include <Quorvel/GenericContainer/S436M/ANCPacketsAnalyzer.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/GenericDataEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/MultipleDescriptor.h>
#include <Quorvel/Metadata/Structural/Sequence.h>
#include <Quorvel/Metadata/Structural/SourceClip.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Metadata/Structural/TimelineTrack.h>

#include <gmock/gmock.h>

#include <functional>
#include <initializer_list>
#include <typeinfo>

namespace Quorvel::GenericContainer {
namespace {

using namespace Metadata::Structural;
using Templates::Rational;
using Templates::SharedPtr;
using testing::ElementsAre;
using Tests::Analysis;
using Tests::exceptionOf;
using Tests::inPieces;

constexpr KLV::ValueLabel<"02.0d.01.03.01.02.13.01.00"> TEXT_LABEL;

/// Counts the bytes of the units as samples, ten of which make an edit unit.
class TextCollector : public MetadataBuilder {
public:
    using MetadataBuilder::MetadataBuilder;

    void receive(Rational<int> const& rate, long long byteCount)
    {
        if (countUnit(DataDefinitionULs::data(), rate, byteCount))
            createDescriptor<GenericDataEssenceDescriptor>(
                StructuralMetadataKeys::genericDataEssenceDescriptor(), TEXT_LABEL(), rate);
    }
    // At 25 edit units a second this is 250 samples a second, one for each byte.
    Rational<int> sampleRate() const override { return editRate_ * 10; }
};

/// A codec made of public headers alone. A block is "BLK", '+' if the unit goes on or else '.', a digit, and that many
/// bytes, of which the last must not be '!'.
class TextAnalyzer : public AnalyzerFacade<DataAnalyzer> {
public:
    explicit TextAnalyzer(std::string_view stream) : TextAnalyzer(inPieces(stream, 3)) {}
    explicit TextAnalyzer(SharedPtr<DataIO::SliceSource> source)
        : AnalyzerFacade(std::in_place_type<Impl>, std::move(source))
    {
        editRate(25);
        // At most four bytes of garbage are passed over in search of a block; the tests count on
        // this limit.
        maximumToSkip(4);
    }

    unsigned char itemTypeIdentifier() const override { return 0x17; }
    unsigned char essenceElementType() const override { return 0x0B; }
    void customizeDescriptor(FileDescriptor&) override { ++customizations; }

    int customizations = 0;

private:
    class Impl : public EssenceAnalyzer_impl {
    public:
        using EssenceAnalyzer_impl::editRate;
        using EssenceAnalyzer_impl::EssenceAnalyzer_impl;

        Types::UniversalLabel getUniversalLabel() const override { return TEXT_LABEL(); }
        bool isCBE() const override { return false; }
        int boundedEditUnitSize() const override { return hostBoundedSizeOr(0); }
        void editRate(Rational<int> const& rate) override
        {
            acceptEditRate(rate, RateChange::BEFORE_THE_START_OR_AFTER_THE_END);
        }

    private:
        bool synchronize(unsigned long long maxSkip, DataIO::SyncResult& result) override
        {
            // The first character is the lowest byte, and the mask ignores the fourth byte, which
            // differs from block to block.
            return DataIO::SyncWordFinder(reader(), 'B' | 'L' << 8 | 'K' << 16, 0xFFFFFF).find(maxSkip, result);
        }
        // The search leaves the reader on the mark, so these five bytes are the mark, the sign and
        // the digit.
        std::unique_ptr<DataIO::Slice> readHeader() override { return reader().readAligned(5); }
        bool decodeHeader(DataIO::Slice const& header) override
        {
            goesOn_ = header.data()[3] == '+';
            // The result is unsigned, so a character below '0' wraps to a huge number, and the one
            // comparison refuses characters on either side of the digits: 'x' gives 120 - 48 = 72.
            bodySize_ = header.data()[4] - '0';
            return bodySize_ <= 9;
        }
        // If the stream is too short this throws and consumes none of the body.
        void readBody(DataIO::Chain& body) override { body.push_back(reader().readAligned(bodySize_)); }
        bool validateBody(DataIO::Chain const& block) override { return Tests::bytesOf(block).back() != '!'; }
        void setEditUnitParams(signed char&, unsigned char& flags) override { flags = bodySize_; }
        // Looks at the block decoded last: a '+' there makes the base fetch another block for the
        // same unit.
        bool frameComplete() override { return !goesOn_; }

        std::unique_ptr<MetadataBuilder> makeCollector(MetadataBuilder::Setup const& setup) override
        {
            return std::make_unique<TextCollector>(setup);
        }
        void updateMetadata(DataIO::Chain const& unit) override
        {
            // There is no collector while no metadata have been set, and units can be read all the
            // same.
            if (auto* const text = collector<TextCollector>())
                text->receive(editRate_, unit.size());
        }

        bool goesOn_ = false;
        unsigned bodySize_ = 0;
    };
};

TEST(Analyzer, JoinsBlocksAndCountsSkippedBytes)
{
    TextAnalyzer analyzer("BLK.2ab"
                          "??BLK+1c?BLK.3def");
    Analysis const analysis(analyzer);

    // The second unit is made of "BLK+1c" with 6 bytes and "BLK.3def" with 8.
    ASSERT_THAT(analysis.unitSizes(), ElementsAre(7, 14));
    EXPECT_EQ(analysis.essence(), "BLK.2abBLK+1cBLK.3def");
    // Garbage before the unit and between its blocks is added up, 2 + 1, but is not part of the
    // data.
    EXPECT_EQ(analysis.units[1].skippedByteCount, 3U);
    EXPECT_EQ(analysis.units[1].index.flags, 3); // The last block decides.
    EXPECT_EQ(analysis.units[1].duration, Rational<int>(1, 25));
}

TEST(Analyzer, EndsQuietlyAtWhatItCannotRead)
{
    struct Case {
        char const* what;
        std::string rest;
        unsigned skipped;
    };
    // The counts tell how far the analyzer got: four bytes of garbage up to the limit, a refused
    // header of 5 bytes, or a refused block of 5 + 1. Data that are merely missing count nothing.
    // The good block behind the damage is not looked for, since the stream is over at the first
    // failure.
    for (Case const& c :
        {Case{"the end", "", 0}, {"too much garbage", "?????BLK.1x", 4}, {"a bad header", "BLK.xBLK.1x", 5},
            {"a bad body", "BLK.1!BLK.1x", 6}, {"a short body", "BLK.5x", 0}, {"a missing block", "BLK+1x", 0}}) {
        SCOPED_TRACE(c.what);
        TextAnalyzer analyzer("BLK.1a" + c.rest);
        EditUnit unit;
        ASSERT_TRUE(analyzer.nextEditUnit(unit));
        // Emptied so that the check below shows what the failed call itself delivers.
        unit.data.clear();

        EXPECT_FALSE(analyzer.nextEditUnit(unit));
        EXPECT_TRUE(!unit.valid && unit.data.empty());
        EXPECT_EQ(unit.skippedByteCount, c.skipped);
        EXPECT_TRUE(analyzer.done());
        EXPECT_FALSE(analyzer.nextEditUnit(unit));
    }
    EXPECT_FALSE(TextAnalyzer("").preload());
}

TEST(Analyzer, DescribesEveryUnitOnce)
{
    // The headers count as well, so the units have 10, 10 and 5 samples, and 25 samples are
    // rounded up to three edit units.
    TextAnalyzer analyzer("BLK.5abcdeBLK.5fghijBLK.0");
    Analysis const analysis(analyzer);

    // 25 samples reach into a third edit unit.
    EXPECT_EQ(analysis.descriptor().containerDuration()->value(), 3);
    EXPECT_EQ(analysis.duration(), 3);
    EXPECT_EQ(MetadataBuilder::getLastSourceClip(analysis.track().sequence())->duration()->value(), 3);
    EXPECT_EQ(analysis.descriptor().linkedTrack()->value(), Analysis::TRACK_ID);
    EXPECT_EQ(analysis.track().trackNumber()->value(), Analysis::TRACK_NUMBER);

    EXPECT_FALSE(analyzer.finalize());
    EXPECT_EQ(analyzer.customizations, 2);
}

TEST(Analyzer, SharesAPackageOnlyThroughAMultipleDescriptor)
{
    TextAnalyzer first("BLK.0");
    Analysis const analysis(first);
    // These units have 5 and 14 bytes; 19 samples fill one edit unit and reach into a second.
    TextAnalyzer second("BLK.0BLK.9abcdefghi");
    second.preload();
    // The package already has the single descriptor of the first analyzer, which leaves no place
    // for another.
    EXPECT_THROW(second.setMetadata(*analysis.metadata, analysis.package, 1, 7), Exceptions::InvalidStructure);

    auto& multiple = dynamic_cast<MultipleDescriptor&>(
        *analysis.metadata->createMetadataSet(StructuralMetadataKeys::multipleDescriptor()));
    // Takes the place of the single descriptor, which is not carried over: the count at the end is
    // 1.
    analysis.package->descriptor(&multiple);
    EXPECT_TRUE(second.setMetadata(*analysis.metadata, analysis.package, 1, 7));
    // Metadata can be set only once. The refused call changes nothing, so the linked track stays
    // 7.
    EXPECT_FALSE(second.setMetadata(*analysis.metadata, analysis.package, 1, 8));
    for (EditUnit unit; !second.done();)
        second.nextEditUnit(unit);
    second.finalize();

    ASSERT_EQ(multiple.subDescriptorsCount(), 1U);
    EXPECT_EQ(multiple.subDescriptor(0)->linkedTrack()->value(), 7U);
    EXPECT_EQ(multiple.subDescriptor(0)->containerDuration()->value(), 2);
}

TEST(Analyzer, DoesNotGoOnBehindAGapThatAFailureOfItsSourceHasLeft)
{
    // The source fails once and would then deliver again. That recovery is the danger, because
    // going on would silently join data across the gap.
    auto const failing = [](std::string_view stream) { return Tests::failingOnce(inPieces(stream, 1), 2); };
    EditUnit unit;
    std::function<bool(EssenceAnalyzer&)> const calls[] = {[](auto& analyzer) { return analyzer.preload(); },
        [](auto& analyzer) { return analyzer.done(); }, [&](auto& analyzer) { return analyzer.nextEditUnit(unit); }};
    // Each kind of call gets its turn at meeting the failure, on fresh analyzers, because a failed
    // one stays unusable.
    for (auto const& first : calls) {
        TextAnalyzer text(failing("BLK.0BLK.0"));
        // The length is given because the text consists of zero bytes, at the first of which it
        // would otherwise end.
        S436M::ANCPacketsAnalyzer data(failing({"\0\0\0\0", 4}), 25);
        D10::SystemItemAnalyzer system(failing("\x04system item"));
        for (EssenceAnalyzer* const analyzer : std::initializer_list<EssenceAnalyzer*>{&text, &data, &system}) {
            SCOPED_TRACE(typeid(*analyzer).name());
            // An empty text means that nothing was thrown.
            std::wstring failure = exceptionOf([&] { first(*analyzer); });
            if (failure.empty()) // ANC data is not read ahead.
                failure = exceptionOf([&] { analyzer->nextEditUnit(unit); });
            EXPECT_EQ(failure, L"IOError");
            for (auto const& call : calls)
                EXPECT_EQ(exceptionOf([&] { call(*analyzer); }), L"InvalidState");
        }
    }
}

TEST(Analyzer, KeepsItsRateOnceItReads)
{
    TextAnalyzer analyzer("BLK.0");
    analyzer.editRate(50);
    analyzer.preload();
    // Setting the same rate again is harmless even after reading has begun; only a different one
    // is refused.
    analyzer.editRate(50);
    EXPECT_THROW(analyzer.editRate(25), Exceptions::InvalidState);
}

TEST(Analyzer, TimesAUnitThatWasReadAheadByTheRateThatWasSetSince)
{
    auto const analyzer = Tests::scripted({});
    EXPECT_TRUE(analyzer->preload());
    // Set after the unit was read ahead, so its duration must be worked out when it is handed out,
    // not when it is read.
    analyzer->editRate(25);
    EditUnit unit;
    EXPECT_TRUE(analyzer->nextEditUnit(unit));
    EXPECT_EQ(unit.duration, Rational<int>(1, 25));
}

} // namespace
} // namespace Quorvel::GenericContainer
