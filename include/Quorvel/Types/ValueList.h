#pragma once

/// QUORVEL_VALUES lists every value class with its type identifier. The visitors and the value factory are made from
/// this list.
#define QUORVEL_VALUES(X)                                                                                              \
    X(Array, Array)                                                                                                    \
    X(AUID, AUID)                                                                                                      \
    X(Batch, Batch)                                                                                                    \
    X(Boolean, Boolean)                                                                                                \
    X(DataStream, DataStream)                                                                                          \
    X(Int16, Int16)                                                                                                    \
    X(Int32, Int32)                                                                                                    \
    X(Int64, Int64)                                                                                                    \
    X(Int8, Int8)                                                                                                      \
    X(ISO7String, ISO7bitCharString)                                                                                   \
    X(ISO8String, ISO8CharString)                                                                                      \
    X(Length, Length)                                                                                                  \
    X(LocalTag, LocalTag)                                                                                              \
    X(Orientation, Orientation)                                                                                        \
    X(Position, Position)                                                                                              \
    X(ProductVersion, ProductVersionType)                                                                              \
    X(Rational, Rational)                                                                                              \
    X(RGBALayout, RGBALayout)                                                                                          \
    X(SignalStandard, SignalStandard)                                                                                  \
    X(Timestamp, TimestampType)                                                                                        \
    X(UInt16, UInt16)                                                                                                  \
    X(UInt32, UInt32)                                                                                                  \
    X(UInt64, UInt64)                                                                                                  \
    X(UInt8, UInt8)                                                                                                    \
    X(UMID32, UMID32)                                                                                                  \
    X(UMID64, UMID64)                                                                                                  \
    X(UniversalLabel, UL)                                                                                              \
    X(UTF16, UTF16)                                                                                                    \
    X(UTF16String, UTF16CharString)                                                                                    \
    X(UTF8String, UTF8CharString)                                                                                      \
    X(UUID, UUID)                                                                                                      \
    X(VersionType, VersionType)                                                                                        \
    X(Unknown, Unknown)                                                                                                \
    X(WeakReference, WeakReference)                                                                                    \
    X(StrongReference, StrongReference)                                                                                \
    X(DataValue, DataValue)                                                                                            \
    X(J2KPictureComponent, J2KPictureComponentType)                                                                    \
    X(J2KCodingStyleDefault, J2KCodingStyleDefault)                                                                    \
    X(J2KQuantisationDefault, J2KQuantizationDefault)

namespace Quorvel::Types {

class BaseType;
class Collection;
class Reference;
class SimpleDataType;
#define X(Class, Id) class Class;
QUORVEL_VALUES(X)
#undef X

} // namespace Quorvel::Types
