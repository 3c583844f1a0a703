#pragma once

#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/MXFIO/FutureUpdater.h>

#include <utility>

namespace Quorvel::GenericContainer::ClipWrapper {

/// Replaces the key and the provisional length of a clip. It is ready from the end of the clip until it is used.
class KLVLengthUpdater final : public MXFIO::FutureUpdater {
public:
    QUORVEL_CLASS_ALLOCATION;

    void complete(std::unique_ptr<DataIO::Slice> keyAndLength) { keyAndLength_ = std::move(keyAndLength); }

    bool ready() const override { return keyAndLength_ != nullptr; }
    void update(unsigned long long position, unsigned long long& patchPosition, DataIO::Chain& chain) override
    {
        patchPosition = position;
        chain.push_back(std::move(keyAndLength_));
    }

private:
    std::unique_ptr<DataIO::Slice> keyAndLength_;
};

} // namespace Quorvel::GenericContainer::ClipWrapper
