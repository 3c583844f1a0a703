#pragma once

#include <Quorvel/Templates/Enforcement.h>

#include <exception>

namespace Quorvel::GenericContainer {

/// Stands around the making of one unit. An exception in there loses what the analyzers have given for that unit, so a
/// container that went on afterwards would lack essence without anybody knowing.
class UnitGuard {
public:
    /// `failed` belongs to the worker. Throws InvalidState when an earlier guard has set it.
    explicit UnitGuard(bool& failed) : failed_(failed)
    {
        if (failed)
            QUORVEL_THROW(InvalidState, "The essence container cannot go on, since an earlier unit has failed.");
    }
    UnitGuard(UnitGuard const&) = delete;
    UnitGuard& operator=(UnitGuard const&) = delete;
    ~UnitGuard() { failed_ = std::uncaught_exceptions() > exceptionsBefore_; }

private:
    bool& failed_;
    int exceptionsBefore_ = std::uncaught_exceptions();
};

} // namespace Quorvel::GenericContainer
