/*
 * Builds the XML side-car of an AS-11 file from its header metadata, a checksum and the path of
 * the media file. The constructor does all the work: it looks up the two frameworks, opens the
 * sections in document order and lets addRowsOf fill each from one table. A row either copies one
 * property, by way of textOf and perhaps a list of words, or calls a function that adds elements
 * of its own. A missing framework leaves out its rows and is no error. Afterwards bytes only
 * serializes the finished document.
 */
#include "SideCarDocument.h"

#include "Lookups.h"
#include "SideCarValues.h"

#include <Quorvel/Metadata/AS11/CoreMetadataKeys.h>
#include <Quorvel/Metadata/AS11/UKDPPMetadataKeys.h>
#include <Quorvel/Metadata/Accessors.h>
#include <Quorvel/Metadata/Structural/CDCIEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/DMSegment.h>
#include <Quorvel/Metadata/Structural/MaterialPackage.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/WAVEAudioEssenceDescriptor.h>
#include <Quorvel/Types/Values.h>
#include <Quorvel/XMLUtils/Documents.h>

#include <xercesc/dom/DOMDocument.hpp>
#include <xercesc/framework/MemBufFormatTarget.hpp>

#include <array>

namespace Quorvel::MXFIO::AS11 {

using namespace Metadata::Structural;
using namespace Metadata::AS11::CoreMetadataKeys;
using namespace Metadata::AS11::UKDPPMetadataKeys;

namespace {

// All elements are put in this namespace by open and add, while the unit attribute has none.
constexpr wchar_t NAMESPACE[] = L"http://www.digitalproductionpartnership.co.uk/ns/as11/2012";

// The order of the words in this list and those below matters, because wordFor gets only the text
// of the stored value and the list. This one serves closed and open captions alike, so a change
// shows in both.
constexpr std::array CAPTIONS_TYPES{L"Hard of Hearing", L"Translation"};
constexpr std::array THREE_D_TYPES{L"Side by side", L"Dual", L"Left eye only", L"Right eye only"};
constexpr std::array FPA_RESULTS{L"Yes", L"No", L"Not tested"};
constexpr std::array LOUDNESS_STANDARDS{L"None", L"EBU R 128"};
constexpr std::array AUDIO_DESCRIPTION_TYPES{L"Control data / Narration", L"AD Mix"};
// Signing is not a plain yes or no, so its row needs words although the property is named like the
// other flags.
constexpr std::array SIGNING_KINDS{L"Yes", L"No", L"Signer only"};
constexpr std::array SIGN_LANGUAGES{L"BSL (British Sign Language)", L"BSL (Makaton)"};
// The array has a place for each value of one byte, which is how storeOption stores the layout.
constexpr auto AUDIO_TRACK_LAYOUTS = [] {
    std::array<wchar_t const*, 256> words{L"EBU R 48: 1a", L"EBU R 48: 1b", L"EBU R 48: 1c", L"EBU R 48: 2a",
        L"EBU R 48: 2b", L"EBU R 48: 2c", L"EBU R 48: 3a", L"EBU R 48: 3b", L"EBU R 48: 4a", L"EBU R 48: 4b",
        L"EBU R 48: 4c", L"EBU R 48: 5a", L"EBU R 48: 5b", L"EBU R 48: 6a", L"EBU R 48: 6b", L"EBU R 48: 7a",
        L"EBU R 48: 7b", L"EBU R 48: 8a", L"EBU R 48: 8b", L"EBU R 48: 8c", L"EBU R 48: 9a", L"EBU R 48: 9b",
        L"EBU R 48: 10a", L"EBU R 48: 11a", L"EBU R 48: 11b", L"EBU R 48: 11c", L"EBU R 123: 2a", L"EBU R 123: 4a",
        L"EBU R 123: 4b", L"EBU R 123: 4c", L"EBU R 123: 8a", L"EBU R 123: 8b", L"EBU R 123: 8c", L"EBU R 123: 8d",
        L"EBU R 123: 8e", L"EBU R 123: 8f", L"EBU R 123: 8g", L"EBU R 123: 8h", L"EBU R 123: 8i", L"EBU R 123: 12a",
        L"EBU R 123: 12b", L"EBU R 123: 12c", L"EBU R 123: 12d", L"EBU R 123: 12e", L"EBU R 123: 12f",
        L"EBU R 123: 12g", L"EBU R 123: 12h", L"EBU R 123: 16a", L"EBU R 123: 16b", L"EBU R 123: 16c",
        L"EBU R 123: 16d", L"EBU R 123: 16e", L"EBU R 123: 16f"};
    // This is index 255. The words above fill the places 0 to 52, and those from 53 to 254 stay
    // null, as they have no initializer.
    words.back() = L"Undefined";
    return words;
}();

/// Says which framework a row of the document needs. Without it the row is left out.
enum Scheme { CORE, UKDPP, NONE };

// If there are several material packages, the last one counts for the whole document.
MaterialPackage const* lastMaterialPackageOf(Metadata::PartitionMetadata const& metadata)
{
    auto const packages = packagesOf<MaterialPackage>(metadata);
    return packages.empty() ? nullptr : packages.back();
}

// Each step may find nothing and then leads to null. Only the first track of that name and its
// first segment are looked at.
Metadata::MetadataSet const* frameworkOf(MaterialPackage const* package, std::wstring_view trackName)
{
    auto const tracks = package ? tracksNamed(*package, trackName) : std::vector<Track*>();
    DMSegment const* const segment = tracks.empty() ? nullptr : firstSegmentOf(*tracks.front());
    return segment ? segment->dmFramework() : nullptr;
}

} // namespace

/// A row is either the element of one property, or a function that adds elements.
struct SideCarDocument::Row {
    using Function = void (SideCarDocument::*)();

    // The row keeps the address of the key and not a copy, so the key has to live as long as the
    // table. Without words, the text of the property goes into the document as it is.
    constexpr Row(Section section, Scheme scheme, wchar_t const* name, KLV::Key const& property, Words words = {})
        : section(section),
          scheme(scheme),
          name(name),
          property(&property),
          words(words)
    {
    }
    // Name and property stay null in such a row, which is why addRow has to test for the function
    // first.
    constexpr Row(Section section, Scheme scheme, Function function)
        : section(section),
          scheme(scheme),
          function(function)
    {
    }

    Section section;
    Scheme scheme;
    wchar_t const* name = nullptr;
    KLV::Key const* property = nullptr;
    Words words;
    Function function = nullptr;
};

// The frameworks are looked up through materialPackage_, so that member has to be declared, and
// thus initialized, ahead of them. Without a material package both are null, and only the rows
// that need no framework can add something.
SideCarDocument::SideCarDocument(
    Metadata::PartitionMetadata const& metadata, std::wstring checksum, std::wstring mediaPath)
    : metadata_(metadata),
      checksum_(std::move(checksum)),
      mediaPath_(std::move(mediaPath)),
      materialPackage_(lastMaterialPackageOf(metadata)),
      coreFramework_(frameworkOf(materialPackage_, CORE_TRACK)),
      ukdppFramework_(frameworkOf(materialPackage_, UKDPP_TRACK))
{
    open(L"Programme");
    addSection(L"Editorial", Section::Editorial);
    // This element is not closed before the end, so all sections that follow become its children,
    // next to the rows added directly to it.
    open(L"Technical");
    addRowsOf(Section::Technical);
    addSection(L"Video", Section::Video);
    addSection(L"Audio", Section::Audio);
    addSection(L"Timecodes", Section::Timecodes);
    addSection(L"AccessServices", Section::AccessServices);
    addSection(L"Additional", Section::Additional);
    addSection(L"ContactInformation", Section::Contact);
}

void SideCarDocument::addRowsOf(Section section)
{
    using enum Section;
    // Within a section, the order of the rows is the order of the elements in the document. The
    // order of the sections comes from the constructor, not from this table.
    static constexpr Row ROWS[] = {
        {Editorial, CORE, L"SeriesTitle", as11SeriesTitle()},
        {Editorial, CORE, L"ProgrammeTitle", as11ProgrammeTitle()},
        {Editorial, CORE, L"EpisodeTitleNumber", as11EpisodeTitleNumber()},
        {Editorial, UKDPP, L"ProductionNumber", ukdpp_production_number()},
        {Editorial, UKDPP, L"Synopsis", ukdpp_synopsis()},
        {Editorial, UKDPP, L"Originator", ukdpp_originator()},
        {Editorial, UKDPP, L"CopyrightYear", ukdpp_copyright_year()},
        {Editorial, UKDPP, L"OtherIdentifier", ukdpp_other_identifier()},
        {Editorial, UKDPP, L"OtherIdentifierType", ukdpp_other_identifier_type()},
        {Editorial, UKDPP, L"Genre", ukdpp_genre()},
        {Editorial, UKDPP, L"Distributor", ukdpp_distributor()},

        {Technical, CORE, L"ShimName", as11ShimName()},

        {Video, UKDPP, &SideCarDocument::addVideoCodec},
        {Video, UKDPP, &SideCarDocument::addPictureFormat},
        {Video, UKDPP, &SideCarDocument::addAFD},
        {Video, UKDPP, L"PictureRatio", ukdpp_picture_ratio()},
        {Video, UKDPP, L"ThreeD", ukdpp_3d()},
        {Video, UKDPP, L"ThreeDType", ukdpp_3d_type(), THREE_D_TYPES},
        {Video, UKDPP, &SideCarDocument::addProductPlacement},
        {Video, UKDPP, L"FPAPass", ukdpp_fpa_pass(), FPA_RESULTS},
        {Video, UKDPP, L"FPAManufacturer", ukdpp_fpa_manufacturer()},
        {Video, UKDPP, L"FPAVersion", ukdpp_fpa_version()},
        {Video, UKDPP, L"VideoComments", ukdpp_video_comments()},

        {Audio, UKDPP, &SideCarDocument::addAudioCodec},
        {Audio, CORE, L"AudioTrackLayout", as11AudioTrackLayout(), AUDIO_TRACK_LAYOUTS},
        {Audio, CORE, L"PrimaryAudioLanguage", as11PrimaryAudioLanguage()},
        {Audio, UKDPP, L"SecondaryAudioLanguage", ukdpp_secondary_audio_language()},
        {Audio, UKDPP, L"TertiaryAudioLanguage", ukdpp_tertiary_audio_language()},
        {Audio, UKDPP, L"AudioLoudnessStandard", ukdpp_audio_loudness_standard(), LOUDNESS_STANDARDS},
        {Audio, UKDPP, L"AudioComments", ukdpp_audio_comments()},

        {Timecodes, UKDPP, &SideCarDocument::addLineUp},
        {Timecodes, NONE, &SideCarDocument::addParts},
        {Timecodes, UKDPP, L"TotalNumberOfParts", ukdpp_total_number_of_parts()},
        {Timecodes, UKDPP, &SideCarDocument::addTotalProgrammeDuration},

        {AccessServices, UKDPP, L"AudioDescriptionPresent", ukdpp_audio_description_present()},
        {AccessServices, UKDPP, L"AudioDescriptionType", ukdpp_audio_description_type(), AUDIO_DESCRIPTION_TYPES},
        {AccessServices, CORE, L"ClosedCaptionsPresent", as11ClosedCaptionsPresent()},
        {AccessServices, CORE, L"ClosedCaptionsType", as11ClosedCaptionsType(), CAPTIONS_TYPES},
        {AccessServices, CORE, L"ClosedCaptionsLanguage", as11CaptionLanguage()},
        {AccessServices, UKDPP, L"OpenCaptionsPresent", ukdpp_open_captions_present()},
        {AccessServices, UKDPP, L"OpenCaptionsType", ukdpp_open_captions_type(), CAPTIONS_TYPES},
        {AccessServices, UKDPP, L"OpenCaptionsLanguage", ukdpp_open_captions_language()},
        {AccessServices, UKDPP, L"SigningPresent", ukdpp_signing_present(), SIGNING_KINDS},
        {AccessServices, UKDPP, L"SignLanguage", ukdpp_sign_language(), SIGN_LANGUAGES},

        {Additional, UKDPP, L"CompletionDate", ukdpp_completion_date()},
        {Additional, UKDPP, L"TextlessElementExist", ukdpp_textless_elements_exist()},
        {Additional, UKDPP, L"ProgrammeHasText", ukdpp_programme_has_text()},
        {Additional, UKDPP, L"ProgrammeTextLanguage", ukdpp_programme_text_language()},
        {Additional, NONE, &SideCarDocument::addMediaFile},

        {Contact, UKDPP, L"ContactEmail", ukdpp_contact_email()},
        {Contact, UKDPP, L"ContactTelephoneNumber", ukdpp_contact_telephone_number()},
    };
    for (Row const& row : ROWS)
        if (row.section == section)
            addRow(row);
}

void SideCarDocument::addRow(Row const& row)
{
    // Rows that need no framework also get the UKDPP one here, which may be null. All of them are
    // function rows, so they return before textOf would use it. A new property row must therefore
    // name CORE or UKDPP.
    Metadata::MetadataSet const* const framework = row.scheme == CORE ? coreFramework_ : ukdppFramework_;
    if (!framework && row.scheme != NONE)
        return;
    // A function row with a scheme runs only when its framework exists, and
    // addTotalProgrammeDuration relies on that.
    if (row.function)
        return (this->*row.function)();
    std::wstring const text = textOf(framework, *row.property);
    // A property without text gives no element at all, rather than an empty one.
    if (!text.empty())
        add(row.name, row.words.empty() ? text : wordFor(text, row.words));
}

// The element is opened before any row is tried, so a section whose rows add nothing still
// appears, empty.
void SideCarDocument::addSection(wchar_t const* name, Section section)
{
    open(name);
    addRowsOf(section);
    document_.endNode();
}

// The new element becomes the parent of what is added next, so a caller that wants to go on beside
// it must call endNode.
void SideCarDocument::open(wchar_t const* name) { document_.startNode(name, NAMESPACE, nullptr); }

void SideCarDocument::add(wchar_t const* name, std::wstring const& text)
{
    document_.appendNode(name, NAMESPACE, nullptr, text.c_str());
}

// The attribute needs an open element to stand on, so this cannot go through add.
void SideCarDocument::addWithUnit(wchar_t const* name, std::wstring const& text, wchar_t const* unit)
{
    open(name);
    document_.appendAttribute(L"unit", nullptr, nullptr, unit);
    document_.setTextValue(text.c_str());
    document_.endNode();
}

std::vector<std::uint8_t> SideCarDocument::bytes() const
{
    xercesc::MemBufFormatTarget target;
    XMLUtils::domToTarget(document_.document().get(), target, XMLUtils::EncodingType::UTF8);
    // The buffer belongs to the local target, so the bytes are copied out before it is destroyed.
    return {target.getRawBuffer(), target.getRawBuffer() + target.getLen()};
}

// The elements that are not the plain text of one property

void SideCarDocument::addVideoCodec()
{
    // Each picture descriptor that names its coding adds three elements. One that is not D-10 is
    // described as AVC-Intra at 100 Mbps; a D-10 one at 50 Mbps gives the bit rate 50 and the
    // codec "D10 50".
    for (auto const* const descriptor : trackDescriptorsOf<CDCIEssenceDescriptor>(metadata_)) {
        if (!descriptor->pictureEssenceCoding())
            continue;
        auto const d10 = d10FormatOf(*descriptor);
        std::wstring const bitRate = d10 ? std::to_wstring(d10->megabitsPerSecond) : L"100";
        addWithUnit(L"VideoBitRate", bitRate, L"Mbps");
        add(L"VideoCodec", (d10 ? L"D10 " : L"AVC-Intra ") + bitRate);
        add(L"VideoCodecParameters", d10 ? L"4:2:2 P@ML" : L"High 4:2:2 Intra@L4.1");
    }
}

void SideCarDocument::addPictureFormat()
{
    std::wstring const ratio = textOf(ukdppFramework_, ukdpp_picture_ratio());
    // The blank is added only together with a ratio, so the text does not end in one.
    add(L"PictureFormat", scanningOf(metadata_) + (ratio.empty() ? L"" : L" ") + ratio);
}

void SideCarDocument::addAFD()
{
    // The active format code stands above the bit for the aspect ratio and two reserved bits.
    constexpr int CODE_SHIFT = 3;
    // For the stored byte 68, the shift by 3 gives 8, and the mask leaves that 8 as the code. The
    // shift binds more tightly than the mask, so the expression below needs no parentheses.
    constexpr int CODE_MASK = 0x0F;
    // The first descriptor that has the value ends the search, so there is at most one such
    // element.
    for (auto const* const descriptor : trackDescriptorsOf<CDCIEssenceDescriptor>(metadata_))
        if (Types::UInt8 const* const afd = descriptor->activeFormatDescriptor())
            return add(L"AFD", std::to_wstring(afd->value() >> CODE_SHIFT & CODE_MASK));
}

void SideCarDocument::addProductPlacement()
{
    std::wstring const text = textOf(ukdppFramework_, ukdpp_product_placement());
    // An absent property is written out as false here, whereas a plain property row would leave
    // out the element.
    add(L"ProductPlacement", text.empty() ? L"false" : text);
}

void SideCarDocument::addAudioCodec()
{
    // A file without sound gets none of these elements. The sampling frequency and the bit depth
    // are fixed texts, and the class of the first sound descriptor alone decides between PCM and
    // AES3.
    auto const sounds = trackDescriptorsOf<GenericSoundEssenceDescriptor>(metadata_);
    if (sounds.empty())
        return;
    addWithUnit(L"AudioSamplingFrequency", L"48", L"kHz");
    add(L"AudioBitDepth", L"24");
    add(L"AudioCodecParameters", dynamic_cast<WAVEAudioEssenceDescriptor*>(sounds.front()) ? L"PCM" : L"AES3");
}

void SideCarDocument::addLineUp()
{
    // Both times are fixed texts, with the clock 90 seconds after the line-up.
    add(L"LineUpStart", L"09:58:00:00");
    add(L"IdentClockStart", L"09:59:30:00");
}

void SideCarDocument::addParts()
{
    // Without a package or parts, the whole Parts element is left out.
    auto const parts = materialPackage_ ? programmePartsOf(*materialPackage_) : std::vector<ProgrammePart>();
    if (parts.empty())
        return;
    open(L"Parts");
    // The numbers start at 1 and follow the order of the list. Each part repeats the total, so
    // three parts read 1 of 3, 2 of 3 and 3 of 3.
    for (std::size_t number = 1; ProgrammePart const& part : parts) {
        open(L"Part");
        add(L"PartNumber", std::to_wstring(number++));
        add(L"PartTotal", std::to_wstring(parts.size()));
        add(L"PartSOM", part.startOfMessage.toString(true, true));
        // A part whose duration is not known is still listed, only without this element.
        if (part.duration)
            add(L"PartDuration", part.duration->toString(true, true));
        document_.endNode();
    }
    document_.endNode();
}

void SideCarDocument::addTotalProgrammeDuration()
{
    Types::UniversalLabel const label(ukdpp_total_programme_duration());
    // The framework was found through the material package, so in this row both pointers are set.
    // An absent or negative duration adds nothing.
    if (EditUnits const frames = known(Metadata::getValue<Types::Length>(*ukdppFramework_, label))) {
        // The stored value counts frames, and the start timecode supplies the rate to read it by:
        // 90000 frames at 25 per second are one hour.
        Utils::TimeCode const duration(startTimecode(*materialPackage_).frameRate(), *frames, false);
        add(L"TotalProgrammeDuration", duration.toString(true, true));
    }
}

void SideCarDocument::addMediaFile()
{
    // Both kinds of slash count as separators, so "D:\out/a.mxf" gives "a.mxf". A path without any
    // is used whole.
    std::size_t const separator = mediaPath_.find_last_of(L"/\\");
    add(L"AssociatedMediaFilename", separator == std::wstring::npos ? mediaPath_ : mediaPath_.substr(separator + 1));
    add(L"MediaChecksumType", L"MD5");
    // The checksum is the text that the caller gave to the constructor. Nothing is computed here,
    // so it has to be an MD5 sum to agree with the type above.
    add(L"MediaChecksumValue", checksum_);
}

} // namespace Quorvel::MXFIO::AS11
