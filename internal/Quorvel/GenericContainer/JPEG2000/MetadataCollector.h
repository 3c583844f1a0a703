#pragma once

#include <Quorvel/GenericContainer/JPEG2000/Codestream.h>
#include <Quorvel/GenericContainer/JPEG2000/Wrapping.h>
#include <Quorvel/GenericContainer/MetadataBuilder.h>

namespace Quorvel::GenericContainer::JPEG2000 {

/// Describes a JPEG 2000 stream by its first codestream, with a picture descriptor and its JPEG 2000 sub-descriptor.
class MetadataCollector : public MetadataBuilder {
public:
    MetadataCollector(Setup const& setup, Wrapping const& wrapping, JPEG2000EssenceAnalyzer::ColorSpace colorSpace);

    /// Counts an edit unit of that many codestreams, the first of which `info` describes. Throws InvalidFormat when no
    /// descriptor can hold the values of the first edit unit.
    void processFrame(Templates::Rational<int> const& editRate, Info const& info, int codestreams);
    /// Returns the number of frames. Throws InvalidFormat when the last one lacks its second field.
    long long currentSampleCount() const override;

private:
    Metadata::Structural::GenericPictureEssenceDescriptor& createPictureDescriptor(Info const& info);

    Wrapping wrapping_;
    JPEG2000EssenceAnalyzer::ColorSpace colorSpace_;
};

} // namespace Quorvel::GenericContainer::JPEG2000
