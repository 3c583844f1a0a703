#pragma once

namespace Quorvel::GenericContainer::DV {

class DVInfo;

/// What a DV analyzer tells of each edit unit, after it has brought the header metadata up to date. A unit that
/// `preload` or `done` has read ahead is told of only if the analyzer has been given header metadata.
class DVListener {
public:
    virtual ~DVListener() = default;
    virtual void processEditUnit(DVInfo& info) = 0;
};

} // namespace Quorvel::GenericContainer::DV
