/*
 * Extracts the InstanceUIDs by which the elements of a document refer to each other. Links give
 * theirs as an attribute and sets as a property, whose text is brought into dotted form to serve
 * as the same key.
 */
#include "ReferenceMap.h"

#include "ValueReader.h"

#include <Quorvel/Utils/Dotted.h>
#include <Quorvel/XMLBuilder/TextForms.h>
#include <Quorvel/XMLBuilder/Vocabulary.h>

#include <xercesc/dom/DOM.hpp>

namespace Quorvel::XML2Partition {

using namespace xercesc;

bool isLink(DOMElement const& element)
{
    std::u16string_view const name = element.getLocalName();
    return name.find(XMLBuilder::Names::REFERENCE_SUFFIX) != name.npos;
}

std::optional<std::u16string> targetOf(DOMElement const& link)
{
    DOMNamedNodeMap const& attributes = *link.getAttributes();
    std::optional<std::u16string> first;
    for (XMLSize_t i = 0; i < attributes.getLength(); ++i) {
        DOMNode const& attribute = *attributes.item(i);
        // Xerces lists namespace declarations among the attributes, and one of them could
        // otherwise be taken for the target. The loop goes on after `first`, as TargetInstance
        // wins at any position.
        if (XMLString::equals(attribute.getNamespaceURI(), XMLUni::fgXMLNSURIName))
            continue;
        if (XMLString::equals(attribute.getLocalName(), u"TargetInstance"))
            return attribute.getNodeValue();
        if (!first)
            first = attribute.getNodeValue();
    }
    return first;
}

std::u16string instanceUIDIn(DOMElement const& property)
{
    return XMLBuilder::utf16Of(Utils::dotted(readUUID(XMLBuilder::textOf(property))));
}

} // namespace Quorvel::XML2Partition
