#pragma once

#include <Quorvel/MetaMetadata/PropertyMap.h>
#include <Quorvel/Types/Identifiers.h>
#include <Quorvel/Types/UniversalLabel.h>

namespace Quorvel::MetaMetadata {

namespace Visitors {

class MetaElementVisitor;
class NonConstMetaElementVisitor;

} // namespace Visitors

/// MetaElement is one property of header metadata, whichever sets it stands in: its label and the type of its value.
/// The dictionary owns one for each label. MetaElements.h has the four kinds.
class MetaElement : public PropertyMap {
public:
    Types::UniversalLabel const& universalLabel() const { return universalLabel_; }
    Types::Identifiers::Identifier dataType() const { return dataType_; }

    /// Calls the visitor's operation for the element's own kind.
    virtual void accept(Visitors::MetaElementVisitor& visitor) const = 0;
    virtual void accept(Visitors::NonConstMetaElementVisitor& visitor) = 0;

    friend bool operator==(MetaElement const& left, MetaElement const& right);

protected:
    MetaElement(Types::UniversalLabel const& label, Types::Identifiers::Identifier dataType)
        : universalLabel_(label),
          dataType_(dataType)
    {
    }

private:
    Types::UniversalLabel universalLabel_;
    Types::Identifiers::Identifier dataType_;
};

} // namespace Quorvel::MetaMetadata
