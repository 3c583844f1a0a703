#include "Contents.h"
#include "Names.h"
#include "Reports.h"
#include "Text.h"

#include <Quorvel/Metadata/MetadataKeys.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Types/Collection.h>
#include <Quorvel/Types/OpaqueValues.h>
#include <Quorvel/Types/Reference.h>

#include <algorithm>
#include <cstdio>
#include <set>

using namespace Quorvel;
using namespace Quorvel::Metadata;

namespace {

constexpr std::size_t VALUES = 46; // the column in which they start

/// The references to sets that the property owns; none when it has other values.
std::vector<Types::StrongReference const*> ownedSets(Element const& element)
{
    std::vector<Types::StrongReference const*> references;
    auto const add = [&references](Types::BaseType const* value) {
        if (auto const* const reference = dynamic_cast<Types::StrongReference const*>(value))
            references.push_back(reference);
    };
    add(element.value());
    if (auto const* const list = dynamic_cast<Types::Collection const*>(element.value()))
        for (std::uint32_t i = 0; i < list->size(); ++i)
            add(&list->at(i));
    return references;
}

class Tree {
public:
    explicit Tree(PartitionMetadata const& metadata) : metadata_(metadata) {}

    /// Prints the set and all that are below it, unless that was done before.
    void print(MetadataSet const& root)
    {
        if (printed_.count(&root) != 0)
            return;
        waiting_.push_back({&root, 0, nameOf(root.key())});
        while (!waiting_.empty()) {
            Branch const branch = waiting_.back();
            waiting_.pop_back();
            bool const isNew = printed_.insert(branch.set).second;
            std::printf("%s%s\n", indented(branch.depth, branch.title).c_str(), isNew ? "" : " (see above)");
            if (isNew)
                printProperties(branch);
        }
    }

private:
    struct Branch {
        MetadataSet const* set;
        std::size_t depth;
        std::string title;
    };

    /// Broken files may nest their sets without end, for which no line has room.
    static std::string indented(std::size_t depth, std::string const& text)
    {
        return std::string(2 * std::min<std::size_t>(depth, 15), ' ') + text;
    }

    void printProperties(Branch const& branch)
    {
        std::size_t const firstChild = waiting_.size();
        for (auto const& [label, element] : *branch.set)
            if (!element->empty())
                printProperty(*element, branch.depth + 1);
        for (auto element = branch.set->invalidBegin(); element != branch.set->invalidEnd(); ++element)
            printProperty(**element, branch.depth + 1);
        std::reverse(waiting_.begin() + firstChild, waiting_.end());
    }

    void printProperty(Element const& element, std::size_t depth)
    {
        std::string const name = nameOf(element);
        auto const references = ownedSets(element);
        if (references.empty())
            printRow(indented(depth, name), VALUES, toText(element.value()));
        for (Types::StrongReference const* const reference : references) {
            auto const sets = metadata_.find(MetadataULs::instanceUID(), reference->uuid());
            if (sets.empty())
                printRow(indented(depth, name), VALUES, "missing set " + toText(&reference->uuid()));
            else
                waiting_.push_back({sets.front(), depth, name + ": " + nameOf(sets.front()->key())});
        }
    }

    PartitionMetadata const& metadata_;
    std::set<MetadataSet const*> printed_;
    std::vector<Branch> waiting_; // the next one last
};

void printSets(PartitionMetadata const& metadata)
{
    Tree tree(metadata);
    for (MetadataSet const* const preface : metadata.find(MetadataKeys::preface()))
        tree.print(*preface);
    for (auto const& [key, set] : metadata)
        if (std::vector<MetadataSet*> parents; metadata.parentSets(set.get(), parents) == 0)
            tree.print(*set);
    for (auto const& [key, set] : metadata) // now only those that own each other
        tree.print(*set);
    for (auto set = metadata.darkBegin(); set != metadata.darkEnd(); ++set) {
        Types::Unknown const value((*set)->value()->data(), (*set)->value()->size());
        printRow(nameOf((*set)->key()), VALUES, toText(&value));
    }
}

} // namespace

void printMetadata(DataIO::RandomAccessDataSource& source)
{
    Contents const contents = readContents(source);
    if (contents.metadata)
        printSets(*contents.metadata);
    printFaults(contents);
}
