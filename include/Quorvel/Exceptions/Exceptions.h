#pragma once

#include <Quorvel/Exceptions/BaseException.h>

/// Every exception class but InvalidLength, with its error code.
#define QUORVEL_EXCEPTIONS(X)                                                                                          \
    X(Assertion, 1)                                                                                                    \
    X(BadAlloc, 2)                                                                                                     \
    X(BrokenLink, 3)                                                                                                   \
    X(IndexOutOfBounds, 4)                                                                                             \
    X(InvalidChange, 5)                                                                                                \
    X(InvalidElement, 6)                                                                                               \
    X(InvalidElementLength, 7)                                                                                         \
    X(InvalidFormat, 8)                                                                                                \
    X(InvalidID, 9)                                                                                                    \
    X(InvalidIndexSegment, 10)                                                                                         \
    X(InvalidCBE, 11)                                                                                                  \
    X(InvalidPosition, 12)                                                                                             \
    X(InvalidLocalTag, 13)                                                                                             \
    X(InvalidKey, 14)                                                                                                  \
    X(InvalidMetaAttribute, 15)                                                                                        \
    X(InvalidValue, 16)                                                                                                \
    X(AlreadySet, 17)                                                                                                  \
    X(InvalidMetadataSet, 18)                                                                                          \
    X(InvalidMetaElement, 19)                                                                                          \
    X(InvalidMetaElementDeclaration, 20)                                                                               \
    X(InvalidPartitionKind, 21)                                                                                        \
    X(InvalidPartitionStatus, 22)                                                                                      \
    X(InvalidStructure, 23)                                                                                            \
    X(KeyNotFound, 24)                                                                                                 \
    X(InvalidULDesignator, 25)                                                                                         \
    X(IOError, 26)                                                                                                     \
    X(LocalTagNotFound, 27)                                                                                            \
    X(MetadataSetReferenceNotAllowed, 28)                                                                              \
    X(NoFactory, 29)                                                                                                   \
    X(NotEnoughData, 30)                                                                                               \
    X(NotFound, 31)                                                                                                    \
    X(NotFoundInPrimer, 32)                                                                                            \
    X(ParseError, 33)                                                                                                  \
    X(UniversalLabelCollision, 34)                                                                                     \
    X(InvalidLabel, 35)                                                                                                \
    X(UnIdentifiedDocument, 36)                                                                                        \
    X(NotImplemented, 37)                                                                                              \
    X(ValueNotInEnumeration, 38)                                                                                       \
    X(InvalidType, 40)                                                                                                 \
    X(OSError, 41)                                                                                                     \
    X(OperationNotAllowed, 42)                                                                                         \
    X(InvalidState, 43)                                                                                                \
    X(MetaElementAlreadyLoaded, 44)                                                                                    \
    X(MetaMetadataSetAlreadyLoaded, 45)                                                                                \
    X(SchemeDataMissingException, 46)                                                                                  \
    X(TypeNotSupportedException, 47)                                                                                   \
    X(EditRateMismatch, 49)

namespace Quorvel::Exceptions {

#define X(Class, Code)                                                                                                 \
    class Class : public BaseException {                                                                               \
    public:                                                                                                            \
        using BaseException::BaseException;                                                                            \
        int errorCode() const noexcept override;                                                                       \
    };
QUORVEL_EXCEPTIONS(X)
#undef X

} // namespace Quorvel::Exceptions
