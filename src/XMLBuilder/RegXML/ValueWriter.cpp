/*
 * Turns a metadata value into the text or child elements that RegXML has for it. writeValue makes
 * a ValueWriter for the property, and write sends the value through a visitor to the overload for
 * its class. Simple values end in setText, while compound values and most collections add children
 * in the namespace of their dictionary type. A strong reference goes back to SetWriter, which
 * writes the target set in place, and a weak one is replaced by the unique identifier of its
 * target.
 */
#include "ValueWriter.h"

#include <Quorvel/MetaMetadata/MetaElements.h>
#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Types/Values.h>
#include <Quorvel/Types/Visitors.h>
#include <Quorvel/Utils/Dotted.h>
#include <Quorvel/XMLBuilder/RegXML/UniqueID.h>
#include <Quorvel/XMLBuilder/TextForms.h>

namespace Quorvel::XMLBuilder::RegXML {

namespace {

using MetaMetadata::MetaElement;
using MetaMetadata::PropertyMap;
using RGBAComponent = Types::RGBALayout::RGBAComponent;

/// A dictionary for RegXML holds its type definitions among the set classes.
using Type = MetaMetadata::MetaMetadataSet;

constexpr unsigned int RGBA_COMPONENTS = 8;

struct Symbol {
    unsigned int number;
    wchar_t const* name;
};

// The ProductVersion overload rejects a build type that has no row here, so a new constant needs
// one.
constexpr Symbol BUILD_TYPES[] = {
    {Types::RELEASE_UNKNOWN, L"VersionUnknown"},
    {Types::RELEASE_RELEASED, L"VersionReleased"},
    {Types::RELEASE_DEBUG, L"VersionDebug"},
    {Types::RELEASE_PATCHED, L"VersionPatched"},
    {Types::RELEASE_BETA, L"VersionBeta"},
    {Types::RELEASE_PRIVATE_BUILD, L"VersionPrivateBuild"},
};

constexpr Symbol RGBA_COMPONENT_KINDS[] = {
    {RGBAComponent::NULL_COMPONENT, L"CompNull"},
    {RGBAComponent::NO_COMPONENT, L"CompNone"},
    {RGBAComponent::ALPHA, L"CompAlpha"},
    {RGBAComponent::BLUE, L"CompBlue"},
    {RGBAComponent::FILL, L"CompFill"},
    {RGBAComponent::GREEN, L"CompGreen"},
    {RGBAComponent::PALETTE, L"CompPalette"},
    {RGBAComponent::RED, L"CompRed"},
    {RGBAComponent::COLOR_DIFFERENCE_U, L"CompColorDifferenceU"},
    {RGBAComponent::COLOR_DIFFERENCE_V, L"CompColorDifferenceV"},
    {RGBAComponent::COMPOSITE, L"CompComposite"},
    {RGBAComponent::NON_CO_SITED_LUMA, L"CompNonCoSitedLuma"},
    {RGBAComponent::LUMA, L"CompLuma"},
    {RGBAComponent::DEPTH, L"CompDepth"},
    {RGBAComponent::ALPHA_LSBS, L"CompAlphaLSBs"},
    {RGBAComponent::BLUE_LSBS, L"CompBlueLSBs"},
    {RGBAComponent::GREEN_LSBS, L"CompGreenLSBs"},
    {RGBAComponent::RED_LSBS, L"CompRedLSBs"},
    {RGBAComponent::COLOR_DIFFERENCE_U_LSBS, L"CompColorDifferenceULSBs"},
    {RGBAComponent::COLOR_DIFFERENCE_V_LSBS, L"CompColorDifferenceVLSBs"},
    {RGBAComponent::COMPOSITE_LSBS, L"CompCompositeLSBs"},
    {RGBAComponent::NON_CO_SITED_LUMA_LSBS, L"CompNonCoSitedLumaLSBs"},
    {RGBAComponent::LUMA_LSBS, L"CompLumaLSBs"},
    {RGBAComponent::DEPTH_LSBS, L"CompDepthLSBs"},
    {RGBAComponent::COLOR_X, L"CompColorX"},
    {RGBAComponent::COLOR_Y, L"CompColorY"},
    {RGBAComponent::COLOR_Z, L"CompColorZ"},
};

/// Returns null for a number that the table does not have.
wchar_t const* nameIn(std::span<Symbol const> symbols, unsigned int number)
{
    for (Symbol const& symbol : symbols)
        if (symbol.number == number)
            return symbol.name;
    return nullptr;
}

/// Returns the name of a value in "EnumFacets" like ",0,FullFrame,1,SeparateFields".
template <typename Number>
std::optional<std::wstring> nameInFacets(std::wstring_view facets, Number value)
{
    // Takes the next field off the front of facets. On ",0,FullFrame" the first call returns "0"
    // and leaves ",FullFrame". The last field has no comma after it and runs to the end of the
    // text.
    auto const takeField = [&facets] {
        facets.remove_prefix(std::min<std::size_t>(1, facets.size())); // This is the comma before the field.
        std::wstring_view const field = facets.substr(0, facets.find(L','));
        facets.remove_prefix(field.size());
        return field;
    };
    using Widest = std::conditional_t<std::is_signed_v<Number>, std::int64_t, std::uint64_t>;
    // For the value 1, the text ",0,FullFrame,1,SeparateFields" first gives 0 and FullFrame, which
    // does not match, then 1 and SeparateFields, whose name is returned.
    while (!facets.empty()) {
        auto const number = readDecimal<Widest>(utf16Of(takeField()));
        std::wstring_view const name = takeField();
        // The number is read in the widest type of the same signedness and then cut to the width
        // of the value, so a facet of 255 matches a signed 8-bit value of -1.
        if (static_cast<Number>(number) == value)
            return std::wstring(name);
    }
    return std::nullopt;
}

std::wstring zeroFilled(unsigned int number, std::size_t width)
{
    std::wstring const digits = std::to_wstring(number);
    // The minimum keeps the subtraction from wrapping round: 7 in width 2 gives 07, while 12345 in
    // width 4 is left as it is.
    return std::wstring(width - std::min(width, digits.size()), L'0') + digits;
}

std::wstring textOfTime(Types::Timestamp const& time)
{
    std::wstring text = zeroFilled(time.year(), 4) + L'-' + zeroFilled(time.month(), 2) + L'-' +
                        zeroFilled(time.day(), 2) + L'T' + zeroFilled(time.hour(), 2) + L':' +
                        zeroFilled(time.minute(), 2) + L':' + zeroFilled(time.second(), 2);
    // Trailing zeros are dropped: 120 ms becomes .12 and 5 ms becomes .005. Zero has to be left
    // out, as it would leave a bare point.
    if (time.milliSecond() != 0) {
        std::wstring const fraction = zeroFilled(time.milliSecond(), 3);
        text += L'.' + fraction.substr(0, fraction.find_last_not_of(L'0') + 1);
    }
    return text + L'Z';
}

// Returns a view into the same bytes, so it is good only as long as they are. Without a zero it
// covers them all.
ByteView upToFirstZero(ByteView bytes) { return {bytes.begin(), std::find(bytes.begin(), bytes.end(), 0)}; }

/// Writes the children of a collection or a compound value, which are in the namespace of its type.
class Children {
public:
    // The namespace and prefix are kept as bare pointers, so what getProperty returned has to live
    // as long as this object.
    Children(XMLDocumentSerializer& document, Type const& type)
        : document_(document),
          uri_(type.getProperty(L"XMLNamespaceURI")),
          prefix_(type.getProperty(L"XMLDefaultPrefix"))
    {
    }

    void start(wchar_t const* name) const { document_.startNode(name, uri_, prefix_); }
    void end() const { document_.endNode(); }
    void append(wchar_t const* name, wchar_t const* text) const { document_.appendNode(name, uri_, prefix_, text); }
    void append(wchar_t const* name, unsigned int number) const { append(name, std::to_wstring(number).c_str()); }

private:
    XMLDocumentSerializer& document_;
    wchar_t const* uri_;
    wchar_t const* prefix_;
};

/// Has the RegXML form of each value class.
class ValueWriter {
public:
    /// This one writes the value of a property.
    ValueWriter(SetWriter& sets, MetaElement const& definition) : ValueWriter(sets, nullptr)
    {
        definition_ = &definition;
    }

    /// This one writes an item of a collection.
    ValueWriter(SetWriter& sets, Type const* itemType) : sets_(sets), document_(sets.document()), itemType_(itemType) {}

    void write(Types::BaseType const& value)
    {
        Types::Visitors::CallVisitor visitor(*this);
        value.accept(visitor);
    }

    // Numbers

    template <typename Number>
    void operator()(Types::Detail::Number<Number> const& number)
    {
        // An enumeration is written by name. A number whose type is unknown or has no EnumFacets
        // is written in decimal.
        Type const* const type = this->type();
        wchar_t const* facets = nullptr;
        if (!type || !type->getOptionalProperty(L"EnumFacets", facets))
            return setText(std::to_wstring(number.value()));
        // Once a type has facets, a value that they do not name is an error and does not fall back
        // to decimal.
        auto const name = nameInFacets(facets, number.value());
        if (!name)
            QUORVEL_THROW(InvalidValue, L"Value '" + std::to_wstring(number.value()) + L"' is invalid for '" +
                                            type->getProperty(L"name") + L"' enumeration.");
        setText(*name);
    }

    void operator()(Types::Length const& length) { setText(std::to_wstring(length.value())); }
    void operator()(Types::Position const& position) { setText(std::to_wstring(position.value())); }
    void operator()(Types::Boolean const& flag) { setText(flag.value() ? L"True" : L"False"); }
    void operator()(Types::Timestamp const& time) { setText(textOfTime(time)); }

    void operator()(Types::Rational const& rational)
    {
        setText(std::to_wstring(rational.numerator()) + L'/' + std::to_wstring(rational.denominator()));
    }

    void operator()(Types::VersionType const& version)
    {
        setText(std::to_wstring(version.major()) + L'.' + std::to_wstring(version.minor()));
    }

    // Identifiers and bytes

    /// This one takes labels and UMIDs.
    void operator()(Types::UID const& identifier) { setText(identifier.toString(Types::SMPTE_URN_REPRESENTATION)); }
    // An AUID is wrapped as a label, so it comes out in the SMPTE URN form of the overload above
    // and not in the form of a UUID.
    void operator()(Types::AUID const& auid) { (*this)(Types::UniversalLabel(auid.rawBuffer())); }
    void operator()(Types::UUID const& uuid) { setText(uuid.toString(Types::URN_REPRESENTATION)); }
    void operator()(Types::LocalTag const& tag) { setText(Utils::dotted(tag)); }
    // The element stays empty, with no text and no error.
    void operator()(Types::Unknown const&) {}

    /// This one takes opaque bytes and the marker segments of JPEG 2000.
    void operator()(Types::Detail::ByteString const& bytes)
    {
        setText(wideOf(hexadecimalText(bytesOf(bytes), LetterCase::LOWER)));
    }

    // Texts

    void operator()(Types::Detail::NarrowString const& string) { setText(textOfBytes(upToFirstZero(bytesOf(string)))); }
    void operator()(Types::UTF16 const& character) { setUnits(bytesOf(character)); }
    void operator()(Types::UTF16String const& string) { setUnits(bytesOf(string)); }

    void operator()(Types::UTF8String const& string)
    {
        // The bytes decide here, not the class: a string that ends in a zero unit is read as
        // 16-bit units, and any other is read as bytes up to its first zero.
        if (endsInZeroUnit(bytesOf(string)))
            setUnits(bytesOf(string));
        else
            setText(textOfBytes(upToFirstZero(bytesOf(string))));
    }

    // Compound values

    void operator()(Types::ProductVersion const& version)
    {
        // The patch number goes to Tertiary and the build number to PatchLevel: version 4.1.2 with
        // build 7 gives Major 4, Minor 1, Tertiary 2 and PatchLevel 7.
        Children const children(document_, requiredType("productVersionType != nullptr", "ProductVersion"));
        children.append(L"Major", version.major());
        children.append(L"Minor", version.minor());
        children.append(L"Tertiary", version.patch());
        children.append(L"PatchLevel", version.build());
        unsigned int const release = version.releaseVersion();
        wchar_t const* const buildType = nameIn(BUILD_TYPES, release);
        QUORVEL_ENFORCE(InvalidValue, buildType, "buildTypeIt != g_ProductBuildTypes.end ()",
            L"Invalid ProductVersion BuildType value '" + std::to_wstring(release) + L"'.");
        children.append(L"BuildType", buildType);
    }

    void operator()(Types::RGBALayout const& layout)
    {
        Children const children(document_, requiredType("rgbaLayoutType != nullptr", "RGBALayout"));
        // All eight places are written; a component with the code CompNull does not end the list.
        for (unsigned int i = 0; i < RGBA_COMPONENTS; ++i) {
            unsigned int const code = layout.get(i).code;
            wchar_t const* const kind = nameIn(RGBA_COMPONENT_KINDS, code);
            // The check comes before start(), so an unknown code is rejected before its element is
            // opened.
            QUORVEL_ENFORCE(InvalidValue, kind, "rgbaComponentKindIt != g_rgbaComponentKinds.end ()",
                L"Invalid RGBAComponent::Code value '" + std::to_wstring(code) + L"'.");
            children.start(L"RGBAComponent");
            children.append(L"Code", kind);
            children.append(L"ComponentSize", layout.get(i).componentSize);
            children.end();
        }
    }

    void operator()(Types::J2KPictureComponent const& component)
    {
        Children const children(document_, requiredType("j2kPictureComponentType != nullptr", "J2KComponentSizing"));
        children.append(L"Ssiz", component.sSizi());
        children.append(L"XRSiz", component.xRSizi());
        children.append(L"YRSiz", component.yRSizi());
    }

    // Collections and references

    void operator()(Types::Collection const& items)
    {
        // definition_ is null for an item of a collection, so a collection inside a collection is
        // rejected here.
        auto const* const list = dynamic_cast<MetaMetadata::MetaCollectionElement const*>(definition_);
        QUORVEL_ENFORCE(InvalidElement, list, "metaCollectionElement != nullptr",
            "CollectionElement type is not found in the dictionary.");
        // Owned sets stand right under the property, with no element around each of them. They get
        // a null item type, as the overload for strong references does not ask for one.
        if (list->dataSubType() == Types::Identifiers::StrongReference) {
            for (std::uint32_t i = 0; i < items.size(); ++i)
                ValueWriter(sets_, nullptr).write(items.at(i));
        } else if (list->dataSubType() != Types::Identifiers::WeakReference || items.size() > 0) {
            // An empty list of weak references does not get here, so its type may be missing from
            // the dictionary. Other empty collections add no children but still need their type.
            writeItemElements(items);
        }
    }

    void operator()(Types::StrongReference const& reference) { sets_.write(targetOf(reference, L"StrongReference")); }

    void operator()(Types::WeakReference const& reference)
    {
        // The reference is shown as the target's own identifier, written in the form that its
        // class has. The target must therefore be in the partition and have a UniqueID with a
        // value.
        Metadata::SimpleElement const* const uniqueID = lookupUniqueIDElement(targetOf(reference, L"WeakReference"));
        QUORVEL_ENFORCE(InvalidElement, uniqueID && !uniqueID->empty(),
            "uniqueIDElement != nullptr && uniqueIDElement -> value () != nullptr",
            "Metadata set referenced by WeakReference element doesn't have UniqueID element.");
        writeValue(*uniqueID->value(), *uniqueID->metaElement(), sets_);
    }

private:
    void writeItemElements(Types::Collection const& items)
    {
        // Two types are needed: that of the collection gives the namespace of the children, and
        // the item type, found through BaseType, gives their tag name.
        Type const& collectionType = requiredType("collectionType != nullptr", "Collection");
        Type const* const itemType = typeNamedBy(collectionType, L"BaseType");
        QUORVEL_ENFORCE(InvalidElement, itemType, "collectionItemType != nullptr",
            "Collection item type is not registered in the dictionary.");
        Children const children(document_, collectionType);
        wchar_t const* const itemName = itemType->getProperty(L"XMLTagName");
        for (std::uint32_t i = 0; i < items.size(); ++i) {
            children.start(itemName);
            // The item type goes along so that a number in the list can still be written by its
            // enumeration name.
            ValueWriter(sets_, itemType).write(items.at(i));
            children.end();
        }
    }

    Metadata::MetadataSet const& targetOf(Types::Reference const& reference, std::wstring_view kind) const
    {
        auto const* const target = sets_.metadata().findFirst(Metadata::MetadataULs::instanceUID(), reference.uuid());
        QUORVEL_ENFORCE(KeyNotFound, target, "!metadataSets.empty ()",
            L"Failed to locate " + std::wstring(kind) + L" referenced MetadataSet '" + reference.toString() + L"'.");
        return *target;
    }

    /// Returns the type whose label is that property of the entry, or null.
    Type const* typeNamedBy(PropertyMap const& entry, wchar_t const* property) const
    {
        wchar_t const* label = nullptr;
        // The property holds a label as text. A missing property and a label that the dictionary
        // lacks both end in null, and callers cannot tell the two apart.
        if (!entry.getOptionalProperty(property, label))
            return nullptr;
        KLV::Key const key(label, Types::DOTTED_HEXADECIMAL_REPRESENTATION);
        return sets_.metadata().partitionDictionary()->dictionary()->find(key);
    }

    // A property looks its type up in the dictionary at each call, while an item uses the type
    // that its collection passed on.
    Type const* type() const { return definition_ ? typeNamedBy(*definition_, L"Type") : itemType_; }

    // The arguments take no part in the lookup; they serve the error text, and the type comes from
    // type().
    Type const& requiredType(char const* check, char const* name) const
    {
        Type const* const found = type();
        QUORVEL_ENFORCE(
            InvalidElement, found, check, (std::string(name) + " type is not registered in the dictionary.").c_str());
        return *found;
    }

    void setText(std::wstring const& text) { document_.setTextValue(text.c_str()); }

    void setText(XMLText const& text)
    {
        // Escaped text is marked with an attribute, so that a reader can tell it from text that
        // merely looks escaped.
        setText(wideOf(text.text));
        if (text.isEscaped)
            document_.appendAttribute(L"escaped", REG_URI, REG_PREFIX, L"true");
    }

    void setUnits(ByteView bytes)
    {
        std::u16string const units = unitsOf(bytes);
        // The text ends at the first zero unit, and what follows is dropped. If there is none,
        // find gives npos and substr keeps the whole string.
        setText(textOfUnits(units.substr(0, units.find(u'\0'))));
    }

    SetWriter& sets_;
    XMLDocumentSerializer& document_;
    // Set for the value of a property and null for an item of a collection; type() and the
    // Collection overload depend on the difference.
    MetaElement const* definition_ = nullptr;
    Type const* itemType_;
};

} // namespace

void writeValue(Types::BaseType const& value, MetaElement const& definition, SetWriter& sets)
{
    ValueWriter(sets, definition).write(value);
}

} // namespace Quorvel::XMLBuilder::RegXML
