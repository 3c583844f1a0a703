/*
 * Exercises the functions of Tarvel1, which store values as properties of the plug-in object
 * passed to them. The first test takes a property from absent through written to removed; the
 * second passes a null object and expects an exception text.
 */
#include <Metadata/Structural/Sets.h>
#include <Quorvel/Metadata/Orsolan/Tarvel1.h>
#include <Support/Failure.h>

#include <gtest/gtest.h>

using namespace Quorvel;
using namespace Quorvel::Metadata;
using namespace Quorvel::Metadata::Orsolan;
using Structural::ApplicationPlugInObject;

namespace {

TEST(Tarvel1, KeepsItsPropertiesInAPlugInObject)
{
    auto const metadata = Tests::newHeader();
    auto* const object = &Tests::add<ApplicationPlugInObject>(*metadata);
    // Constness picks the overload: through this pointer applicationMetadataSchemeID reads the
    // property, while the same call through object writes it.
    ApplicationPlugInObject const* const constObject = object;
    EXPECT_EQ(Tarvel1::applicationMetadataSchemeID(constObject), nullptr);
    EXPECT_EQ(Tarvel1::clipName(object), nullptr);

    Tarvel1::applicationMetadataSchemeID(object);
    EXPECT_EQ(*Tarvel1::applicationMetadataSchemeID(constObject), Tarvel1::applicationMetadataSchemeID());

    Types::UTF16String const name(L"A001");
    Types::UTF16String const process(L"42");
    std::uint8_t const bytes[32] = {1};
    Types::UMID32 const mob(bytes);
    Tarvel1::clipName(object, &name);
    Tarvel1::processID(object, &process);
    Tarvel1::masterMobID(object, &mob);
    EXPECT_EQ(*Tarvel1::clipName(object), name);
    EXPECT_EQ(*Tarvel1::processID(object), process);
    EXPECT_EQ(*Tarvel1::masterMobID(object), mob);
    // A null value removes the property, so the next read gives null again.
    Tarvel1::clipName(object, nullptr);
    EXPECT_EQ(Tarvel1::clipName(object), nullptr);
}

TEST(Tarvel1, RefusesANullObject)
{
    ApplicationPlugInObject* const none = nullptr;
    EXPECT_EQ(Tests::failureOf([&] { Tarvel1::applicationMetadataSchemeID(none); }),
        L"InvalidValue: object != nullptr: Input argument is null.");
}

} // namespace
