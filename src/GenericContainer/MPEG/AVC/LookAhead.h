#pragma once

#include "AccessUnitSplitter.h"
#include "DisplayOrder.h"
#include "PictureOrderCounter.h"

#include <deque>

namespace Quorvel::GenericContainer::MPEG::AVC {

/// Reads access units ahead until the display order around the oldest one is known. After an exception it reads no
/// further, and only hands out the whole units that it has.
class LookAhead {
public:
    /// The reader must outlive this object.
    explicit LookAhead(AVCBitSliceReader& reader) : splitter_(reader) {}

    /// Goes to the first access unit, as AccessUnitSplitter does. Once that was found, this only returns true.
    bool synchronize(std::uint64_t maximumToSkip, DataIO::Chain& skipped);
    /// Reads until the oldest unit can be taken, or until the stream ends without one.
    void fill(SplitOptions const& options);
    /// Takes the oldest unit, for which `fill` must have been called.
    AccessUnit take(SplitOptions const& options);

    /// Returns the units that wait, in stored order. The body of the last one may not have been read yet.
    std::deque<AccessUnit> const& units() const { return units_; }
    /// Returns the display order at the frame to which the unit taken last belongs.
    TemporalOffsetInformation const& displayOfTakenUnit() const { return display_; }
    ParameterSets const& parameterSets() const { return splitter_.parameterSets(); }

private:
    void readOn(SplitOptions const& options);
    void readHeader(SplitOptions const& options);
    void end();

    enum class Next { START, HEADER, BODY, END };

    AccessUnitSplitter splitter_;
    PictureOrderCounter orderCounter_;
    DisplayOrder displayOrder_;
    std::deque<AccessUnit> units_;
    TemporalOffsetInformation display_;
    Next next_ = Next::START;
};

} // namespace Quorvel::GenericContainer::MPEG::AVC
