#include <Support/Paths.h>

#include <Quorvel/MetaMetadata/Dictionary.h>
#include <Quorvel/MetaMetadata/Loading/BinaryLoader.h>
#include <Quorvel/MetaMetadata/MetaElements.h>
#include <Quorvel/MetaMetadata/Visitors.h>
#include <Quorvel/Types/Numbers.h>
#include <Quorvel/Types/Visitors.h>

#include <gtest/gtest.h>

using namespace Quorvel;
using namespace Quorvel::MetaMetadata;

namespace {

constexpr auto DOTTED = Types::DOTTED_HEXADECIMAL_REPRESENTATION;

TEST(BinaryLoader, LoadsTheStandardDictionary)
{
    Dictionary dictionary;
    Loading::BinaryLoader().load(Tests::sourceFile(L"dictionary/mxf.bin").c_str(), dictionary);
    EXPECT_EQ(std::distance(dictionary.metaElementBegin(), dictionary.metaElementEnd()), 814);
    EXPECT_EQ(std::distance(dictionary.metaMetadataSetBegin(), dictionary.metaMetadataSetEnd()), 177);
    EXPECT_EQ(std::distance(dictionary.localTag2ULBegin(), dictionary.localTag2ULEnd()), 307);

    auto const* const sequence = dictionary.find(KLV::Key(L"06.0e.2b.34.02.53.01.01.0d.01.01.01.01.01.0f.00", DOTTED));
    ASSERT_TRUE(sequence);
    EXPECT_STREQ(sequence->getProperty(L"name"), L"Sequence");

    auto const length = sequence->findMetaAttribute(*dictionary.find(Types::LocalTag(L"02.02", DOTTED)));
    ASSERT_TRUE(length);
    EXPECT_EQ(length->requiredStatus(), AttributeRequiredStatus::BEST_EFFORT);
    EXPECT_EQ(*length->staticLocalTag(), Types::LocalTag(L"02.02", DOTTED));
    EXPECT_STREQ(length->getProperty(L"LocalTag"), L"02.02");
    EXPECT_STREQ(length->getProperty(L"MetadataElementRequiredStatus"), L"B.Effort");
    Types::Visitors::GetVisitor<Types::Length const> value;
    length->getDistinguishedValue()->accept(value);
    ASSERT_TRUE(value.get());
    EXPECT_EQ(value.get()->value(), -1);

    auto const components = sequence->findMetaAttribute(*dictionary.find(Types::LocalTag(L"10.01", DOTTED)));
    ASSERT_TRUE(components);
    Visitors::GetMetaElementVisitor<MetaReferenceCollection> references;
    components->metaElement().accept(references);
    ASSERT_TRUE(references.get());
    EXPECT_EQ(references.get()->dataSubType(), Types::Identifiers::StrongReference);
    for (KLV::Key const& key : references.get()->allowedMetadataSets())
        EXPECT_TRUE(dictionary.find(key)) << "no such set class";
}

} // namespace
