#pragma once

#include <Quorvel/DataIO/BitSliceReader.h>
#include <Quorvel/Templates/SharedPtr.h>

namespace Quorvel::Essence::MPEG::AVC {

/// Makes an optional part of a syntax structure and loads it.
template <typename Part, typename... Arguments>
void loadPart(Templates::SharedPtr<Part>& part, DataIO::BitSliceReader& reader, Arguments const&... arguments)
{
    part.reset(new Part);
    part->load(reader, arguments...);
}

} // namespace Quorvel::Essence::MPEG::AVC
