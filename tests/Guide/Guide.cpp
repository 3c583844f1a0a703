#include "Guide.h"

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

// Returns the number of the frame that has a timecode, as ffprobe and mediainfo show it. The first frame is number 0.
// `start` is the startTimecode() of the package.
long long frameAt(Utils::TimeCode const& start, int hours, int minutes, int seconds, int frames)
{
    if (!start.isDefined())
        throw std::runtime_error("The file has no timecode.");
    int const unit = start.frameRate() < 48 ? 1 : 2; // From 48 frames per second on, `TimeCode` counts pairs.
    Utils::TimeCode const wanted(
        start.frameRate(), hours, minutes, seconds, frames / unit, start.dropFrame(), frames % unit);
    long long const day = start.frameRate() * (start.dropFrame() ? 863136LL : 864000LL) / 10;
    return (wanted.toFrameCounter() - start.toFrameCounter() + day) % day;
}

SharedPtr<DataIO::SliceSource> openFile(wchar_t const* path)
{
    return SharedPtr<DataIO::SliceSource>(new DataIO::File::FileSliceSource(path, 256 * 1024, 256 * 1024));
}

std::unique_ptr<OPBuilders::GenericOPBuilder> newFile(Dictionary const& dictionary)
{
    // Take a UUID and names of your own.
    Types::UUID const product(L"0a1b2c3d-4e5f-4a6b-8c7d-9e0f1a2b3c4d", Types::RFC4122_REPRESENTATION);
    return std::make_unique<OPBuilders::GenericOPBuilder>(
        dictionary, L"Company", L"Product", L"1.0", product, nullptr, nullptr, false, false, FORMAT_VERSION);
}

void wrap(std::vector<Analyzer> const& analyzers, wchar_t const* output, Dictionary const& dictionary)
{
    using namespace GenericContainer;
    auto const builder = newFile(dictionary);

    // The file has the rate of its pictures, which preload() finds out. Sound on its own is cut 25 times a second.
    Templates::Rational<int> rate = 25;
    for (Analyzer const& analyzer : analyzers) {
        auto const type = analyzer->essenceAnalyzerType();
        if (type != EssenceAnalyzer::Picture && type != EssenceAnalyzer::Compound)
            continue;
        if (!analyzer->preload())
            throw std::runtime_error("The pictures cannot be read.");
        rate = analyzer->editRate();
    }

    // The multiplexer makes the essence container and its source package. The last three numbers are TrackIDs: that of
    // the timecode, that of the first analyzer, and the step to the next.
    Multiplexer::Mux mux(builder->metadata(), Wrappings::multipleWrapping(), rate, nullptr, 0, 1, 256, 256);
    mux.defaultStartTimecode(false, 10, 0, 0, 0); // This is for essence without a timecode of its own.
    mux.suppressTimecodeDiscontinuities(true);
    for (Analyzer const& analyzer : analyzers)
        mux.addAnalyzer(analyzer, /*pad*/ false, /*temporalOffset*/ 0, /*precharge*/ false);
    std::unique_ptr<Source> container = mux.commit();

    // The source package describes the essence. What its analyzers cannot know, such as the colours, is set here.
    SourcePackage& source = *container->sourcePackage();

    // The material package plays every track of the source package.
    builder->createMaterialPackage(startTimecode(source), rate, 0, 1)->addPackage(0, source);
    writeFile(*builder, std::move(container), 10, output);
}
