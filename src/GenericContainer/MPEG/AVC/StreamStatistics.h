#pragma once

#include "GOPStatistics.h"
#include <Quorvel/Templates/Rational.h>

#include <cstdint>

namespace Quorvel::GenericContainer::MPEG::AVC {

/// The statistics of a stream in the form that the descriptors hold. Numbers stop at the largest value of their type.
struct StatisticalProperties {
    std::uint8_t decodingDelay;
    std::uint8_t codedContentKind;
    bool constantBPictures;
    bool closedGOP;
    bool identicalGOP;
    /// This counts the groups that have ended.
    std::uint16_t longestGOP;
    /// This is the same, but counts the first group while that has not ended.
    std::uint16_t maximumGOPSize;
    std::uint16_t maximumBPictureCount;
    std::uint32_t maximumBitRate;
    std::uint32_t averageBitRate;
    std::uint8_t maximumRefFrames;
    std::uint8_t sequenceParameterSetFlag;
    std::uint8_t pictureParameterSetFlag;
    /// This is true while neither the SPS nor the PPS has changed.
    bool singleSequence;
};

/// Gathers what the AVC sub-descriptor (SMPTE ST 381-3) and the MPEG-2 video descriptor say about a whole stream.
class StreamStatistics {
public:
    /// Takes the next edit unit. Throws InvalidFormat when the stream changes between progressive and interlaced.
    void receive(AVCCodedPictureData const& picture, std::uint64_t byteCount);
    void decodingDelay(std::uint8_t frames) { decodingDelay_ = frames; }
    void finish() { groups_.finish(); }

    /// Returns the values for the units so far, of which there must be at least one.
    StatisticalProperties properties(Templates::Rational<int> const& frameRate) const;
    std::uint64_t unitCount() const { return units_; }
    /// Returns the number of frames that the units reach into.
    std::uint64_t frameCount() const { return (fields_ + 1) / 2; }
    bool intraOnly() const { return intraOnly_; }

private:
    enum CodedContentKind : std::uint8_t {
        UNKNOWN,
        PROGRESSIVE,
        INTERLACED_FIELDS,
        INTERLACED_FRAMES,
        INTERLACED_MIXED
    };

    /// Follows the active SPS or the active PPS through the stream.
    struct ParameterSetHistory {
        void receive(Templates::SharedPtr<DataIO::Chain const> const& active, bool carried);

        Templates::SharedPtr<DataIO::Chain const> first;
        bool constant = true;
        std::uint64_t carryingUnits = 0;
    };

    void receiveContentKind(AVCCodedPictureData const& picture, SequenceParameterSet const& sps);
    std::uint8_t flagOf(ParameterSetHistory const& history) const;
    std::uint32_t averageBitRate(Templates::Rational<int> const& frameRate) const;

    GOPStatistics groups_;
    ParameterSetHistory sps_;
    ParameterSetHistory pps_;
    std::uint64_t units_ = 0;
    std::uint64_t intraUnits_ = 0;
    std::uint64_t fields_ = 0; // A frame counts as two.
    std::uint64_t bytes_ = 0;
    bool intraOnly_ = true;
    CodedContentKind contentKind_ = UNKNOWN;
    std::uint8_t decodingDelay_ = 0xFF; // This value stands for an unknown delay.
    std::uint64_t maximumBitRate_ = 0;
    std::uint8_t maximumRefFrames_ = 0;
};

} // namespace Quorvel::GenericContainer::MPEG::AVC
