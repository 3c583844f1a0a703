/*
 * Passes the calls of the public DV analyzer on to its Impl, which the constructor builds in
 * place. The options are plain members of Impl that it reads while it parses, so a change affects
 * the channel frames that are read afterwards.
 */
#include <Quorvel/GenericContainer/DV/DVEssenceAnalyzer.h>

#include "DVEssenceAnalyzerImpl.h"

#include <Quorvel/GenericContainer/CodecHelpers.h>

#include <utility>

namespace Quorvel::GenericContainer::DV {

DVEssenceAnalyzer::DVEssenceAnalyzer(Templates::SharedPtr<DataIO::SliceSource> source, DVListener* listener)
    : AnalyzerFacade(std::in_place_type<Impl>, std::move(source), listener)
{
}

unsigned char DVEssenceAnalyzer::itemTypeIdentifier() const { return ItemType::GC_COMPOUND; }
unsigned char DVEssenceAnalyzer::essenceElementType() const { return impl().wrappingScheme(); }
void DVEssenceAnalyzer::wrappingScheme(std::uint8_t scheme) { impl().wrappingScheme(scheme); }

void DVEssenceAnalyzer::forceAspectRatio(Aspect_Ratio aspectRatio) { impl<Impl>().forcedAspectRatio = aspectRatio; }
// Returns the override, not the ratio that was found in the stream.
DVEssenceAnalyzer::Aspect_Ratio DVEssenceAnalyzer::aspect_ratio() const { return impl<Impl>().forcedAspectRatio; }

void DVEssenceAnalyzer::ignoreAudio(bool ignore) { impl<Impl>().ignoreAudio = ignore; }
void DVEssenceAnalyzer::markAudioAsInvalid(bool mark) { impl<Impl>().markAudioAsInvalid = mark; }
bool DVEssenceAnalyzer::markAudioAsInvalid() const { return impl<Impl>().markAudioAsInvalid; }
void DVEssenceAnalyzer::setSoundListener(DVSoundListener* listener) { impl<Impl>().soundListener = listener; }

unsigned int DVEssenceAnalyzer::audioPairCount() const
{
    // getExpectedNumberOfChannels throws for an unknown data rate, so that case is answered with 0
    // first.
    DVInfo const& info = impl<Impl>().info();
    return info.getDataRate() == DATA_RATE_UNKNOWN ? 0 : info.getExpectedNumberOfChannels();
}

bool DVEssenceAnalyzer::isAudioSectionValid(std::uint8_t const* header)
{
    // A clear bit means valid audio. Impl::readHeader sets the same bit when audio is to be marked
    // as invalid.
    return (header[HeaderBlock::TF1_BYTE] & HeaderBlock::TF1_BIT) == 0;
}

} // namespace Quorvel::GenericContainer::DV
