#pragma once

#include <Quorvel/Essence/MPEG/AVC/PictureTimingSEIMessage.h>
#include <Quorvel/Essence/MPEG/AVC/SliceHeader.h>

#include <memory>
#include <vector>

namespace Quorvel::GenericContainer::MPEG::AVC {

using namespace Essence::MPEG::AVC;

/// The last SPS and PPS of each identifier that a stream has carried so far. The chain of each set holds a copy of its
/// whole NAL unit, from the header byte to the last byte that is not zero.
struct ParameterSets {
    SPSMap contextSPSs;
    PPSMap contextPPSs;
};

/// The two headers of a slice. Both are set or both are null, and the questions are only for a unit that has them.
struct AVCCodedUnitData {
    bool codedUnitIsAnIntraUnit() const { return nalUnitSliceHeader->isIntra(); }
    bool codedUnitIsPUnit() const { return nalUnitSliceHeader->isPredictive(); }
    bool codedUnitIsBUnit() const { return nalUnitSliceHeader->isBiPredictive(); }
    bool codedUnitIsIDR() const { return nalUnitHeaderData->nal_unit_type == NAL_IDR_SLICE; }
    bool codedUnitIsReference() const { return nalUnitHeaderData->nal_ref_idc != 0; }

    std::shared_ptr<SliceHeader const> nalUnitSliceHeader;
    std::shared_ptr<NalUnitHeader::Data const> nalUnitHeaderData;
};

/// Says what an edit unit holds. The two fields of a frame are one unit unless a delimiter, a parameter set or an SEI
/// stands between them. A field that the next frame follows in place of its partner is unpaired, and stands for a
/// frame.
enum class UnitKind { FRAME, BOTH_FIELDS, FIRST_FIELD, SECOND_FIELD, UNPAIRED_FIELD };

/// What the headers of one edit unit say. A copy shares the parsed structures, which never change. The type of a
/// picture is that of its first slice.
struct AVCCodedPictureData {
    /// These two return an empty pointer when there is no first slice, or the set that it names is missing.
    Templates::SharedPtr<PictureParameterSet> getActivePPS() const;
    Templates::SharedPtr<SequenceParameterSet> getActiveSPS() const;
    /// Returns the first picture timing message, or null. It lives as long as this record.
    PictureTimingSEIMessage const* searchPictureTimingSEIMessage() const;

    SliceHeader const& firstSlice() const { return *firstUnitData.nalUnitSliceHeader; }
    bool isFieldCoded() const { return kind != UnitKind::FRAME; }
    bool isHalfFrame() const { return kind == UnitKind::FIRST_FIELD || kind == UnitKind::SECOND_FIELD; }
    bool startsFrame() const { return kind != UnitKind::SECOND_FIELD; }
    /// Tells whether all pictures of the unit are intra, which for two fields means both.
    bool isWhollyIntra() const;

    std::shared_ptr<ParameterSets const> parameterSets;
    UnitKind kind = UnitKind::FRAME;
    AVCCodedUnitData firstUnitData;
    /// This is set only in a unit that holds both fields.
    AVCCodedUnitData secondFieldUnitData;
    bool spsLoadedThisFrame = false;
    bool ppsLoadedThisFrame = false;
    std::vector<std::shared_ptr<SupplementalEnhancementInformation const>> seiMessages;
};

} // namespace Quorvel::GenericContainer::MPEG::AVC
