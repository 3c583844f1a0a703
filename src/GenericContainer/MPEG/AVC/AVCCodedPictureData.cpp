/*
 * Looks up the parameter sets, the picture timing and the intra state of an edit unit in its
 * parsed headers, going from the first slice to its PPS and from there to the SPS.
 */
#include "AVCCodedPictureData.h"

#include <algorithm>

namespace Quorvel::GenericContainer::MPEG::AVC {

namespace {

template <typename Map>
typename Map::mapped_type findSet(Map const& sets, std::uint8_t id)
{
    auto const found = sets.find(id);
    return found == sets.end() ? nullptr : found->second;
}

} // namespace

Templates::SharedPtr<PictureParameterSet> AVCCodedPictureData::getActivePPS() const
{
    if (!firstUnitData.nalUnitSliceHeader)
        return nullptr;
    return findSet(parameterSets->contextPPSs, firstSlice().pic_parameter_set_id);
}

Templates::SharedPtr<SequenceParameterSet> AVCCodedPictureData::getActiveSPS() const
{
    auto const pps = getActivePPS();
    return pps ? findSet(parameterSets->contextSPSs, pps->seq_parameter_set_id) : nullptr;
}

PictureTimingSEIMessage const* AVCCodedPictureData::searchPictureTimingSEIMessage() const
{
    for (auto const& sei : seiMessages) {
        for (SEIMessage const& message : sei->messages) {
            // The search ends at the first message of this type, even if the cast yields null.
            if (message.type == AbstractSEIPayloadMessage::PIC_TIMING)
                return dynamic_cast<PictureTimingSEIMessage const*>(message.payload.message.get());
        }
    }
    return nullptr;
}

bool AVCCodedPictureData::isWhollyIntra() const
{
    // The unit must have a first slice. The second field is consulted only for BOTH_FIELDS, since
    // its headers are null in other units.
    return firstUnitData.codedUnitIsAnIntraUnit() &&
           (kind != UnitKind::BOTH_FIELDS || secondFieldUnitData.codedUnitIsAnIntraUnit());
}

} // namespace Quorvel::GenericContainer::MPEG::AVC
