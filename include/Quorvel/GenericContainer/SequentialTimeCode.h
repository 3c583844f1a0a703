#pragma once

#include <Quorvel/GenericContainer/TimeCodeProvider.h>

#include <utility>

namespace Quorvel::GenericContainer {

/// A provider that gives its start timecode first, and then one frame more with each call of any of its operations.
template <typename TimeCodeType, typename Provider>
class SequentialTimeCodeCommon : public Provider {
public:
    QUORVEL_CLASS_ALLOCATION;

    explicit SequentialTimeCodeCommon(TimeCodeType const& start) : current_(start) {}

    Utils::TimeCode nextTimeCode() override { return nextTimeCodeCommon(); }
    void roundedFrameRate(unsigned char /*frameRate*/) override {}

    virtual TimeCodeType nextTimeCodeCommon()
    {
        if (!std::exchange(first_, false))
            ++current_;
        return current_;
    }

private:
    TimeCodeType current_;
    bool first_ = true;
};

class SequentialTimeCode : public SequentialTimeCodeCommon<Utils::TimeCode, TimeCodeProvider> {
public:
    using SequentialTimeCodeCommon::SequentialTimeCodeCommon;
};

class SequentialTimeCodeExtended : public SequentialTimeCodeCommon<Utils::TimeCodeExtended, TimeCodeExtendedProvider> {
public:
    using SequentialTimeCodeCommon::SequentialTimeCodeCommon;

    Utils::TimeCodeExtended nextTimeCodeExtended() override { return nextTimeCodeCommon(); }
};

} // namespace Quorvel::GenericContainer
