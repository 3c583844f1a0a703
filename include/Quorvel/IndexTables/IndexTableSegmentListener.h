#pragma once

namespace Quorvel::KLV {
class Value;
}

namespace Quorvel::Types {
class LocalTag;
}

namespace Quorvel::IndexTables {

/// A host implements this to see the items of an index table segment while it is read.
class IndexTableSegmentListener {
public:
    virtual ~IndexTableSegmentListener() = default;

    /// The segment calls this before it interprets an item. Bytes that are read from the value are lost to the segment.
    virtual void localItem(Types::LocalTag const& tag, KLV::Value& value) = 0;
};

} // namespace Quorvel::IndexTables
