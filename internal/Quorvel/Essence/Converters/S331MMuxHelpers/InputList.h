#pragma once

#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/Essence/Converters/S331MMuxHelpers/EssenceSource.h>
#include <Quorvel/Essence/Wave/Chunks.h>

#include <memory>
#include <optional>
#include <vector>

namespace Quorvel::Essence::Converters::S331MMuxHelpers {

/// Turns the streams that a host gave the multiplexer into its inputs. It joins mono streams into pairs, and throws
/// for what an element cannot carry.
class InputList {
public:
    void addAES3(Templates::SharedPtr<DataIO::SliceSource> packets);
    void addWave(Templates::SharedPtr<DataIO::SliceSource> wave);
    void addPCM(
        Templates::SharedPtr<DataIO::SliceSource> pcm, Wave::FormatPCMChunk format, std::uint16_t validBitsPerSample);

    /// Gives the inputs in the order of their channels.
    std::vector<std::unique_ptr<EssenceSource>> finish();

private:
    struct PCMStream {
        Templates::SharedPtr<DataIO::SliceSource> source;
        Wave::FormatPCMChunk format;
        std::uint16_t validBitsPerSample;
    };

    static PCMStream paired(PCMStream const& first, PCMStream const& second);
    void append(PCMStream const& stream);
    void append(std::unique_ptr<EssenceSource> input);

    std::vector<std::unique_ptr<EssenceSource>> inputs_;
    std::optional<PCMStream> unpairedMono_;
    unsigned numberOfChannels_ = 0;
    unsigned bitsPerSample_ = 0;
};

} // namespace Quorvel::Essence::Converters::S331MMuxHelpers
