#pragma once

#include <Quorvel/MXFIO/AS11/AS11Creator.h>

// These functions describe a programme with sample values. They set every property that a host must set.

/// Adds the core framework and that of the UK DPP.
void describeProgramme(Quorvel::MXFIO::AS11::AS11Creator& creator, bool isHD);

/// Adds the only part of the programme, which begins with the file.
void describePart(Quorvel::MXFIO::AS11::AS11Creator& creator, unsigned long long frames);
