#include "Support/Analysis.h"
#include "Support/Essence.h"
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
    explicit LetterDemultiplexer(std::string const& stream) : Demultiplexer_impl(Tests::inPieces(stream, 100), 0) {}
    using Demultiplexer_impl::removeItemOutput;

    void readItem(unsigned int wanted, long long) override
    {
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
    return SharedPtr<LetterDemultiplexer>(new LetterDemultiplexer(stream));
}

std::string restOf(Output const& output)
{
    std::string bytes;
    while (!output->endOfStream())
        bytes += Tests::bytesOf(*output->read(1));
    return bytes;
}

TEST(Demultiplexer, QueuesWhatOtherOutputsPassOver)
{
    auto demultiplexer = demultiplexerOf("a12b34a56c78b90");
    Output const a = demultiplexer->shareItemOutput('a', demultiplexer);
    Output const b = demultiplexer->shareItemOutput('b', demultiplexer);
    Output const sameB = demultiplexer->shareItemOutput('b', demultiplexer);
    Output const absent(demultiplexer->addItemOutput('z', demultiplexer));
    demultiplexer.reset();

    EXPECT_EQ(a->skip(3), 3U);
    EXPECT_EQ(a->absoluteOffset(), 3U);
    EXPECT_EQ(restOf(absent), "");
    EXPECT_EQ(restOf(a), "6");
    EXPECT_EQ(b->skip(~0ULL), 4U);
    EXPECT_TRUE(sameB->endOfStream());
}

TEST(Demultiplexer, KeepsAnOutputThatHasReplacedAnother)
{
    auto const demultiplexer = demultiplexerOf("a12a34");
    Output old = demultiplexer->shareItemOutput('a', demultiplexer);
    demultiplexer->removeItemOutput('a');
    Output const current = demultiplexer->shareItemOutput('a', demultiplexer);

    EXPECT_EQ(restOf(old), "");
    old.reset();
    EXPECT_EQ(restOf(current), "1234");
}

TEST(Demultiplexer, ServesSeveralThreads)
{
    constexpr int PACKET_COUNT = 20'000;
    auto const demultiplexer = demultiplexerOf(Tests::times(PACKET_COUNT, "a12b34c56"));
    Output const a = demultiplexer->shareItemOutput('a', demultiplexer);
    Output const b = demultiplexer->shareItemOutput('b', demultiplexer);
    auto bytesOfA = std::async(std::launch::async, restOf, a);
    auto bytesOfB = std::async(std::launch::async, restOf, b);
    while (!a->endOfStream())
        demultiplexer->shareItemOutput('c', demultiplexer);

    EXPECT_EQ(bytesOfA.get(), Tests::times(PACKET_COUNT, "12"));
    EXPECT_EQ(bytesOfB.get(), Tests::times(PACKET_COUNT, "34"));
}

} // namespace
} // namespace Quorvel::GenericContainer
