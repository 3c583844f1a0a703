/*
 * Compares the table in Sets.def with the standard dictionary. The table is expanded twice, into a
 * list of classes with their keys and into a list of properties with label, type and permitted
 * target. The test creates a set for each class, picks the properties that the class has and
 * compares them with what the dictionary declares for the set's elements.
 */
#include <Quorvel/MetaMetadata/Dictionary.h>
#include <Quorvel/MetaMetadata/MetaElements.h>
#include <Quorvel/Metadata/MetadataSetFactory.h>
#include <Quorvel/Metadata/Structural/MCALabels.h>
#include <Quorvel/Metadata/Structural/Sets.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataULs.h>
#include <Support/Header.h>

#include <gtest/gtest.h>

#include <algorithm>

using namespace Quorvel;
using namespace Quorvel::Metadata;
using namespace Quorvel::Metadata::Structural;
using Types::Identifiers::Identifier;

namespace {

namespace Labels {
using namespace StructuralMetadataULs;
using namespace MCALabels;
} // namespace Labels

// Maps a C++ value type to its identifier in the dictionary. Types that the list below does not
// name stay Unknown.
template <typename Value>
constexpr Identifier TYPE = Types::Identifiers::Unknown;
#define X(Class, Id)                                                                                                   \
    template <>                                                                                                        \
    [[maybe_unused]] constexpr Identifier TYPE<Types::Class> = Types::Identifiers::Id;
QUORVEL_VALUES(X)
#undef X

using Test = bool (*)(MetadataSet const* set);

// A lambda without captures converts to a plain function pointer, so checks for different classes
// fit into one table. Null gives false.
template <typename Set>
constexpr Test IS_A = [](MetadataSet const* set) { return dynamic_cast<Set const*>(set) != nullptr; };

struct SetClass {
    char const* name;
    Test isIt;
    KLV::Key const& key;
};

SetClass const CLASSES[] = {
#define CREATED(Class, Base, key) {#Class, IS_A<Class>, StructuralMetadataKeys::key()},
#include <Quorvel/Metadata/Structural/Sets.def>
};

// One row of the table. An item type of Unknown means that the property is no list, and a null
// isTarget that it does not refer to sets.
struct Property {
    char const* name;
    Test hasIt;
    Types::UniversalLabel const& label;
    Identifier type;
    Identifier itemType = Types::Identifiers::Unknown;
    Test isTarget = nullptr;
};

// For a single reference the type tells its strength. For a list the type is the kind of
// collection, and the references show up as the item type.
Property const PROPERTIES[] = {
#define PROPERTY(Class, label, Type) {#label, IS_A<Class>, Labels::label(), TYPE<Types::Type>},
#define REFERENCE(Class, name, Target, Strength)                                                                       \
    {#name, IS_A<Class>, Labels::name(), TYPE<Types::Strength>, Types::Identifiers::Unknown, IS_A<Target>},
#define VALUE_LIST(Class, label, Type, Kind, count, item, remove)                                                      \
    {#label, IS_A<Class>, Labels::label(), TYPE<Types::Kind>, TYPE<Types::Type>},
#define REFERENCE_LIST(Class, label, Target, Kind, count, item, remove)                                                \
    {#label, IS_A<Class>, Labels::label(), TYPE<Types::Kind>, TYPE<Types::StrongReference>, IS_A<Target>},
#include <Quorvel/Metadata/Structural/Sets.def>
};

std::unique_ptr<MetadataSet> make(KLV::Key const& key)
{
    // A key that the dictionary lacks leads to null, which fails the class check in the test.
    auto const* const metaMetadataSet = Tests::standardDictionary()->find(key);
    return metaMetadataSet ? MetadataSetFactory::instance().create(key, metaMetadataSet, nullptr) : nullptr;
}

void expectDeclaration(Property const& property, MetaMetadata::MetaElement const& declared)
{
    EXPECT_EQ(declared.dataType(), property.type);
    auto const* const list = dynamic_cast<MetaMetadata::MetaCollectionElement const*>(&declared);
    // A property that is no collection counts as Unknown here, so a list declared as a single
    // value, or the reverse, is noticed as well.
    EXPECT_EQ(list ? list->dataSubType() : Types::Identifiers::Unknown, property.itemType);
    if (!property.isTarget)
        return;
    // The cast to a reference throws if the dictionary does not declare a reference, which also
    // fails the test.
    auto const& allowed = dynamic_cast<MetaMetadata::MetaReferenceHolder const&>(declared).allowedMetadataSets();
    // One allowed set of the target class is enough. The set made for the check lives until the
    // end of the return statement, long enough for the cast.
    EXPECT_TRUE(std::any_of(allowed.begin(), allowed.end(), [&](KLV::Key const& key) {
        return property.isTarget(make(key).get());
    })) << "The dictionary allows only sets that the getter does not return.";
}

TEST(StructuralTable, NamesWhatTheStandardDictionaryDeclares)
{
    for (auto const& setClass : CLASSES) {
        SCOPED_TRACE(setClass.name);
        auto const set = make(setClass.key);
        ASSERT_TRUE(setClass.isIt(set.get()));
        for (auto const& property : PROPERTIES) {
            // The cast also accepts base classes, so inherited properties are checked again in the
            // sets of derived classes.
            if (!property.hasIt(set.get()))
                continue;
            SCOPED_TRACE(property.name);
            Element const* const element = set->findOrNull(property.label);
            // Ends the whole test at the first missing element, because the next line dereferences
            // the pointer. The traces name the class and the property.
            ASSERT_TRUE(element);
            expectDeclaration(property, *element->metaElement());
        }
    }
}

} // namespace
