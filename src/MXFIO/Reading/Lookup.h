#pragma once

#include <Quorvel/MXFIO/Reader.h>
#include <Quorvel/Utils/SourcePositionScopeGuard.h>

#include <utility>

namespace Quorvel::MXFIO {

/// This guards a scope that looks something up in a file. While it lives, the reader does not wait for a source that
/// grows. When it ends, the source returns to where it stood.
class Lookup {
public:
    explicit Lookup(Reader& reader)
        : reader_(reader),
          position_(reader.source()),
          previous_(std::exchange(reader.activeKLVReader_, &reader.availableDataReader_))
    {
    }
    ~Lookup() { reader_.activeKLVReader_ = previous_; }

private:
    Reader& reader_;
    Utils::SourcePositionScopeGuard position_;
    KLV::Reader* previous_;
};

} // namespace Quorvel::MXFIO
