/*
 * Keeps a text in UTF-16 and in wide characters side by side, and converts to and from the narrow
 * encoding that Xerces uses.
 */
#include <Quorvel/XMLUtils/UnicodeString.h>

#include <Quorvel/ByteCoders/Surrogates.h>
#include <Quorvel/XMLUtils/Initializer.h>
#include <Quorvel/XMLUtils/XmlPal.h>

#include <xercesc/util/XMLString.hpp>

namespace Quorvel::XMLUtils {

using xercesc::XMLString;

UnicodeString::UnicodeString(char const* text)
{
    translateErrors([&] {
        utf16_ = transcode(text).get();
        wide_.assign(utf16_.begin(), utf16_.end());
    });
}

UnicodeString::UnicodeString(wchar_t const* text) : wide_(text)
{
    ByteCoders::forEachUnit(wide_, [this](char16_t unit) { utf16_ += unit; });
}

// Frees through the default manager of Xerces. That fits transcode(), since limitedMemory() takes
// its memory from there.
void UnicodeString::Release::operator()(char16_t* text) const noexcept { XMLString::release(&text); }

UnicodeString::Transcoded UnicodeString::transcode(char const* text)
{
    return Transcoded(XMLString::transcode(text, Initializer::instance().defaultMemoryManager()));
}

std::string UnicodeString::transcode(char16_t const* text)
{
    // Xerces cannot transcode before it is initialized.
    Initializer::instance();
    auto const release = [](char* narrow) { XMLString::release(&narrow); };
    // The string is copied before the temporary pointer frees the buffer at the end of the
    // statement.
    return std::unique_ptr<char[], decltype(release)>(XMLString::transcode(text)).get();
}

void utf16ToWstring(char16_t const* text, std::wstring& out)
{
    // Appends to what the string holds; each round shortens the rest by one character.
    for (std::u16string_view rest = text; !rest.empty();)
        out += static_cast<wchar_t>(ByteCoders::takeCharacter(rest));
}

} // namespace Quorvel::XMLUtils
