#include <Quorvel/Utils/Text.h>
#include <Support/Paths.h>
#include <Support/TemporaryFolder.h>

#include <gtest/gtest.h>

#include <filesystem>
#include <sstream>
#include <string>
#include <vector>

namespace Quorvel::Tests {
namespace {

/// Returns the lines of a file of the project without their indentation.
std::string unindented(std::wstring const& path)
{
    auto const bytes = readFile(sourceFile(path));
    std::istringstream lines(std::string(bytes.begin(), bytes.end()));
    std::string text;
    for (std::string line; std::getline(lines, line);)
        text += line.erase(0, line.find_first_not_of(' ')) + '\n';
    return text;
}

std::vector<std::string> codeBlocksOf(std::wstring const& document)
{
    std::string const text = unindented(document);
    std::vector<std::string> blocks;
    for (std::string const opening : {"```cpp\n", "```cmake\n"})
        for (std::size_t start = text.find(opening); start != std::string::npos; start = text.find(opening, start)) {
            start += opening.size();
            blocks.push_back(text.substr(start, text.find("```", start) - start));
        }
    return blocks;
}

TEST(Documents, ShowOnlyCodeThatIsCompiledAndRun)
{
    std::string programs = unindented(L"tests/install/host.cpp") + unindented(L"tests/install/CMakeLists.txt");
    for (std::wstring const folder : {L"tests/Guide/", L"examples/jobs/"})
        for (auto const& file : std::filesystem::directory_iterator(sourceFile(folder)))
            programs += unindented(folder + file.path().filename().wstring());

    std::vector<std::wstring> documents{L"README.md"};
    for (auto const& file : std::filesystem::directory_iterator(sourceFile(L"docs")))
        documents.push_back(L"docs/" + file.path().filename().wstring());
    EXPECT_FALSE(codeBlocksOf(L"README.md").empty());
    EXPECT_FALSE(codeBlocksOf(L"docs/guide.md").empty());
    for (std::wstring const& document : documents) {
        for (std::string const& block : codeBlocksOf(document))
            EXPECT_NE(programs.find(block), std::string::npos)
                << "No program has this code of " << Utils::wstringToString(document) << " any more:\n"
                << block;
    }
}

} // namespace
} // namespace Quorvel::Tests
