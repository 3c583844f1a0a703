#pragma once

#include <Quorvel/Types/Concrete.h>
#include <Quorvel/Types/Identifiers.h>

#include <vector>

namespace Quorvel::Types {

/// Collection is a list of simple values of the same size, which it owns. In a file the number of elements and their
/// size stand before them.
class Collection : public BaseType {
public:
    /// Reads the elements as values of the given type. Throws InvalidLength with the bytes that were taken from the
    /// value, and up to 1 MiB of those that follow, when it holds no such collection or one of more than 131,072
    /// elements.
    Collection(KLV::Value& value, Identifiers::Identifier elementType);
    /// Makes an empty collection. With a size of 0, the first element that is appended decides on the size.
    explicit Collection(int elementSize) : elementSize_(static_cast<std::uint32_t>(elementSize)) {}
    Collection(Collection const& other);

    void serialize(DataIO::DataSink& sink) const override;
    virtual std::uint64_t serializedSize() const;
    virtual std::unique_ptr<Collection> clone() const = 0;

    std::uint32_t size() const { return static_cast<std::uint32_t>(elements_.size()); }
    std::uint32_t elementSize() const { return elementSize_; }
    /// Throws IndexOutOfBounds when there is no such element.
    SimpleDataType const& at(unsigned int index) const;
    SimpleDataType& at(unsigned int index);

    /// Throws InvalidElement for an element of another size.
    void append(std::unique_ptr<SimpleDataType> element);
    /// Throws what `append` would throw, and changes nothing.
    void checkAppend(SimpleDataType const* element) const;
    void remove(unsigned int index);

protected:
    /// Takes copies of the other's elements and keeps its own element size, unless that is 0. Throws InvalidElement,
    /// and changes nothing, when they do not fit.
    void assign(Collection const& other);
    Collection& operator=(Collection const&) = delete;

    std::vector<std::unique_ptr<SimpleDataType>> elements_;

private:
    std::uint32_t elementSize_;
};

/// Array is a list whose order matters.
class Array final : public Detail::Concrete<Array, Collection> {
public:
    using Concrete::Concrete;
    Array(Array const&) = default;
    Array operator=(Array const& other);

    /// Inserts the element before that of the index. Unlike `append` it never changes the element size.
    void insertAt(std::uint32_t index, std::unique_ptr<SimpleDataType> element);
    /// Throws what `insertAt` would throw, and changes nothing.
    void checkInsertAt(std::uint32_t index, SimpleDataType const* element) const;
};

/// Batch is a list whose order has no meaning; it is kept all the same.
class Batch final : public Detail::Concrete<Batch, Collection> {
public:
    using Concrete::Concrete;
    Batch(Batch const&) = default;
    Batch operator=(Batch const& other);
};

} // namespace Quorvel::Types
