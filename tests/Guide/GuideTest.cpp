// The functions of this file are the code of docs/guide.md. They use the library as a host does.

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/File/FileDataSink.h>
#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/DataIO/File/FileSliceSource.h>
#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/DataIO/Memory/MemoryDataSource.h>
#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/DataIO/SyncWordFinder.h>
#include <Quorvel/Essence/MPEG/PESParser.h>
#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/GenericContainer/MPEG/ESAudio/ESAudioEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/MPEG2Video/MPEG2VideoEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/MPEGTS/Demultiplexer.h>
#include <Quorvel/GenericContainer/Multiplexer/Mux.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>
#include <Quorvel/Initializer.h>
#include <Quorvel/KLV/Reader.h>
#include <Quorvel/MXFIO/Creator.h>
#include <Quorvel/MXFIO/EssenceReader.h>
#include <Quorvel/MXFIO/Reader2.h>
#include <Quorvel/MXFIO/SequentialReader.h>
#include <Quorvel/MetaMetadata/Loading/BinaryLoader.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Metadata/Structural/Sets.h>
#include <Quorvel/Metadata/Structural/Wrappings.h>
#include <Quorvel/OPBuilders/GenericOPBuilder.h>
#include <Quorvel/Utils/Padding.h>
#include <Quorvel/Utils/Text.h>
#include <Quorvel/XML2Partition/XML2Partition.h>
#include <Quorvel/XMLBuilder/Partition2XML.h>
#include <Quorvel/XMLUtils/Documents.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/Slices.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <cstdio>
#include <cstdlib>
#include <functional>
#include <stdexcept>

namespace {

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;
using Templates::SharedPtr;
using Dictionary = SharedPtr<MetaMetadata::Dictionary>;

constexpr std::uint64_t MAXIMUM_TO_SKIP = 65536;

Dictionary loadDictionary(wchar_t const* path)
{
    Dictionary dictionary(new MetaMetadata::Dictionary);
    MetaMetadata::Loading::BinaryLoader().load(path, *dictionary);
    return dictionary;
}

MaterialPackage& materialPackageOf(Metadata::PartitionMetadata const* metadata)
{
    Preface const* const preface = metadata ? findPreface(*metadata) : nullptr;
    ContentStorage const* const storage = preface ? preface->contentStorage() : nullptr;
    for (unsigned int i = 0; storage && i < storage->packagesCount(); ++i)
        if (auto* const package = dynamic_cast<MaterialPackage*>(storage->package(i)))
            return *package;
    throw std::runtime_error("The file has no material package.");
}

class Player {
public:
    void take(std::uint32_t trackID, std::uint8_t const*, std::uint64_t size) { bytes[trackID] += size; }
    void endPacket(std::uint32_t, bool isShown) { ++(isShown ? shown : hidden); }

    std::map<std::uint32_t, std::uint64_t> bytes;
    int shown = 0;
    int hidden = 0;
};

// PCM is cut within a packet, since it needs no precharge and no rollout. All else is decoded whole, and gives 0 here.
std::uint64_t bytesOfPCM(MXFIO::EssenceReader::ElementEditUnit const& unit, std::uint64_t editUnits)
{
    auto const* const sound = dynamic_cast<WAVEAudioEssenceDescriptor const*>(unit.descriptor);
    std::uint64_t const sampleSize = sound && sound->blockAlign() ? sound->blockAlign()->value() : 0;
    auto const* const coding = sound ? sound->soundEssenceCompression() : nullptr;
    bool const isCompressed = coding && (*coding)[11] == 2; // as in 06.0E.2B.34.04.01.01.xx.04.02.02.02
    if (editUnits == 0 || sampleSize == 0 || isCompressed)
        return 0;
    return unit.editUnit.packet->length() / sampleSize * editUnits / unit.editUnit.duration * sampleSize;
}

void play(wchar_t const* path, Dictionary const& dictionary, Templates::Rational<long long> seconds, Player& player)
{
    DataIO::File::FileDataSource file(path, 32 * 1024); // Small packets go through a buffer of this size.
    MXFIO::Reader2 reader(file, dictionary, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
    auto const metadata = reader.backwardFirstPartitionWithFinalMetadata()->metadata();
    MaterialPackage const& package = materialPackageOf(metadata.get());

    MXFIO::EssenceReader essence(reader, *findPreface(*metadata), package, false, false, nullptr);
    if (!essence.seek(seconds))
        throw std::runtime_error("The file is not that long.");

    std::vector<std::uint8_t> buffer(256 * 1024);
    for (MXFIO::EssenceReader::ElementEditUnit unit;;) {
        essence.nextElementEditUnit(MAXIMUM_TO_SKIP, unit);
        if (!unit.editUnit.packet)
            break;
        KLV::Value& value = unit.editUnit.packet->value();
        value.skip(bytesOfPCM(unit, unit.editUnit.precharge));
        std::uint64_t const rollout = essence.readRollout() ? 0 : bytesOfPCM(unit, unit.editUnit.rollout);
        while (std::uint64_t const size =
                   value.readUpTo(buffer.data(), std::min(buffer.size(), value.remaining() - rollout)))
            player.take(unit.trackID, buffer.data(), size);
        player.endPacket(unit.trackID, unit.duration != 0); // Precharge is decoded but not shown.
    }
}

class EssenceCounter : public MXFIO::SequentialReader {
public:
    using SequentialReader::SequentialReader;

    void handleEssence(std::unique_ptr<KLV::Packet> packet) override { bytes += packet->length(); }

    std::uint64_t bytes = 0;
};

std::uint64_t countEssence(DataIO::DataSource& stream, Dictionary const& dictionary)
{
    EssenceCounter counter(stream, dictionary);
    while (counter.next(MAXIMUM_TO_SKIP)) {
    }
    return counter.bytes;
}

bool rename(wchar_t const* path, Dictionary const& dictionary, wchar_t const* name)
{
    DataIO::File::FileDataSource file(path, -1);
    MXFIO::Reader reader(file, dictionary, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
    constexpr std::uint64_t SMALLEST_FILL = 20;

    // Every copy of the sets is made in memory first, so that nothing is written unless all fit.
    std::map<std::uint64_t, DataIO::Memory::MemoryDataSink> copies; // by their places in the file
    for (auto* partition = reader.headerPartition(); partition; partition = reader.nextPartition(partition)) {
        auto const metadata = partition->metadata();
        if (!metadata)
            continue;
        Types::UTF16String const value(name);
        materialPackageOf(metadata.get()).packageName(&value);

        std::uint64_t skipped = 0;
        file.seek(partition->metadataAbsoluteOffset());
        auto const primer = KLV::Reader(file).nextKLV(skipped, MAXIMUM_TO_SKIP);
        std::uint64_t const start = primer->keyAbsoluteOffset() + primer->klvLength();
        std::uint64_t const room = partition->indexTableAbsoluteOffset() - start;
        auto& copy = copies[start];
        metadata->serialize(copy, true, Metadata::PartitionMetadata::ForwardReferencesDepthFirst, false);
        if (copy.serializedSize() + SMALLEST_FILL > room)
            return false;
        Utils::writeFillKLV(copy, room - copy.serializedSize(), 4);
    }

    DataIO::File::FileDataSink sink(path, true, -1); // With true the file keeps its bytes.
    for (auto const& [start, copy] : copies) {
        sink.seek(start);
        sink.write(copy.rawBuffer(), copy.serializedSize());
    }
    if (!sink.flush())
        throw std::runtime_error("The file cannot be written.");
    return !copies.empty();
}

SharedPtr<DataIO::SliceSource> open(wchar_t const* path)
{
    return SharedPtr<DataIO::SliceSource>(new DataIO::File::FileSliceSource(path, 256 * 1024, 256 * 1024));
}

void wrap(wchar_t const* picture, wchar_t const* sound, wchar_t const* output, Dictionary const& dictionary)
{
    using namespace GenericContainer;
    Templates::Rational<int> const rate(25);
    OPBuilders::WrappingContext const formatVersion(1, 3);
    Types::UUID const product(L"0a1b2c3d-4e5f-4a6b-8c7d-9e0f1a2b3c4d", Types::RFC4122_REPRESENTATION);

    // 1. The builder starts the header metadata.
    OPBuilders::GenericOPBuilder builder(
        dictionary, L"Company", L"Product", L"1.0", product, nullptr, nullptr, false, false, formatVersion);

    // 2. The multiplexer makes the essence container and its source package. The last three numbers are TrackIDs: that
    // of the timecode, that of the first analyzer, and the step to the next.
    SharedPtr<MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer> pictures(
        new MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer(open(picture), false, 0xE0));
    SharedPtr<Wave::WaveEssenceAnalyzer> samples(new Wave::WaveEssenceAnalyzer(open(sound)));
    pictures->wrappingScheme(1); // Scheme 1 is frame wrapping, and 2 is clip wrapping.
    samples->wrappingScheme(1);
    Multiplexer::Mux mux(builder.metadata(), Wrappings::multipleWrapping(), rate, nullptr, 0, 1, 256, 256);
    mux.addAnalyzer(pictures, false, 0, false);
    mux.addAnalyzer(samples, false, 0, false);
    std::unique_ptr<Source> container = mux.commit();

    // 3. The material package plays every track of the source package.
    SourcePackage const& source = *container->sourcePackage();
    auto* const material = builder.createMaterialPackage(Utils::TimeCode(25, 10, 0, 0, 0, false, false), rate, 0, 1);
    std::list<TimelineTrack*> tracks;
    getAllEssenceTracks(source, tracks);
    for (Track const* const track : tracks)
        material->addTrack(0, nullptr)->addClip(source, *track);
    builder.update();

    // 4. The creator writes the partitions, and leaves the header metadata 4096 bytes to grow.
    DataIO::File::FileDataSink sink(output, false, 128 * 1024);
    MXFIO::Creator creator(builder.metadata(), sink, 4096, 0, formatVersion);
    creator.masterSecondsPerPartition(10);
    creator.addEssenceContainer(
        std::move(container), MXFIO::INDEX_NEW_SEGMENTS, MXFIO::INDEX_NEW_SEGMENTS, false, MXFIO::SEGMENT_AUTOMATIC);
    while (creator.status() != MXFIO::Creator::BEFORE_FOOTER)
        creator.writeUnit(false);

    // 5. These steps close the file: the durations, the footer, the lengths of clips, and each partition once more.
    builder.update();
    creator.writeUnit(true);
    creator.finishWork(sink);
    for (auto const& [offset, record] : creator.partitionPacks()) {
        sink.seek(creator.startOffset() + offset);
        if (!creator.updatePartition(offset, true))
            throw std::runtime_error("The header metadata has outgrown its space.");
    }
}

std::unique_ptr<GenericContainer::Source> containerOfLiveStream(
    SharedPtr<DataIO::SliceSource> const& transportStream, SharedPtr<Metadata::PartitionMetadata> const& metadata)
{
    using namespace GenericContainer;
    constexpr std::uint64_t SEARCH_LIMIT = 10'000'000;

    // Every stream is enabled before one is read. Here the first is MPEG-2 video, and the second MPEG audio.
    MPEG::MPEGTS::Demultiplexer demultiplexer(transportStream, MAXIMUM_TO_SKIP);
    std::vector<SharedPtr<Essence::MPEG::PESParser>> packets;
    for (auto const& [pid, stream] : demultiplexer.initialize(SEARCH_LIMIT))
        packets.emplace_back(
            new Essence::MPEG::PESParser(demultiplexer.enableSliceSource(pid, nullptr), MAXIMUM_TO_SKIP, false));
    SharedPtr<DataIO::SliceReader> video(new DataIO::SliceReader(packets.at(0)));
    SharedPtr<DataIO::SliceReader> audio(new DataIO::SliceReader(packets.at(1)));
    auto const timeOf = [&](int stream) { return static_cast<long long>(packets[stream]->pts()); }; // at 90 kHz

    // The file starts with the first sequence header for which there is sound.
    audio->hasData();
    DataIO::SyncResult dropped;
    DataIO::SyncWordFinder sequenceHeader(*video, 0xB3010000, 0xFFFFFFFF);
    while (sequenceHeader.find(SEARCH_LIMIT, dropped) && timeOf(0) < timeOf(1))
        video->skip(4);
    long long start = timeOf(0);

    // B pictures that are stored behind the first picture may be shown before it. Its temporal_reference counts them.
    DataIO::SyncResult headers;
    DataIO::SyncWordFinder(*video, 0x00010000, 0xFFFFFFFF).find(SEARCH_LIMIT, headers);
    auto pictureHeader = video->readAligned(6);
    int const shownBefore = pictureHeader->data()[4] << 2 | pictureHeader->data()[5] >> 6;
    video->unget(std::move(pictureHeader));
    video->unget(headers.skipped);

    SharedPtr<EssenceAnalyzer> pictures(new MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer(video, false, 0xE0));
    if (!pictures->preload()) // Their rate is known only after this.
        throw std::runtime_error("The stream has no pictures.");
    Templates::Rational<int> const rate = pictures->editRate();
    start -= 90'000LL * shownBefore * rate.denominator() / rate.numerator();

    // Earlier sound is dropped: whole packets, and then a share of the one that is heard at the start.
    while (audio->hasData() && timeOf(1) < start) {
        long long const begin = timeOf(1);
        std::uint64_t const size = audio->cachedSize();
        long long const end = audio->hasData(size + 1) ? timeOf(1) : start;
        audio->skip(end > start ? size * (start - begin) / (end - begin) : size);
    }
    SharedPtr<EssenceAnalyzer> sound(new MPEG::ESAudio::ESAudioEssenceAnalyzer(audio, false, 0xC0));
    sound->maximumToSkip(MAXIMUM_TO_SKIP); // The sound may begin within a frame, and lose bytes.

    Multiplexer::Mux mux(metadata, Wrappings::multipleWrapping(), rate, nullptr, 0, 1, 256, 256);
    mux.suppressTimecodeDiscontinuities(true);
    mux.addAnalyzer(pictures, false, 0, false);
    mux.addAnalyzer(sound, false, 0, false);
    return mux.commit();
}

std::unique_ptr<Metadata::PartitionMetadata> copyThroughXML(
    Metadata::PartitionMetadata& metadata, Dictionary const& dictionary)
{
    XMLBuilder::OwnedDocument const document = XMLBuilder::partition2XML(&metadata, true, false);
    if (!document)
        return nullptr;
    std::wstring text;
    XMLUtils::domToString(document.get(), text);

    auto copy = std::make_unique<Metadata::PartitionMetadata>(
        std::make_unique<Metadata::PartitionDictionary>(dictionary, std::make_unique<Packs::PrimerPack>()));
    XML2Partition::getPartitionMetadataFromString(text, copy.get());
    return copy;
}

std::string tryToPlay(wchar_t const* path, Dictionary const& dictionary, Player& player)
{
    try {
        play(path, dictionary, 0, player);
        return "played";
    } catch (Exceptions::IOError const&) {
        return "cannot be read";
    } catch (Exceptions::BaseException const& failure) {
        return "is damaged: " + Utils::wstringToString(failure.message());
    } catch (std::exception const& failure) {
        return failure.what(); // This is the host's own exception, or one of the standard library.
    }
}

// The tests begin here.

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;

class Guide : public testing::Test {
protected:
    Guide() { wrap(picture_.c_str(), Tests::dataFile(L"tone.wav").c_str(), clip_.c_str(), dictionary_); }

    /// Returns the essence container that the guide makes of a live stream.
    DataIO::Chain record(std::string const& stream)
    {
        auto const container = containerOfLiveStream(Tests::pieces({stream}), liveBuilder_.metadata());
        setsBeforeEssence_ = liveBuilder_.metadata()->size();
        DataIO::Chain packets;
        bool isWhole = false;
        SharedPtr<MXFIO::FutureUpdater> updater;
        for (Templates::Rational<long long> duration; container->next(packets, isWhole, updater, duration);) {
        }
        return packets;
    }

    Dictionary const dictionary_ = loadDictionary(Tests::dictionaryFile().c_str());
    OPBuilders::GenericOPBuilder liveBuilder_{dictionary_, L"", L"", L"", Types::UUID(KLV::Bytes<16>().values), nullptr,
        nullptr, false, false, OPBuilders::WrappingContext(1, 3)};
    std::size_t setsBeforeEssence_ = 0;
    Tests::TemporaryFolder const folder_;
    std::wstring const picture_ = Tests::dataFile(L"mpeg2-open-gop.m2v");
    std::wstring const clip_ = folder_ / L"clip.mxf";
    std::uint64_t const pictureBytes_ = Tests::readFile(picture_).size();
    std::uint64_t const soundBytes_ = 96'000;
};

TEST_F(Guide, WritesAClosedFileAndReadsItBack)
{
    EXPECT_THAT(Tests::outputOf("mediainfo " + Tests::shellWord(clip_)), HasSubstr("Closed / Complete"));
    Player player;
    EXPECT_EQ(tryToPlay(clip_.c_str(), dictionary_, player), "played");
    EXPECT_THAT(player.bytes, ElementsAre(Pair(testing::_, pictureBytes_), Pair(testing::_, soundBytes_)));

    DataIO::File::FileDataSource stream(clip_.c_str(), -1);
    EXPECT_EQ(countEssence(stream, dictionary_), pictureBytes_ + soundBytes_);
}

TEST_F(Guide, SeeksWithPrecharge)
{
    Player player;
    play(clip_.c_str(), dictionary_, {20, 25}, player);
    EXPECT_EQ(player.shown, 2 * 5) << "Five frames of two tracks are left.";
    EXPECT_GT(player.hidden, 0);
}

TEST_F(Guide, CutsPCMWhereTheClipOfThePackageDoes)
{
    auto clip = Tests::readFile(Tests::dataFile(L"opatom-pcm.mxf"));
    constexpr std::size_t SEQUENCE_DURATION = 3646, CLIP_DURATION = 3743, CLIP_START = 3755, INDEX_SID = 4801;
    ByteCoders::storeBigEndian<std::uint64_t>(20'000, &clip[SEQUENCE_DURATION]);
    ByteCoders::storeBigEndian<std::uint64_t>(20'000, &clip[CLIP_DURATION]);
    ByteCoders::storeBigEndian<std::uint64_t>(1000, &clip[CLIP_START]);
    clip[INDEX_SID] = 0; // Without its index, the clip comes as one packet.
    Tests::writeFile(clip_, clip);
    Player player;
    play(clip_.c_str(), dictionary_, 0, player);
    EXPECT_THAT(player.bytes, ElementsAre(Pair(testing::_, 2 * 20'000)));

    // The label of MPEG sound takes the place of two optional properties. Such sound has to be decoded whole.
    constexpr std::size_t CONTAINER_DURATION = 4654, AVERAGE_BYTES_PER_SECOND = 4705;
    std::vector<std::uint8_t> const compression{
        0x3D, 0x06, 0, 16, 6, 0xE, 0x2B, 0x34, 4, 1, 1, 1, 4, 2, 2, 2, 3, 2, 5, 0};
    clip.erase(clip.begin() + AVERAGE_BYTES_PER_SECOND, clip.begin() + AVERAGE_BYTES_PER_SECOND + 8);
    clip.erase(clip.begin() + CONTAINER_DURATION, clip.begin() + CONTAINER_DURATION + 12);
    clip.insert(clip.begin() + CONTAINER_DURATION, compression.begin(), compression.end());
    Tests::writeFile(clip_, clip);
    player = Player();
    play(clip_.c_str(), dictionary_, 0, player);
    EXPECT_THAT(player.bytes, ElementsAre(Pair(testing::_, 49'920)));
}

TEST_F(Guide, RecordsALiveStreamFromItsFirstWholeGOP)
{
    std::wstring const file = Tests::ffmpeg("-f lavfi -i testsrc2=s=176x144:r=25 -f lavfi -i anoisesrc=r=48000 -t 4 "
                                            "-c:v mpeg2video -g 12 -bf 2 -c:a mp2",
        folder_ / L"stream.ts");
    auto const essence = [&](char const* options) {
        return Tests::outputOf("ffmpeg -v error -i " + Tests::shellWord(file) + " -c copy " + options + " -");
    };
    std::string const pictures = essence("-map 0:v -f mpeg2video");
    std::string const sound = essence("-map 0:a -f mp2");
    std::size_t const placeWithinAGOP = 188 * 900;
    std::string const stream = Tests::readString(file).substr(placeWithinAGOP);

    std::string const recorded = Tests::bytesOf(record(stream));
    DataIO::Memory::MemoryDataSource source(reinterpret_cast<std::uint8_t const*>(recorded.data()), recorded.size());
    KLV::Reader reader(source);
    std::map<int, std::string> items;
    for (std::uint64_t skipped = 0; !source.endOfStream();) {
        auto const packet = reader.nextKLV(skipped, 0);
        items[packet->key()[12]] += Tests::bytesOf(packet->value());
    }
    EXPECT_TRUE(items[0x15].starts_with(std::string("\0\0\1\xB3", 4)));
    std::size_t const picturesStart = pictures.find(items[0x15]), soundStart = sound.find(items[0x16]);
    ASSERT_NE(picturesStart, std::string::npos);
    ASSERT_NE(soundStart, std::string::npos);
    EXPECT_GT(items[0x15].size(), 70'000U);
    EXPECT_GT(items[0x16].size(), 100'000U);

    // The sound of MPEG audio at 384 kbit/s, as ffmpeg makes it, has 48 bytes for each millisecond.
    int droppedPictures = 0;
    for (std::size_t at = 0; (at = pictures.find(std::string("\0\0\1\0", 4), at)) < picturesStart; ++at)
        ++droppedPictures;
    EXPECT_NEAR(static_cast<double>(soundStart) / 48, 40 * droppedPictures, 40)
        << "The sound starts with the pictures.";
}

TEST_F(Guide, RecordsJumpsOfTheTimecodeWithoutMoreHeaderMetadata)
{
    std::string const stream =
        Tests::readString(Tests::ffmpeg("-f lavfi -i testsrc2=s=176x144:r=25 -f lavfi -i anoisesrc=r=48000 -t 1 "
                                        "-c:v mpeg2video -c:a mp2",
            folder_ / L"stream.ts"));
    EXPECT_GT(record(stream + stream).size(), stream.size());
    EXPECT_EQ(liveBuilder_.metadata()->size(), setsBeforeEssence_);
}

TEST_F(Guide, RenamesAClipInPlaceOrLeavesItAlone)
{
    auto const before = Tests::readFile(clip_);
    EXPECT_FALSE(rename(clip_.c_str(), dictionary_, std::wstring(4096, L'x').c_str()));
    EXPECT_TRUE(Tests::readFile(clip_) == before);

    EXPECT_TRUE(rename(clip_.c_str(), dictionary_, L"Sunrise"));
    EXPECT_EQ(Tests::ffprobe("-show_entries format_tags=material_package_name", clip_), "Sunrise\n");
    EXPECT_EQ(Tests::readFile(clip_).size(), before.size());

    Tests::writeFile(clip_, {});
    EXPECT_FALSE(rename(clip_.c_str(), dictionary_, L"Sunrise")) << "The file has no header metadata.";
}

TEST_F(Guide, RenamesAFileWhoseLengthFieldsAreShort)
{
    auto const before = Tests::readFile(Tests::dataFile(L"opatom-pcm.mxf"));
    Tests::writeFile(clip_, before);
    EXPECT_THROW(rename(clip_.c_str(), dictionary_, std::wstring(40'000, L'x').c_str()), Exceptions::BaseException);
    EXPECT_TRUE(Tests::readFile(clip_) == before);

    std::string const name(61, 'x');
    EXPECT_TRUE(rename(clip_.c_str(), dictionary_, Utils::stringToWstring(name.c_str()).c_str()));
    EXPECT_EQ(Tests::ffprobe("-show_entries format_tags=material_package_name", clip_), name + "\n");
}

TEST_F(Guide, CopiesHeaderMetadataThroughXML)
{
    DataIO::File::FileDataSource file(clip_.c_str(), -1);
    MXFIO::Reader reader(file, dictionary_, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
    auto const metadata = reader.headerPartition()->metadata();
    EXPECT_EQ(copyThroughXML(*metadata, dictionary_)->size(), metadata->size());
}

/// A static object of the host is older than all that the library makes while it works, and so is destroyed later.
struct LastWork {
    ~LastWork()
    {
        if (run)
            run();
    }

    std::function<void()> run;
    XMLBuilder::OwnedDocument document;
} lastWork;

TEST_F(Guide, HoldsUntilTheProcessHasEnded)
{
    auto const exit = [this] {
        Initializer::instance().registerSingleton([] { lastWork.run(); });
        DataIO::File::FileDataSource file(clip_.c_str(), -1);
        MXFIO::Reader reader(file, dictionary_, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
        auto const metadata = reader.headerPartition()->metadata();
        lastWork.document = XMLBuilder::partition2XML(metadata.get(), true, false);
        lastWork.run = [&] {
            wrap(picture_.c_str(), Tests::dataFile(L"tone.wav").c_str(), clip_.c_str(), dictionary_);
            Player player;
            std::fputs(tryToPlay(clip_.c_str(), dictionary_, player).c_str(), stderr);
            copyThroughXML(*metadata, dictionary_);
        };
        std::exit(0);
    };
    EXPECT_EXIT(exit(), testing::ExitedWithCode(0), "^playedplayed$") << "in the clean-up function and the destructor";
}

TEST_F(Guide, TellsFailuresApart)
{
    Player player;
    EXPECT_EQ(tryToPlay((folder_ / L"missing.mxf").c_str(), dictionary_, player), "cannot be read");
    EXPECT_THAT(tryToPlay(picture_.c_str(), dictionary_, player), testing::StartsWith("is damaged"));
}

} // namespace
