/*
 * Cuts a stream of packed frames into units of one 'PACK' box each and leaves their bytes
 * unchanged. synchronize finds the start of a frame, decodeHeader takes its size, readBody
 * collects child boxes up to that size, and validateBody compares the planes with those of the
 * first validated frame. frameStart_, packSize_ and planes_ describe the current frame, so
 * synchronize has to renew them before the body is read. When data runs out, the code tells a last
 * frame that was cut short from one whose size is damaged.
 */
#include <Quorvel/GenericContainer/PelluxPacked/PackAnalyzer_impl.h>

#include <Quorvel/DataIO/ReadFields.h>
#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/PelluxPacked/Labels.h>
#include <Quorvel/Templates/Enforcement.h>

#include <sstream>
#include <utility>

namespace Quorvel::GenericContainer::PelluxPacked {

namespace {

constexpr unsigned char FRAME_WRAPPED_ELEMENT = 0x18;
constexpr unsigned char CLIP_WRAPPED_ELEMENT = 0x19;

std::string listOf(std::vector<PlaneInfo> const& planes)
{
    std::ostringstream list;
    for (PlaneInfo const& plane : planes)
        list << (&plane == planes.data() ? "" : " ") << plane;
    return list.str();
}

[[noreturn]] void refuseDamagedSize(std::uint64_t frameStart)
{
    QUORVEL_THROW(InvalidFormat,
        L"The frame at offset " + std::to_wstring(frameStart) + L" has a damaged size, and more frames follow.");
}

} // namespace

PackAnalyzer_impl::PackAnalyzer_impl(
    EssenceAnalyzer& owner, Templates::SharedPtr<DataIO::SliceSource> source, Templates::Rational<int> const& rate)
    : EssenceAnalyzer_impl(owner, std::move(source)),
      finder_(reader(), PACK, 0xFFFFFFFF)
{
    editRate_ = rate;
    wrappingScheme(WrappingSchemes::FRAME);
    validate(true);
}

Types::UniversalLabel PackAnalyzer_impl::getUniversalLabel() const
{
    // One byte of the label tells the wrapping, so the result changes with the scheme that is set.
    return withBytes(PICTURE_ESSENCE_CONTAINER, WrappingSchemes::LABEL_BYTE, {wrappingScheme()});
}

unsigned char PackAnalyzer_impl::essenceElementType(std::wstring_view analyzer) const
{
    return elementTypeFor(wrappingScheme(), FRAME_WRAPPED_ELEMENT, CLIP_WRAPPED_ELEMENT, analyzer);
}

/// A frame must begin where the reader stands, whatever the host allows to skip.
bool PackAnalyzer_impl::synchronize(unsigned long long, DataIO::SyncResult& result)
{
    bool const found = finder_.find(BOX_FIELD_SIZE, result);
    // The type code stands behind the size field, so the search passes over the size. Those bytes
    // go back, and the frame begins with its size.
    reader().unget(result.skipped);
    if (!found) {
        // Before the first frame, a miss is simply reported. Later the stream may end here, but
        // not if another frame still follows.
        if (hasFoundFrame_)
            enforceNoLaterFrame(reader(), finder_, L"packed");
        return false;
    }
    hasFoundFrame_ = true;
    // Taken after the bytes went back, so it is the offset of the size field, and the messages
    // build on it.
    frameStart_ = reader().absoluteOffset();
    planes_.clear();
    return true;
}

std::unique_ptr<DataIO::Slice> PackAnalyzer_impl::readHeader() { return reader().readAligned(BOX_HEADER_SIZE); }

bool PackAnalyzer_impl::decodeHeader(DataIO::Slice const& header)
{
    BoxHeader const box(header.data());
    // With validation off, a header of another type passes, and its size is used all the same.
    QUORVEL_ENFORCE(InvalidFormat, box.type == PACK || !validate(), "boxType == BoxType::PACK",
        L"'PACK' box expected at offset " + std::to_wstring(frameStart_ + BOX_FIELD_SIZE) + L".");
    packSize_ = box.size;
    return true;
}

void PackAnalyzer_impl::readBody(DataIO::Chain& body)
{
    try {
        // The size includes the header, which is not in body: a frame of 1000 bytes with a header
        // of 8 is complete at 992. A size no larger than the header reads nothing and fails at the
        // check for planes below.
        while (BOX_HEADER_SIZE + body.size() < packSize_)
            readChildBox(body);
    } catch (Exceptions::NotEnoughData const&) {
        // This throws its own error if the size is damaged. Otherwise the lack of data is passed
        // on as it came.
        enforceLastFrame(body);
        throw;
    }
    QUORVEL_ENFORCE(
        InvalidFormat, !planes_.empty(), "!m_planes.empty ()", "At least one 'SINF' and one 'SDAT' box expected.");
}

void PackAnalyzer_impl::readChildBox(DataIO::Chain& body)
{
    BoxHeader box = readBoxHeader(reader(), body);
    if (box.type == PACK)
        refuseDamagedSize(frameStart_); // Carried as an unknown box, the next frame would merge with this one.
    bool const isInsideICMP = box.type == ICMP;
    if (box.type != SINF && !isInsideICMP)
        return readOtherBox(box, body);

    // A plain 'SINF' box must be the first plane of its frame, while 'ICMP' boxes can add one
    // plane after another.
    QUORVEL_ENFORCE(InvalidFormat, isInsideICMP || planes_.empty(), "m_planes.empty ()",
        "Only a single 'SINF' box allowed outside of 'ICMP' box.");
    // The 'ICMP' header is directly followed by that of its 'SINF' box. readSinfBody checks the
    // type, so another box in this place is refused.
    if (isInsideICMP)
        box = readBoxHeader(reader(), body);
    planes_.push_back(readSinfBody(&reader(), box.size, box.type, body));
    readPlaneData(body, isInsideICMP);
}

// No receiver is given, so the samples just go into the body.
void PackAnalyzer_impl::readPlaneData(DataIO::Chain& body, bool) { readSdat(&reader(), body, nullptr); }

void PackAnalyzer_impl::readOtherBox(BoxHeader const& box, DataIO::Chain& body)
{
    // A size that does not exceed the header has no content to read, and subtracting from it could
    // wrap round. The header itself is in the body already, so the loop in readBody still moves
    // on.
    if (box.size > BOX_HEADER_SIZE)
        DataIO::readExactly(reader(), box.size - BOX_HEADER_SIZE, body);
}

/// Tells a last frame that is cut short from a damaged size, which would silently swallow the rest of the stream.
/// Samples may spell 'pack' by chance, so only one that is followed by a known box counts as a further frame.
void PackAnalyzer_impl::enforceLastFrame(DataIO::Chain& body)
{
    // The bytes read so far may hold the start of the next frame, so they go back and are searched
    // along with the rest.
    reader().unget(body);
    DataIO::SyncResult passed;
    while (finder_.find(reader().cachedSize(), passed) && reader().hasData(BOX_FIELD_SIZE + BOX_HEADER_SIZE)) {
        reader().skip(BOX_FIELD_SIZE);
        auto child = reader().readAligned(BOX_HEADER_SIZE);
        std::uint32_t const type = BoxHeader(child->data()).type;
        if (type == ICMP || type == SINF || type == ADHR)
            refuseDamagedSize(frameStart_);
        // After a chance match the search goes on right behind the code, because a real one may
        // begin within these header bytes.
        reader().unget(std::move(child));
    }
}

bool PackAnalyzer_impl::validateBody(DataIO::Chain const&)
{
    if (!validate())
        return true;
    // The first frame that is validated sets the standard. Frames that pass while validation is
    // off do not.
    if (referencePlanes_.empty())
        referencePlanes_ = planes_;
    if (planes_ == referencePlanes_)
        return true;
    std::string const message = "Frame at offset " + std::to_string(frameStart_) +
                                " is different than previous frames, expected: " + listOf(referencePlanes_) +
                                " , got: " + listOf(planes_) + ".";
    QUORVEL_THROW(InvalidFormat, message.c_str());
}

} // namespace Quorvel::GenericContainer::PelluxPacked
