/*
 * Writes one content package per call until the shortest element has ended and, if all essence is
 * to be multiplexed, until all analyzers are done too.
 */
#pragma once

#include "../BaseWorkerImpl.h"
#include "../UnitGuard.h"

#include <utility>

namespace Quorvel::GenericContainer::Multiplexer {

/// The source of a frame-wrapped container. Each unit that it hands out is one content package.
class FrameWorker_impl final : public BaseWorkerImpl {
public:
    explicit FrameWorker_impl(ContainerData data) : BaseWorkerImpl(std::move(data), IndexSegmentInfo::FRAME_WRAPPING) {}

    bool done() const override { return shortestElementHasEnded() && (!multiplexesAllEssence() || allAnalyzersDone()); }

    bool next(DataIO::Chain& output, bool& unitBoundary, Templates::SharedPtr<MXFIO::FutureUpdater>& updater,
        Templates::Rational<long long>& duration) override
    {
        UnitGuard const guard(failed_);
        if (done())
            return false;
        duration = writeContentPackage(output);
        // Each call writes a whole package, so its end is also the end of a unit.
        unitBoundary = true;
        // This drops an updater that the caller may have left from an earlier unit.
        updater.reset();
        return true;
    }

private:
    bool failed_ = false;
};

} // namespace Quorvel::GenericContainer::Multiplexer
