#include <Quorvel/DataIO/Block.h>

#include <Quorvel/DataIO/Memory/MemoryBlockFactory.h>
#include <Quorvel/Utils/Immortal.h>

namespace Quorvel::DataIO {

namespace {

class EmptyBlock final : public Block {
public:
    std::uint8_t* buffer() override { return &byte_; }
    std::uint8_t const* buffer() const override { return &byte_; }
    std::uint64_t size() const override { return 0; }
    std::int32_t addRef() override { return 1; }
    std::int32_t removeRef() override { return 1; }
    BlockHolder clone(std::uint64_t size) const override
    {
        return Memory::MemoryBlockFactory::instance()->create(size);
    }

private:
    std::uint8_t byte_ = 0; // gives the empty block an address; never written
};

constinit Utils::Immortal<EmptyBlock> theEmptyBlock;

} // namespace

Block& emptyBlock() noexcept { return theEmptyBlock.value; }

} // namespace Quorvel::DataIO
