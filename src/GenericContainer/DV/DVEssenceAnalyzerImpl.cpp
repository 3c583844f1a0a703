/*
 * Splits a DV stream into pictures and reports their format and sound. For a channel frame,
 * synchronize finds the header block, readHeader and decodeHeader take it in, readBody fetches the
 * rest, and validateBody checks the block IDs and has parseChannel fill info_ and sound_.
 * nextBlock repeats this until the channels of a picture are complete, then hands over the sound
 * and lets the listener be told once. hasReadPicture_ divides two modes: before the first picture,
 * bad data is skipped where possible, and afterwards it is an error.
 */
#include "DVEssenceAnalyzerImpl.h"

#include <Quorvel/DataIO/NewSlice.h>
#include <Quorvel/DataIO/ReadFields.h>
#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/DV/AudioDeshuffler.h>
#include <Quorvel/GenericContainer/DV/DVMetadataCollector.h>
#include <Quorvel/GenericContainer/DV/DVSoundListener.h>
#include <Quorvel/Utils/Hexadecimal.h>

#include <utility>

namespace Quorvel::GenericContainer::DV {

using Templates::Rational;

namespace {

// The ID of the header block of DIF sequence 0, with its reserved bits set and in any channel.
constexpr std::uint32_t FIRST_BLOCK_ID = 0x00000310;
constexpr std::uint32_t FIRST_BLOCK_ID_MASK = 0x00FFF3F0;

/// Copies a block that is to be changed, because the source's memory may be shared.
std::unique_ptr<DataIO::Slice> copyOf(DataIO::Slice const& block)
{
    return DataIO::newSlice({block.data(), block.size()});
}

} // namespace

DVEssenceAnalyzer::Impl::Impl(
    EssenceAnalyzer& owner, Templates::SharedPtr<DataIO::SliceSource> source, DVListener* listener)
    : EssenceAnalyzer_impl(owner, std::move(source)),
      listener_(listener),
      finder_(reader(), FIRST_BLOCK_ID, FIRST_BLOCK_ID_MASK)
{
    Impl::wrappingScheme(WrappingSchemes::FRAME);
    validate(true);
}

// Properties

Types::UniversalLabel DVEssenceAnalyzer::Impl::getUniversalLabel() const
{
    if (info_.getSourceCoding() == SOURCE_CODING_UNKNOWN)
        QUORVEL_THROW(InvalidState,
            "DVEssenceAnalyzer::universalLabel should not be called before a nextEditUnit or preload call.");
    return info_.essenceContainerUL();
}

int DVEssenceAnalyzer::Impl::boundedEditUnitSize() const
{
    // A size that is already known wins. Otherwise it follows from the format: 10 sequences of
    // 12000 bytes and one channel frame per picture give 120000. This path throws while the data
    // rate is unknown.
    if (boundedEditUnitSize_ > 0)
        return boundedEditUnitSize_;
    return static_cast<int>(channelFrameSize() * channelFramesPerPicture());
}

/// A 720p signal shares the four DIF channels between two pictures.
unsigned int DVEssenceAnalyzer::Impl::channelFramesPerPicture() const
{
    if (info_.getDataRate() == DATA_RATE_UNKNOWN)
        QUORVEL_THROW(InvalidID, "Invalid DV type");
    return info_.getVideoSignalType() == VIDEO_SIGNAL_TYPE_720P ? 2 : info_.getExpectedNumberOfChannels();
}

void DVEssenceAnalyzer::Impl::wrappingScheme(unsigned char scheme)
{
    EssenceAnalyzer_impl::wrappingScheme(scheme);
    info_.wrappingScheme(scheme);
}

void DVEssenceAnalyzer::Impl::editRate(Rational<int> const& rate)
{
    // The rate is remembered in any case, but it is put to use just once, when the stream has
    // asked for a host rate and still waits for it. A rate of 0 or less leaves the request
    // pending.
    hostRate_ = rate;
    if (rate > 0 && std::exchange(hostRatePending_, false))
        useEditRate(rate);
}

void DVEssenceAnalyzer::Impl::useEditRate(Rational<int> const& rate)
{
    // The base and info_ hold separate copies, which must stay equal. A rate other than 0 also
    // keeps parseChannel from determining it again.
    editRate_ = rate;
    info_.editRate(rate);
}

// Pictures

bool DVEssenceAnalyzer::Impl::nextBlock(unsigned long long maxSkip, EditUnit& unit)
{
    Picture picture;
    // Drops what there is of a picture with the wrong number of channel frames.
    auto const refusePicture = [&] {
        // A stream may begin in the middle of a picture, so before the first whole picture the
        // remains count as skipped bytes. The exchange also clears the channel frame count and the
        // sounds.
        if (hasReadPicture_)
            QUORVEL_THROW(InvalidFormat, L"A DV picture before offset " + std::to_wstring(reader().absoluteOffset()) +
                                             L" does not have the " + std::to_wstring(channelFramesPerPicture()) +
                                             L" channel frames that its format needs.");
        unit.skippedByteCount += std::exchange(picture, {}).bytes.size();
    };

    for (;;) {
        EditUnit channelFrame;
        unit.valid = EssenceAnalyzer_impl::nextBlock(maxSkip, channelFrame);
        unit.skippedByteCount += channelFrame.skippedByteCount;
        if (!unit.valid)
            return false;

        unsigned int const needed = channelFramesPerPicture();
        // With 720p, needed is 2, so channels 2 and 3 get the places 0 and 1 and form a picture of
        // their own.
        unsigned int const place = info_.getChannelNumber() % needed;
        // A new picture begins while an older one is still incomplete. The older one goes, and
        // this channel frame is kept as the first of the next.
        if (place == 0 && picture.channelFrames > 0)
            refusePicture();
        picture.bytes.push_back(channelFrame.data);
        if (sound_)
            picture.sounds.push_back(std::move(*sound_));

        // Both conditions must come true together. With four channels, the order 0, 1, 3 reaches
        // the last place with three channel frames, and 0, 1, 2, 2 is full without the last place;
        // both are refused.
        bool const isLast = place == needed - 1;
        bool const isFull = ++picture.channelFrames == needed;
        if (isLast && isFull)
            break;
        if (isLast || isFull)
            refusePicture();
    }
    hasReadPicture_ = true;
    // Must be cleared for each new picture, or tellListener would stay silent after the first one.
    listenerHasHeard_ = false;
    unit.data.push_back(picture.bytes);
    announceSound(picture.sounds);
    return true;
}

void DVEssenceAnalyzer::Impl::announceSound(std::vector<Sound>& sounds)
{
    // Without sounds just the validity changes, and info_ keeps the audio format of an earlier
    // picture. With several sounds, the format of the last one remains.
    info_.audioValidity(!sounds.empty());
    for (Sound& sound : sounds) {
        info_.setNumberOfAudiochannelsPerBlock(sound.format.channelsPerBlock);
        info_.setAudioSamplingRate(sound.format.samplingRate);
        info_.setNumberOfAudioSamples(sound.format.sampleCount);
        info_.setQuantizationBits(sound.format.quantizationBits);
        // info_ already describes this sound when the listener gets it. The listener takes over
        // ownership of the PCM.
        if (soundListener && sound.pcm)
            soundListener->handleSoundFrame(std::move(sound.pcm), sound.channelPair);
    }
}

void DVEssenceAnalyzer::Impl::reliquishCache(EditUnit& unit)
{
    EssenceAnalyzer_impl::reliquishCache(unit);
    tellListener(); // Without header metadata the base does not call updateMetadata for a unit that was read ahead.
}

std::unique_ptr<MetadataBuilder> DVEssenceAnalyzer::Impl::makeCollector(MetadataBuilder::Setup const& setup)
{
    return std::make_unique<DVMetadataCollector>(setup, validate());
}

void DVEssenceAnalyzer::Impl::updateMetadata(DataIO::Chain const&)
{
    if (auto* const describer = collector<DVMetadataCollector>())
        describer->processEditUnit(info_);
    tellListener();
}

/// Tells the listener of the picture that was read last, once.
void DVEssenceAnalyzer::Impl::tellListener()
{
    if (listener_ && !std::exchange(listenerHasHeard_, true))
        listener_->processEditUnit(info_);
}

// Channel frames

bool DVEssenceAnalyzer::Impl::synchronize(unsigned long long maxSkip, DataIO::SyncResult& result)
{
    // The skipped bytes add up over the rounds, so each search gets what is left of maxSkip.
    while (finder_.find(maxSkip - result.skipped.size(), result)) {
        // A match without skipped bytes is accepted at once, and so is any match after the first
        // picture. A match found by skipping before that needs the closer check.
        if (hasReadPicture_ || result.skipped.empty() || standsAtChannelFrame())
            return true;
        // One more byte would make the unsigned difference in the loop condition wrap: with 100
        // allowed and 101 skipped, the next search would be almost unlimited.
        if (result.skipped.size() == maxSkip)
            break;
        // Steps past the false match, which the next search would otherwise find again.
        reader().read(1, result.skipped);
    }
    if (validate() && reader().hasData())
        QUORVEL_THROW(InvalidFormat, L"The stream contains invalid dv data. Could not synchronize at position: 0x" +
                                         Utils::hexadecimal(reader().absoluteOffset() - maxSkip) +
                                         L". Analyzer tried to search for (predefined) valid essence for 0x" +
                                         Utils::hexadecimal(maxSkip) + L" bytes.");
    if (hasReadPicture_)
        enforceNoLaterFrame(reader(), finder_, L"DV");
    return false;
}

/// Tells whether the subcode and VAUX blocks follow the header block. A coded picture may hold bytes that look like a
/// header block, but not like all of these.
bool DVEssenceAnalyzer::Impl::standsAtChannelFrame()
{
    constexpr std::uint64_t SIZE = (1 + 2 + 3) * DIF_BLOCK_SIZE; // a header block, two subcode and three VAUX blocks
    DataIO::Chain blocks;
    reader().read(SIZE, blocks);
    // The size is compared first, so the end of the stream gives false. The bytes go back
    // afterwards in either case, and the caller finds the reader where it was.
    bool const isFrame = blocks.size() == SIZE && ChannelFrame(blocks).hasValidBlockIDs();
    reader().unget(blocks);
    return isFrame;
}

std::unique_ptr<DataIO::Slice> DVEssenceAnalyzer::Impl::readHeader()
{
    auto block = reader().readAligned(DIF_BLOCK_SIZE);
    // Parsed before the bit is set, so header_.TF1 tells what the stream says and parseSound can
    // still deliver sound that is marked as invalid just in the output.
    header_ = HeaderBlock(DIFBlock(block->data(), DIF_BLOCK_SIZE));
    if (markAudioAsInvalid) {
        block = copyOf(*block);
        block->data()[HeaderBlock::TF1_BYTE] |= HeaderBlock::TF1_BIT;
    }
    return block;
}

bool DVEssenceAnalyzer::Impl::decodeHeader(DataIO::Slice const&)
{
    // Uses header_ rather than the block passed in, whose TF1 bit may have been changed. info_
    // needs its sequence count before readBody computes the size of the channel frame.
    parseHeader(header_, validate(), info_);
    return true;
}

void DVEssenceAnalyzer::Impl::readBody(DataIO::Chain& body)
{
    using Pack = VAUXSourceControlPack;
    // The display mode lies in a VAUX block, so nothing is overridden when TF2 marks that section
    // as not valid.
    if (forcedAspectRatio != ASPECT_FROM_STREAM && !header_.TF2) {
        // The header is block 0 and has been read, so BLOCK - 1 blocks lie before the one to
        // change.
        DataIO::readExactly(reader(), (Pack::BLOCK - 1) * DIF_BLOCK_SIZE, body);
        auto block = copyOf(*reader().readAligned(DIF_BLOCK_SIZE));
        Pack::writeDisplayMode(block->data(), forcedAspectRatio == ASPECT_16_9 ? Pack::DISP_16_9 : Pack::DISP_4_3);
        body.push_back(std::move(block));
    }
    // Subtracting what is in the body already makes this right for both paths, with or without a
    // changed block.
    DataIO::readExactly(reader(), channelFrameSize() - DIF_BLOCK_SIZE - body.size(), body);
}

bool DVEssenceAnalyzer::Impl::validateBody(DataIO::Chain const& channelFrame)
{
    ChannelFrame const frame(channelFrame);
    if (validate() && !frame.hasValidBlockIDs()) {
        // The reader stands behind the channel frame here, so its start is found by subtracting
        // the size.
        if (hasReadPicture_)
            QUORVEL_THROW(InvalidFormat, L"The DV channel frame at offset " +
                                             std::to_wstring(reader().absoluteOffset() - channelFrame.size()) +
                                             L" has a wrong DIF block ID.");
        return false;
    }
    parseChannel(frame);
    return true;
}

void DVEssenceAnalyzer::Impl::parseChannel(ChannelFrame const& frame)
{
    // The order of the steps matters: the edit rate may be derived from the signal type in info_,
    // and parseSound takes the channel number from there. Without validation the signal type is
    // read even if TF2 is set.
    if (!header_.TF2 || !validate())
        parseSignalType(VAUXSourcePack(frame), info_);
    if (!header_.TF2) {
        VAUXSourceControlPack const control(frame);
        parseInterlaceFlag(control, info_);
        parseAspectRatio(control, info_);
    }
    if (editRate_ == 0)
        determineEditRate(frame);
    if (!header_.TF3)
        parseTimecode(TimecodePack(frame), validate(), info_);

    parseChannelNumber(header_, info_);
    if (info_.getDataRate() == DATA_RATE_25 && info_.getChannelNumber() != 0)
        QUORVEL_THROW(Assertion,
            L"Current channel number is " + std::to_wstring(info_.getChannelNumber()) + L" and should be 0 (DV25).");
    sound_ = parseSound(frame);
}

void DVEssenceAnalyzer::Impl::determineEditRate(ChannelFrame const& frame)
{
    constexpr Rational<int> PLACEHOLDER = 1;
    NativeModePack const pack(frame);
    // The stream's native mode pack decides if it can be used. Otherwise, or if it yields no rate,
    // the rate of the signal type is taken.
    if (header_.TF2 || !pack.isValid) {
        useEditRate(signalEditRate(info_));
    } else if (pack.rateFromHost) {
        // The placeholder is not 0, so later channel frames do not come back here. The pending
        // flag lets editRate replace it as soon as the host offers a rate.
        hostRatePending_ = hostRate_ <= 0;
        useEditRate(hostRatePending_ ? PLACEHOLDER : hostRate_);
    } else {
        useEditRate(nativeEditRate(pack, info_).value_or(signalEditRate(info_)));
    }
}

auto DVEssenceAnalyzer::Impl::parseSound(ChannelFrame const& frame) const -> std::optional<Sound>
{
    // A picture whose channel frames all give no sound is announced with invalid audio. TF1
    // silences the sound just when marking is on; otherwise the source pack decides.
    if (ignoreAudio || (markAudioAsInvalid && header_.TF1))
        return std::nullopt;
    std::optional<AudioFormat> const format = parseAudioSourcePack(AAUXSourcePack(frame), info_);
    if (!format)
        return std::nullopt;

    Sound sound{*format, info_.getChannelNumber(), nullptr};
    if (soundListener) {
        // deshuffle handles 16-bit samples with one channel per block. Other formats are refused
        // just when a listener wants PCM; without one they are still reported through info_.
        QUORVEL_ENFORCE(InvalidFormat, format->channelsPerBlock == NUMBER_OF_AUDIOCHANNELS_PER_BLOCK_ONE,
            "info_.getNumberOfAudiochannelsPerBlock () == NUMBER_OF_AUDIOCHANNELS_PER_BLOCK_ONE",
            "DV Audio format not supported");
        QUORVEL_ENFORCE(InvalidFormat, format->quantizationBits == 16, "info_.getQuantizationBits () == 16",
            "DV Audio format not supported");
        sound.pcm = deshuffle(frame, format->sampleCount);
    }
    return sound;
}

} // namespace Quorvel::GenericContainer::DV
