/*
 * Checks the adapters that wrap slice sources: one joins several sources, one records and replays,
 * and one copies what passes to a sink. The tests script the wrapped sources as pieces, then mix
 * reads and skips, since both must move the offset and feed the record or the sink alike. For the
 * joining source a switcher names the next source and counts how often it is asked, which shows
 * when the joining gives up.
 */
#include <Quorvel/DataIO/BufferSliceSource.h>
#include <Quorvel/DataIO/MultipleSliceSource.h>
#include <Quorvel/DataIO/RecordableSliceSource.h>
#include <Quorvel/DataIO/SliceSourceTee.h>
#include <Quorvel/Exceptions/Exceptions.h>
#include <Support/Slices.h>

#include <gtest/gtest.h>

#include <utility>
#include <vector>

using namespace Quorvel;
using namespace Quorvel::DataIO;
using Quorvel::Tests::bytesOf;
using Quorvel::Tests::pieces;
using Quorvel::Tests::piecesOfConnection;
using Source = Templates::SharedPtr<SliceSource>;

namespace {

/// Names the given sources one after another, then none.
class Switcher : public SliceSourceSwitcher {
public:
    Switcher(std::vector<Source> sources, int& questions) : sources_(std::move(sources)), questions_(questions) {}
    Source timeToSwitch(unsigned long long, Source) override
    {
        // The count goes up even when no source is left to name, so tests can tell how often they
        // were asked in vain.
        std::size_t const index = questions_++;
        return index < sources_.size() ? sources_[index] : Source();
    }

private:
    std::vector<Source> sources_;
    // Refers to the counter of the fixture, because the switcher itself is given away to the
    // joined source. The counter must outlive that source.
    int& questions_;
};

class MultipleSliceSourceTest : public testing::Test {
protected:
    MultipleSliceSource join(std::vector<Source> sources, std::uint64_t sizeLimit = 1000)
    {
        // The counter is shared by all sources of a test, so a new join starts it afresh.
        questions = 0;
        return {std::make_unique<Switcher>(std::move(sources), questions), sizeLimit};
    }
    /// What read() delivers, with a bar between the slices.
    static std::string readAll(SliceSource& source)
    {
        // Only a null slice ends the loop. An empty slice would leave a bar of its own, so the
        // expected texts also show that none is delivered.
        std::string result;
        while (auto const slice = source.read(1000))
            result += bytesOf(*slice) + "|";
        return result;
    }

    int questions = 0;
};

TEST_F(MultipleSliceSourceTest, JoinsSourcesAcrossGapsAndEmptyOnes)
{
    // Four questions in a row bring nothing here, one fewer than it takes to end the stream. The
    // sources without bytes leave no trace, and the six slices of two bytes make the offset 12.
    auto source = join({pieces({"01", "23"}), Source(), Source(), Source(), Source(), pieces({""}), pieces({"45"}),
        piecesOfConnection({"67"}), piecesOfConnection({}), pieces({"89"}), piecesOfConnection({"ab"})});
    EXPECT_FALSE(source.endOfStream());
    EXPECT_EQ(readAll(source), "01|23|45|67|89|ab|");
    EXPECT_EQ(source.absoluteOffset(), 12u);
    EXPECT_TRUE(source.endOfStream());
}

TEST_F(MultipleSliceSourceTest, EndsWhenFiveQuestionsBringNothing)
{
    // The first question brings "01" and the next five bring nothing, which makes six; "23" is
    // never reached.
    auto source = join({pieces({"01"}), Source(), Source(), Source(), Source(), Source(), pieces({"23"})});
    EXPECT_EQ(readAll(source), "01|");
    EXPECT_TRUE(source.endOfStream());
    EXPECT_EQ(source.read(1), nullptr);
    EXPECT_EQ(source.skip(1), 0u);
    EXPECT_EQ(questions, 6) << "Nobody is asked behind the end.";
}

TEST_F(MultipleSliceSourceTest, EndsWhenTheSwitcherKeepsASourceThatHasEnded)
{
    // Naming a source that has already ended counts as bringing nothing: one useful question and
    // five vain ones make six.
    for (Source const& kept : {pieces({"01"}), piecesOfConnection({"01"})}) {
        auto source = join(std::vector<Source>(10, kept));
        EXPECT_EQ(readAll(source), "01|");
        EXPECT_TRUE(source.endOfStream());
        EXPECT_EQ(questions, 6);
    }
}

TEST_F(MultipleSliceSourceTest, ReadsUpToItsLimitAndSkipsBeyond)
{
    // The limit of 6 lets through four bytes and then two of "4567". The skip afterwards still
    // passes the other two bytes of that slice, but not "89".
    auto source = join({pieces({"0123"}), pieces({"4567", "89"})}, 6);
    EXPECT_EQ(readAll(source), "0123|45|");
    EXPECT_TRUE(source.endOfStream());
    EXPECT_EQ(source.absoluteOffset(), 6u);
    EXPECT_EQ(source.skip(100), 2u);
    EXPECT_EQ(source.remaining(), 0u);
}

TEST_F(MultipleSliceSourceTest, SkipsAcrossSources)
{
    auto source = join({pieces({"0123"}), pieces({"4567"}), pieces({"89"}, true)});
    // Four bytes come from the first source and two from the second, whose remaining "67" is then
    // read.
    EXPECT_EQ(source.skip(6), 6u);
    EXPECT_EQ(bytesOf(*source.read(1)), "67");
    EXPECT_EQ(source.skip(100), 2u); // the last source has nothing, but no end
}

TEST(RecordableSliceSource, ReplaysWhatItRecorded)
{
    RecordableSliceSource source(pieces({"ab", "0123", "456789", "cd", "ef"}));
    // This slice is read before recording starts, so rewinding leads back to offset 2 and not to
    // 0.
    source.read(1);
    source.record();
    source.read(1);
    source.read(1);
    source.rewind();
    source.stop();
    EXPECT_EQ(source.absoluteOffset(), 2u);
    // The cache cannot be cleared while rewound bytes still wait to be replayed.
    EXPECT_THROW(source.clearCache(), Exceptions::IOError);
    EXPECT_EQ(bytesOf(*source.read(1)), "0123");
    EXPECT_EQ(source.absoluteOffset(), 6u);
    EXPECT_EQ(bytesOf(*source.read(1)), "456789");

    // Nothing new has been read since the recording stopped, so the record can be replayed once
    // more. Skipping five bytes passes "0123" and the "4".
    source.rewind();
    EXPECT_EQ(source.skip(5), 5u);
    EXPECT_EQ(bytesOf(*source.read(1)), "56789");
    // This slice is new and not recorded, so the record ends here and the later rewind leaves the
    // offset at 2 + 10 + 2 = 14.
    EXPECT_EQ(bytesOf(*source.read(1)), "cd");
    source.rewind(); // the record is gone
    EXPECT_EQ(source.absoluteOffset(), 14u);
    EXPECT_EQ(bytesOf(*source.read(1)), "ef");
    EXPECT_TRUE(source.endOfStream());
}

TEST(RecordableSliceSource, RecordsWhatItSkips)
{
    RecordableSliceSource source(pieces({"0123", "4567", std::nullopt, "89"}));
    source.record();
    EXPECT_EQ(source.skip(6), 6u);
    EXPECT_EQ(source.absoluteOffset(), 6u);
    EXPECT_EQ(bytesOf(*source.read(1)), "67");
    // The skip meets the gap and passes nothing; the next one goes on behind it.
    EXPECT_EQ(source.skip(6), 0u);
    EXPECT_EQ(source.skip(1), 1u);
    source.rewind();
    EXPECT_EQ(source.absoluteOffset(), 0u);
    // The replay runs through all nine bytes in one call, because the gap is not part of the
    // record.
    EXPECT_EQ(source.skip(9), 9u);
    source.stop();
    EXPECT_EQ(bytesOf(*source.read(1)), "9");
    source.clearCache();
    source.rewind();
    EXPECT_TRUE(source.endOfStream());
}

TEST(RecordableSliceSource, DropsItsRecordWhenItSkipsUnrecordedBytes)
{
    RecordableSliceSource source(pieces({"0123", "4567", "89"}));
    source.record();
    source.read(1);
    source.stop();
    // Passing "4567" without recording would leave a hole behind "0123". The old record is
    // dropped, and the next rewind goes back to 8 only.
    EXPECT_EQ(source.skip(4), 4u);
    source.record();
    source.read(1);
    source.rewind();
    EXPECT_EQ(source.absoluteOffset(), 8u);
    EXPECT_EQ(bytesOf(*source.read(1)), "89");
}

TEST(SliceSourceTee, ShowsTheSinkEveryByte)
{
    // Declared before the tee, which gets a plain pointer to it, so that the sink is destroyed
    // last.
    BufferSliceSource copy;
    SliceSourceTee source(pieces({"0123", std::nullopt, "456789", "ab"}), &copy);
    EXPECT_EQ(bytesOf(*source.read(1)), "0123");
    EXPECT_EQ(source.read(1), nullptr);
    // Skipped bytes must reach the sink too, or the copy would lack "456" and "ab".
    EXPECT_EQ(source.skip(3), 3u);
    EXPECT_EQ(bytesOf(*source.read(1)), "789");
    EXPECT_EQ(source.skip(100), 2u);
    EXPECT_EQ(source.absoluteOffset(), 12u);

    Chain seen;
    // The copy is never closed, so the loop asks for the bytes left instead of waiting for an end.
    while (copy.accessible() > 0)
        seen.push_back(copy.read(1));
    EXPECT_EQ(bytesOf(seen), "0123456789ab");
}

TEST(SliceSourceTee, NeedsNoSink)
{
    SliceSourceTee source(pieces({"0123", "45"}), nullptr);
    EXPECT_EQ(source.skip(4), 4u);
    EXPECT_EQ(bytesOf(*source.read(1)), "45");
    EXPECT_TRUE(source.endOfStream());
}

} // namespace
