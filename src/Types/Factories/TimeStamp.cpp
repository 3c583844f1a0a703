#include <Quorvel/Types/Factories/TimeStamp.h>

#include <Quorvel/Initializer.h>
#include <Quorvel/Platform/Time.h>
#include <Quorvel/Utils/DeterministicMode.h>

#include <algorithm>
#include <mutex>

namespace Quorvel::Types::Factories {

Timestamp TimeStamp::getCurrentDate()
{
    std::lock_guard const lock(Initializer::instance().singletonMutex());
    if (Utils::DeterministicMode::isOn())
        return {2003, 1, 1, 1, 0, 0, std::uint8_t{0}};

    auto const now = Platform::utctime();
    auto const field = [](int number) { return static_cast<std::uint8_t>(number); };
    return {static_cast<std::uint16_t>(1900 + now.year), field(now.month + 1), field(now.day), field(now.hour),
        field(now.minute), field(std::min(now.second, 59)), // 60 is a leap second
        std::uint8_t{0}};
}

} // namespace Quorvel::Types::Factories
