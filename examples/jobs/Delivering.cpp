/*
 * Writes programmes for the UK DPP as AS-11 files, makes their side-cars, and corrects the
 * description of files that exist. `deliver` checks the request, builds a creator for HD or SD
 * from the pictures and the sound, describes the programme, and then writes until the creator has
 * finished. `Channel` and `WholePictures` feed the creator and throw when their source is too
 * short. The channels are shared with `deliver`, which asks them for notes after the writing.
 * Corrections go through `edit`, with the same functions that set and check the properties of a
 * new file.
 */
#include "Delivering.h"

#include "Editing.h"
#include "parts/Slices.h"
#include "parts/SteadyAnalyzers.h"

#include <Quorvel/DataIO/BufferSliceSource.h>
#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Essence/Converters/PCMToWave.h>
#include <Quorvel/Essence/Converters/S331MMuxHelpers/PCMWaveReader.h>
#include <Quorvel/GenericContainer/MPEG/AVC/AVCEssence_Analyzer_ReplicatedHeader.h>
#include <Quorvel/KLV/Constant.h>
#include <Quorvel/MXFIO/AS11/AS11CreatorHD_UKDPPShim.h>
#include <Quorvel/MXFIO/AS11/AS11CreatorSD_UKDPPShim.h>
#include <Quorvel/MXFIO/AS11/SideCarGenerator.h>
#include <Quorvel/MetaMetadata/MetaElement.h>
#include <Quorvel/Metadata/AS11/SegmentationMetadataKeys.h>
#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Types/Values.h>
#include <Quorvel/Utils/Text.h>

#include <algorithm>
#include <initializer_list>
#include <limits>
#include <regex>
#include <set>
#include <stdexcept>
#include <type_traits>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::MXFIO::AS11;
using namespace Quorvel::MXFIO::AS11::Enumerations;
using namespace Quorvel::Metadata::AS11::CoreMetadataKeys;
using namespace Quorvel::Metadata::AS11::SegmentationMetadataKeys;
using namespace Quorvel::Metadata::AS11::UKDPPMetadataKeys;
using namespace Quorvel::Metadata::Structural;
using Metadata::MetadataSet;
using Templates::SharedPtr;
using Text = Types::UTF16String;
using Types::UniversalLabel;

// The description

AS11Property::AS11Property(KLV::Key const& propertyKey, Types::SimpleDataType const& propertyValue)
    : key(propertyKey),
      value(propertyValue.clone().release())
{
}

namespace {

/// Makes the framework of a segment.
class Framework : public AS11DMSegmentVisitor {
public:
    explicit Framework(KLV::Key const& key, std::vector<AS11Property> properties = {})
        : key_(key),
          properties_(std::move(properties))
    {
    }

    void visit(Metadata::PartitionMetadata* metadata, DMSegment* segment) override
    {
        MetadataSet* const framework = metadata->createMetadataSet(key_);
        for (AS11Property const& property : properties_)
            setProperty(*framework, UniversalLabel(property.key), *property.value);
        segment->dmFramework(framework);
    }

private:
    KLV::Key const key_;
    std::vector<AS11Property> const properties_;
};

SharedPtr<AS11DMSegmentVisitor> newFramework(KLV::Key const& key, std::vector<AS11Property> properties = {})
{
    return SharedPtr<AS11DMSegmentVisitor>(new Framework(key, std::move(properties)));
}

// Takes the first framework with the key. A file without one is not of this kind, which is also
// how `correctDescription` refuses a file that is something else.
MetadataSet& frameworkOf(Metadata::PartitionMetadata const& metadata, KLV::Key const& key)
{
    auto const frameworks = metadata.find(key);
    if (frameworks.empty())
        throw std::runtime_error("The file is no programme for the UK DPP.");
    return *frameworks.front();
}

/// Returns the name that AS-11 gives a property, such as "Series Title".
std::string nameOf(Metadata::Element const& element)
{
    return Utils::wstringToString(element.metaElement()->getProperty(L"name"));
}

/// Returns the framework that has a property.
MetadataSet& frameworkWith(Metadata::PartitionMetadata const& metadata, KLV::Key const& property)
{
    // Only the core framework is asked. A property that it does not have is taken to belong to the
    // UK DPP framework.
    MetadataSet& core = frameworkOf(metadata, as11CoreFramework());
    return core.findOrNull(UniversalLabel(property)) ? core : frameworkOf(metadata, ukdpp_framework());
}

Metadata::Element const& find(Metadata::PartitionMetadata const& metadata, KLV::Key const& property)
{
    return *frameworkWith(metadata, property).find(UniversalLabel(property));
}

constexpr std::size_t LONGEST_TEXT = 127;
constexpr std::size_t LONGEST_SYNOPSIS = 250;

/// Throws for a text that a broadcaster refuses.
void checkText(std::string const& name, std::wstring const& text, std::size_t limit)
{
    // This catches an empty text and one of blanks alone. A text of exactly the limit passes, so a
    // title may have 127 characters but not 128.
    if (text.find_first_not_of(L' ') == std::wstring::npos)
        throw std::runtime_error(name + " is empty.");
    if (text.size() > limit)
        throw std::runtime_error(name + " has more than " + std::to_string(limit) + " characters.");
}

// Sets each property in the framework that has it. When one is refused, those before it are set
// already, so the metadata is half changed after an exception.
void setProperties(Metadata::PartitionMetadata const& metadata, std::vector<AS11Property> const& properties)
{
    std::set<KLV::Key> keys;
    for (auto const& [key, value] : properties) {
        std::string const name = nameOf(find(metadata, key));
        if (!keys.insert(key).second)
            throw std::runtime_error(name + " is set twice.");
        if (auto const* const text = dynamic_cast<Text const*>(value.get()))
            checkText(name, text->value(), key == ukdpp_synopsis() ? LONGEST_SYNOPSIS : LONGEST_TEXT);
        setProperty(frameworkWith(metadata, key), UniversalLabel(key), *value);
    }
}

bool isOneOf(std::initializer_list<KLV::Key> keys, UniversalLabel const& label)
{
    return std::any_of(keys.begin(), keys.end(), [&](auto const& key) { return label == UniversalLabel(key); });
}

/// These follow from the start of the file and the parts.
bool isTiming(UniversalLabel const& label)
{
    return isOneOf({ukdpp_line_up_start(), ukdpp_ident_clock_start(), ukdpp_total_number_of_parts(),
                       ukdpp_total_programme_duration()},
        label);
}

/// The creator sets these, from the other members of the programme.
bool isSetByCreator(UniversalLabel const& label)
{
    // `deliver` refuses these in a description, apart from the result of the flash test, which
    // `checkDescription` hands on to the creator. `correctDescription` refuses the timing alone,
    // so the title and the sound layout can be changed in a file that exists. `missingIn` does not
    // ask for any of them.
    return isTiming(label) || isOneOf({as11ProgrammeTitle(), as11AudioTrackLayout(), ukdpp_fpa_pass()}, label);
}

[[noreturn]] void refuse(Metadata::PartitionMetadata const& metadata, KLV::Key const& property)
{
    throw std::runtime_error(nameOf(find(metadata, property)) + " follows from the rest of the programme.");
}

/// Tells whether the programme has what a property stands for, such as captions.
bool isPresent(Types::BaseType const* value)
{
    // Signing is a number and not a flag, and each value but 1 means that there is some. A null
    // value, or one of another type, counts as not present.
    constexpr std::uint8_t NO_SIGNING = 1;
    if (auto const* const flag = dynamic_cast<Types::Boolean const*>(value))
        return flag->value();
    auto const* const kind = dynamic_cast<Types::UInt8 const*>(value);
    return kind && kind->value() != NO_SIGNING;
}

/// Names the properties that are missing although the dictionary requires them, or the UK DPP does.
Notes missingIn(Metadata::PartitionMetadata const& metadata)
{
    // This collects and does not throw, so the caller decides: `deliver` throws the first note,
    // while `correctDescription` returns them all.
    Notes notes;
    std::vector<Metadata::Element*> missing;
    frameworkOf(metadata, as11CoreFramework()).openElements(missing);
    frameworkOf(metadata, ukdpp_framework()).openElements(missing);
    for (Metadata::Element const* const element : missing)
        if (!isSetByCreator(element->metaElement()->universalLabel()))
            notes.push_back(nameOf(*element) + " is missing.");

    auto const require = [&](std::vector<KLV::Key> const& properties) {
        for (KLV::Key const& property : properties)
            if (Metadata::Element const& element = find(metadata, property); element.empty())
                notes.push_back(nameOf(element) + " is missing.");
    };
    // These three are asked for in every programme. The details below are asked for only where the
    // property before them is present: open captions, for example, need their type and language
    // too.
    require({as11VersionName(), ukdpp_picture_ratio(), ukdpp_product_placement()});
    std::pair<KLV::Key, std::vector<KLV::Key>> const details[]{
        {as11ClosedCaptionsPresent(), {as11ClosedCaptionsType(), as11CaptionLanguage()}},
        {ukdpp_open_captions_present(), {ukdpp_open_captions_type(), ukdpp_open_captions_language()}},
        {ukdpp_audio_description_present(), {ukdpp_audio_description_type()}},
        {ukdpp_signing_present(), {ukdpp_sign_language()}},
        {ukdpp_3d(), {ukdpp_3d_type()}},
    };
    for (auto const& [property, itsDetails] : details)
        if (isPresent(find(metadata, property).value()))
            require(itsDetails);
    return notes;
}

} // namespace

void describeProgramme(AS11Creator& creator, std::vector<AS11Property> const& properties)
{
    // The frameworks have to be there first, as `setProperties` looks for them and throws when one
    // is absent.
    creator.createStaticMetadataTrack(newFramework(as11CoreFramework()), L"AS_11_Core");
    creator.createStaticMetadataTrack(newFramework(ukdpp_framework()), L"UKDPP");
    setProperties(*creator.getMetadata(), properties);
}

void addParts(AS11Creator& creator, std::vector<ProgrammePart> const& parts)
{
    // All segments go on one track. With three parts they get the numbers 1, 2 and 3 in the order
    // of the list, and each has the total 3.
    unsigned int const track = creator.createMetadataSegmentTrack();
    Types::UInt16 const total(static_cast<std::uint16_t>(parts.size()));
    for (std::uint16_t number = 1; ProgrammePart const& part : parts)
        creator.addMetadataSegmentToTrack(part.start, part.duration,
            newFramework(
                as11SegmentationFramework(), {{as11PartNumber(), Types::UInt16(number++)}, {as11PartTotal(), total}}),
            track);
}

// The sound

namespace {

// A frame has 48,000 / 25 = 1920 samples without a remainder, so a length in frames becomes an
// exact number of samples.
constexpr int FRAME_RATE = 25;
constexpr int SAMPLING_RATE = 48'000;
constexpr int SAMPLES_PER_FRAME = SAMPLING_RATE / FRAME_RATE;
constexpr int SAMPLE_SIZE = 3; // The UK DPP wants 24 bits.

using Essence::Converters::S331MMuxHelpers::PCMWaveReader;

/// Takes one channel out of a WAVE file, and gives its samples 24 bits.
class Channel : public DataIO::BufferSliceSource {
public:
    // Each channel opens the file for itself, so the tracks can be read independently. `reader_`
    // reads from `wave_`, which has to be declared before it, as members are made in that order.
    Channel(std::wstring const& file, unsigned int number, long long neededSamples)
        : name_(Utils::wstringToString(file)),
          wave_(new PCMWaveReader(openFile(file.c_str()))),
          reader_(wave_),
          number_(number),
          neededSamples_(neededSamples)
    {
        // `preload` runs first, since the rate and the bits come from the header that it reads.
        // Fewer than 16 bits are refused because `convert` takes at least two bytes of each
        // sample.
        if (!wave_->preload() || wave_->samplesPerSecond() != SAMPLING_RATE || wave_->bitsPerSample() < 16)
            throw std::runtime_error(name_ + " is no PCM at 48 kHz.");
    }

    PCMWaveReader const& wave() const { return *wave_; }

    std::unique_ptr<DataIO::Slice> read(std::uint64_t size) override
    {
        if (!closed())
            convert();
        return BufferSliceSource::read(size);
    }

    /// Reads the file to its end, and tells what of it has not come into the programme.
    Notes notes()
    {
        constexpr int NEEDED_BITS = 8 * SAMPLE_SIZE;
        if (number_ > 0)
            return {}; // The first channel tells it for all of the file.
        // This uses up what the creator has left of the file, so `notes` must not be called before
        // the last unit is written.
        samples_ += reader_.skip(std::numeric_limits<std::uint64_t>::max()) / wave_->numberBlockAlign();
        Notes notes;
        // A surplus of less than one frame is not told. For 100 frames 192,000 samples are needed:
        // 193,000 give no note, but 196,800 are 4800 more, which is 0.1 s.
        if (long long const surplus = samples_ - neededSamples_; surplus >= SAMPLES_PER_FRAME)
            notes.push_back(name_ + " is " + inSeconds({surplus, SAMPLING_RATE}) +
                            " longer than the programme. That part was left out.");
        if (wave_->bitsPerSample() > NEEDED_BITS)
            notes.push_back(name_ + " has " + std::to_string(wave_->bitsPerSample()) + " bits, of which 24 were kept.");
        return notes;
    }

private:
    void convert()
    {
        std::uint64_t const frameSize = wave_->numberBlockAlign();
        std::uint64_t const sampleSize = frameSize / wave_->numberOfChannels();
        DataIO::Chain frames;
        reader_.read(10'000 * frameSize, frames);
        auto const input = frames.makeSlice(0, frames.size());
        std::uint64_t const count = frames.size() / frameSize;
        samples_ += count;
        auto output = newSlice(count * SAMPLE_SIZE);
        std::uint8_t* byte = output->data();
        for (std::uint64_t i = 0; i < count; ++i) {
            // `end` is just behind the sample of this channel. With two channels of 16 bits, the
            // first sample of the second one ends at byte 4, so bytes 2 and 3 are taken and a zero
            // goes below them. Counting back from the end keeps the upper three bytes of a sample
            // that has 32 bits.
            std::uint8_t const* const end = input->data() + i * frameSize + (number_ + 1) * sampleSize;
            *byte++ = sampleSize < SAMPLE_SIZE ? 0 : end[-3]; // The low bytes of a sample come first.
            *byte++ = end[-2];
            *byte++ = end[-1];
        }
        write(std::move(output));
        if (reader_.hasData())
            return;
        // Only at the end of the file is it known whether the sound suffices. The exception comes
        // before `close`, so sound that is too short does not look like a normal end.
        if (samples_ < neededSamples_)
            throw std::runtime_error(
                name_ + " ends " + std::to_string(neededSamples_ - samples_) + " samples before the programme.");
        close();
    }

    std::string const name_;
    SharedPtr<PCMWaveReader> const wave_;
    DataIO::SliceReader reader_;
    unsigned int const number_;
    long long const neededSamples_;
    long long samples_ = 0;
};

std::vector<SharedPtr<Channel>> channelsOf(Programme const& programme)
{
    std::vector<SharedPtr<Channel>> channels;
    for (std::wstring const& file : programme.sounds)
        for (unsigned int number = 0, count = 1; number < count; ++number) {
            // The first channel is opened before the number of channels is known, so `count`
            // starts at 1 and then takes the number from the file. A stereo file followed by a
            // mono one gives three channels, in that order.
            channels.emplace_back(new Channel(file, number, programme.frames * SAMPLES_PER_FRAME));
            count = channels.back()->wave().numberOfChannels();
        }
    if (channels.empty())
        throw std::runtime_error("The programme has no sound.");
    return channels;
}

/// Throws when a layout needs more channels than there are. Only the names of EBU R 123 tell their number.
void checkLayout(EBUAudioAllocations layout, std::size_t channelCount)
{
    // The rows go down from the largest, and the search stops at the first one that the layout
    // reaches. This relies on layouts with more channels having higher values: one between 4A and
    // 8A needs 4. More channels than the layout needs are accepted.
    constexpr std::pair<EBUAudioAllocations, std::size_t> FIRST_WITH[]{{LAYOUT_EBU_R_123_16A, 16},
        {LAYOUT_EBU_R_123_12A, 12}, {LAYOUT_EBU_R_123_8A, 8}, {LAYOUT_EBU_R_123_4A, 4}, {LAYOUT_EBU_R_123_2A, 2}};
    if (layout > LAYOUT_EBU_R_123_16F)
        throw std::runtime_error("The programme has no sound layout.");
    for (auto const& [first, neededCount] : FIRST_WITH)
        if (layout >= first) {
            if (channelCount < neededCount)
                throw std::runtime_error("The sound layout is one of " + std::to_string(neededCount) +
                                         " channels, and there are only " + std::to_string(channelCount) + ".");
            return;
        }
}

Bytes asWave(SharedPtr<Channel> const& channel)
{
    return Bytes(new Essence::Converters::PCMToWave(
        channel, {8 * SAMPLE_SIZE, 1, SAMPLE_SIZE, SAMPLING_RATE, SAMPLING_RATE * SAMPLE_SIZE, 1}));
}

// The pictures

/// All pictures of AVC-Intra and D-10 have the same size in bytes, so this knows when one is cut short.
template <typename Kind, std::uint64_t SIZE>
class WholePictures : public Kind {
public:
    using Kind::Kind;

    bool nextEditUnit(GenericContainer::EditUnit& unit) override
    {
        // The unit may hold data already, so only what this picture has added is compared. A
        // picture above the size passes.
        std::uint64_t const sizeBefore = unit.data.size();
        if (!Kind::nextEditUnit(unit))
            return false;
        ++count_;
        if (unit.data.size() - sizeBefore < SIZE)
            throw std::runtime_error("Picture " + std::to_string(count_) + " is cut short.");
        return true;
    }

    bool finalize() override
    {
        // Data that is left here means that the writing ended before the pictures did. Without
        // this check the rest of them could be missing from the file unnoticed.
        if (!this->done())
            throw std::runtime_error("The pictures go on behind the end of the programme.");
        if constexpr (std::is_base_of_v<Noting, Kind>)
            (void)Kind::notes({}); // This throws when the aspect ratio has changed.
        return Kind::finalize();
    }

private:
    long long count_ = 0;
};

constexpr std::uint8_t FIRST_VIDEO_STREAM_ID = 0xE0;

/// Each channel becomes a track.
std::unique_ptr<AS11Creator> hdCreator(std::wstring const& pictureFile, std::vector<SharedPtr<Channel>> const& channels,
    SharedPtr<DataIO::RandomAccessDataSink> const& sink, Dictionary const& dictionary)
{
    using Pictures = WholePictures<GenericContainer::MPEG::AVC::AVCEssence_Analyzer_ReplicatedHeader, 568'832>;
    SharedPtr<Pictures> const pictures(
        new Pictures(openFile(pictureFile.c_str()), FIRST_VIDEO_STREAM_ID, /*useAVCSubDescriptor*/ false));
    pictures->rp2027_2007_Constraints(true, /*forceRP2027SampledHeight*/ false);
    auto creator = std::make_unique<AS11CreatorHD_UKDPPShim>(pictures, sink, dictionary);
    creator->generateSystemItem(false);
    creator->separatePartitionsForIndex(true);
    for (unsigned int order = 1; auto const& channel : channels)
        creator->addAudioTrack(asWave(channel), order++);
    return creator;
}

/// Up to eight channels become one track.
std::unique_ptr<AS11Creator> sdCreator(std::wstring const& pictureFile, std::vector<SharedPtr<Channel>> const& channels,
    SharedPtr<DataIO::RandomAccessDataSink> const& sink, Dictionary const& dictionary)
{
    using Pictures = WholePictures<MPEG2Analyzer, 250'000>;
    SharedPtr<Pictures> const pictures(
        new Pictures(openFile(pictureFile.c_str()), /*d10*/ true, FIRST_VIDEO_STREAM_ID));
    pictures->validate(true); // Otherwise the programme would end quietly at a picture that is no D-10.
    auto creator = std::make_unique<AS11CreatorSD_UKDPPShim>(pictures, sink, dictionary);
    for (auto const& channel : channels)
        creator->addWavTrackToAESTrack(asWave(channel));
    // The channels have to be added before this makes one track of them.
    creator->generateS331Track();
    return creator;
}

bool isShape(Types::Rational const* ratio, int width, int height)
{
    return ratio && Rate(ratio->numerator(), ratio->denominator()) == Rate(width, height);
}

/// Returns the format that a picture ratio has in a frame. Throws when the frame is made for another ratio.
AFD activeFormatOf(Types::Rational const* pictureRatio, bool isWideFrame)
{
    // A ratio of 4:3 fits both frames, with bars at the sides of a wide one. The other two are
    // accepted in a wide frame alone. A missing ratio is null, matches nothing, and ends at the
    // exception.
    if (isShape(pictureRatio, 4, 3))
        return isWideFrame ? AFD_9_16_9 : AFD_9_4_3;
    if (isWideFrame && isShape(pictureRatio, 16, 9))
        return AFD_10_16_9;
    if (isWideFrame && isShape(pictureRatio, 14, 9))
        return AFD_11_16_9;
    throw std::runtime_error("The pictures have another aspect ratio than the description. If both are right, set the "
                             "active format.");
}

GenericPictureEssenceDescriptor& picturesOf(Metadata::PartitionMetadata const& metadata)
{
    for (auto const& [key, set] : metadata)
        if (auto* const pictures = dynamic_cast<GenericPictureEssenceDescriptor*>(set.get()))
            return *pictures;
    throw std::runtime_error("The programme has no pictures.");
}

/// Returns the active format, which follows from the picture ratio unless it is given. Throws when the pictures
/// contradict it.
AFD activeFormatOf(Metadata::PartitionMetadata const& metadata, std::optional<AFD> const& given = std::nullopt)
{
    // This bit of an active format says that it is meant for a 16:9 frame. It has to agree both
    // ways: a format with the bit is refused for 4:3, and one without it for 16:9.
    constexpr std::uint32_t WIDE_FRAME_BIT = 4;
    Types::Rational const* const frame = picturesOf(metadata).aspectRatio();
    bool const isWideFrame = isShape(frame, 16, 9);
    if (!isWideFrame && !isShape(frame, 4, 3))
        throw std::runtime_error("The aspect ratio of the pictures is neither 16:9 nor 4:3.");
    if (!given) {
        auto const* const ratio = find(metadata, ukdpp_picture_ratio()).value();
        return activeFormatOf(dynamic_cast<Types::Rational const*>(ratio), isWideFrame);
    }
    if (((*given & WIDE_FRAME_BIT) != 0) != isWideFrame)
        throw std::runtime_error("The pictures have another aspect ratio than the active format.");
    return *given;
}

void checkCoding(GenericPictureEssenceDescriptor const& pictures, bool isHD)
{
    constexpr KLV::ValueLabel<"0a.04.01.02.02.01.32.31.02"> AVC_INTRA_100;
    constexpr KLV::ValueLabel<"01.04.01.02.02.01.02.01.01"> D10_50;
    if (*pictures.pictureEssenceCoding() != (isHD ? AVC_INTRA_100() : D10_50()))
        throw std::runtime_error("The pictures are not those of the UK DPP.");
}

// The file

void checkParts(Programme const& programme)
{
    if (programme.parts.empty())
        throw std::runtime_error("The programme has no parts.");
    // `end` starts at 0, so the test of the start refuses a negative one as well as an overlap.
    // The parts have to be in order of time, and gaps between them are allowed.
    long long end = 0;
    for (ProgrammePart const& part : programme.parts) {
        if (part.duration <= 0)
            throw std::runtime_error("One of the parts has no duration.");
        // Comparing with the frames that remain avoids a sum that a huge duration could overflow.
        // With 1000 frames and a start at 900, a duration of 100 passes and 101 does not.
        if (part.start < end || part.duration > programme.frames - part.start)
            throw std::runtime_error("The parts overlap, or last longer than the file.");
        end = part.start + part.duration;
    }
}

/// The line-up starts at 09:58:00 and the ident clock at 09:59:30, wherever the file starts.
void setStart(AS11Creator& creator, timeCodeParams_s const& start)
{
    // The creator gets seconds from the start of the file, negative for what lies before it. A
    // start at 10:00:00 is 120 s behind the line-up, which gives -120 and -30. A start at 09:58:00
    // gives 0 and 90.
    int const behindLineUp = ((start.hours - 9) * 60 + start.minutes - 58) * 60 + start.seconds;
    creator.setInitialTimeCode(start);
    creator.setInitialTimeCode_SystemItem(start);
    creator.setLineUpStart(-behindLineUp);
    creator.setIdentClockStart(90 - behindLineUp);
}

/// Returns the result of the flash test. The creator writes it anew, as it does with some other properties, which
/// therefore are refused.
FPA_PASS checkDescription(Metadata::PartitionMetadata const& metadata, Programme const& programme)
{
    // This stays when the description has no result. A result of another type than `UInt8` makes
    // the cast to a reference throw.
    FPA_PASS flashTest = FPA_NOT_TESTED;
    for (AS11Property const& property : programme.description) {
        if (property.key == ukdpp_fpa_pass())
            flashTest = FPA_PASS{dynamic_cast<Types::UInt8 const&>(*property.value).value()};
        else if (isSetByCreator(UniversalLabel(property.key)))
            refuse(metadata, property.key);
    }
    if (Notes const missing = missingIn(metadata); !missing.empty())
        throw std::runtime_error(missing.front());
    return flashTest;
}

} // namespace

Notes deliver(Programme const& programme, wchar_t const* output, Dictionary const& dictionary)
{
    // The checks of the title, the parts and the sound come before `OutputFile`, so a request that
    // fails them never gets as far as the output.
    checkText("Programme Title", programme.title, LONGEST_TEXT);
    checkParts(programme);
    auto const channels = channelsOf(programme);
    checkLayout(programme.layout, channels.size());
    OutputFile file(output);
    // The sink belongs to `file`, so this pointer must not delete it. `file` is declared before
    // the creator and thus outlives it.
    SharedPtr<DataIO::RandomAccessDataSink> const sink(&file.sink(), /*owns*/ false);
    auto const creator = (programme.isHD ? hdCreator : sdCreator)(programme.pictures, channels, sink, dictionary);
    setStart(*creator, programme.start);
    // The caller's own settings come before the title, the description and the checks, so these
    // have the last word.
    if (programme.prepare)
        programme.prepare(*creator);

    creator->setTitle(programme.title.c_str());
    describeProgramme(*creator, programme.description);
    HeaderMetadata const metadata = creator->getMetadata();
    // `checkDescription` goes first because it throws for a missing picture ratio, which
    // `activeFormatOf` may need below.
    creator->setFPAPass(checkDescription(*metadata, programme));
    checkCoding(picturesOf(*metadata), programme.isHD);
    creator->setAFD(activeFormatOf(*metadata, programme.activeFormat));
    creator->setAudioFormat(programme.layout);
    creator->setSignalStandard(programme.isHD ? SIGNAL_STANDARD_SMPTE274M : SIGNAL_STANDARD_ITU601);
    addParts(*creator, programme.parts);

    while (creator->writeUnit() != MXFIO::Creator::FINISHED) {
    }
    checkCompleteness(*metadata);
    // This catches pictures that end too early, and also pictures and sound that both go on too
    // long. A programme of 1500 frames has to last 60 s.
    if (packageDurationInSeconds(materialPackageOf(metadata.get())) != Seconds(programme.frames, FRAME_RATE))
        throw std::runtime_error("The file is not as long as the programme.");
    Notes notes;
    for (auto const& channel : channels)
        notes.append(channel->notes());
    // This is reached only when nothing has thrown, so it has to stay behind the last check.
    file.finish();
    return notes;
}

namespace {

/// Takes the whole side-car at once. A number that stands for nothing, such as a fourth result of the flash test, would
/// give an empty element, which this refuses.
class SideCarSink : public DataIO::RandomAccessDataSink {
public:
    explicit SideCarSink(DataIO::RandomAccessDataSink& file) : file_(file) {}

    void write(std::uint8_t const* data, std::uint64_t size) override
    {
        char const* const text = reinterpret_cast<char const*>(data);
        // The data need not end with a zero, so the search gets both bounds. It runs before
        // anything is passed on to the file. Elements with attributes or a prefix are not matched.
        if (std::cmatch match; std::regex_search(text, text + size, match, std::regex("<(\\w+)/>")))
            throw std::runtime_error("The side-car would have no valid " + match.str(1) + ".");
        file_.write(data, size);
    }
    std::uint64_t absoluteOffset() const override { return file_.absoluteOffset(); }
    std::uint64_t seek(std::uint64_t position) override { return file_.seek(position); }

private:
    DataIO::RandomAccessDataSink& file_;
};

} // namespace

void writeSideCar(
    wchar_t const* programme, std::wstring const& md5, wchar_t const* output, Dictionary const& dictionary)
{
    SharedPtr<DataIO::RandomAccessDataSource> const source(new DataIO::File::FileDataSource(programme, -1));
    OutputFile file(output);
    SharedPtr<DataIO::RandomAccessDataSink> const sink(new SideCarSink(file.sink()));
    // The MD5 is taken as given and not compared with the file, so the caller has to pass that of
    // the programme as it is now.
    SideCarGenerator(source, sink, dictionary, md5, programme, SEARCH_HEADER_PARTITION).doAction();
    file.finish();
}

// Corrections

Notes correctDescription(
    wchar_t const* programme, std::vector<AS11Property> const& properties, Dictionary const& dictionary)
{
    Notes missing;
    Notes notes = edit(programme, dictionary, [&](HeaderMetadata const& metadata) {
        // The values are set first, so that `activeFormatOf` sees the new picture ratio and
        // `missingIn` does not name what was just given. A refused property throws out of the
        // callback.
        setProperties(*metadata, properties);
        for (AS11Property const& property : properties)
            if (isTiming(UniversalLabel(property.key)))
                refuse(*metadata, property.key);
            else if (property.key == ukdpp_picture_ratio()) {
                // A new ratio changes the active format too. In a 16:9 frame, 14:9 gives
                // `AFD_11_16_9`, and a ratio that the frame is not made for throws.
                Types::UInt8 const activeFormat(static_cast<std::uint8_t>(activeFormatOf(*metadata)));
                picturesOf(*metadata).activeFormatDescriptor(&activeFormat);
            }
        // The package has the title as its name. It is set each time, so both stay the same
        // whether or not the title is among the properties.
        auto const* const title = find(*metadata, as11ProgrammeTitle()).value();
        materialPackageOf(metadata.get()).packageName(dynamic_cast<Text const*>(title));
        missing = missingIn(*metadata);
    });
    notes.append(missing);
    return notes;
}

Notes correctTitle(wchar_t const* programme, wchar_t const* title, Dictionary const& dictionary)
{
    // This way the title gets the checks for texts, and the name of the package follows it.
    return correctDescription(programme, {{as11ProgrammeTitle(), Text(title)}}, dictionary);
}

} // namespace Jobs
