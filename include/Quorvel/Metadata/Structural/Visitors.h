#pragma once

#include <Quorvel/Metadata/Structural/SetList.h>
#include <Quorvel/Metadata/Visitors.h>

namespace Quorvel::Metadata::Structural::Visitors {

/// MetadataSetVisitor does something for each structural set class, and for sets of all other classes. A visitor that
/// overrides only some of the operations of one of the classes below also needs a using-declaration for the others.
class MetadataSetVisitor : public Metadata::Visitors::MetadataSetVisitor {
public:
    using Metadata::Visitors::MetadataSetVisitor::visit;
#define X(Class, Next) virtual void visit(Class const& set) = 0;
    QUORVEL_STRUCTURAL_SETS(X)
#undef X
};

/// NonConstMetadataSetVisitor visits sets that it may change.
class NonConstMetadataSetVisitor : public Metadata::Visitors::NonConstMetadataSetVisitor {
public:
    using Metadata::Visitors::NonConstMetadataSetVisitor::visit;
#define X(Class, Next) virtual void visit(Class& set) = 0;
    QUORVEL_STRUCTURAL_SETS(X)
#undef X
};

/// NonConstDelegateMetadataSetVisitor hands each set on to the operation for its base class, so that an override also
/// gets the sets of derived classes.
class NonConstDelegateMetadataSetVisitor : public NonConstMetadataSetVisitor {
public:
    void visit(MetadataSet&) override {}
#define X(Class, Next) void visit(Class& set) override;
    QUORVEL_STRUCTURAL_SETS(X)
#undef X
};

/// GetMetadataSetVisitor gives the set as a T, or null when it is of another class: `set.accept(visitor);
/// visitor.get()`.
template <typename T>
class GetMetadataSetVisitor : public NonConstDelegateMetadataSetVisitor {
public:
    using NonConstDelegateMetadataSetVisitor::visit;
    void visit(T& set) override { set_ = &set; }
    virtual T* get() { return set_; }

private:
    T* set_ = nullptr;
};

} // namespace Quorvel::Metadata::Structural::Visitors
