/*
 * Runs the header_xml example as a separate program, checks its two forms of output against the
 * library's own reading of the same header, and checks how it fails on a file of another kind.
 */
#include "Fixtures.h"

#include <Support/Paths.h>
#include <Support/Programs.h>

namespace Quorvel::Tests {
namespace {

TEST(HeaderXMLExample, PrintsBothForms)
{
    std::wstring const file = dataFile(L"op1a-mpeg2-pcm.mxf");
    // listing() numbers the sets, so InstanceUIDs may differ between the two sides.
    EXPECT_EQ(listing(*imported(outputOf(example(L"header_xml") + " " + shellWord(file)))),
        listing(*readHeader(headerOf(file), standardDictionary())));
    EXPECT_EQ(xpath(outputOf(example(L"header_xml") + " --regxml " + shellWord(file)), "string(//%FrameLayout)"),
        "FullFrame");
}

TEST(HeaderXMLExample, NamesAFileThatIsNoMXF)
{
    Outcome const outcome = run(example(L"header_xml") + " " + shellWord(dataFile(L"example.xsd")));
    EXPECT_EQ(outcome.status, 1);
    EXPECT_EQ(outcome.output, "");
    EXPECT_THAT(outcome.errors, testing::MatchesRegex("[^\n]*example.xsd: [^\n]+\n"));
}

} // namespace
} // namespace Quorvel::Tests
