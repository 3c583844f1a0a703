/*
 * Checks the file functions of the platform layer against real files in a temporary folder: open
 * modes, descriptors, inheritance by child processes, and copying. Failures are provoked with
 * Linux means such as /dev/full and compared by their exact text, which includes the system's own
 * wording for descriptors.
 */
#include <Quorvel/Platform/File.h>
#include <Quorvel/Platform/Text.h>
#include <Support/Failure.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <stdexcept>

using namespace Quorvel;
using namespace Quorvel::Tests;
using DataIO::File::FileOpenMode;
using testing::HasSubstr;
using testing::Not;

namespace {

using Bytes = std::vector<std::uint8_t>;

TEST(File, OpenModesProtectWhatIsThere)
{
    TemporaryFolder const folder;
    std::wstring const path = folder / L"\u20ac";
    EXPECT_EQ(Platform::fopen(path.c_str(), FileOpenMode::UPDATE), nullptr);
    writeFile(path, {1, 2});
    EXPECT_EQ(Platform::fopen(path.c_str(), FileOpenMode::CREATE_NEW), nullptr);
    // The value 4 is none of the modes used here and opens nothing. The file's bytes are checked
    // afterwards to show that the refused calls left them alone.
    EXPECT_EQ(Platform::fopen(path.c_str(), static_cast<FileOpenMode>(4)), nullptr);
    EXPECT_EQ(readFile(path), (Bytes{1, 2}));
    // A lone surrogate has no valid UTF-8 form. The path is refused even though CREATE could make
    // a new file.
    wchar_t const surrogate[] = {0xD800, 0};
    EXPECT_THROW(Platform::fopen(surrogate, FileOpenMode::CREATE), std::range_error);
}

TEST(File, DescriptorsReadAndSeek)
{
    TemporaryFolder const folder;
    writeFile(folder / L"a", {1, 2, 3});
    int const file = Platform::open((folder / L"a").c_str(), false, true);
    std::uint8_t bytes[4] = {};
    EXPECT_TRUE(Platform::fileSeek(file, 1));
    // After the seek to 1, two of the three bytes remain, so a request for 4 returns 2 and fills
    // bytes[0] and bytes[1].
    EXPECT_EQ(Platform::read(file, bytes, 4), 2);
    EXPECT_EQ(bytes[1], 3);
    EXPECT_EQ(Platform::getFileSize(file), 3);
    EXPECT_EQ(Platform::close(file), 0);
    // These calls use the number of a closed descriptor. Nothing may open another file in between,
    // or the system could give it the same number.
    EXPECT_EQ(
        failureOf([&] { Platform::read(file, bytes, 1); }), L"IOError: Error reading from file: Bad file descriptor");
    EXPECT_EQ(
        failureOf([&] { Platform::getFileSize(file); }), L"IOError: Error getting file size: Bad file descriptor");
    EXPECT_EQ(failureOf([] { Platform::open(L"/missing", false, true); }),
        L"IOError: Error opening file: ('/missing'): No such file or directory");
}

TEST(File, IsNotInheritedByChildProcesses)
{
    TemporaryFolder const folder;
    writeFile(folder / L"READ", {1});
    writeFile(folder / L"UPDATE", {1});
    writeFile(folder / L"descriptor", {1});
    // READ and UPDATE need the files written above, whereas CREATE_NEW would refuse an existing
    // one. The files have to stay open until the child has run, or the check would pass without
    // showing anything.
    std::FILE* const files[] = {
        Platform::fopen((folder / L"READ").c_str(), FileOpenMode::READ),
        Platform::fopen((folder / L"CREATE_NEW").c_str(), FileOpenMode::CREATE_NEW),
        Platform::fopen((folder / L"CREATE").c_str(), FileOpenMode::CREATE),
        Platform::fopen((folder / L"UPDATE").c_str(), FileOpenMode::UPDATE),
    };
    int const descriptor = Platform::open((folder / L"descriptor").c_str(), false, true);
    // The child lists its own descriptors with the paths they lead to, so an inherited one would
    // show the folder's name.
    EXPECT_THAT(outputOf("ls -l /proc/self/fd"), Not(HasSubstr(Platform::wstringToString((folder / L"").c_str()))));
    for (auto* const file : files)
        EXPECT_TRUE(Platform::fclose(file));
    Platform::close(descriptor);
}

TEST(File, CopiesOrSaysWhyNot)
{
    TemporaryFolder const folder;
    std::wstring const source = folder / L"a", destination = folder / L"b";
    Bytes const bytes(100000, 7);
    writeFile(source, bytes);
    // The destination starts out longer than the source, so a copy that did not shorten it would
    // leave old bytes at the end.
    writeFile(destination, Bytes(200000, 8));
    Platform::copyFile(source.c_str(), destination.c_str());
    EXPECT_EQ(readFile(destination), bytes);

    // The path with "./a" names the source itself. It has to be refused before the destination is
    // emptied, which the comparison after the loop confirms. On Linux the directory "/" can be
    // opened for reading, so it fails at the first read instead.
    struct {
        std::wstring source, destination, message;
    } const failures[] = {
        {folder / L"missing", destination, L"IOError: fi != 0: Error opening file"},
        {source, folder / L"missing/b", L"IOError: fo != 0: Error opening file"},
        {source, folder / L"./a", L"IOError: fo != 0: Error opening file"},
        {L"/", destination, L"IOError: readResult >= 0: Error reading file"},
        {source, L"/dev/full", L"IOError: writeResult >= 0: Error writing file"},
    };
    for (auto const& failure : failures)
        EXPECT_EQ(failureOf([&] { Platform::copyFile(failure.source.c_str(), failure.destination.c_str()); }),
            failure.message);
    EXPECT_EQ(readFile(source), bytes);

    writeFile(source, {1}); // so little that only closing the file writes it
    // A copy that ignored the result of closing would report success here although the byte was
    // lost.
    EXPECT_EQ(failureOf([&] { Platform::copyFile(source.c_str(), L"/dev/full"); }),
        L"IOError: writeResult >= 0: Error writing file");
    EXPECT_TRUE(Platform::unlink(source.c_str()));
    EXPECT_FALSE(Platform::unlink(source.c_str()));
}

} // namespace
