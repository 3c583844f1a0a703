/*
 * Builds and compares attributes, which tie a meta element to a required status, and finds the
 * element behind an abstract attribute by visiting it.
 */
#include <Quorvel/MetaMetadata/MetaAttributes.h>

#include <Quorvel/MetaMetadata/MetaElement.h>

namespace Quorvel::MetaMetadata {

MetaAttribute::MetaAttribute(MetaElement const& element, AttributeRequiredStatus::Status status,
    std::unique_ptr<Types::BaseType const> distinguishedValue, Types::LocalTag const* staticLocalTag)
    : element_(element),
      status_(status),
      distinguishedValue_(std::move(distinguishedValue))
{
    // A null tag leaves staticLocalTag_ empty, which operator== reads on its left side as no
    // demand on the tag.
    if (staticLocalTag)
        staticLocalTag_ = *staticLocalTag;
}

bool operator==(MetaAttribute const& left, MetaAttribute const& right)
{
    // Elements are compared by address, so equal copies of an element do not match. The
    // distinguished value takes no part.
    return &left.element_ == &right.element_ && left.status_ == right.status_ &&
           (!left.staticLocalTag_ || left.staticLocalTag_ == right.staticLocalTag_) &&
           static_cast<PropertyMap const&>(left) == static_cast<PropertyMap const&>(right);
}

bool operator==(Templates::SharedPtr<MetaAttribute> const& left, Templates::SharedPtr<MetaAttribute> const& right)
{
    return left.get() == right.get() || (left && right && *left == *right);
}

namespace Helpers {

// Gives null for a null attribute and for an UnknownAttribute, whose visit sets no element.
MetaElement const* abstractMetaAttributeToMetaElement(Templates::SharedPtr<AbstractMetaAttribute const> attribute)
{
    struct GetMetaElement : AbstractMetaAttributeVisitor {
        void visit(MetaAttribute const& attribute) override { element = &attribute.metaElement(); }
        void visit(MisplacedAttribute const& attribute) override { element = &attribute.metaElement(); }
        void visit(UnknownAttribute const&) override {}
        MetaElement const* element = nullptr;
    } visitor;
    if (attribute)
        attribute->accept(visitor);
    return visitor.element;
}

} // namespace Helpers

} // namespace Quorvel::MetaMetadata
