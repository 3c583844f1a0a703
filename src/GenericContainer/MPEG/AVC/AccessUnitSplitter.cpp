#include "AccessUnitSplitter.h"

#include <Quorvel/DataIO/CompareBytes.h>
#include <Quorvel/DataIO/NewSlice.h>
#include <Quorvel/Essence/MPEG/AVC/SliceLayers.h>
#include <Quorvel/Essence/MPEG/AVC/StartCodes.h>
#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>
#include <span>
#include <string>
#include <utility>

namespace Quorvel::GenericContainer::MPEG::AVC {

namespace {

/// A NAL unit before the first slice may have this many bytes behind those that are parsed.
constexpr std::uint64_t MAX_HEADER_NAL_UNIT_SIZE = 0x50000;

bool hasSliceHeader(std::uint8_t type)
{
    return type == NAL_SLICE || type == NAL_IDR_SLICE || type == NAL_SLICE_DATA_PARTITION_A;
}

/// Tells whether a NAL unit opens an access unit even when no parameter set is known yet.
bool opensStream(std::uint8_t type)
{
    return type == NAL_SEQUENCE_PARAMETER_SET || type == NAL_PICTURE_PARAMETER_SET || type == NAL_RESERVED_17 ||
           type == NAL_RESERVED_18;
}

bool haveSameOrderCount(SliceHeader const& left, SliceHeader const& right)
{
    if (left.picOrderCntType0Data && right.picOrderCntType0Data) {
        auto const &a = *left.picOrderCntType0Data, &b = *right.picOrderCntType0Data;
        return a.pic_order_cnt_lsb == b.pic_order_cnt_lsb &&
               a.delta_pic_order_cnt_bottom == b.delta_pic_order_cnt_bottom;
    }
    if (left.picOrderCntType1Data && right.picOrderCntType1Data)
        return left.picOrderCntType1Data->delta_pic_order_cnt == right.picOrderCntType1Data->delta_pic_order_cnt;
    return true;
}

/// Tells whether a slice belongs to the picture that the slice `first` has begun (H.264 clause 7.4.1.2.4).
bool continuesPicture(AVCCodedUnitData const& first, AVCCodedUnitData const& next)
{
    SliceHeader const& a = *first.nalUnitSliceHeader;
    SliceHeader const& b = *next.nalUnitSliceHeader;
    // The slices of one picture may use different PPS, but no two of them begin at the same macroblock.
    bool const beginsAnew =
        a.pic_parameter_set_id != b.pic_parameter_set_id && a.first_mb_in_slice == b.first_mb_in_slice;
    return !beginsAnew && a.frame_num == b.frame_num && a.field_pic_flag == b.field_pic_flag &&
           a.bottom_field_flag == b.bottom_field_flag && first.codedUnitIsReference() == next.codedUnitIsReference() &&
           haveSameOrderCount(a, b) && first.codedUnitIsIDR() == next.codedUnitIsIDR() &&
           (!first.codedUnitIsIDR() || a.idrPicIdData->idr_pic_id == b.idrPicIdData->idr_pic_id);
}

/// Tells whether a slice belongs to the field that completes the frame of the field `first`.
bool completesFrame(AVCCodedUnitData const& first, AVCCodedUnitData const& next)
{
    SliceHeader const& a = *first.nalUnitSliceHeader;
    SliceHeader const& b = *next.nalUnitSliceHeader;
    // An IDR field begins a frame, unless all fields of a stream are IDR, which H.264 does not allow. A reference field
    // completes no frame that a field without references has begun.
    bool const canFollow = (first.codedUnitIsIDR() || !next.codedUnitIsIDR()) &&
                           (first.codedUnitIsReference() || !next.codedUnitIsReference());
    return canFollow && b.field_pic_flag && a.frame_num == b.frame_num && a.bottom_field_flag != b.bottom_field_flag;
}

/// Copies a NAL unit without its start code and its trailing zero bytes. A view would keep a block of input alive.
std::unique_ptr<DataIO::Slice> copySignificantBytes(DataIO::Chain const& nalUnit)
{
    auto const whole = nalUnit.makeSlice(0, nalUnit.size());
    std::span<std::uint8_t const> bytes(whole->data(), whole->size());
    while (bytes.front() == 0)
        bytes = bytes.subspan(1);
    while (bytes.back() == 0)
        bytes = bytes.first(bytes.size() - 1);
    return DataIO::newSlice(bytes.subspan(1)); // The first byte is the last one of the start code.
}

void requireOwnParameterSets(AVCCodedPictureData const& picture)
{
    QUORVEL_ENFORCE(InvalidFormat, picture.spsLoadedThisFrame, "m_currentPictureData.spsLoadedThisFrame == true",
        "Did not receive a SequenceParameterSet before an I or IDR access unit.");
    QUORVEL_ENFORCE(InvalidFormat, picture.ppsLoadedThisFrame, "m_currentPictureData.ppsLoadedThisFrame == true",
        "Did not receive a PictureParameterSet before an I or IDR access unit.");
}

} // namespace

bool AccessUnitSplitter::synchronize(std::uint64_t maximumToSkip, DataIO::Chain& skipped)
{
    if (!scanner_.start(maximumToSkip, skipped))
        return false;
    while (!opensStream(scanner_.type())) {
        bool const delimiter = scanner_.type() == NAL_ACCESS_UNIT_DELIMITER;
        std::uint64_t const allowance = maximumToSkip - skipped.size();
        DataIO::Chain nalUnit;
        bool const found = scanner_.advance(std::max(allowance, delimiter ? MAX_HEADER_NAL_UNIT_SIZE : 0), nalUnit);
        if (found && delimiter && scanner_.type() == NAL_SEQUENCE_PARAMETER_SET) {
            openingDelimiter_ = std::move(nalUnit);
            return true;
        }
        skipped.push_back(nalUnit);
        if (!found || skipped.size() > maximumToSkip)
            return false;
    }
    return true;
}

std::optional<AccessUnit> AccessUnitSplitter::readHeader(SplitOptions const& options)
{
    AccessUnit unit;
    unit.bytes.push_back(openingDelimiter_);
    try {
        while (scanner_.hasNalUnit() && !hasSliceHeader(scanner_.type()))
            readNonSlice(unit, options);
        if (!scanner_.hasNalUnit())
            return std::nullopt;
        unit.picture.firstUnitData = nextSlice_.nalUnitSliceHeader ? std::exchange(nextSlice_, {}) : readSliceHeader();
    } catch (Exceptions::NotEnoughData const&) {
        scanner_.stop();
        return std::nullopt;
    }
    beginPicture(unit.picture, options);
    return unit;
}

void AccessUnitSplitter::readBody(AccessUnit& unit, SplitOptions const& options)
{
    try {
        do {
            // A jump from the first field could pass over the second one, which then would not be counted.
            std::uint64_t const size = unit.bytes.size() + scanner_.bytesRead();
            if (options.jumpSize > size && !unit.picture.isHalfFrame())
                scanner_.passOver(options.jumpSize - size);
            advance(MAX_NAL_UNIT_SIZE, unit.bytes);
        } while (scanner_.hasNalUnit() && !opensNextAccessUnit(unit.picture));
    } catch (Exceptions::NotEnoughData const&) {
        // The stream ends inside a slice header. What precedes that slice is still a unit.
        scanner_.stop();
    }
    if (unit.picture.kind == UnitKind::FIRST_FIELD)
        unpairedField_ = unit.picture.firstUnitData;
}

/// Moves the current NAL unit to `out`. Only the end of the stream, and not the limit, may leave no next one.
void AccessUnitSplitter::advance(std::uint64_t limit, DataIO::Chain& out)
{
    if (!scanner_.advance(limit, out) && scanner_.hasData()) {
        QUORVEL_THROW(InvalidFormat,
            (L"Found no start code within " + std::to_wstring(limit) + L" bytes of a NAL unit.").c_str());
    }
}

/// Moves a NAL unit that precedes the first slice into the unit, and parses it if it is a parameter set or an SEI.
void AccessUnitSplitter::readNonSlice(AccessUnit& unit, SplitOptions const& options)
{
    bool const always = !options.processParameterSetsOnce;
    if (scanner_.type() == NAL_SEQUENCE_PARAMETER_SET && (always || parameterSets_->contextSPSs.empty())) {
        readParameterSet(&ParameterSets::contextSPSs, &SequenceParameterSet::seq_parameter_set_id, unit.bytes);
        unit.picture.spsLoadedThisFrame = true;
    } else if (scanner_.type() == NAL_PICTURE_PARAMETER_SET && (always || parameterSets_->contextPPSs.empty())) {
        readParameterSet(&ParameterSets::contextPPSs, &PictureParameterSet::pic_parameter_set_id, unit.bytes);
        unit.picture.ppsLoadedThisFrame = true;
    } else {
        if (scanner_.type() == NAL_SEI && (always || firstUnit_))
            readSEI(unit.picture);
        advance(MAX_HEADER_NAL_UNIT_SIZE, unit.bytes);
    }
}

void AccessUnitSplitter::readSEI(AVCCodedPictureData& picture)
{
    // Only the slice that follows tells which SPS is active, so the one with the lowest identifier serves.
    SPSMap const& sets = parameterSets_->contextSPSs;
    auto sei = std::make_shared<SupplementalEnhancementInformation>();
    scanner_.load(*sei, sets.empty() ? nullptr : sets.begin()->second->vuiParameters.get());
    picture.seiMessages.push_back(std::move(sei));
}

/// Moves the current NAL unit to `out`, and keeps its parameter set unless it only repeats the one in force.
template <typename Set, typename Map>
void AccessUnitSplitter::readParameterSet(Map ParameterSets::*sets, UE8 Set::*id, DataIO::Chain& out)
{
    Templates::SharedPtr<Set> const set(new Set);
    scanner_.load(*set);
    DataIO::Chain nalUnit;
    advance(MAX_HEADER_NAL_UNIT_SIZE, nalUnit);
    set->push_back(copySignificantBytes(nalUnit));
    out.push_back(nalUnit);

    Map const& known = *parameterSets_.*sets;
    auto const former = known.find(*set.*id);
    if (former != known.end() && DataIO::haveSameBytes(*former->second, *set))
        return;
    if (parameterSets_.use_count() > 1)
        parameterSets_ = std::make_shared<ParameterSets>(*parameterSets_);
    (*parameterSets_.*sets)[*set.*id] = set;
}

AVCCodedUnitData AccessUnitSplitter::readSliceHeader()
{
    QUORVEL_ENFORCE(InvalidFormat, !parameterSets_->contextSPSs.empty(), "!m_currentPictureData.contextSPSs.empty ()",
        "File contains a VCL NAL unit without a previous Sequence Parameter Set.");
    QUORVEL_ENFORCE(InvalidFormat, !parameterSets_->contextPPSs.empty(), "!m_currentPictureData.contextPPSs.empty ()",
        "File contains a VCL NAL unit without a previous Picture Parameter Set.");
    auto const load = [this](auto layer) {
        scanner_.load(layer, scanner_.header(), parameterSets_->contextSPSs, parameterSets_->contextPPSs);
        return std::make_shared<SliceHeader const>(std::move(layer.sliceHeader));
    };
    auto slice = scanner_.type() == NAL_SLICE_DATA_PARTITION_A ? load(SliceDataPartitionALayer())
                                                               : load(SliceLayerWithoutPartitioning());
    return {std::move(slice), std::make_shared<NalUnitHeader::Data const>(scanner_.header().data)};
}

/// Completes and checks the record of a unit whose first slice has just become known.
void AccessUnitSplitter::beginPicture(AVCCodedPictureData& picture, SplitOptions const& options)
{
    picture.parameterSets = parameterSets_;
    AVCCodedUnitData const firstField = std::exchange(unpairedField_, {});
    if (firstField.nalUnitSliceHeader && completesFrame(firstField, picture.firstUnitData))
        picture.kind = UnitKind::SECOND_FIELD;
    else if (picture.firstSlice().field_pic_flag)
        picture.kind = UnitKind::FIRST_FIELD;

    auto const sps = picture.getActiveSPS();
    for (auto const& sei : picture.seiMessages)
        sei->validate(sps->vuiParameters.get(), &picture.firstSlice(), *sps);
    if (options.processParameterSetsOnce && !firstUnit_)
        picture.seiMessages = lastSEI_;
    else
        lastSEI_ = picture.seiMessages;
    firstUnit_ = false;

    if (options.checkForParameterSetsPresenceAtIFrames && picture.firstUnitData.codedUnitIsAnIntraUnit())
        requireOwnParameterSets(picture);
}

/// Tells whether the current NAL unit ends the unit of `picture`. The first slice of a second field joins the picture.
bool AccessUnitSplitter::opensNextAccessUnit(AVCCodedPictureData& picture)
{
    std::uint8_t const type = scanner_.type();
    if (!hasSliceHeader(type))
        return type == NAL_ACCESS_UNIT_DELIMITER || type == NAL_SEI || opensStream(type);

    AVCCodedUnitData slice = readSliceHeader();
    bool const inSecondField = picture.kind == UnitKind::BOTH_FIELDS;
    AVCCodedUnitData const& current = inSecondField ? picture.secondFieldUnitData : picture.firstUnitData;
    // Where every frame begins with an IDR field, all second fields have the same numbers. One that directly follows
    // another has lost its first field.
    bool const beginsAnotherField =
        inSecondField && slice.nalUnitSliceHeader->first_mb_in_slice == current.nalUnitSliceHeader->first_mb_in_slice;
    if (!beginsAnotherField && continuesPicture(current, slice))
        return false;
    if (picture.kind == UnitKind::FIRST_FIELD && completesFrame(picture.firstUnitData, slice)) {
        picture.kind = UnitKind::BOTH_FIELDS;
        picture.secondFieldUnitData = std::move(slice);
        return false;
    }
    nextSlice_ = std::move(slice);
    return true;
}

} // namespace Quorvel::GenericContainer::MPEG::AVC
