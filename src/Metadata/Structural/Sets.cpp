/*
 * Defines the constructors, accessors and accept methods of the structural set classes from a
 * table. The macros come first, and Sets.def, included at the end, is expanded with them, so a
 * macro must be defined above that include. The accessors hold no values themselves: each forwards
 * to a template that works on the set and the label of the element. A change to one macro
 * therefore changes every class that uses it.
 */
#include <Quorvel/Metadata/Structural/Sets.h>

#include <Quorvel/Metadata/Accessors.h>
#include <Quorvel/Metadata/Structural/MCALabels.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataULs.h>
#include <Quorvel/Metadata/Structural/Visitors.h>

namespace Quorvel::Metadata::Structural {

namespace {

/// Where the table finds its labels.
namespace Labels {
using namespace StructuralMetadataULs;
using namespace MCALabels;
} // namespace Labels

/// Visitors that do not tell the structural classes apart get a plain set.
template <typename StructuralVisitor, typename Visitor, typename Set>
void show(Set& set, Visitor& visitor)
{
    // accept knows only the general visitor interface, so whether the visitor can tell structural
    // classes apart is found out at run time. Otherwise the general visit takes the set as its
    // base class.
    if (auto* const structural = dynamic_cast<StructuralVisitor*>(&visitor))
        structural->visit(set);
    else
        visitor.visit(set);
}

} // namespace

// Defined for each class, so that *this has the exact type when show() chooses the overload of
// visit. The const version leads to the visitor for const sets, the other to the one that may
// change them.
#define VISITED(Class)                                                                                                 \
    void Class::accept(Metadata::Visitors::MetadataSetVisitor& visitor) const                                          \
    {                                                                                                                  \
        show<Visitors::MetadataSetVisitor>(*this, visitor);                                                            \
    }                                                                                                                  \
    void Class::accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor)                                        \
    {                                                                                                                  \
        show<Visitors::NonConstMetadataSetVisitor>(*this, visitor);                                                    \
    }
// key is the name of a function in StructuralMetadataKeys: given sequence, the base receives
// StructuralMetadataKeys::sequence(). Base must have a constructor that takes the key first, since
// the key is passed up and not stored here.
#define CREATED(Class, Base, key)                                                                                      \
    Class::Class(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner)                        \
        : Base(StructuralMetadataKeys::key(), metaMetadataSet, owner)                                                  \
    {                                                                                                                  \
    }

// Getter and setter share a name and differ only in their parameter. Entered as (Sequence,
// duration, Length, duration), it defines Sequence::duration() and
// Sequence::duration(Types::Length const*). The label is given separately, so an accessor may have
// another name than its label.
#define VALUE_AS(Class, name, Type, label)                                                                             \
    Types::Type const* Class::name() const { return getValue<Types::Type>(*this, Labels::label()); }                   \
    void Class::name(Types::Type const* value) { setValue(*this, Labels::label(), value); }
// The accessor's name is also the name of the label function, so the two must agree. Strength
// names a type in Types that only the getter needs; the setter works from the target alone.
#define REFERENCE(Class, name, Target, Strength)                                                                       \
    Target* Class::name() const { return getReference<Target, Types::Strength>(*this, Labels::name()); }               \
    void Class::name(Target const* target) { setReference(*this, Labels::name(), target); }

// The part that arrays and batches share: counting, reading and removing by index. Adding differs,
// so the two macros below supply it. The method names are parameters because each list has its
// own.
#define VALUE_LIST(Class, label, Type, Kind, count, item, remove)                                                      \
    unsigned int Class::count() const { return countItems<CollectionElement>(*this, Labels::label()); }                \
    Types::Type const* Class::item(unsigned int index) const                                                           \
    {                                                                                                                  \
        return getItem<Types::Type>(*this, Labels::label(), index);                                                    \
    }                                                                                                                  \
    void Class::remove(unsigned int index) { removeItem<CollectionElement>(*this, Labels::label(), index); }
// Adding to an array takes an index, because the position of an item is chosen by the caller.
#define VALUE_ARRAY(Class, label, Type, count, item, add, remove)                                                      \
    VALUE_LIST(Class, label, Type, Array, count, item, remove)                                                         \
    void Class::add(unsigned int index, Types::Type const& value) { insertItem(*this, Labels::label(), index, value); }
// Adding to a batch takes no index and goes through appendItem, though items are still read and
// removed by index.
#define VALUE_BATCH(Class, label, Type, count, item, append, remove)                                                   \
    VALUE_LIST(Class, label, Type, Batch, count, item, remove)                                                         \
    void Class::append(Types::Type const& value) { appendItem(*this, Labels::label(), value); }

// The counterpart of VALUE_LIST for references to other sets. It works on
// CollectionReferenceElement instead of CollectionElement, and item gives a pointer to the target
// set, not to a stored value.
#define REFERENCE_LIST(Class, label, Target, Kind, count, item, remove)                                                \
    unsigned int Class::count() const { return countItems<CollectionReferenceElement>(*this, Labels::label()); }       \
    Target* Class::item(unsigned int index) const { return getReferenceItem<Target>(*this, Labels::label(), index); }  \
    void Class::remove(unsigned int index) { removeItem<CollectionReferenceElement>(*this, Labels::label(), index); }
// Callers who want the target at the end pass the current count as index, as createTimelineTrack
// does with addTrack(tracksCount(), ...).
#define REFERENCE_ARRAY(Class, label, Target, count, item, add, remove)                                                \
    REFERENCE_LIST(Class, label, Target, Array, count, item, remove)                                                   \
    void Class::add(unsigned int index, Target const* target)                                                          \
    {                                                                                                                  \
        insertReference(*this, Labels::label(), index, target);                                                        \
    }
#define REFERENCE_BATCH(Class, label, Target, count, item, append, remove)                                             \
    REFERENCE_LIST(Class, label, Target, Batch, count, item, remove)                                                   \
    void Class::append(Target const* target) { appendReference(*this, Labels::label(), target); }

#include <Quorvel/Metadata/Structural/Sets.def>

} // namespace Quorvel::Metadata::Structural
