#pragma once

// Delivers a finished programme to a broadcaster: an AMWA AS-11 file for the UK DPP, and its side-car.

#include "parts/Common.h"

#include <Quorvel/KLV/Key.h>
#include <Quorvel/MXFIO/AS11/AS11Creator.h>
#include <Quorvel/Metadata/AS11/CoreMetadataKeys.h>
#include <Quorvel/Metadata/AS11/UKDPPMetadataKeys.h>

#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace Jobs {

/// One of the properties in CoreMetadataKeys.h and UKDPPMetadataKeys.h, which also tell the type of its value.
struct AS11Property {
    AS11Property(Quorvel::KLV::Key const& propertyKey, Quorvel::Types::SimpleDataType const& propertyValue);

    Quorvel::KLV::Key key;
    Quorvel::Templates::SharedPtr<Quorvel::Types::SimpleDataType const> value;
};

struct ProgrammePart {
    long long start; // in frames from the beginning of the file, so 3000 behind two minutes of line-up
    long long duration;
};

struct Programme {
    bool isHD = true;
    std::wstring title = {};
    /// A file of AVC-Intra 100 at 1080i50 for HD, or of D-10 with 50 Mbit/s and 625 lines for SD.
    std::wstring pictures = {};
    /// WAVE files at 48 kHz, whose channels are joined in this order.
    std::vector<std::wstring> sounds = {};
    /// What the channels hold, such as LAYOUT_EBU_R_48_2A for stereo. It is required.
    EBUAudioAllocations layout = Quorvel::MXFIO::AS11::Enumerations::LAYOUT_UNDEFINED;
    /// In ascending order.
    std::vector<ProgrammePart> parts = {};
    /// The duration of the file.
    long long frames = 0;
    /// The timecode of the first frame. The line-up counts as starting at 09:58:00:00, and the clock at 09:59:30:00.
    Quorvel::MXFIO::AS11::timeCodeParams_s start{9, 58, 0, 0};
    /// All else that there is to say of the programme.
    std::vector<AS11Property> description = {};
    /// Which part of the frame the picture takes. Without this it follows from the picture ratio.
    std::optional<AFD> activeFormat = std::nullopt;
    /// Gets the creator when it has pictures and sound, to add captions with `addANCDataTrack`, for example.
    std::function<void(Quorvel::MXFIO::AS11::AS11Creator&)> prepare = nullptr;
};

/// Writes the file. Throws when the description is not complete or contradicts the pictures, and when pictures or sound
/// are too short or lack bytes. Nothing is decoded.
Notes deliver(Programme const& programme, wchar_t const* output, Dictionary const& dictionary);

/// Writes the side-car of a finished file. `md5` is the sum of that file, which the library does not compute. Throws
/// when a number in the description stands for nothing.
void writeSideCar(
    wchar_t const* programme, std::wstring const& md5, wchar_t const* output, Dictionary const& dictionary);

/// Changes properties of a finished file in place, and the active format with the picture ratio. Names what the
/// description lacks then. The side-car has to be written anew.
Notes correctDescription(
    wchar_t const* programme, std::vector<AS11Property> const& properties, Dictionary const& dictionary);
Notes correctTitle(wchar_t const* programme, wchar_t const* title, Dictionary const& dictionary);

// `deliver` does the following itself.

/// Adds the frameworks of AS-11 and of the UK DPP with these properties to a file that is about to be written.
void describeProgramme(Quorvel::MXFIO::AS11::AS11Creator& creator, std::vector<AS11Property> const& properties);

/// Adds the parts of a programme, before the footer of its file is written.
void addParts(Quorvel::MXFIO::AS11::AS11Creator& creator, std::vector<ProgrammePart> const& parts);

} // namespace Jobs
