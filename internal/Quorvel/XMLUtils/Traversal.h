#pragma once

#include <xercesc/dom/DOM.hpp>

namespace Quorvel::XMLUtils {

/// The node that follows in the order of the document, as long as it is below `top`, else null. Walking this way needs
/// no stack, however deep a document is nested.
inline xercesc::DOMNode* nextBelow(xercesc::DOMNode const& top, xercesc::DOMNode const& node)
{
    if (node.getFirstChild())
        return node.getFirstChild();
    auto const* last = &node;
    while (last != &top && !last->getNextSibling())
        last = last->getParentNode();
    return last == &top ? nullptr : last->getNextSibling();
}

} // namespace Quorvel::XMLUtils
