#include <Quorvel/DataIO/File/MultipleFileSwitcher.h>

#include <Quorvel/DataIO/File/FileSliceSource.h>
#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/Platform/Text.h>

#include <cwchar>
#include <filesystem>
#include <string_view>

namespace Quorvel::DataIO::File {

namespace {

/// The length of the integer conversion that a text starts with, 0 when it starts with none.
std::size_t conversionLength(std::wstring_view text)
{
    constexpr wchar_t const* DIGITS = L"0123456789";
    std::size_t end = text.find_first_not_of(L"-+ #0", 1);
    end = text.find_first_not_of(DIGITS, end);
    if (end < text.size() && text[end] == L'.')
        end = text.find_first_not_of(DIGITS, end + 1);
    bool const isInteger = end < text.size() && std::wstring_view(L"diuxXo").find(text[end]) != text.npos;
    return isInteger ? end + 1 : 0;
}

std::wstring withSinglePercents(std::wstring_view text)
{
    std::wstring result(text);
    for (std::size_t at = 0; (at = result.find(L"%%", at)) != result.npos; ++at)
        result.erase(at, 1);
    return result;
}

/// Returns null when there is no such file.
Templates::SharedPtr<SliceSource> openIfThere(std::wstring const& name, std::uint64_t minimum, std::uint64_t maximum)
{
    try {
        return Templates::SharedPtr<SliceSource>(new FileSliceSource(name.c_str(), minimum, maximum));
    } catch (Exceptions::IOError const&) {
        std::error_code error;
        if (!std::filesystem::exists(Platform::wstringToString(name.c_str()), error) && !error)
            return nullptr;
        throw;
    }
}

} // namespace

MultipleFileSwitcher::MultipleFileSwitcher(wchar_t const* pattern, int firstIndex, std::uint64_t minimum,
    std::uint64_t maximum, FileSwitcherEventListener* listener)
    : index_(firstIndex),
      minimum_(minimum),
      maximum_(maximum),
      listener_(listener)
{
    std::wstring_view const text = pattern;
    std::size_t start = text.find(L'%');
    std::size_t length = 0;
    while (start < text.size() && (length = conversionLength(text.substr(start))) == 0)
        start = text.find(L'%', start + (text.substr(start).starts_with(L"%%") ? 2 : 1));
    prefix_ = withSinglePercents(text.substr(0, start));
    if (length > 0) {
        conversion_ = text.substr(start, length);
        suffix_ = withSinglePercents(text.substr(start + length));
    }
}

Templates::SharedPtr<SliceSource> MultipleFileSwitcher::timeToSwitch(
    unsigned long long position, Templates::SharedPtr<SliceSource>)
{
    // Only the conversion goes to printf: the rest of the pattern may hold anything.
    wchar_t number[256] = L"";
    bool const isNamed =
        conversion_.empty() ? index_ == 0 : std::swprintf(number, 256, conversion_.c_str(), index_) >= 0;
    Templates::SharedPtr<SliceSource> source;
    if (isNamed)
        source = openIfThere(prefix_ + number + suffix_, minimum_, maximum_);
    ++index_; // This comes after what can throw, so that a call that is repeated leaves no file out.
    try {
        if (source && listener_)
            listener_->fileSwitched(position);
    } catch (...) {
    }
    return source;
}

} // namespace Quorvel::DataIO::File
