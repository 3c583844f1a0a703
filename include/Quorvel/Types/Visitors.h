#pragma once

#include <Quorvel/Types/Identifiers.h>
#include <Quorvel/Types/ValueList.h>

#include <cstdint>
#include <type_traits>
#include <vector>

namespace Quorvel::Types::Visitors {

/// Visitor does something for each value class. A visitor that overrides only some of the operations of one of the
/// classes below also needs a using-declaration for the others.
class Visitor {
public:
    virtual ~Visitor() = default;
#define X(Class, Id) virtual void visit(Class const& value) = 0;
    QUORVEL_VALUES(X)
#undef X
};

/// NonConstVisitor visits values that it may change.
class NonConstVisitor {
public:
    virtual ~NonConstVisitor() = default;
#define X(Class, Id) virtual void visit(Class& value) = 0;
    QUORVEL_VALUES(X)
#undef X
};

/// NullVisitor does nothing, for visitors that care for a few classes only.
class NullVisitor : public Visitor {
public:
#define X(Class, Id)                                                                                                   \
    void visit(Class const&) override {}
    QUORVEL_VALUES(X)
#undef X
};

class NonConstNullVisitor : public NonConstVisitor {
public:
#define X(Class, Id)                                                                                                   \
    void visit(Class&) override {}
    QUORVEL_VALUES(X)
#undef X
};

/// DelegateToBaseVisitor forwards each value to the operation for its kind.
class DelegateToBaseVisitor : public NullVisitor {
public:
#define X(Class, Id) void visit(Class const& value) override;
    QUORVEL_VALUES(X)
#undef X
    virtual void visit(Collection const&) {}
    virtual void visit(SimpleDataType const& value) = 0;
    /// Forwards to the operation for simple values.
    virtual void visit(Reference const& value);
};

class NonConstDelegateToBaseVisitor : public NonConstNullVisitor {
public:
#define X(Class, Id) void visit(Class& value) override;
    QUORVEL_VALUES(X)
#undef X
    virtual void visit(Collection&) {}
    virtual void visit(SimpleDataType& value) = 0;
    /// Forwards to the operation for simple values.
    virtual void visit(Reference& value);
};

/// CallVisitor calls a function object with each value as its own class: one generic lambda is a whole visitor.
template <typename Function>
class CallVisitor final : public Visitor {
public:
    explicit CallVisitor(Function& function) : function_(function) {}
#define X(Class, Id)                                                                                                   \
    void visit(Class const& value) override { function_(value); }
    QUORVEL_VALUES(X)
#undef X

private:
    Function& function_;
};

/// GetVisitor gives the value as a T, or null when it is of another class: `value.accept(visitor); visitor.get()`.
template <typename T>
class GetVisitor : public NullVisitor {
public:
    using NullVisitor::visit;
    void visit(std::remove_const_t<T> const& value) override { value_ = const_cast<T*>(&value); }
    virtual T* get() { return value_; }

private:
    T* value_ = nullptr;
};

/// GetIdentifierVisitor tells the type identifier of a value.
class GetIdentifierVisitor : public Visitor {
public:
#define X(Class, Id)                                                                                                   \
    void visit(Class const&) override { identifier_ = Identifiers::Id; }
    QUORVEL_VALUES(X)
#undef X
    Identifiers::Identifier identifier() const { return identifier_; }

private:
    Identifiers::Identifier identifier_ = Identifiers::Unknown;
};

/// SerializationVisitor appends the bytes of simple values to a vector of the caller's; passes over collections.
class SerializationVisitor : public DelegateToBaseVisitor {
public:
    explicit SerializationVisitor(std::vector<std::uint8_t>& bytes) : bytes_(bytes) {}
    using DelegateToBaseVisitor::visit;
    void visit(SimpleDataType const& value) override;

private:
    std::vector<std::uint8_t>& bytes_;
};

} // namespace Quorvel::Types::Visitors
