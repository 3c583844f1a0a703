#pragma once

#include <Quorvel/MetaMetadata/AttributeRequiredStatus.h>
#include <Quorvel/MetaMetadata/PropertyMap.h>
#include <Quorvel/Templates/SharedPtr.h>
#include <Quorvel/Types/BaseType.h>
#include <Quorvel/Types/LocalTag.h>
#include <Quorvel/Types/UniversalLabel.h>

#include <cstdint>
#include <memory>
#include <optional>
#include <utility>

namespace Quorvel::MetaMetadata {

class MetaAttribute;
class MetaElement;
class MisplacedAttribute;
class UnknownAttribute;

/// AbstractMetaAttributeVisitor does something for each kind of attribute.
class AbstractMetaAttributeVisitor {
public:
    virtual ~AbstractMetaAttributeVisitor() = default;
    virtual void visit(MetaAttribute const& attribute) = 0;
    virtual void visit(MisplacedAttribute const& attribute) = 0;
    virtual void visit(UnknownAttribute const& attribute) = 0;
};

/// AbstractMetaAttribute tells how a property stands in one set. Every property value of header metadata shares one.
class AbstractMetaAttribute {
public:
    QUORVEL_CLASS_ALLOCATION;

    virtual ~AbstractMetaAttribute() = default;
    /// Calls the visitor's operation for the attribute's own kind.
    virtual void accept(AbstractMetaAttributeVisitor& visitor) const = 0;
};

/// MetaAttribute is a property as a set class declares it.
class MetaAttribute final : public AbstractMetaAttribute, public PropertyMap {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Borrows the element and copies the tag. The distinguished value stands for a property that is not known yet.
    MetaAttribute(MetaElement const& element, AttributeRequiredStatus::Status status,
        std::unique_ptr<Types::BaseType const> distinguishedValue, Types::LocalTag const* staticLocalTag);
    MetaAttribute(MetaAttribute const&) = delete;
    MetaAttribute& operator=(MetaAttribute const&) = delete;

    void accept(AbstractMetaAttributeVisitor& visitor) const override { visitor.visit(*this); }

    MetaElement const& metaElement() const { return element_; }
    AttributeRequiredStatus::Status requiredStatus() const { return status_; }
    /// Returns the value that stands for "not known yet", or null when the property has none.
    Types::BaseType const* getDistinguishedValue() const { return distinguishedValue_.get(); }
    /// Returns the tag that the property has in sets of this class, null when files assign it.
    Types::LocalTag const* staticLocalTag() const { return staticLocalTag_ ? &*staticLocalTag_ : nullptr; }

    /// Compares the tags only when the left attribute has one, and distinguished values never.
    friend bool operator==(MetaAttribute const& left, MetaAttribute const& right);

private:
    MetaElement const& element_;
    AttributeRequiredStatus::Status status_;
    std::unique_ptr<Types::BaseType const> distinguishedValue_;
    std::optional<Types::LocalTag> staticLocalTag_;
};

/// Compares what the pointers point at.
bool operator==(Templates::SharedPtr<MetaAttribute> const& left, Templates::SharedPtr<MetaAttribute> const& right);

/// MisplacedAttribute is a property that the dictionary knows, in a set whose class does not declare it.
class MisplacedAttribute final : public AbstractMetaAttribute {
public:
    /// Borrows the element.
    explicit MisplacedAttribute(MetaElement const& element) : element_(&element) {}

    void accept(AbstractMetaAttributeVisitor& visitor) const override { visitor.visit(*this); }

    MetaElement const& metaElement() const { return *element_; }

    friend bool operator==(MisplacedAttribute const& left, MisplacedAttribute const& right)
    {
        return left.element_ == right.element_;
    }

private:
    MetaElement const* element_;
};

/// UnknownAttribute is a property that the dictionary cannot place.
class UnknownAttribute final : public AbstractMetaAttribute {
public:
    enum Reason : std::uint32_t {
        /// The file assigns no label to the tag.
        NotInPrimer,
        /// The dictionary does not know the label.
        NoMetaElement,
        StaticTagNotInDictionary,
        /// The tag is 00.00.
        NullLocalTag,
        /// The file assigns another label to the tag than the dictionary.
        PrimerRedefinesStaticTag,
        /// The value does not have the length of its type.
        InvalidValueLength,
    };

    UnknownAttribute(Types::LocalTag const& tag, Reason reason) : localTag_(tag), reason_(reason) {}
    UnknownAttribute(Types::LocalTag const& tag, Reason reason, std::optional<Types::UniversalLabel> cutOffProperty)
        : localTag_(tag),
          reason_(reason),
          cutOffProperty_(std::move(cutOffProperty))
    {
    }

    void accept(AbstractMetaAttributeVisitor& visitor) const override { visitor.visit(*this); }

    Types::LocalTag const& localTag() const { return localTag_; }
    Reason reason() const { return reason_; }
    /// Names the property of an item that the end of its set cut off. Such an item is not written while the set has a
    /// value for that property, because it would replace the value when the set is read again.
    std::optional<Types::UniversalLabel> const& cutOffProperty() const { return cutOffProperty_; }

    friend bool operator==(UnknownAttribute const& left, UnknownAttribute const& right)
    {
        return left.reason_ == right.reason_ && left.localTag_ == right.localTag_;
    }

private:
    Types::LocalTag localTag_;
    Reason reason_;
    std::optional<Types::UniversalLabel> cutOffProperty_;
};

namespace Helpers {

/// Returns the element of an attribute; null for an unknown property and for an empty pointer.
MetaElement const* abstractMetaAttributeToMetaElement(Templates::SharedPtr<AbstractMetaAttribute const> attribute);

} // namespace Helpers

} // namespace Quorvel::MetaMetadata
