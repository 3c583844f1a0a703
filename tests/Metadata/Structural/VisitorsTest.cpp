/*
 * Checks which override a metadata set reaches when it accepts a visitor. NameVisitor has its
 * overrides generated from a list of classes and records the name of the one called, while
 * GenericVisitor handles just MetadataSet and counts its calls. The first test sends both through
 * a set of each class listed in Sets.def; the second asks for sets as a chosen type and expects
 * null where a set does not count as that type.
 */
#include "Sets.h"

#include <Quorvel/Metadata/Structural/Visitors.h>

#include <gtest/gtest.h>

#include <string>

using namespace Quorvel;
using namespace Quorvel::Metadata;
using namespace Quorvel::Metadata::Structural;
using Tests::add;

namespace {

/// Names the operation that a set has come to.
class NameVisitor : public Structural::Visitors::MetadataSetVisitor {
public:
    void visit(MetadataSet const&) override { name = "MetadataSet"; }
#define X(Class, Next)                                                                                                 \
    void visit(Class const&) override { name = #Class; }
    QUORVEL_STRUCTURAL_SETS(X)
#undef X

    std::string name;
};

class GenericVisitor : public Metadata::Visitors::MetadataSetVisitor {
public:
    void visit(MetadataSet const&) override { ++count; }

    int count = 0;
};

TEST(StructuralVisitors, GetEachSetAsItsOwnClass)
{
    auto const metadata = Tests::newHeader();
    GenericVisitor generic;
// Sets.def expands this block for its entries, so the macro must stand before the include. The
// block has its own visitor, which starts with an empty name, so a result left by the set before
// cannot satisfy the check. The three hidden classes are expected to arrive as their Base.
#define CREATED(Class, Base, key)                                                                                      \
    {                                                                                                                  \
        std::string const name = #Class;                                                                               \
        bool const hidden = name == "Filler" || name == "ANCPacketsDescriptor" || name == "VBIDataDescriptor";         \
        NameVisitor visitor;                                                                                           \
        auto const& set = add<Class>(*metadata);                                                                       \
        set.accept(visitor);                                                                                           \
        set.accept(generic);                                                                                           \
        EXPECT_EQ(visitor.name, hidden ? #Base : name);                                                                \
    }
#include <Quorvel/Metadata/Structural/Sets.def>
    // The total moves with Sets.def: one more entry there needs 53 here.
    EXPECT_EQ(generic.count, 52);
}

template <typename T>
T* as(MetadataSet& set)
{
    // The returned pointer outlives this visitor because it refers to the set itself.
    Structural::Visitors::GetMetadataSetVisitor<T> visitor;
    set.accept(visitor);
    return visitor.get();
}

TEST(StructuralVisitors, FallBackOnTheBaseClass)
{
    auto const metadata = Tests::newHeader();
    auto& clip = add<DMSourceClip>(*metadata);
    EXPECT_EQ(as<SourceClip>(clip), nullptr);
    EXPECT_EQ(as<StructuralComponent>(clip), &clip);
    EXPECT_EQ(as<MetadataSet>(clip), &clip);

    auto& descriptor = add<MPEG2VideoDescriptor>(*metadata);
    EXPECT_EQ(as<GenericDescriptor>(descriptor), &descriptor);
    EXPECT_EQ(as<GenericSoundEssenceDescriptor>(descriptor), nullptr);
    EXPECT_EQ(as<StructuralComponent>(add<Structural::Sequence>(*metadata)), nullptr);
}

} // namespace
