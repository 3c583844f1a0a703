/*
 * Goes through a document ahead of the import and finds the InstanceUIDs that must not be renewed.
 * Each element can add to two lists: the InstanceUIDs of sets and links, and bytes that may
 * contain such an InstanceUID without being marked as a link. The second list is then searched for
 * the first, since renewing an InstanceUID that occurs there would break the connection. On the
 * way, dark data also reserves its local tags, which has to happen before the import generates new
 * ones.
 */
#include "Survey.h"

#include "DarkData.h"
#include "ValueReader.h"

#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/MetaMetadata/MetaElements.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/XMLBuilder/Vocabulary.h>
#include <Quorvel/XMLUtils/Traversal.h>

#include <xercesc/dom/DOM.hpp>

namespace Quorvel::XML2Partition {

using namespace XMLBuilder;
using xercesc::DOMElement;
using xercesc::DOMNode;

namespace {

constexpr std::size_t UUID_SIZE = 16;

/// Runs the action and ignores its refusal of malformed input. The survey also sees elements that the import skips, so
/// only the import itself may refuse the document.
template <typename Action>
void unlessMalformed(Action action)
{
    try {
        action();
    } catch (Exceptions::BadAlloc const&) {
        // Lack of memory says nothing about the input, so it must not end in the general handler
        // below.
        throw;
    } catch (Exceptions::BaseException const&) {
    }
}

class Survey {
public:
    Survey(DictionaryIndex const& index, Metadata::PartitionMetadata& metadata) : index_(index), metadata_(metadata) {}

    void look(DOMElement const& element)
    {
        // The walk begins below the root, so each element seen here has a parent.
        DOMNode const& parent = *element.getParentNode();
        if (element.hasAttributes())
            lookAtAttributes(element);
        // The order follows the import. An element in the floating container is dark if no class
        // has its name, but one in an extension container is dark only after the search for a
        // property has failed.
        if (hasName(parent, Names::FLOATING_CONTAINER) && !index_.findClass(element))
            lookAtDark<DarkSet>(element);
        else if (auto const* const definition = index_.findProperty(element))
            lookAtProperty(*definition, element);
        else if (hasName(parent, Names::EXTENSION_CONTAINER))
            lookAtDark<DarkProperty>(element);
    }

    ReferenceMap identitiesThatStay() const
    {
        ReferenceMap staying;
        // Without such bytes no InstanceUID can occur in them, which saves parsing the texts.
        if (fixedBytes_.empty())
            return staying;
        Candidates candidates = this->candidates();
        for (std::string_view const bytes : fixedBytes_) {
            // The position of a UUID within dark data is unknown, so each offset is tried. With 20
            // bytes these are 0 to 4, and with fewer than 16 there is none. Adding on the left
            // avoids an unsigned difference that would wrap for short data.
            for (std::size_t at = 0; at + UUID_SIZE <= bytes.size(); ++at) {
                auto const found = candidates.find(bytes.substr(at, UUID_SIZE));
                if (found == candidates.end())
                    continue;
                Types::UUID const identity(reinterpret_cast<std::uint8_t const*>(found->first.data()));
                // If a set in the target metadata has this InstanceUID already, keeping it would
                // give two sets the same one, so it is left to be renewed.
                if (!metadata_.findFirst(Metadata::MetadataULs::instanceUID(), identity))
                    for (std::u16string const* const text : found->second)
                        staying.try_emplace(*text, identity);
                // The decision is made, and finding the same bytes again would not change it.
                candidates.erase(found);
            }
        }
        return staying;
    }

private:
    // Together with std::equal_to<>, this lets find take a string_view, so the search makes no
    // string for each offset.
    struct Hash : std::hash<std::string_view> {
        using is_transparent = void;
    };
    /// Holds the texts that stand for InstanceUIDs, by the bytes of these.
    using Candidates = std::unordered_map<std::string, std::vector<std::u16string const*>, Hash, std::equal_to<>>;

    static std::string stringOf(ByteView bytes) { return {bytes.begin(), bytes.end()}; }

    void lookAtAttributes(DOMElement const& element)
    {
        if (auto const instanceUID = index_.findIdentifier(element, Names::INSTANCE_UID))
            identities_.push_back(*instanceUID);
        // The import stores this value as it is written, so it belongs to the fixed bytes and not
        // to the identities.
        if (auto const generationUID = index_.findIdentifier(element, Names::GENERATION_UID))
            addUUIDValue(*generationUID);
        if (auto target = isLink(element) ? targetOf(element) : std::nullopt)
            identities_.push_back(std::move(*target));
    }

    void lookAtProperty(MetaMetadata::MetaElement const& definition, DOMElement const& element)
    {
        auto const* const list = dynamic_cast<MetaMetadata::MetaCollectionElement const*>(&definition);
        // This must be tested before the data type. As a plain UUID value, an InstanceUID would be
        // found in its own bytes and would always stay.
        if (definition.universalLabel() == Metadata::MetadataULs::instanceUID()) {
            unlessMalformed([&] { identities_.push_back(instanceUIDIn(element)); });
        } else if (definition.dataType() == Types::Identifiers::UUID) {
            addUUIDValue(textOf(element));
        } else if (list && list->dataSubType() == Types::Identifiers::UUID) {
            for (auto const* item = element.getFirstElementChild(); item; item = item->getNextElementSibling())
                addUUIDValue(textOf(*item));
        }
    }

    template <typename Dark>
    void lookAtDark(DOMElement const& element)
    {
        // Dark data that cannot be parsed adds no bytes to the search.
        unlessMalformed([&] {
            Dark const dark(element);
            dark.reserveTags(*metadata_.partitionDictionary());
            fixedBytes_.push_back(stringOf(dark.bytes()));
        });
    }

    void addUUIDValue(std::u16string const& text)
    {
        unlessMalformed([&] { fixedBytes_.push_back(stringOf(bytesOf(readUUID(text)))); });
    }

    Candidates candidates() const
    {
        Candidates byBytes(identities_.size());
        // The candidates point to the texts in identities_, which must not grow while they are in
        // use. That holds because the walk is over by then. A text that is no UUID is left out.
        for (std::u16string const& text : identities_)
            unlessMalformed([&] { byBytes[stringOf(bytesOf(readUUID(text)))].push_back(&text); });
        return byBytes;
    }

    DictionaryIndex const& index_;
    Metadata::PartitionMetadata& metadata_;
    std::vector<std::u16string> identities_; // These are the InstanceUIDs of sets and the targets of links.
    std::vector<std::string> fixedBytes_;    // These are the dark data and the UUID values.
};

} // namespace

ReferenceMap survey(DOMElement const& root, DictionaryIndex const& index, Metadata::PartitionMetadata& metadata)
{
    Survey survey(index, metadata);
    for (DOMNode const* node = root.getFirstChild(); node; node = XMLUtils::nextBelow(root, *node))
        if (node->getNodeType() == DOMNode::ELEMENT_NODE)
            survey.look(static_cast<DOMElement const&>(*node));
    return survey.identitiesThatStay();
}

} // namespace Quorvel::XML2Partition
