/*
 * Prepares input for wrapping pictures and sound into MXF. Files can be joined one by one into a
 * single stream, gaps in picture descriptors are filled from the host's defaults, and a list of
 * tracks becomes one OP-Atom file per track. The wrapping function builds the analyzers and a
 * changed copy of the options, then leaves the writing to wrapSeparately. Filling the descriptors
 * is a separate step for the caller's own describe callback, which runs after the start timecode
 * is set.
 */
#include "Converting.h"

#include <Quorvel/DataIO/MultipleSliceSource.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Utils/Text.h>

#include <list>
#include <stdexcept>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;

// Files of pictures

namespace {

class Files : public DataIO::SliceSourceSwitcher {
public:
    explicit Files(std::vector<std::wstring> paths) : paths_(std::move(paths)) {}

    // Opens one file per call, so a long list is not held open from the start. Null ends the
    // stream, and an empty list gives null at the first call.
    Bytes timeToSwitch(unsigned long long, Bytes) override
    {
        if (next_ == paths_.size())
            return nullptr;
        Bytes const file = openFile(paths_[next_].c_str());
        if (file->endOfStream())
            throw std::runtime_error("This file is empty: " + Utils::wstringToString(paths_[next_]));
        ++next_;
        return file;
    }

private:
    std::vector<std::wstring> const paths_;
    std::size_t next_ = 0;
};

} // namespace

Bytes openFiles(std::vector<std::wstring> paths)
{
    return Bytes(new DataIO::MultipleSliceSource(std::make_unique<Files>(std::move(paths)), UINT64_MAX));
}

// What pictures look like

namespace {

bool isXYZ(GenericPictureEssenceDescriptor const& pictures)
{
    using Component = Types::RGBALayout::RGBAComponent;
    auto const* const rgba = dynamic_cast<RGBAEssenceDescriptor const*>(&pictures);
    // Only the first component counts. A descriptor that is not RGBA, or has no pixel layout,
    // gives NULL_COMPONENT and so false.
    auto const first = rgba && rgba->pixelLayout() ? rgba->pixelLayout()->get(0).code : Component::NULL_COMPONENT;
    return first == Component::COLOR_X || first == Component::NON_CO_SITED_LUMA;
}

/// Tells whether the analyzer has taken a transfer characteristic for granted, as those of VC-3 and DV do. A stream
/// that tells it also tells other colours.
bool hasGuessedTransferCharacteristic(GenericPictureEssenceDescriptor const& pictures)
{
    return pictures.captureGamma() && !pictures.colorPrimaries() && !pictures.codingEquations();
}

void describe(GenericPictureEssenceDescriptor& pictures, PictureDefaults const& defaults)
{
    // A ratio with a numerator of 0 counts as missing.
    if (auto const* const ratio = pictures.aspectRatio(); !ratio || ratio->numerator() == 0)
        pictures.aspectRatio(&defaults.aspectRatio);
    if (isXYZ(pictures) && defaults.colorPrimaries == ColorPrimariesULs::itu709())
        return; // These are not the colours of XYZ.
    bool const isSpecial = defaults.transferCharacteristic != TransferCharacteristicsULs::itu709();
    // This must come before the primaries and equations are filled in below, since a guess is
    // recognized by their absence. A guess gives way only to a default other than BT.709.
    if (!pictures.captureGamma() || (isSpecial && hasGuessedTransferCharacteristic(pictures)))
        pictures.captureGamma(&defaults.transferCharacteristic);
    if (!pictures.colorPrimaries())
        pictures.colorPrimaries(&defaults.colorPrimaries);
    // RGBA pictures have no luma and colour differences, so coding equations would mean nothing
    // for them.
    if (!pictures.codingEquations() && !dynamic_cast<RGBAEssenceDescriptor const*>(&pictures))
        pictures.codingEquations(&defaults.codingEquations);
}

} // namespace

void describePictures(SourcePackage const& source, PictureDefaults const& defaults)
{
    std::list<TimelineTrack*> tracks;
    getAllEssenceTracks(source, tracks);
    for (TimelineTrack const* const track : tracks) {
        // The descriptor is found by the TrackID, so the tracks must have theirs by now. Sound and
        // data fail the cast and stay as they are.
        auto* const descriptor = fileDescriptorForTrack(source, track->trackID()->value());
        if (auto* const pictures = dynamic_cast<GenericPictureEssenceDescriptor*>(descriptor))
            describe(*pictures, defaults);
    }
}

// OP-Atom

Notes wrapAsOPAtom(std::vector<AtomInput> const& tracks, Utils::TimeCode const& start, Rate const& rate,
    Dictionary const& dictionary, WrapOptions const& options)
{
    Notes notes;
    std::vector<AtomFile> files;
    for (auto const& [kind, essence, output] : tracks) {
        bool const isProRes = kind == L"prores";
        files.push_back({analyzerOf(kind, essence, rate, isProRes ? FRAME_WRAPPING : CLIP_WRAPPING), output,
            isProRes ? Layout::FRAME_WRAPPED_OP_ATOM : Layout::OP_ATOM});
        if (isProRes)
            notes.push_back("ProRes has only frame wrapping, and ffmpeg seeks a frame late in such OP-Atom files.");
    }
    WrapOptions known = options;
    known.rate = rate;
    known.countsSamples = true;
    if (start.isDefined())
        known.start = start;
    // The caller's callback runs last, so it sees the start timecode and can still change it. The
    // references stay valid, since the wrapping ends before this function returns.
    known.describe = [&](SourcePackage& source) {
        if (start.isDefined())
            startAt(source, start);
        if (options.describe)
            options.describe(source);
    };
    notes.append(wrapSeparately(files, dictionary, known));
    return notes;
}

Notes wrapAsOPAtom(std::wstring const& kind, Bytes const& essence, Utils::TimeCode const& start, Rate const& rate,
    wchar_t const* output, Dictionary const& dictionary, WrapOptions const& options)
{
    return wrapAsOPAtom({{kind, essence, output}}, start, rate, dictionary, options);
}

} // namespace Jobs
