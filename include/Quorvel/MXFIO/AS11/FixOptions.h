#pragma once

#include <Quorvel/MXFIO/AS11/Enumerations.h>

#include <cstdint>
#include <string>
#include <vector>

namespace Quorvel::MXFIO::AS11::Detail {

/// FixOptions holds what `AS11Creator` and `MetadataAS11Helper` write into finished header metadata. Hosts use the
/// setters of those classes.
struct FixOptions {
    /// Gives the next sound track its own position, counted from 0, as its order, if any track has an order.
    void continueTrackOrder()
    {
        if (!trackOrder.empty())
            trackOrder.push_back(static_cast<unsigned int>(trackOrder.size()));
    }

    Enumerations::AFD afd;
    std::uint8_t minorVersion;
    Enumerations::SignalStandardEnum signalStandard = Enumerations::SIGNAL_STANDARD_NONE;
    Enumerations::EBUAudioAllocations audioAllocation = Enumerations::LAYOUT_UNDEFINED;
    Enumerations::FPA_PASS fpaPass = Enumerations::FPA_NOT_TESTED;
    int lineUpStartSeconds = 0;
    int identClockStartSeconds = 90;
    std::wstring title{};
    /// This has a value for each of the first sound tracks, in the order of their TrackIDs in the file package.
    std::vector<unsigned int> trackOrder{};
};

} // namespace Quorvel::MXFIO::AS11::Detail
