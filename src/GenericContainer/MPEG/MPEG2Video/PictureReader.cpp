#include "PictureReader.h"

#include "MPEGHeaders.h"

#include <Quorvel/DataIO/ReadFields.h>
#include <Quorvel/GenericContainer/MPEG/MPEG2Video/UserDataListener.h>

#include <utility>

namespace Quorvel::GenericContainer::MPEG::MPEG2Video {

using namespace Essence::MPEG;

namespace {

constexpr std::uint64_t MAX_USER_DATA_SIZE = 2 + 65'536; // Two bytes tell its kind.

// These are the leading bytes that are loaded of each header, with its start code.
constexpr std::uint64_t SEQUENCE_HEADER_SIZE = 12;
constexpr std::uint64_t GOP_HEADER_SIZE = 8;
constexpr std::uint64_t PICTURE_HEADER_SIZE = 8;
constexpr std::uint64_t EXTENSION_START_SIZE = 5;
constexpr std::uint64_t SEQUENCE_EXTENSION_SIZE = 10;
constexpr std::uint64_t DISPLAY_EXTENSION_SIZE = 9;
constexpr std::uint64_t COLOUR_DESCRIPTION_SIZE = 3;
constexpr std::uint64_t PICTURE_EXTENSION_SIZE = 9;

constexpr unsigned int START_CODE_BITS = 8 * START_CODE_SIZE;
constexpr unsigned int IDENTIFIER_BITS = 4;

bool beginsSequence(std::uint8_t code) { return code == SEQUENCE_HEADER_CODE; }

bool beginsPicture(std::uint8_t code)
{
    return code == SEQUENCE_HEADER_CODE || code == GROUP_START_CODE || code == PICTURE_START_CODE;
}

/// Moves `size` bytes from the reader to the chain, and loads a header from the bits behind the first `leadingBits`.
template <typename Header>
Header load(DataIO::SliceReader& reader, std::uint64_t size, unsigned int leadingBits, DataIO::Chain& bytes)
{
    auto bits = DataIO::readFields(reader, size, bytes);
    bits.skipBits(leadingBits);
    Header header;
    header.load(bits);
    return header;
}

/// The first bits of an extension, which decide its size.
struct ExtensionStart {
    Utils::BitField<std::uint8_t, IDENTIFIER_BITS> extension_start_code_identifier;
    /// The bit has this meaning only in a sequence display extension.
    Utils::Flag colour_description;

    void load(DataIO::MemoryBitReader& reader)
    {
        extension_start_code_identifier.load(reader);
        reader.skipBits(3); // video_format
        colour_description.load(reader);
    }
};

} // namespace

bool PictureReader::synchronize(std::uint64_t limit, DataIO::Chain& skipped)
{
    bool const isFirst = std::exchange(sequenceHeaderRequired_, false);
    return scanner_.find(isFirst ? beginsSequence : beginsPicture, limit, skipped).has_value();
}

void PictureReader::readHeaders(MPEGHeaders& headers, UserDataListener* listener)
{
    headers.startPicture();
    auto code = scanner_.find(0, headers.bytes);
    bool const beganWithPicture = code == PICTURE_START_CODE;
    while (code && loadMPEGHeaders(*code, headers, listener)) {
        code = scanner_.find(MAX_HEADER_DISTANCE, headers.bytes);
        if (beganWithPicture && code == PICTURE_START_CODE)
            break;
    }
    if (listener)
        listener->headerComplete();
}

void PictureReader::readSlices(MPEGHeaders& headers, DataIO::Chain& body)
{
    scanner_.find(beginsPicture, StartCodeScanner::UNLIMITED, body);
    if (headers.isFieldPicture() && !headers.isSecondField())
        headers.secondFieldFollows = headers.pairWith(peekHeaders(headers.d10));
}

/// Returns the headers of the next picture, as far as they have come, and consumes nothing.
MPEGHeaders PictureReader::peekHeaders(bool d10)
{
    MPEGHeaders next(d10);
    try {
        readHeaders(next, nullptr);
    } catch (Exceptions::NotEnoughData const&) {
        // The stream ends within these headers.
    }
    reader_.unget(next.bytes);
    return next;
}

/// Reads the header on whose start code the reader stands. The result is false for the start code of anything else.
bool PictureReader::loadMPEGHeaders(std::uint8_t startCode, MPEGHeaders& headers, UserDataListener* listener)
{
    switch (startCode) {
    case SEQUENCE_HEADER_CODE:
        headers.sequence = load<header_SEQUENCE>(reader_, SEQUENCE_HEADER_SIZE, START_CODE_BITS, headers.bytes);
        headers.sequenceExtension.reset();
        return true;
    case GROUP_START_CODE:
        headers.gop = load<GroupOfPicturesHeader>(reader_, GOP_HEADER_SIZE, START_CODE_BITS, headers.bytes);
        return true;
    case PICTURE_START_CODE:
        headers.picture = load<PictureHeader>(reader_, PICTURE_HEADER_SIZE, START_CODE_BITS, headers.bytes);
        return true;
    case EXTENSION_START_CODE:
        loadExtension(headers);
        return true;
    case USER_DATA_START_CODE:
        loadUserData(headers, listener);
        return true;
    default:
        return false;
    }
}

void PictureReader::loadExtension(MPEGHeaders& headers)
{
    DataIO::Chain peeked;
    auto const start = load<ExtensionStart>(reader_, EXTENSION_START_SIZE, START_CODE_BITS, peeked);
    reader_.unget(peeked);

    constexpr unsigned int LEADING_BITS = START_CODE_BITS + IDENTIFIER_BITS;
    switch (start.extension_start_code_identifier) {
    case SEQUENCE_EXTENSION_ID:
        headers.sequenceExtension =
            load<SequenceExtension>(reader_, SEQUENCE_EXTENSION_SIZE, LEADING_BITS, headers.bytes);
        break;
    case SEQUENCE_DISPLAY_EXTENSION_ID: {
        std::uint64_t const size = DISPLAY_EXTENSION_SIZE + (start.colour_description ? COLOUR_DESCRIPTION_SIZE : 0);
        headers.displayExtension = load<SequenceDisplayExtension>(reader_, size, LEADING_BITS, headers.bytes);
        break;
    }
    case PICTURE_CODING_EXTENSION_ID:
        headers.pictureExtension =
            load<PictureCodingExtension>(reader_, PICTURE_EXTENSION_SIZE, LEADING_BITS, headers.bytes);
        break;
    default:
        reader_.read(EXTENSION_START_SIZE, headers.bytes);
    }
}

void PictureReader::loadUserData(MPEGHeaders& headers, UserDataListener* listener)
{
    DataIO::Chain userData;
    reader_.read(START_CODE_SIZE, userData);
    bool const isWhole = scanner_.find(MAX_USER_DATA_SIZE, userData).has_value();

    auto const contents = userData.makeSlice(START_CODE_SIZE, userData.size() - START_CODE_SIZE);
    bool const isS328M = headers.s328m.load({contents->data(), contents->size()});
    if (listener && !isS328M) {
        if (!isWhole)
            headers.bytes.push_back(userData); // This leaves the chain empty.
        listener->receiveUserData(userData);
    }
    headers.bytes.push_back(userData);
}

} // namespace Quorvel::GenericContainer::MPEG::MPEG2Video
