/*
 * Builds one small AS-11 programme in memory, bends single values of its header metadata, and
 * compares the XML side-car read back from it with expected text. A test describes its deviation
 * as a Change, which programmeWith() hands to the creator, so that it acts on the finished header
 * before the bytes are written. The resulting file then goes through sideCarOf() or straight into
 * a SideCarGenerator. The tests cover the complete document, odd or absent values, failures that
 * must leave the sink empty, and the point at which the generator writes: in doAction(), or else
 * in its destructor.
 */
#include "Programme.h"

#include <Quorvel/DataIO/File/FileDataSink.h>
#include <Quorvel/MXFIO/AS11/SideCarGenerator.h>
#include <Quorvel/Metadata/AS11/CoreMetadataKeys.h>
#include <Quorvel/Metadata/AS11/UKDPPMetadataKeys.h>
#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/SetProperty.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Types/Values.h>
#include <Support/Failure.h>
#include <Support/Programs.h>
#include <Support/ScarceMemory.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <limits>

namespace Quorvel::Tests {
namespace {

using namespace Metadata::AS11::CoreMetadataKeys;
using namespace Metadata::AS11::UKDPPMetadataKeys;
using namespace Metadata::Structural;
using namespace MXFIO::AS11;
using Metadata::PartitionMetadata;
using testing::HasSubstr;
using Change = std::function<void(PartitionMetadata&)>;

/// Returns a file that starts at 10:00:00:00, with a filler of 100 frames and parts of 1500 and 900.
std::string programmeWith(Change const& change = [](PartitionMetadata&) {})
{
    SmallProgramme programme;
    AS11Creator& creator = programme.creator;
    // At 25 frames per second the filler of 100 frames lasts four seconds, so the first part
    // starts at 10:00:04:00. Its 1500 frames are one minute, which puts the second part at
    // 10:01:04:00, and 900 frames make that one 36 seconds long. The expected time codes below all
    // rest on these numbers.
    creator.setInitialTimeCode({10, 0, 0, 0});
    creator.setTitle(L"Sch\u00F6n \U0001F3AC");
    creator.setAudioFormat(Enumerations::LAYOUT_EBU_R_48_2A);
    creator.setAFD(Enumerations::AFD_9_16_9);
    describe(creator);
    unsigned int const track = creator.createMetadataSegmentTrack();
    creator.addMetadataSegmentToTrack(100, 1500, partFramework(1, 2), track);
    // The position is 100 + 1500, directly behind the first part. Whoever changes a duration above
    // has to move this position along with it.
    creator.addMetadataSegmentToTrack(1600, 900, partFramework(2, 2), track);
    // The change has to be handed over before writeAll(), because it runs during the writing, when
    // the header metadata is finished.
    atTheEnd(creator, change);
    writeAll(creator);
    return programme.file->bytes;
}

// Overwrites a property that the set already has, or empties it when the value is null. The
// element gets a clone, so the caller keeps its own value. A property that is not a simple element
// makes the cast throw std::bad_cast, so a wrong label cannot pass unnoticed.
void force(Metadata::MetadataSet& set, Types::UniversalLabel const& label, Types::SimpleDataType const* value)
{
    dynamic_cast<Metadata::SimpleElement&>(*set.find(label)).set(value ? value->clone() : nullptr, true);
}

// Builds a change that overwrites one property of the framework on the named track. The value is
// copied into the closure, because the change runs long after this function has returned; the
// pointer given to force() refers to that copy.
template <typename Value>
Change setting(wchar_t const* track, KLV::Key const& property, Value value)
{
    return
        [=](PartitionMetadata& header) { force(frameworkOn(header, track), Types::UniversalLabel(property), &value); };
}

// Empties a property of the UK DPP framework. The property itself stays in the set, but without a
// value.
Change clearing(KLV::Key const& property)
{
    return [=](PartitionMetadata& header) {
        force(frameworkOn(header, L"UKDPP"), Types::UniversalLabel(property), nullptr);
    };
}

// Hides a framework or the segmentation from the generator, which no longer finds it under the
// expected track name. The sets stay in the file, so this differs from a file that was written
// without them.
Change renaming(wchar_t const* track)
{
    return [=](PartitionMetadata& header) { setProperty(trackNamed(header, track), &Track::trackName, L"Other"); };
}

/// Gives a component of the segmentation track another duration.
Change lasting(unsigned int component, long long duration)
{
    // Component 0 is the filler, 1 the first part and 2 the second. A duration of -1 stands for an
    // unknown one.
    return [=](PartitionMetadata& header) {
        auto const components = componentsOf(trackNamed(header, L"AS_11_Segmentation"));
        setProperty(*components.at(component), &StructuralComponent::duration, duration);
    };
}

// Turns the time code into drop frame at 30000/1001. Such an hour has 108,000 - 2 * 54 = 107,892
// frame numbers, because two are dropped in 54 of its 60 minutes, and ten hours make 1,078,920.
// The filler of 100 frames is then 3 seconds and 10 frames, hence the expected 10:00:03:10.
void dropFrames(PartitionMetadata& header)
{
    TimelineTrack& track = *getTimecodeTrack(materialOf(header));
    setProperty(track, &TimelineTrack::editRate, Types::Rational(30000, 1001));
    TimecodeComponent& timecode = *componentsOf<TimecodeComponent>(track).at(0);
    setProperty(timecode, &TimecodeComponent::dropFrame, true);
    setProperty(timecode, &TimecodeComponent::startTimecode, 1'078'920); // This is ten hours.
}

/// The library writes no such file, so the sequence's reference to the second part is overwritten.
std::string withAPartListedTwice(std::string file)
{
    auto const header = headerIn(file);
    auto const parts = componentsOf<DMSegment>(trackNamed(*header, L"AS_11_Segmentation"));
    auto const identity = [&](std::size_t part) {
        return std::string(reinterpret_cast<char const*>(parts.at(part)->instanceUID()->rawBuffer()), 16);
    };
    // The sequence stores the 16 bytes of each identifier one behind the other, so the two parts
    // appear as one run of 32 bytes. The replacement has the same length and leaves every offset
    // in the file valid. If the run is not found, replace() throws std::out_of_range instead of
    // returning an unchanged file.
    return file.replace(file.find(identity(0) + identity(1)), 32, identity(0) + identity(0));
}

TEST(SideCar, TellsWhenMemoryRunsOut)
{
    // The file is made outside the function under test, so that only the allocations of reading it
    // and generating the side-car can fail.
    std::string const file = programmeWith();
    EXPECT_THAT(failuresWithScarceMemory([&] { sideCarOf(file); }), testing::ElementsAre(L"BadAlloc"));
}

TEST(SideCar, HasEveryElementInItsPlace)
{
    // The path mixes both kinds of separator, and only the name behind the last one may reach
    // AssociatedMediaFilename. The title has a character outside the Basic Multilingual Plane,
    // which takes two UTF-16 units in the metadata and must arrive as one character in UTF-8.
    EXPECT_EQ(sideCarOf(programmeWith(), L"C:\\media/prog.mxf"),
        "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"no\" ?>"
        "<Programme xmlns=\"http://www.digitalproductionpartnership.co.uk/ns/as11/2012\">"
        "<Editorial><SeriesTitle>Series</SeriesTitle><ProgrammeTitle>Schön 🎬</ProgrammeTitle>"
        "<EpisodeTitleNumber>Episode 7</EpisodeTitleNumber><ProductionNumber>P/1</ProductionNumber>"
        "<Synopsis>Fish &amp; &lt;chips&gt;</Synopsis><Originator>Maker</Originator><CopyrightYear>2013</CopyrightYear>"
        "<OtherIdentifier>X-9</OtherIdentifier><OtherIdentifierType>ISAN</OtherIdentifierType><Genre>Drama</Genre>"
        "<Distributor>Seller</Distributor></Editorial>"
        "<Technical><ShimName>UK DPP HD</ShimName>"
        "<Video><VideoBitRate unit=\"Mbps\">100</VideoBitRate><VideoCodec>AVC-Intra 100</VideoCodec>"
        "<VideoCodecParameters>High 4:2:2 Intra@L4.1</VideoCodecParameters><PictureFormat>1080i50 16:9</PictureFormat>"
        "<AFD>9</AFD><PictureRatio>16:9</PictureRatio><ThreeD>true</ThreeD><ThreeDType>Left eye only</ThreeDType>"
        "<ProductPlacement>true</ProductPlacement><FPAPass>Not tested</FPAPass>"
        "<FPAManufacturer>Tester</FPAManufacturer><FPAVersion>2.5</FPAVersion><VideoComments>Grainy</VideoComments>"
        "</Video>"
        "<Audio><AudioSamplingFrequency unit=\"kHz\">48</AudioSamplingFrequency><AudioBitDepth>24</AudioBitDepth>"
        "<AudioCodecParameters>PCM</AudioCodecParameters><AudioTrackLayout>EBU R 48: 2a</AudioTrackLayout>"
        "<PrimaryAudioLanguage>eng</PrimaryAudioLanguage><SecondaryAudioLanguage>gla</SecondaryAudioLanguage>"
        "<TertiaryAudioLanguage>gle</TertiaryAudioLanguage><AudioLoudnessStandard>EBU R 128</AudioLoudnessStandard>"
        "<AudioComments>Loud</AudioComments></Audio>"
        "<Timecodes><LineUpStart>09:58:00:00</LineUpStart><IdentClockStart>09:59:30:00</IdentClockStart><Parts>"
        "<Part><PartNumber>1</PartNumber><PartTotal>2</PartTotal><PartSOM>10:00:04:00</PartSOM>"
        "<PartDuration>00:01:00:00</PartDuration></Part>"
        "<Part><PartNumber>2</PartNumber><PartTotal>2</PartTotal><PartSOM>10:01:04:00</PartSOM>"
        "<PartDuration>00:00:36:00</PartDuration></Part></Parts>"
        "<TotalNumberOfParts>2</TotalNumberOfParts><TotalProgrammeDuration>00:01:36:00</TotalProgrammeDuration>"
        "</Timecodes>"
        "<AccessServices><AudioDescriptionPresent>true</AudioDescriptionPresent>"
        "<AudioDescriptionType>AD Mix</AudioDescriptionType><ClosedCaptionsPresent>true</ClosedCaptionsPresent>"
        "<ClosedCaptionsType>Hard of Hearing</ClosedCaptionsType><ClosedCaptionsLanguage>cym</ClosedCaptionsLanguage>"
        "<OpenCaptionsPresent>true</OpenCaptionsPresent><OpenCaptionsType>Translation</OpenCaptionsType>"
        "<OpenCaptionsLanguage>fra</OpenCaptionsLanguage><SigningPresent>Signer only</SigningPresent>"
        "<SignLanguage>BSL (Makaton)</SignLanguage></AccessServices>"
        "<Additional><CompletionDate>2013-05-09</CompletionDate><TextlessElementExist>false</TextlessElementExist>"
        "<ProgrammeHasText>true</ProgrammeHasText><ProgrammeTextLanguage>deu</ProgrammeTextLanguage>"
        "<AssociatedMediaFilename>prog.mxf</AssociatedMediaFilename><MediaChecksumType>MD5</MediaChecksumType>"
        "<MediaChecksumValue>c0ffee</MediaChecksumValue></Additional>"
        "<ContactInformation><ContactEmail>a@example.com</ContactEmail>"
        "<ContactTelephoneNumber>+44 1</ContactTelephoneNumber></ContactInformation></Technical></Programme>");
}

TEST(SideCar, CopesWithOddAndMissingValues)
{
    struct Row {
        char const* label;
        Change change;
        char const* expected;
    };
    // Layout 52 is the last number with a name, 53 gives an empty element, and 255 is named
    // Undefined.
    auto const layout = [](std::uint8_t number) {
        return setting(L"AS_11_Core", as11AudioTrackLayout(), Types::UInt8(number));
    };
    // Absent values are not all treated alike: a missing ratio or total drops its element, a
    // missing product placement is written as false, and an unknown number leaves an empty
    // element. For the large total, 2,160,000 frames are one day at 25 per second, so 5000 days
    // and 90,000 frames come out as one hour. The sum exceeds 32 bits, so a narrower calculation
    // would give another time.
    std::vector<Row> const rows{
        {"last layout", layout(52), "<AudioTrackLayout>EBU R 123: 16f<"},
        {"unknown layout", layout(53), "<AudioTrackLayout/>"},
        {"undefined layout", layout(255), "<AudioTrackLayout>Undefined<"},
        {"unknown FPA result", setting(L"UKDPP", ukdpp_fpa_pass(), Types::UInt8(3)), "<FPAPass/>"},
        {"empty text", setting(L"UKDPP", ukdpp_synopsis(), Types::UTF16String(L"")), "</ProductionNumber><Originator>"},
        {"no ratio", clearing(ukdpp_picture_ratio()), "<PictureFormat>1080i50</PictureFormat><AFD>9</AFD><ThreeD>"},
        {"no placement", clearing(ukdpp_product_placement()), "<ProductPlacement>false<"},
        {"no total", clearing(ukdpp_total_programme_duration()), "</TotalNumberOfParts></Timecodes>"},
        {"total beyond 32 bits",
            setting(L"UKDPP", ukdpp_total_programme_duration(), Types::Length(2'160'000LL * 5000 + 90'000)),
            "<TotalProgrammeDuration>01:00:00:00<"},
        {"no core", renaming(L"AS_11_Core"), "<Editorial><ProductionNumber>"},
        {"no UK DPP", renaming(L"UKDPP"), "<Video/><Audio><AudioTrackLayout>"},
        {"parts without UK DPP", renaming(L"UKDPP"), "<Timecodes><Parts>"},
        {"no parts", renaming(L"AS_11_Segmentation"), "</IdentClockStart><TotalNumberOfParts>"},
        {"last duration unknown", lasting(2, -1), "10:01:04:00</PartSOM></Part>"},
        {"drop frame", dropFrames, "<PartSOM>10:00:03:10 (DF)<"},
        {"no material package", [](auto& header) { existingPreface(header).contentStorage()->removePackage(0); },
            "<Editorial/><Technical><Video/><Audio/><Timecodes/><AccessServices/><Additional><Associated"},
    };
    // Each row needs a file of its own, since the change is applied while the file is written. The
    // expected pieces include neighbouring tags where an element has to be absent.
    for (Row const& row : rows)
        EXPECT_THAT(sideCarOf(programmeWith(row.change)), HasSubstr(row.expected)) << row.label;
}

TEST(SideCar, WritesNothingWhenItFails)
{
    struct Row {
        char const* label;
        Change change;
        wchar_t const* exception;
    };
    // An unknown duration is fatal only where something follows: behind the filler no part has a
    // known position, whereas the last part merely loses its PartDuration. In the overflow row,
    // adding the largest long long to the 100 frames of the filler cannot be represented. U+0001
    // is not allowed in XML 1.0, not even as a character reference.
    std::vector<Row> const rows{
        {"unknown position", lasting(0, -1), L"InvalidFormat"},
        {"overflow", lasting(1, std::numeric_limits<long long>::max()), L"InvalidFormat"},
        {"no timecode", [](auto& header) { materialOf(header).removeTrack(0); }, L"InvalidValue"},
        {"control character", setting(L"UKDPP", ukdpp_genre(), Types::UTF16String(L"a\x01")), L"ParseError"},
    };
    // All generators in this test share the sink, so the single check at the end covers every
    // failure.
    auto const xml = share(new MemoryFile);
    auto const generate = [&](std::string const& file, SEARCH_PARTITION partition) {
        // When doAction() throws, the temporary generator is destroyed during unwinding. Its
        // destructor must then neither write a partial document nor throw, which would end the
        // program.
        SideCarGenerator(sourceOf(file), xml, standardDictionary(), L"", L"", partition).doAction();
    };
    for (Row const& row : rows) {
        std::string const file = programmeWith(row.change);
        EXPECT_EQ(exceptionOf([&] { generate(file, SEARCH_HEADER_PARTITION); }), row.exception) << row.label;
    }
    std::string const file = programmeWith();
    EXPECT_EQ(exceptionOf([&] { generate(withAPartListedTwice(file), SEARCH_HEADER_PARTITION); }), L"InvalidFormat");
    EXPECT_THROW(generate(file, SEARCH_FOOTER_PARTITION), std::exception);
    EXPECT_THROW(generate(file, SEARCH_PARTITION{2}), std::exception);
    // Without doAction() the work falls to the destructor at the end of this statement. It meets
    // the same failure as above, but has to keep it to itself.
    SideCarGenerator(sourceOf(file), xml, standardDictionary(), L"", L"", SEARCH_FOOTER_PARTITION);
    EXPECT_EQ(xml->bytes, "");
}

TEST(SideCar, IsWrittenOnceByTheActionOrByTheDestructor)
{
    std::string const file = programmeWith();
    TemporaryFolder const folder;
    // Returns the generator as a temporary that is constructed in place. Each use below therefore
    // has exactly one destructor call, at the end of its statement, and all three files are
    // complete before the first is read.
    auto const generator = [&](std::wstring const& path) {
        auto const sink = share(new DataIO::File::FileDataSink(path.c_str(), false, 1 << 16));
        return SideCarGenerator(sourceOf(file), sink, standardDictionary(), L"", L"", SEARCH_HEADER_PARTITION);
    };
    generator(folder / L"action.xml").doAction();
    generator(folder / L"destructor.xml");
    // Marking the generator as finished keeps its destructor from writing.
    generator(folder / L"finished.xml").setFinished(true);

    EXPECT_EQ(run("xmllint --noout " + shellWord(folder / L"action.xml")).status, 0);
    EXPECT_EQ(readFile(folder / L"destructor.xml"), readFile(folder / L"action.xml"));
    EXPECT_THAT(readFile(folder / L"finished.xml"), testing::IsEmpty());
    // The device /dev/full can be opened but refuses every write for lack of space, so the error
    // has to come out of doAction() and must not be left to the destructor.
    EXPECT_EQ(exceptionOf([&] { generator(L"/dev/full").doAction(); }), L"IOError");
}

} // namespace
} // namespace Quorvel::Tests
