/*
 * Writes a file with a run of frames and a clip, each a little larger than 4 GiB, and reads their
 * last edit units back after a seek, so that offsets beyond 32 bits are put to use. The sink keeps
 * small writes in pages and only counts the large ones, then serves as the source for both kinds
 * of reader. The partition offsets that the creator reports are the yardstick for where a unit has
 * to end.
 */
#include "Fixtures.h"

#include <Support/Reading.h>
#include <Support/ScriptedAnalyzer.h>

#include <Quorvel/GenericContainer/ClipWrapper/Wrapper.h>
#include <Quorvel/GenericContainer/Multiplexer/Mux.h>
#include <Quorvel/Metadata/Structural/Wrappings.h>

#include <algorithm>
#include <array>

namespace Quorvel::Tests {
namespace {

constexpr std::uint64_t FOUR_GIB = 1ull << 32;
constexpr unsigned int UNIT_SIZE = 16 << 20;
// It takes 256 units of 16 MiB to fill 4 GiB. With two more, 258 in all, the last unit begins
// beyond 4 GiB even without counting the metadata.
constexpr int UNITS = FOUR_GIB / UNIT_SIZE + 2;

/// A file of any size that takes little memory, since it keeps no edit units. Zeros stand in their place.
class FileWithoutEssence : public DataIO::RandomAccessDataSink, public DataIO::RandomAccessDataSource {
public:
    void write(std::uint8_t const* data, std::uint64_t size) override
    {
        // A write of UNIT_SIZE bytes or more skips this loop and only moves the position, so an
        // edit unit must arrive in one write to be left out.
        for (std::uint64_t i = 0; size < UNIT_SIZE && i < size; ++i)
            pages_[(position_ + i) / PAGE_SIZE][(position_ + i) % PAGE_SIZE] = data[i];
        position_ += size;
        size_ = std::max(size_, position_);
    }
    std::uint64_t read(std::uint8_t* buffer, std::uint64_t size) override
    {
        size = std::min(size, remaining());
        for (std::uint64_t i = 0; i < size; ++i, ++position_) {
            auto const page = pages_.find(position_ / PAGE_SIZE);
            buffer[i] = page == pages_.end() ? 0 : page->second[position_ % PAGE_SIZE];
        }
        return size;
    }
    std::uint64_t seek(std::uint64_t position) override { return position_ = std::min(position, size_); }
    std::uint64_t skip(std::uint64_t size) override
    {
        size = std::min(size, remaining());
        position_ += size;
        return size;
    }
    std::uint64_t absoluteOffset() const override { return position_; }
    std::uint64_t remaining() const override { return size_ - position_; }
    bool endOfStream() const override { return remaining() == 0; }
    void discard() override { position_ = size_; }

private:
    static constexpr std::uint64_t PAGE_SIZE = 4096;

    std::map<std::uint64_t, std::array<std::uint8_t, PAGE_SIZE>> pages_;
    std::uint64_t position_ = 0;
    std::uint64_t size_ = 0;
};

TEST(LargeFile, IsSoughtToTheEndsOfFramesAndOfAClip)
{
    Production production;
    FileWithoutEssence file;
    Creator creator(production.metadata, file, 1024, 0, {});
    auto const pictures = [] { return scripted({.unitCount = UNITS, .sizes = {UNIT_SIZE}}); };
    auto const add = [&](auto&& builder) {
        Container container = builder.commit();
        production.material.addPackage(0, *container->sourcePackage());
        creator.addEssenceContainer(std::move(container), INDEX_NEW_SEGMENTS, INDEX_NONE, false, SEGMENT_VBE);
    };
    Types::UniversalLabel const& label = Metadata::Structural::Wrappings::multipleWrapping();
    GenericContainer::Multiplexer::Mux frames(production.metadata, label, 25, nullptr, 0, 1, 2, 1);
    frames.addAnalyzer(pictures(), false, 0, false);
    add(frames);
    GenericContainer::ClipWrapper::Wrapper clip(production.metadata, label, 25, nullptr, 0);
    clip.addAnalyzer(pictures(), 0, false);
    add(clip);
    // The cut comes after 257 frames, or 4112 MiB, so the second partition starts beyond 4 GiB and
    // holds just the last frame.
    creator.masterEditUnitsPerPartition(UNITS - 1);
    production.writeUnits(creator);
    close(creator, file);

    std::vector<std::uint64_t> partitions;
    for (auto const& [offset, record] : creator.partitionPacks())
        partitions.push_back(offset);
    ASSERT_GT(partitions.at(1), FOUR_GIB) << "This one has the last frame.";
    for (ReaderKind const kind : {ReaderKind::READER, ReaderKind::READER2}) {
        OpenFile const opened(file, kind);
        auto const essence = opened.essence();
        ASSERT_TRUE(essence->seek({UNITS - 1, 25}));
        for (std::size_t const partitionBehind : {2, 3}) {
            EssenceReader::ElementEditUnit last;
            essence->nextElementEditUnit(0, last);
            ASSERT_TRUE(last.editUnit.packet);
            std::uint8_t byte;
            last.editUnit.packet->value().readValue(&byte, 1);
            // One byte has been read, so the offset less one is where the value starts, and one
            // unit further the next partition has to begin. The first round checks the last frame,
            // the second the last unit of the clip.
            EXPECT_EQ(file.absoluteOffset() - 1 + UNIT_SIZE, partitions.at(partitionBehind));
        }
    }
}

} // namespace
} // namespace Quorvel::Tests
