#include <Quorvel/Types/Factories/BaseTypeFactory.h>

#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Types/Values.h>

#include <type_traits>

namespace Quorvel::Types::Factories {

namespace {

template <typename Function, std::size_t N>
Function find(std::array<Function, N> const& factories, Identifiers::Identifier type)
{
    return type < N ? factories[type] : nullptr;
}

template <typename Function, std::size_t N>
Function require(std::array<Function, N> const& factories, Identifiers::Identifier type)
{
    Function const factory = find(factories, type);
    if (!factory)
        QUORVEL_THROW(NoFactory, "No Factory for type");
    return factory;
}

template <typename Function, std::size_t N>
bool replace(std::array<Function, N>& factories, Identifiers::Identifier type, Function factory)
{
    if (type >= N)
        return false;
    factories[type] = factory;
    return true;
}

template <typename T>
std::unique_ptr<SimpleDataType> make(KLV::Value& value)
{
    return std::make_unique<T>(value);
}

} // namespace

BaseTypeFactory& BaseTypeFactory::instance()
{
    static BaseTypeFactory factory;
    return factory;
}

BaseTypeFactory::BaseTypeFactory()
{
    auto const add = [this]<typename T>(Identifiers::Identifier type, T*) {
        if constexpr (std::is_base_of_v<SimpleDataType, T>)
            simple_[type] = make<T>;
        else
            collections_[type] = [](KLV::Value& value, Identifiers::Identifier elementType) {
                return std::unique_ptr<Collection>(std::make_unique<T>(value, elementType));
            };
    };
#define X(Class, Id) add(Identifiers::Id, static_cast<Class*>(nullptr));
    QUORVEL_VALUES(X)
#undef X
    // They have no class of their own; this one keeps all their bytes.
    simple_[Identifiers::DeltaEntryType] = make<Unknown>;
    simple_[Identifiers::IndexEntryType] = make<Unknown>;
}

std::unique_ptr<SimpleDataType> BaseTypeFactory::create(KLV::Value& value, Identifiers::Identifier type) const
{
    return require(simple_, type)(value);
}

std::unique_ptr<Collection> BaseTypeFactory::create(
    KLV::Value& value, Identifiers::Identifier collectionType, Identifiers::Identifier elementType) const
{
    return require(collections_, collectionType)(value, elementType);
}

bool BaseTypeFactory::registerFactory(Identifiers::Identifier type, SimpleFactory factory)
{
    return replace(simple_, type, factory);
}

bool BaseTypeFactory::registerCollectionFactory(Identifiers::Identifier type, CollectionFactory factory)
{
    return replace(collections_, type, factory);
}

bool BaseTypeFactory::simpleDataTypeFactoryIsRegistered(Identifiers::Identifier type) const
{
    return find(simple_, type) != nullptr;
}

bool BaseTypeFactory::collectionDataTypeFactoryIsRegistered(Identifiers::Identifier type) const
{
    return find(collections_, type) != nullptr;
}

} // namespace Quorvel::Types::Factories
