#pragma once

// What the code of all jobs begins with.

#include <Quorvel/DataIO/File/FileDataSink.h>
#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/GenericContainer/EssenceAnalyzer.h>
#include <Quorvel/MetaMetadata/Dictionary.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/Sets.h>
#include <Quorvel/Templates/Rational.h>
#include <Quorvel/Templates/SharedPtr.h>
#include <Quorvel/Types/UUID.h>
#include <Quorvel/Utils/SMPTETimeCode.h>

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace Quorvel::MXFIO {
class Creator;
}

namespace Jobs {

using Analyzer = Quorvel::Templates::SharedPtr<Quorvel::GenericContainer::EssenceAnalyzer>;
using Bytes = Quorvel::Templates::SharedPtr<Quorvel::DataIO::SliceSource>;
using Dictionary = Quorvel::Templates::SharedPtr<Quorvel::MetaMetadata::Dictionary>;
using HeaderMetadata = Quorvel::Templates::SharedPtr<Quorvel::Metadata::PartitionMetadata>;
using Rate = Quorvel::Templates::Rational<int>;
using Seconds = Quorvel::Templates::Rational<long long>;

/// So many bytes that are no packet may stand before the header partition, as SMPTE ST 377-1 has it.
inline constexpr std::uint64_t MAXIMUM_TO_SKIP = 65536;

/// These sentences tell what a job has left out or changed on purpose. It throws where it cannot do what was asked for.
struct [[nodiscard("These sentences tell what the job has left out.")]] Notes : std::vector<std::string>
{
    using vector::vector;

    void append(Notes const& others) { insert(end(), others.begin(), others.end()); }
};

/// Names the application that writes a file or changes it. The UUID is that of the product, in all its versions.
struct Application {
    Application();
    Application(std::wstring companyName, std::wstring productName, std::wstring versionString,
        Quorvel::Types::UUID const& productUID);

    std::wstring company;
    std::wstring product;
    std::wstring version;
    Quorvel::Types::UUID productUID;
};

/// How a file is written.
struct FileOptions {
    Application application = {};
    /// With true the file has its name from the start, so that players can follow it, and a failure leaves what there
    /// is. Recordings need that.
    bool isLive = false;
    /// Is asked when the disk has refused a new file or some bytes, and may free space. With true they are written
    /// again. On NFS all further calls fail as well.
    std::function<bool(Quorvel::Exceptions::IOError const&)> triesAgain = nullptr;
    /// The header metadata may grow by so many bytes while the essence is written, and in a later edit.
    std::uint64_t spareBytes = 4096;
    /// The header metadata may lack what the standard asks for only as best effort, as those of some programs do.
    bool mayBeIncomplete = false;
    /// Gets the creator before it writes, to add documents in generic streams, for example.
    std::function<void(Quorvel::MXFIO::Creator&)> prepare = nullptr;
};

/// Calls `action` until the disk does not refuse it any more, for as long as the host wants that.
void patiently(FileOptions const& options, std::function<void()> const& action);

/// Hands all that was written to the system, and throws when that has not kept it.
void flush(Quorvel::DataIO::File::FileDataSink& sink);

/// Returns the path by which the library opens a file. Its paths are text, so a name that is no UTF-8 throws
/// std::range_error. Use this for every name that comes from outside.
std::wstring pathOf(std::string const& name);

/// Returns the file that is meant, which is another one where the path is that of a link.
std::filesystem::path fileAt(std::wstring const& path);

/// Loads the dictionary, which a host does once.
Dictionary loadDictionary(wchar_t const* path);

/// Opens a file of essence, in the pieces that are quickest to wrap.
Bytes openFile(wchar_t const* path);

/// Opens an input anew with each call, for jobs in which each track reads it by itself.
using Opener = std::function<Bytes()>;
Opener openerOf(wchar_t const* path);

/// Returns the first programme of a file. Files of OP1c, OP2c and OP3c may have more.
Quorvel::Metadata::Structural::MaterialPackage& materialPackageOf(Quorvel::Metadata::PartitionMetadata const* metadata);

/// Throws when a property is missing without which a file would stay open or, unless it may, incomplete.
void checkCompleteness(Quorvel::Metadata::PartitionMetadata const& metadata, bool mayBeIncomplete = false);

/// Returns how many frames it takes from one timecode to another, which may be that of the next day.
long long framesBetween(Quorvel::Utils::TimeCode const& start, Quorvel::Utils::TimeCode const& end);

/// Returns the number of the frame that has a timecode, as ffprobe and mediainfo show it. The first frame is number 0.
/// `start` is the startTimecode() of the package.
long long frameAt(Quorvel::Utils::TimeCode const& start, int hours, int minutes, int seconds, int frames);

/// Returns the message of the exception that is being handled. The library's exceptions are no std::exception.
std::string currentReason();

/// Returns a number without its fraction.
inline long long wholePart(Seconds const& number) { return number.numerator() / number.denominator(); }
/// Returns the next whole number, for one that is not negative.
inline long long roundedUp(Seconds const& number)
{
    return (number.numerator() + number.denominator() - 1) / number.denominator();
}

/// Returns how many frames per second a timecode counts, which are 30 at 29.97.
inline unsigned char timecodeRateOf(Rate const& rate) { return static_cast<unsigned char>(roundedUp(Seconds(rate))); }

/// Writes a time for people: "1.25 s".
std::string inSeconds(Seconds const& time);

/// A file that is being written. It gets its name when it is finished: until then an input may have that name, and a
/// failure leaves nothing behind. A live one has its name from the start, and stays unless it is empty.
class OutputFile {
public:
    explicit OutputFile(std::wstring const& path, FileOptions const& options = {});
    OutputFile(OutputFile const&) = delete;
    OutputFile& operator=(OutputFile const&) = delete;
    ~OutputFile();

    Quorvel::DataIO::File::FileDataSink& sink() { return *sink_; }
    /// Returns the name that the file has until then.
    std::wstring unfinishedPath() const;
    /// Throws when the system has not kept all bytes.
    void finish();

private:
    std::filesystem::path const path_;
    std::filesystem::path const unfinished_;
    std::optional<Quorvel::DataIO::File::FileDataSink> sink_;
    bool isFinished_ = false;
};

} // namespace Jobs
