#pragma once

#include <Quorvel/GenericContainer/AnalyzerFacade.h>
#include <Quorvel/Templates/SharedPtr.h>

#include <string>
#include <vector>

namespace Quorvel::Tests {

/// Says what essence a scripted analyzer makes up. The lists are used over and over, an entry for each unit.
struct Script {
    using Kind = GenericContainer::EssenceAnalyzer::EssenceAnalyzerType;

    Kind kind = Kind::Picture;
    long long unitCount = 3;
    std::vector<unsigned int> sizes{1000};
    /// With this the essence is constant in size, and its bound is the first of the sizes unless one is given.
    bool constant = false;
    int bound = 0;
    /// The rate of the track; 0 takes that of the container.
    Templates::Rational<int> rate{};
    /// The durations are in seconds. Without any, each unit lasts one period of the rate.
    std::vector<Templates::Rational<int>> durations{};
    /// The pictures in stored order: I, P, B, or i for the I picture of an open GOP. Without any, none is predicted.
    std::string pictures{};
    /// The analyzer gives these temporal offsets itself. Without any, the container derives them.
    std::vector<signed char> temporalOffsets{};
    /// Each unit has a sequence header and can be decoded alone, as D-10 pictures are.
    bool sequenceHeaders = false;
    /// The timecodes are counts of frames at 25 per second, and -1 stands for none.
    std::vector<long long> timecodes{};
    unsigned char elementType = 0x05;
    /// The null essence for a content package outside the essence has this many bytes.
    unsigned int nullSize = 0;
};

/// Returns an analyzer whose units are all views on one block of the letter 'e'.
Templates::SharedPtr<GenericContainer::EssenceAnalyzer> scripted(Script const& script);

} // namespace Quorvel::Tests
