/*
 * Fills an AS-11 creator with the sample values of one programme. The title and the technical
 * options go through the creator's own setters, and the rest goes to Jobs::describeProgramme as
 * pairs of a metadata key and a typed value. The flag isHD changes just the signal standard and
 * the shim name. The host calls this once the creator has its tracks and before it writes the
 * first unit.
 */
#include "Frameworks.h"

#include "../jobs/Delivering.h"

#include <Quorvel/Metadata/AS11/CoreMetadataKeys.h>
#include <Quorvel/Metadata/AS11/UKDPPMetadataKeys.h>
#include <Quorvel/Types/Values.h>

using namespace Quorvel;
using namespace Quorvel::Metadata::AS11::CoreMetadataKeys;
using namespace Quorvel::Metadata::AS11::UKDPPMetadataKeys;
using namespace Quorvel::MXFIO::AS11;
using Types::Boolean;
using Types::UInt16;
using Types::UInt8;
using Text = Types::UTF16String;

// isHD must agree with the class of the creator, since nothing here compares them: a wrong flag
// would label the file with the standard and the shim name of the other format.
void describeProgramme(AS11Creator& creator, bool isHD)
{
    // The creator writes these options, the totals and the start positions into the frameworks and descriptors.
    creator.setTitle(L"Sample Programme");
    creator.setAudioFormat(Enumerations::LAYOUT_EBU_R_48_2A);
    creator.setFPAPass(Enumerations::FPA_NOT_TESTED);
    // The shape of the picture is stated here and again as ukdpp_picture_ratio below, so the two
    // have to change together.
    creator.setAFD(Enumerations::AFD_10_16_9);
    creator.setSignalStandard(isHD ? Enumerations::SIGNAL_STANDARD_SMPTE274M : Enumerations::SIGNAL_STANDARD_ITU601);

    // The keys that end in "present" do not share one type. Captions and audio description are
    // Boolean, so false means no, but signing is a UInt8 code in which 1 means no.
    Jobs::describeProgramme(
        creator, {
                     {as11SeriesTitle(), Text(L"Sample Series")},
                     {as11EpisodeTitleNumber(), Text(L"Episode 1")},
                     {as11ShimName(), Text(isHD ? L"UK DPP HD" : L"UK DPP SD")},
                     {as11VersionName(), Types::VersionType(1, 1)},
                     {as11PrimaryAudioLanguage(), Text(L"eng")},
                     {as11ClosedCaptionsPresent(), Boolean(false)},
                     {ukdpp_production_number(), Text(L"SAMPLE/0001")},
                     {ukdpp_synopsis(), Text(L"A programme that shows how to deliver one.")},
                     {ukdpp_originator(), Text(L"Sample Productions")},
                     {ukdpp_copyright_year(), UInt16(2024)},
                     {ukdpp_picture_ratio(), Types::Rational(16, 9)},
                     {ukdpp_3d(), Boolean(false)},
                     {ukdpp_secondary_audio_language(), Text(L"zxx")}, // This code of ISO 639-2 stands for no language.
                     {ukdpp_tertiary_audio_language(), Text(L"zxx")},
                     {ukdpp_audio_loudness_standard(), UInt8(0)}, // 0 is none, and 1 is EBU R 128.
                     {ukdpp_audio_description_present(), Boolean(false)},
                     {ukdpp_open_captions_present(), Boolean(false)},
                     {ukdpp_signing_present(), UInt8(1)}, // 0 is yes, 1 is no, and 2 is the signer only.
                     {ukdpp_completion_date(), Types::Timestamp(2024, 5, 9, 0, 0, 0, std::uint8_t{0})},
                     {ukdpp_contact_email(), Text(L"delivery@example.com")},
                     {ukdpp_contact_telephone_number(), Text(L"+44 20 7946 0000")},
                 });
}
