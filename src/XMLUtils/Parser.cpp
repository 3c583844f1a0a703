#include <Quorvel/XMLUtils/Parser.h>

#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/XMLUtils/Documents.h>
#include <Quorvel/XMLUtils/Initializer.h>

#include <xercesc/util/PlatformUtils.hpp>

#include <limits>

namespace Quorvel::XMLUtils {

using namespace xercesc;

namespace {

constexpr std::uint64_t UNLIMITED = std::numeric_limits<std::uint64_t>::max();
thread_local std::uint64_t allowance = UNLIMITED;

/// Xerces's own memory within the limit.
class LimitedMemory : public MemoryManager {
public:
    void* allocate(XMLSize_t size) override
    {
        if (size > allowance) {
            allowance = UNLIMITED; // Xerces takes memory to clean up, too
            QUORVEL_THROW(ParseError, "The document stands for much more than it holds");
        }
        allowance -= size;
        return XMLPlatformUtils::fgMemoryManager->allocate(size);
    }
    void deallocate(void* memory) override { XMLPlatformUtils::fgMemoryManager->deallocate(memory); }
    MemoryManager* getExceptionMemoryManager() override { return XMLPlatformUtils::fgMemoryManager; }
};

} // namespace

MemoryLimit::MemoryLimit(std::uint64_t bytes) { allowance = bytes; }

MemoryLimit::~MemoryLimit() { allowance = UNLIMITED; }

Released<DOMLSParser> makeParser()
{
    DOMImplementation& implementation = *Initializer::instance().xqillaImplementation();
    static LimitedMemory memory;
    return Released<DOMLSParser>(
        implementation.createLSParser(DOMImplementationLS::MODE_SYNCHRONOUS, nullptr, &memory, nullptr));
}

DOMDocument& loadDocument(std::wstring const& path, DOMLSParser& parser)
{
    DOMDocument* const document = loadDocumentFromFile(path.c_str(), parser);
    if (!document)
        QUORVEL_THROW(IOError, path + L" file Not Found!");
    return *document;
}

} // namespace Quorvel::XMLUtils
