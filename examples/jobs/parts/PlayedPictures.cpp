#include "PlayedPictures.h"

#include "EssenceTracks.h"

#include <algorithm>
#include <iterator>
#include <set>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;
using Unit = MXFIO::EssenceReader::ElementEditUnit;

namespace {

constexpr long long FOREVER = 1LL << 60;

/// A picture as it is stored, with what its headers tell, if they can be read.
struct StoredPicture {
    long long position; // as the reader has it
    std::optional<PictureHeader> header;
};

/// Returns the next picture of a track, or null at the end.
std::optional<StoredPicture> nextPicture(MXFIO::EssenceReader& essence, std::uint32_t trackID, PictureHeaders& headers)
{
    std::vector<std::uint8_t> start(headers.knowCodec() ? PictureHeaders::SIZE : 0);
    for (Unit unit;;) {
        essence.nextElementEditUnit(MAXIMUM_TO_SKIP, unit);
        if (!unit.editUnit.packet)
            return std::nullopt;
        if (unit.trackID != trackID)
            continue;
        std::uint64_t const size = unit.editUnit.packet->value().readUpTo(start.data(), start.size());
        return StoredPicture{unit.editUnit.position, headers.read({start.data(), size})};
    }
}

/// Returns how many of the pictures behind a key frame are displayed before it. Where the index tells that, the
/// position of the key frame counts them already, and this returns 0.
long long countEarlierPictures(
    StoredPicture const& keyFrame, MXFIO::EssenceReader& essence, std::uint32_t trackID, PictureHeaders& headers)
{
    long long count = 0;
    while (auto const picture = nextPicture(essence, trackID, headers)) {
        if (!picture->header || picture->header->startsSequence || picture->header->order > keyFrame.header->order)
            break;
        if (picture->position < keyFrame.position)
            return 0;
        ++count;
    }
    return count;
}

/// Adds a number, and returns how far the nearest of the others is.
long long insert(long long number, std::set<long long>& numbers)
{
    auto const place = numbers.insert(number).first;
    long long const toPrevious = place == numbers.begin() ? FOREVER : number - *std::prev(place);
    long long const toNext = std::next(place) == numbers.end() ? FOREVER : *std::next(place) - number;
    return std::min(toPrevious, toNext);
}

bool hasOneClip(TimelineTrack const& track) { return track.sequence()->structuralComponentsCount() == 1; }

/// Returns where the clips of a track end. The last one may have no end.
std::vector<long long> clipEndsOf(TimelineTrack const& track, bool hasEnd)
{
    std::vector<long long> ends;
    Sequence const& clips = *track.sequence();
    for (unsigned int i = 0; i < clips.structuralComponentsCount(); ++i) {
        Types::Length const* const duration = clips.structuralComponent(i)->duration();
        hasEnd = hasEnd && duration && duration->value() >= 0;
        ends.push_back((ends.empty() ? 0 : ends.back()) + (duration ? std::max(duration->value(), 0LL) : 0));
    }
    if (!hasEnd)
        ends.back() = FOREVER;
    return ends;
}

/// Tells whether the index reaches to the end of the essence.
bool hasWholeIndex(MXFIO::EssenceReader const& essence)
{
    Seconds const indexed = essence.indexableDuration();
    return !essence.readRollout() && indexed > 0 && indexed >= essence.duration();
}

/// Returns how far the only clip of a track could go, or FOREVER where nothing tells.
long long endOfEssenceOf(TimelineTrack const& track, MXFIO::EssenceReader& essence)
{
    // Of several containers, the reader only knows how far their clips go.
    bool const hasOneContainer = essence.indexTableHandlingMode(MXFIO::EssenceReader::TIME_ORDER);
    SourceClip const* const clip = hasOneClip(track) ? sourceClipOf(track) : nullptr;
    if (!clip || !hasOneContainer || !hasWholeIndex(essence))
        return FOREVER;
    long long const clipStart = clip->startPosition() ? clip->startPosition()->value() : 0;
    return wholePart(essence.indexableDuration() * Seconds(track.editRate()->value())) - clipStart;
}

} // namespace

PlayedPictures::PlayedPictures(MXFIO::EssenceReader& essence, TimelineTrack const& track, PictureStream const& stream,
    Seconds const& start, Seconds const& end)
    : essence_(essence),
      trackID_(track.trackID()->value()),
      editRate_(track.editRate()->value()),
      startTime_(start),
      start_(wholePart(start * editRate_)),
      end_(end < 0 ? FOREVER : roundedUp(end * editRate_)),
      clipEnds_(clipEndsOf(track, !essence.readRollout())),
      stream_(stream),
      headers_(stream.headers),
      countsByHeaders_(!stream.hasIndexedOrder || !hasWholeIndex(essence)),
      endOfEssence_(endOfEssenceOf(track, essence)),
      missing_(end_ - start_)
{
}

PictureStream PlayedPictures::examine(
    MXFIO::EssenceReader& essence, TimelineTrack const& track, FileDescriptor const* descriptor)
{
    PictureStream stream{PictureHeaders(descriptor)};
    PictureHeaders& headers = stream.headers;
    if (!headers.knowCodec())
        return stream;
    constexpr int MOST_PICTURES = 40, MOST_ANCHORS = 3;
    std::set<long long> orders; // in the present sequence, which may be short where files were joined
    int anchors = 0;            // These are displayed behind all that is stored before.
    bool isReordered = false;
    long long step = FOREVER;
    long long lastPosition = 0;
    essence.rewind();
    // Only pictures that are reordered show whether the index tells of that.
    for (int i = 0; i < MOST_PICTURES && (anchors < MOST_ANCHORS || !isReordered); ++i) {
        auto const picture = nextPicture(essence, track.trackID()->value(), headers);
        if (!picture)
            stream.hasIndexedOrder |= !isReordered; // That is the order in which they are stored.
        if (!picture || !picture->header)
            break;
        if (picture->header->startsSequence) {
            orders.clear();
            anchors = 0;
        }
        long long const order = picture->header->order;
        anchors += orders.empty() || order > *orders.rbegin();
        isReordered |= !orders.empty() && order < *orders.rbegin();
        stream.hasIndexedOrder |= !orders.empty() && picture->position < lastPosition;
        lastPosition = picture->position;
        step = std::min(step, insert(order, orders));
    }
    // Headers also count the pictures that are missing where clips were joined. There the index tells the order.
    stream.hasIndexedOrder |= !isReordered && !hasOneClip(track);
    if (step < FOREVER)
        stream.orderStep = step;
    return stream;
}

bool PlayedPictures::canBeginAt(Seconds const& time)
{
    sought_ = wholePart(time * editRate_);
    clip_ = std::upper_bound(clipEnds_.begin(), clipEnds_.end() - 1, sought_) - clipEnds_.begin();
    leftInClip_ = clipEnds_[clip_] - sought_;
    headers_.restart();
    auto const keyFrame = nextPicture(essence_, trackID_, headers_);
    if (!keyFrame)
        return true;
    auto const& header = keyFrame->header;
    foundKeyFrame_ = sought_ + keyFrame->position;
    if (header && !stream_.hasIndexedOrder && (!header->startsSequence || header->order != 0))
        *foundKeyFrame_ += countEarlierPictures(*keyFrame, essence_, trackID_, headers_);
    headers_.restart();
    if (sought_ <= clipBegin())
        return true; // There is nothing earlier.
    // The index of some files leads to predicted pictures, above all with intra refresh.
    bool const canBeDecoded = !header || header->type == PictureHeader::I || header->startsDecoding;
    return canBeDecoded && (*foundKeyFrame_ <= start_ || (header && header->isClosed));
}

std::uint64_t PlayedPictures::headerSize() const
{
    return headers_.knowCodec() && (countsByHeaders_ || !keyFrame_ || leftInClip_ <= 0) ? PictureHeaders::SIZE : 0;
}

/// The reader goes on to the next clip when all of one has come. The first pictures there may only be needed by others.
bool PlayedPictures::entersClip(bool plays, long long number)
{
    bool const isLast = clip_ + 1 == clipEnds_.size();
    bool const enters = !isLast && (leftInClip_ <= 0 || (plays && number >= clipEnds_[clip_]));
    if (enters) {
        ++clip_;
        leftInClip_ = clipEnds_[clip_] - clipBegin();
    }
    leftInClip_ -= plays;
    return enters;
}

long long PlayedPictures::beginDecoding(std::optional<PictureHeader> const& header, long long number)
{
    keyFrame_ = number;
    isClosed_ = !header || header->isClosed;
    sequenceStart_ = number - (header ? header->order / stream_.orderStep : 0);
    nextSequenceStart_ = number + 1;
    return number;
}

long long PlayedPictures::count(PictureHeader const& header)
{
    if (header.startsSequence)
        sequenceStart_ = nextSequenceStart_;
    long long const number = sequenceStart_ + header.order / stream_.orderStep;
    nextSequenceStart_ += number >= *keyFrame_; // The others have been counted with the key frame.
    return number;
}

/// Where a recording was stopped within a GOP, pictures are missing between the last ones, and the numbers of these
/// lead behind the end. They come as if none were missing.
long long PlayedPictures::closeUp(long long number)
{
    auto const next = closedUp_.upper_bound(number);
    long long const end = next == closedUp_.end() ? endOfEssence_ : next->second;
    return number < end ? number : closedUp_[number] = end - 1;
}

PlayedPictures::Picture PlayedPictures::next(Unit const& unit, std::span<std::uint8_t const> packet)
{
    Picture picture;
    long long number = sought_ + unit.editUnit.position;
    picture.startsClip = entersClip(!unit.editUnit.trimmed, number);
    if (picture.startsClip) {
        keyFrame_.reset();
        foundKeyFrame_.reset();
        headers_.restart();
    }
    auto const header = headers_.read(packet);
    if (!keyFrame_) {
        picture.lacksDecoderHeaders = header && !header->hasDecoderHeaders;
        number = beginDecoding(header, foundKeyFrame_.value_or(number));
    } else {
        number = closeUp(countsByHeaders_ && header ? count(*header) : number);
    }

    long long const firstShown = std::max(start_, clipBegin());
    long long const endOfShown = std::min(end_, clipEnds_[clip_]);
    picture.time = Seconds(number) / editRate_ - startTime_;
    picture.position = number - start_;
    if (number < firstShown)
        picture.position = number - firstShown;
    else if (number >= endOfShown)
        picture.position = BEHIND_THE_END + number - endOfShown;
    picture.isDecodable = number >= *keyFrame_ || (isClosed_ && *keyFrame_ > firstShown);
    missing_ -= picture.position >= 0;
    undecodableCount_ += picture.position >= 0 && !picture.isDecodable;
    return picture;
}

} // namespace Jobs
