#pragma once

#include <Quorvel/MXFIO/Reader.h>

namespace Quorvel::MXFIO {

/// This is a reader that can also start from the end of the file, which makes opening and seeking quick in long files.
/// Its searches look at the data that are there, and never wait for a source that grows.
///
/// The last partition is found by the FooterPartition of the header, else by the random index pack if that is loaded,
/// else by a search backwards from the end. InvalidFormat is thrown when there is no header partition, and when the
/// header or the random index pack names a footer that is none.
class Reader2 : public Reader {
public:
    Reader2(DataIO::RandomAccessDataSource& source, Templates::SharedPtr<MetaMetadata::Dictionary> dictionary,
        std::uint64_t maximumToSkip, Partition::Flags flags);
    Reader2(Reader2 const& other, DataIO::RandomAccessDataSource& source);

    /// Returns the footer partition, or null for a file that is cut short or still being written.
    Partition* footerPartition();
    /// Returns the last partition, which is never null.
    Partition* lastPartition();
    /// Returns the last partition, or null when a search of the last `searchWindow` bytes does not find it.
    Partition* lastPartition(std::uint64_t searchWindow);
    /// Makes the last partition known to `lastLoadedPartition`. Of the bytes that have arrived since the previous call,
    /// at most the last `searchWindow` are searched.
    void findNewPartitions(std::uint64_t searchWindow);
    /// Returns the partition with this ThisPartition, which does not count the run-in, or null.
    Partition* partitionAtOffset(std::uint64_t offset);
    /// Returns the header partition when it is closed and has header metadata, else the last partition that has any,
    /// else the last partition.
    Partition* backwardFirstPartitionWithFinalMetadata();
    /// Loads the random index pack, or builds one from the footer backwards. Returns false when neither can be done.
    bool loadRipFromFooter();

    /// These are the single ways to the last partition. Each returns null when it leads nowhere.
    Partition* lastPartitionFromHeaderFooterOffset();
    Partition* lastPartitionFromRIP();
    /// Throws InvalidFormat when the source holds no partition at all.
    Partition* searchLastPartition(bool footerOnly);
    Partition* searchLastPartition(std::uint64_t searchWindow);

private:
    Partition* indicatedLastPartition();
    Partition* rememberIfFooter(Partition* partition);
    Partition* partitionInsideEssenceAt(std::uint64_t absoluteOffset);

    Partition* footer_ = nullptr;
    std::optional<std::uint64_t> sizeWithoutFooter_; // A search found no footer while the source had this size.
    std::uint64_t searchedEnd_ = 0;                  // The source had this size when `findNewPartitions` last looked.
};

} // namespace Quorvel::MXFIO
