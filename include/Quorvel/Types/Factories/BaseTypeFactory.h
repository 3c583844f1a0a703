#pragma once

#include <Quorvel/Types/Collection.h>

#include <array>

/// This namespace holds the factories of values.
namespace Quorvel::Types::Factories {

/// BaseTypeFactory reads values whose type is known only by its identifier.
class BaseTypeFactory {
public:
    QUORVEL_CLASS_ALLOCATION;

    using SimpleFactory = std::unique_ptr<SimpleDataType> (*)(KLV::Value& value);
    using CollectionFactory = std::unique_ptr<Collection> (*)(KLV::Value& value, Identifiers::Identifier elementType);

    /// Returns the factory that the library uses. Register with it before other threads do anything with the library.
    static BaseTypeFactory& instance();

    /// A new factory knows the value classes of the library.
    BaseTypeFactory();

    /// Throws NoFactory for a type that nothing is registered for, and what the value's class throws.
    std::unique_ptr<SimpleDataType> create(KLV::Value& value, Identifiers::Identifier type) const;
    std::unique_ptr<Collection> create(
        KLV::Value& value, Identifiers::Identifier collectionType, Identifiers::Identifier elementType) const;

    /// Replaces what was registered for the type. Returns false only for a number that names no type.
    bool registerFactory(Identifiers::Identifier type, SimpleFactory factory);
    bool registerCollectionFactory(Identifiers::Identifier type, CollectionFactory factory);
    bool simpleDataTypeFactoryIsRegistered(Identifiers::Identifier type) const;
    bool collectionDataTypeFactoryIsRegistered(Identifiers::Identifier type) const;

private:
    std::array<SimpleFactory, Identifiers::IDENTIFIER_COUNT> simple_{};
    std::array<CollectionFactory, Identifiers::IDENTIFIER_COUNT> collections_{};
};

} // namespace Quorvel::Types::Factories
