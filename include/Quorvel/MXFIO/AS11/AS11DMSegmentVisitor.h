#pragma once

namespace Quorvel::Metadata {
class PartitionMetadata;
}

namespace Quorvel::Metadata::Structural {
class DMSegment;
}

namespace Quorvel::MXFIO::AS11 {

/// A host implements this to give a new segment its descriptive framework. A `DescriptiveMetadataHolder` does the same
/// without a visitor.
///
/// The header partition stays open unless every framework has all the properties that it requires. The visitor sets:
/// - in the core framework: SeriesTitle, EpisodeTitleNumber, ShimName, PrimaryAudioLanguage and ClosedCaptionsPresent.
///   AS-11 also asks for the shim's version (`as11VersionName`), although the header is closed without it;
/// - in a segmentation framework: PartNumber and PartTotal;
/// - in the UK DPP framework: ProductionNumber, Synopsis, Originator, CopyrightYear, 3D, SecondaryAudioLanguage,
///   TertiaryAudioLanguage, AudioLoudnessStandard, AudioDescriptionPresent, OpenCaptionsPresent, SigningPresent,
///   CompletionDate, ContactEmail and ContactTelephoneNumber.
///
/// The writer sets the others at the end, from its options and the programme parts, and so overwrites what a visitor
/// has put there, even with its defaults: ProgrammeTitle, AudioTrackLayout, FPAPass, LineUpStart, IdentClockStart,
/// TotalNumberOfParts and TotalProgrammeDuration.
class AS11DMSegmentVisitor {
public:
    virtual ~AS11DMSegmentVisitor() = default;

    /// Makes a framework in the header metadata, fills it, and attaches it with `segment->dmFramework`.
    virtual void visit(Metadata::PartitionMetadata* metadata, Metadata::Structural::DMSegment* segment) = 0;
};

} // namespace Quorvel::MXFIO::AS11
