#pragma once

#include <Quorvel/Essence/MPEG/StartCodeScanner.h>

#include <cstdint>

namespace Quorvel::GenericContainer::MPEG::MPEG2Video {

struct MPEGHeaders;
class UserDataListener;

/// Finds the pictures of an MPEG video stream and loads their headers. The reader must outlive it.
class PictureReader {
public:
    explicit PictureReader(DataIO::SliceReader& reader) : reader_(reader), scanner_(reader) {}

    /// Moves to the first header of the next picture, which for the first picture must be a sequence header.
    bool synchronize(std::uint64_t limit, DataIO::Chain& skipped);
    /// Reads up to the first slice. The listener may be null.
    void readHeaders(MPEGHeaders& headers, UserDataListener* listener);
    /// Appends all bytes up to the headers of the next picture, or up to the end of the stream. Then `headers`, which
    /// are those of this picture, also tell whether its second field follows.
    void readSlices(MPEGHeaders& headers, DataIO::Chain& body);

private:
    MPEGHeaders peekHeaders(bool d10);
    bool loadMPEGHeaders(std::uint8_t startCode, MPEGHeaders& headers, UserDataListener* listener);
    void loadExtension(MPEGHeaders& headers);
    void loadUserData(MPEGHeaders& headers, UserDataListener* listener);

    DataIO::SliceReader& reader_;
    Essence::MPEG::StartCodeScanner scanner_;
    bool sequenceHeaderRequired_ = true;
};

} // namespace Quorvel::GenericContainer::MPEG::MPEG2Video
