/*
 * Turns a range of programme frames into the content packages that must be read for it, and hands
 * out their elements one after another. The constructor links programme tracks to stored ones,
 * picks the picture track and sets the frame rate, and the other methods build on that. `find`
 * gives the stored range, widened where pictures are predicted from others, and `read` takes this
 * result and returns a function for one track. Pictures set the range, while other tracks follow
 * them by time. PCM is regrouped, so that its sample counts follow the frame numbers of the new
 * file.
 */
#include "CutInput.h"

#include "EssenceTracks.h"
#include "Slices.h"

#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/GenericContainer/RP224UniversalLabels.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>

#include <algorithm>
#include <set>
#include <stdexcept>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;
using GenericContainer::RP224UniversalLabels;
using MXFIO::ElementReader;

namespace {

/// Converts edit units of one rate to those of another.
Seconds converted(long long editUnits, Rate const& from, Rate const& to)
{
    // The result may have a fraction, so the caller must choose how to round: one frame at
    // 30000/1001 Hz makes 1601.6 edit units at 48000 Hz.
    return Seconds(editUnits) * Seconds(to) / Seconds(from);
}

/// Tells whether a TrackNumber is that of a system item of SMPTE ST 385, which needs no track.
bool isSystemItem(std::uint32_t trackNumber) { return trackNumber >> 24 == 0x04; }

// PCM

/// PCM as it is shared out to frames.
struct FramedPCM {
    std::uint64_t sampleSize; // of all channels
    Seconds samplesPerFrame;
    std::uint8_t silence;

    /// Returns how many samples come before a frame.
    long long samplesBefore(long long frame) const
    {
        // Adding a half rounds to the nearest sample, so that errors do not pile up over the
        // frames. With 1601.6 samples per frame, the sums are 0, 1602, 3203, 4805, 6406 and 8008,
        // which gives frames of 1602, 1601, 1602, 1601 and 1602 samples.
        return wholePart(Seconds(frame) * samplesPerFrame + Seconds(1, 2));
    }
};

/// Returns nothing for other essence, such as the sound of D-10, which has PCM in packets of its own form.
std::optional<FramedPCM> framedPCM(FileDescriptor const& descriptor, Rate const& frameRate)
{
    PCMFormat const format = pcmFormatOf(&descriptor);
    auto const kind = containerInfoOf(&descriptor).essenceKind;
    constexpr int HIGHEST_RATE = 1'000'000; // A damaged descriptor must not make endless frames.
    if (format.sampleSize == 0 || format.samplingRate > HIGHEST_RATE ||
        (kind != RP224UniversalLabels::ESSENCE_BWF && kind != RP224UniversalLabels::ESSENCE_AES3))
        return std::nullopt;
    // The quotient stays an exact fraction, such as 8008/5 for 48000 Hz at 30000/1001 frames per
    // second. findSample needs its denominator.
    return FramedPCM{format.sampleSize, format.samplingRate / Seconds(frameRate), silentByteOf(&descriptor)};
}

/// Gives each frame its share of samples.
class SampleReader {
public:
    SampleReader(std::shared_ptr<ElementReader> reader, FramedPCM const& format, long long number)
        : reader_(std::move(reader)),
          format_(format),
          number_(number)
    {
    }

    // Has to come before the first `next`, since it takes its bytes from the front of the same
    // buffer.
    void skip(long long samples)
    {
        DataIO::Chain skipped;
        take(samples * format_.sampleSize, skipped);
    }

    StoredElement next()
    {
        // The size is the difference between two rounded sums. It depends on the frame number in
        // the new file and not on how the old file grouped its samples.
        std::uint64_t const size =
            (format_.samplesBefore(number_ + 1) - format_.samplesBefore(number_)) * format_.sampleSize;
        ++number_;
        DataIO::Chain samples;
        take(size, samples);
        // This must be asked before silence is added: a frame with some sound and some silence
        // does not count as filler.
        bool const isFiller = samples.empty();
        if (samples.size() < size)
            samples.push_back(filled(size - samples.size(), format_.silence));
        return {samples.makeSlice(0, size), {}, isFiller};
    }

private:
    void take(std::uint64_t size, DataIO::Chain& samples)
    {
        // Elements are read whole, and what is left of the last one waits in read_ for the next
        // call. From an element of 1920 samples, a frame of 1602 leaves 318. At the end of the
        // track fewer bytes come out than were asked for, and `next` fills them up.
        while (read_.size() < size) {
            StoredElement element = readElement(*reader_);
            if (!element.bytes)
                break;
            read_.push_back(std::move(element.bytes));
        }
        read_.chopBegin(size, samples);
    }

    std::shared_ptr<ElementReader> reader_;
    FramedPCM format_;
    long long number_; // of the frame in the new file
    DataIO::Chain read_;
};

} // namespace

// The file

CutInput::CutInput(std::unique_ptr<DataIO::RandomAccessDataSource> file, Dictionary const& dictionary)
    : file_(std::move(file)),
      reader_(*file_, dictionary, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS),
      partition_(*reader_.backwardFirstPartitionWithFinalMetadata()),
      metadata_(partition_.metadata()),
      programme_(materialPackageOf(metadata_.get()))
{
    // Behind a hole the index may lead to the wrong pictures.
    MXFIO::Partition const& last = *reader_.lastPartition();
    // The partition pack states its own offset, counted from behind the run-in. If that differs
    // from where the pack was really found, bytes were lost or added before it.
    if (last.partitionPack().thisPartition() + reader_.runInLength() != last.partitionAbsoluteOffset())
        throw std::runtime_error("Something is missing in the file.");
    for (TimelineTrack const* const track : essenceTracksOf(programme_))
        addTrack(*track, *findPreface(*metadata_)->contentStorage());
    auto const hasPictures = [](InputTrack const& track) {
        return dynamic_cast<GenericPictureEssenceDescriptor const*>(track.descriptor);
    };
    // The difference of the iterators is an index, which equals the size of tracks_ when no track
    // has pictures.
    pictures_ = std::find_if(tracks_.begin(), tracks_.end(), hasPictures) - tracks_.begin();
    if (pictures_ == tracks_.size())
        throw std::runtime_error("The file has no pictures.");
    InputTrack const& pictures = tracks_[pictures_];
    rate_ = pictures.source->editRate()->value();
    // With equal rates, one frame of the programme is one stored picture, which `find` relies on
    // when it adds a number of frames to a position.
    if (pictures.programme->editRate()->value() != rate_)
        throw std::runtime_error("The programme plays its pictures at another rate than they have.");
    // `open` uses rate_, so that had to be set first. The function keeps a reference into tracks_,
    // which therefore must not grow from here on.
    if (open(pictures)->hasFramePrediction())
        prediction_.emplace([this, &pictures] { return open(pictures); }, reader_.footerPartition() != nullptr);
    tellWhatIsLeftOut();
}

void CutInput::addTrack(TimelineTrack const& track, ContentStorage const& storage)
{
    if (track.sequence()->structuralComponentsCount() != 1)
        throw std::runtime_error("The programme joins several clips. Cut the files that it was made of.");
    // Each step of this chain gives null when the one before it did or when a link is missing, so
    // the test of `descriptor` below covers them all.
    auto const* const clip = dynamic_cast<SourceClip const*>(track.sequence()->structuralComponent(0));
    auto const* const package = clip ? dynamic_cast<SourcePackage const*>(clip->sourcePackage()) : nullptr;
    auto* const essence =
        package && package->packageUID() ? storage.essenceContainerData(*package->packageUID()) : nullptr;
    auto const* const source =
        essence && clip->sourceTrack() ? dynamic_cast<TimelineTrack*>(package->track(*clip->sourceTrack())) : nullptr;
    FileDescriptor const* const descriptor =
        source && source->trackID() ? fileDescriptorForTrack(*package, source->trackID()->value()) : nullptr;
    // Later code follows several of these without asking again: the times are divided by both edit
    // rates, and tellWhatIsLeftOut compares the track numbers.
    if (!descriptor || !descriptor->essenceContainer() || !source->editRate() || !source->trackNumber() ||
        !source->sequence() || !source->sequence()->dataDefinition() || !track.editRate()) {
        notes_.push_back("A track was left out, since its essence is in another file or has no description.");
        return;
    }
    // A single container_ serves all tracks, so they must share one source package. The first
    // track that gets this far decides which, and later ones are compared with it.
    if (source_ && source_ != package)
        throw std::runtime_error("The file has its tracks in several essence containers, which cannot be cut.");
    if (!source_) {
        source_ = package;
        container_ = std::make_unique<MXFIO::ContentStorageReader>(
            reader_, *essence, true, false, Templates::SharedPtr<MXFIO::ContentStorageProfile>(new EditorProfile));
    }
    tracks_.push_back({&track, clip, source, descriptor});
}

// Runs at the end of the constructor, as it needs container_ and the complete tracks_. source_ is
// set by then, since a file without a picture track has already been refused.
void CutInput::tellWhatIsLeftOut()
{
    auto const hasOtherTracks = [](GenericPackage const& package) {
        // One timecode track is expected. A package with two essence tracks, a timecode track and
        // a descriptive one has 4 tracks, which is more than 2 + 1.
        return package.tracksCount() > essenceTracksOf(package).size() + (timecodeTrackOf(package) ? 1 : 0);
    };
    if (hasOtherTracks(programme_) || hasOtherTracks(*source_))
        notes_.push_back("Descriptive metadata, such as titles and scenes, or further timecodes were left out.");
    auto const hasPrivate = [](Metadata::MetadataSet const& set) { return set.invalidSize() > 0; };
    if (hasPrivate(programme_) || hasPrivate(*source_) ||
        std::any_of(tracks_.begin(), tracks_.end(), [&](auto const& track) { return hasPrivate(*track.programme); }))
        notes_.push_back("Private properties of the programme, which the dictionary does not know, were left out.");

    for (std::uint32_t const element : container_->elements()) {
        constexpr std::uint32_t WITHOUT_COUNT = 0xFF00FFFF;
        auto const hasElement = [element](InputTrack const& track) {
            // XOR leaves the bits that differ, and the mask drops those of the element count.
            // 0x15010500 and 0x15020500 differ by 0x00030000, which becomes 0, so they match.
            return ((track.source->trackNumber()->value() ^ element) & WITHOUT_COUNT) == 0;
        };
        if (!isSystemItem(element) && std::none_of(tracks_.begin(), tracks_.end(), hasElement))
            notes_.push_back("Essence that no track of the programme plays was left out.");
    }

    using enum RP224UniversalLabels::EssenceKind;
    for (InputTrack const& track : tracks_) {
        bool const isSound = dynamic_cast<GenericSoundEssenceDescriptor const*>(track.descriptor);
        auto const kind = containerInfoOf(track.descriptor).essenceKind;
        if (isSound && (kind == ESSENCE_MPEG_ES || kind == ESSENCE_AAC_ADTS || kind == ESSENCE_AAC_LATM_LOAS))
            notes_.push_back("Compressed sound is cut between its own frames, so it may be a little early or late.");
    }
}

std::unique_ptr<ElementReader> CutInput::open(InputTrack const& track) const
{
    // Makes a new reader for each call, so that findSample can move its own without disturbing the
    // one that `read` hands out.
    auto reader = container_->elementReader(track.source->trackID()->value(), 0, -1, rate_);
    reader->readRollout(true);
    reader->masterEditRate(rate_);
    return reader;
}

Seconds CutInput::timeOnSource(std::size_t track, long long frame) const
{
    InputTrack const& clips = tracks_.at(track);
    long long const start = clips.clip->startPosition() ? clips.clip->startPosition()->value() : 0;
    // The start of the clip counts in edit units of the programme's track, but the frame in those
    // of the pictures. A start of 50 at 25 Hz and frame 10 at 25 Hz give 2 + 0.4 = 2.4 seconds.
    return Seconds(start) / Seconds(clips.programme->editRate()->value()) + Seconds(frame) / Seconds(rate_);
}

long long CutInput::positionOf(std::size_t track, long long frame) const
{
    TimelineTrack const& source = *tracks_.at(track).source;
    long long const origin = source.origin() ? source.origin()->value() : 0;
    // The origin counts in edit units of the source track and moves the position further into the
    // stored essence. With 2.4 seconds from above and an origin of 5 at 25 Hz, the time is 2.6
    // seconds and the position 65.
    Seconds const time = timeOnSource(track, frame) + Seconds(origin) / Seconds(source.editRate()->value());
    return wholePart(time * Seconds(rate_));
}

StoredPart CutInput::find(long long first, long long duration) const
{
    InputTrack const& pictures = tracks_[pictures_];
    Types::Length const* const length = pictures.programme->sequence()->duration();
    // The length is used only if the partition is closed and the length is known. Otherwise the
    // check of the index below has to do.
    bool const isFinished = !partition_.partitionPack().isOpen() && length && length->value() >= 0;
    // Subtracting keeps the comparison from overflowing, as first + duration could with huge
    // numbers.
    if (first < 0 || duration <= 0 || (isFinished && duration > length->value() - first))
        throw std::runtime_error("The programme does not have these frames.");
    // This becomes a time, to be compared with the time of the first frame. If 10 seconds are
    // indexed and the part starts at 9 seconds, 25 frames are left at 25 Hz, so a duration of 30
    // is refused.
    Seconds const indexed = container_->indexableDuration() / Seconds(container_->editRate());
    // It is negative where the index has one size for all frames, and nobody knows how many there are.
    if (indexed >= 0 && (indexed - timeOnSource(pictures_, first)) * Seconds(rate_) < duration)
        throw std::runtime_error(indexed == 0 && reader_.footerPartition()
                                     ? "The file has no index. Save its tracks, and wrap them anew."
                                     : "The index of the file does not reach these frames, or not yet.");
    long long const begin = positionOf(pictures_, first);
    long long const end = begin + duration;
    // Pictures that stand alone are stored in the order in which they play, so the range is that
    // of the frames, with nothing before it.
    if (!prediction_)
        return {begin, duration, 0, true};

    // Reading has to start where a group starts. If the first picture also needs the group before
    // its own, the part starts with that one.
    PictureGroup group = prediction_->groupAt(begin);
    if (group.start > 0 && group.needsEarlierGroup(begin))
        group = prediction_->groupAt(group.start - 1);
    // Pictures are stored in another order than they are displayed, so the part must reach to the
    // highest stored place among those wanted from the last group. For a group at 12 with the
    // places 1, 2, 0, 4, 5, 3, an end of 16 gives 12 + 4 + 1 = 17.
    PictureGroup const last = prediction_->groupAt(end - 1);
    std::vector<long long> const places = last.storedPlaces();
    long long storedEnd = 0;
    for (long long position = std::max(begin, last.start); position < end; ++position)
        storedEnd = std::max(storedEnd, last.start + places.at(position - last.start) + 1);
    // Earlier pictures of the last group that are stored behind the end are not in the part, so
    // they do not count. In the same group, frame 14 alone has storedEnd 13. Pictures 12 and 13
    // are stored at 13 and 14, so 2 - 2 = 0 remain.
    long long precharge = begin - group.start;
    for (long long position = last.start; position < begin; ++position)
        precharge -= last.start + places.at(position - last.start) >= storedEnd;
    return {group.start, storedEnd - group.start, precharge, group.pictures[0].isClosed};
}

bool CutInput::hasSystemItems() const
{
    std::vector<std::uint32_t> const elements = container_->elements();
    return std::any_of(elements.begin(), elements.end(), isSystemItem);
}

ElementSize CutInput::elementSize(std::size_t track) const
{
    constexpr int PERIOD = 5; // At 29.97 Hz, the numbers of samples repeat after five frames.
    constexpr int KEY_AND_LENGTH_SIZE = 20;
    // Without one size for all edit units, no size can be promised.
    if (container_->editUnitByteCount() == 0)
        return {};
    auto const reader = open(tracks_.at(track));
    std::set<int> sizes;
    for (int i = 0; i < PERIOD; ++i) {
        ElementReader::EditUnit unit;
        reader->nextEditUnit(0, unit);
        if (unit.packet)
            sizes.insert(static_cast<int>(unit.packet->length()));
    }
    // Sound may alternate between sizes, such as 1602 and 1601 samples. Then the largest is
    // returned, with false to say that it is not the only one.
    if (sizes.size() == 1 || dynamic_cast<GenericSoundEssenceDescriptor const*>(tracks_[track].descriptor))
        return {sizes.empty() ? 0 : *sizes.rbegin(), sizes.size() == 1};
    // The maximum covers the whole edit unit, but the size wanted is that of the value alone, so
    // key and length are taken off.
    return {std::max(static_cast<int>(reader->maximumEditUnitSize()) - KEY_AND_LENGTH_SIZE, 0), false};
}

// The essence

/// Returns the package with the sample that plays at the start of another one, and how many samples lie before it. Some
/// writers put fewer samples into each package than it lasts, so that they come ever later.
std::pair<long long, long long> CutInput::findSample(InputTrack const& track, long long position) const
{
    // The caller must have made sure that the track has framed PCM, as the optional is not tested
    // here.
    FramedPCM const format = *framedPCM(*track.descriptor, rate_);
    auto const reader = open(track);
    ElementReader::EditUnit unit;
    auto const goTo = [&](long long start) { reader->seekToAbsolutePoint(editUnitOf(track, start)); };
    auto const countSamples = [&]() -> long long {
        reader->nextEditUnit(0, unit);
        return unit.packet ? unit.packet->length() / format.sampleSize : 0;
    };

    // Twice the denominator covers two full rounds of the sample pattern: 10 packages for 8008/5
    // samples per frame, and 2 for 1920. Near the start of the file there may be fewer.
    long long const nearby = std::max(position - 2 * format.samplesPerFrame.denominator(), 0LL);
    long long samples = 0;
    goTo(nearby);
    for (long long i = nearby; i < position; ++i)
        samples += countSamples();
    // If the packages just before hold as many samples as they should, the sound is taken to be in
    // step, and the file need not be counted through.
    if (samples == format.samplesBefore(position) - format.samplesBefore(nearby))
        return {position, 0};

    // Otherwise the samples are counted from the start of the file. At 1920 per frame, position
    // 100 has 192000 before it. If each package holds only 1900, then 101 packages use up 191900,
    // and the result is package 101 with 100 samples to skip.
    long long left = format.samplesBefore(position);
    goTo(0);
    for (position = 0;; ++position) {
        samples = countSamples();
        // Where the essence ends first, the position of the end is returned, so that the loop
        // stops.
        if (samples > left || !unit.packet)
            return {position, left};
        left -= samples;
    }
}

long long CutInput::editUnitOf(InputTrack const& track, long long position) const
{
    // Rounding up avoids an edit unit that began in the package before. Position 3 at 30000/1001
    // Hz is 4804.8 at 48000 Hz, so the first one is 4805.
    return roundedUp(converted(position, rate_, track.source->editRate()->value()));
}

Elements CutInput::read(std::size_t trackNumber, long long first, StoredPart const& part, long long number) const
{
    if (trackNumber == pictures_ && prediction_)
        return prediction_->read(part.start, part.size);
    InputTrack const& track = tracks_.at(trackNumber);
    std::shared_ptr<ElementReader> reader = open(track);
    // Other tracks start as much earlier as the pictures do, so that the elements of a package
    // belong together. Near the start of the essence this could become negative, hence the limit
    // of 0.
    long long const position = std::max(positionOf(trackNumber, first - part.precharge), 0LL);
    if (auto const format = framedPCM(*track.descriptor, rate_)) {
        auto const [package, skipped] = findSample(track, position);
        reader->seekToAbsolutePoint(editUnitOf(track, package));
        // The reader must be at its place before it is moved away here. Copies of the returned
        // function share one SampleReader, and so go on from the same frame.
        auto const samples = std::make_shared<SampleReader>(std::move(reader), *format, number);
        samples->skip(skipped);
        return [samples] { return samples->next(); };
    }
    reader->seekToAbsolutePoint(editUnitOf(track, position));
    // Pictures get no filler: at the end, the element comes without bytes.
    if (trackNumber == pictures_)
        return [reader] { return readElement(*reader); };
    auto const kind = containerInfoOf(track.descriptor).essenceKind;
    // Elements of these two kinds begin with a count of their packets in two bytes. Two zero bytes
    // are thus a valid element without packets, while other kinds are filled with an empty one.
    bool const countsPackets = kind == RP224UniversalLabels::ESSENCE_ANC || kind == RP224UniversalLabels::ESSENCE_VBI;
    return [reader, sizeWithoutPackets = countsPackets ? 2 : 0] {
        StoredElement element = readElement(*reader);
        if (element.bytes)
            return element;
        return StoredElement{filled(sizeWithoutPackets, 0), {}, /*isFiller*/ true};
    };
}

} // namespace Jobs
