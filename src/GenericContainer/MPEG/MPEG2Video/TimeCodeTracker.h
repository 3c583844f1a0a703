#pragma once

#include <Quorvel/Utils/SMPTETimeCode.h>

namespace Quorvel::GenericContainer::MPEG::MPEG2Video {

struct MPEGHeaders;

/// Gives each picture its time code: that of its GOP header, else that of its SMPTE 328M user data, else the one
/// before, advanced by the time that has elapsed. An encoder that writes the same time code into every GOP header
/// has none, so the time code stands still from the second such header on.
class TimeCodeTracker {
public:
    /// Goes on to the next picture. SMPTE 328M digits that stand for no frame throw InvalidValue.
    void receive(MPEGHeaders const& headers, bool ignoreS328M);
    /// The time code is undefined until the stream has given one.
    Utils::TimeCode const& current() const { return current_; }

private:
    void takeFromGOP(Utils::TimeCode const& timeCode);

    Utils::TimeCode current_;
    Utils::TimeCode firstOfGOP_;
    int fieldsNotCounted_ = 0;
    bool frozen_ = false;
};

} // namespace Quorvel::GenericContainer::MPEG::MPEG2Video
