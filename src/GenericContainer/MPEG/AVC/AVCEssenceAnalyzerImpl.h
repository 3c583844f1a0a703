#pragma once

#include "IndexParameterBuilder.h"
#include "LookAhead.h"
#include "RP2027.h"
#include <Quorvel/GenericContainer/EssenceAnalyzer_impl.h>
#include <Quorvel/GenericContainer/MPEG/AVC/AVCEssenceAnalyzer.h>

namespace Quorvel::GenericContainer::MPEG::AVC {

/// Hands the units of the look-ahead to the framework, and shows them to the collector.
class AVCEssenceAnalyzer::Impl : public EssenceAnalyzer_impl {
public:
    /// AVCEssenceAnalyzer describes these.
    struct Options {
        unsigned char streamId = 0;
        bool useAVCSubDescriptor = false;
        WrappingKind wrappingKind = ByteStream;
        unsigned char essenceContainerVersionNumber = 0x0A;
        bool rp2027 = false;
        bool forceRP2027SampledHeight = false;
        bool applicationSignalledRGBADescriptor = false;
        bool throttling = false;
        unsigned long long throttlingJumpSize = 0;
        bool processParameterSetsOnce = false;
        bool stripMultipleSPSPPSHeaderData = false;
        bool checkForParameterSetsPresenceAtIFrames = false;
    };

    Impl(EssenceAnalyzer& owner, Templates::SharedPtr<DataIO::SliceSource> const& source, Options const& initial);

    Types::UniversalLabel getUniversalLabel() const override;
    bool isCBE() const override { return false; }
    int boundedEditUnitSize() const override;
    bool containsTemporalDependencies() const override { return !options.rp2027; }
    using EssenceAnalyzer_impl::editRate;
    void editRate(Templates::Rational<int> const& rate) override { editRate_ = rate; }

    Options options;

private:
    bool synchronize(unsigned long long maxSkip, DataIO::SyncResult& result) override;
    std::unique_ptr<DataIO::Slice> readHeader() override;
    bool decodeHeader(DataIO::Slice const& header) override;
    void readBody(DataIO::Chain& body) override;
    bool validateBody(DataIO::Chain const&) override { return true; }
    void setEditUnitParams(signed char& temporalReference, unsigned char& flags) override;
    bool canDetermineTemporalOffset() const override { return true; }
    signed char editUnitTemporalOffset() override { return *index_.temporalOffset; }
    bool canDetermineKeyFrameOffset() const override { return true; }
    signed char editUnitKeyFrameOffset() override { return *index_.keyFrameOffset; }
    Templates::Rational<int> calculateEditUnitDuration(DataIO::Chain const& unit) override;
    void updateMetadata(DataIO::Chain const& unit) override;
    std::unique_ptr<MetadataBuilder> makeCollector(MetadataBuilder::Setup const& setup) override;

    SplitOptions splitOptions();
    void decodeSequenceHeader(AVCCodedPictureData const& picture);

    AVCBitSliceReader bitReader_;
    LookAhead lookAhead_;
    IndexParameterBuilder indexBuilder_;

    // These two belong to the unit that was read last.
    AVCCodedPictureData picture_;
    IndexParameters index_;

    /// This is 0 until it is decoded, and for a stream without timing information.
    Templates::Rational<int> frameRate_;
    RP2027_Class avcClass_ = RP2027_UNDETERMINED;
    /// This is the largest temporal offset so far, which is the number of frames that a decoder must hold back.
    std::int64_t decodingDelay_ = 0;
};

} // namespace Quorvel::GenericContainer::MPEG::AVC
