/*
 * Lets a visitor handle broad kinds of values instead of each value class. A concrete value is
 * forwarded as a collection, reference or simple data type, and a reference is forwarded once more
 * as simple data. The serialization visitor uses the last step to append raw bytes to its buffer.
 */
#include <Quorvel/Types/Visitors.h>

#include <Quorvel/Types/Values.h>

#include <type_traits>

namespace Quorvel::Types::Visitors {

namespace {

/// The kind of a value class: what the delegating visitors forward to.
template <typename Value>
using KindOf = std::conditional_t<std::is_base_of_v<Collection, Value>, Collection,
    std::conditional_t<std::is_base_of_v<Reference, Value>, Reference, SimpleDataType>>;

} // namespace

// The cast selects the overload for the kind; without it, visit() would call itself without end.
#define X(Class, Id)                                                                                                   \
    void DelegateToBaseVisitor::visit(Class const& value) { visit(static_cast<KindOf<Class> const&>(value)); }         \
    void NonConstDelegateToBaseVisitor::visit(Class& value) { visit(static_cast<KindOf<Class>&>(value)); }
QUORVEL_VALUES(X)
#undef X

void DelegateToBaseVisitor::visit(Reference const& value) { visit(static_cast<SimpleDataType const&>(value)); }

void NonConstDelegateToBaseVisitor::visit(Reference& value) { visit(static_cast<SimpleDataType&>(value)); }

void SerializationVisitor::visit(SimpleDataType const& value)
{
    bytes_.insert(bytes_.end(), value.rawBuffer(), value.rawBuffer() + value.serializedSize());
}

} // namespace Quorvel::Types::Visitors
