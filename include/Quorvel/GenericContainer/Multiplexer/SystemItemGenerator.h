#pragma once

#include <Quorvel/GenericContainer/PackageMetadataSetProvider.h>
#include <Quorvel/GenericContainer/SystemGenerator.h>
#include <Quorvel/GenericContainer/SystemMetadataPack.h>
#include <Quorvel/Templates/SharedPtr.h>

namespace Quorvel::GenericContainer::Multiplexer {

/// Makes the system item of SMPTE ST 385 for each content package: a system metadata pack with the timecode as its user
/// stamp, and a package metadata set. Without a provider for that set, which is then empty, an item has 97 bytes.
///
/// The label is the one that the multiplexer gets, which may always be `Wrappings::multipleWrapping()`.
class SystemItemGenerator : public SystemGenerator {
public:
    /// The timecode counts up from `start`, which may be a `Utils::TimeCodeExtended`. The packs carry `label`.
    SystemItemGenerator(Templates::Rational<int> const& packageRate, Utils::TimeCode const& start,
        Types::UniversalLabel const& label, Templates::SharedPtr<PackageMetadataSetProvider> metadataProvider = {});
    /// The timecodes come from the provider. Throws InvalidValue when there is none.
    SystemItemGenerator(Templates::Rational<int> const& packageRate,
        Templates::SharedPtr<TimeCodeProvider> timeCodeProvider, Types::UniversalLabel const& label,
        Templates::SharedPtr<PackageMetadataSetProvider> metadataProvider = {});

    using SystemGenerator::editRate;
    /// A timecode that counts up keeps its digits and takes the new rate; InvalidValue is thrown if they do not exist
    /// at that rate. The packs keep the rate that was given to the constructor.
    void editRate(Templates::Rational<int> const& rate) override;
    void maximumToSkip(unsigned long long byteCount) override { maximumToSkip_ = byteCount; }
    unsigned long long maximumToSkip() const override { return maximumToSkip_; }
    void setPreChargeDuration(Templates::Rational<int> const& seconds) override { preChargeDuration_ = seconds; }
    Templates::Rational<int> getPreChargeDuration() const override { return preChargeDuration_; }
    unsigned char itemTypeIdentifier() const override;

    /// Fetches the timecode of the next item.
    bool preload() override;
    bool nextEditUnit(EditUnit& unit) override;
    bool done() override { return false; }

private:
    void countUpFrom(Utils::TimeCode const& start);
    std::unique_ptr<DataIO::Slice> packageMetadataSet();

    SystemMetadataPack pack_;
    Templates::SharedPtr<TimeCodeProvider> timeCodeProvider_;
    bool ownsProvider_ = false;
    Templates::SharedPtr<PackageMetadataSetProvider> metadataProvider_;
    bool preloaded_ = false;
    unsigned long long maximumToSkip_ = 0;
    Templates::Rational<int> preChargeDuration_;
};

} // namespace Quorvel::GenericContainer::Multiplexer
