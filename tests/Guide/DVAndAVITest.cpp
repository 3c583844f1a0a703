// The functions of this file are the code of docs/dv-and-avi.md. They use the library as a host does.

#include "Guide.h"

#include <Quorvel/DataIO/BufferSliceSource.h>
#include <Quorvel/DataIO/Memory/MemoryBlockFactory.h>
#include <Quorvel/Essence/Converters/PCMToWave.h>
#include <Quorvel/GenericContainer/DV/DVEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/DV/DVInfo.h>
#include <Quorvel/GenericContainer/DV/DVListener.h>
#include <Quorvel/GenericContainer/DV/DVSoundListener.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>

#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <algorithm>
#include <string>
#include <utility>

namespace {

using namespace GenericContainer;

// The sound of one channel pair of a DV stream, with silence where there is none.
class DVSound : public DataIO::BufferSliceSource, DV::DVListener, DV::DVSoundListener {
public:
    static constexpr int SAMPLING_RATE = 48'000;
    static constexpr int SAMPLE_SIZE = 4; // This is that of two channels with 16 bits.

    DVSound(SharedPtr<DataIO::SliceSource> const& stream, unsigned int pair) : analyzer_(stream, this), pair_(pair)
    {
        analyzer_.setSoundListener(this);
    }

    std::unique_ptr<DataIO::Slice> read(std::uint64_t size) override
    {
        while (accessible() == 0 && !closed())
            readPicture();
        return BufferSliceSource::read(size);
    }

private:
    void readPicture()
    {
        EditUnit picture;
        if (!analyzer_.nextEditUnit(picture))
            return close();
        seconds_ = seconds_ + Templates::Rational<long long>(picture.duration);
        std::uint64_t const end = seconds_.numerator() * SAMPLING_RATE / seconds_.denominator() * SAMPLE_SIZE;
        if (accessible() == 0 && end > absoluteOffset()) {
            auto const silence = DataIO::Memory::MemoryBlockFactory::instance()->create(end - absoluteOffset());
            std::fill_n(silence.block()->buffer(), silence.block()->size(), 0);
            write(std::make_unique<DataIO::Slice>(silence.block()));
        }
    }

    void processEditUnit(DV::DVInfo& info) override
    {
        if (info.isAudioValid() && info.getAudioSamplingRate() != SAMPLING_RATE)
            throw std::runtime_error("The sound has another sampling rate.");
    }

    void handleSoundFrame(std::unique_ptr<DataIO::Slice> sound, unsigned int pair) override
    {
        if (pair == pair_)
            write(std::move(sound));
    }

    DV::DVEssenceAnalyzer analyzer_;
    unsigned int pair_;
    Templates::Rational<long long> seconds_;
};

std::vector<Analyzer> openDV(wchar_t const* path)
{
    SharedPtr<DV::DVEssenceAnalyzer> const pictures(new DV::DVEssenceAnalyzer(openFile(path), nullptr));
    pictures->ignoreAudio(true); // It gets tracks of its own.
    pictures->markAudioAsInvalid(true);
    pictures->preload();
    std::vector<Analyzer> analyzers{pictures};
    for (unsigned int pair = 0; pair < pictures->audioPairCount(); ++pair) {
        Essence::Converters::PCMToWave::WaveHeaderStructure const format{
            16, 2, DVSound::SAMPLE_SIZE, DVSound::SAMPLING_RATE, DVSound::SAMPLING_RATE * DVSound::SAMPLE_SIZE, 1};
        SharedPtr<DataIO::SliceSource> const sound(new DVSound(openFile(path), pair));
        SharedPtr<DataIO::SliceSource> const wave(new Essence::Converters::PCMToWave(sound, format));
        analyzers.emplace_back(new Wave::WaveEssenceAnalyzer(wave));
    }
    return analyzers;
}

// The tests begin here.

TEST(DVAndAVI, PutsSilenceWhereDVHasNoSound)
{
    Tests::TemporaryFolder const folder;
    auto const dv = [&](std::string const& input) {
        return Tests::readString(
            Tests::ffmpeg(input + " -t 0.4 -c:v dvvideo -pix_fmt yuv422p -ac 2", folder / L"part.dv"));
    };
    std::string const pictures = "-f lavfi -i testsrc2=s=720x576:r=25";
    std::string const mute = dv(pictures);
    std::string const loud = dv(pictures + " -f lavfi -i anoisesrc=r=48000");
    std::string const sound =
        Tests::outputOf("ffmpeg -v error -i " + Tests::shellWord(folder / L"part.dv") + " -f s16le -");
    std::string const stream = mute + loud + mute;
    std::wstring const file = folder / L"whole.dv";
    Tests::writeFile(file, {stream.begin(), stream.end()});

    std::wstring const output = folder / L"output.mxf";
    wrap(openDV(file.c_str()), output.c_str(), loadDictionary(Tests::dictionaryFile().c_str()));
    std::vector<std::string> tracks;
    for (Tests::Deliveries const& track : Tests::tracksOf(*Tests::OpenFile(output).essence()))
        tracks.push_back(Tests::joinedBytes(track));

    std::string const silence(sound.size(), '\0');
    EXPECT_THAT(tracks,
        testing::ElementsAre(testing::SizeIs(stream.size()), silence + sound + silence, silence + silence + silence));
}

} // namespace
