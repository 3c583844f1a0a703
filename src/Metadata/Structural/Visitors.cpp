/*
 * Makes the non-const delegate visitor hand each structural set on as its Next class, so a visit
 * not overridden reaches a more general overload.
 */
#include <Quorvel/Metadata/Structural/Visitors.h>

#include <Quorvel/Metadata/Structural/Sets.h>

namespace Quorvel::Metadata::Structural::Visitors {

#define X(Class, Next)                                                                                                 \
    void NonConstDelegateMetadataSetVisitor::visit(Class& set) { visit(static_cast<Next&>(set)); }
QUORVEL_STRUCTURAL_SETS(X)
#undef X

} // namespace Quorvel::Metadata::Structural::Visitors
