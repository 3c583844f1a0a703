/*
 * Gives the jobs their common tools: opening files and dictionaries, checking header metadata,
 * counting timecode frames, and putting failures and times into words. Paths travel as wide
 * strings and are converted where the file system needs them, with a check that nothing gets lost.
 * An output file is opened under a provisional name, filled through its sink, and takes its real
 * name in `finish`. Without that last call its destructor removes what was written, except for
 * live files with content and devices.
 */
#include "Common.h"

#include <Quorvel/DataIO/File/FileSliceSource.h>
#include <Quorvel/MetaMetadata/Loading/BinaryLoader.h>
#include <Quorvel/MetaMetadata/MetaElement.h>
#include <Quorvel/MetaMetadata/MetaMetadataSet.h>
#include <Quorvel/Metadata/Element.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Utils/Text.h>
#include <Quorvel/Version.h>

#include <cerrno>
#include <stdexcept>
#include <system_error>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;
namespace fs = std::filesystem;

Application::Application()
    : Application(L"Quorvel", L"Jobs", Version::versionString(),
          Types::UUID(L"0a1b2c3d-4e5f-4a6b-8c7d-9e0f1a2b3c4d", Types::RFC4122_REPRESENTATION))
{
}

Application::Application(
    std::wstring companyName, std::wstring productName, std::wstring versionString, Types::UUID const& uid)
    : company(std::move(companyName)),
      product(std::move(productName)),
      version(std::move(versionString)),
      productUID(uid)
{
}

// The action starts again from its beginning after a failure, so it must bear being repeated.
// Other exceptions than `IOError` pass through at once, as do those for which the host gives no
// consent.
void patiently(FileOptions const& options, std::function<void()> const& action)
{
    for (;;) {
        try {
            return action();
        } catch (Exceptions::IOError const& failure) {
            if (!options.triesAgain || !options.triesAgain(failure))
                throw;
        }
    }
}

void flush(DataIO::File::FileDataSink& sink)
{
    // `errno` has to be read before any other call can change it.
    if (!sink.flush()) // A file server may tell only now that it is full.
        throw std::system_error(errno, std::generic_category());
}

std::wstring pathOf(std::string const& name)
{
    std::wstring path = Utils::stringToWstring(name); // This ends at the first byte that is no UTF-8.
    // A name that was cut comes back shorter. Without this comparison, the shorter name could
    // stand for another file.
    if (Utils::wstringToString(path) != name)
        throw std::range_error("This name is no UTF-8: " + name);
    return path;
}

fs::path fileAt(std::wstring const& path)
{
    // `weakly_canonical` also takes a link whose target does not exist yet. With the target's own
    // path, the later renaming replaces the target and not the link.
    fs::path const file = Utils::wstringToString(path);
    // A relative path stays relative, since the folder that the host stands in may have a name that is no UTF-8.
    return fs::is_symlink(file) ? fs::weakly_canonical(file) : file;
}

Dictionary loadDictionary(wchar_t const* path)
{
    Dictionary dictionary(new MetaMetadata::Dictionary);
    MetaMetadata::Loading::BinaryLoader().load(path, *dictionary);
    return dictionary;
}

Bytes openFile(wchar_t const* path)
{
    constexpr int READ_SIZE = 256 * 1024; // Such pieces stay in the processor's cache.
    return Bytes(new DataIO::File::FileSliceSource(path, READ_SIZE, READ_SIZE));
}

Opener openerOf(wchar_t const* path)
{
    // The path is copied, because the opener may be called when the caller's string is gone.
    return [path = std::wstring(path)] { return openFile(path.c_str()); };
}

MaterialPackage& materialPackageOf(Metadata::PartitionMetadata const* metadata)
{
    Preface const* const preface = metadata ? findPreface(*metadata) : nullptr;
    ContentStorage const* const storage = preface ? preface->contentStorage() : nullptr;
    // A missing preface or storage skips the loop and ends in the same exception as a file without
    // such a package.
    for (unsigned int i = 0; storage && i < storage->packagesCount(); ++i)
        if (auto* const package = dynamic_cast<MaterialPackage*>(storage->package(i)))
            return *package;
    throw std::runtime_error("The file has no material package.");
}

void checkCompleteness(Metadata::PartitionMetadata const& metadata, bool mayBeIncomplete)
{
    std::vector<Metadata::Element*> missing;
    metadata.openElements(missing);
    if (!mayBeIncomplete)
        metadata.incompleteElements(missing);
    if (missing.empty())
        return;
    auto const nameOf = [](MetaMetadata::PropertyMap const* definition) {
        wchar_t const* const name = definition ? definition->getProperty(L"name") : nullptr;
        return name ? Utils::wstringToString(name) : "?";
    };
    throw std::runtime_error("The header metadata is not complete: a " +
                             nameOf(missing[0]->metadataSet().metaMetadataSet()) + " lacks its " +
                             nameOf(missing[0]->metaElement()) + ".");
}

long long framesBetween(Utils::TimeCode const& start, Utils::TimeCode const& end)
{
    // Drop-frame timecode leaves out 108 numbers per hour at 30 frames per second. A day then has
    // 30 * 863136 / 10 = 2589408 frames, and 2592000 without dropping.
    long long const day = start.frameRate() * (start.dropFrame() ? 863136LL : 864000LL) / 10;
    // Adding a day before the remainder lets a span cross midnight: at 25 frames per second,
    // 23:59:59:00 to 00:00:01:00 is 25 - 2159975 + 2160000 = 50. An end before the start thus lies
    // on the next day.
    return (end.toFrameCounter() - start.toFrameCounter() + day) % day;
}

long long frameAt(Utils::TimeCode const& start, int hours, int minutes, int seconds, int frames)
{
    if (!start.isDefined())
        throw std::runtime_error("The file has no timecode.");
    int const unit = start.frameRate() < 48 ? 1 : 2; // From 48 frames per second on, `TimeCode` counts pairs.
    // At 50 frames per second, frame 37 becomes pair 18 and remainder 1.
    Utils::TimeCode const wanted(
        start.frameRate(), hours, minutes, seconds, frames / unit, start.dropFrame(), frames % unit);
    return framesBetween(start, wanted);
}

// Call this only while an exception is being handled, since `throw;` without one ends the program.
// What has neither of the two base classes leaves this function as an exception.
std::string currentReason()
{
    try {
        throw;
    } catch (Exceptions::BaseException const& failure) {
        return Utils::wstringToString(failure.message());
    } catch (std::exception const& failure) {
        return failure.what();
    }
}

std::string inSeconds(Seconds const& time)
{
    // The added 100 keeps a leading zero, which `substr` then uncovers: 61/20 gives 305 % 100 = 5,
    // then "105" and at last "3.05 s". Further digits are cut off, not rounded.
    std::string const hundredths = std::to_string(100 + time.numerator() * 100 / time.denominator() % 100);
    return std::to_string(time.numerator() / time.denominator()) + "." + hundredths.substr(1) + " s";
}

namespace {

/// Returns where the bytes go until the file is whole. A device has no other name.
fs::path unfinishedName(fs::path const& path, bool isLive)
{
    // A path that does not exist yet is no device, so a new file gets the provisional name.
    bool const isDevice = fs::exists(path) && !fs::is_regular_file(path);
    return isLive || isDevice ? path : fs::path(path) += ".part";
}

} // namespace

OutputFile::OutputFile(std::wstring const& path, FileOptions const& options)
    : path_(fileAt(path)), // A link stays a link.
      unfinished_(unfinishedName(path_, options.isLive))
{
    constexpr int BUFFER_SIZE = 128 * 1024;
    patiently(options, [&] { sink_.emplace(unfinishedPath().c_str(), false, BUFFER_SIZE); });
}

OutputFile::~OutputFile()
{
    // The sink has to be closed first, so that its buffered bytes count in the size below and the
    // file is no longer open when it is removed.
    sink_.reset();
    std::error_code ignored;
    // A live file has its real name from the start, and others may be reading it, so it stays
    // unless it is empty. The error codes keep the destructor from throwing.
    bool const isToStay = unfinished_ == path_ && !fs::is_empty(path_, ignored); // A device is never empty.
    if (!isFinished_ && !isToStay)
        fs::remove(unfinished_, ignored);
}

std::wstring OutputFile::unfinishedPath() const { return pathOf(unfinished_.string()); }

void OutputFile::finish()
{
    // The bytes must be out before the real name appears, or a full disk could leave a broken file
    // under it. If this or the renaming throws, `isFinished_` stays false and the destructor
    // cleans up.
    flush(*sink_);
    if (unfinished_ != path_)
        fs::rename(unfinished_, path_);
    isFinished_ = true;
}

} // namespace Jobs
