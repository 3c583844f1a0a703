#pragma once

#include <Quorvel/MXFIO/AS11/AS11Creator.h>

namespace Quorvel::MXFIO::AS11 {

/// Lets both timecodes start with the line-up signals, two minutes before a programme of the UK DPP.
inline void startAtLineUp(AS11Creator& creator)
{
    constexpr timeCodeParams_s LINE_UP_START{9, 58, 0, 0};
    creator.setInitialTimeCode(LINE_UP_START);
    creator.setInitialTimeCode_SystemItem(LINE_UP_START);
}

} // namespace Quorvel::MXFIO::AS11
