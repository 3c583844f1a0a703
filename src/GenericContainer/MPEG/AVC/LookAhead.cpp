/*
 * Alternates between reading the header and the body of access units, and queues them while their
 * frames wait for a display position. Headers feed the order counter and the display order, so
 * that a frame can be placed before its body is read. A failure or the end of the stream settles
 * all frames, after which the queue can be emptied.
 */
#include "LookAhead.h"

#include <utility>

namespace Quorvel::GenericContainer::MPEG::AVC {

bool LookAhead::synchronize(std::uint64_t maximumToSkip, DataIO::Chain& skipped)
{
    if (next_ == Next::START && splitter_.synchronize(maximumToSkip, skipped))
        next_ = Next::HEADER;
    return next_ != Next::START;
}

void LookAhead::fill(SplitOptions const& options)
{
    // A second field has no display entry of its own. It uses the one that was taken with its
    // first field.
    auto const oldestIsSettled = [this] {
        return !units_.empty() && (!units_.front().picture.startsFrame() || displayOrder_.ready());
    };
    while (next_ != Next::END && !oldestIsSettled())
        readOn(options);
}

AccessUnit LookAhead::take(SplitOptions const& options)
{
    // Only the last unit can lack its body, so this matters just when the oldest is also the last.
    // If the read fails, the exception leaves before the emptied queue is touched.
    if (units_.size() == 1 && next_ == Next::BODY)
        readOn(options);
    AccessUnit unit = std::move(units_.front());
    units_.pop_front();
    if (unit.picture.startsFrame())
        display_ = displayOrder_.take();
    return unit;
}

/// Reads the body of the last unit if that is missing, and else the header of the next one.
void LookAhead::readOn(SplitOptions const& options)
{
    try {
        if (next_ == Next::BODY) {
            splitter_.readBody(units_.back(), options);
            next_ = Next::HEADER;
        } else {
            readHeader(options);
        }
    } catch (...) {
        // In this state the last unit has only its header, and must not be handed out as a whole
        // one.
        if (next_ == Next::BODY)
            units_.pop_back();
        end();
        throw;
    }
}

void LookAhead::readHeader(SplitOptions const& options)
{
    std::optional<AccessUnit> unit = splitter_.readHeader(options);
    if (!unit)
        return end();
    AVCCodedPictureData const& picture = unit->picture;
    std::int64_t const orderCount = orderCounter_.next(picture.firstUnitData, *picture.getActiveSPS());
    if (picture.startsFrame()) {
        // The counts start anew at an IDR picture, so the old sequence must be closed before the
        // new count is added, or it could clash with an earlier one.
        if (picture.firstUnitData.codedUnitIsIDR())
            displayOrder_.close();
        displayOrder_.add(orderCount);
        // If a field without a partner lasted half a frame, all later frames would straddle two content packages.
        if (!units_.empty() && units_.back().picture.kind == UnitKind::FIRST_FIELD)
            units_.back().picture.kind = UnitKind::UNPAIRED_FIELD;
    }
    units_.push_back(std::move(*unit));
    next_ = Next::BODY;
}

void LookAhead::end()
{
    displayOrder_.close();
    next_ = Next::END;
}

} // namespace Quorvel::GenericContainer::MPEG::AVC
