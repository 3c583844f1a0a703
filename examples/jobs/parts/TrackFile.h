#pragma once

// The forms in which saveTracks saves essence.

#include "Common.h"

#include <Quorvel/KLV/Value.h>

#include <memory>
#include <string>

namespace Jobs {

/// The file of one track. Until it is finished it has another name, and a failure leaves nothing behind.
class TrackFile {
public:
    virtual ~TrackFile() = default;

    /// Takes the essence of the next packet. Throws when the packet is cut short.
    virtual void append(Quorvel::KLV::Value& essence) = 0;
    virtual void finish() = 0;
};

/// How the essence of a track is saved.
struct FileForm {
    std::wstring extension;
    /// Says what other programs do not know of the file. This is empty when they read it by themselves.
    std::string hint = {};
    /// Each picture has a file of its own, and the track is a folder.
    bool isSequence = false;
    /// The file needs an element for each frame, which may be empty. Otherwise all that follows would come too early.
    bool needsAllFrames = false;
};
FileForm formOf(Quorvel::Metadata::Structural::FileDescriptor const* descriptor);

/// The path has no extension yet. That of broadcast WAVE is another one: the body of its "bext" chunk, which may be
/// empty.
std::unique_ptr<TrackFile> createTrackFile(std::wstring const& path,
    Quorvel::Metadata::Structural::FileDescriptor const* descriptor, std::string const& broadcastExtension);

} // namespace Jobs
