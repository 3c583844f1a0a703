// This is the code of docs/saving.md, which uses the library as a host does.

#include "Guide.h"

#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/Essence/Converters/S331MDemux.h>
#include <Quorvel/Essence/Wave/WaveWriter.h>
#include <Quorvel/GenericContainer/RP224UniversalLabels.h>
#include <Quorvel/MXFIO/EssenceReader.h>
#include <Quorvel/MXFIO/Reader2.h>

#include <algorithm>
#include <bit>
#include <map>
#include <optional>

#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>

#include <gtest/gtest.h>

#include <filesystem>
#include <sstream>

namespace {

using Labels = GenericContainer::RP224UniversalLabels;
using Essence::Wave::WaveWriter;

Labels::EssenceKind kindOf(FileDescriptor const* descriptor)
{
    auto const* const label = descriptor ? descriptor->essenceContainer() : nullptr;
    return label ? Labels::essenceContainerInfo(*label).essenceKind : Labels::ESSENCE_UNKNOWN;
}

// Returns null unless the track is PCM whose format is known.
GenericSoundEssenceDescriptor const* formatOfPCM(FileDescriptor const* descriptor)
{
    auto const kind = kindOf(descriptor);
    auto const* const sound = dynamic_cast<GenericSoundEssenceDescriptor const*>(descriptor);
    bool const isPCM = kind == Labels::ESSENCE_BWF || kind == Labels::ESSENCE_AES3 || kind == Labels::ESSENCE_D10;
    bool const isWhole = sound && sound->channelCount() && sound->quantizationBits() && sound->audioSamplingRate();
    return isPCM && isWhole ? sound : nullptr;
}

wchar_t const* extensionOf(FileDescriptor const* descriptor)
{
    if (formatOfPCM(descriptor))
        return L".wav";
    switch (kindOf(descriptor)) {
    case Labels::ESSENCE_MPEG_ES:
        return dynamic_cast<GenericSoundEssenceDescriptor const*>(descriptor) ? L".mp2" : L".m2v";
    case Labels::ESSENCE_D10:
        return L".m2v";
    case Labels::ESSENCE_AVC_BYTE_STREAM:
        return L".h264";
    case Labels::ESSENCE_DV:
        return L".dv";
    case Labels::ESSENCE_VC3:
        return L".vc3";
    case Labels::ESSENCE_PRORES:
        return L".prores";
    case Labels::ESSENCE_JPEG2000:
        return L".j2c";
    case Labels::ESSENCE_AAC_ADTS:
        return L".aac";
    default:
        return L".bin";
    }
}

// Makes PCM of 24 bits of the sound of D-10, which is SMPTE 331M, whatever its descriptor says.
class D10Writer : public Essence::Converters::S331MDemux {
public:
    D10Writer(WaveWriter& wave, unsigned int channels) : S331MDemux(channels), wave_(wave)
    {
        ignoreValidChannelFlag(true); // Otherwise compressed sound comes out at full scale.
    }

    void handleGroupFormat(std::uint8_t, Templates::Rational<int> const&, std::uint8_t) override {}
    void handleGroupData(std::size_t group, KLV::Value& samples) override
    {
        if (group == 0)
            wave_.handleData(samples);
    }

private:
    WaveWriter& wave_;
};

// A file for one track: WAVE for PCM, and else the essence as it is.
class TrackFile {
public:
    TrackFile(std::wstring const& path, FileDescriptor const* descriptor) : sink_(path.c_str(), false, 128 * 1024)
    {
        auto const* const pcm = formatOfPCM(descriptor);
        if (!pcm)
            return;
        bool const isD10 = kindOf(descriptor) == Labels::ESSENCE_D10;
        unsigned int const channels = pcm->channelCount()->value();
        unsigned int const group = std::min(std::bit_ceil(channels), 8U); // D-10 is split into 1, 2, 4 or 8 channels.
        wave_.emplace(sink_, isD10 ? 24 : pcm->quantizationBits()->value(),
            pcm->audioSamplingRate()->value().numerator(), isD10 ? group : channels, Essence::Wave::FORMAT_TAG_PCM);
        if (isD10)
            d10_.emplace(*wave_, group);
    }

    void append(KLV::Value& essence)
    {
        if (d10_)
            d10_->handleData(essence);
        else if (wave_)
            wave_->handleData(essence);
        else
            while (std::uint64_t const size = std::min<std::uint64_t>(essence.remaining(), buffer_.size())) {
                essence.readValue(buffer_.data(), size); // This throws where the file is cut short.
                sink_.write(buffer_.data(), size);
            }
    }

    void close()
    {
        if (wave_) {
            sink_.seek(0);
            wave_->updateHeader();
        }
        if (!sink_.flush())
            throw std::runtime_error("A track cannot be saved.");
    }

private:
    DataIO::File::FileDataSink sink_;
    std::optional<WaveWriter> wave_;
    std::optional<D10Writer> d10_;
    std::vector<std::uint8_t> buffer_ = std::vector<std::uint8_t>(256 * 1024);
};

// Saves all that is stored of each track. So pictures and sound stay together where the file plays only a part of them.
void saveTracks(wchar_t const* path, std::wstring const& folder, Dictionary const& dictionary)
{
    DataIO::File::FileDataSource file(path, 32 * 1024);
    MXFIO::Reader2 reader(file, dictionary, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
    auto const metadata = reader.backwardFirstPartitionWithFinalMetadata()->metadata();
    Preface const* const preface = metadata ? findPreface(*metadata) : nullptr;
    ContentStorage const* const storage = preface ? preface->contentStorage() : nullptr;
    if (!storage)
        throw std::runtime_error("The file has no header metadata.");
    for (unsigned int i = 0; i < storage->packagesCount(); ++i) {
        auto const* const package = dynamic_cast<SourcePackage const*>(storage->package(i));
        if (!package || !dynamic_cast<FileDescriptor const*>(package->descriptor()))
            continue;
        MXFIO::EssenceReader essence(reader, *preface, *package, false, false, nullptr);
        essence.indexTableHandlingMode(MXFIO::EssenceReader::FILE_ORDER);
        std::map<std::uint32_t, TrackFile> files;
        for (MXFIO::EssenceReader::ElementEditUnit unit;;) {
            essence.nextElementEditUnit(MAXIMUM_TO_SKIP, unit);
            if (!unit.editUnit.packet)
                break;
            std::wstring const name = std::to_wstring(i) + L"-" + std::to_wstring(unit.trackID);
            std::wstring const output = folder + L"/" + name + extensionOf(unit.descriptor);
            auto const track = files.try_emplace(unit.trackID, output, unit.descriptor).first;
            track->second.append(unit.editUnit.packet->value());
        }
        for (auto& [trackID, track] : files)
            track.close();
    }
    if (!reader.footerPartition())
        throw std::runtime_error("The end of the file is missing, so its tracks may be too short.");
}

// The tests begin here.

TEST(Saving, GivesEachTrackAFileThatOtherProgramsRead)
{
    Dictionary const dictionary = loadDictionary(Tests::dictionaryFile().c_str());
    Tests::TemporaryFolder const folder;
    std::string const input = "-f lavfi -i testsrc2=s=720x608:r=25 -f lavfi -i anoisesrc=r=48000 -t 0.2 -ac 2 "
                              "-c:v mpeg2video -pix_fmt yuv422p ";
    std::pair<char const*, std::string> const clips[]{
        {"frame-wrapped PCM", "-bf 2 -c:a pcm_s24le -f mxf"},
        {"D-10", "-g 1 -b:v 50M -minrate 50M -maxrate 50M -bufsize 2M -rc_init_occupancy 2M -dc 10 -intra_vlc 1 "
                 "-non_linear_quant 1 -qmin 1 -qmax 12 -ps 1 -flags +ildct+low_delay -c:a pcm_s16le -f mxf_d10"},
    };
    for (auto const& [name, options] : clips) {
        SCOPED_TRACE(name);
        std::wstring const clip = Tests::ffmpeg(input + options, folder / L"clip.mxf");
        std::wstring const saved = folder / Utils::stringToWstring(name);
        std::filesystem::create_directory(saved);
        saveTracks(clip.c_str(), saved, dictionary);

        std::map<std::string, std::wstring> files;
        for (auto const& file : std::filesystem::directory_iterator(saved))
            files[file.path().extension()] = file.path().wstring();
        auto const essence = [](std::wstring const& file, std::string const& format) {
            return Tests::outputOf("ffmpeg -v error -i " + Tests::shellWord(file) + " " + format + " -");
        };
        ASSERT_EQ(files.size(), 2U);
        EXPECT_EQ(Tests::readString(files[".m2v"]), essence(clip, "-c copy -f mpeg2video"));
        EXPECT_EQ(essence(files[".wav"], "-c:a pcm_s24le -f s24le"), essence(clip, "-c:a pcm_s24le -f s24le"));
    }
}

TEST(Saving, TellsWhenAFileEndsTooEarly)
{
    Tests::TemporaryFolder const folder;
    std::wstring const clip =
        Tests::ffmpeg("-f lavfi -i testsrc2=s=320x240:r=25 -frames:v 3 -c:v mpeg2video", folder / L"clip.mxf");
    std::istringstream places(Tests::ffprobe("-show_entries packet=pos", clip));
    int place = 0;
    while (places >> place) // The last one is that of the last picture's packet.
        places.ignore(100, '\n');
    std::filesystem::resize_file(clip, place);
    EXPECT_THROW(
        saveTracks(clip.c_str(), folder / L"", loadDictionary(Tests::dictionaryFile().c_str())), std::runtime_error);
}

} // namespace
