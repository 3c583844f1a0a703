#pragma once

#include "../BaseWorkerImpl.h"
#include "KLVLengthUpdater.h"

#include <Quorvel/DataIO/BufferSliceSource.h>

namespace Quorvel::GenericContainer::ClipWrapper {

/// What the host has said about the bytes of a clip; the class Wrapper describes these settings.
struct ClipSettings {
    Templates::SharedPtr<DataIO::BufferSliceSource> buffer;
    /// The length is 0 when it is not known.
    unsigned long long clipLength;
    Templates::SharedPtr<DataIO::SliceSource> demultiplexerSource{};
    unsigned int demultiplexerReadSize = 0;
};

/// The source of a clip-wrapped container. It writes one KLV for each element, an edit unit at a time, or a single KLV
/// with all that arrives in the buffer.
class Worker_impl final : public BaseWorkerImpl {
public:
    Worker_impl(ContainerData data, ClipSettings settings);

    bool next(DataIO::Chain& output, bool& unitBoundary, Templates::SharedPtr<MXFIO::FutureUpdater>& updater,
        Templates::Rational<long long>& duration) override;
    bool done() const override;
    /// A clip that is still open ends with the bytes that were handed out so far.
    void finalize() override;

private:
    bool readElement(DataIO::Chain& value, Templates::Rational<long long>& duration);
    bool readBuffer(DataIO::Chain& value, Templates::Rational<long long>& duration);
    bool inputHasEnded() const;

    void openClip(DataIO::Chain& out);
    void appendValue(DataIO::Chain& value, DataIO::Chain& out);
    void closeClip();
    void alignClip(DataIO::Chain& out) const;
    bool lengthIsKnown() const { return settings_.clipLength != 0; }
    KLV::Key const& clipKey() const { return states()[current_].entry().key; }

    ClipSettings settings_;
    std::size_t current_ = 0; // This element's clip is being written.
    bool failed_ = false;
    bool clipIsOpen_ = false;
    std::uint64_t valueLength_ = 0;
    Templates::SharedPtr<KLVLengthUpdater> lengthUpdater_;
};

} // namespace Quorvel::GenericContainer::ClipWrapper
