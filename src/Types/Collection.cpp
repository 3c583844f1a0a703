#include <Quorvel/Types/Collection.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/DataSink.h>
#include <Quorvel/DataIO/Memory/BytesDataSource.h>
#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/KLV/ReadRest.h>
#include <Quorvel/KLV/Value.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Types/Factories/BaseTypeFactory.h>

#include <algorithm>
#include <array>
#include <span>
#include <string>
#include <utility>

namespace Quorvel::Types {

namespace {

using Exceptions::InvalidLength;

/// The number of elements and their size.
using Header = std::array<std::uint8_t, 8>;

/// How much of what follows a faulty collection is kept: whole items of local sets, but not the rest of a long file.
constexpr std::uint64_t MAX_REST = 1024 * 1024;

Header readHeader(KLV::Value& value)
{
    Header header;
    try {
        value.readValue(header.data(), header.size());
    } catch (InvalidLength const& failure) {
        throw InvalidLength(failure.readData(), failure.readDataLength(),
            failure.readDataLength() < 4
                ? "Invalid data size in collection. Not enough data to read number of elements"
                : "Invalid data size in collection. Not enough data to read element entry size",
            __FILE__, __LINE__);
    }
    return header;
}

/// Throws with what was taken from the value and what follows.
[[noreturn]] void fail(
    Header const& header, std::span<std::uint8_t const> elements, KLV::Value& value, std::string const& message)
{
    std::vector<std::uint8_t> bytes(header.begin(), header.end());
    bytes.insert(bytes.end(), elements.begin(), elements.end());
    std::size_t const taken = bytes.size();
    bytes.resize(taken + std::min(value.remaining(), MAX_REST));
    try {
        value.readValue(bytes.data() + taken, bytes.size() - taken);
    } catch (InvalidLength const& failure) {
        bytes.resize(taken + failure.readDataLength());
    }
    throw InvalidLength(bytes.data(), bytes.size(), message.c_str(), __FILE__, __LINE__);
}

std::vector<std::unique_ptr<SimpleDataType>> readElements(
    std::span<std::uint8_t const> bytes, std::uint32_t elementSize, Identifiers::Identifier type)
{
    std::vector<std::unique_ptr<SimpleDataType>> elements;
    elements.reserve(bytes.size() / elementSize);
    auto const& factory = Factories::BaseTypeFactory::instance();
    DataIO::Memory::BytesDataSource source(bytes);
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
    Header const header = readHeader(value);
    auto const count = ByteCoders::loadBigEndian<std::uint32_t>(&header[0]);
    elementSize_ = ByteCoders::loadBigEndian<std::uint32_t>(&header[4]);
    if (count == 0)
        return;
    if (elementSize_ == 0)
        fail(header, {}, value, "Incoherent size in collection. Element size is zero and element count is not zero");
    std::uint64_t const size = std::uint64_t{count} * elementSize_;
    if (value.remaining() < size) {
        fail(header, {}, value,
            "Invalid data size in collection. Not enough data to read " + std::to_string(count) + " elements of size " +
                std::to_string(elementSize_));
    }

    std::vector<std::uint8_t> bytes;
    try {
        KLV::Value elements(value, size);
        bytes = KLV::readRest(elements);
        elements_ = readElements(bytes, elementSize_, elementType);
    } catch (InvalidLength const& failure) {
        if (bytes.empty()) // they did not all arrive
            bytes.assign(failure.readData(), failure.readData() + failure.readDataLength());
        fail(header, bytes, value, "Invalid data size in Value to create an element in the collection.");
    }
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

std::uint64_t Collection::serializedSize() const
{
    return std::tuple_size_v<Header> + std::uint64_t{size()} * elementSize_;
}

void Collection::serialize(DataIO::DataSink& sink) const
{
    std::vector<std::uint8_t> bytes(serializedSize());
    ByteCoders::storeBigEndian(size(), &bytes[0]);
    ByteCoders::storeBigEndian(elementSize_, &bytes[4]);
    auto* out = bytes.data() + std::tuple_size_v<Header>;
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
