#pragma once

#include <Quorvel/Exceptions/MachineFailure.h>
#include <Quorvel/Templates/Enforcement.h>

#include <utility>

namespace Quorvel::DataIO {

/// Throws InvalidState when the input has failed before.
inline void refuseFailedInput(bool inputFailed)
{
    if (inputFailed)
        QUORVEL_THROW(InvalidState, "The input has failed, and what had been read of it by then is lost.");
}

/// Runs a step that takes bytes out of an input. When the input fails in there, the bytes that the step had taken are
/// lost, and a later step would go on behind a gap that nobody knows of. So `inputFailed` keeps the failure, and every
/// later step throws InvalidState. A step that finds fault with what it has read changes nothing.
template <typename Step>
decltype(auto) guardInput(bool& inputFailed, Step&& step)
{
    refuseFailedInput(inputFailed);
    try {
        return std::forward<Step>(step)();
    } catch (Exceptions::BaseException const& failure) {
        // An input that has failed another reader before throws InvalidState.
        inputFailed |=
            Exceptions::isMachineFailure(failure) || dynamic_cast<Exceptions::InvalidState const*>(&failure) != nullptr;
        throw;
    } catch (...) { // A host's source may throw anything.
        inputFailed = true;
        throw;
    }
}

} // namespace Quorvel::DataIO
