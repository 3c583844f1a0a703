/*
 * Defines the version of the format and, from two macro lists, a function for the key of each
 * packet and the tag of each item. BinaryLoader and BinaryWriter both rely on these lists, so a
 * changed byte changes reading and writing together.
 */
#include <Quorvel/MetaMetadata/Loading/KeysRegistry.h>

namespace Quorvel::MetaMetadata::Loading {

// The loader refuses files with another major version but ignores the minor one, so raising this
// number shuts out files written before.
constinit Types::UInt16 const MAJOR_VERSION(2);
constinit Types::UInt16 const MINOR_VERSION(1);

#define X(Packet, Byte)                                                                                                \
    Types::UniversalLabel const& RegistryULs::Packet()                                                                 \
    {                                                                                                                  \
        static constexpr std::uint8_t BYTES[] = {0x06, 0x0E, 0x2B, 0x34, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, Byte};       \
        static constexpr Types::UniversalLabel LABEL(BYTES);                                                           \
        return LABEL;                                                                                                  \
    }
// All keys share their first 15 bytes, which loadPacket compares before it takes the kind from the
// sixteenth. Each byte in the list must therefore be unique.
QUORVEL_DICTIONARY_PACKETS(X)
#undef X

#define X(Item, Byte)                                                                                                  \
    Types::LocalTag const& RegistryLocalTags::Item()                                                                   \
    {                                                                                                                  \
        static constexpr std::uint8_t BYTES[] = {0, Byte};                                                             \
        static constexpr Types::LocalTag TAG(BYTES);                                                                   \
        return TAG;                                                                                                    \
    }
QUORVEL_DICTIONARY_ITEMS(X)
#undef X

} // namespace Quorvel::MetaMetadata::Loading
