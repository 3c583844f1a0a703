#pragma once

#include <Quorvel/GenericContainer/SystemGenerator.h>
#include <Quorvel/GenericContainer/SystemItemMetadataProvider.h>
#include <Quorvel/GenericContainer/Timecode12M.h>
#include <Quorvel/Templates/SharedPtr.h>

#include <vector>

namespace Quorvel::GenericContainer::SystemScheme1 {

/// Makes a system element of System Scheme 1 (SMPTE ST 394) for each content package: a frame count, an array of
/// timecodes, and the host's metadata if there is a provider for it. An element has at most 9192 bytes.
class SystemScheme1Generator : public SystemGenerator {
public:
    /// Each element gets one timecode from the provider, unless `frameCount` has queued some. Throws InvalidValue when
    /// there is no such provider. The metadata provider may be empty.
    SystemScheme1Generator(Templates::SharedPtr<TimeCodeProvider> timeCodeProvider,
        Templates::SharedPtr<SystemItemMetadataProvider> metadataProvider);
    /// Each element gets only the timecodes that `frameCount` has queued, which count up from `start`. While none are
    /// queued the generator is done, but a container goes on with its essence, and gets elements without timecodes.
    SystemScheme1Generator(Utils::TimeCode start, Templates::SharedPtr<SystemItemMetadataProvider> metadataProvider);

    /// Queues that many more timecodes for the next element. Throws InvalidValue when it would have more than 1144.
    void frameCount(unsigned int count);
    using SystemGenerator::currentTimeCode;
    virtual void currentTimeCode(Utils::TimeCode const& timecode);

    void maximumToSkip(unsigned long long /*byteCount*/) override {}
    unsigned long long maximumToSkip() const override { return 0; }
    unsigned char itemTypeIdentifier() const override;

    bool preload() override { return true; }
    /// Throws InvalidValue for metadata that is shorter than its tag, or that does not fit into the element.
    bool nextEditUnit(EditUnit& unit) override;
    bool done() override { return queue_.empty() && !timeCodeProvider_; }

private:
    Templates::SharedPtr<TimeCodeProvider> timeCodeProvider_;
    Templates::SharedPtr<SystemItemMetadataProvider> metadataProvider_;
    std::vector<Timecode12M> queue_;
};

} // namespace Quorvel::GenericContainer::SystemScheme1
