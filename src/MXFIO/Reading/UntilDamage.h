#pragma once

#include <Quorvel/Exceptions/MachineFailure.h>

namespace Quorvel::MXFIO {

/// Reads index table segments through an action, and ends quietly where they are damaged: a file can be read without
/// some of its index. A failure of the machine must not pass for a missing index, so that is thrown.
template <typename Action>
void untilDamage(Action action)
{
    try {
        action();
    } catch (Exceptions::InvalidFormat const&) {
        throw;
    } catch (Exceptions::BaseException const& failure) {
        if (Exceptions::isMachineFailure(failure))
            throw;
    }
}

} // namespace Quorvel::MXFIO
