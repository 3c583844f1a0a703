#pragma once

#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>
#include <string>

namespace Quorvel::DataIO::File {

/// FileSwitcherEventListener is what a host implements to hear of each file that a MultipleFileSwitcher opens.
class FileSwitcherEventListener {
public:
    virtual ~FileSwitcherEventListener() = default;
    /// `position` is the place in the joined stream at which the file starts. Exceptions are dropped.
    virtual void fileSwitched(std::uint64_t position) = 0;
};

/// MultipleFileSwitcher opens the numbered files of a spanned stream one after another.
///
/// Each call asks for the next number, also where the last file was missing. So a MultipleSliceSource passes over up to
/// four missing files in a row, and over empty ones. A host with one picture in each file makes sure first that all are
/// there and none is empty, or later pictures come too early.
class MultipleFileSwitcher : public SliceSourceSwitcher {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// The first integer conversion of the pattern, as printf writes it ("take%03d.mpg"), stands for the number and
    /// "%%" for "%". A pattern without a number names one file, which is opened only when `firstIndex` is 0. `minimum`
    /// and `maximum` are as for FileSliceSource. The listener may be null and must outlive the switcher.
    MultipleFileSwitcher(wchar_t const* pattern, int firstIndex, std::uint64_t minimum, std::uint64_t maximum,
        FileSwitcherEventListener* listener);

    /// Throws IOError when the next file exists but cannot be opened.
    Templates::SharedPtr<SliceSource> timeToSwitch(
        unsigned long long position, Templates::SharedPtr<SliceSource> current) override;

private:
    // These are the parts of the pattern: what stands before the number, its conversion, and what stands behind it.
    std::wstring prefix_;
    std::wstring conversion_;
    std::wstring suffix_;
    std::uint32_t index_;
    std::uint64_t minimum_;
    std::uint64_t maximum_;
    FileSwitcherEventListener* listener_;
};

} // namespace Quorvel::DataIO::File
