#pragma once

#include <Quorvel/Exceptions/BaseException.h>

/// QUORVEL_EXCEPTIONS lists every exception class but InvalidLength, with its error code and when it is thrown.
#define QUORVEL_EXCEPTIONS(X)                                                                                          \
    /* The library found one of its own assumptions broken, or was called against its contract. */                     \
    X(Assertion, 1)                                                                                                    \
    /* Memory or another resource of the system cannot be had. */                                                      \
    X(BadAlloc, 2)                                                                                                     \
    /* A reference names something that is not there. */                                                               \
    X(BrokenLink, 3)                                                                                                   \
    /* An index lies beyond a list or a table. */                                                                      \
    X(IndexOutOfBounds, 4)                                                                                             \
    /* A property does not allow the new value. */                                                                     \
    X(InvalidChange, 5)                                                                                                \
    /* An item does not fit its collection. */                                                                         \
    X(InvalidElement, 6)                                                                                               \
    /* An item has another length than its type. */                                                                    \
    X(InvalidElementLength, 7)                                                                                         \
    /* Input breaks the rules of its format. */                                                                        \
    X(InvalidFormat, 8)                                                                                                \
    /* An identifier is not valid for its purpose. */                                                                  \
    X(InvalidID, 9)                                                                                                    \
    /* An index table segment is malformed. */                                                                         \
    X(InvalidIndexSegment, 10)                                                                                         \
    /* Edit units that must have a constant size do not have it. */                                                    \
    X(InvalidCBE, 11)                                                                                                  \
    /* A position lies outside of what can be reached. */                                                              \
    X(InvalidPosition, 12)                                                                                             \
    /* A local tag cannot be used, or none is left. */                                                                 \
    X(InvalidLocalTag, 13)                                                                                             \
    /* A packet has another key than it must. */                                                                       \
    X(InvalidKey, 14)                                                                                                  \
    /* The set's class does not declare the property. */                                                               \
    X(InvalidMetaAttribute, 15)                                                                                        \
    /* An argument or a value is out of its range. */                                                                  \
    X(InvalidValue, 16)                                                                                                \
    /* Something that can be given once was given again. */                                                            \
    X(AlreadySet, 17)                                                                                                  \
    /* A packet is no metadata set that can be read. */                                                                \
    X(InvalidMetadataSet, 18)                                                                                          \
    /* A property definition has a type that its kind does not admit. */                                               \
    X(InvalidMetaElement, 19)                                                                                          \
    /* A schema declares a property wrongly. */                                                                        \
    X(InvalidMetaElementDeclaration, 20)                                                                               \
    /* A partition pack key has an unknown kind. */                                                                    \
    X(InvalidPartitionKind, 21)                                                                                        \
    /* A partition pack key has an unknown status. */                                                                  \
    X(InvalidPartitionStatus, 22)                                                                                      \
    /* Parts are missing or stand in the wrong place. */                                                               \
    X(InvalidStructure, 23)                                                                                            \
    /* No KLV key begins within the bytes that may be skipped. */                                                      \
    X(KeyNotFound, 24)                                                                                                 \
    /* A dictionary gives a label or key that is none. */                                                              \
    X(InvalidULDesignator, 25)                                                                                         \
    /* A file or stream cannot be opened, read or written. */                                                          \
    X(IOError, 26)                                                                                                     \
    /* No label is known for a local tag, or no tag for a label. */                                                    \
    X(LocalTagNotFound, 27)                                                                                            \
    /* A property may not refer to a set of that class. */                                                             \
    X(MetadataSetReferenceNotAllowed, 28)                                                                              \
    /* No factory is registered for a value type. */                                                                   \
    X(NoFactory, 29)                                                                                                   \
    /* The input ends before what is being read does. */                                                               \
    X(NotEnoughData, 30)                                                                                               \
    /* What was asked for does not exist. */                                                                           \
    X(NotFound, 31)                                                                                                    \
    /* The primer pack lacks a local tag. */                                                                           \
    X(NotFoundInPrimer, 32)                                                                                            \
    /* An XML document or a text cannot be parsed or written. */                                                       \
    X(ParseError, 33)                                                                                                  \
    /* The primer pack and the dictionary disagree on a local tag. */                                                  \
    X(UniversalLabelCollision, 34)                                                                                     \
    /* The text of an identifier has wrong characters. */                                                              \
    X(InvalidLabel, 35)                                                                                                \
    /* A schema lacks the identifier by which imports are told apart. */                                               \
    X(UnIdentifiedDocument, 36)                                                                                        \
    /* The input or the call is legal, but the library does not support it. */                                         \
    X(NotImplemented, 37)                                                                                              \
    /* A value is none of those that its property allows. */                                                           \
    X(ValueNotInEnumeration, 38)                                                                                       \
    /* A value has another type than is needed. */                                                                     \
    X(InvalidType, 40)                                                                                                 \
    /* A call to the operating system failed. */                                                                       \
    X(OSError, 41)                                                                                                     \
    /* The object refuses the operation as things stand. */                                                            \
    X(OperationNotAllowed, 42)                                                                                         \
    /* A call came in the wrong order, or after a failure. */                                                          \
    X(InvalidState, 43)                                                                                                \
    /* A schema defines a property a second time. */                                                                   \
    X(MetaElementAlreadyLoaded, 44)                                                                                    \
    /* A schema defines a set class a second time. */                                                                  \
    X(MetaMetadataSetAlreadyLoaded, 45)                                                                                \
    /* A schema lacks something that it must declare. */                                                               \
    X(SchemeDataMissingException, 46)                                                                                  \
    /* A schema uses a type that the library does not know. */                                                         \
    X(TypeNotSupportedException, 47)                                                                                   \
    /* Essence has another edit rate than the one that was set. */                                                     \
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
