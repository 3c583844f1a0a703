/*
 * Runs the value classes listed in QUORVEL_VALUES through the same round trip: create from bytes,
 * identify by visitor, clone and write. Expanding the list for both the identifiers and the
 * visitor means that a class added to it is tested without further work here. The remaining tests
 * cover names and sizes of identifiers, factories extended at run time, and what the visitors see.
 * BaseTypeFactory::instance() is shared by the program, so the test that registers makers uses a
 * factory of its own.
 */
#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/Types/Factories/BaseTypeFactory.h>
#include <Quorvel/Types/Values.h>
#include <Support/Bytes.h>

#include <gtest/gtest.h>

#include <numeric>

using namespace Quorvel;
using namespace Quorvel::Types;
using namespace Quorvel::Tests;
using Factories::BaseTypeFactory;
using Identifiers::Identifier;

namespace {

// X is defined anew for each use of the list and removed right after, so that the next use can
// give it another meaning.
constexpr Identifier CLASSES[] = {
#define X(Class, Id) Identifiers::Id,
    QUORVEL_VALUES(X)
#undef X
};

class ChangingIdentifierVisitor : public Visitors::NonConstVisitor {
public:
// Makes one override per listed class; one that NonConstVisitor does not declare fails to compile.
#define X(Class, Id)                                                                                                   \
    void visit(Class&) override { identifier = Identifiers::Id; }
    QUORVEL_VALUES(X)
#undef X
    Identifier identifier = Identifiers::Unknown;
};

// Visits the value both ways, since the const and the changing visitor reach it through different
// overloads that must agree on the class.
Identifier identifierOf(BaseType& value)
{
    Visitors::GetIdentifierVisitor visitor;
    value.accept(visitor);
    ChangingIdentifierVisitor changing;
    value.accept(changing);
    EXPECT_EQ(visitor.identifier(), changing.identifier);
    return visitor.identifier();
}

// The bytes 1, 2, 3 and so on all differ up to 255, so one that is lost or moved shows up in a
// comparison.
Bytes counting(std::size_t size)
{
    Bytes bytes(size);
    std::iota(bytes.begin(), bytes.end(), std::uint8_t{1});
    return bytes;
}

/// 0 for the types whose values differ in size.
std::size_t fixedSize(Identifier type)
{
    try {
        return typeSize(type);
    } catch (Exceptions::InvalidType const&) {
        return 0;
    }
}

TEST(Values, EachClassKeepsTheBytesItIsReadFrom)
{
    // Must be no shorter than the largest fixed size, because expected copies that many bytes from
    // it.
    Bytes const bytes = counting(70);
    for (Identifier const type : CLASSES) {
        // These two need a header of count and size, which the counting bytes do not form.
        if (type == Identifiers::Array || type == Identifiers::Batch)
            continue;
        SCOPED_TRACE(testing::Message() << identifierToString(type));
        std::size_t const size = fixedSize(type);
        DataIO::Memory::MemoryDataSource source(bytes.data(), bytes.size());
        KLV::Value view(source, bytes.size());
        auto const value = BaseTypeFactory::instance().create(view, type);
        // A type of fixed size takes just its own bytes and leaves the rest in the view; the
        // others take everything.
        Bytes const expected(bytes.begin(), size ? bytes.begin() + size : bytes.end());
        EXPECT_EQ(view.remaining(), bytes.size() - expected.size());
        EXPECT_EQ(identifierOf(*value), type);

        auto const copy = value->clone();
        EXPECT_EQ(identifierOf(*copy), type);
        // A clone must own its bytes and not point into the original.
        EXPECT_NE(copy->rawBuffer(), value->rawBuffer());
        EXPECT_EQ(copy->serializedSize(), expected.size());
        EXPECT_EQ(written(*copy), expected);

        if (size) {
            // One byte less than the type needs has to be refused, not padded.
            KLV::Value cut(view, size - 1);
            EXPECT_THROW(BaseTypeFactory::instance().create(cut, type), Exceptions::InvalidLength);
        }
    }
}

TEST(Values, CollectionsReadTheirElements)
{
    // Two elements of two bytes each, then 99, which belongs to no element and must stay in the
    // view.
    Bytes const bytes{0, 0, 0, 2, 0, 0, 0, 2, 0x3C, 0x0A, 0x3C, 0x0B, 99};
    for (Identifier const type : {Identifiers::Array, Identifiers::Batch}) {
        DataIO::Memory::MemoryDataSource source(bytes.data(), bytes.size());
        KLV::Value view(source, bytes.size());
        auto const tags = BaseTypeFactory::instance().create(view, type, Identifiers::LocalTag);
        EXPECT_EQ(view.remaining(), 1u);
        EXPECT_EQ(identifierOf(*tags), type);
        EXPECT_EQ(identifierOf(*tags->clone()), type);
        ASSERT_EQ(tags->size(), 2u);
        EXPECT_EQ(identifierOf(tags->at(1)), Identifiers::LocalTag);
        EXPECT_EQ(written(*tags->clone()), Bytes(bytes.begin(), bytes.end() - 1));
    }
}

TEST(Identifiers, HaveNamesAndSizes)
{
    EXPECT_EQ(Identifiers::stringToIdentifier(L"UL"), Identifiers::UL);
    EXPECT_EQ(Identifiers::stringToIdentifier(L"UTF8CharString"), Identifiers::UTF8CharString);
    // The text differs from the name of the constant it stands for.
    EXPECT_EQ(Identifiers::stringToIdentifier(L"J2KComponentSizingArray"), Identifiers::J2KPictureComponentType);
    // Matching is case-sensitive, and a text that matches nothing gives Unknown. Numbers without a
    // type behave differently: their name is empty, but asking for their size throws.
    for (wchar_t const* const none : {L"uuid", L""})
        EXPECT_EQ(Identifiers::stringToIdentifier(none), Identifiers::Unknown);
    EXPECT_STREQ(Identifiers::identifierToString(Identifiers::J2KQuantizationDefault), L"J2KQuantizationDefault");
    EXPECT_STREQ(Identifiers::identifierToString(static_cast<Identifier>(43)), L"");
    EXPECT_THROW(Identifiers::typeSize(static_cast<Identifier>(0xFFFF'FFFF)), Exceptions::InvalidType);
}

TEST(BaseTypeFactory, TakesMakersOfTheHost)
{
    BaseTypeFactory factory;
    std::uint8_t const bytes[] = {1, 2, 3};
    DataIO::Memory::MemoryDataSource source(bytes, 3);
    KLV::Value value(source, 3);
    // Array fails here because no element type is given, and UUID fails below because one is given
    // to a type that has no elements.
    for (Identifier const none :
        {Identifiers::Key, Identifiers::DUMMY_TO_REPLACE_EDIT_RATE, Identifiers::Array, static_cast<Identifier>(43)})
        EXPECT_THROW(factory.create(value, none), Exceptions::NoFactory);
    EXPECT_THROW(factory.create(value, Identifiers::UUID, Identifiers::UUID), Exceptions::NoFactory);

    auto const makeByte = [](KLV::Value& from) -> std::unique_ptr<SimpleDataType> {
        return std::make_unique<UInt8>(from);
    };
    EXPECT_TRUE(factory.registerFactory(Identifiers::Key, makeByte));
    EXPECT_TRUE(factory.simpleDataTypeFactoryIsRegistered(Identifiers::Key));
    // Takes the first of the three bytes, so the failed calls before it must have read nothing.
    // That leaves the two bytes that the last check expects.
    EXPECT_EQ(factory.create(value, Identifiers::Key)->serializedSize(), 1u);
    // A maker belongs to the factory it was registered with and does not reach the shared one.
    EXPECT_FALSE(BaseTypeFactory::instance().simpleDataTypeFactoryIsRegistered(Identifiers::Key));
    EXPECT_FALSE(factory.registerFactory(static_cast<Identifier>(43), makeByte));
    EXPECT_EQ(factory.create(value, Identifiers::IndexEntryType)->serializedSize(), 2u); // keeps all bytes
}

TEST(Visitors, SeeValuesAsTheirKind)
{
    // Overrides only the general case, to which the visits of single classes are passed on. The
    // using line is needed because the override would otherwise hide the other overloads of visit.
    // An Array is no SimpleDataType, hence 2 and not 3.
    struct Kinds : Visitors::DelegateToBaseVisitor {
        using DelegateToBaseVisitor::visit;
        void visit(SimpleDataType const&) override { ++simple; }
        int simple = 0;
    } kinds;
    std::uint8_t const bytes[16] = {};
    WeakReference(bytes).accept(kinds);
    UInt8(1).accept(kinds);
    Array(1).accept(kinds);
    EXPECT_EQ(kinds.simple, 2);

    Int16 const number(1);
    // Finds the exact class only, so a UInt16 leaves it null. What it returns points to the
    // visited object itself, which must therefore outlive its use.
    Visitors::GetVisitor<Int16 const> getNumber;
    UInt16(1).accept(getNumber);
    EXPECT_EQ(getNumber.get(), nullptr);
    number.accept(getNumber);
    EXPECT_EQ(getNumber.get(), &number);

    // Starts with a byte in it to show that the visitor appends and does not overwrite; a value
    // without bytes adds nothing.
    Bytes written{9};
    Visitors::SerializationVisitor serialization(written);
    UInt32(1).accept(serialization);
    LocalTag(L"3c.0a", DOTTED_HEXADECIMAL_REPRESENTATION).accept(serialization);
    Unknown(nullptr, 0).accept(serialization);
    EXPECT_EQ(written, (Bytes{9, 0, 0, 0, 1, 0x3C, 0x0A}));
}

} // namespace
