/*
 * Appends exactly the requested bytes or, when too few come, returns them to the reader and throws
 * with the chain unchanged.
 */
#include <Quorvel/DataIO/ReadFields.h>

#include <Quorvel/Templates/Enforcement.h>

namespace Quorvel::DataIO {

void readExactly(SliceReader& reader, std::uint64_t size, Chain& chain)
{
    Chain bytes;
    reader.read(size, bytes);
    if (bytes.size() < size) {
        reader.unget(bytes);
        QUORVEL_THROW(NotEnoughData, "Not enough data to read from the source");
    }
    chain.push_back(bytes);
}

} // namespace Quorvel::DataIO
