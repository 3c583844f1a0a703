#include "Reports.h"
#include "Text.h"

#include <Quorvel/Metadata/MetadataKeys.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Types/Collection.h>
#include <Quorvel/Types/Reference.h>

#include <iostream>
#include <set>

using namespace Quorvel;
using namespace Quorvel::Metadata;

namespace {

/// A damaged file may nest its sets without end. Those below this depth start a tree of their own.
constexpr std::size_t MAXIMUM_DEPTH = 32;

class Tree {
public:
    explicit Tree(PartitionMetadata const& metadata) : metadata_(metadata) {}

    /// Prints the set with all that it owns, and returns false when it was printed before.
    bool printSet(MetadataSet const& set, std::string const& title, std::size_t depth)
    {
        if (depth > MAXIMUM_DEPTH || !printed_.insert(&set).second)
            return false;
        std::cout << std::string(2 * depth, ' ') << title << nameOf(set) << '\n';
        for (auto const& [label, element] : set)
            if (!element->empty())
                printValue(*element->value(), nameOf(*element) + ": ", depth + 1);
        for (auto element = set.invalidBegin(); element != set.invalidEnd(); ++element)
            if (!(*element)->empty())
                printValue(*(*element)->value(), nameOf(**element) + ": ", depth + 1);
        return true;
    }

private:
    /// Prints a line for each item of a collection, and in place of a strong reference the set that it names.
    void printValue(Types::BaseType const& value, std::string const& title, std::size_t depth)
    {
        if (auto const* const items = dynamic_cast<Types::Collection const*>(&value); items && items->size() > 0) {
            for (std::uint32_t i = 0; i < items->size(); ++i)
                printValue(items->at(i), title, depth);
            return;
        }
        auto const* const reference = dynamic_cast<Types::StrongReference const*>(&value);
        auto const* const owned =
            reference ? metadata_.findFirst(MetadataULs::instanceUID(), reference->uuid()) : nullptr;
        if (!owned || !printSet(*owned, title, depth))
            std::cout << std::string(2 * depth, ' ') << title << toText(&value) << '\n';
    }

    PartitionMetadata const& metadata_;
    std::set<MetadataSet const*> printed_;
};

} // namespace

void printMetadata(PartitionMetadata const& metadata)
{
    Tree tree(metadata);
    for (MetadataSet const* const preface : metadata.find(MetadataKeys::preface()))
        tree.printSet(*preface, "", 0);
    for (auto const& [key, set] : metadata)
        tree.printSet(*set, "Not below the Preface: ", 0);
    for (auto set = metadata.darkBegin(); set != metadata.darkEnd(); ++set)
        std::cout << "Dark set " << hexadecimal((*set)->key()) << " of " << (*set)->value()->size() << " bytes\n";
}
