#include "Worker_impl.h"

#include "../UnitGuard.h"

#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/Utils/Padding.h>

#include <string>
#include <utility>

namespace Quorvel::GenericContainer::ClipWrapper {

using Templates::Rational;

namespace {

/// The length of a clip, and of the fill item behind it, always takes eight bytes.
constexpr unsigned int CLIP_KL_LENGTH = KEY_SIZE + LONG_BER_SIZE;

} // namespace

Worker_impl::Worker_impl(ContainerData data, ClipSettings settings)
    : BaseWorkerImpl(std::move(data), IndexSegmentInfo::CLIP_WRAPPING),
      settings_(std::move(settings))
{
}

bool Worker_impl::done() const
{
    if (current_ == states().size())
        return true;
    return settings_.buffer && !clipIsOpen_ && inputHasEnded() && settings_.buffer->accessible() == 0;
}

bool Worker_impl::next(DataIO::Chain& output, bool& unitBoundary, Templates::SharedPtr<MXFIO::FutureUpdater>& updater,
    Rational<long long>& duration)
{
    UnitGuard const guard(failed_);
    if (done())
        return false;
    DataIO::Chain value;
    bool const isComplete = settings_.buffer ? readBuffer(value, duration) : readElement(value, duration);

    updater.reset();
    if (!clipIsOpen_) {
        openClip(output);
        updater = lengthUpdater_;
    }
    appendValue(value, output);
    unitBoundary = isComplete;
    if (!isComplete)
        return true;

    closeClip();
    alignClip(output);
    current_ = settings_.buffer ? states().size() : current_ + 1;
    // The last bytes of a buffer come with the word that nothing more follows.
    return !settings_.buffer || lengthIsKnown();
}

void Worker_impl::finalize()
{
    BaseWorkerImpl::finalize();
    if (clipIsOpen_)
        closeClip();
}

// The value

/// Reads the next edit unit of the current element, and tells whether that was its last one.
bool Worker_impl::readElement(DataIO::Chain& value, Rational<long long>& duration)
{
    TrackState& state = states()[current_];
    duration = writeClipUnit(state, value);
    if (!state.doneReading())
        return false;
    endClip(state);
    return true;
}

/// Drives the input on and takes what the buffer has. Tells whether the input has ended.
bool Worker_impl::readBuffer(DataIO::Chain& value, Rational<long long>& duration)
{
    DataIO::Chain dropped;
    duration = allAnalyzersDone() ? 0 : writeContentPackage(dropped);
    if (allAnalyzersDone() && !inputHasEnded())
        settings_.demultiplexerSource->read(settings_.demultiplexerReadSize);

    // Finding the end reads on, and so may put more into the buffer.
    bool const ended = inputHasEnded();
    while (settings_.buffer->accessible() != 0)
        value.push_back(settings_.buffer->read(settings_.buffer->accessible()));
    return ended;
}

bool Worker_impl::inputHasEnded() const
{
    return allAnalyzersDone() && (!settings_.demultiplexerSource || settings_.demultiplexerSource->endOfStream());
}

// The KLV around it

void Worker_impl::openClip(DataIO::Chain& out)
{
    out.push_back(keyAndLength(clipKey(), settings_.clipLength, LONG_BER_SIZE));
    if (!lengthIsKnown())
        lengthUpdater_.reset(new KLVLengthUpdater);
    clipIsOpen_ = true;
    valueLength_ = 0;
}

void Worker_impl::appendValue(DataIO::Chain& value, DataIO::Chain& out)
{
    if (lengthIsKnown() && value.size() > settings_.clipLength - valueLength_) {
        QUORVEL_THROW(InvalidLength,
            L"The essence is longer than the clip length of " + std::to_wstring(settings_.clipLength) + L" bytes.");
    }
    valueLength_ += value.size();
    out.push_back(value);
}

void Worker_impl::closeClip()
{
    if (!lengthIsKnown()) {
        lengthUpdater_->complete(keyAndLength(clipKey(), valueLength_, LONG_BER_SIZE));
    } else if (valueLength_ < settings_.clipLength) {
        QUORVEL_THROW(InvalidLength, L"The essence ends after " + std::to_wstring(valueLength_) +
                                         L" bytes, before the clip length of " + std::to_wstring(settings_.clipLength) +
                                         L" bytes.");
    }
    clipIsOpen_ = false;
}

/// Appends fill up to the grid. A clip of known length gets none.
void Worker_impl::alignClip(DataIO::Chain& out) const
{
    std::uint64_t const fill = Utils::alignBytes(kagSize(), CLIP_KL_LENGTH + valueLength_, CLIP_KL_LENGTH);
    if (!lengthIsKnown())
        elementWriter().createKLVFiller(fill, CLIP_KL_LENGTH, out);
}

} // namespace Quorvel::GenericContainer::ClipWrapper
