/*
 * Works out track bounds, package durations and time codes from edit rates, origins and sequence
 * durations. Times are kept as exact fractions of seconds, so tracks with different edit rates can
 * be compared without rounding, and frames are rounded only when a time code is made. Values that
 * are absent or out of range lead to no bounds, UNKNOWN_DURATION or an empty time code. Reading
 * the drop frame flag is stricter and throws on an incomplete time code track, which also reaches
 * callers who ask for a time code.
 */
#include <Quorvel/Metadata/Structural/PackageFunctions.h>

#include <Quorvel/Metadata/Structural/Sets.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Templates/Fractions.h>

#include <optional>

namespace Quorvel::Metadata::Structural {

namespace {

using Seconds = Templates::Rational<long long>;

// Callers of packageDurationInSeconds get this value too and must test for it before they
// calculate with the result.
constexpr Seconds UNKNOWN_DURATION(-1);

struct Bounds {
    Seconds start;
    Seconds end;
};

/// The result of a calculation with numbers from a file, or nothing when it is out of range.
template <typename Calculation>
auto inRange(Calculation calculate) -> std::optional<decltype(calculate())>
{
    // Fractions report a result out of range with InvalidValue; other exceptions pass through.
    try {
        return calculate();
    } catch (Exceptions::InvalidValue const&) {
        return std::nullopt;
    }
}

/// Nothing when the track has none, or one that is no rate.
std::optional<Seconds> editRateOf(TimelineTrack const& track)
{
    Types::Rational const* const rate = track.editRate();
    // A numerator of 0 has to be refused as well, because boundsOf divides by the rate.
    if (!rate || rate->isUndefined() || rate->numerator() == 0)
        return std::nullopt;
    return Seconds(rate->value());
}

std::optional<Bounds> boundsOf(TimelineTrack const& track)
{
    Sequence const* const sequence = track.sequence();
    Types::Length const* const duration = sequence ? sequence->duration() : nullptr;
    Types::Position const* const origin = track.origin();
    auto const rate = editRateOf(track);
    // A duration of -1 is treated like an absent one.
    if (!duration || duration->value() == -1 || !origin || !rate)
        return std::nullopt;
    return inRange([&] {
        // Origin and duration count edit units, so dividing by the rate gives seconds: at 25/1, an
        // origin of 50 and a duration of 100 give 2 to 6.
        Seconds const start = Seconds(origin->value()) / *rate;
        return Bounds{start, start + Seconds(duration->value()) / *rate};
    });
}

/// The edit rate in whole frames per second; 0 when no time code has that rate.
std::uint8_t frameRateOf(TimelineTrack const& track)
{
    auto const rate = editRateOf(track);
    // Rounding up takes 30000/1001 to 30 and 24000/1001 to 24.
    long long const frames = rate ? roundedUp(*rate) : 0;
    // The upper limit is what the return type can hold: 255 passes, 256 gives 0.
    return frames > 0 && frames <= 255 ? static_cast<std::uint8_t>(frames) : 0;
}

} // namespace

// Writes start and end only on success; with false they keep what the caller had in them.
bool trackBoundsInSeconds(TimelineTrack const* track, Seconds& start, Seconds& end)
{
    auto const bounds = track ? boundsOf(*track) : std::nullopt;
    if (!bounds)
        return false;
    start = bounds->start;
    end = bounds->end;
    return true;
}

// The span from the earliest start to the latest end, not a sum: tracks from 0 to 4 and from 1 to
// 6 give 6. A single essence track without bounds makes the whole duration unknown, and so does a
// package without essence tracks.
Seconds packageDurationInSeconds(GenericPackage const& package)
{
    std::list<TimelineTrack*> tracks;
    getAllEssenceTracks(package, tracks);
    std::optional<Bounds> all;
    for (TimelineTrack const* const track : tracks) {
        auto const bounds = boundsOf(*track);
        if (!bounds)
            return UNKNOWN_DURATION;
        all = all ? Bounds{std::min(all->start, bounds->start), std::max(all->end, bounds->end)} : *bounds;
    }
    return all ? inRange([&] { return all->end - all->start; }).value_or(UNKNOWN_DURATION) : UNKNOWN_DURATION;
}

Utils::TimeCode packageDurationAsTimeCode(GenericPackage const& package)
{
    TimelineTrack const* const track = getTimecodeTrack(package);
    std::uint8_t const frameRate = track ? frameRateOf(*track) : 0;
    Seconds const duration = frameRate ? packageDurationInSeconds(package) : UNKNOWN_DURATION;
    if (duration == UNKNOWN_DURATION)
        return {};
    // Uses the exact edit rate and not the rounded frameRate: 100 seconds at 30000/1001 are
    // 2997.003 frames, so 2998, where 30 would give 3000. The rate can be dereferenced because
    // frameRate is 0 without one.
    auto const frames = inRange([&] { return roundedUp(duration * *editRateOf(*track)); });
    return frames ? Utils::TimeCode(frameRate, *frames, isDropFrame(track)) : Utils::TimeCode();
}

Utils::TimeCode startTimecode(GenericPackage const& package)
{
    TimelineTrack const* const track = getTimecodeTrack(package);
    std::uint8_t const frameRate = track ? frameRateOf(*track) : 0;
    if (!frameRate || track->sequence()->structuralComponentsCount() == 0)
        return {};
    // Only the first component counts, both for the start and for the drop frame flag.
    auto const* const component = dynamic_cast<TimecodeComponent const*>(track->sequence()->structuralComponent(0));
    Types::Position const* const start = component ? component->startTimecode() : nullptr;
    return start ? Utils::TimeCode(frameRate, start->value(), isDropFrame(track)) : Utils::TimeCode();
}

bool isDropFrame(TimelineTrack const* track)
{
    // A null track ends in the same error as a track without a sequence.
    Sequence const* const sequence = track ? track->sequence() : nullptr;
    QUORVEL_ENFORCE(InvalidFormat, sequence, "seq != 0", "Timecode track has no sequence");
    QUORVEL_ENFORCE(InvalidFormat, sequence->structuralComponentsCount() != 0, "count != 0",
        "Timecode track has no timecode components");
    StructuralComponent const* const component = sequence->structuralComponent(0);
    QUORVEL_ENFORCE(InvalidFormat, component, "component != 0", "Timecode track has no timecode components");
    auto const* const timecode = dynamic_cast<TimecodeComponent const*>(component);
    QUORVEL_ENFORCE(InvalidFormat, timecode, "tc != 0", "Timecode component has invalid type");
    Types::Boolean const* const dropFrame = timecode->dropFrame();
    QUORVEL_ENFORCE(InvalidFormat, dropFrame, "b != 0", "Timecode component does not have the 'dropFrame' element");
    return dropFrame->value();
}

} // namespace Quorvel::Metadata::Structural
