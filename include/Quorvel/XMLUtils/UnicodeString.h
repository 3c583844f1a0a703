#pragma once

#include <Quorvel/Utils/ClassAllocation.h>

#include <cstddef>
#include <memory>
#include <string>

namespace Quorvel::XMLUtils {

/// UnicodeString is a text in the two forms that the library and Xerces want.
class UnicodeString {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Takes narrow text in Xerces's local code page. `wchar()` then has one character for each UTF-16 unit.
    explicit UnicodeString(char const* text);
    /// Characters above U+FFFF become surrogate pairs in the UTF-16 form.
    explicit UnicodeString(wchar_t const* text);

    wchar_t const* wchar() const { return wide_.c_str(); }
    char16_t const* utf16() const { return utf16_.c_str(); }
    /// Returns the bytes of the UTF-16 form with its terminating zero.
    std::size_t utf16Size() const { return (utf16_.size() + 1) * sizeof(char16_t); }

    struct Release {
        void operator()(char16_t* text) const noexcept;
    };
    using Transcoded = std::unique_ptr<char16_t[], Release>;

    // These convert between UTF-16 and narrow text in Xerces's local code page.
    static Transcoded transcode(char const* text);
    static std::string transcode(char16_t const* text);

private:
    std::wstring wide_;
    std::u16string utf16_;
};

/// Appends the text to `out`, each surrogate pair as one character. A surrogate without its other half stays as it is.
void utf16ToWstring(char16_t const* text, std::wstring& out);

} // namespace Quorvel::XMLUtils
