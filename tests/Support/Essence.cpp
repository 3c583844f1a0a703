/*
 * Gets test streams out of ffmpeg and turns picture descriptors into short strings that a test can
 * compare at once. A stream passes through a file in a temporary folder into a string, and
 * encodedOnce keeps such strings for the whole run. The descriptor functions build their text from
 * the overloads of shown, which cover absent properties.
 */
#include "Essence.h"

#include "Paths.h"
#include "Programs.h"
#include "TemporaryFolder.h"

#include <Quorvel/Metadata/Structural/CDCIEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/RGBAEssenceDescriptor.h>

#include <map>

namespace Quorvel::Tests {

using namespace Metadata::Structural;

namespace {

template <typename Number>
std::string shown(Number const* number)
{
    return number ? std::to_string(number->value()) : "-";
}

// Overload resolution prefers this to the template for labels, which are told apart by byte 13,
// counted from 0.
std::string shown(Types::UniversalLabel const* label) { return label ? std::to_string((*label)[13]) : "-"; }

} // namespace

std::string encoded(std::string const& arguments)
{
    // Lives until the return value is made, so the stream is in memory before the folder object
    // goes.
    TemporaryFolder const folder;
    return readString(ffmpeg(arguments, folder / L"stream"));
}

std::string const& encodedOnce(std::string const& arguments)
{
    static std::map<std::string, std::string> streams;
    // References into a map stay valid when other entries are added, so callers can keep the
    // result. An empty entry counts as not yet encoded.
    std::string& stream = streams[arguments];
    if (stream.empty())
        stream = encoded(arguments);
    return stream;
}

std::string dataBytes(std::wstring const& name) { return readString(dataFile(name)); }

std::string times(int count, std::string const& text)
{
    std::string all;
    while (count-- > 0)
        all += text;
    return all;
}

std::string endOf(Types::UniversalLabel const& label)
{
    std::string dotted;
    // Writes bytes 7 to 15, each as a dot and two hexadecimal digits: 0x1B gives ".1b". The dot in
    // front of the first byte is cut off at the end.
    for (int i = 7; i < 16; ++i)
        dotted += {'.', "0123456789abcdef"[label[i] >> 4], "0123456789abcdef"[label[i] & 15]};
    return dotted.substr(1);
}

std::string text(Templates::Rational<int> const& fraction)
{
    return std::to_string(fraction.numerator()) + "/" + std::to_string(fraction.denominator());
}

std::string rasterOf(GenericPictureEssenceDescriptor const& descriptor)
{
    // Unlike the other properties, the aspect ratio has no "-" form, so the descriptor must have
    // one.
    Types::Rational const& aspectRatio = *descriptor.aspectRatio();
    return shown(descriptor.storedWidth()) + "x" + shown(descriptor.storedHeight()) + ", " +
           std::to_string(aspectRatio.numerator()) + "/" + std::to_string(aspectRatio.denominator()) + ", layout " +
           shown(descriptor.frameLayout()) + ", lines " + shown(descriptor.videoLineMap(0)) + " " +
           shown(descriptor.videoLineMap(1)) + ", signal " + shown(descriptor.signalStandard()) + ", field " +
           shown(descriptor.fieldDominance());
}

std::string samplingOf(GenericPictureEssenceDescriptor const& descriptor)
{
    if (auto const* const cdci = dynamic_cast<CDCIEssenceDescriptor const*>(&descriptor))
        return shown(cdci->componentDepth()) + " bits, subsampling " + shown(cdci->horizontalSubsampling()) + " " +
               shown(cdci->verticalSubsampling()) + ", siting " + shown(cdci->colorSiting());

    // A descriptor that is neither CDCI nor RGBA ends here with std::bad_cast.
    Types::RGBALayout const& layout = *dynamic_cast<RGBAEssenceDescriptor const&>(descriptor).pixelLayout();
    std::string components;
    // The layout has at most eight entries, and a code of 0 ends it earlier.
    for (unsigned int i = 0; i < 8 && layout.get(i).code != 0; ++i) {
        auto const [code, depth] = layout.get(i);
        // Code 66 gives "B", and 194 gives "B'", because 194 % 128 is 66.
        components += std::string(i == 0 ? "" : " ") + static_cast<char>(code % 128) + (code >= 128 ? "'" : "") +
                      std::to_string(depth);
    }
    return components;
}

std::string colourOf(GenericPictureEssenceDescriptor const& descriptor)
{
    return "transfer " + shown(descriptor.captureGamma()) + ", equations " + shown(descriptor.codingEquations()) +
           ", primaries " + shown(descriptor.colorPrimaries());
}

} // namespace Quorvel::Tests
