/*
 * Throws one exception after another through translateErrors and checks what the caller gets to
 * see. Failures of the XML libraries become ParseError, exhausted memory becomes BadAlloc, and the
 * program's own exceptions and ordinary results pass unchanged.
 */
#include <Quorvel/XMLUtils/XmlPal.h>

#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/XMLUtils/Initializer.h>
#include <Quorvel/XMLUtils/XPath.h>

#include <Support/Failure.h>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <xercesc/sax/SAXException.hpp>
#include <xercesc/util/OutOfMemoryException.hpp>
#include <xercesc/util/RuntimeException.hpp>

#include <new>

using namespace Quorvel::XMLUtils;
using Quorvel::Tests::failureOf;
using testing::StartsWith;

namespace {

// Throws a copy of the given exception inside translateErrors and returns the type and message of
// what comes out.
template <typename Exception>
std::wstring translated(Exception const& exception)
{
    return failureOf([&] { translateErrors([&] { throw exception; }); });
}

TEST(XmlPal, MakesParseErrorsOfForeignExceptions)
{
    using namespace xercesc;
    MemoryManager* const memory = Initializer::instance().defaultMemoryManager();
    EXPECT_EQ(translated(XPathError{u"why"}), L"ParseError: XQillaException:: why");
    // The middle part is the type name as the compiler encodes it, with the library's versioned
    // namespace in it. Another compiler or Xerces version changes this text.
    EXPECT_EQ(translated(SAXException(u"why")), L"ParseError: N11xercesc_3_212SAXExceptionE: why");
    // A RuntimeException is reported under its base class XMLException. The message text comes
    // from Xerces, so only the beginning is compared.
    EXPECT_THAT(translated(RuntimeException("", 0, XMLExcepts::Str_ZeroSizedTargetBuf, memory)),
        StartsWith(L"ParseError: N11xercesc_3_212XMLExceptionE: "));
    std::wstring const domError = translated(DOMException(DOMException::NOT_FOUND_ERR, 0, memory));
    EXPECT_THAT(domError, StartsWith(L"ParseError: DOMException:: "));
    // The DOM error code ends the message, and NOT_FOUND_ERR is 8.
    EXPECT_THAT(domError, testing::EndsWith(L"(8)"));
    // An int stands for anything thrown that no handler knows by type.
    EXPECT_EQ(translated(7), L"ParseError: Unknown error in Xerces or XQilla");
}

TEST(XmlPal, TellsWhenMemoryHasRunOut)
{
    std::wstring const failure = L"BadAlloc: Memory ran out while working on an XML document";
    // In Xerces this class does not derive from XMLException, so it needs handling of its own.
    EXPECT_EQ(translated(xercesc::OutOfMemoryException()), failure);
    EXPECT_EQ(translated(std::bad_alloc()), failure);
}

TEST(XmlPal, LeavesTheRestAlone)
{
    EXPECT_EQ(translated(Quorvel::Exceptions::InvalidValue("why", "", 0)), L"InvalidValue: why");
    EXPECT_EQ(translateErrors([] { return 7; }), 7);
}

} // namespace
