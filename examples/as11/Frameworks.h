#pragma once

#include <Quorvel/MXFIO/AS11/AS11Creator.h>

/// Describes a programme with sample values, and sets every property that a host must set.
void describeProgramme(Quorvel::MXFIO::AS11::AS11Creator& creator, bool isHD);
