/*
 * Gives visitors their default behaviour: collections and reference elements are passed on to the
 * visits for their parts, and those do nothing. A derived visitor can thus override the visit for
 * a part and be called for the kinds that pass it on. The const and non-const families work alike.
 */
#include <Quorvel/MetaMetadata/Visitors.h>

#include <Quorvel/MetaMetadata/MetaElements.h>

namespace Quorvel::MetaMetadata::Visitors {

// Not passed on to MetaValueHolder, so a visitor that wants the values of simple elements must
// override this visit.
void NullMetaElementVisitor::visit(MetaSimpleElement const&) {}

void NullMetaElementVisitor::visit(MetaCollection const& element)
{
    // Without the cast the call would choose this same overload and recurse endlessly.
    visit(static_cast<MetaValueHolder const&>(element));
    visit(static_cast<MetaCollectionElement const&>(element));
}

void NullMetaElementVisitor::visit(MetaReferenceElement const& element)
{
    visit(static_cast<MetaReferenceHolder const&>(element));
}

void NullMetaElementVisitor::visit(MetaReferenceCollection const& element)
{
    visit(static_cast<MetaReferenceHolder const&>(element));
    visit(static_cast<MetaCollectionElement const&>(element));
}

void NullMetaElementVisitor::visit(MetaValueHolder const&) {}
void NullMetaElementVisitor::visit(MetaReferenceHolder const&) {}
void NullMetaElementVisitor::visit(MetaCollectionElement const&) {}

void NullNonConstMetaElementVisitor::visit(MetaSimpleElement&) {}

void NullNonConstMetaElementVisitor::visit(MetaCollection& element)
{
    visit(static_cast<MetaValueHolder&>(element));
    visit(static_cast<MetaCollectionElement&>(element));
}

void NullNonConstMetaElementVisitor::visit(MetaReferenceElement& element)
{
    visit(static_cast<MetaReferenceHolder&>(element));
}

void NullNonConstMetaElementVisitor::visit(MetaReferenceCollection& element)
{
    visit(static_cast<MetaReferenceHolder&>(element));
    visit(static_cast<MetaCollectionElement&>(element));
}

void NullNonConstMetaElementVisitor::visit(MetaValueHolder&) {}
void NullNonConstMetaElementVisitor::visit(MetaReferenceHolder&) {}
void NullNonConstMetaElementVisitor::visit(MetaCollectionElement&) {}

} // namespace Quorvel::MetaMetadata::Visitors
