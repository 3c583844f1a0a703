#include "TimedEssence.h"

#include "Analyzers.h"
#include "PulledSource.h"
#include "Slices.h"

#include <Quorvel/DataIO/SyncWordFinder.h>

#include <algorithm>
#include <stdexcept>
#include <string_view>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using GenericContainer::EditUnit;
using Templates::SharedPtr;

// Pictures

namespace {

constexpr std::uint64_t LARGEST_GOP = 100'000'000;
constexpr std::uint64_t LARGEST_START = 12; // A start code with what belongs in front of it is no longer.

} // namespace

TimedPictures::TimedPictures(ElementaryStream const& stream)
    : stream_(stream),
      isH264_(stream.kind == L"h264"),
      headers_(stream.kind)
{
}

GOP const* TimedPictures::next(std::size_t others)
{
    while (next_.size() <= others) {
        auto gop = readGOP();
        if (!gop)
            return nullptr;
        next_.push_back(std::move(*gop));
    }
    return &next_[others];
}

GOP TimedPictures::take()
{
    GOP gop = std::move(next_.front());
    next_.pop_front();
    return gop;
}

std::uint64_t TimedPictures::takeUnreadBytes() { return std::exchange(unreadBytes_, 0); }

std::optional<GOP> TimedPictures::readGOP()
{
    for (; piece_ || openPiece(); isBehindLoss_ = true) {
        DataIO::Chain passed;
        auto format = moveToGOP(passed);
        unreadBytes_ += passed.size();
        if (!format) {
            piece_ = nullptr;
            continue;
        }
        if (isBehindLoss_)
            unreadBytes_ = 0; // The gap in time tells more of them.
        GOP gop{.format = std::move(*format), .isBehindLoss = isBehindLoss_};
        std::uint64_t const offset = reader_->absoluteOffset();
        reader_->read(LARGEST_START, gop.bytes);
        moveToGOP(gop.bytes);
        isBehindLoss_ = !measure(gop, offset);
        if (gop.duration > 0)
            return gop;
    }
    return std::nullopt;
}

bool TimedPictures::openPiece()
{
    piece_ = stream_.nextPiece();
    if (piece_)
        reader_.emplace(piece_);
    return !!piece_;
}

/// Moves to the next sequence header or SPS in front of an intra picture, and adds what it passes over. Returns the
/// format of the pictures, or nothing at the end of the piece.
std::optional<std::string> TimedPictures::moveToGOP(DataIO::Chain& passed)
{
    for (;;) {
        DataIO::SyncWordFinder finder(*reader_, isH264_ ? 0x07010000 : 0xB3010000, isH264_ ? 0x1FFFFFFF : 0xFFFFFFFF);
        DataIO::SyncResult result;
        bool const isFound = finder.find(LARGEST_GOP, result);
        passed.push_back(result.skipped);
        if (!isFound && !reader_->hasData())
            return std::nullopt;
        if (passed.size() >= LARGEST_GOP)
            throw std::runtime_error(
                "The pictures have no place to start at for " + std::to_string(LARGEST_GOP) + " bytes.");
        if (!isFound)
            continue; // The stream had a gap.
        putBackStart(passed);
        if (auto format = formatOfGOP())
            return format;
        reader_->read(LARGEST_START, passed);
    }
}

/// In H.264 a zero byte stands in front of the start code, and before that there may be a delimiter.
void TimedPictures::putBackStart(DataIO::Chain& passed)
{
    constexpr std::string_view DELIMITER("\0\0\1\x09", 4);
    constexpr std::size_t DELIMITER_SIZE = 7; // with both zero bytes
    if (!isH264_)
        return;
    DataIO::Chain start, before;
    passed.chopEnd(DELIMITER_SIZE, start);
    auto const bytes = start.makeSlice(0, DELIMITER_SIZE);
    std::string const text(bytes->data(), bytes->data() + bytes->size());
    std::size_t at = std::min(text.find(DELIMITER), text.size());
    if (at > 0 && text[at - 1] == '\0')
        --at;
    start.chopBegin(at, before);
    passed.push_back(before);
    reader_->unget(start);
}

/// Returns the format that the next headers tell, or nothing unless they stand in front of an intra picture.
std::optional<std::string> TimedPictures::formatOfGOP()
{
    std::optional<PictureHeader> picture;
    for (std::uint64_t size = 512; !picture && size <= PictureHeaders::SIZE; size *= 2) {
        auto const bytes = peek(*reader_, size);
        picture = headers_.read({bytes->data(), bytes->size()});
    }
    if (!picture || picture->type != PictureHeader::I)
        return std::nullopt;

    constexpr std::string_view START_CODE("\0\0\1", 3), SEQUENCE_EXTENSION("\0\0\1\xB5", 4);
    std::string const headers(headers_.decoderHeaders().begin(), headers_.decoderHeaders().end());
    if (isH264_)
        return headers.substr(0, headers.find(START_CODE, START_CODE.size())); // This is the SPS.
    // These are the size, the aspect ratio and the rate, and then the profile and the sampling.
    std::size_t const extension = std::min(headers.find(SEQUENCE_EXTENSION), headers.size());
    return headers.substr(4, 4) + headers.substr(extension, 7);
}

/// Finds out how long the GOP lasts and when it starts. Leaves out what cannot be read, and returns false then.
bool TimedPictures::measure(GOP& gop, std::uint64_t offset)
{
    std::vector<Picture> pictures;
    std::uint64_t end = 0, gap = UINT64_MAX;
    Analyzer const analyzer = analyzerOf(stream_.kind, streamOf(gop.bytes.clone()), 0);
    try {
        for (EditUnit unit; analyzer->nextEditUnit(unit); unit.data.clear()) {
            pictures.push_back({end, unit.index.temporalReference, Seconds(unit.duration)});
            end += unit.data.size() + unit.skippedByteCount;
        }
    } catch (Exceptions::BaseException const&) { // The GOP is damaged here.
    }
    if (!pictures.empty()) {
        gop.frame = 1 / Seconds(analyzer->editRate());
        readTimes(gop, offset, pictures);
        gap = findGap(gop, pictures);
        end = std::min(end, gap);
    }
    for (Picture const& picture : pictures)
        if (picture.offset < end)
            gop.duration = gop.duration + picture.duration;
    DataIO::Chain unread;
    gop.bytes.chopEnd(gop.bytes.size() - end, unread);
    unreadBytes_ += unread.size();
    return unread.empty() || end == gap; // The time of the next GOP tells of a gap.
}

/// Gives the pictures their times, and the GOP that of its first one.
void TimedPictures::readTimes(GOP& gop, std::uint64_t offset, std::vector<Picture>& pictures)
{
    for (StreamPiece::Stamp const& stamp : piece_->takeStamps(offset + gop.bytes.size() - 1)) {
        auto const picture = std::find_if(pictures.begin(), pictures.end(),
            [&](Picture const& each) { return offset + each.offset >= stamp.offset; });
        if (stamp.offset < offset || picture == pictures.end())
            continue; // The packet in which the last picture ends may already have the time of the next GOP.
        picture->time = stamp.time;
        if (!gop.start)
            gop.start = later(stamp.time, -gop.frame * Seconds(picture->temporalReference));
    }
}

/// Returns the offset of the first picture in front of which others are missing, as the time stamps tell, or the end.
std::uint64_t TimedPictures::findGap(GOP const& gop, std::vector<Picture> const& pictures)
{
    constexpr int MOST_B_PICTURES = 16;
    // Whatever is shown before all later pictures stands in front of them. So if nothing is missing, the first of these
    // is shown when the earlier ones have been, or somewhat later where some have no time stamp.
    struct Later {
        std::optional<TimeStamp> time; // when the first of them is shown
        int countWithoutTime;
    };
    std::vector<Later> later(pictures.size() + 1);
    for (std::size_t i = pictures.size(); i-- > 0;) {
        later[i] = later[i + 1];
        if (auto const time = pictures[i].time; !time)
            ++later[i].countWithoutTime;
        else if (!later[i].time || secondsBetween(*time, *later[i].time) > 0)
            later[i].time = time;
    }
    Seconds shown;
    for (std::size_t i = 0; i < pictures.size() && later[i].time; ++i) {
        Seconds const tolerance = gop.frame * Seconds(1 + std::min(later[i].countWithoutTime, MOST_B_PICTURES));
        if (secondsBetween(*later[0].time, *later[i].time) - shown > tolerance)
            return pictures[i].offset;
        shown = shown + pictures[i].duration;
    }
    return gop.bytes.size();
}

// Sound

SoundFrame const* TimedSound::next() { return next_ || readFrame() ? &*next_ : nullptr; }

SoundFrame TimedSound::take() { return *std::exchange(next_, std::nullopt); }

std::optional<Seconds> TimedSound::moveTo(TimeStamp time)
{
    Seconds const soon = 2;
    for (; SoundFrame const* const frame = next(); next_.reset()) {
        Seconds const delay = secondsBetween(time, frame->time);
        if (delay >= soon)
            break;
        if (delay * 2 >= -frame->duration)
            return delay;
    }
    return std::nullopt;
}

/// Returns false when there is none, or none for long.
bool TimedSound::readFrame()
{
    while (analyzer_ || openAnalyzer()) {
        try {
            for (EditUnit unit; analyzer_->nextEditUnit(unit); unit.data.clear())
                if (addFrame(unit))
                    return true;
        } catch (Exceptions::IOError const&) {
            throw;
        } catch (Exceptions::BaseException const&) { // The sound is damaged here.
        }
        analyzer_ = nullptr;
    }
    return false;
}

/// Opens what follows the next sync word.
bool TimedSound::openAnalyzer()
{
    for (; piece_ || openPiece(); piece_ = nullptr) {
        if (moveToSyncWord()) {
            offset_ = reader_->absoluteOffset();
            analyzer_ = analyzerOf(stream_.kind, reader_, 0);
            analyzer_->maximumToSkip(MAXIMUM_TO_SKIP);
            return true;
        }
    }
    return false;
}

bool TimedSound::openPiece()
{
    piece_ = stream_.nextPiece();
    if (piece_)
        reader_.reset(new DataIO::SliceReader(piece_));
    time_.reset();
    return !!piece_;
}

bool TimedSound::moveToSyncWord()
{
    constexpr std::uint32_t MPEG_SYNC = 0x0000E0FF, AAC_SYNC = 0x0000F0FF, AAC_MASK = 0x0000F6FF; // with layer 0
    DataIO::SyncResult passed;
    bool const isAAC = stream_.kind == L"aac";
    return DataIO::SyncWordFinder(*reader_, isAAC ? AAC_SYNC : MPEG_SYNC, isAAC ? AAC_MASK : MPEG_SYNC)
        .find(UINT64_MAX, passed);
}

/// Returns false as long as no packet has told the time.
bool TimedSound::addFrame(EditUnit& unit)
{
    offset_ += unit.skippedByteCount;
    if (auto const stamps = piece_->takeStamps(offset_); !stamps.empty())
        time_ = stamps.back().time;
    offset_ += unit.data.size();
    if (!time_)
        return false;
    std::string const format = formatOf(unit.data);
    next_ = {std::move(unit.data), format, *time_, Seconds(unit.duration)};
    time_ = later(*time_, Seconds(unit.duration));
    return true;
}

/// Returns what the header says of the layer or the profile, the sampling frequency and the channels.
std::string TimedSound::formatOf(DataIO::Chain const& frame) const
{
    constexpr int MONO = 3;
    auto const header = frame.makeSlice(0, 4);
    int const layer = header->data()[1] & 0xFE, frequency = header->data()[2], mode = header->data()[3] >> 6;
    if (stream_.kind == L"aac")
        return {static_cast<char>(frequency & 0xFD), static_cast<char>(mode)};
    return {static_cast<char>(layer), static_cast<char>(frequency & 0x0C), mode == MONO};
}

} // namespace Jobs
