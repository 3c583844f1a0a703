#pragma once

#include <cstdint>

namespace Quorvel {

/// ConfigurationSingleton holds the settings that hold for the whole process. Set them before work starts: nothing
/// guards them.
class ConfigurationSingleton {
public:
    /// PrechargeHandlingMode tells where the time code track of essence with precharge starts.
    enum class PrechargeHandlingMode : std::int32_t {
        ADD_PRECHARGE = 0,    ///< at the start time code plus the precharge
        IGNORE_PRECHARGE = 1, ///< at the start time code
    };

    static ConfigurationSingleton* instance() noexcept;

    void prechargeHandling(PrechargeHandlingMode mode) noexcept { prechargeHandling_ = mode; }
    PrechargeHandlingMode prechargeHandling() const noexcept { return prechargeHandling_; }

private:
    PrechargeHandlingMode prechargeHandling_ = PrechargeHandlingMode::ADD_PRECHARGE;
};

} // namespace Quorvel
