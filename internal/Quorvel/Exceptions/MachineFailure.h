#pragma once

#include <Quorvel/Exceptions/Exceptions.h>

namespace Quorvel::Exceptions {

/// Tells whether an exception reports that the machine failed. All others say something about the data or the call.
inline bool isMachineFailure(BaseException const& failure)
{
    return dynamic_cast<IOError const*>(&failure) || dynamic_cast<OSError const*>(&failure) ||
           dynamic_cast<BadAlloc const*>(&failure);
}

} // namespace Quorvel::Exceptions
