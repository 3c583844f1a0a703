#pragma once

namespace Quorvel::DataIO {
class Chain;
}

namespace Quorvel::GenericContainer::MPEG::MPEG2Video {

/// A host implements this to see the user data in front of each picture, such as closed captions. The analyzer reads
/// one picture ahead, so the calls may come before the previous edit unit has been written.
class UserDataListener {
public:
    virtual ~UserDataListener() = default;

    /// Receives one user_data() with its start code, unless it is SMPTE 328M data. What the chain holds afterwards goes
    /// into the edit unit. User data of more than 64 KiB stays in the edit unit, and the listener gets an empty chain.
    virtual void receiveUserData(DataIO::Chain& userData) = 0;
    /// Says that all headers of an edit unit have been read.
    virtual void headerComplete() = 0;
};

} // namespace Quorvel::GenericContainer::MPEG::MPEG2Video
