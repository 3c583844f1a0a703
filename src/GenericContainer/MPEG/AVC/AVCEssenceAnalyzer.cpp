/*
 * Passes the calls of the host on to the implementation, mostly by storing values in its options.
 * The implementation reads these options while it works, so a setting takes effect at its next use
 * and does not alter units that were already read. Settings that go into the metadata collector
 * are copied when it is made, and have to be in place by then. Only wrappingScheme checks its
 * argument.
 */
#include <Quorvel/GenericContainer/MPEG/AVC/AVCEssenceAnalyzer.h>

#include "AVCEssenceAnalyzerImpl.h"
#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/MPEG/Mapping.h>

namespace Quorvel::GenericContainer::MPEG::AVC {

// Options that are not named here keep their defaults, such as the byte stream as the wrapping
// kind.
AVCEssenceAnalyzer::AVCEssenceAnalyzer(
    Templates::SharedPtr<DataIO::SliceSource> source, unsigned char streamId, bool useAVCSubDescriptor)
    : AnalyzerFacade(std::in_place_type<Impl>, source,
          Impl::Options{.streamId = streamId, .useAVCSubDescriptor = useAVCSubDescriptor})
{
}

unsigned char AVCEssenceAnalyzer::itemTypeIdentifier() const
{
    WrappingKind const kind = impl<Impl>().options.wrappingKind;
    bool const multiplex = kind == ProgramStream || kind == TransportStream;
    // A program or transport stream counts as data only when it is clip-wrapped; with frame
    // wrapping it is still a picture item.
    return multiplex && impl().wrappingScheme() == WrappingSchemes::CLIP ? ItemType::GC_DATA : ItemType::GC_PICTURE;
}

unsigned char AVCEssenceAnalyzer::essenceElementType() const { return elementTypeOf(impl().wrappingScheme()); }

void AVCEssenceAnalyzer::rp2027_2007_Constraints(bool enforce, bool forceRP2027SampledHeight)
{
    impl<Impl>().options.rp2027 = enforce;
    impl<Impl>().options.forceRP2027SampledHeight = forceRP2027SampledHeight;
}

bool AVCEssenceAnalyzer::rp2027_2007_Constraints() const { return impl<Impl>().options.rp2027; }

void AVCEssenceAnalyzer::essenceContainerVersionNumber(unsigned char version)
{
    impl<Impl>().options.essenceContainerVersionNumber = version;
}

void AVCEssenceAnalyzer::wrappingScheme(unsigned char scheme)
{
    // The check comes first, so a rejected scheme leaves the current one in place.
    if (scheme != WrappingSchemes::FRAME && scheme != WrappingSchemes::CLIP)
        QUORVEL_THROW(NotImplemented, "Unsupported wrapping scheme for MPEG 4 Part 10 essence.");
    impl().wrappingScheme(scheme);
}

void AVCEssenceAnalyzer::wrappingKind(WrappingKind kind) { impl<Impl>().options.wrappingKind = kind; }

bool AVCEssenceAnalyzer::throttling() const { return impl<Impl>().options.throttling; }

void AVCEssenceAnalyzer::enableThrottling(bool enable) { impl<Impl>().options.throttling = enable; }

void AVCEssenceAnalyzer::throttlingJumpSize(unsigned long long byteCount)
{
    // The size matters only while throttling is on. With 0 there is no jump, unless the RP 2027
    // constraints are on too: then splitOptions stores a size of its own once the class is known,
    // and the getter returns that one.
    impl<Impl>().options.throttlingJumpSize = byteCount;
}

unsigned long long AVCEssenceAnalyzer::throttlingJumpSize() const { return impl<Impl>().options.throttlingJumpSize; }

// Even when this is set, sequence headers are decoded again for as long as the frame rate is 0.
void AVCEssenceAnalyzer::processParameterSetsOnce(bool once) { impl<Impl>().options.processParameterSetsOnce = once; }

bool AVCEssenceAnalyzer::processParameterSetsOnce() const { return impl<Impl>().options.processParameterSetsOnce; }

void AVCEssenceAnalyzer::stripMultipleSPSPPSHeaderData(bool strip)
{
    impl<Impl>().options.stripMultipleSPSPPSHeaderData = strip;
}

void AVCEssenceAnalyzer::checkForParameterSetsPresenceAtIFrames(bool check)
{
    impl<Impl>().options.checkForParameterSetsPresenceAtIFrames = check;
}

bool AVCEssenceAnalyzer::checkForParameterSetsPresenceAtIFrames() const
{
    return impl<Impl>().options.checkForParameterSetsPresenceAtIFrames;
}

void AVCEssenceAnalyzer::applicationSignalledRGBADescriptor(bool rgba)
{
    impl<Impl>().options.applicationSignalledRGBADescriptor = rgba;
}

bool AVCEssenceAnalyzer::applicationSignalledRGBADescriptor() const
{
    return impl<Impl>().options.applicationSignalledRGBADescriptor;
}

} // namespace Quorvel::GenericContainer::MPEG::AVC
