/*
 * Defines the four concrete kinds of meta element as combinations of two bases. One base is
 * MetaElement or MetaCollectionElement and holds the label and the types; the other holds either
 * enumerated values or allowed sets for references. The constructors pass their types through
 * require, so an object whose type does not suit its kind cannot come into being. Visiting and
 * comparing follow one pattern for the four kinds and are generated by a macro.
 */
#include <Quorvel/MetaMetadata/MetaElements.h>

#include <Quorvel/MetaMetadata/Visitors.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Types/IdentifierKinds.h>

#include <algorithm>
#include <string>

namespace Quorvel::MetaMetadata {

namespace {

using Types::Identifiers::Identifier;

bool isValue(Identifier type) { return !isCollection(type) && !isReference(type); }

// Called from constructors, so a throw gives up the object under construction and destroys its
// finished bases.
void require(bool admitted, wchar_t const* attempt, Identifier type)
{
    if (!admitted)
        QUORVEL_THROW(InvalidMetaElement,
            std::wstring(L"Tried to create a ") + attempt + L": " + Types::Identifiers::identifierToString(type));
}

/// Compares two elements of one kind by the parts that the kind is made of.
template <typename First, typename Second, typename Element>
bool equalParts(Element const& left, Element const& right)
{
    // The casts choose the operators of the bases; without them == would find the operator of the
    // kind itself and recurse endlessly.
    return static_cast<First const&>(left) == static_cast<First const&>(right) &&
           static_cast<Second const&>(left) == static_cast<Second const&>(right);
}

} // namespace

bool operator==(MetaElement const& left, MetaElement const& right)
{
    return &left == &right || (left.dataType_ == right.dataType_ && left.universalLabel_ == right.universalLabel_ &&
                                  static_cast<PropertyMap const&>(left) == static_cast<PropertyMap const&>(right));
}

MetaCollectionElement::MetaCollectionElement(
    Types::UniversalLabel const& label, CollectionSizeLimits limits, Identifier dataType, Identifier dataSubType)
    : MetaElement(label, dataType),
      dataSubType_(dataSubType),
      limits_(limits)
{
    // Tested before a derived constructor looks at dataSubType, since base constructors run first.
    require(isCollection(dataType), L"MetaCollectionElement derived class with dataType", dataType);
    // Equal limits are allowed: [2;2] passes, while [3;2] throws.
    if (limits.smallest > limits.largest)
        QUORVEL_THROW(
            InvalidMetaElement, L"Tried to create a MetaCollectionElement derived class with invalid limits: [" +
                                    std::to_wstring(limits.smallest) + L";" + std::to_wstring(limits.largest) + L"]");
}

bool operator==(MetaCollectionElement const& left, MetaCollectionElement const& right)
{
    return left.dataSubType_ == right.dataSubType_ && left.limits_ == right.limits_ &&
           static_cast<MetaElement const&>(left) == static_cast<MetaElement const&>(right);
}

MetaValueHolder::MetaValueHolder(std::vector<std::unique_ptr<Types::BaseType>> enumeration)
{
    // Room is made first, so emplace_back needs no reallocation that could throw after release()
    // has given up a value and before the vector owns it.
    enumeration_.reserve(enumeration.size());
    for (auto& value : enumeration)
        enumeration_.emplace_back(value.release());
}

// The pointers are borrowed: the holder keeps ownership, and they are valid as long as it keeps
// the values.
std::vector<Types::BaseType*> MetaValueHolder::enumeration() const
{
    std::vector<Types::BaseType*> values(enumeration_.size());
    std::transform(
        enumeration_.begin(), enumeration_.end(), values.begin(), [](auto const& value) { return value.get(); });
    return values;
}

// Passes an empty enumeration; the type is checked in the constructor delegated to.
MetaSimpleElement::MetaSimpleElement(Types::UniversalLabel const& label, Identifier dataType)
    : MetaSimpleElement(label, {}, dataType)
{
}

MetaSimpleElement::MetaSimpleElement(
    Types::UniversalLabel const& label, std::vector<std::unique_ptr<Types::BaseType>> enumeration, Identifier dataType)
    : MetaElement(label, dataType),
      MetaValueHolder(std::move(enumeration))
{
    require(isValue(dataType), L"MetaSimpleElement with dataType", dataType);
}

MetaCollection::MetaCollection(
    Types::UniversalLabel const& label, CollectionSizeLimits limits, Identifier dataType, Identifier dataSubType)
    : MetaCollection(label, limits, {}, dataType, dataSubType)
{
}

MetaCollection::MetaCollection(Types::UniversalLabel const& label, CollectionSizeLimits limits,
    std::vector<std::unique_ptr<Types::BaseType>> enumeration, Identifier dataType, Identifier dataSubType)
    : MetaCollectionElement(label, limits, dataType, dataSubType),
      MetaValueHolder(std::move(enumeration))
{
    // dataType has already passed as a collection in MetaCollectionElement; here the items must be
    // neither collections nor references.
    require(isValue(dataSubType), L"MetaCollection with dataSubType", dataSubType);
}

MetaReferenceElement::MetaReferenceElement(
    Types::UniversalLabel const& label, std::vector<KLV::Key> const& allowedSets, Identifier dataType)
    : MetaElement(label, dataType),
      MetaReferenceHolder(allowedSets)
{
    require(isReference(dataType), L"MetaReferenceElement with dataType", dataType);
}

MetaReferenceCollection::MetaReferenceCollection(Types::UniversalLabel const& label, CollectionSizeLimits limits,
    std::vector<KLV::Key> const& allowedSets, Identifier dataType, Identifier dataSubType)
    : MetaCollectionElement(label, limits, dataType, dataSubType),
      MetaReferenceHolder(allowedSets)
{
    require(isReference(dataSubType), L"MetaReferenceCollection with dataType", dataSubType);
}

// In accept, *this has the static type of the class, so the matching visit overload is chosen
// without a cast. A const element accepts just the visitors that take it as const.
#define X(Class, First, Second)                                                                                        \
    void Class::accept(Visitors::MetaElementVisitor& visitor) const { visitor.visit(*this); }                          \
    void Class::accept(Visitors::NonConstMetaElementVisitor& visitor) { visitor.visit(*this); }                        \
    bool operator==(Class const& left, Class const& right) { return equalParts<First, Second>(left, right); }
// For the collections, the first part brings the limits, the subtype and the MetaElement
// comparison with it.
X(MetaSimpleElement, MetaElement, MetaValueHolder)
X(MetaCollection, MetaCollectionElement, MetaValueHolder)
X(MetaReferenceElement, MetaElement, MetaReferenceHolder)
X(MetaReferenceCollection, MetaCollectionElement, MetaReferenceHolder)
#undef X

} // namespace Quorvel::MetaMetadata
