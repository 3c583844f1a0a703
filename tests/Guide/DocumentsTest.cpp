/*
 * Holds the documents to the code and files they speak of. Code blocks are looked up in the joined
 * text of the example and test programs, both without indentation, and links are followed from the
 * folder of their document.
 */
#include <Support/Paths.h>
#include <Support/TemporaryFolder.h>

#include <gtest/gtest.h>

#include <filesystem>
#include <regex>
#include <sstream>
#include <string>
#include <vector>

namespace Quorvel::Tests {
namespace {

namespace fs = std::filesystem;

std::vector<fs::path> documents()
{
    std::vector<fs::path> documents{sourceFile(L"README.md")};
    for (auto const& file : fs::directory_iterator(sourceFile(L"docs")))
        documents.push_back(file.path());
    return documents;
}

/// Returns the lines of a file without their indentation.
std::string unindented(fs::path const& file)
{
    std::istringstream lines(readString(file.wstring()));
    std::string text;
    // A line of nothing but spaces becomes empty, since find_first_not_of() then returns npos and
    // erase() takes all.
    for (std::string line; std::getline(lines, line);)
        text += line.erase(0, line.find_first_not_of(' ')) + '\n';
    return text;
}

std::vector<std::string> codeBlocksOf(fs::path const& document)
{
    std::string const text = unindented(document);
    std::vector<std::string> blocks;
    for (std::string const opening : {"```cpp\n", "```cmake\n"})
        for (std::size_t start = text.find(opening); start != std::string::npos; start = text.find(opening, start)) {
            start += opening.size();
            // The block keeps its last line break. Without a closing fence find() returns npos,
            // and substr() takes the rest of the text.
            blocks.push_back(text.substr(start, text.find("```", start) - start));
        }
    return blocks;
}

TEST(Documents, ShowOnlyCodeThatIsCompiledAndRun)
{
    std::string programs;
    for (wchar_t const* const folder : {L"tests/install/first", L"tests/Guide", L"examples/jobs"})
        for (auto const& file : fs::recursive_directory_iterator(sourceFile(folder)))
            if (file.is_regular_file())
                programs += unindented(file.path());

    // Without this, the loop below would pass if no block were found at all.
    EXPECT_FALSE(codeBlocksOf(sourceFile(L"docs/guide.md")).empty());
    for (fs::path const& document : documents()) {
        for (std::string const& block : codeBlocksOf(document))
            EXPECT_NE(programs.find(block), std::string::npos)
                << "No program has this code of " << document << " any more:\n"
                << block;
    }
}

TEST(Documents, LinkToFilesThatAreThere)
{
    // The path ends at a closing bracket or #, so ](guide.md#part) yields guide.md. Targets with a
    // colon, such as web addresses, do not match, nor do those that begin with #.
    std::regex const link(R"(\]\(([\w./-]+)[)#])");
    for (fs::path const& document : documents()) {
        std::string const text = readString(document.wstring());
        for (std::sregex_iterator found(text.begin(), text.end(), link), end; found != end; ++found)
            EXPECT_TRUE(fs::exists(document.parent_path() / found->str(1)))
                << document << " links to " << found->str(1);
    }
}

} // namespace
} // namespace Quorvel::Tests
