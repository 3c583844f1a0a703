#pragma once

#include <Quorvel/Metadata/Structural/Sets.h>

using Seconds = Quorvel::Templates::Rational<long long>;

/// Returns what the header metadata say, which is negative when they do not know.
Seconds durationOf(Quorvel::Metadata::Structural::TimelineTrack const& track);

/// Tells of essence in the file that the package does not play: its clips may be shorter, or it is one of several.
/// Returns false when the durations name none.
bool nameUnplayedEssence(Quorvel::Metadata::Structural::ContentStorage const& storage,
    Quorvel::Metadata::Structural::GenericPackage const& package);
