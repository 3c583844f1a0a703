#pragma once

#include <Quorvel/Templates/Rational.h>
#include <Quorvel/Types/Numbers.h>
#include <Quorvel/Types/Rational.h>
#include <Quorvel/Types/UniversalLabel.h>
#include <Quorvel/Utils/SMPTETimeCode.h>

#include <cstdint>
#include <utility>

namespace Quorvel::GenericContainer::DV {

enum SOURCE_CODING { SOURCE_CODING_UNKNOWN, SOURCE_CODING_625_50, SOURCE_CODING_525_60 };
enum SPECIFICATION_VARIANT {
    SPECIFICATION_VARIANT_UNKNOWN,
    SPECIFICATION_VARIANT_IEC61834,
    SPECIFICATION_VARIANT_SMPTE314M,
};
/// The data rate in Mb/s.
enum DATA_RATE { DATA_RATE_UNKNOWN, DATA_RATE_25, DATA_RATE_50, DATA_RATE_100 };
enum INTERLACE_FLAG { INTERLACE_FLAG_UNKNOWN, INTERLACE_FLAG_PROGRESSIVE, INTERLACE_FLAG_INTERLACED };
enum VIDEO_SIGNAL_TYPE {
    VIDEO_SIGNAL_TYPE_UNKNOWN,
    VIDEO_SIGNAL_TYPE_SD,
    VIDEO_SIGNAL_TYPE_1080I,
    VIDEO_SIGNAL_TYPE_720P,
};
enum ASPECT_RATIO { ASPECT_RATIO_UNKNOWN, ASPECT_RATIO_4_3, ASPECT_RATIO_16_9 };
enum NUMBER_OF_AUDIOCHANNELS_PER_BLOCK {
    NUMBER_OF_AUDIOCHANNELS_PER_BLOCK_UNKNOWN,
    NUMBER_OF_AUDIOCHANNELS_PER_BLOCK_ONE,
    NUMBER_OF_AUDIOCHANNELS_PER_BLOCK_TWO,
};

/// The parameters of a DV picture as the analyzer has read them from its channel frames, and the descriptor values and
/// labels that follow from them. A parameter that a picture does not state keeps the value of the picture before.
class DVInfo {
public:
    /// The properties of the picture descriptor. A label that does not apply is the null label.
    struct CDCIDescriptorData {
        CDCIDescriptorData();

        Types::SignalStandard signalStandard{0};
        Types::UInt8 frameLayout{0};
        Types::UInt32 storedWidth{0};
        Types::UInt32 storedHeight{0};
        Types::Int32 storedF2Offset{0};
        Types::UInt32 sampledWidth{0};
        Types::UInt32 sampledHeight{0};
        Types::Int32 sampledXOffset{0};
        Types::Int32 sampledYOffset{0};
        Types::UInt32 displayWidth{0};
        Types::UInt32 displayHeight{0};
        Types::Int32 displayXOffset{0};
        Types::Int32 displayYOffset{0};
        Types::Int32 displayF2Offset{0};
        Types::Rational aspectRatio{0, 0};
        std::pair<std::int32_t, std::int32_t> videoLineMap;
        Types::UInt8 fieldDominance{0};
        Types::UInt32 componentDepth{0};
        Types::UInt32 horizontalSubsampling{0};
        Types::UInt32 verticalSubsampling{0};
        Types::UInt8 colorSiting{0};
        Types::Boolean reversedByteOrder{false};
        Types::Int16 paddingBits{0};
        Types::UInt32 blackRefLevel{0};
        Types::UInt32 whiteRefLevel{0};
        Types::UInt32 colorRange{0};
        Types::UniversalLabel colorPrimaries;
        Types::UniversalLabel captureGamma;
        Types::UniversalLabel codingEquations;
        Types::UInt32 imageAlignmentOffset{0};
        Types::UInt32 imageStartOffset{0};
        Types::UInt32 imageEndOffset{0};
    };

    /// The properties of the sound descriptor.
    struct SoundDescriptorData {
        Types::Rational audioSamplingRate{0, 1};
        /// The number of channels that the format has room for, whether they are used or not.
        Types::UInt32 channelCount{0};
        Types::UInt32 quantizationBits{0};
    };

    virtual ~DVInfo() = default;

    /// Clears the audio validity, the channel number and the number of sequences, and keeps all else.
    void reset();

    SPECIFICATION_VARIANT getSpecificationVariant() const { return variant_; }
    void setSpecificationVariant(SPECIFICATION_VARIANT variant) { variant_ = variant; }
    DATA_RATE getDataRate() const { return dataRate_; }
    void setDataRate(DATA_RATE dataRate) { dataRate_ = dataRate; }
    SOURCE_CODING getSourceCoding() const { return sourceCoding_; }
    void setSourceCoding(SOURCE_CODING sourceCoding) { sourceCoding_ = sourceCoding; }
    INTERLACE_FLAG getInterlaceFlag() const { return interlaceFlag_; }
    void setInterlaceFlag(INTERLACE_FLAG interlaceFlag) { interlaceFlag_ = interlaceFlag; }
    ASPECT_RATIO getAspectRatio() const { return aspectRatio_; }
    void setAspectRatio(ASPECT_RATIO aspectRatio) { aspectRatio_ = aspectRatio; }
    VIDEO_SIGNAL_TYPE getVideoSignalType() const { return signalType_; }
    void setVideoSignalType(VIDEO_SIGNAL_TYPE signalType) { signalType_ = signalType; }
    std::uint8_t getFieldDominance() const { return cdci_.fieldDominance.value(); }
    void setFieldDominance(std::uint8_t field) { cdci_.fieldDominance = Types::UInt8(field); }

    /// The number of DIF sequences in a channel frame, 10 or 12.
    std::uint8_t getSequencesPerChannel() const { return sequencesPerChannel_; }
    void setSequencesPerChannel(std::uint8_t count) { sequencesPerChannel_ = count; }
    /// The DIF channel, 0 to 3, of the channel frame that was read last.
    std::uint8_t getChannelNumber() const { return channelNumber_; }
    void setChannelNumber(std::uint8_t number) { channelNumber_ = number; }
    /// The number of DIF channels at the data rate: 1, 2 or 4. Throws InvalidFormat while the data rate is unknown.
    unsigned int getExpectedNumberOfChannels() const;

    /// Tells whether any channel frame of the picture has sound. The sound parameters are those of such a frame.
    bool isAudioValid() const { return audioValid_; }
    void audioValidity(bool valid) { audioValid_ = valid; }
    NUMBER_OF_AUDIOCHANNELS_PER_BLOCK getNumberOfAudiochannelsPerBlock() const { return audioChannelsPerBlock_; }
    void setNumberOfAudiochannelsPerBlock(NUMBER_OF_AUDIOCHANNELS_PER_BLOCK count) { audioChannelsPerBlock_ = count; }
    /// The number of samples that each audio channel has in a channel frame.
    std::uint32_t getNumberOfAudioSamples() const { return audioSamples_; }
    void setNumberOfAudioSamples(std::uint32_t count) { audioSamples_ = count; }
    /// The sampling rate in Hz.
    std::uint32_t getAudioSamplingRate() const;
    void setAudioSamplingRate(std::uint32_t rate);
    std::uint32_t getQuantizationBits() const { return sound_.quantizationBits.value(); }
    void setQuantizationBits(std::uint32_t bits) { sound_.quantizationBits = Types::UInt32(bits); }

    Utils::TimeCode getTimecode() const { return timecode_; }
    void setTimecode(Utils::TimeCode const& timecode) { timecode_ = timecode; }
    Templates::Rational<int> editRate() const { return editRate_; }
    void editRate(Templates::Rational<int> const& rate) { editRate_ = rate; }
    /// Sets the last byte of the essence container label: 1 for frame wrapping, 2 for clip wrapping.
    void wrappingScheme(std::uint8_t scheme) { wrappingScheme_ = scheme; }

    CDCIDescriptorData& getCDCIDescriptor() { return cdci_; }
    CDCIDescriptorData const& getCDCIDescriptor() const { return cdci_; }
    SoundDescriptorData& getSoundDescriptor() { return sound_; }
    SoundDescriptorData const& getSoundDescriptor() const { return sound_; }
    /// Fills the picture descriptor data and tells whether all parameters that they need were known. Throws
    /// InvalidFormat while the video signal type is unknown.
    bool createCDCIDescriptorData();
    /// Fills in the channel count and tells whether all parameters that it needs were known. Throws InvalidFormat while
    /// the video signal type or, for standard definition, the variant is unknown.
    bool createSoundDescriptorData();

    Types::UniversalLabel essenceContainerUL() const;
    /// The picture essence coding label.
    Types::UniversalLabel pictureContainerUL() const;

private:
    SOURCE_CODING sourceCoding_ = SOURCE_CODING_UNKNOWN;
    SPECIFICATION_VARIANT variant_ = SPECIFICATION_VARIANT_UNKNOWN;
    DATA_RATE dataRate_ = DATA_RATE_UNKNOWN;
    INTERLACE_FLAG interlaceFlag_ = INTERLACE_FLAG_UNKNOWN;
    VIDEO_SIGNAL_TYPE signalType_ = VIDEO_SIGNAL_TYPE_UNKNOWN;
    ASPECT_RATIO aspectRatio_ = ASPECT_RATIO_UNKNOWN;
    NUMBER_OF_AUDIOCHANNELS_PER_BLOCK audioChannelsPerBlock_ = NUMBER_OF_AUDIOCHANNELS_PER_BLOCK_UNKNOWN;
    std::uint32_t audioSamples_ = 0;
    bool audioValid_ = false;
    Utils::TimeCode timecode_;
    Templates::Rational<int> editRate_;
    std::uint8_t channelNumber_ = 0;
    std::uint8_t sequencesPerChannel_ = 0;
    std::uint8_t wrappingScheme_ = 0;
    CDCIDescriptorData cdci_;
    SoundDescriptorData sound_;
};

} // namespace Quorvel::GenericContainer::DV
