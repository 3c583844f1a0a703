#pragma once

#include <Quorvel/Templates/SharedPtr.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>
#include <string>

namespace Quorvel::DataIO {
class RandomAccessDataSink;
class RandomAccessDataSource;
} // namespace Quorvel::DataIO

namespace Quorvel::MetaMetadata {
class Dictionary;
}

namespace Quorvel::MXFIO::AS11 {

/// Says whose header metadata is read. The footer of a file that `AS11Creator` has written has none.
enum SEARCH_PARTITION : std::uint32_t { SEARCH_HEADER_PARTITION = 0, SEARCH_FOOTER_PARTITION = 1 };

/// Writes the UK DPP side-car of a finished AS-11 file: an XML document in UTF-8 that repeats the file's frameworks,
/// programme parts and codecs. Without the frameworks it is almost empty.
///
/// A value that the file lacks gives no element, except that ProductPlacement is false then. A number without a word
/// gives an empty element. LineUpStart, IdentClockStart, the sampling frequency and the bit depth are the fixed values
/// of the UK DPP. Pictures that are no D-10 are always described as AVC-Intra 100 at 1080i50, so a host checks what it
/// delivers.
class SideCarGenerator {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Reads nothing yet. The document names the last component of `mediaPath`, and has `checksum` as the MD5 sum of
    /// that file. Throws InvalidValue for a null pointer.
    SideCarGenerator(Templates::SharedPtr<DataIO::RandomAccessDataSource> mxf,
        Templates::SharedPtr<DataIO::RandomAccessDataSink> xml,
        Templates::SharedPtr<MetaMetadata::Dictionary> dictionary, std::wstring checksum, std::wstring mediaPath,
        SEARCH_PARTITION searchPartition);
    SideCarGenerator(SideCarGenerator const&) = delete;
    SideCarGenerator& operator=(SideCarGenerator const&) = delete;

    /// Writes the document unless the generator is finished. Only `doAction` reports failures.
    ~SideCarGenerator();

    /// Marks the generator as finished, and writes the document where the sink stands.
    ///
    /// Nothing is written after these failures: a plain `std::exception` when there is no such partition or it has no
    /// header metadata, InvalidFormat when the position of a part is not known, InvalidValue when a timecode is needed
    /// and the material package has none, and ParseError for a text with a character that XML does not allow.
    void doAction();

    void setFinished(bool finished) { finished_ = finished; }

private:
    Templates::SharedPtr<DataIO::RandomAccessDataSource> mxf_;
    Templates::SharedPtr<DataIO::RandomAccessDataSink> xml_;
    Templates::SharedPtr<MetaMetadata::Dictionary> dictionary_;
    std::wstring checksum_;
    std::wstring mediaPath_;
    SEARCH_PARTITION searchPartition_;
    bool finished_ = false;
};

} // namespace Quorvel::MXFIO::AS11
