/*
 * Supplies the tests with small programmes and with short texts that describe a finished file. The
 * essence comes from ffmpeg commands, and the metadata from visitors that build a framework when a
 * creator or a test calls them. Other functions drive a creator to the footer or to its end. The
 * rest read a file held in memory: some parse its partitions and header, others save it to a
 * temporary folder and pass it to mediainfo, ffprobe or ffmpeg. Most results are plain strings or
 * numbers, so a failed comparison shows what the file has.
 */
#include "Programme.h"

#include <Quorvel/DataIO/Memory/MemoryDataSource.h>
#include <Quorvel/GenericContainer/MPEG/MPEG2Video/MPEG2VideoEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>
#include <Quorvel/MXFIO/AS11/SideCarGenerator.h>
#include <Quorvel/MXFIO/Reader2.h>
#include <Quorvel/Metadata/AS11/CoreMetadataKeys.h>
#include <Quorvel/Metadata/AS11/SegmentationMetadataKeys.h>
#include <Quorvel/Metadata/AS11/UKDPPMetadataKeys.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Types/Values.h>
#include <Support/Analysis.h>
#include <Support/Essence.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>

#include <regex>
#include <stdexcept>

namespace Quorvel::Tests {

using namespace Metadata::AS11;
using namespace Metadata::Structural;
using namespace MXFIO::AS11;
using Metadata::PartitionMetadata;
using Types::UniversalLabel;

namespace {

/// Sets the properties of a new framework through a holder.
struct Properties {
    // The type of the value selects the overload of addValueToFramework(), so it has to fit the
    // property. That is why the callers write std::uint8_t{1} and not just 1.
    template <typename Value>
    void operator()(KLV::Key const& property, Value const& value)
    {
        holder.addValueToFramework(framework, value, UniversalLabel(property));
    }

    Metadata::DescriptiveMetadataHolder holder;
    // Not owned. The visitor sets it before it calls the filling function.
    Metadata::MetadataSet* framework = nullptr;
};

// Only stores the key and the function. The framework is made when visit() is called, and each
// call makes a new one on the segment it gets.
Visitor frameworkVisitor(KLV::Key const& key, std::function<void(Properties&)> const& fill)
{
    struct Filling : AS11DMSegmentVisitor {
        Filling(KLV::Key const& key, std::function<void(Properties&)> const& fill) : key(key), fill(fill) {}
        void visit(PartitionMetadata* metadata, DMSegment* segment) override
        {
            Properties properties;
            properties.holder.setMetadata(Header(metadata, false));
            // The holder needs its metadata before it can make a framework, and the filling
            // function needs the framework.
            properties.framework = properties.holder.createFramework(segment, key);
            fill(properties);
        }
        // Both members are copies, because the visitor is used after the arguments of
        // frameworkVisitor() are gone.
        UniversalLabel key;
        std::function<void(Properties&)> fill;
    };
    return share(new Filling(key, fill));
}

// The name is fixed, so a second call for the same folder replaces the file. The callers keep the
// folder in a local variable, so that it exists until the program has read the file.
std::wstring save(TemporaryFolder const& folder, std::string const& bytes)
{
    writeString(folder / L"file", bytes);
    return folder / L"file";
}

} // namespace

// Four interlaced pictures at 25 per second, so 160 ms, in 4:2:2 with 10 bits. The result is a
// reference to a string that encodedOnce() keeps, and the same holds for d10() and wave().
std::string const& avcIntra()
{
    return encodedOnce("-f lavfi -i testsrc2=s=1920x1080:r=25 -frames:v 4 -pix_fmt yuv422p10le -c:v libx264 "
                       "-avcintra-class 100 -flags +ildct -f h264");
}

// Makes four intra pictures of constant size. Any number of lines other than 625 gives the
// 525-line variant. The coded heights are 608 and 512, more than the 576 and 486 lines that the
// side car names.
std::string const& d10(int megabits, int lines)
{
    std::string const rate = std::to_string(megabits) + "M";
    // The buffer holds the bits of just one picture. At 25 per second, 50 Mbit/s give 50 * 40,000
    // = 2,000,000 bits or 250,000 bytes. At 30000/1001 one megabit per second is 33,366.7 bits for
    // each picture, rounded up to 33,367.
    std::string const buffer = std::to_string(lines == 625 ? megabits * 40'000 : megabits * 33'367);
    // Equal minimum, maximum and target rates, with a buffer of one picture that starts full, hold
    // each picture to the same size. The noise adds detail that the encoder can spend the bits on.
    return encodedOnce(
        std::string("-f lavfi -i testsrc2=") + (lines == 625 ? "s=720x608:r=25" : "s=720x512:r=30000/1001") +
        " -frames:v 4 -vf noise=alls=20:allf=t -pix_fmt yuv422p -c:v mpeg2video -g 1 -dc 10 -top 1 "
        "-flags +ildct+low_delay -intra_vlc 1 -qmin 1 -aspect 16:9 -rc_max_vbv_use 1 -rc_min_vbv_use 1 -b:v " +
        rate + " -minrate " + rate + " -maxrate " + rate + " -bufsize " + buffer + " -rc_init_occupancy " + buffer +
        " -f mpeg2video");
}

// One second of sound is more than the four pictures need. The options stand after the input and
// before the output, so ffmpeg applies them to the output, as with "-ac 2" or the bext chunk.
std::string const& wave(int hertz, std::string const& options)
{
    return encodedOnce(
        "-f lavfi -i sine=" + std::to_string(hertz) + ":r=48000:d=1 -c:a pcm_s24le " + options + " -f wav");
}

// Makes one element for each picture, by turns with one packet (20 bytes) and with none (2 bytes),
// beginning with a packet. A count of 4 gives 44 bytes, and a count of 0 gives an empty string.
std::string ancillaryData(int count)
{
    std::string const noPacket{0, 0};
    // The numbers are big-endian and have to agree: the array's count of 4, times the size of 1,
    // is the four bytes in the last row. A test that shortens the payload has to change the count
    // at bytes 8 to 11 too.
    std::string const onePacket{
        0, 1,                   // number of packets
        0, 9, 1, 4, 0, 4,       // line, wrapping, sample coding, sample count
        0, 0, 0, 4, 0, 0, 0, 1, // the count and the size of the array's items
        0x41, 0x05, 0x01, 0x44, // DID, SDID, data count, data
    };
    std::string elements;
    for (int i = 0; i < count; ++i)
        elements += i % 2 ? noPacket : onePacket;
    return elements;
}

// The title is there to be replaced: tests that set one on the creator or the helper must not find
// "Overwritten". The caption type 0 appears in the report as "Hard of Hearing".
Visitor coreFramework()
{
    using namespace CoreMetadataKeys;
    return frameworkVisitor(as11CoreFramework(), [](Properties& set) {
        set(as11SeriesTitle(), L"Series");
        set(as11ProgrammeTitle(), L"Overwritten");
        set(as11EpisodeTitleNumber(), L"Episode 7");
        set(as11ShimName(), L"UK DPP HD");
        set(as11PrimaryAudioLanguage(), L"eng");
        set(as11ClosedCaptionsPresent(), true);
        set(as11ClosedCaptionsType(), std::uint8_t{0});
        set(as11CaptionLanguage(), L"cym");
    });
}

// The small numbers are codes that mediainfo shows as words: the 3D type 2 is "Left eye only",
// signing 2 is "Signer only", sign language 1 is "BSL (Makaton)" and loudness 1 is "EBU R 128". A
// changed value needs the same change in the lines that the HD test expects. Line-up, ident clock
// and part totals are not set here.
Visitor ukdppFramework()
{
    using namespace UKDPPMetadataKeys;
    return frameworkVisitor(ukdpp_framework(), [](Properties& set) {
        set(ukdpp_production_number(), L"P/1");
        set(ukdpp_synopsis(), L"Fish & <chips>");
        set(ukdpp_originator(), L"Maker");
        set(ukdpp_copyright_year(), std::uint16_t{2013});
        set(ukdpp_other_identifier(), L"X-9");
        set(ukdpp_other_identifier_type(), L"ISAN");
        set(ukdpp_genre(), L"Drama");
        set(ukdpp_distributor(), L"Seller");
        set(ukdpp_picture_ratio(), Templates::Rational<int>(16, 9));
        set(ukdpp_3d(), true);
        set(ukdpp_3d_type(), std::uint8_t{2});
        set(ukdpp_product_placement(), true);
        set(ukdpp_pse_manufacturer(), L"Tester");
        set(ukdpp_pse_version(), L"2.5");
        set(ukdpp_video_comments(), L"Grainy");
        set(ukdpp_secondary_audio_language(), L"gla");
        set(ukdpp_tertiary_audio_language(), L"gle");
        set(ukdpp_audio_loudness_standard(), std::uint8_t{1});
        set(ukdpp_audio_comments(), L"Loud");
        set(ukdpp_audio_description_present(), true);
        set(ukdpp_audio_description_type(), std::uint8_t{1});
        set(ukdpp_open_captions_present(), true);
        set(ukdpp_open_captions_type(), std::uint8_t{1});
        set(ukdpp_open_captions_language(), L"fra");
        set(ukdpp_signing_present(), std::uint8_t{2});
        set(ukdpp_sign_language(), std::uint8_t{1});
        // A time stamp has several parts and therefore a method of its own, so it cannot go
        // through the call operator.
        set.holder.addTimeStampToFramework(
            set.framework, 2013, 5, 9, 1, 2, 3, 4, UniversalLabel(ukdpp_completion_date()));
        set(ukdpp_textless_elements_exist(), false);
        set(ukdpp_programme_has_text(), true);
        set(ukdpp_programme_text_language(), L"deu");
        set(ukdpp_contact_email(), L"a@example.com");
        set(ukdpp_contact_telephone_number(), L"+44 1");
    });
}

// The lambda copies both numbers, since it runs when the segment is visited, after this function
// has returned.
Visitor partFramework(unsigned short number, unsigned short total)
{
    using namespace SegmentationMetadataKeys;
    return frameworkVisitor(as11SegmentationFramework(), [=](Properties& set) {
        set(as11PartNumber(), number);
        set(as11PartTotal(), total);
    });
}

// The tests call this after they have added their sound and data tracks, because the creator takes
// no more sound once its metadata has begun.
void describe(AS11Creator& creator)
{
    creator.createStaticMetadataTrack(coreFramework(), L"AS_11_Core");
    creator.createStaticMetadataTrack(ukdppFramework(), L"UKDPP");
}

// The sink is shared between the member and the creator, so finish() can read what the creator has
// written. The pictures are preloaded before the creator gets them. Each sound track has an
// analyzer and a source of its own, although the tone is the same.
SmallProgramme::SmallProgramme(int soundTracks, Templates::SharedPtr<MemoryFile> sink)
    : file(sink),
      creator(sink, standardDictionary())
{
    using GenericContainer::MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer;
    auto const pictures = share(new MPEG2VideoEssenceAnalyzer(inPieces(dataBytes(L"mpeg2-open-gop.m2v")), false, 0xE0));
    pictures->preload();
    creator.videoEssenceAnalyzer(pictures);
    for (int i = 0; i < soundTracks; ++i)
        creator.addAudioEssenceAnalyzer(share(new GenericContainer::Wave::WaveEssenceAnalyzer(inPieces(wave(440)))));
}

Header SmallProgramme::finish()
{
    writeAll(creator);
    return headerIn(file->bytes);
}

// Writes one unit after another up to the end of the file. Exceptions pass through to the caller,
// which is how the tests see that essence is refused in the middle of writing.
void writeAll(AS11Creator& creator)
{
    while (creator.writeUnit() != MXFIO::Creator::FINISHED) {
    }
}

// Stops when only the footer is left, so a test can act between the essence and the end of the
// file. A call of writeAll() can then finish it.
void writeEssence(AS11Creator& creator)
{
    while (creator.writeUnit() != MXFIO::Creator::BEFORE_FOOTER) {
    }
}

// Only subscribes the function. It runs when the creator calls its post-process visitors, so
// whatever it refers to must live until then.
void atTheEnd(AS11Creator& creator, std::function<void(PartitionMetadata&)> function)
{
    struct Calling : MetadataVisitor {
        void visit(Header metadata) override { function(*metadata); }
        std::function<void(PartitionMetadata&)> function;
    };
    auto const visitor = share(new Calling);
    visitor->function = std::move(function);
    creator.subscribePostProcessVisitor(visitor);
}

Templates::SharedPtr<DataIO::RandomAccessDataSource> sourceOf(std::string const& bytes)
{
    return share(
        new DataIO::Memory::MemoryDataSource(reinterpret_cast<std::uint8_t const*>(bytes.data()), bytes.size()));
}

// Reads the header partition only. The metadata is shared, so it can be used after the reader and
// the source are gone.
Header headerIn(std::string const& file)
{
    auto const source = sourceOf(file);
    return MXFIO::Reader2(*source, standardDictionary(), 1000, 0).headerPartition()->metadata();
}

// If there is no material package, at() throws, and the test fails with an exception. The
// reference is valid only as long as the header.
MaterialPackage& materialOf(PartitionMetadata const& header) { return *packagesOf<MaterialPackage>(header).at(0); }

// Tracks without a name are passed over. If two have the same name, the first is returned.
Track& trackNamed(PartitionMetadata const& header, std::wstring const& name)
{
    for (Track* const track : tracksOf(materialOf(header)))
        if (track->trackName() && track->trackName()->value() == name)
            return *track;
    throw std::logic_error("The material package has no track of this name.");
}

// Looks only at the first segment of the track.
Metadata::MetadataSet& frameworkOn(PartitionMetadata const& header, std::wstring const& trackName)
{
    return *componentsOf<DMSegment>(trackNamed(header, trackName)).at(0)->dmFramework();
}

std::vector<unsigned int> trackIDsOf(GenericPackage const& package)
{
    std::vector<unsigned int> ids;
    for (Track const* const track : tracksOf(package))
        ids.push_back(track->trackID()->value());
    return ids;
}

// Returns the track numbers in the order of the tracks in the material package, without sorting
// them. A result of 2, 1 thus means that the first sound track has the number 2.
std::vector<unsigned int> soundOrderOf(PartitionMetadata const& header)
{
    std::vector<unsigned int> numbers;
    for (Track const* const track : tracksOf(materialOf(header)))
        if (*track->sequence()->dataDefinition() == DataDefinitionULs::audio())
            numbers.push_back(track->trackNumber()->value());
    return numbers;
}

// Gives one text for each segmentation track, such as "filler 5, part 10, filler 10 = 25". The
// last number is the duration stored in the sequence, not a sum made here, so a sequence that
// disagrees with its components shows up.
std::vector<std::string> segmentationOf(PartitionMetadata const& header)
{
    std::vector<std::string> tracks;
    for (Track const* const track : tracksOf(materialOf(header))) {
        if (track->trackName()->value() != std::wstring(L"AS_11_Segmentation"))
            continue;
        std::string text;
        for (StructuralComponent const* const component : componentsOf(*track))
            text += (text.empty() ? "" : ", ") +
                    std::string(dynamic_cast<Filler const*>(component) ? "filler " : "part ") +
                    std::to_string(component->duration()->value());
        tracks.push_back(text + " = " + std::to_string(track->sequence()->duration()->value()));
    }
    return tracks;
}

// Follows the chain of previous partitions from the last one back to the partition at offset 0.
// Each text is put at the front, so the result is in file order.
std::vector<std::string> partitionsOf(std::string const& file)
{
    constexpr char const* KINDS[] = {"header", "body", "footer"};
    constexpr char const* STATES[] = {"open incomplete", "closed incomplete", "open complete", "closed complete"};
    auto const source = sourceOf(file);
    MXFIO::Reader2 reader(*source, standardDictionary(), 1000, 0);
    std::vector<std::string> partitions;
    for (auto* partition = reader.lastPartition();;) {
        Packs::PartitionPack const& pack = partition->partitionPack();
        // Byte 13 of the key is 2, 3 or 4 for header, body and footer, and byte 14 counts the
        // states from 1. The bytes 2 and 4 thus select KINDS[0] and STATES[3], which gives "header
        // closed complete".
        partitions.insert(
            partitions.begin(), std::string(KINDS[pack.key()[13] - 2]) + ' ' + STATES[pack.key()[14] - 1] + ' ' +
                                    std::to_string(pack.majorVersion()) + '.' + std::to_string(pack.minorVersion()) +
                                    (pack.indexByteCount() ? " with index" : ""));
        if (pack.thisPartition() == 0)
            return partitions;
        partition = reader.partitionAtOffset(pack.previousPartition());
    }
}

std::string sideCarOf(std::string const& file, std::wstring const& mediaPath)
{
    auto const xml = share(new MemoryFile);
    SideCarGenerator(sourceOf(file), xml, standardDictionary(), L"c0ffee", mediaPath, SEARCH_HEADER_PARTITION)
        .doAction();
    // Joins the elements into one line by removing each line break and the spaces after it. Spaces
    // inside a line stay.
    return std::regex_replace(xml->bytes, std::regex("\n *"), "");
}

std::string mediaInfoOf(std::string const& file)
{
    TemporaryFolder const folder;
    // The locale makes mediainfo write UTF-8, which the test with a German title relies on.
    std::string const report = outputOf("LC_ALL=C.UTF-8 mediainfo " + shellWord(save(folder, file)));
    // The report pads its names to a column. "Format      : AS-11 Core" becomes "Format: AS-11
    // Core", so tests need not know the width.
    return std::regex_replace(report, std::regex(" +: "), ": ");
}

// Returns only the lines of the trace that contain the text. It is taken literally, not as a
// pattern, and stands in single quotes, so it must not contain one itself.
std::string mediaInfoTraceOf(std::string const& file, std::string const& text)
{
    TemporaryFolder const folder;
    return outputOf("mediainfo --Details=1 " + shellWord(save(folder, file)) + " | grep -F '" + text + "'");
}

std::string probed(std::string const& arguments, std::string const& file)
{
    TemporaryFolder const folder;
    return ffprobe(arguments, save(folder, file));
}

// Copies the payload of one data stream without decoding it. The index counts the data streams
// alone, from 0.
std::string dataStreamOf(std::string const& file, int index)
{
    TemporaryFolder const folder;
    return outputOf("ffmpeg -v error -i " + shellWord(save(folder, file)) + " -map 0:d:" + std::to_string(index) +
                    " -c copy -f data -");
}

// The options follow the input, so they select streams, filter or set the codec of the output.
// With no options a bare stream is decoded whole, and its sum can be compared with that of a
// stream taken from a file.
std::string decodedSum(std::string const& bytes, std::string const& options)
{
    TemporaryFolder const folder;
    return outputOf("ffmpeg -v error -i " + shellWord(save(folder, bytes)) + " " + options + " -f md5 -");
}

} // namespace Quorvel::Tests
