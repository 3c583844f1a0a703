#pragma once

#include <Quorvel/Types/BaseType.h>
#include <Quorvel/Types/Identifiers.h>

#include <memory>
#include <string>
#include <vector>

/// These functions read what the dictionary schemas write as text: names, types and values.
namespace Quorvel::MetaMetadata::Loading::XSDLoaderUtils {

// These return the parts of a name before and after its first colon. A name without one is both.
std::wstring getPrefix(std::wstring const& qualifiedName);
std::wstring getLocalName(std::wstring const& qualifiedName);
std::wstring getLocalName(char16_t const* qualifiedName);

/// Throws InvalidULDesignator for a text that cannot be a label or a key because of its length.
void validateULDesignator(std::wstring const& text);

bool isReferenceHolder(Types::Identifiers::Identifier dataType, Types::Identifiers::Identifier dataSubType);

/// Gives the types behind the name of a kind of reference, such as "StrongRefArray". Any other name changes nothing.
void getReferenceMetaElementTypeInfo(
    std::wstring const& name, Types::Identifiers::Identifier& dataType, Types::Identifiers::Identifier& dataSubType);

/// Appends the items of a list like {1,2}. A text that is none, and any of less than four characters, has no items.
void parseStringArray(std::wstring const& text, std::vector<std::wstring>& items);
/// Appends the items of all the lists in a list of at least 49 characters, like {{82,8},{71,8}...}.
void parseArrayOfStringArray(std::wstring const& text, std::vector<std::wstring>& items);

/// Returns the value that a text stands for; null when values of the type have no text form. Numbers keep the low bits
/// that their type has room for. The sub type is that of the items of an array or a batch. Throws ParseError for a list
/// that lacks an item or whose items have no text form.
std::unique_ptr<Types::BaseType> resolveDataType(
    Types::Identifiers::Identifier dataType, Types::Identifiers::Identifier dataSubType, std::wstring const& text);
std::unique_ptr<Types::BaseType> resolveArray(std::wstring const& text, Types::Identifiers::Identifier itemType);
std::unique_ptr<Types::BaseType> resolveBatch(std::wstring const& text, Types::Identifiers::Identifier itemType);
std::unique_ptr<Types::BaseType> resolveRational(std::wstring const& text);
std::unique_ptr<Types::BaseType> resolveRGBALayoutType(std::wstring const& text);

// These always return null, because their types have no text form.
inline std::unique_ptr<Types::BaseType> resolveProductVersion(std::wstring const&) { return nullptr; }
inline std::unique_ptr<Types::BaseType> resolveTimestamp(std::wstring const&) { return nullptr; }
inline std::unique_ptr<Types::BaseType> resolveVersionType(std::wstring const&) { return nullptr; }

/// Returns the size that all items of the type have in a collection; 0 when the first item decides.
unsigned int calculateElementSize(Types::Identifiers::Identifier type);

} // namespace Quorvel::MetaMetadata::Loading::XSDLoaderUtils
