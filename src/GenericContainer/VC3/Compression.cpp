/*
 * Keeps the fixed properties of each supported VC-3 compression ID in one constant table and looks
 * them up by ID. findCompression does the search for the other two functions: compressionOf turns
 * a miss into an exception, while isScanTypeInterlaced turns it into false. The results point into
 * the table itself, so they stay valid for the whole run and callers may hold on to them without
 * copying.
 */
#include <Quorvel/GenericContainer/VC3/Compression.h>

#include <Quorvel/Templates/Enforcement.h>

namespace Quorvel::GenericContainer::VC3 {

namespace {

using enum Compression::Scan;

// The two numbers are the lowest and the highest bit depth that pass, both inclusive. The text is
// what the validator's message names as allowed.
constexpr Compression::Depths BITS_8{8, 8, L"8"};
constexpr Compression::Depths BITS_10{10, 10, L"10"};
constexpr Compression::Depths BITS_10_OR_12{10, 12, L"10 or 12"};

// The first flag marks 4:4:4 material and the second admits 4:2:0. Alpha has no flag, so the
// constants with alpha differ from their plain partners in the message text alone.
constexpr Compression::Samplings ONLY_422{false, false, L"4:2:2"};
constexpr Compression::Samplings SUBSAMPLED{false, true, L"4:2:2 or 4:2:0"};
constexpr Compression::Samplings SUBSAMPLED_WITH_ALPHA{false, true, L"4:2:2(:4) or 4:2:0(:4)"};
constexpr Compression::Samplings FULL{true, false, L"4:4:4 or RGB"};
constexpr Compression::Samplings FULL_WITH_ALPHA{true, false, L"4:4:4(:4) or RGB(A)"};
constexpr Compression::Samplings FULL_RGB{true, false, L"RGB"};

// The columns are the ID, width, height, scan, depths, samplings, header version, unit size and two label bytes.
constexpr Compression COMPRESSIONS[] = {
    {1235, 1920, 1080, PROGRESSIVE, BITS_10, ONLY_422, 1, 917'504, 0x0A, 0x01},
    {1237, 1920, 1080, PROGRESSIVE, BITS_8, ONLY_422, 1, 606'208, 0x0A, 0x03},
    {1238, 1920, 1080, PROGRESSIVE, BITS_8, ONLY_422, 1, 917'504, 0x0A, 0x04},
    {1241, 1920, 1080, FIELD_CODED, BITS_10, ONLY_422, 1, 458'752, 0x0A, 0x07},
    {1242, 1920, 1080, FIELD_CODED, BITS_8, ONLY_422, 1, 303'104, 0x0A, 0x08},
    {1243, 1920, 1080, FIELD_CODED, BITS_8, ONLY_422, 1, 458'752, 0x0A, 0x09},
    {1244, 1440, 1080, FIELD_CODED, BITS_8, ONLY_422, 1, 303'104, 0x0D, 0x0A},
    {1250, 1280, 720, PROGRESSIVE, BITS_10, ONLY_422, 1, 458'752, 0x0A, 0x10},
    {1251, 1280, 720, PROGRESSIVE, BITS_8, ONLY_422, 1, 458'752, 0x0A, 0x11},
    {1252, 1280, 720, PROGRESSIVE, BITS_8, ONLY_422, 1, 303'104, 0x0A, 0x12},
    {1253, 1920, 1080, PROGRESSIVE, BITS_8, ONLY_422, 1, 188'416, 0x0A, 0x13},
    {1256, 1920, 1080, PROGRESSIVE, BITS_10, FULL, 2, 1'835'008, 0x0D, 0x16},
    {1258, 960, 720, PROGRESSIVE, BITS_8, ONLY_422, 2, 212'992, 0x0D, 0x18},
    {1259, 1440, 1080, PROGRESSIVE, BITS_8, ONLY_422, 2, 417'792, 0x0D, 0x19},
    {1260, 1440, 1080, INTERLACED_FRAME_CODED, BITS_8, ONLY_422, 2, 417'792, 0x0D, 0x1A},
    {1270, 0, 0, PROGRESSIVE, BITS_10_OR_12, FULL_WITH_ALPHA, 3, 1'835'008, 0x0D, 0x24},
    {1271, 0, 0, PROGRESSIVE, BITS_10_OR_12, SUBSAMPLED_WITH_ALPHA, 3, 917'504, 0x0D, 0x25},
    {1272, 0, 0, PROGRESSIVE, BITS_8, SUBSAMPLED_WITH_ALPHA, 3, 917'504, 0x0D, 0x26},
    {1273, 0, 0, PROGRESSIVE, BITS_8, SUBSAMPLED_WITH_ALPHA, 3, 606'208, 0x0D, 0x27},
    {1274, 0, 0, PROGRESSIVE, BITS_8, SUBSAMPLED, 3, 188'416, 0x0D, 0x28},
    {1300, 0, 0, PROGRESSIVE, BITS_8, FULL_RGB, 1, 917'504, 0x0A, 0x00},
    {1301, 0, 0, PROGRESSIVE, BITS_8, FULL_RGB, 1, 606'208, 0x0A, 0x00},
};

} // namespace

Compression const* findCompression(std::uint32_t compressionID)
{
    for (Compression const& compression : COMPRESSIONS) {
        if (compression.id == compressionID)
            return &compression;
    }
    // No row has the ID 0, so a picture that has not been filled in yet also ends here.
    return nullptr;
}

Compression const& compressionOf(std::uint32_t compressionID)
{
    Compression const* const compression = findCompression(compressionID);
    // This must come before the dereference, since a stream can carry an ID that has no row.
    if (!compression)
        QUORVEL_THROW(InvalidFormat, "Unsupported compression id value received in VC3 stream.");
    return *compression;
}

bool isScanTypeInterlaced(unsigned int compressionID)
{
    // An unknown ID gives false here instead of an exception, so false does not prove that the ID
    // is supported.
    Compression const* const compression = findCompression(compressionID);
    return compression && compression->isInterlaced();
}

} // namespace Quorvel::GenericContainer::VC3
