/*
 * Builds the body of the "bext" chunk from MXF metadata and puts it into WAVE files. The work
 * starts from a sound track: the framework behind it yields the texts, the package that its source
 * clip refers to yields the coding history and mostly the date, and its origin and sampling rate
 * yield the time reference. A small buffer type joins these in the fixed order of the chunk. The
 * writer takes the finished bytes as they are. An empty string stands for a file without the
 * chunk, and both overrides of the writer keep to that.
 */
#include "BroadcastExtension.h"

#include "EssenceTracks.h"

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/DataSink.h>
#include <Quorvel/Metadata/DMS1/DMS1MetadataULs.h>
#include <Quorvel/Metadata/StrongReferences.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Utils/Text.h>

#include <algorithm>
#include <cstdio>
#include <list>
#include <set>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;
using namespace Quorvel::Metadata::DMS1::DMS1MetadataULs;

namespace {

/// Returns the framework about the sound of a track. Its own track stands right behind that one.
Metadata::MetadataSet const* frameworkOf(SourcePackage const& package, TimelineTrack const& track)
{
    unsigned int i = 0;
    while (i < package.tracksCount() && package.track(i) != &track)
        ++i;
    // A track that is not in the package and one that is last both end with null here: of 3
    // tracks, `i` is 3 or 2, and `i + 1` is not below 3.
    Track const* const next = i + 1 < package.tracksCount() ? package.track(i + 1) : nullptr;
    Sequence const* const sequence = next ? next->sequence() : nullptr;
    auto const* const segment = sequence && sequence->structuralComponentsCount() > 0
                                    ? dynamic_cast<DMSegment const*>(sequence->structuralComponent(0))
                                    : nullptr;
    return segment ? segment->dmFramework() : nullptr;
}

/// Returns the first text with that label in some sets.
std::string textOf(std::vector<Metadata::MetadataSet const*> const& sets, Types::UniversalLabel const& label)
{
    // The order of the sets decides which text wins. A set whose value has neither of the two text
    // types is passed over, and the search goes on.
    for (Metadata::MetadataSet const* const set : sets)
        if (Metadata::Element const* const element = set->findOrNull(label)) {
            if (auto const* const text = dynamic_cast<Types::UTF16String const*>(element->value()))
                return Utils::wstringToString(text->value());
            if (auto const* const text = dynamic_cast<Types::ISO7String const*>(element->value()))
                return text->value();
        }
    return {};
}

/// Returns the package that describes the WAVE file itself, or null. Only those with a coding history have one.
SourcePackage const* originalOf(TimelineTrack const& track)
{
    auto const* const clip = sourceClipOf(track);
    return clip ? dynamic_cast<SourcePackage const*>(clip->sourcePackage()) : nullptr;
}

/// Tells whether a package describes a single WAVE file. Several share its date, which is that of the last.
bool describesOneFile(SourcePackage const& package)
{
    std::list<TimelineTrack*> tracks;
    getAllEssenceTracks(package, tracks);
    // No framework at all gives false too, not just several of them.
    return std::count_if(tracks.begin(), tracks.end(),
               [&](TimelineTrack const* track) { return frameworkOf(package, *track) != nullptr; }) == 1;
}

std::string codingHistoryOf(SourcePackage const* original)
{
    auto const* const wave =
        original ? dynamic_cast<WAVEAudioPhysicalDescriptor const*>(original->descriptor()) : nullptr;
    return wave && wave->codingHistory() ? Utils::wstringToString(wave->codingHistory()->value()) : std::string();
}

/// Returns the number of samples from midnight to the first one that is stored.
std::uint64_t timeReferenceOf(
    TimelineTrack const& track, std::optional<Seconds> const& start, GenericSoundEssenceDescriptor const& sound)
{
    if (!start)
        return 0;
    // The origin counts stored edit units before the start of the track, so the first stored
    // sample is earlier than `start`. With a start of 3600 s, an origin of 2 at 25 per second and
    // 48000 Hz, this gives (3600 - 0.08) * 48000 = 172796160.
    Seconds const precharge =
        Seconds(track.origin() ? track.origin()->value() : 0) / Seconds(track.editRate()->value());
    Seconds const samples = (*start - precharge) * Seconds(sound.audioSamplingRate()->value());
    // The precharge may reach back beyond midnight. The result is unsigned, so a negative count
    // has to become 0 before it is converted.
    return std::max(wholePart(samples), 0LL);
}

/// The body of the chunk, whose texts have fixed widths and whose numbers are little-endian.
class Body {
public:
    void add(std::string text, std::size_t width)
    {
        // This fills a short text up with zero bytes and cuts a long one, so the fields behind it
        // keep their places.
        text.resize(width);
        bytes += text;
    }

    // The type of the argument sets the width of the field, so callers have to pass exactly the
    // type that the chunk wants.
    template <typename Number>
    void add(Number number)
    {
        std::uint8_t field[sizeof number];
        ByteCoders::storeLittleEndian(number, field);
        bytes.append(field, field + sizeof field);
    }

    std::string bytes;
};

} // namespace

std::string broadcastExtensionOf(
    SourcePackage const& package, TimelineTrack const& track, std::optional<Seconds> const& start)
{
    Metadata::MetadataSet const* const framework = frameworkOf(package, track);
    auto const* const descriptor = fileDescriptorForTrack(package, track.trackID()->value());
    auto const* const sound = dynamic_cast<GenericSoundEssenceDescriptor const*>(descriptor);
    // The empty result makes `BroadcastWriter` leave out the chunk.
    if (!framework || !sound || !sound->audioSamplingRate())
        return {};
    // The framework goes in first, and `textOf` takes the first match, so a text of its own comes
    // before those of the sets below it.
    std::vector<Metadata::MetadataSet const*> sets{framework};
    std::set<Types::UUID> visited;
    getChildStrongReferencesRecursive(*framework->owner(), *framework, sets, visited, false, /*depthFirst*/ true);

    Body body;
    body.add(textOf(sets, annotationDescription()), 256);
    body.add(textOf(sets, organisationMainName()), 32);
    body.add(textOf(sets, clipNumber()), 32);
    char created[32] = {};
    SourcePackage const* const original = originalOf(track);
    // A package of the original file has the best date. Without one, the date of this package
    // serves if it describes a single file, and otherwise `dated` is null and the field stays
    // zero.
    SourcePackage const* const dated = original || !describesOneFile(package) ? original : &package;
    if (Types::Timestamp const* const date = dated ? dated->packageCreationDate() : nullptr)
        std::snprintf(created, sizeof created, "%04u-%02u-%02u%02u:%02u:%02u", date->year(), date->month(), date->day(),
            date->hour(), date->minute(), date->second());
    // Date and time are two fields of 10 and 8 characters that adjoin, which is why the format has
    // nothing between them.
    body.add(created, 18);
    body.add(timeReferenceOf(track, start, *sound));
    body.add(std::uint16_t{1}); // This version has a UMID.
    // A package UID has 32 bytes and the field 64, so the second half is zero.
    std::uint8_t const* const umid = package.packageUID() ? package.packageUID()->rawBuffer() : nullptr;
    body.add(umid ? std::string(umid, umid + 32) : std::string(), 64);
    body.add({}, 190);
    // The fields above have 602 bytes together. The coding history is the last part and has no
    // fixed width, so it must stay behind them.
    return body.bytes + codingHistoryOf(original);
}

BroadcastWriter::BroadcastWriter(DataIO::DataSink& sink, std::uint16_t bitsPerSample, std::uint32_t samplesPerSecond,
    std::uint16_t numberOfChannels, std::uint16_t formatTag, std::string extension)
    : WaveWriter(sink, bitsPerSample, samplesPerSecond, numberOfChannels, formatTag),
      extension_(std::move(extension))
{
}

void BroadcastWriter::writeAdditionalChunks()
{
    if (extension_.empty())
        return;
    writeChunkHeader("bext", static_cast<std::uint32_t>(extension_.size()));
    sink().write(reinterpret_cast<std::uint8_t const*>(extension_.data()), extension_.size());
}

std::uint32_t BroadcastWriter::headerSize() const
{
    constexpr std::size_t CHUNK_HEADER_SIZE = 8;
    // RIFF chunks start at even offsets, so an odd body counts one byte more here: 603 bytes
    // become 604, and 612 with the chunk header. The size in the chunk header itself stays 603.
    std::size_t const padded = extension_.size() + extension_.size() % 2;
    return WaveWriter::headerSize() + static_cast<std::uint32_t>(extension_.empty() ? 0 : CHUNK_HEADER_SIZE + padded);
}

} // namespace Jobs
