#include <Quorvel/GenericContainer/D10/Demultiplexer.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/SyncWordFinder.h>
#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/Demultiplexer_impl.h>
#include <Quorvel/Templates/Enforcement.h>

#include <string>
#include <utility>

namespace Quorvel::GenericContainer::D10 {

using Templates::SharedPtr;

namespace {

/// The four item types differ from that of the system item in their two lowest bits only.
constexpr std::uint32_t ITEM_TYPE_MASK = 0xFC;

/// An item, and an element in it, begins with a type byte and a length of four bytes.
constexpr std::uint64_t ITEM_HEADER_SIZE = 5;
/// The length of an element counts its number, which ends its header.
constexpr std::uint64_t ELEMENT_HEADER_SIZE = 6;
constexpr std::uint32_t LARGEST_SYSTEM_ITEM = 0x10000;
/// This is far more than the pictures of 50 Mbit/s take. Behind lost bytes, anything may be read as a length.
constexpr std::uint32_t LARGEST_ITEM = 0x1000000;

std::uint32_t lengthIn(DataIO::Slice const& header)
{
    return ByteCoders::loadLittleEndian<std::uint32_t>(header.data() + 1);
}

} // namespace

class Demultiplexer::Worker final : public Demultiplexer_impl {
public:
    using Demultiplexer_impl::Demultiplexer_impl;

    void readItem(unsigned int itemType, long long) override
    {
        try {
            while (findItem() && distributeItem() != itemType) {
            }
        } catch (Exceptions::NotEnoughData const&) {
            reader().skip(reader().cachedSize()); // The rest of a cut header must not be searched for an item.
        }
    }

private:
    /// Answers false at the end of the input.
    bool findItem()
    {
        DataIO::SyncResult result;
        if (finder_.find(maximumToSkip(), result))
            return true;
        // The finder cannot judge the last three bytes, which may be an item that is cut.
        if (!reader().hasData(sizeof result.syncWord)) {
            reader().skip(reader().cachedSize());
            return false;
        }
        reader().skip(1);
        QUORVEL_THROW(InvalidFormat, "Unable to sync to D10 data!");
    }

    /// Reads one item and returns its type.
    std::uint8_t distributeItem()
    {
        auto header = reader().readAligned(ITEM_HEADER_SIZE);
        std::uint8_t const type = header->data()[0];
        if (type == ItemType::CP_SYSTEM)
            readSystemItem(std::move(header));
        else
            readElements(type, lengthIn(*header));
        return type;
    }

    void readSystemItem(std::unique_ptr<DataIO::Slice> header)
    {
        std::uint32_t const length = lengthIn(*header);
        if (length > LARGEST_SYSTEM_ITEM)
            return;
        DataIO::Chain item;
        item.push_back(std::move(header));
        reader().read(length, item);
        deliver(ItemType::CP_SYSTEM, item);
    }

    void readElements(std::uint8_t itemType, std::uint32_t itemLength)
    {
        if (itemLength > LARGEST_ITEM)
            QUORVEL_THROW(InvalidFormat, L"This Content Package stream is damaged: it contains an item with size: " +
                                             std::to_wstring(itemLength));
        std::uint8_t elementCount = 0;
        reader().readLittleEndian(elementCount);
        for (unsigned int element = 0; element < elementCount; ++element) {
            std::uint32_t const wordCount = lengthIn(*reader().readAligned(ELEMENT_HEADER_SIZE));
            if (wordCount == 0 || wordCount > itemLength) {
                QUORVEL_THROW(InvalidFormat, L"This Content Package stream contains a item type (" +
                                                 std::wstring(1, itemType) + L") with size: " +
                                                 std::to_wstring(itemLength) + L" smaller then the element size: " +
                                                 std::to_wstring(wordCount));
            }
            DataIO::Chain data;
            reader().read(wordCount - 1, data);
            deliver(itemType, data);
        }
    }

    void deliver(std::uint8_t itemType, DataIO::Chain& data)
    {
        if (ItemOutput* const output = findOutput(itemType))
            output->push_data(data);
    }

    DataIO::SyncWordFinder finder_{reader(), ItemType::CP_SYSTEM, ITEM_TYPE_MASK};
};

Demultiplexer::Demultiplexer(SharedPtr<DataIO::SliceSource> input, std::uint64_t maximumToSkip)
    : worker_(new Worker(std::move(input), maximumToSkip))
{
}

Demultiplexer::~Demultiplexer() = default;

SharedPtr<DataIO::SliceSource> Demultiplexer::enableSystemsSliceSource() { return enable(ItemType::CP_SYSTEM); }

SharedPtr<DataIO::SliceSource> Demultiplexer::enablePictureSliceSource() { return enable(ItemType::CP_PICTURE); }

SharedPtr<DataIO::SliceSource> Demultiplexer::enableAudioSliceSource() { return enable(ItemType::CP_SOUND); }

SharedPtr<DataIO::SliceSource> Demultiplexer::enableAuxiliaryBlockSource() { return enable(ItemType::CP_DATA); }

SharedPtr<DataIO::SliceSource> Demultiplexer::enable(std::uint8_t itemType)
{
    SharedPtr<DataIO::SliceSource>& output = outputs_[itemType];
    if (!output)
        output = worker_->shareItemOutput(itemType, worker_);
    return output;
}

} // namespace Quorvel::GenericContainer::D10
