#pragma once

#include "Common.h"

#include <Quorvel/Essence/Wave/WaveWriter.h>

#include <optional>
#include <string>

namespace Jobs {

/// Returns the body of the "bext" chunk (EBU Tech 3285) for a track that was a broadcast WAVE file, and else nothing.
/// Its texts come from the descriptive metadata in which the library keeps them. `start` is the `startTimeOf` the
/// package, so the time reference counts whole frames.
std::string broadcastExtensionOf(Quorvel::Metadata::Structural::SourcePackage const& package,
    Quorvel::Metadata::Structural::TimelineTrack const& track, std::optional<Seconds> const& start);

/// Writes a WAVE file with such a chunk, unless that is empty.
class BroadcastWriter final : public Quorvel::Essence::Wave::WaveWriter {
public:
    BroadcastWriter(Quorvel::DataIO::DataSink& sink, std::uint16_t bitsPerSample, std::uint32_t samplesPerSecond,
        std::uint16_t numberOfChannels, std::uint16_t formatTag, std::string extension);

    void writeAdditionalChunks() override;
    std::uint32_t headerSize() const override;

private:
    std::string const extension_;
};

} // namespace Jobs
