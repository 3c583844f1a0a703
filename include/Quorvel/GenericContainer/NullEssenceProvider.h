#pragma once

namespace Quorvel::GenericContainer {

struct EditUnit;

/// An analyzer that also implements this interface supplies black or silence for the content packages before its
/// essence begins and after it has ended. Without it, its element is empty in those packages.
class NullEssenceProvider {
public:
    virtual ~NullEssenceProvider() = default;

    /// Appends the essence for one content package to the data of `unit`. The container sets the duration.
    virtual void nullEssence(EditUnit& unit) = 0;
};

} // namespace Quorvel::GenericContainer
