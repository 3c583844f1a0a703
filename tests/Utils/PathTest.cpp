/*
 * Checks path normalization, which works on the text alone, with a table of inputs and results.
 */
#include <Quorvel/Utils/Path.h>

#include <gtest/gtest.h>

using namespace Quorvel::Utils;

namespace {

TEST(Path, IsResolvedAsFarAsItTells)
{
    // A \"..\" that has nothing left to remove stays in a relative path but vanishes at the root.
    // The two leading backslashes of a share survive.
    struct {
        wchar_t const* path;
        wchar_t const* normalized;
    } const cases[] = {
        {L"a/./b/../c", L"a/c"},
        {L"../x", L"../x"},
        {L"a/../../x", L"../x"},
        {L"a/../../../x", L"../../x"},
        {L"/a/b", L"/a/b"},
        {L"/a/../../x", L"/x"},
        {L"a//b/", L"a//b"},
        {L"a//../x", L"x"},
        {L".//x", L"x"},
        {L"a/..//x", L"x"},
        {L"a\\..\\b\\x", L"b/x"},
        {L"\\\\srv\\share\\x", L"\\\\srv/share/x"},
        {L"", L""},
    };
    for (auto const& [path, normalized] : cases)
        EXPECT_EQ(normalizePath(path), normalized) << path;
}

} // namespace
