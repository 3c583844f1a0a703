#pragma once

#include <Quorvel/MXFIO/KLVSource.h>

namespace Quorvel::GenericStream {

/// A host implements this interface to supply the KLV packets of a generic stream (SMPTE ST 410).
class Source : public MXFIO::KLVSource {};

} // namespace Quorvel::GenericStream
