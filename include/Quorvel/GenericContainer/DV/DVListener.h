#pragma once

namespace Quorvel::GenericContainer::DV {

class DVInfo;

/// What a DV analyzer tells of each edit unit, once and no later than it hands the unit out. If there is header
/// metadata, that is up to date by then.
class DVListener {
public:
    virtual ~DVListener() = default;
    virtual void processEditUnit(DVInfo& info) = 0;
};

} // namespace Quorvel::GenericContainer::DV
