#include "Frameworks.h"

#include <Quorvel/Metadata/AS11/CoreMetadataKeys.h>
#include <Quorvel/Metadata/AS11/SegmentationMetadataKeys.h>
#include <Quorvel/Metadata/AS11/UKDPPMetadataKeys.h>
#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/DMSegment.h>
#include <Quorvel/Types/Values.h>

#include <utility>
#include <vector>

using namespace Quorvel;
using namespace Quorvel::Metadata::AS11;
using namespace Quorvel::MXFIO::AS11;
using Types::Boolean;
using Types::UInt16;
using Types::UInt8;
using Text = Types::UTF16String;

namespace {

/// Gives the segment that it visits a framework with the values that it has collected.
class Framework : public AS11DMSegmentVisitor {
public:
    explicit Framework(KLV::Key const& key) : key_(key) {}

    void set(KLV::Key const& property, Types::SimpleDataType const& value)
    {
        values_.emplace_back(property, value.clone());
    }

    void visit(Metadata::PartitionMetadata* metadata, Metadata::Structural::DMSegment* segment) override
    {
        Metadata::MetadataSet* const framework = metadata->createMetadataSet(key_);
        for (auto const& [label, value] : values_)
            dynamic_cast<Metadata::SimpleElement&>(*framework->find(label)).set(value->clone());
        segment->dmFramework(framework);
    }

private:
    KLV::Key key_;
    std::vector<std::pair<Types::UniversalLabel, std::unique_ptr<Types::SimpleDataType>>> values_;
};

Templates::SharedPtr<Framework> coreFramework(bool isHD)
{
    using namespace CoreMetadataKeys;
    Templates::SharedPtr<Framework> core(new Framework(as11CoreFramework()));
    core->set(as11SeriesTitle(), Text(L"Sample Series"));
    core->set(as11EpisodeTitleNumber(), Text(L"Episode 1"));
    core->set(as11ShimName(), Text(isHD ? L"UK DPP HD" : L"UK DPP SD"));
    core->set(as11VersionName(), Types::VersionType(1, 1));
    core->set(as11PrimaryAudioLanguage(), Text(L"eng"));
    core->set(as11ClosedCaptionsPresent(), Boolean(false));
    return core;
}

Templates::SharedPtr<Framework> ukdppFramework()
{
    using namespace UKDPPMetadataKeys;
    Templates::SharedPtr<Framework> ukdpp(new Framework(ukdpp_framework()));
    ukdpp->set(ukdpp_production_number(), Text(L"SAMPLE/0001"));
    ukdpp->set(ukdpp_synopsis(), Text(L"A programme that shows how to deliver one."));
    ukdpp->set(ukdpp_originator(), Text(L"Sample Productions"));
    ukdpp->set(ukdpp_copyright_year(), UInt16(2024));
    ukdpp->set(ukdpp_picture_ratio(), Types::Rational(16, 9));
    ukdpp->set(ukdpp_3d(), Boolean(false));
    ukdpp->set(ukdpp_secondary_audio_language(), Text(L"zxx")); // This code of ISO 639-2 stands for no language.
    ukdpp->set(ukdpp_tertiary_audio_language(), Text(L"zxx"));
    ukdpp->set(ukdpp_audio_loudness_standard(), UInt8(0)); // 0 is none, and 1 is EBU R 128.
    ukdpp->set(ukdpp_audio_description_present(), Boolean(false));
    ukdpp->set(ukdpp_open_captions_present(), Boolean(false));
    ukdpp->set(ukdpp_signing_present(), UInt8(1)); // 0 is yes, 1 is no, and 2 is the signer only.
    ukdpp->set(ukdpp_completion_date(), Types::Timestamp(2024, 5, 9, 0, 0, 0, std::uint8_t{0}));
    ukdpp->set(ukdpp_contact_email(), Text(L"delivery@example.com"));
    ukdpp->set(ukdpp_contact_telephone_number(), Text(L"+44 20 7946 0000"));
    return ukdpp;
}

} // namespace

void describeProgramme(AS11Creator& creator, bool isHD)
{
    // The creator writes these options, the totals and the start positions into the frameworks and descriptors.
    creator.setTitle(L"Sample Programme");
    creator.setAudioFormat(Enumerations::LAYOUT_EBU_R_48_2A);
    creator.setFPAPass(Enumerations::FPA_NOT_TESTED);
    creator.setAFD(Enumerations::AFD_10_16_9);
    creator.setSignalStandard(isHD ? Enumerations::SIGNAL_STANDARD_SMPTE274M : Enumerations::SIGNAL_STANDARD_ITU601);

    creator.createStaticMetadataTrack(coreFramework(isHD), L"AS_11_Core");
    creator.createStaticMetadataTrack(ukdppFramework(), L"UKDPP");
}

void describePart(AS11Creator& creator, unsigned long long frames)
{
    using namespace SegmentationMetadataKeys;
    Templates::SharedPtr<Framework> const part(new Framework(as11SegmentationFramework()));
    part->set(as11PartNumber(), UInt16(1));
    part->set(as11PartTotal(), UInt16(1));
    creator.addMetadataSegmentToTrack(0, frames, part, creator.createMetadataSegmentTrack());
}
