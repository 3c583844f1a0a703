#pragma once

/// QUORVEL_ELEMENTS lists the kinds of elements.
#define QUORVEL_ELEMENTS(X)                                                                                            \
    X(SimpleElement)                                                                                                   \
    X(ArrayElement)                                                                                                    \
    X(BatchElement)                                                                                                    \
    X(ReferenceElement)                                                                                                \
    X(ArrayReferenceElement)                                                                                           \
    X(BatchReferenceElement)

namespace Quorvel::Metadata {

class MetadataSet;
#define X(Kind) class Kind;
QUORVEL_ELEMENTS(X)
#undef X

} // namespace Quorvel::Metadata

namespace Quorvel::Metadata::Visitors {

/// MetadataSetVisitor does something for each set, whatever its class. Structural/Visitors.h has those that tell the
/// classes apart.
class MetadataSetVisitor {
public:
    virtual ~MetadataSetVisitor() = default;
    virtual void visit(MetadataSet const& set) = 0;
};

/// NonConstMetadataSetVisitor visits sets that it may change.
class NonConstMetadataSetVisitor {
public:
    virtual ~NonConstMetadataSetVisitor() = default;
    virtual void visit(MetadataSet& set) = 0;
};

/// ElementVisitor does something for each kind of element. A visitor that overrides only some of the operations of one
/// of the classes below also needs a using-declaration for the others.
class ElementVisitor {
public:
    virtual ~ElementVisitor() = default;
#define X(Kind) virtual void visit(Kind const& element) = 0;
    QUORVEL_ELEMENTS(X)
#undef X
};

/// NonConstElementVisitor visits elements that it may change.
class NonConstElementVisitor {
public:
    virtual ~NonConstElementVisitor() = default;
#define X(Kind) virtual void visit(Kind& element) = 0;
    QUORVEL_ELEMENTS(X)
#undef X
};

/// NullElementVisitor does nothing, for visitors that care for a few kinds only.
class NullElementVisitor : public ElementVisitor {
public:
#define X(Kind)                                                                                                        \
    void visit(Kind const&) override {}
    QUORVEL_ELEMENTS(X)
#undef X
};

class NullNonConstElementVisitor : public NonConstElementVisitor {
public:
#define X(Kind)                                                                                                        \
    void visit(Kind&) override {}
    QUORVEL_ELEMENTS(X)
#undef X
};

/// GetElementVisitor gives the element as one of the kind T, or null when it is of another: `element.accept(visitor);
/// visitor.get()`.
template <typename T>
class GetElementVisitor : public NullElementVisitor {
public:
    using NullElementVisitor::visit;
    void visit(T const& element) override { element_ = &element; }
    virtual T const* get() { return element_; }

private:
    T const* element_ = nullptr;
};

template <typename T>
class GetNonConstElementVisitor : public NullNonConstElementVisitor {
public:
    using NullNonConstElementVisitor::visit;
    void visit(T& element) override { element_ = &element; }
    virtual T* get() { return element_; }

private:
    T* element_ = nullptr;
};

} // namespace Quorvel::Metadata::Visitors
