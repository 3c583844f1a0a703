#pragma once

#include <Quorvel/MXFIO/KLVSource.h>

namespace Quorvel::GenericStream {

/// A host implements this interface to supply the KLV packets of a generic stream (SMPTE ST 410). Its `next` appends
/// whole packets, with key and length, and gives them the duration 0.
class Source : public MXFIO::KLVSource {};

} // namespace Quorvel::GenericStream
