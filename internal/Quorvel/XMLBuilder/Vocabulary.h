#pragma once

#include <Quorvel/XMLBuilder/Nodes.h>

#include <optional>
#include <string_view>

// The fixed namespaces and names of the library's own XML form. All other names come from the dictionary.
namespace Quorvel::XMLBuilder {

struct Namespace {
    char16_t const* prefix;
    char16_t const* uri;
};

inline constexpr Namespace MUX{u"s377mMux", u"urn:SMPTE:S377M"};
inline constexpr Namespace GROUPS{u"s377mGroups", u"urn:SMPTE:Groups:MXF"};
inline constexpr Namespace TYPES{u"s377mTypes", u"urn:SMPTE:Types:MXF"};
inline constexpr Namespace J2K_TYPES{u"s422mTypes", u"urn:SMPTE:S422MTypes:MXF"};
inline constexpr Namespace ST434_TYPES{u"st377Types", u"http://www.smpte-ra.org/schemas/434/2014/types/377-1/2012"};

/// The values of properties in this namespace are written in the vocabulary of SMPTE ST 434.
inline constexpr std::u16string_view ST434_ELEMENTS_URI = u"http://www.smpte-ra.org/schemas/434/2014/elements/335/2012";

/// The export writes these names as they stand. Other tools may rename the prefixes of a document, so the import also
/// finds them under any other prefix of the same namespace.
namespace Names {

// Elements
inline constexpr char16_t FLOATING_CONTAINER[] = u"s377mGroups:FloatingDarkMetadata";
inline constexpr char16_t EXTENSION_CONTAINER[] = u"s377mGroups:ExtensionElements";
inline constexpr char16_t DARK_SET[] = u"s377mGroups:DarkMetadata";
inline constexpr char16_t DARK_PROPERTY[] = u"s377mGroups:DarkProperty";
inline constexpr char16_t DANGLING_REFERENCE[] = u"s377mMux:Dangling_REF";
inline constexpr char16_t REFERENCE_SUFFIX[] = u"_REF";

// Attributes of a set
inline constexpr char16_t INSTANCE_UID[] = u"rp210Elements:InstanceUID";
inline constexpr char16_t GENERATION_UID[] = u"rp210Elements:GenerationUID";

// Attributes of a dark set
inline constexpr char16_t KEY[] = u"s377mGroups:Key";
inline constexpr char16_t BER_OCTET_COUNT[] = u"s377mGroups:BEROctetCount";
inline constexpr char16_t LOCAL_TAGS[] = u"s377mGroups:LocalTags";

// Attributes of a dark property
inline constexpr char16_t STATIC_LOCAL_TAG[] = u"s377mGroups:StaticLocalTag";
inline constexpr char16_t UNIVERSAL_LABEL[] = u"s377mGroups:UniversalLabel";

// Attributes of a text
inline constexpr char16_t ESCAPED[] = u"s377mTypes:escaped";
inline constexpr char16_t UTF8[] = u"s377mTypes:utf8";

} // namespace Names

/// Adds the namespace to the map, unless its prefix or its URI is there.
void declare(Namespace const& space, NamespaceMap& namespaces);

/// Declares GROUPS, and returns the URI that its prefix stands for: a dictionary may have given it another.
std::u16string declareGroups(NamespaceMap& namespaces);

/// Sets the attribute that declares a prefix.
void addDeclaration(xercesc::DOMElement& element, std::wstring const& prefix, std::wstring const& uri);

xercesc::DOMElement& appendElement(xercesc::DOMElement& parent, char16_t const* uri, char16_t const* qualifiedName);
void appendText(xercesc::DOMElement& parent, std::u16string const& text);

/// Compares the name of an element with one that belongs to GROUPS.
bool hasName(xercesc::DOMNode const& node, std::u16string_view qualifiedName);

/// Returns null when the element has no such child.
xercesc::DOMElement* findChild(xercesc::DOMElement const& parent, std::u16string_view qualifiedName);

/// Returns the value of an attribute, if the element has it. Here the name also counts without a prefix.
std::optional<std::u16string> findAttribute(
    xercesc::DOMElement const& element, char16_t const* uri, char16_t const* qualifiedName);

/// Returns what `retrieveNodeValue` does, as Xerces holds it.
std::u16string textOf(xercesc::DOMNode const& node);

} // namespace Quorvel::XMLBuilder
