#pragma once

#include <Quorvel/MXFIO/AS11/AS11Creator.h>
#include <Quorvel/Metadata/DescriptiveMetadataHolder.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/Children.h>
#include <Quorvel/Metadata/Structural/Sets.h>
#include <Support/MemoryFile.h>
#include <Support/StandardDictionary.h>
#include <Support/Wrapping.h>

#include <functional>
#include <string>

/// This namespace has the essence and the frameworks of the programmes that the tests write, and reads them back.
namespace Quorvel::Tests {

using Header = Templates::SharedPtr<Metadata::PartitionMetadata>;
using Visitor = Templates::SharedPtr<MXFIO::AS11::AS11DMSegmentVisitor>;

// Essence. Each stream is made once.

/// Returns four frames of AVC-Intra 100 at 25 per second.
std::string const& avcIntra();
/// Returns four frames of D-10 with 625 or 525 lines.
std::string const& d10(int megabits = 50, int lines = 625);
/// Returns one second of a mono tone in 24 bits. The options are those of ffmpeg's WAVE writer.
std::string const& wave(int hertz, std::string const& options = "");
/// Returns that many ST 436 elements, whose sizes differ.
std::string ancillaryData(int count);

// Frameworks. Each has all properties that a host sets, with values that differ from each other.

Visitor coreFramework();
Visitor ukdppFramework();
Visitor partFramework(unsigned short number, unsigned short total);
void describe(MXFIO::AS11::AS11Creator& creator);

/// A writer of one second of tiny pictures with sound, for all that does not depend on the codec.
struct SmallProgramme {
    explicit SmallProgramme(int soundTracks = 1, Templates::SharedPtr<MemoryFile> sink = share(new MemoryFile));

    /// Writes the file and returns its header metadata as a reader finds it.
    Header finish();

    Templates::SharedPtr<MemoryFile> file;
    MXFIO::AS11::AS11Creator creator;
};

void writeAll(MXFIO::AS11::AS11Creator& creator);
void writeEssence(MXFIO::AS11::AS11Creator& creator);
/// Calls the function with the finished header metadata.
void atTheEnd(MXFIO::AS11::AS11Creator& creator, std::function<void(Metadata::PartitionMetadata&)> function);

// Reading back

Templates::SharedPtr<DataIO::RandomAccessDataSource> sourceOf(std::string const& bytes);
Header headerIn(std::string const& file);
Metadata::Structural::MaterialPackage& materialOf(Metadata::PartitionMetadata const& header);
/// Throws when the material package has no such track.
Metadata::Structural::Track& trackNamed(Metadata::PartitionMetadata const& header, std::wstring const& name);
Metadata::MetadataSet& frameworkOn(Metadata::PartitionMetadata const& header, std::wstring const& trackName);
std::vector<unsigned int> trackIDsOf(Metadata::Structural::GenericPackage const& package);
/// Returns the TrackNumbers of the material package's sound tracks.
std::vector<unsigned int> soundOrderOf(Metadata::PartitionMetadata const& header);
/// Returns the components and the duration of each segmentation track, such as "filler 5, part 10 = 15".
std::vector<std::string> segmentationOf(Metadata::PartitionMetadata const& header);
/// Returns the kind, the status and the version of each partition, such as "header closed complete 1.2", and " with
/// index" where that is so.
std::vector<std::string> partitionsOf(std::string const& file);
/// Returns the side-car of a file as one line, without the layout between its elements.
std::string sideCarOf(std::string const& file, std::wstring const& mediaPath = L"prog.mxf");

/// Returns what mediainfo says, as lines of the form "Name: value".
std::string mediaInfoOf(std::string const& file);
/// Returns the lines of mediainfo's trace that have this text.
std::string mediaInfoTraceOf(std::string const& file, std::string const& text);
/// Returns what ffprobe lists with these arguments.
std::string probed(std::string const& arguments, std::string const& file);
/// Returns the bytes that ffmpeg finds in the data stream with that index.
std::string dataStreamOf(std::string const& file, int index);
/// Returns the MD5 sum of what ffmpeg decodes from the bytes with these output options.
std::string decodedSum(std::string const& bytes, std::string const& options);

} // namespace Quorvel::Tests
