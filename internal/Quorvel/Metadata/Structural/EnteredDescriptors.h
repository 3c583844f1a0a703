#pragma once

#include <Quorvel/Metadata/NestingLimit.h>

#include <unordered_set>

namespace Quorvel::Metadata::Structural {

class MultipleDescriptor;

/// The descriptors that a search has entered. A file may nest them in circles, or without end.
class EnteredDescriptors {
public:
    /// False for one that the search must not enter.
    bool enter(MultipleDescriptor const& descriptor)
    {
        return entered_.size() < NESTING_LIMIT && entered_.insert(&descriptor).second;
    }

private:
    std::unordered_set<MultipleDescriptor const*> entered_;
};

} // namespace Quorvel::Metadata::Structural
