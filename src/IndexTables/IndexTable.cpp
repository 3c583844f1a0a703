#include <Quorvel/IndexTables/IndexTable.h>

#include <algorithm>
#include <iterator>
#include <utility>

namespace Quorvel::IndexTables {

void IndexTable::add(std::unique_ptr<IndexTableSegment> segment, bool allowDuplicates)
{
    if (segment->bodySID().value() != bodySID_)
        QUORVEL_THROW(InvalidID, "Trying to load a IndexTable segment into a IndexTable with different bodySIDs");
    if (segment->indexSID() && segment->indexSID()->value() != indexSID_)
        QUORVEL_THROW(InvalidID, "Trying to load a IndexTable segment into a IndexTable with different indexSIDs");

    long long const start = segment->indexStartPosition().value();
    auto const [first, last] = segments_.equal_range(start);
    auto const isDuplicate = [&](auto const& held) { return held.second->indexDuration() == segment->indexDuration(); };
    if (allowDuplicates || std::none_of(first, last, isDuplicate))
        segments_.emplace(start, std::move(segment));
}

IndexTableSegment const* IndexTable::find(long long editUnit) const
{
    for (auto held = std::make_reverse_iterator(segments_.upper_bound(editUnit)); held != segments_.rend(); ++held) {
        long long const duration = held->second->indexDuration().value();
        if (duration == 0 || editUnit < Templates::Int128{held->first} + duration)
            return held->second.get();
    }
    return nullptr;
}

} // namespace Quorvel::IndexTables
