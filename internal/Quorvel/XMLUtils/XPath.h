#pragma once

#include <xercesc/dom/DOM.hpp>

#include <cstddef>
#include <functional>
#include <string>
#include <vector>

namespace Quorvel::XMLUtils {

/// An expression is not in the XPath that the library knows, or has a prefix that stands for no namespace.
struct XPathError {
    std::u16string message;
};

/// A path through a document, in the part of XPath 2 that schemas and metadata need: the steps `.`, `*`, `text()`,
/// `name`, `prefix:name`, `*:name` and `@name`, `//` before the last one, and predicates with a position or with paths
/// and texts, `=`, `!=`, `and`, `or` and `not()`.
class XPath {
public:
    static constexpr std::size_t ALL = -1;

    /// The resolver, which may be null, is used here only.
    XPath(char16_t const* expression, xercesc::DOMXPathNSResolver const* resolver);

    /// The first nodes that the path selects, at most `limit`, in the order of the document.
    std::vector<xercesc::DOMNode*> select(xercesc::DOMNode& context, std::size_t limit) const;

private:
    class Parser;
    using Visitor = std::function<bool(xercesc::DOMNode&)>;
    using Predicate = std::function<bool(xercesc::DOMNode&, std::size_t position)>;
    enum class Axis { SELF, CHILD, DESCENDANT, ATTRIBUTE };
    struct Step {
        Axis axis;
        std::function<bool(xercesc::DOMNode const&)> test;
        std::vector<Predicate> predicates;
    };

    XPath() = default;
    bool visit(std::size_t step, xercesc::DOMNode& context, Visitor const& visitor) const;
    static bool visitAxis(Axis axis, xercesc::DOMNode& context, Visitor const& visitor);

    bool isAbsolute_ = false;
    std::vector<Step> steps_;
};

} // namespace Quorvel::XMLUtils
