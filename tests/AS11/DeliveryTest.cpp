// These tests hold files of real essence against mediainfo, ffmpeg and xmllint.

#include "Programme.h"

#include <Quorvel/GenericContainer/MPEG/AVC/AVCEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/MPEG2Video/MPEG2VideoEssenceAnalyzer.h>
#include <Quorvel/MXFIO/AS11/AS11CreatorHD_UKDPPShim.h>
#include <Quorvel/MXFIO/AS11/AS11CreatorSD_UKDPPShim.h>
#include <Quorvel/Types/Values.h>
#include <Support/Analysis.h>
#include <Support/Essence.h>
#include <Support/Failure.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

namespace Quorvel::Tests {
namespace {

using namespace Metadata::Structural;
using namespace MXFIO::AS11;
using GenericContainer::MPEG::AVC::AVCEssenceAnalyzer;
using GenericContainer::MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// At 48000 samples per second, 7680 samples last 160 ms, as long as four pictures at 25 per
// second. wave() makes a full second of sound, so the source has to be cut to this length before
// its sum can equal that of a file with four pictures. The codec keeps all 24 bits, where the md5
// output of ffmpeg would otherwise take 16.
std::string const FOUR_FRAMES_OF_SOUND = " -af atrim=end_sample=7680 -c:a pcm_s24le";

// Keeps the order of the preface and any duplicates, so that a test can check both.
std::vector<std::string> essenceContainersOf(Header const& header)
{
    Preface const& preface = existingPreface(*header);
    std::vector<std::string> labels;
    for (unsigned int i = 0; i < preface.essenceContainersCount(); ++i)
        labels.push_back(endOf(*preface.essenceContainer(i)));
    return labels;
}

// Each test gets a new fixture and so starts with an empty file. The creator shares the file with
// the fixture, which lets a test read the bytes while the creator still exists.
struct Delivery : testing::Test {
    Templates::SharedPtr<MemoryFile> const file = share(new MemoryFile);
};

TEST_F(Delivery, AnHDFileShowsEveryValueAndKeepsItsEssence)
{
    AS11CreatorHD_UKDPPShim creator(inPieces(avcIntra()), file, standardDictionary());
    creator.addAudioTrack(inPieces(wave(440)));
    creator.addAudioTrack(inPieces(wave(880)));
    // The core framework that describe() adds later has the title "Overwritten". The report must
    // show this one instead, with its letters beyond ASCII intact.
    creator.setTitle(L"Sch\u00F6ne Gr\u00FC\u00DFe");
    creator.setAudioFormat(Enumerations::LAYOUT_EBU_R_123_16F);
    creator.setFPAPass(Enumerations::FPA_YES);
    // The position is in seconds after the start timecode: 09:58:00:00 plus 10 seconds gives the
    // 09:58:10:00 that is expected below. The start of the ident clock is not set here, and the
    // report must still have it 90 seconds in, at 09:59:30:00.
    creator.setLineUpStart(10);
    describe(creator);
    // The part covers pictures 1 and 2 of the four, so there is a gap on both sides of it. The
    // report must therefore count from 09:58:00:01 to 09:58:00:03, and the total programme
    // duration is two frames, not four.
    creator.addMetadataSegmentToTrack(1, 2, partFramework(1, 1), creator.createMetadataSegmentTrack());
    writeAll(creator);

    // The report of mediainfo has no CompletionDate, and gives the AudioDescriptionType the words of the loudness
    // standards. Its trace has the values of both.
    std::string const beginning = file->bytes.substr(0, 32 * 1024); // A trace of the pictures would be slow.
    // The digits are the time stamp from ukdppFramework(): 0x7DD is 2013, and 05, 09, 01, 02, 03
    // and 04 follow with two digits each.
    EXPECT_THAT(mediaInfoTraceOf(beginning, "Completion Date"), HasSubstr("(0x7DD050901020304)"));
    EXPECT_THAT(mediaInfoTraceOf(beginning, "Audio Description Type"), HasSubstr("AD Mix"));
    std::string const info = mediaInfoOf(file->bytes);
    for (char const* const line : {"Format settings: Closed / Complete", "Format version: 1.2", "Duration: 160 ms",
             "Commercial name: AVC-Intra 100", "Time code of first frame: 09:58:00:00", "Format: AS-11 Core",
             "Series Title: Series", "Programme Title: Schöne Grüße", "Episode Title Number: Episode 7",
             "Shim Name: UK DPP HD", "Audio Track Layout: EBU R 123: 16f", "Primary Audio Language: eng",
             "Closed Captions Present: Yes", "ClosedCaptionType: Hard of Hearing", "Closed Captions Language: cym",
             "Format: AS-11 UKDPP", "Production Number: P/1", "Synopsis: Fish & <chips>", "Originator: Maker",
             "Copyright Year: 2013", "Other Identifier: X-9", "Other Identifier Type: ISAN", "Genre: Drama",
             "Distributor: Seller", "Picture Ratio: 16:9", "3D: Yes", "3D Type: Left eye only",
             "Product Placement: Yes", "FPA Pass: Yes", "FPA Manufacturer: Tester", "FPA Version: 2.5",
             "Video Comments: Grainy", "Secondary Audio Language: gla", "Tertiary Audio Language: gle",
             "Audio Loudness Standard: EBU R 128", "Audio Comments: Loud", "Line Up Start: 09:58:10:00",
             "Ident Clock Start: 09:59:30:00", "Total Number Of Parts: 1", "Total Programme Duration: 00:00:00:02",
             "Audio Description Present: Yes", "Open Captions Present: Yes", "Open Captions Type: Translation",
             "Open Captions Language: fra", "Signing Present: Signer only", "Sign Language: BSL (Makaton)",
             "Textless Elements Exist: No", "Programme Has Text: Yes", "Programme Text Language: deu",
             "Contact Email: a@example.com", "Contact Telephone Number: +44 1", "Format: AS-11 Segmentation",
             "1: 09:58:00:01 + 00:00:00:02 = 09:58:00:03"})
        EXPECT_THAT(info, HasSubstr(std::string("\n") + line + "\n"));

    // The sums are taken over decoded pictures and sound, so they do not depend on how the
    // container packs the essence. Stream a:1 must be the 880 Hz tone, which also proves that the
    // tracks keep the order in which they were added.
    EXPECT_EQ(decodedSum(file->bytes, "-map 0:v"), decodedSum(avcIntra(), ""));
    EXPECT_EQ(decodedSum(file->bytes, "-map 0:a:1 -c:a pcm_s24le"), decodedSum(wave(880), FOUR_FRAMES_OF_SOUND));
    EXPECT_THAT(
        partitionsOf(file->bytes), ElementsAre("header closed complete 1.2", "body closed complete 1.2 with index",
                                       "body closed complete 1.2", "footer closed complete 1.2"));
    EXPECT_THAT(info, Not(HasSubstr("SDTI"))) << "The file has system items.";

    auto const header = headerIn(file->bytes);
    Preface const& preface = existingPreface(*header);
    // The core, UK DPP and segmentation frameworks were written, and each brings one scheme. The
    // last label is the one that the helper tests compare with UKDPPMetadataKeys.
    ASSERT_EQ(preface.dmSchemesCount(), 3U);
    EXPECT_EQ(endOf(*preface.dmScheme(0)), "01.0d.01.07.01.0b.01.00.00");
    EXPECT_EQ(endOf(*preface.dmScheme(1)), "01.0d.01.07.01.0b.02.00.00");
    EXPECT_EQ(endOf(*preface.dmScheme(2)), "01.0d.0c.01.01.01.00.00.00");
    // Other labels may be in the list as well, in any order, but a second entry of this one fails.
    EXPECT_THAT(essenceContainersOf(header), testing::Contains("03.0d.01.03.01.02.7f.01.00").Times(1));
}

TEST_F(Delivery, AHostsAVCAnalyzerKeepsTheDefaultsOfTheBase)
{
    // An analyzer that the host makes itself brings a system item with the timecode into the file.
    // The test above asks for the opposite when the creator gets only the data of the pictures.
    AS11CreatorHD_UKDPPShim creator(
        share(new AVCEssenceAnalyzer(inPieces(avcIntra()), 0xE0, false)), file, standardDictionary());
    creator.addAudioTrack(inPieces(wave(440)));
    writeAll(creator);
    EXPECT_THAT(mediaInfoOf(file->bytes), HasSubstr("Format: SMPTE TC\nMuxing mode: SDTI"));
    EXPECT_EQ(decodedSum(file->bytes, "-map 0:v"), decodedSum(avcIntra(), ""));
}

TEST_F(Delivery, OrdinaryH264IsRefusedAndNotDamaged)
{
    // With -g 1 each picture is a key picture, and aud=1 puts a delimiter before each one. The
    // stream thus looks like intra-only material from outside, and the refusal has to come from a
    // closer look at its coding.
    std::string const stream =
        encoded("-f lavfi -i testsrc2=s=128x96 -frames:v 2 -c:v libx264 -g 1 -x264-params aud=1 -f h264");
    // The creator is made outside the checked function, so the refusal is expected while the file
    // is being written, not at construction.
    AS11Creator_HD creator(share(new AVCEssenceAnalyzer(inPieces(stream), 0xE0, false)), file, standardDictionary());
    EXPECT_EQ(exceptionOf([&] { writeAll(creator); }), L"InvalidFormat");
}

TEST_F(Delivery, ABroadcastWaveDoesNotHideTheFilePackage)
{
    AS11CreatorHD_UKDPPShim creator(inPieces(avcIntra()), file, standardDictionary());
    // The coding history in the bext chunk leads to a second source package. The second argument
    // is the order of the track. The numbers 2 and 1 run against the order of the calls, to show
    // that the tracks stay in place and only carry the number.
    creator.addAudioTrack(inPieces(wave(440, "-write_bext 1 -metadata coding_history=A=PCM")), 2);
    creator.addAudioTrack(inPieces(wave(880)), 1);
    creator.setAFD(Enumerations::AFD_14_16_9);
    creator.setSignalStandard(Enumerations::SIGNAL_STANDARD_SMPTE274M);
    describe(creator);
    writeAll(creator);

    auto const header = headerIn(file->bytes);
    auto const sources = packagesOf<SourcePackage>(*header);
    ASSERT_EQ(sources.size(), 2U) << "The coding history has made no package.";
    // The file package has to come first, ahead of the one for the coding history. Its descriptor
    // is the MultipleDescriptor that holds those of the single tracks.
    auto const* const picture =
        descriptorsIn<CDCIEssenceDescriptor>(dynamic_cast<MultipleDescriptor*>(sources[0]->descriptor())).at(0);
    // The descriptor has the format above its three lowest bits: 14 * 8 + 4 = 116 = 0x74. The side
    // car shows the plain 14.
    EXPECT_EQ(picture->activeFormatDescriptor()->value(), 0x74);
    EXPECT_EQ(picture->signalStandard()->value(), 4);
    EXPECT_THAT(soundOrderOf(*header), ElementsAre(2, 1));
    EXPECT_EQ(partitionsOf(file->bytes).front(), "header closed complete 1.2");
    std::string const sideCar = sideCarOf(file->bytes);
    // sideCarOf() takes out line breaks and indentation, so neighbouring elements touch, and one
    // string can check their values and their order.
    EXPECT_THAT(
        sideCar, HasSubstr("<VideoBitRate unit=\"Mbps\">100</VideoBitRate><VideoCodec>AVC-Intra 100</VideoCodec>"
                           "<VideoCodecParameters>High 4:2:2 Intra@L4.1</VideoCodecParameters>"
                           "<PictureFormat>1080i50 16:9</PictureFormat><AFD>14</AFD>"));
    EXPECT_THAT(sideCar, HasSubstr("<AudioCodecParameters>PCM<"));
}

TEST_F(Delivery, AnOrderStaysWithTheTrackThatItCameWith)
{
    AS11Creator_HD creator(inPieces(avcIntra()), file, standardDictionary());
    creator.addAudioTrack(inPieces(wave(440)));
    // The data track stands between the sound tracks to show that it is not counted with them: the
    // next sound element is still number 1.
    creator.addANCDataTrack(inPieces(ancillaryData(4)), 0);
    // The refused track must leave nothing behind. If its order 1 stayed, it would slip to the
    // track that is added next.
    EXPECT_EQ(failureOf([&] { creator.addAudioTrack(inPieces("This is no WAVE file."), 1); }),
        L"InvalidFormat: preloadSucceeded: The file does not contain valid essence (sound element 1)");
    creator.addAudioTrack(inPieces(wave(880)), 3);
    creator.addAudioTrack(inPieces(wave(440)));
    writeAll(creator);
    // A track without an order gets its index among the sound tracks. The first one thus has 0,
    // the second keeps its given 3, and the third has 2.
    EXPECT_THAT(soundOrderOf(*headerIn(file->bytes)), ElementsAre(0, 3, 2));
}

TEST_F(Delivery, AnSDFileKeepsItsPicturesSoundAndCaptions)
{
    AS11CreatorSD_UKDPPShim creator(inPieces(d10()), file, standardDictionary());
    // Each mono wave becomes one channel, and generateS331Track() turns the collected channels
    // into one sound track. The 880 Hz tone is therefore its second channel, which the pan filter
    // picks out below as c1.
    creator.addWavTrackToAESTrack(inPieces(wave(440)));
    creator.addWavTrackToAESTrack(inPieces(wave(880)));
    creator.generateS331Track();
    // The largest element of ancillaryData() has 20 bytes, so it fits into the bound of 64. With a
    // bound the content packages have one size, and the index can already stand in the header
    // partition.
    creator.addANCDataTrack(inPieces(ancillaryData(4)), 64);
    describe(creator);
    writeAll(creator);

    EXPECT_THAT(
        probed("-select_streams d -show_entries stream_tags=data_type", file->bytes), HasSubstr("vbi_vanc_smpte_436M"));
    EXPECT_EQ(decodedSum(file->bytes, "-map 0:v"), decodedSum(d10(), ""));
    EXPECT_EQ(decodedSum(file->bytes, "-map 0:a -af 'pan=mono|c0=c1' -c:a pcm_s24le"),
        decodedSum(wave(880), FOUR_FRAMES_OF_SOUND));
    EXPECT_THAT(mediaInfoOf(file->bytes), HasSubstr("Closed / Complete"));
    EXPECT_THAT(essenceContainersOf(headerIn(file->bytes)),
        ElementsAre("01.0d.01.03.01.02.01.01.01", "09.0d.01.03.01.02.0e.00.00"));
    EXPECT_THAT(partitionsOf(file->bytes),
        ElementsAre("header closed complete 1.2 with index", "body closed complete 1.2", "footer closed complete 1.2"));
    // The four bytes are 0x00000200, a grid of 512 bytes. They come after 16 bytes of key, 4 of
    // length and 2 each for the major and minor version. The list in braces is needed because a
    // literal would end at its first zero.
    EXPECT_EQ(file->bytes.substr(24, 4), std::string({0, 0, 2, 0})) << "This is the KAGSize of the header.";
}

TEST_F(Delivery, ANCElementsOfAnySizeFitIntoTheirBound)
{
    std::string const largest = ancillaryData(1);
    // Bytes 8 to 11 hold the count of the array's items. Cutting the element after 16 bytes
    // removes the four items, so the count has to go from 4 to 0 to match.
    std::string emptyPacket = largest.substr(0, 16); // Only the payload is missing.
    emptyPacket[11] = 0;
    // These are four elements for four pictures, with 20, 16, 20 and 2 bytes.
    std::string const packets = largest + emptyPacket + ancillaryData(2);
    AS11CreatorHD_UKDPPShim creator(inPieces(avcIntra()), file, standardDictionary());
    // The bound is exactly the 20 bytes of the largest element, with no room to spare.
    creator.addANCDataTrack(inPieces(packets), static_cast<int>(largest.size()));
    writeAll(creator);
    // The 58 bytes must come back as they went in. Whatever brings the elements to one size may
    // not show up in the data.
    EXPECT_EQ(dataStreamOf(file->bytes, 0), packets);
    EXPECT_EQ(partitionsOf(file->bytes).at(1), "body closed complete 1.2 with index")
        << "All content packages have one size, so the index comes before them.";
}

TEST_F(Delivery, VBIAndANCTracksKeepTheirLabelsAndTheirData)
{
    // The elements of both have the same syntax. Without a bound they make the content packages vary in size.
    std::string const lines = ancillaryData(4);
    // Five elements without the first one begin with an empty element, while the lines begin with
    // a full one. At each picture one track has a packet and the other has none, so mixing up the
    // two tracks would change both streams.
    std::string const packets = ancillaryData(5).substr(ancillaryData(1).size());
    AS11Creator_SD creator(inPieces(d10()), file, standardDictionary());
    creator.addVBIDataTrack(inPieces(lines), 0);
    creator.addANCDataTrack(inPieces(packets), 0);
    writeAll(creator);

    EXPECT_THAT(essenceContainersOf(headerIn(file->bytes)),
        ElementsAre("01.0d.01.03.01.02.01.01.01", "09.0d.01.03.01.02.0d.00.00", "09.0d.01.03.01.02.0e.00.00"));
    EXPECT_EQ(dataStreamOf(file->bytes, 0), lines);
    EXPECT_EQ(dataStreamOf(file->bytes, 1), packets);
    // Here the index follows the essence, because the place of a content package is known only
    // when those before it have been written.
    EXPECT_THAT(partitionsOf(file->bytes), ElementsAre("header closed complete 1.2", "body closed complete 1.2",
                                               "body closed complete 1.2 with index", "footer closed complete 1.2"));
}

// Runs one programme for each bit rate and line standard, and checks that the label, the side car
// and the timecode agree with the pictures. The 525-line row expects the same label that the
// AVC-Intra file has in its list of containers.
TEST(D10Delivery, LabelsAndSideCarNameTheFormat)
{
    struct Row {
        int megabits;
        int lines;
        std::string container;
        std::string format;
    };
    for (Row const& row :
        {Row{50, 625, "01.0d.01.03.01.02.01.01.01", "576i"}, Row{40, 625, "01.0d.01.03.01.02.01.03.01", "576i"},
            Row{30, 625, "01.0d.01.03.01.02.01.05.01", "576i"}, Row{40, 525, "03.0d.01.03.01.02.7f.01.00", "486i"}}) {
        std::string const rate = std::to_string(row.megabits);
        SCOPED_TRACE(rate + " Mbit/s, " + row.format);
        auto const file = share(new MemoryFile);
        AS11Creator_SD creator(inPieces(d10(row.megabits, row.lines)), file, standardDictionary());
        // A stereo wave fills both channels of the AES3 track, so one call is enough before
        // generateS331Track().
        creator.addWavTrackToAESTrack(inPieces(wave(440, "-ac 2")));
        creator.generateS331Track();
        describe(creator);
        writeAll(creator);

        auto const header = headerIn(file->bytes);
        // The casts to a reference throw if the descriptor is of another kind, so the row cannot
        // go on with a null pointer.
        auto const& multiple = dynamic_cast<FileDescriptor&>(*packagesOf<SourcePackage>(*header).at(0)->descriptor());
        EXPECT_EQ(endOf(*multiple.essenceContainer()), row.container);
        std::string const sideCar = sideCarOf(file->bytes);
        EXPECT_THAT(
            sideCar, HasSubstr("<VideoBitRate unit=\"Mbps\">" + rate + "</VideoBitRate><VideoCodec>D10 " + rate +
                               "</VideoCodec><VideoCodecParameters>4:2:2 P@ML</VideoCodecParameters>"
                               "<PictureFormat>" +
                               row.format + " 16:9</PictureFormat>"));
        EXPECT_THAT(sideCar, HasSubstr("<AudioCodecParameters>AES3<"));
        // The rate is a whole number: 30000/1001 is reported as 30.
        EXPECT_EQ(creator.packageRate(), row.lines == 625 ? 25 : 30);
        // The arithmetic is 90 * 29 = 2610 frames, and 2610 / 30 = 87 seconds, which is
        // 00:01:27:00. At 25 the 90 seconds stay 00:01:30:00. Both count from zero, as this
        // creator does not start at 09:58:00:00.
        EXPECT_THAT(mediaInfoOf(file->bytes), // At 30000/1001 the 90 seconds are counted with 29 frames each.
            HasSubstr(row.lines == 625 ? "Ident Clock Start: 00:01:30:00" : "Ident Clock Start: 00:01:27:00"));
    }
}

TEST_F(Delivery, TheSDWriterLosesNoSoundInSilence)
{
    AS11CreatorSD_UKDPPShim creator(inPieces(d10()), file, standardDictionary());
    // No wave has been added yet, so there are no channels to make a track of.
    EXPECT_EQ(exceptionOf([&] { creator.generateS331Track(); }), L"OperationNotAllowed");
    EXPECT_EQ(failureOf([&] { creator.addAudioTrack(inPieces("These are no AES3 elements.")); }),
        L"InvalidFormat: preloadSucceeded: The file does not contain valid AES3 essence (sound element 0)");
    for (int track = 0; track < 2; ++track) {
        creator.addWavTrackToAESTrack(inPieces(wave(440, "-ac 2")));
        // Setting metadata is refused while channels wait for generateS331Track(), since their
        // sound would otherwise be left out of the file. The second round shows that a further
        // track can be begun after the first is complete.
        EXPECT_EQ(exceptionOf([&] { creator.setTitle(L"Too early"); }), L"OperationNotAllowed");
        creator.generateS331Track();
    }
    creator.setTitle(L"Title");
    // The title has been accepted, and from then on no more sound can be added.
    EXPECT_EQ(exceptionOf([&] { creator.addWavTrackToAESTrack(inPieces(wave(440))); }), L"OperationNotAllowed");
    writeAll(creator);
    // Two stereo waves give two tracks, and none of the refused calls has added one.
    EXPECT_EQ(soundOrderOf(*headerIn(file->bytes)).size(), 2U);
}

TEST_F(Delivery, PicturesThatDoNotFitAreRefused)
{
    std::wstring const invalid =
        L"InvalidFormat: preloadSucceeded: The file does not contain valid essence (picture element 0)";
    // Here the constructors themselves must throw, so the creators are made inside the checked
    // functions.
    EXPECT_EQ(failureOf([&] { AS11Creator_HD(inPieces("No pictures"), file, standardDictionary()); }), invalid);
    EXPECT_EQ(failureOf([&] { AS11Creator_SD(inPieces("No pictures"), file, standardDictionary()); }), invalid);

    auto const variableRate = inPieces(dataBytes(L"mpeg2-open-gop.m2v"));
    // The constructor takes this stream, and its bit rate is only reported by the next call. That
    // call has an empty sound source, but the expected message is about the pictures, so they must
    // be checked first.
    AS11Creator_SD creator(share(new MPEG2VideoEssenceAnalyzer(variableRate, false, 0xE0)), file, standardDictionary());
    EXPECT_EQ(
        failureOf([&] { creator.addAudioTrack(inPieces("")); }), L"InvalidValue: Video bitrate higher than allowed");
}

TEST_F(Delivery, ABadD10PictureDoesNotEndTheProgramme)
{
    std::string const& pictures = d10();
    std::string tooLarge = pictures;
    // The additional byte is in the middle of the stream, so the fault turns up after good
    // pictures and not at the start.
    tooLarge.insert(pictures.size() / 2, 1, '\0');
    std::pair<char const*, std::string> const rows[] = {
        {"a picture that is a byte too large", tooLarge},
        {"another bit rate", pictures + d10(40)},
    };
    for (auto const& [what, stream] : rows) {
        AS11Creator_SD creator(inPieces(stream), file, standardDictionary());
        // Writing must throw. If the writer took the bad picture for the end of the stream, the
        // result would be a shorter programme that looks complete. The rows can share one file,
        // since nothing reads it back.
        EXPECT_EQ(exceptionOf([&] { writeAll(creator); }), L"InvalidFormat") << what;
    }
}

TEST(AS11Example, WritesAClosedFileAndItsSideCar)
{
    TemporaryFolder const folder;
    // Returns the quoted path with a space before it, so the results can be appended straight to a
    // command line.
    auto const save = [&](std::wstring const& name, std::string const& bytes) {
        writeString(folder / name, bytes);
        return " " + shellWord(folder / name);
    };
    std::string const sound = save(L"a.wav", wave(440)) + save(L"b.wav", wave(880));
    std::string const output = shellWord(folder / L"out.mxf");
    std::string const command = example(L"as11") + " -o " + output;
    for (std::string const& picture : {save(L"hd.h264", avcIntra()), save(L"sd.m2v", d10())}) {
        SCOPED_TRACE(picture);
        Outcome const outcome = run(command + picture + sound);
        EXPECT_EQ(outcome.status, 0);
        EXPECT_EQ(outcome.errors, "");
        // The example describes the whole programme as one part, here the four pictures from
        // 09:58:00:00.
        EXPECT_THAT(outputOf("mediainfo " + output),
            testing::AllOf(HasSubstr("Closed / Complete"), HasSubstr("09:58:00:00 + 00:00:00:04")));
        // With local-name() the query needs no namespace prefix. The output of md5sum has 32
        // digits and then the name of its input, hence the cut. The line break that xmllint may
        // add is the reason for StartsWith.
        EXPECT_THAT(outputOf("xmllint --xpath 'string(//*[local-name()=\"MediaChecksumValue\"])' " +
                             shellWord(folder / L"out.xml")),
            testing::StartsWith(outputOf("md5sum <" + output).substr(0, 32)));
    }

    // The sound lasts 0.08 seconds, which is two of the four pictures.
    std::string const shortSound = save(L"short.wav", wave(440, "-ac 2 -t 0.08"));
    EXPECT_THAT(run(command + save(L"sd.m2v", d10()) + shortSound).errors, HasSubstr("sd.m2v: Warning"));
    // The junk lies between two good streams, so the example has to notice it in the middle of its
    // work and return 1.
    std::string const damaged = d10() + std::string(d10().size(), 'x') + d10();
    EXPECT_EQ(run(command + save(L"damaged.m2v", damaged) + sound).status, 1);

    EXPECT_EQ(run(command).status, 1);
    Outcome const badSound = run(command + save(L"hd.h264", avcIntra()) + save(L"bad.wav", "This is no WAVE file."));
    EXPECT_EQ(badSound.status, 1);
    EXPECT_THAT(badSound.errors, HasSubstr("bad.wav: "));
    std::string const picture = save(L"sd.m2v", d10());
    // The output is the same file as the picture input. The example must refuse before it opens
    // the output, or the picture would be lost. The size on the next line shows that it is
    // untouched.
    EXPECT_EQ(run(example(L"as11") + " -o" + picture + picture + sound).status, 1);
    EXPECT_EQ(readFile(folder / L"sd.m2v").size(), d10().size());
}

} // namespace
} // namespace Quorvel::Tests
