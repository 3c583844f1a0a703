#include <Quorvel/Types/Collection.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/DataIO/DataSink.h>
#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/KLV/ReadRest.h>
#include <Quorvel/KLV/Value.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Types/Factories/BaseTypeFactory.h>

#include <algorithm>
#include <span>
#include <string>
#include <utility>

namespace Quorvel::Types {

namespace {

using Exceptions::InvalidLength;
using Bytes = std::vector<std::uint8_t>;

constexpr std::uint64_t HEADER_SIZE = 8; // the number of elements and their size

/// More than a local set with lengths of 2 bytes can hold, and still only a few MiB when each element is an object.
constexpr std::uint32_t MAX_ELEMENTS = 128 * 1024;

/// How much of what follows a faulty collection is kept: whole items of local sets, but not the rest of a long file.
constexpr std::uint64_t MAX_REST = 1024 * 1024;

Bytes readHeader(KLV::Value& value)
{
    Bytes bytes;
    bytes.reserve(std::min<std::uint64_t>(value.remaining(), 64 * 1024)); // the elements are to follow
    if (!KLV::readMore(value, HEADER_SIZE, bytes)) {
        char const* const message = bytes.size() < 4
                                        ? "Invalid data size in collection. Not enough data to read number of elements"
                                        : "Invalid data size in collection. Not enough data to read element entry size";
        throw InvalidLength(std::move(bytes), message, __FILE__, __LINE__);
    }
    return bytes;
}

/// Throws with what was taken from the value and what follows.
[[noreturn]] void fail(Bytes taken, KLV::Value& value, std::string const& message)
{
    KLV::readMore(value, std::min(value.remaining(), MAX_REST), taken);
    throw InvalidLength(std::move(taken), message.c_str(), __FILE__, __LINE__);
}

std::vector<std::unique_ptr<SimpleDataType>> readElements(
    std::span<std::uint8_t const> bytes, std::uint32_t elementSize, Identifiers::Identifier type)
{
    std::vector<std::unique_ptr<SimpleDataType>> elements;
    elements.reserve(bytes.size() / elementSize);
    auto const& factory = Factories::BaseTypeFactory::instance();
    DataIO::BorrowedDataSource source(bytes);
    while (!source.endOfStream()) {
        KLV::Value element(source, elementSize, nullptr);
        elements.push_back(factory.create(element, type));
    }
    return elements;
}

void checkIndex(std::size_t index, std::size_t end, char const* message)
{
    if (index >= end)
        QUORVEL_THROW(IndexOutOfBounds, message);
}

} // namespace

Collection::Collection(KLV::Value& value, Identifiers::Identifier elementType)
{
    Bytes bytes = readHeader(value);
    auto const count = ByteCoders::loadBigEndian<std::uint32_t>(&bytes[0]);
    elementSize_ = ByteCoders::loadBigEndian<std::uint32_t>(&bytes[4]);
    if (count == 0)
        return;
    if (elementSize_ == 0) {
        fail(std::move(bytes), value,
            "Incoherent size in collection. Element size is zero and element count is not zero");
    }
    std::uint64_t const size = std::uint64_t{count} * elementSize_;
    if (value.remaining() < size) {
        fail(std::move(bytes), value,
            "Invalid data size in collection. Not enough data to read " + std::to_string(count) + " elements of size " +
                std::to_string(elementSize_));
    }
    if (count > MAX_ELEMENTS)
        fail(std::move(bytes), value, "Invalid data size in collection. Too many elements: " + std::to_string(count));

    try {
        if (KLV::readMore(value, size, bytes)) {
            elements_ = readElements(std::span(bytes).subspan(HEADER_SIZE), elementSize_, elementType);
            return;
        }
    } catch (InvalidLength const&) { // an element is larger than its size
    }
    fail(std::move(bytes), value, "Invalid data size in Value to create an element in the collection.");
}

Collection::Collection(Collection const& other) : elementSize_(other.elementSize_)
{
    elements_.reserve(other.elements_.size());
    for (auto const& element : other.elements_)
        elements_.push_back(element->clone());
}

void Collection::assign(Collection const& other)
{
    if (this == &other)
        return;
    std::uint32_t const size = elementSize_ == 0 ? other.elementSize_ : elementSize_;
    std::vector<std::unique_ptr<SimpleDataType>> copies;
    copies.reserve(other.elements_.size());
    for (auto const& element : other.elements_) {
        if (size != other.elementSize_ && size != element->serializedSize())
            QUORVEL_THROW(InvalidElement, "Appending an invalid element");
        copies.push_back(element->clone());
    }
    elements_.swap(copies);
    if (!elements_.empty())
        elementSize_ = size;
}

std::uint64_t Collection::serializedSize() const { return HEADER_SIZE + std::uint64_t{size()} * elementSize_; }

void Collection::serialize(DataIO::DataSink& sink) const
{
    std::vector<std::uint8_t> bytes(serializedSize());
    ByteCoders::storeBigEndian(size(), &bytes[0]);
    ByteCoders::storeBigEndian(elementSize_, &bytes[4]);
    auto* out = bytes.data() + HEADER_SIZE;
    for (auto const& element : elements_) {
        if (element->serializedSize() > elementSize_)
            QUORVEL_THROW(InvalidElement, "An element has become larger than the element size of its collection");
        std::copy_n(element->rawBuffer(), element->serializedSize(), out);
        out += elementSize_; // a smaller element is followed by zeros
    }
    sink.write(bytes.data(), bytes.size());
}

SimpleDataType const& Collection::at(unsigned int index) const
{
    checkIndex(index, elements_.size(), "Exceptions::IndexOutOfBounds");
    return *elements_[index];
}

SimpleDataType& Collection::at(unsigned int index)
{
    return const_cast<SimpleDataType&>(std::as_const(*this).at(index));
}

void Collection::checkAppend(SimpleDataType const* element) const
{
    if (!element)
        QUORVEL_THROW(InvalidElement, "Appending no element");
    std::uint64_t const size = element->serializedSize();
    bool const first = elements_.empty() && elementSize_ == 0;
    if (size == 0 || (size != elementSize_ && !first))
        QUORVEL_THROW(InvalidElement, "Appending an invalid element");
}

void Collection::append(std::unique_ptr<SimpleDataType> element)
{
    checkAppend(element.get());
    elements_.push_back(std::move(element));
    elementSize_ = static_cast<std::uint32_t>(elements_.back()->serializedSize());
}

void Collection::remove(unsigned int index)
{
    checkIndex(index, elements_.size(), "Trying to remove an element beyond the end of data");
    elements_.erase(elements_.begin() + index);
}

Array Array::operator=(Array const& other)
{
    assign(other);
    return *this;
}

void Array::checkInsertAt(std::uint32_t index, SimpleDataType const* element) const
{
    if (!element)
        QUORVEL_THROW(InvalidElement, "Trying to insert no element");
    if (element->serializedSize() != elementSize())
        QUORVEL_THROW(InvalidElement, "Trying to insert an invalid element");
    checkIndex(index, elements_.size() + 1, "Trying to insert an element past the end of the data");
}

void Array::insertAt(std::uint32_t index, std::unique_ptr<SimpleDataType> element)
{
    checkInsertAt(index, element.get());
    elements_.insert(elements_.begin() + index, std::move(element));
}

Batch Batch::operator=(Batch const& other)
{
    assign(other);
    return *this;
}

} // namespace Quorvel::Types
