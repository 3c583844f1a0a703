#include <Quorvel/Initializer.h>

#include <Quorvel/ConfigurationSingleton.h>

namespace Quorvel {

Initializer& Initializer::instance()
{
    // Never destroyed, because static objects of the host may need the mutex to their end.
    static Initializer& initializer = *new Initializer;
    static struct AtExit {
        ~AtExit() { initializer.cleanUp(); }
    } const atExit;
    return initializer;
}

void Initializer::registerSingleton(void (*cleanUp)()) { cleanUps_.push_back(cleanUp); }

void Initializer::cleanUp()
{
    for (std::size_t i = 0; i < cleanUps_.size(); ++i) // by index, because a clean-up may register another
        cleanUps_[i]();
}

ConfigurationSingleton* ConfigurationSingleton::instance() noexcept
{
    static constinit ConfigurationSingleton configuration;
    return &configuration;
}

} // namespace Quorvel
