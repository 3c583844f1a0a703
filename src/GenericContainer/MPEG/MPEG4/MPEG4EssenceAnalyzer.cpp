#include <Quorvel/GenericContainer/MPEG/MPEG4/MPEG4EssenceAnalyzer.h>

#include "DecoderSpecificInfo.h"
#include "GroupPadding.h"
#include "MPEG4VideoMetadataCollector.h"
#include "MPEGHeaders.h"

#include <Quorvel/DataIO/CompareBytes.h>
#include <Quorvel/DataIO/NewSlice.h>
#include <Quorvel/Essence/MPEG/StartCodeScanner.h>
#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/EssenceAnalyzer_impl.h>
#include <Quorvel/GenericContainer/MPEG/Mapping.h>
#include <Quorvel/GenericContainer/MPEG/VideoChecks.h>
#include <Quorvel/KLV/Constant.h>

#include <algorithm>
#include <optional>
#include <utility>

namespace Quorvel::GenericContainer::MPEG::MPEG4 {

using namespace Essence::MPEG::MPEG4;
using Essence::MPEG::MAX_HEADER_DISTANCE;
using Essence::MPEG::START_CODE_SIZE;
using Essence::MPEG::StartCodeScanner;
using Templates::Rational;

namespace {

constexpr KLV::ValueLabel<"01.0d.01.03.01.02.00.00.00"> MPEG4_VIDEOUNIVERSAL_LABEL_BUFFER;

/// This is the header of an open group at 00:00:00.
constexpr std::uint8_t INSERTED_GROUP_HEADER[] = {0x00, 0x00, 0x01, GROUP_OF_VOP_START_CODE, 0x00, 0x10, 0x07};

// Decoders with fixed layer headers take shapes other than rectangles only in this profile and object type.
constexpr std::uint8_t SHAPED_PROFILE_AND_LEVEL = 0x93;
constexpr std::uint8_t SHAPED_OBJECT_TYPE = 0x0A;

bool beginsSequence(std::uint8_t code) { return code == VISUAL_OBJECT_SEQUENCE_START_CODE; }

bool beginsUnit(std::uint8_t code)
{
    return code <= LAST_VIDEO_OBJECT_LAYER_START_CODE || beginsSequence(code) || code == GROUP_OF_VOP_START_CODE ||
           code == VISUAL_OBJECT_START_CODE || code == VOP_START_CODE;
}

bool endsUnit(std::uint8_t code) { return beginsUnit(code) || code == VISUAL_OBJECT_SEQUENCE_END_CODE; }

/// Returns the size to which those decoders want their groups padded.
unsigned int defaultGroupSize(Rational<int> const& rate)
{
    if (rate == 25)
        return 76'800;
    return rate == Rational<int>(24000, 1001) ? 96'000 : 64'000;
}

} // namespace

class MPEG4EssenceAnalyzer::Impl : public EssenceAnalyzer_impl {
public:
    Impl(EssenceAnalyzer& owner, Templates::SharedPtr<DataIO::SliceSource> source, std::uint8_t streamID)
        : EssenceAnalyzer_impl(owner, source),
          bits_(source),
          scanner_(bits_),
          streamID_(streamID)
    {
        useReader(bits_);
        wrappingScheme(WrappingSchemes::FRAME);
    }

    void decoderSpecificInfo(bool on);

    Types::UniversalLabel getUniversalLabel() const override
    {
        return videoLabel(MPEG4_VIDEOUNIVERSAL_LABEL_BUFFER(), wrappingKind, streamID_, wrappingScheme());
    }
    bool isCBE() const override { return false; }
    int boundedEditUnitSize() const override { return hostBoundedSizeOr(0); }
    bool containsTemporalDependencies() const override { return true; }

    WrappingKind wrappingKind = WrappingKind::ElementaryStream;
    bool storeAll = true;
    GroupPadding padding;

private:
    bool nextBlock(unsigned long long maxSkip, EditUnit& block) override;
    bool synchronize(unsigned long long maxSkip, DataIO::SyncResult& result) override;
    std::unique_ptr<DataIO::Slice> readHeader() override;
    bool decodeHeader(DataIO::Slice const&) override;
    void readBody(DataIO::Chain& body) override;
    bool validateBody(DataIO::Chain const&) override { return true; }
    void setEditUnitParams(signed char&, unsigned char& flags) override;
    void updateMetadata(DataIO::Chain const&) override;
    std::unique_ptr<MetadataBuilder> makeCollector(MetadataBuilder::Setup const& setup) override
    {
        return std::make_unique<MPEG4VideoMetadataCollector>(setup, getUniversalLabel(), validate());
    }

    bool skipPlaceholder();
    bool loadMPEGHeaders(std::uint8_t startCode);
    void loadVideoObject();
    bool loadLayer();
    void loadGroup();
    void loadPlane();
    void storeIfAll(DataIO::Chain& bytes);
    bool hasSupportedShape() const;

    DataIO::BitSliceReader bits_;
    StartCodeScanner scanner_;
    MPEGHeaders mpegHeader_;
    std::uint8_t streamID_;
    bool waitingForSequence_ = true;
    DataIO::Chain placeholder_;               // These bytes were passed over behind the latest edit unit.
    std::optional<std::uint16_t> anchorTime_; // This is the vop_time_increment of the latest VOP that is no B-VOP.
};

void MPEG4EssenceAnalyzer::Impl::decoderSpecificInfo(bool on)
{
    mpegHeader_.decoderSpecificInfo = on;
    padding.groupSize(0);
    waitingForSequence_ = !on;
    storeAll = !on;
}

bool MPEG4EssenceAnalyzer::Impl::nextBlock(unsigned long long maxSkip, EditUnit& block)
{
    placeholder_.clear();
    bool const valid = EssenceAnalyzer_impl::nextBlock(maxSkip, block);
    block.skippedByteCount += placeholder_.size();
    return valid;
}

// The headers of an edit unit

bool MPEG4EssenceAnalyzer::Impl::synchronize(unsigned long long maxSkip, DataIO::SyncResult& result)
{
    bool const needsSequence = std::exchange(waitingForSequence_, false);
    return scanner_.find(needsSequence ? beginsSequence : beginsUnit, maxSkip, result.skipped).has_value();
}

std::unique_ptr<DataIO::Slice> MPEG4EssenceAnalyzer::Impl::readHeader()
{
    mpegHeader_.reset();
    while (!mpegHeader_.videoObjectPlane) {
        DataIO::Chain passed;
        auto const code = scanner_.find(MAX_HEADER_DISTANCE, passed);
        storeIfAll(passed);
        if (!code || !loadMPEGHeaders(*code))
            break;
    }
    return nullptr; // The headers are no single slice, so they go in front of the body.
}

/// Reads the header on whose start code the reader stands. The result is false when the stream cannot go on.
bool MPEG4EssenceAnalyzer::Impl::loadMPEGHeaders(std::uint8_t startCode)
{
    switch (startCode) {
    case VISUAL_OBJECT_SEQUENCE_START_CODE:
        mpegHeader_.visualObjectSequence.load(bits_);
        storeIfAll(mpegHeader_.visualObjectSequence.bytes);
        return true;
    case VISUAL_OBJECT_START_CODE:
        mpegHeader_.visualObject.load(bits_);
        storeIfAll(mpegHeader_.visualObject.bytes);
        mpegHeader_.videoObjectLayer.video_object_layer_verid = mpegHeader_.visualObject.visual_object_verid;
        return true;
    case USER_DATA_START_CODE: {
        UserData userData;
        userData.load(bits_);
        storeIfAll(userData.bytes);
        return true;
    }
    case GROUP_OF_VOP_START_CODE:
        loadGroup();
        return true;
    case VOP_START_CODE:
        loadPlane();
        return true;
    default:
        if (startCode > LAST_VIDEO_OBJECT_START_CODE)
            return startCode <= LAST_VIDEO_OBJECT_LAYER_START_CODE && loadLayer();
        loadVideoObject();
        return true;
    }
}

void MPEG4EssenceAnalyzer::Impl::loadVideoObject()
{
    DataIO::Chain startCode;
    bits_.read(START_CODE_SIZE, startCode);
    storeIfAll(startCode);
}

/// Returns false when no start code follows the layer header.
bool MPEG4EssenceAnalyzer::Impl::loadLayer()
{
    VideoObjectLayer& layer = mpegHeader_.videoObjectLayer;
    DataIO::Chain const previous = std::move(layer.bytes);
    layer.load(bits_);
    if (!scanner_.find(MAX_HEADER_DISTANCE, layer.bytes))
        return false;
    // The item of the descriptor holds only the first layer header, and only a short one.
    if (storeAll || layer.bytes.size() > MAX_LAYER_SIZE_IN_ITEM ||
        (!previous.empty() && !DataIO::haveSameBytes(previous, layer.bytes)))
        mpegHeader_.storedBytes.push_back(layer.bytes.clone());
    return true;
}

void MPEG4EssenceAnalyzer::Impl::loadGroup()
{
    GroupOfVideoObjectPlane& group = mpegHeader_.groupOfVideoObjectPlane.emplace();
    group.load(bits_);
    mpegHeader_.storedBytes.push_back(group.bytes);
    padding.startGroup();
}

void MPEG4EssenceAnalyzer::Impl::loadPlane()
{
    if (mpegHeader_.decoderSpecificInfo && !mpegHeader_.groupOfVideoObjectPlane && padding.isGroupEmpty()) {
        mpegHeader_.groupOfVideoObjectPlane.emplace();
        mpegHeader_.storedBytes.push_back(DataIO::newSlice(INSERTED_GROUP_HEADER));
    }
    VideoObjectPlane& plane = mpegHeader_.videoObjectPlane.emplace();
    plane.load(bits_, mpegHeader_.videoObjectLayer);
    mpegHeader_.storedBytes.push_back(plane.bytes);
    if (plane.vop_coding_type != VideoObjectPlane::B_VOP)
        anchorTime_ = plane.vop_time_increment;
}

/// Moves the bytes into the edit unit if all headers are stored, and else drops them.
void MPEG4EssenceAnalyzer::Impl::storeIfAll(DataIO::Chain& bytes)
{
    if (storeAll)
        mpegHeader_.storedBytes.push_back(bytes);
    bytes.clear();
}

bool MPEG4EssenceAnalyzer::Impl::decodeHeader(DataIO::Slice const&)
{
    if (!mpegHeader_.videoObjectPlane || !hasSupportedShape())
        return false;
    Rational<int> const frameRate = mpegHeader_.frameRate();
    if (editRate_ == 0 && mpegHeader_.decoderSpecificInfo && padding.groupSize() == 0)
        padding.groupSize(defaultGroupSize(frameRate));
    return keepFrameRate(editRate_, frameRate, validate());
}

bool MPEG4EssenceAnalyzer::Impl::hasSupportedShape() const
{
    VideoObjectLayer const& layer = mpegHeader_.videoObjectLayer;
    if (!mpegHeader_.decoderSpecificInfo || layer.video_object_layer_shape == VideoObjectLayer::RECTANGULAR)
        return true;
    return mpegHeader_.visualObjectSequence.profile_and_level_indicator == SHAPED_PROFILE_AND_LEVEL &&
           mpegHeader_.visualObject.visual_object_type == VisualObject::VIDEO_ID &&
           layer.video_object_type_indication == SHAPED_OBJECT_TYPE;
}

// The rest of an edit unit

void MPEG4EssenceAnalyzer::Impl::readBody(DataIO::Chain& body)
{
    body.push_back(mpegHeader_.storedBytes);
    auto code = scanner_.find(endsUnit, StartCodeScanner::UNLIMITED, body);
    if (code == VOP_START_CODE && skipPlaceholder())
        code = scanner_.find(endsUnit, StartCodeScanner::UNLIMITED, placeholder_);
    if (code == VISUAL_OBJECT_SEQUENCE_END_CODE) {
        bits_.read(START_CODE_SIZE, body);
        waitingForSequence_ = true;
    }
    padding.count(body.size());
    if (code != VOP_START_CODE && bits_.hasData())
        padding.pad(body);
}

/// Passes over the header of the next VOP if that is the placeholder of a packed stream, and tells whether it was. A
/// placeholder cannot stay in an edit unit, because decoders take it for damage there.
bool MPEG4EssenceAnalyzer::Impl::skipPlaceholder()
{
    if (mpegHeader_.videoObjectPlane->vop_coding_type != VideoObjectPlane::B_VOP)
        return false;
    VideoObjectPlane next;
    bool isPlaceholder = false;
    try {
        next.load(bits_, mpegHeader_.videoObjectLayer);
        isPlaceholder = !next.vop_coded && next.vop_coding_type != VideoObjectPlane::B_VOP &&
                        next.modulo_time_base == 0 && next.vop_time_increment.data() == anchorTime_;
    } catch (Exceptions::NotEnoughData const&) {
        bits_.readCache(next.bytes); // The header is cut, which must not cost the VOP before it.
    }
    if (isPlaceholder)
        placeholder_.push_back(next.bytes);
    else
        bits_.unget(next.bytes);
    return isPlaceholder;
}

void MPEG4EssenceAnalyzer::Impl::setEditUnitParams(signed char&, unsigned char& flags)
{
    switch (mpegHeader_.videoObjectPlane->vop_coding_type) {
    case VideoObjectPlane::I_VOP:
        flags = IndexFlags::RANDOM_ACCESS;
        break;
    case VideoObjectPlane::B_VOP:
        flags = IndexFlags::PREDICTION;
        break;
    default: // An S-VOP is predicted as a P-VOP is.
        flags = IndexFlags::FORWARD_PREDICTION;
    }
}

void MPEG4EssenceAnalyzer::Impl::updateMetadata(DataIO::Chain const&)
{
    if (auto* const metadata = collector<MPEG4VideoMetadataCollector>())
        metadata->receiveHeaders(mpegHeader_);
}

// The public class

MPEG4EssenceAnalyzer::MPEG4EssenceAnalyzer(Templates::SharedPtr<DataIO::SliceSource> source, std::uint8_t streamID)
    : AnalyzerFacade(std::in_place_type<Impl>, std::move(source), streamID)
{
}

unsigned char MPEG4EssenceAnalyzer::itemTypeIdentifier() const
{
    bool const isData = isClipWrappedMultiplex(impl<Impl>().wrappingKind, impl().wrappingScheme());
    return isData ? ItemType::GC_DATA : ItemType::GC_PICTURE;
}

unsigned char MPEG4EssenceAnalyzer::essenceElementType() const { return elementTypeOf(impl().wrappingScheme()); }

void MPEG4EssenceAnalyzer::wrappingScheme(std::uint8_t scheme) { impl().wrappingScheme(scheme); }

void MPEG4EssenceAnalyzer::wrappingKind(WrappingKind kind) { impl<Impl>().wrappingKind = kind; }

void MPEG4EssenceAnalyzer::storeAll(bool store) { impl<Impl>().storeAll = store; }

void MPEG4EssenceAnalyzer::paddGOVs(unsigned int size) { impl<Impl>().padding.groupSize(size); }

void MPEG4EssenceAnalyzer::decoderSonySpecificInfo(bool on) { impl<Impl>().decoderSpecificInfo(on); }

} // namespace Quorvel::GenericContainer::MPEG::MPEG4
