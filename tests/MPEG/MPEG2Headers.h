#pragma once

#include "Streams.h"

#include <Support/Bits.h>

#include <string>

/// Made-up headers of MPEG-2 video, for what ffmpeg does not encode. Calling one gives its bytes.
namespace Quorvel::Tests::MPEG2 {

/// A sequence header with its extension.
struct Sequence {
    unsigned int width = 720;
    unsigned int height = 576;
    unsigned int aspectRatioCode = 2;
    unsigned int frameRateCode = 3;
    unsigned long long bitRate = 8'000'000;
    bool mpeg1 = false;
    unsigned int profileAndLevel = 0x48;
    bool progressive = false;
    unsigned int chromaFormat = 1;

    std::string operator()() const
    {
        Bits bits;
        bits.append(startCode(0xB3)).u(12, width).u(12, height).u(4, aspectRatioCode).u(4, frameRateCode);
        bits.u(18, bitRate / 400).flag(true).u(10, 112).u(3, 0); // marker, VBV size, flags
        if (mpeg1)
            return bits.bytes();
        bits.append(startCode(0xB5)).u(4, 1).u(8, profileAndLevel).flag(progressive).u(2, chromaFormat);
        bits.u(2, width >> 12).u(2, height >> 12).u(12, bitRate / 400 >> 18);
        return bits.flag(true).u(8, 0).u(8, 0).bytes(); // marker, VBV size, low delay and frame rate extension
    }
};

inline std::string displayExtension(unsigned int width, unsigned int height, unsigned int colourCode)
{
    Bits bits;
    bits.append(startCode(0xB5)).u(4, 2).u(3, 5).flag(true); // video format, colour description
    return bits.u(8, colourCode).u(8, colourCode).u(8, colourCode).u(14, width).flag(true).u(14, height).bytes();
}

struct GOP {
    bool dropFrame = false;
    unsigned int hours = 10;
    unsigned int minutes = 0;
    bool marker = true;
    unsigned int seconds = 0;
    unsigned int pictures = 0;
    bool closed = true;

    std::string operator()() const
    {
        Bits bits;
        bits.append(startCode(0xB8)).flag(dropFrame).u(5, hours).u(6, minutes).flag(marker).u(6, seconds);
        return bits.u(6, pictures).flag(closed).flag(false).bytes();
    }
};

enum Type { I = 1, P, B };
enum Structure { RESERVED, TOP, BOTTOM, FRAME };

/// A picture header with its coding extension, any user data, and one slice.
struct Picture {
    Type type = I;
    unsigned int temporalReference = 0;
    Structure structure = FRAME;
    bool topFieldFirst = true;
    bool repeatFirstField = false;
    bool progressiveFrame = true;
    std::string userData{};

    std::string operator()() const
    {
        Bits bits;
        bits.append(startCode(0x00)).u(10, temporalReference).u(3, type).u(16, 0xFFFF).align();
        bits.append(startCode(0xB5)).u(4, 8).u(16, 0xFFFF).u(2, 0).u(2, structure).flag(topFieldFirst).u(5, 0);
        bits.flag(repeatFirstField).flag(false).flag(progressiveFrame);
        return bits.bytes() + userData + startCode(0x01) + "slice";
    }
};

} // namespace Quorvel::Tests::MPEG2
