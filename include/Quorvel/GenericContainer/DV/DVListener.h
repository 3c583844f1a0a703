#pragma once

namespace Quorvel::GenericContainer::DV {

class DVInfo;

/// What a DV analyzer tells of each edit unit, after it has brought the header metadata up to date.
class DVListener {
public:
    virtual ~DVListener() = default;
    virtual void processEditUnit(DVInfo& info) = 0;
};

} // namespace Quorvel::GenericContainer::DV
