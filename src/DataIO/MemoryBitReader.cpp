/*
 * Reports a bit field that runs past the data by throwing NotEnoughData.
 */
#include <Quorvel/DataIO/MemoryBitReader.h>

#include <Quorvel/Templates/Enforcement.h>

namespace Quorvel::DataIO {

void MemoryBitReader::throwNotEnoughData() { QUORVEL_THROW(NotEnoughData, "The data ends inside a bit field."); }

} // namespace Quorvel::DataIO
