#pragma once

#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>
#include <memory>

namespace Quorvel::DataIO {
class DataSink;
}

namespace Quorvel::Types {

namespace Visitors {

class Visitor;
class NonConstVisitor;

/// Visitable marks what the value visitors visit.
class Visitable {};

} // namespace Visitors

/// BaseType is the root of every metadata value.
class BaseType : public Visitors::Visitable {
public:
    QUORVEL_CLASS_ALLOCATION;

    constexpr virtual ~BaseType() {}

    /// Calls the visitor's operation for the value's own class.
    virtual void accept(Visitors::Visitor& visitor) const = 0;
    virtual void accept(Visitors::NonConstVisitor& visitor) = 0;
    /// Writes the bytes that stand for the value in a file.
    virtual void serialize(DataIO::DataSink& sink) const = 0;
};

/// SimpleDataType is a value that holds the bytes by which it stands in a file: every value but the collections.
class SimpleDataType : public BaseType {
public:
    void serialize(DataIO::DataSink& sink) const override;

    /// Returns the first byte; null for an empty value.
    virtual std::uint8_t const* rawBuffer() const = 0;
    virtual std::uint64_t serializedSize() const = 0;
    /// Returns a copy of the value, of the same class.
    virtual std::unique_ptr<SimpleDataType> clone() const = 0;
};

} // namespace Quorvel::Types
