/*
 * Feeds short in-memory streams of three-byte packets to a small demultiplexer and checks how its
 * item outputs share one input. Reading from an output makes the demultiplexer read packets until
 * one for that item arrives, and payloads met on the way are queued for the outputs they belong
 * to. The tests cover that queueing, the replacement of an output, a failing input and reading
 * from several threads.
 */
#include "Support/Analysis.h"
#include "Support/Essence.h"
#include "Support/Failure.h"
#include "Support/Slices.h"

#include <Quorvel/GenericContainer/Demultiplexer_impl.h>

#include <gtest/gtest.h>

#include <future>

namespace Quorvel::GenericContainer {
namespace {

using Templates::SharedPtr;
using Output = SharedPtr<DataIO::SliceSource>;

/// A packet of this multiplex is the letter of its item and two bytes of payload.
class LetterDemultiplexer : public Demultiplexer_impl {
public:
    explicit LetterDemultiplexer(Output input) : Demultiplexer_impl(std::move(input), 0) {}
    using Demultiplexer_impl::removeItemOutput;

    void readItem(unsigned int wanted, long long) override
    {
        // Zero equals no wanted letter, so at least one packet is read unless the input has ended.
        // The loop stops right after the first packet of the wanted item; packets without an
        // output are dropped.
        for (unsigned int item = 0; item != wanted && !reader().endOfStream();) {
            item = *reader().readAligned(1)->data();
            DataIO::Chain payload;
            reader().read(2, payload);
            if (ItemOutput* const output = findOutput(item))
                output->push_data(payload);
        }
    }
};

SharedPtr<LetterDemultiplexer> demultiplexerOf(std::string const& stream)
{
    return SharedPtr<LetterDemultiplexer>(new LetterDemultiplexer(Tests::inPieces(stream, 100)));
}

TEST(Demultiplexer, QueuesWhatOtherOutputsPassOver)
{
    auto demultiplexer = demultiplexerOf("a12b34a56c78b90");
    Output const a = demultiplexer->shareItemOutput('a', demultiplexer);
    Output const b = demultiplexer->shareItemOutput('b', demultiplexer);
    Output const sameB = demultiplexer->shareItemOutput('b', demultiplexer);
    Output const absent(demultiplexer->addItemOutput('z', demultiplexer));
    // The test gives up its own reference, so the reads below work only if the outputs keep the
    // demultiplexer alive.
    demultiplexer.reset();

    // Three bytes are "12" and the "5" of the next a packet, which leaves "6". The b packet
    // between them is queued.
    EXPECT_EQ(a->skip(3), 3U);
    EXPECT_EQ(a->absoluteOffset(), 3U);
    EXPECT_EQ(Tests::drained(*absent, 1), "");
    EXPECT_EQ(Tests::drained(*a, 1), "6");
    // The queue holds "34" and "90", four bytes. Draining the absent item has already read the
    // input to its end.
    EXPECT_EQ(b->skip(~0ULL), 4U);
    EXPECT_TRUE(sameB->endOfStream());
}

TEST(Demultiplexer, KeepsAnOutputThatHasReplacedAnother)
{
    auto const demultiplexer = demultiplexerOf("a12a34");
    Output old = demultiplexer->shareItemOutput('a', demultiplexer);
    demultiplexer->removeItemOutput('a');
    Output const current = demultiplexer->shareItemOutput('a', demultiplexer);

    EXPECT_EQ(Tests::drained(*old, 1), "");
    // Destroying the replaced output must not unregister the current one, which has meanwhile
    // collected both payloads.
    old.reset();
    EXPECT_EQ(Tests::drained(*current, 1), "1234");
}

TEST(Demultiplexer, TellsEveryOutputThatItsInputHasFailed)
{
    SharedPtr<LetterDemultiplexer> const demultiplexer(
        new LetterDemultiplexer(Tests::failingOnce(Tests::inPieces("b12a34b56", 4), 2)));
    Output const a = demultiplexer->shareItemOutput('a', demultiplexer);
    Output const b = demultiplexer->shareItemOutput('b', demultiplexer);

    // The packet b12 is queued before the input fails, so b still delivers it. After that b must
    // report an error, not a regular end.
    EXPECT_EQ(Tests::exceptionOf([&] { a->read(1); }), L"IOError");
    EXPECT_EQ(Tests::bytesOf(*b->read(1)), "12");
    EXPECT_FALSE(b->endOfStream());
    EXPECT_EQ(Tests::exceptionOf([&] { b->read(1); }), L"InvalidState");
}

TEST(Demultiplexer, ServesSeveralThreads)
{
    constexpr int PACKET_COUNT = 20'000;
    auto const demultiplexer = demultiplexerOf(Tests::times(PACKET_COUNT, "a12b34c56"));
    Output const a = demultiplexer->shareItemOutput('a', demultiplexer);
    Output const b = demultiplexer->shareItemOutput('b', demultiplexer);
    auto bytesOfA = std::async(std::launch::async, [a] { return Tests::drained(*a, 1); });
    auto bytesOfB = std::async(std::launch::async, [b] { return Tests::drained(*b, 1); });
    // Looks up and creates outputs while two other threads read, so the set of outputs changes
    // during demultiplexing.
    while (!a->endOfStream())
        demultiplexer->shareItemOutput('c', demultiplexer);

    EXPECT_EQ(bytesOfA.get(), Tests::times(PACKET_COUNT, "12"));
    EXPECT_EQ(bytesOfB.get(), Tests::times(PACKET_COUNT, "34"));
}

} // namespace
} // namespace Quorvel::GenericContainer
