#pragma once

#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/ForEachValue.h>
#include <Quorvel/Types/Visitors.h>

namespace Quorvel::Metadata {

/// Calls `f` with the identity of each set that an element says its set owns.
template <typename F>
class StrongReferenceVisitor final : public Visitors::NullElementVisitor {
public:
    explicit StrongReferenceVisitor(F& f) : f_(f) {}

    using NullElementVisitor::visit;
    void visit(ReferenceElement const& element) override { visitReference(*element.value()); }
    void visit(ArrayReferenceElement const& element) override { visitList(element); }
    void visit(BatchReferenceElement const& element) override { visitList(element); }

private:
    void visitList(CollectionReferenceElement const& list)
    {
        for (std::uint32_t i = 0; i < list.size(); ++i)
            visitReference(list.at(i));
    }
    void visitReference(Types::SimpleDataType const& reference)
    {
        Types::Visitors::GetVisitor<Types::StrongReference const> visitor;
        reference.accept(visitor);
        if (visitor.get())
            f_(visitor.get()->uuid());
    }

    F& f_;
};

/// Calls `f` with the identity of each set that this one owns, in the order of the elements.
template <typename F>
void forEachStrongReference(MetadataSet const& set, bool withInvalid, F f)
{
    StrongReferenceVisitor<F> visitor(f);
    forEachValue(set, withInvalid, [&](Element const& element) { element.accept(visitor); });
}

} // namespace Quorvel::Metadata
