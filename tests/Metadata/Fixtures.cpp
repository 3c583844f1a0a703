/*
 * Builds the small dictionary and the metadata that the tests share, and turns listener events
 * into text. The dictionary is filled from the bottom up: properties first, then the classes that
 * list them, then local tags. The Recorder's handlers append to one log through the printing
 * helpers here, which shorten labels and values to their last byte, and heard() hands the log out
 * and empties it.
 */
#include "Fixtures.h"

#include <Quorvel/MetaMetadata/MetaElements.h>
#include <Quorvel/Metadata/DMS1/DMS1MetadataULs.h>
#include <Quorvel/Metadata/MetadataKeys.h>
#include <Quorvel/Metadata/MetadataULs.h>

namespace Quorvel::Metadata {

namespace {

using namespace MetaMetadata;
namespace Type = Types::Identifiers;

void addClass(Dictionary& dictionary, KLV::Key const& key, std::initializer_list<Types::UniversalLabel> labels)
{
    MetaMetadataSet set(key);
    for (auto const& label : labels) {
        // Only COUNT is required. No attribute gets the property RequiresSemanticsValidation, and
        // a completeness test relies on openElements failing for that reason.
        auto const status = label == COUNT ? AttributeRequiredStatus::REQUIRED : AttributeRequiredStatus::OPTIONAL;
        // The result of findMetaElement is dereferenced, so the label must have been added to the
        // dictionary before.
        set.addMetaAttribute(Templates::SharedPtr<MetaAttribute>(
            new MetaAttribute(*dictionary.findMetaElement(label), status, nullptr, nullptr)));
    }
    dictionary.add(key, set);
}

// Gives 0 when there is no definition for the element, so real labels should not end in 0.
int nameOf(MetaElement const* metaElement) { return metaElement ? metaElement->universalLabel()[15] : 0; }

// Numbers are stored with the high byte first, so a UInt32 of 5 gives 5, and 261 would give 5 as
// well. The value needs at least one byte.
int lastByteOf(Types::SimpleDataType const& value) { return value.rawBuffer()[value.serializedSize() - 1]; }

std::ostream& operator<<(std::ostream& out, Types::BaseType const& value)
{
    if (auto const* const simple = dynamic_cast<Types::SimpleDataType const*>(&value))
        return out << lastByteOf(*simple);
    // A value that is neither simple nor a collection ends in std::bad_cast. The items of a
    // collection have to be simple; 8 and 7 are printed as {8 7}.
    auto const& collection = dynamic_cast<Types::Collection const&>(value);
    out << '{';
    for (std::uint32_t i = 0; i < collection.size(); ++i)
        out << (i ? " " : "") << lastByteOf(collection.at(i));
    return out << '}';
}

} // namespace

Templates::SharedPtr<Dictionary> smallDictionary()
{
    Templates::SharedPtr<Dictionary> dictionary(new Dictionary);
    // Takes the element by value and copies it with its own type, so that a MetaCollection stays
    // one in the dictionary. The name is set before that copy is made; it is the one quoted in
    // failures such as "Value 'Count'".
    auto const add = [&](auto element, wchar_t const* name) {
        element.addProperty(L"name", name);
        auto const label = element.universalLabel();
        dictionary->add(label, std::make_unique<decltype(element)>(element));
    };
    add(MetaSimpleElement(MetadataULs::instanceUID(), Type::UUID), L"InstanceUID");
    add(MetaSimpleElement(COUNT, Type::UInt32), L"Count");
    add(MetaCollection(NUMBERS, {1, 2}, Type::Array, Type::UInt32), L"Numbers");
    add(MetaCollection(SCHEMES, {}, Type::Batch, Type::UL), L"Schemes");
    add(MetaReferenceElement(CHILD, {key(2)}, Type::StrongReference), L"Child");
    add(MetaReferenceCollection(CHILDREN, {}, {key(2)}, Type::Array, Type::StrongReference), L"Children");
    add(MetaReferenceCollection(FRIENDS, {1, 9}, {key(1)}, Type::Batch, Type::WeakReference), L"Friends");
    add(MetaReferenceCollection(MetadataULs::packages(), {}, {}, Type::Batch, Type::StrongReference), L"Packages");
    add(MetaSimpleElement(DMS1::DMS1MetadataULs::extendedClipID(), Type::UMID64), L"ExtendedClipID");
    add(MetaSimpleElement(MISPLACED, Type::UInt32), L"Misplaced");
    add(MetaSimpleElement(EXPERIMENTAL, Type::UInt32), L"Experimental");
    add(MetaSimpleElement(NAME, Type::UTF16CharString), L"Name");
    add(MetaSimpleElement(CODING, Type::J2KCodingStyleDefault), L"Coding");
    // The list is evaluated before the loop variable hides the function of the same name, so
    // key(1) still calls the function. MISPLACED must stay out of the labels below to remain a
    // known property without a class.
    for (KLV::Key const& key : {key(1), MetadataKeys::preface()})
        addClass(*dictionary, key,
            {MetadataULs::instanceUID(), COUNT, NUMBERS, SCHEMES, CHILD, CHILDREN, FRIENDS, EXPERIMENTAL, NAME, CODING,
                MetadataULs::packages(), DMS1::DMS1MetadataULs::extendedClipID()});
    addClass(*dictionary, key(2), {MetadataULs::instanceUID()});
    dictionary->add(tag(1), COUNT);
    dictionary->add(Types::LocalTag(L"19.01", Types::DOTTED_HEXADECIMAL_REPRESENTATION), MetadataULs::packages());
    return dictionary;
}

std::unique_ptr<PartitionMetadata> newMetadata()
{
    // Each call makes a new dictionary and a new primer pack, so tests do not share state.
    return std::make_unique<PartitionMetadata>(
        std::make_unique<PartitionDictionary>(smallDictionary(), std::make_unique<Packs::PrimerPack>()));
}

std::string Recorder::heard()
{
    std::string const heard = log_.str();
    log_.str("");
    return heard;
}

// Converted to int because a byte would be printed as a character.
void Recorder::createdMetadataSet(MetadataSet* set) { log_ << "created" << int{set->key()[15]} << ' '; }

void Recorder::removedMetadataSet(MetadataSet* set) { log_ << "removed" << int{set->key()[15]} << ' '; }

void Recorder::addedElement(MetadataSet&, MetaElement const* metaElement, Element&, Types::BaseType const& value)
{
    log_ << nameOf(metaElement) << '+' << value << ' ';
}

void Recorder::updatedElement(MetadataSet&, MetaElement const* metaElement, Element&,
    Types::SimpleDataType const& oldValue, Types::SimpleDataType const& newValue)
{
    log_ << nameOf(metaElement) << ':' << oldValue << '>' << newValue << ' ';
}

void Recorder::updatedElement(MetadataSet&, MetaElement const* metaElement, Element&,
    Types::Collection const& oldCollection, Types::Collection const& newCollection)
{
    log_ << nameOf(metaElement) << ':' << oldCollection << '>' << newCollection << ' ';
}

void Recorder::updatedElementCollection(MetadataSet&, MetaElement const* metaElement, Element&,
    Types::Collection const& collection, unsigned int index, Types::BaseType const* item)
{
    log_ << nameOf(metaElement) << ':' << collection << '[' << index << ']';
    // A null item means a removal, written as "2:{8 7}[1]- "; an insertion ends with the new item,
    // as in "2:{7}[0]+8 ".
    item ? log_ << '+' << *item << ' ' : log_ << "- ";
}

void Recorder::removedElement(MetadataSet&, MetaElement const* metaElement, Element&, Types::BaseType const& oldValue)
{
    log_ << nameOf(metaElement) << '-' << oldValue << ' ';
}

} // namespace Quorvel::Metadata
