/*
 * Runs the AS-11 side-car generator over an input held in memory and lets every refusal but one
 * reach the entry point.
 */
#include "Target.h"

#include <Quorvel/DataIO/Memory/MemoryDataSource.h>
#include <Quorvel/MXFIO/AS11/SideCarGenerator.h>
#include <Support/MemoryFile.h>
#include <Support/StandardDictionary.h>
#include <Support/Wrapping.h>

#include <exception>
#include <typeinfo>

namespace Quorvel::Fuzzing {

namespace {

void writeSideCar(Input input)
{
    using namespace MXFIO::AS11;
    SideCarGenerator generator(Tests::share(new DataIO::Memory::MemoryDataSource(input.data(), input.size())),
        Tests::share(new Tests::MemoryFile), Tests::standardDictionary(), L"0", L"a.mxf", SEARCH_HEADER_PARTITION);
    try {
        generator.doAction();
    } catch (std::exception const& failure) {
        // typeid sees the dynamic type, so exactly std::exception ends quietly and derived classes
        // go on. The bare throw passes on the same object, unsliced.
        if (typeid(failure) != typeid(std::exception)) // The plain one says that there is no header metadata.
            throw;
    }
}

Target const sideCar("as11-side-car", "tests/data/as11-header.mxf", writeSideCar);

} // namespace

} // namespace Quorvel::Fuzzing
