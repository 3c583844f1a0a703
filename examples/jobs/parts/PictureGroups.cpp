/*
 * Splits a track of predicted pictures into groups at which decoding can start, and works out the
 * display place of each picture in them. PredictedPictures opens a new reader for each request and
 * gives a copy of its headers_ to a Cursor, which steps through the pictures and holds the header
 * of the current one. groupAt goes back to the start of a group and gathers headers only.
 * GroupReader gathers the pictures too, queues a group and has indexGroup fill in its index
 * entries before the first one is given out. A cursor must be sent to a position before its first
 * step.
 */
#include "PictureGroups.h"

#include "Slices.h"

#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/GenericContainer/RP224UniversalLabels.h>

#include <algorithm>
#include <deque>
#include <numeric>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using MXFIO::ElementReader;
namespace IndexFlags = GenericContainer::IndexFlags;

std::vector<long long> PictureGroup::storedPlaces() const
{
    // Sorts the stored places by display order, so places[k] tells where the picture displayed as
    // number k is stored. The orders 4, 0, 2 give {1, 2, 0}. The sort is stable, since a missing
    // picture repeats the order of the one before and must stay behind it.
    std::vector<long long> places(pictures.size());
    std::iota(places.begin(), places.end(), 0);
    std::stable_sort(places.begin(), places.end(),
        [this](long long left, long long right) { return pictures[left].order < pictures[right].order; });
    return places;
}

bool PictureGroup::needsEarlierGroup(long long position) const
{
    std::vector<long long> const places = storedPlaces();
    // Here the lookup goes the other way, to the place in which the first stored picture is
    // displayed. With {1, 2, 0} it is 2, so the positions start and start + 1 are displayed
    // earlier and need the group before.
    long long const placeOfFirst = std::find(places.begin(), places.end(), 0) - places.begin();
    return !pictures.at(0).isClosed && position - start < placeOfFirst;
}

/// Goes from picture to picture. It reads only their headers, unless it is asked for more.
class PredictedPictures::Cursor {
public:
    Cursor(ElementReader& reader, PictureHeaders headers, bool knowsCodec)
        : reader_(reader),
          headers_(std::move(headers)),
          knowsCodec_(knowsCodec)
    {
    }

    void goTo(long long position)
    {
        // After a jump, the next order must not be counted on from the old place. The parameter
        // sets stay as they are.
        headers_.restart();
        if (!reader_.seekToAbsolutePoint(position))
            throw std::runtime_error("The index does not lead to all pictures.");
    }

    /// Returns false behind the last picture.
    bool next()
    {
        reader_.nextEditUnit(0, unit_);
        if (!unit_.packet)
            return false;
        constexpr std::size_t SIZE_OF_MOST_HEADERS = 4096;
        start_.clear();
        std::optional<PictureHeader> header;
        for (std::size_t const size : {SIZE_OF_MOST_HEADERS, PictureHeaders::SIZE})
            if (!header && start_.size() < unit_.packet->length()) {
                readUpTo(size);
                header = headers_.read(start_);
            }
        // An empty packet passes this check and gets its header from the index, as does any
        // unreadable one of an unknown codec.
        if (!header && knowsCodec_ && unit_.packet->length() > 0)
            throw std::runtime_error("The headers of a picture are damaged.");
        header_ = header ? *header : headerFromIndex();
        return true;
    }

    PictureHeader const& header() const { return header_; }
    PictureHeaders const& headers() const { return headers_; }

    /// Returns the whole picture. Throws when the file ends within it.
    std::unique_ptr<DataIO::Slice> picture() { return readRest(start_, unit_.packet->value()); }

private:
    void readUpTo(std::size_t size)
    {
        std::size_t const known = start_.size();
        start_.resize(std::min<std::uint64_t>(size, unit_.packet->length()));
        start_.resize(known + unit_.packet->value().readUpTo(start_.data() + known, start_.size() - known));
    }

    /// A content package may lack its picture, which then counts as one that repeats the last.
    PictureHeader headerFromIndex() const
    {
        PictureHeader header;
        bool const isB = unit_.flags & IndexFlags::BACKWARD_PREDICTION;
        bool const isI = !(unit_.flags & IndexFlags::PREDICTION) && unit_.packet->length() > 0;
        header.type = isB ? PictureHeader::B : isI ? PictureHeader::I : PictureHeader::P;
        // header_ still belongs to the picture before, so an empty packet repeats its order.
        // Without a known codec the position serves as the order, which leaves display order equal
        // to stored order.
        header.order = knowsCodec_ ? header_.order : unit_.position;
        header.startsDecoding = isI;
        header.isReference = !isB;
        header.hasDecoderHeaders = isI;
        return header;
    }

    ElementReader& reader_;
    PictureHeaders headers_;
    bool knowsCodec_;
    ElementReader::EditUnit unit_;
    std::vector<std::uint8_t> start_; // of the picture
    PictureHeader header_;
};

namespace {

/// Puts the headers that a decoder needs in front of a picture, but behind the delimiter that H.264 may begin with.
std::unique_ptr<DataIO::Slice> withHeaders(std::vector<std::uint8_t> headers, DataIO::Slice const& picture, bool isAVC)
{
    constexpr std::string_view DELIMITER("\0\0\0\1\x09", 5);
    constexpr std::size_t SIZE_WITH_DELIMITER = 6;
    std::string_view const start(reinterpret_cast<char const*>(picture.data()), picture.size());
    // The delimiter has one more byte behind its type, so the headers go in at byte 6. Otherwise
    // they go to the very front.
    std::size_t const place = isAVC && start.substr(0, DELIMITER.size()) == DELIMITER ? SIZE_WITH_DELIMITER : 0;
    if (isAVC)
        headers.insert(headers.begin(), 0); // The first start code of H.264 has four bytes.
    auto whole = newSlice(headers.size() + picture.size());
    std::uint8_t* end = std::copy_n(picture.data(), place, whole->data());
    end = std::copy(headers.begin(), headers.end(), end);
    std::copy_n(picture.data() + place, picture.size() - place, end);
    return whole;
}

/// Gives the pictures of a group their index entries, as SMPTE ST 381-2 and, for H.264, ST 381-3 have them.
void indexGroup(PictureGroup const& group, bool isAVC, std::deque<StoredElement>& elements)
{
    constexpr unsigned char P_PICTURE = 0x02, B_PICTURE = 0x03, REFERENCE = 0x04;
    PictureHeader const& first = group.pictures.at(0);
    std::vector<long long> const places = group.storedPlaces();
    // A group is open if another picture is displayed before the first stored one, which is not
    // closed. Its first picture then gets no RANDOM_ACCESS, since those earlier ones may need the
    // group before.
    bool const isOpen = places[0] != 0 && !first.isClosed;
    for (std::size_t i = 0; i < elements.size(); ++i) {
        PictureHeader const& picture = group.pictures[i];
        unsigned char flags = isAVC && picture.isReference ? REFERENCE : 0;
        if (picture.type == PictureHeader::B) {
            bool const needsNoEarlier = first.isClosed && picture.order < first.order;
            flags |= B_PICTURE | (needsNoEarlier ? IndexFlags::BACKWARD_PREDICTION : IndexFlags::PREDICTION);
        } else if (!picture.startsDecoding) { // This may be an I picture, which nobody must seek to.
            flags |= P_PICTURE | IndexFlags::FORWARD_PREDICTION;
        } else {
            flags = (isAVC && picture.isClosed ? REFERENCE : 0) | (isOpen ? 0 : IndexFlags::RANDOM_ACCESS) |
                    (picture.hasDecoderHeaders ? IndexFlags::SEQUENCE_HEADER : 0);
        }
        elements[i].index.flags = flags;
        // The offset leads from entry i to the picture displayed as number i. The places {1, 2, 0}
        // give the offsets 1, 1 and -2.
        elements[i].index.temporalOffset = static_cast<signed char>(places[i] - static_cast<long long>(i));
    }
}

} // namespace

PredictedPictures::PredictedPictures(Open open, bool isFinished)
    : open_(std::move(open)),
      isFinished_(isFinished),
      headers_(nullptr)
{
    // The descriptor comes from an open reader, so headers_ begins with a null one and is replaced
    // here. Reading the first picture then leaves its parameter sets in headers_, for later
    // cursors to copy.
    auto const reader = open_();
    headers_ = PictureHeaders(reader->descriptor());
    using GenericContainer::RP224UniversalLabels;
    isAVC_ = RP224UniversalLabels::essenceContainerInfo(*reader->descriptor()->essenceContainer()).essenceKind ==
             RP224UniversalLabels::ESSENCE_AVC_BYTE_STREAM;
    reader->seekToAbsolutePoint(0);
    if (StoredElement const first = readElement(*reader); first.bytes)
        knowsCodec_ = headers_.read({first.bytes->data(), first.bytes->size()}).has_value();
}

PictureGroup PredictedPictures::groupAt(long long position) const
{
    auto const reader = open_();
    Cursor cursor(*reader, headers_, knowsCodec_);
    PictureGroup group{position};
    // Goes back one picture at a time, and stops at 0 even if decoding cannot start there. The
    // cursor then holds the header of the first picture, so the loop below must take a header
    // before it steps on.
    for (;; --group.start) {
        cursor.goTo(group.start);
        if (!cursor.next())
            throw std::runtime_error("The index leads behind the end of the file.");
        if (group.start == 0 || cursor.header().startsDecoding)
            break;
    }
    do {
        group.pictures.push_back(cursor.header());
        if (!cursor.next()) {
            if (!isFinished_)
                throw std::runtime_error("The recording does not have all pictures yet that frame " +
                                         std::to_string(position) + " needs. Leave out some frames at its end.");
            break;
        }
    } while (!cursor.header().startsDecoding);
    return group;
}

/// Reads group by group, since only a whole one tells the display order of its pictures.
class PredictedPictures::GroupReader {
public:
    GroupReader(PredictedPictures const& track, long long position, long long count)
        : isAVC_(track.isAVC_),
          reader_(track.open_()),
          cursor_(*reader_, track.headers_, track.knowsCodec_),
          left_(count)
    {
        cursor_.goTo(position);
        advance();
        if (next_ && !cursor_.header().hasDecoderHeaders)
            next_ = withHeaders(track.headers_.decoderHeaders(), *next_, isAVC_);
    }

    StoredElement next()
    {
        // The next group is read only when the last has been handed out, so the elements and
        // headers in readGroup match by number. Behind the end, each further call returns an empty
        // element.
        if (group_.empty())
            readGroup();
        if (group_.empty())
            return {};
        StoredElement element = std::move(group_.front());
        group_.pop_front();
        return element;
    }

private:
    void advance() { next_ = left_-- > 0 && cursor_.next() ? cursor_.picture() : nullptr; }

    void readGroup()
    {
        PictureGroup group;
        // The first picture of the following group stays in next_, with its header in the cursor,
        // for the next call. A count that ends within a group gives places among the pictures read
        // only.
        for (; next_ && (group.pictures.empty() || !cursor_.header().startsDecoding); advance()) {
            group.pictures.push_back(cursor_.header());
            group_.push_back({std::move(next_)});
        }
        if (!group_.empty())
            indexGroup(group, isAVC_, group_);
    }

    bool isAVC_;
    // Must stand before cursor_, which keeps a reference to the reader and so has to be built
    // after it and destroyed before it.
    std::unique_ptr<ElementReader> reader_;
    Cursor cursor_;
    long long left_;
    std::unique_ptr<DataIO::Slice> next_; // The cursor has the headers of this picture.
    std::deque<StoredElement> group_;
};

Elements PredictedPictures::read(long long position, long long count) const
{
    // Copies of the returned function share this reader, so each goes on where the last call to
    // any of them ended.
    auto const reader = std::make_shared<GroupReader>(*this, position, count);
    return [reader] { return reader->next(); };
}

} // namespace Jobs
