#pragma once

/// QUORVEL_META_ELEMENTS lists the kinds of meta elements, and the parts that some of them have in common.
#define QUORVEL_META_ELEMENTS(X)                                                                                       \
    X(MetaSimpleElement)                                                                                               \
    X(MetaCollection)                                                                                                  \
    X(MetaReferenceElement)                                                                                            \
    X(MetaReferenceCollection)                                                                                         \
    X(MetaValueHolder)                                                                                                 \
    X(MetaReferenceHolder)                                                                                             \
    X(MetaCollectionElement)

namespace Quorvel::MetaMetadata {

#define X(Class) class Class;
QUORVEL_META_ELEMENTS(X)
#undef X

} // namespace Quorvel::MetaMetadata

namespace Quorvel::MetaMetadata::Visitors {

/// MetaElementVisitor does something for each kind of meta element. A visitor that overrides only some of the
/// operations of one of the classes below also needs a using-declaration for the others.
class MetaElementVisitor {
public:
    virtual ~MetaElementVisitor() = default;
#define X(Class) virtual void visit(Class const& element) = 0;
    QUORVEL_META_ELEMENTS(X)
#undef X
};

/// NonConstMetaElementVisitor visits elements that it may change.
class NonConstMetaElementVisitor {
public:
    virtual ~NonConstMetaElementVisitor() = default;
#define X(Class) virtual void visit(Class& element) = 0;
    QUORVEL_META_ELEMENTS(X)
#undef X
};

/// NullMetaElementVisitor does nothing, but hands collections and references on as the parts that they are made of.
class NullMetaElementVisitor : public MetaElementVisitor {
public:
#define X(Class) void visit(Class const& element) override;
    QUORVEL_META_ELEMENTS(X)
#undef X
};

class NullNonConstMetaElementVisitor : public NonConstMetaElementVisitor {
public:
#define X(Class) void visit(Class& element) override;
    QUORVEL_META_ELEMENTS(X)
#undef X
};

/// GetMetaElementVisitor gives the element as a T, which may be one of the parts, or null: `element.accept(visitor);
/// visitor.get()`.
template <typename T>
class GetMetaElementVisitor : public NullMetaElementVisitor {
public:
    using NullMetaElementVisitor::visit;
    void visit(T const& element) override { element_ = &element; }
    virtual T const* get() { return element_; }

private:
    T const* element_ = nullptr;
};

template <typename T>
class GetNonConstMetaElementVisitor : public NullNonConstMetaElementVisitor {
public:
    using NullNonConstMetaElementVisitor::visit;
    void visit(T& element) override { element_ = &element; }
    virtual T* get() { return element_; }

private:
    T* element_ = nullptr;
};

} // namespace Quorvel::MetaMetadata::Visitors
