/*
 * Cuts a byte stream at its start codes. The bytes read of the current NAL unit gather in one
 * chain, and advance hands them out before the unread rest, which keeps the stream order.
 */
#include "NalUnitScanner.h"

#include <Quorvel/Essence/MPEG/AVC/StartCodes.h>

namespace Quorvel::GenericContainer::MPEG::AVC {

using namespace Essence::MPEG::AVC;

NalUnitScanner::NalUnitScanner(AVCBitSliceReader& reader) : reader_(reader), finder_(startCodeFinder(reader)) {}

bool NalUnitScanner::start(std::uint64_t limit, DataIO::Chain& skipped)
{
    // The search stops at a start code of four bytes, so just its first zero byte may precede the
    // prefix that advance looks for.
    constexpr std::uint64_t ZERO_BYTE_SIZE = 1;
    DataIO::SyncResult search;
    bool const found = longStartCodeFinder(reader_).find(limit, search);
    skipped.push_back(search.skipped);
    return found && advance(ZERO_BYTE_SIZE, skipped);
}

bool NalUnitScanner::advance(std::uint64_t limit, DataIO::Chain& out)
{
    out.push_back(bytes_);
    DataIO::SyncResult search;
    hasNalUnit_ = finder_.find(limit, search);
    if (hasNalUnit_) {
        // A zero byte right before the prefix belongs to the next NAL unit, so it moves over ahead
        // of the prefix.
        if (endsWithZeroByte(search.skipped))
            search.skipped.chopEnd(1, bytes_);
        reader_.read(START_CODE_PREFIX_SIZE, bytes_);
        load(header_);
    }
    out.push_back(search.skipped);
    return hasNalUnit_;
}

} // namespace Quorvel::GenericContainer::MPEG::AVC
