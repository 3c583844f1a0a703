/*
 * Turns a run of raw 4:2:2 frames into an analyzer for wrapping. The frames have no headers to
 * parse, so the format that the caller gives determines both where each frame ends and what the
 * descriptor says. The entry point checks that format first and then hands an object that holds it
 * to the general `analyzerOf`, together with the bytes and the rate.
 */
#include "PackedPictures.h"

#include "AddingACodec.h"

#include <Quorvel/KLV/Constant.h>

#include <memory>
#include <stdexcept>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;

namespace {

class UncompressedPictures : public OwnPictures {
public:
    explicit UncompressedPictures(PictureFormat const& format) : format_(format) {}

    int frameSize() const override
    {
        // In v210, 48 pixels take 128 bytes, and a line is filled up to that.
        std::uint32_t const lineSize = format_.bits == 10 ? (format_.width + 47) / 48 * 128 : 2 * format_.width;
        // For 1280 x 720 at 10 bits, 1327 / 48 gives 27 groups, so a line has 3456 bytes and a
        // frame 2488320.
        return static_cast<int>(lineSize * format_.height);
    }

    bool readFrame(DataIO::SliceReader& input, Frame& frame) override
    {
        auto const size = static_cast<std::uint64_t>(frameSize());
        // An incomplete frame at the end counts as the end of the input and is not delivered.
        if (!input.hasData(size))
            return false;
        input.read(size, frame.data);
        return true;
    }

    Types::UniversalLabel containerLabel(unsigned char scheme) const override
    {
        constexpr KLV::ValueLabel<"0a.0d.01.03.01.02.05.00.01"> FRAME_WRAPPED;
        constexpr KLV::ValueLabel<"0a.0d.01.03.01.02.05.00.02"> CLIP_WRAPPED;
        return scheme == CLIP_WRAPPING ? CLIP_WRAPPED() : FRAME_WRAPPED();
    }
    // This must choose by the same test as `containerLabel`, so that element and container agree
    // on the wrapping.
    unsigned char elementType(unsigned char scheme) const override { return scheme == CLIP_WRAPPING ? 0x03 : 0x02; }

    void describe(CDCIEssenceDescriptor& descriptor) override
    {
        constexpr KLV::ValueLabel<"0a.04.01.02.01.01.02.01.01"> UYVY;
        constexpr KLV::ValueLabel<"0a.04.01.02.01.01.02.02.01"> V210;
        Types::UInt8 const layout(static_cast<unsigned char>(format_.layout));
        Types::UInt32 const width(format_.width), height(format_.height), horizontal(2), vertical(1);
        // Two more bits make the levels four times as large: 16, 235 and 225 colors become 64, 940
        // and 897. The 1 is added after scaling because both ends of the range count.
        std::uint32_t const scale = format_.bits == 10 ? 4 : 1;
        Types::UInt32 const depth(format_.bits), black(16 * scale), white(235 * scale), colors(224 * scale + 1);
        Types::Rational const aspectRatio(format_.aspectRatio);
        descriptor.pictureEssenceCoding(format_.bits == 10 ? &V210() : &UYVY());
        descriptor.frameLayout(&layout);
        descriptor.storedWidth(&width);
        descriptor.storedHeight(&height);
        descriptor.aspectRatio(&aspectRatio);
        descriptor.addVideoLineMap(0, Types::Int32(format_.firstLines[0]));
        descriptor.addVideoLineMap(1, Types::Int32(format_.firstLines[1]));
        descriptor.componentDepth(&depth);
        descriptor.horizontalSubsampling(&horizontal);
        descriptor.verticalSubsampling(&vertical);
        descriptor.blackRefLevel(&black);
        descriptor.whiteRefLevel(&white);
        descriptor.colorRange(&colors);
    }

private:
    // This is a copy, so the caller's format need not outlive the analyzer.
    PictureFormat const format_;
};

} // namespace

Analyzer analyzerOf(PictureFormat const& format, Bytes const& frames, unsigned char scheme)
{
    // The class takes any depth but 10 for 8 bits, and a zero dimension would give frames of no
    // bytes.
    if ((format.bits != 8 && format.bits != 10) || format.width == 0 || format.height == 0)
        throw std::runtime_error("Uncompressed pictures have 8 or 10 bits, a width and a height.");
    return analyzerOf(std::make_unique<UncompressedPictures>(format), frames, format.rate, scheme);
}

} // namespace Jobs
