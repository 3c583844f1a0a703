#pragma once

/// Every value class with the number of its type identifier. The visitors and the value factory are made from this
/// list.
#define QUORVEL_VALUES(X)                                                                                              \
    X(Array, 0)                                                                                                        \
    X(AUID, 41)                                                                                                        \
    X(Batch, 1)                                                                                                        \
    X(Boolean, 2)                                                                                                      \
    X(DataStream, 3)                                                                                                   \
    X(Int16, 5)                                                                                                        \
    X(Int32, 6)                                                                                                        \
    X(Int64, 7)                                                                                                        \
    X(Int8, 8)                                                                                                         \
    X(ISO7String, 9)                                                                                                   \
    X(ISO8String, 40)                                                                                                  \
    X(Length, 11)                                                                                                      \
    X(LocalTag, 12)                                                                                                    \
    X(Orientation, 33)                                                                                                 \
    X(Position, 13)                                                                                                    \
    X(ProductVersion, 14)                                                                                              \
    X(Rational, 15)                                                                                                    \
    X(RGBALayout, 34)                                                                                                  \
    X(SignalStandard, 35)                                                                                              \
    X(Timestamp, 16)                                                                                                   \
    X(UInt16, 17)                                                                                                      \
    X(UInt32, 18)                                                                                                      \
    X(UInt64, 19)                                                                                                      \
    X(UInt8, 20)                                                                                                       \
    X(UMID32, 21)                                                                                                      \
    X(UMID64, 22)                                                                                                      \
    X(UniversalLabel, 23)                                                                                              \
    X(UTF16, 25)                                                                                                       \
    X(UTF16String, 26)                                                                                                 \
    X(UTF8String, 42)                                                                                                  \
    X(UUID, 27)                                                                                                        \
    X(VersionType, 28)                                                                                                 \
    X(Unknown, 24)                                                                                                     \
    X(WeakReference, 30)                                                                                               \
    X(StrongReference, 29)                                                                                             \
    X(DataValue, 36)                                                                                                   \
    X(J2KPictureComponent, 37)                                                                                         \
    X(J2KCodingStyleDefault, 38)                                                                                       \
    X(J2KQuantisationDefault, 39)

namespace Quorvel::Types {

class BaseType;
class Collection;
class Reference;
class SimpleDataType;
#define X(Class, Id) class Class;
QUORVEL_VALUES(X)
#undef X

} // namespace Quorvel::Types
