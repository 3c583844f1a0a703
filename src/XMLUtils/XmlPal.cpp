/*
 * Turns whatever Xerces, XQilla or the allocator throws into the library's own exceptions, so that
 * callers need to know only those. The exception in flight is thrown again and sorted by its type:
 * memory failures become BadAlloc, the library's own exceptions pass unchanged, and the rest
 * becomes ParseError.
 */
#include <Quorvel/XMLUtils/XmlPal.h>

#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/Text.h>
#include <Quorvel/XMLUtils/UnicodeString.h>
#include <Quorvel/XMLUtils/XPath.h>

#include <xercesc/dom/DOMException.hpp>
#include <xercesc/sax/SAXException.hpp>
#include <xercesc/util/OutOfMemoryException.hpp>
#include <xercesc/util/UTFDataFormatException.hpp>

#include <new>
#include <typeinfo>

namespace Quorvel::XMLUtils {

namespace {

// The text may be null, in which case the message consists of the prefix and the ending alone.
[[noreturn]] void throwParseError(std::wstring message, char16_t const* text, std::wstring const& end = L"")
{
    message += L": ";
    if (text)
        utf16ToWstring(text, message);
    QUORVEL_THROW(ParseError, message + end);
}

[[noreturn]] void throwOutOfMemory() { QUORVEL_THROW(BadAlloc, "Memory ran out while working on an XML document"); }

// Since typeid looks at the object behind the reference, the message names the derived class even
// where a handler caught it as its base. The spelling of that name depends on the compiler.
template <typename Exception>
[[noreturn]] void throwParseError(Exception const& exception)
{
    throwParseError(Utils::stringToWstring(typeid(Exception).name()), exception.getMessage());
}

} // namespace

// May only be called while an exception is being handled, because a bare throw without one ends
// the program.
void throwTranslated()
{
    try {
        throw;
    } catch (xercesc::OutOfMemoryException const&) {
        throwOutOfMemory();
    } catch (std::bad_alloc const&) {
        throwOutOfMemory();
    } catch (XPathError const& error) {
        throwParseError(L"XQillaException:", error.message.c_str());
    } catch (xercesc::DOMException const& exception) {
        // The numeric code is added at the end, so it still tells the cause when the exception has
        // no message.
        throwParseError(L"DOMException:", exception.getMessage(), L"(" + std::to_wstring(exception.code) + L")");
    } catch (xercesc::UTFDataFormatException const& exception) {
        throwParseError(exception);
    } catch (xercesc::SAXException const& exception) {
        throwParseError(exception);
    } catch (xercesc::XMLException const& exception) {
        throwParseError(exception);
    } catch (Exceptions::BaseException const&) {
        // This has to stand before the catch-all, which would replace the type and message of the
        // library's own exceptions with an unknown error.
        throw;
    } catch (...) {
        QUORVEL_THROW(ParseError, "Unknown error in Xerces or XQilla");
    }
}

} // namespace Quorvel::XMLUtils
