// The functions of this file are the code of docs/delivering.md. They use the library as a host does.

#include "OldEditing.h"

#include <Quorvel/DataIO/BufferSliceSource.h>
#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/DataIO/Memory/MemoryBlockFactory.h>
#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Essence/Converters/PCMToWave.h>
#include <Quorvel/Essence/Converters/S331MMuxHelpers/PCMWaveReader.h>
#include <Quorvel/MXFIO/AS11/AS11CreatorHD_UKDPPShim.h>
#include <Quorvel/MXFIO/AS11/AS11CreatorSD_UKDPPShim.h>
#include <Quorvel/MXFIO/AS11/SideCarGenerator.h>
#include <Quorvel/Metadata/AS11/CoreMetadataKeys.h>
#include <Quorvel/Metadata/AS11/SegmentationMetadataKeys.h>
#include <Quorvel/Metadata/AS11/UKDPPMetadataKeys.h>
#include <Quorvel/Metadata/DescriptiveMetadataHolder.h>
#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Types/Values.h>

#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <regex>

namespace {

using namespace MXFIO::AS11;
using namespace MXFIO::AS11::Enumerations;

struct Part {
    long long start; // in frames from the beginning of the file, so 3000 behind two minutes of line-up
    long long duration;
};

struct Programme {
    bool isHD;
    std::wstring title;
    std::wstring pictures;            // AVC-Intra 100 at 1080i50 for HD, and D-10 of 50 Mbit/s with 625 lines for SD
    std::vector<std::wstring> sounds; // WAVE files
    EBUAudioAllocations layout;       // of their channels, such as LAYOUT_EBU_R_48_2A for stereo
    std::vector<Part> parts;          // in ascending order
    long long frames;                 // the duration of the file
    timeCodeParams_s start{9, 58, 0, 0};
};

void deliver(Programme const& programme, wchar_t const* output, Dictionary const& dictionary);

// `md5` is that of the finished file. The library does not compute it.
void writeSideCar(
    wchar_t const* programme, std::wstring const& md5, wchar_t const* output, Dictionary const& dictionary);

using namespace Metadata::AS11::CoreMetadataKeys;
using namespace Metadata::AS11::SegmentationMetadataKeys;
using namespace Metadata::AS11::UKDPPMetadataKeys;
using Metadata::MetadataSet;
using Types::Boolean, Types::UInt16, Types::UInt8;
using Text = Types::UTF16String;

// The value must have the type that the property asks for.
void set(MetadataSet& framework, KLV::Key const& property, Types::SimpleDataType const& value)
{
    dynamic_cast<Metadata::SimpleElement&>(*framework.find(Types::UniversalLabel(property))).set(value.clone());
}

void describeProgramme(MetadataSet& core, bool isHD)
{
    set(core, as11SeriesTitle(), Text(L"Sample Series"));
    set(core, as11EpisodeTitleNumber(), Text(L"Episode 1"));
    set(core, as11ShimName(), Text(isHD ? L"UK DPP HD" : L"UK DPP SD"));
    set(core, as11VersionName(), Types::VersionType(1, 1)); // of the shim
    set(core, as11PrimaryAudioLanguage(), Text(L"eng"));
    set(core, as11ClosedCaptionsPresent(), Boolean(false));
}

void describeForUKDPP(MetadataSet& ukdpp)
{
    set(ukdpp, ukdpp_production_number(), Text(L"SAMPLE/0001"));
    set(ukdpp, ukdpp_synopsis(), Text(L"A programme that shows how to deliver one."));
    set(ukdpp, ukdpp_originator(), Text(L"Sample Productions"));
    set(ukdpp, ukdpp_copyright_year(), UInt16(2024));
    set(ukdpp, ukdpp_picture_ratio(), Types::Rational(16, 9));
    set(ukdpp, ukdpp_3d(), Boolean(false));
    set(ukdpp, ukdpp_product_placement(), Boolean(false));
    set(ukdpp, ukdpp_secondary_audio_language(), Text(L"zxx")); // no language
    set(ukdpp, ukdpp_tertiary_audio_language(), Text(L"zxx"));
    set(ukdpp, ukdpp_audio_loudness_standard(), UInt8(1)); // 0 is none, 1 is EBU R 128.
    // For what is present, set its other properties too, such as ukdpp_open_captions_type and ukdpp_sign_language.
    set(ukdpp, ukdpp_audio_description_present(), Boolean(false));
    set(ukdpp, ukdpp_open_captions_present(), Boolean(false));
    set(ukdpp, ukdpp_signing_present(), UInt8(1)); // 0 is yes, 1 is no, 2 is the signer only.
    set(ukdpp, ukdpp_completion_date(), Types::Timestamp(2024, 5, 9, 0, 0, 0, std::uint8_t{0}));
    set(ukdpp, ukdpp_contact_email(), Text(L"delivery@example.com"));
    set(ukdpp, ukdpp_contact_telephone_number(), Text(L"+44 20 7946 0000"));
}

using Essence::Converters::S331MMuxHelpers::PCMWaveReader;

// Takes one channel out of PCM sound, and gives its samples 24 bits.
class Channel : public DataIO::BufferSliceSource {
public:
    Channel(SharedPtr<PCMWaveReader> const& wave, unsigned int number) : wave_(wave), reader_(wave), number_(number) {}

    std::unique_ptr<DataIO::Slice> read(std::uint64_t size) override
    {
        std::uint64_t const frameSize = wave_->numberBlockAlign();
        std::uint64_t const sampleSize = frameSize / wave_->numberOfChannels();
        DataIO::Chain frames;
        reader_.read(10'000 * frameSize, frames);
        auto const input = frames.makeSlice(0, frames.size());
        std::uint64_t const count = frames.size() / frameSize;
        auto const output = DataIO::Memory::MemoryBlockFactory::instance()->create(count * 3);
        std::uint8_t* byte = output.block()->buffer();
        for (std::uint64_t i = 0; i < count; ++i) {
            std::uint8_t const* const end = input->data() + i * frameSize + (number_ + 1) * sampleSize;
            *byte++ = sampleSize < 3 ? 0 : end[-3]; // The low bytes of a sample come first.
            *byte++ = end[-2];
            *byte++ = end[-1];
        }
        write(std::make_unique<DataIO::Slice>(output.block()));
        if (accessible() == 0)
            close();
        return BufferSliceSource::read(size);
    }

private:
    SharedPtr<PCMWaveReader> wave_;
    DataIO::SliceReader reader_;
    unsigned int number_;
};

// Returns all channels of the WAVE files, each as a WAVE stream of its own.
std::vector<SharedPtr<DataIO::SliceSource>> channelsOf(std::vector<std::wstring> const& files)
{
    std::vector<SharedPtr<DataIO::SliceSource>> channels;
    for (std::wstring const& file : files)
        for (unsigned int number = 0, count = 1; number < count; ++number) {
            SharedPtr<PCMWaveReader> const wave(new PCMWaveReader(openFile(file.c_str())));
            if (!wave->preload() || wave->samplesPerSecond() != 48'000 || wave->bitsPerSample() < 16)
                throw std::runtime_error("The sound is no PCM at 48 kHz.");
            count = wave->numberOfChannels();
            SharedPtr<DataIO::SliceSource> const channel(new Channel(wave, number));
            channels.emplace_back(new Essence::Converters::PCMToWave(channel, {24, 1, 3, 48'000, 144'000, 1}));
        }
    return channels;
}

void deliver(Programme const& programme, wchar_t const* output, Dictionary const& dictionary)
{
    // 1. The essence. In HD each channel is a track, and in SD up to eight are one track.
    SharedPtr<DataIO::SliceSource> const pictures = openFile(programme.pictures.c_str());
    SharedPtr<DataIO::RandomAccessDataSink> const sink(new DataIO::File::FileDataSink(output, false, 128 * 1024));
    std::unique_ptr<AS11Creator> creator;
    if (programme.isHD) {
        auto hd = std::make_unique<AS11CreatorHD_UKDPPShim>(pictures, sink, dictionary);
        for (unsigned int order = 1; auto const& channel : channelsOf(programme.sounds))
            hd->addAudioTrack(channel, order++);
        creator = std::move(hd);
    } else {
        auto sd = std::make_unique<AS11CreatorSD_UKDPPShim>(pictures, sink, dictionary);
        for (auto const& channel : channelsOf(programme.sounds))
            sd->addWavTrackToAESTrack(channel);
        sd->generateS331Track();
        creator = std::move(sd);
    }

    // 2. The options. The line-up starts at 09:58:00 and the ident clock at 09:59:30, wherever the file starts.
    auto const start = programme.start;
    int const behindLineUp = ((start.hours - 9) * 60 + start.minutes - 58) * 60 + start.seconds;
    creator->setInitialTimeCode(start);
    creator->setInitialTimeCode_SystemItem(start);
    creator->setLineUpStart(-behindLineUp);
    creator->setIdentClockStart(90 - behindLineUp);
    creator->setTitle(programme.title.c_str());
    creator->setAudioFormat(programme.layout);
    creator->setFPAPass(FPA_NOT_TESTED); // FPA_YES after an analysis of the flashes
    creator->setAFD(AFD_10_16_9);
    creator->setSignalStandard(programme.isHD ? SIGNAL_STANDARD_SMPTE274M : SIGNAL_STANDARD_ITU601);

    constexpr KLV::ValueLabel<"0a.04.01.02.02.01.32.31.02"> AVC_INTRA_100;
    constexpr KLV::ValueLabel<"01.04.01.02.02.01.02.01.01"> D10_50;
    for (auto const& [key, set] : *creator->getMetadata())
        if (auto const* const descriptor = dynamic_cast<GenericPictureEssenceDescriptor const*>(set.get()))
            if (*descriptor->pictureEssenceCoding() != (programme.isHD ? AVC_INTRA_100() : D10_50()))
                throw std::runtime_error("The pictures are not those of the UK DPP.");

    // 3. The description: a track for each of the two frameworks, and one for all parts.
    Metadata::DescriptiveMetadataHolder holder;
    holder.setMetadata(creator->getMetadata());
    auto const describe = [&](Track* track, Part const& part, KLV::Key const& framework) -> MetadataSet& {
        return *holder.createFramework(
            holder.createSegment(part.start, part.duration, track), Types::UniversalLabel(framework));
    };
    Track* const core = holder.createDescriptiveMetadataTrack(L"AS_11_Core", Metadata::STATIC_TRACK);
    describeProgramme(describe(core, {}, as11CoreFramework()), programme.isHD);
    Track* const ukdpp = holder.createDescriptiveMetadataTrack(L"UKDPP", Metadata::STATIC_TRACK);
    describeForUKDPP(describe(ukdpp, {}, ukdpp_framework()));
    Track* const parts = holder.createDescriptiveMetadataTrack(L"AS_11_Segmentation", Metadata::TIMELINE_TRACK);
    long long end = 0;
    for (std::uint16_t number = 1; Part const& part : programme.parts) {
        if (part.start < end || part.start + part.duration > programme.frames)
            throw std::runtime_error("The parts overlap, or last longer than the file.");
        end = part.start + part.duration;
        MetadataSet& framework = describe(parts, part, as11SegmentationFramework());
        set(framework, as11PartNumber(), UInt16(number++));
        set(framework, as11PartTotal(), UInt16(programme.parts.size()));
    }

    // 4. The file. It stays open when a required property is missing, and ends with its shortest input.
    while (creator->writeUnit() != MXFIO::Creator::FINISHED) {
    }
    auto const metadata = creator->getMetadata();
    if (Metadata::verifyPartitionMetadataStatus(*metadata, true) != Packs::PartitionPack::CLOSED_COMPLETE)
        throw std::runtime_error("A required property is missing.");
    if (packageDurationInSeconds(materialPackageOf(metadata.get())) * 25 != programme.frames)
        throw std::runtime_error("The file is not as long as the programme.");
}

void writeSideCar(
    wchar_t const* programme, std::wstring const& md5, wchar_t const* output, Dictionary const& dictionary)
{
    SharedPtr<DataIO::RandomAccessDataSource> const file(new DataIO::File::FileDataSource(programme, -1));
    SharedPtr<DataIO::RandomAccessDataSink> const sink(new DataIO::File::FileDataSink(output, false, -1));
    SideCarGenerator(file, sink, dictionary, md5, programme, SEARCH_HEADER_PARTITION).doAction();
}

void correctTitle(wchar_t const* programme, wchar_t const* title, Dictionary const& dictionary)
{
    edit(programme, dictionary, [&](auto const& metadata) {
        Text const value(title);
        set(*metadata->find(as11CoreFramework()).at(0), as11ProgrammeTitle(), value);
        materialPackageOf(metadata.get()).packageName(&value);
    });
}

// The tests begin here.

using testing::AllOf;
using testing::HasSubstr;

class Delivering : public testing::Test {
protected:
    Delivering()
    {
        Tests::ffmpeg("-f lavfi -i 'aevalsrc=sin(900*t)|sin(1300*t):s=48000' "
                      "-f lavfi -i 'aevalsrc=sin(1700*t)|sin(2100*t):s=48000' -map 0 -t 0.16 -c:a pcm_s24le " +
                          Tests::shellWord(sounds_[0]) + " -map 1 -t 0.16 -c:a pcm_s16le",
            sounds_[1]);
    }

    Programme hd(std::string const& scanning = "-flags +ildct") const
    {
        return {true, L"Sample Programme",
            Tests::ffmpeg("-f lavfi -i testsrc2=s=1920x1080:r=25 -frames:v 4 -pix_fmt yuv422p10le -c:v libx264 "
                          "-avcintra-class 100 " +
                              scanning,
                folder_ / L"hd.h264"),
            sounds_, LAYOUT_EBU_R_123_4A, {{0, 1}, {2, 2}}, 4};
    }

    Programme sd(std::string const& bitRate = "50M") const
    {
        return {false, L"Sample Programme",
            Tests::ffmpeg(
                "-f lavfi -i testsrc2=s=720x608:r=25 -frames:v 4 -vf noise=alls=20:allf=t -pix_fmt yuv422p "
                "-c:v mpeg2video -g 1 -dc 10 -top 1 -flags +ildct+low_delay -intra_vlc 1 -qmin 1 -aspect 16:9 "
                "-rc_max_vbv_use 1 -rc_min_vbv_use 1 -bufsize 2M -rc_init_occupancy 2M -b:v " +
                    bitRate + " -minrate " + bitRate + " -maxrate " + bitRate,
                folder_ / Utils::stringToWstring(bitRate + ".m2v")),
            sounds_, LAYOUT_EBU_R_123_4A, {{0, 4}}, 4};
    }

    std::string mediaInfo() const
    {
        std::string const report = Tests::outputOf("mediainfo " + Tests::shellWord(output_));
        return std::regex_replace(report, std::regex(" +: "), ": ");
    }

    /// Returns the sum of the samples that ffmpeg decodes from a track, after a filter.
    static std::string soundOf(std::wstring const& file, int track, std::string const& filter)
    {
        return Tests::outputOf("ffmpeg -v error -i " + Tests::shellWord(file) + " -map 0:a:" + std::to_string(track) +
                               " -af " + filter + " -c:a pcm_s24le -f md5 -");
    }

    Dictionary const dictionary_ = loadDictionary(Tests::dictionaryFile().c_str());
    Tests::TemporaryFolder const folder_;
    std::wstring const output_ = folder_ / L"programme.mxf";
    std::vector<std::wstring> const sounds_{folder_ / L"1.wav", folder_ / L"2.wav"};
};

TEST_F(Delivering, GivesEachChannelOfAnHDProgrammeATrackOf24Bits)
{
    deliver(hd(), output_.c_str(), dictionary_);
    for (int const track : {0, 3})
        EXPECT_EQ(soundOf(output_, track, "anull"),
            soundOf(sounds_.at(track / 2), 0, "pan=1c\\|c0=c" + std::to_string(track % 2)))
            << "track " << track;
    EXPECT_THAT(mediaInfo(), AllOf(HasSubstr("Closed / Complete"), HasSubstr("AVC-Intra 100"),
                                 HasSubstr("1: 09:58:00:00 + 00:00:00:01"), HasSubstr("2: 09:58:00:02 + 00:00:00:02"),
                                 HasSubstr("Signing Present: No"), HasSubstr("Ident Clock Start: 09:59:30:00")));

    std::wstring const sideCar = folder_ / L"programme.xml";
    writeSideCar(output_.c_str(), L"c0ffee", sideCar.c_str(), dictionary_);
    EXPECT_EQ(Tests::outputOf("xmllint --xpath 'string(//*[local-name()=\"PartTotal\"])' " + Tests::shellWord(sideCar)),
        "2\n");
}

TEST_F(Delivering, JoinsTheChannelsOfAnSDProgramme)
{
    deliver(sd(), output_.c_str(), dictionary_);
    EXPECT_THAT(
        mediaInfo(), AllOf(HasSubstr("Closed / Complete"), HasSubstr("Format settings, wrapping mode: Frame (D-10)"),
                         HasSubstr("Channel(s): 4 channels"), HasSubstr("Shim Name: UK DPP SD")));
    EXPECT_EQ(soundOf(output_, 0, "pan=1c\\|c0=c2"), soundOf(sounds_.at(1), 0, "pan=1c\\|c0=c0"));
}

TEST_F(Delivering, CorrectsOnlyTheTitle)
{
    deliver(sd(), output_.c_str(), dictionary_);
    std::string const before = mediaInfo();
    correctTitle(output_.c_str(), L"The Right Title", dictionary_);
    EXPECT_EQ(mediaInfo(), std::regex_replace(before, std::regex("Sample Programme"), "The Right Title"));
}

TEST_F(Delivering, KeepsTheTimesOfTheLineUpWhenTheFileStartsBehindIt)
{
    Programme programme = sd();
    programme.start = {10, 0, 0, 0};
    deliver(programme, output_.c_str(), dictionary_);
    EXPECT_THAT(mediaInfo(), AllOf(HasSubstr("1: 10:00:00:00 + 00:00:00:04"), HasSubstr("Line Up Start: 09:58:00:00"),
                                 HasSubstr("Ident Clock Start: 09:59:30:00")));
}

TEST_F(Delivering, RefusesWhatTheBroadcasterWould)
{
    Programme const whole = sd();
    auto const with = [&](auto member, auto const& value) {
        Programme programme = whole;
        programme.*member = value;
        return programme;
    };
    using Parts = std::vector<Part>;
    std::wstring const shortSound = Tests::ffmpeg("-f lavfi -i sine=r=48000 -t 0.08 -ac 2", folder_ / L"short.wav");
    std::pair<Programme, char const*> const programmes[] = {
        {hd(""), "pictures"}, // These are progressive.
        {sd("30M"), "pictures"},
        {with(&Programme::sounds, std::vector{shortSound}), "not as long"},
        {with(&Programme::parts, Parts{{0, 2}, {1, 2}}), "parts"},
        {with(&Programme::parts, Parts{{2, 2}, {0, 2}}), "parts"},
        {with(&Programme::parts, Parts{{1, 4}}), "parts"},
        {with(&Programme::parts, Parts{{-1, 4}}), "parts"},
    };
    for (auto const& refused : programmes)
        EXPECT_THAT([&] { deliver(refused.first, output_.c_str(), dictionary_); },
            testing::ThrowsMessage<std::runtime_error>(HasSubstr(refused.second)))
            << "from frame " << refused.first.parts.at(0).start;
}

} // namespace
