/*
 * Turns a host's own format into an analyzer that the library can wrap. analyzerOf puts the format
 * into a codec and the codec into a frame analyzer. For each frame the library calls synchronize,
 * where the format reads and readFrame checks the padding, the format text and the size of any
 * rest; readBody then hands on the bytes and updateMetadata describes the track. Predicted
 * pictures pass through a queue first, so that their index offsets are known. streamsOf splits a
 * multiplex into streams that can serve as such essence.
 */
#include "AddingACodec.h"

#include "parts/WatchedAnalyzer.h"

#include <Quorvel/DataIO/SyncWordFinder.h>
#include <Quorvel/GenericContainer/AnalyzerFacade.h>
#include <Quorvel/GenericContainer/Demultiplexer_impl.h>
#include <Quorvel/GenericContainer/EssenceAnalyzer_impl.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Templates/SafeCast.h>

#include <algorithm>
#include <deque>
#include <limits>
#include <set>
#include <stdexcept>
#include <tuple>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::GenericContainer;
using namespace Quorvel::Metadata::Structural;

namespace {

[[noreturn]] void throwDamaged() { throw std::runtime_error("The stream is damaged."); }

/// Padding repeats one byte. Anything else is a frame whose start is damaged.
bool isPadding(DataIO::Chain const& bytes)
{
    if (bytes.empty())
        return true;
    auto const slice = bytes.makeSlice(0, bytes.size());
    std::uint8_t const* const begin = slice->data();
    return std::all_of(begin, begin + slice->size(), [&](std::uint8_t byte) { return byte == *begin; });
}

/// Makes the track and its descriptor.
class Collector : public MetadataBuilder {
public:
    using MetadataBuilder::MetadataBuilder;

    void receive(OwnPictures& format, Rate const& rate, Types::UniversalLabel const& container)
    {
        if (countUnit(DataDefinitionULs::picture(), rate)) // Only the first frame makes a track.
            format.describe(createDescriptor<CDCIEssenceDescriptor>(
                StructuralMetadataKeys::cdciEssenceDescriptor(), container, rate));
    }
    void receive(OwnSound& format, Rate const& rate, Types::UniversalLabel const& container)
    {
        if (!countUnit(DataDefinitionULs::audio(), rate))
            return;
        auto& descriptor = createDescriptor<GenericSoundEssenceDescriptor>(
            StructuralMetadataKeys::genericSoundEssenceDescriptor(), container, rate);
        Types::Rational const samplingRate(format.samplingRate(), 1);
        descriptor.audioSamplingRate(&samplingRate);
        format.describe(descriptor);
    }
};

/// What stands behind the last whole frame or packet is the start of another, and so not longer than the largest.
/// Otherwise the format was not understood there.
void checkRest(std::uint64_t size, std::uint64_t largest)
{
    // A rest as long as the largest is still accepted. With a largest of 1000 bytes, 1000 pass and
    // 1001 throw. Before anything whole was read the largest is 0, so then any rest throws.
    if (size > largest)
        throwDamaged();
}

/// Returns what a format or a multiplex has read, and nothing where it has come to the end of the stream.
template <typename Read>
auto readUpToEnd(Read const& read) -> decltype(read())
{
    try {
        return read();
    } catch (Exceptions::NotEnoughData const&) { // The library would take it for the end of the essence.
        return {};
    }
}

/// Hands each frame of a format to the library.
template <typename Format>
class Codec : public EssenceAnalyzer_impl {
public:
    Codec(EssenceAnalyzer& owner, Bytes const& input, std::unique_ptr<Format> format, Rate const& rate)
        : EssenceAnalyzer_impl(owner, input),
          format_(std::move(format))
    {
        editRate_ = rate;
    }

    Format const& format() const { return *format_; }
    /// Tells what of the stream is of no use.
    virtual Notes notes() const
    {
        // restSize_ is set only when the end has been reached, so ask for the notes after the
        // whole stream was read.
        if (restSize_ == 0)
            return {};
        return {"The essence ends with " + std::to_string(restSize_) +
                " bytes that are no whole frame. They were left out."};
    }
    Types::UniversalLabel getUniversalLabel() const override { return format_->containerLabel(wrappingScheme()); }
    bool isCBE() const override { return format_->frameSize() > 0; }
    int boundedEditUnitSize() const override { return hostBoundedSizeOr(format_->frameSize()); }
    Utils::TimeCode currentTimeCode() const override { return frame_.timecode; }

protected:
    /// Returns false at the end.
    bool readFrame(DataIO::SyncResult& passedOver, Frame& frame)
    {
        // The format moves the reader, so the start is kept to measure the rest. From 1000, with 8
        // bytes of padding and a stream that ends at 1500, the rest is 492 bytes.
        std::uint64_t const start = reader().absoluteOffset();
        bool const isWhole = readUpToEnd([&] { return format_->readFrame(reader(), frame); });
        std::uint64_t const paddingSize = frame.padding.size();
        // This stands before the test for the end, so that damage in front of a missing frame is
        // also noticed.
        if (!isPadding(frame.padding))
            throwDamaged();
        passedOver.skipped.push_back(frame.padding);
        if (!isWhole) {
            reader().skip(std::numeric_limits<std::uint64_t>::max());
            restSize_ = reader().absoluteOffset() - start - paddingSize;
            checkRest(restSize_, largestFrame_);
            return false;
        }
        // largestFrame_ is 0 until the first frame has been taken, which therefore sets the format
        // and is compared with nothing.
        if (largestFrame_ > 0 && frame.format != firstFormat_)
            throw std::runtime_error("The format changes within the stream, and an MXF file has only one.");
        firstFormat_ = frame.format;
        if (frame.rate > 0)
            editRate_ = frame.rate;
        largestFrame_ = std::max<std::uint64_t>(largestFrame_, frame.data.size());
        return true;
    }

    // The library calls these in turn for each frame.
    bool synchronize(unsigned long long, DataIO::SyncResult& passedOver) override
    {
        // The frame goes to a local first, so that at the end frame_ keeps the last one and its
        // timecode.
        Frame frame;
        if (!readFrame(passedOver, frame))
            return false;
        frame_ = std::move(frame);
        return true;
    }
    std::unique_ptr<DataIO::Slice> readHeader() override { return nullptr; }
    bool decodeHeader(DataIO::Slice const&) override { return true; }
    void readBody(DataIO::Chain& body) override { body.push_back(frame_.data); }
    bool validateBody(DataIO::Chain const&) override { return true; }
    Utils::TimeCode decodeTimecode(DataIO::Slice const&, DataIO::Chain const&) override { return frame_.timecode; }

    std::unique_ptr<MetadataBuilder> makeCollector(MetadataBuilder::Setup const& setup) override
    {
        return std::make_unique<Collector>(setup);
    }
    void updateMetadata(DataIO::Chain const&) override
    {
        if (auto* const track = collector<Collector>())
            track->receive(*format_, editRate_, getUniversalLabel());
    }

    Frame frame_;

private:
    std::unique_ptr<Format> const format_;
    std::string firstFormat_;
    std::uint64_t largestFrame_ = 0;
    std::uint64_t restSize_ = 0;
};

/// Reads ahead, since the index tells of each stored position which picture is shown there.
class PredictedCodec : public Codec<OwnPictures> {
public:
    using Codec::Codec;

    bool containsTemporalDependencies() const override { return true; } // Else the index would not get the flags.
    bool canDetermineTemporalOffset() const override { return true; }
    Notes notes() const override
    {
        Notes notes = Codec::notes();
        if (undecodable_ > 0)
            notes.push_back(std::to_string(undecodable_) +
                            " pictures cannot be decoded, since their recording begins with an open GOP.");
        return notes;
    }

private:
    static constexpr std::size_t LONGEST_REORDERING = 16; // HEVC allows no more.

    // Fills the queue up to 17 frames, which are the one to hand out and the 16 behind it. The
    // picture shown at this position is then among those read, as long as the reordering keeps to
    // that limit. Once the input has ended, the queue is emptied frame by frame.
    bool synchronize(unsigned long long, DataIO::SyncResult& passedOver) override
    {
        while (!inputEnded_ && queue_.size() <= LONGEST_REORDERING) {
            Frame frame;
            // After the end readFrame must not be called again, since it would measure a rest of 0
            // and the note about left out bytes would be lost.
            inputEnded_ = !readFrame(passedOver, frame);
            if (!inputEnded_)
                enqueue(std::move(frame));
        }
        if (queue_.empty())
            return false;
        frame_ = std::move(queue_.front());
        queue_.pop_front();
        return true;
    }

    void enqueue(Frame frame)
    {
        // The display numbers also begin anew at an OPEN_I where another recording was joined.
        if (frame.type == Frame::CLOSED_I || (frame.type == Frame::OPEN_I && frame.displayNumber <= highest_)) {
            ++sequence_;
            // The maximum starts anew here, or a joined recording with small numbers would make
            // the next OPEN_I look like another join.
            highest_ = frame.displayNumber;
            // Pictures shown before such an OPEN_I need one that is not there. If it has the
            // number 8, those with 6 and 7 count as undecodable. Behind a CLOSED_I none does.
            firstDecodable_ = frame.type == Frame::OPEN_I ? frame.displayNumber : std::numeric_limits<int>::min();
        }
        undecodable_ += frame.displayNumber < firstDecodable_;
        highest_ = std::max(highest_, frame.displayNumber);
        notShown_.emplace(sequence_, frame.displayNumber, stored_++);
        queue_.push_back(std::move(frame));
    }

    // The set is sorted by display order, so its first entry is the picture shown at this
    // position, and the offset leads from here to where it is stored. Stored as I0 P2 B1, the
    // pictures have the positions 0, 1 and 2, and the offsets are 0, 2 - 1 = 1 and 1 - 2 = -1.
    // Each call uses up one entry, so there must be just one call for each frame handed out.
    signed char editUnitTemporalOffset() override
    {
        auto const shownHere = notShown_.begin();
        long long const offset = std::get<2>(*shownHere) - handedOut_++;
        notShown_.erase(shownHere);
        return Templates::safeCast<signed char, Exceptions::InvalidValue>(offset); // Only wrong numbers throw.
    }

    void setEditUnitParams(signed char&, unsigned char& flags) override
    {
        switch (frame_.type) {
        case Frame::CLOSED_I:
            flags = IndexFlags::RANDOM_ACCESS;
            break;
        // The pictures shown before it need an earlier one, so it is not marked for random access.
        case Frame::OPEN_I:
            flags = 0;
            break;
        case Frame::P:
            flags = IndexFlags::FORWARD_PREDICTION;
            break;
        default:
            flags = IndexFlags::PREDICTION;
        }
    }

    std::deque<Frame> queue_;
    bool inputEnded_ = false;
    std::set<std::tuple<long long, int, long long>> notShown_; // sequence, display number and stored position
    int highest_ = std::numeric_limits<int>::max();            // The first picture always begins a sequence.
    int firstDecodable_ = 0;
    long long undecodable_ = 0;
    long long sequence_ = 0;
    long long stored_ = 0;
    long long handedOut_ = 0;
};

/// Frames of sound seldom last as long as a picture. So the track takes the edit rate of the pictures, and the index
/// tells where in an edit unit a frame begins.
class SoundCodec : public Codec<OwnSound> {
public:
    using Codec::Codec;

    using Codec::editRate;
    void editRate(Rate const& rate) override { editRate_ = rate; }
    bool requiresPosTable() const override { return true; }

private:
    Rate calculateEditUnitDuration(DataIO::Chain const&) override
    {
        // A frame lasts its samples divided by the rate. With 1024 samples at 48000 this is about
        // 21.3 ms, while a picture at 25 per second lasts 40 ms.
        return {format().samplesOfAFrame(), format().samplingRate()};
    }
};

/// What both kinds of analyzers have in common.
template <typename Kind, typename Format, unsigned char ITEM_TYPE>
class FrameAnalyzer : public AnalyzerFacade<Kind>, public Noting {
public:
    template <typename ItsCodec>
    FrameAnalyzer(std::in_place_type_t<ItsCodec> codec, Bytes const& input, std::unique_ptr<Format> format,
        Rate const& rate, unsigned char scheme)
        : AnalyzerFacade<Kind>(codec, input, std::move(format), rate)
    {
        this->impl().wrappingScheme(scheme);
    }

    unsigned char itemTypeIdentifier() const override { return ITEM_TYPE; }
    unsigned char essenceElementType() const override { return codec().format().elementType(codec().wrappingScheme()); }

    Notes notes(Seconds const&) const override { return codec().notes(); }

protected:
    // The codec may be a PredictedCodec or a SoundCodec, seen here as its base. Virtual methods
    // such as notes still reach the derived one.
    Codec<Format> const& codec() const { return this->template impl<Codec<Format>>(); }
};

using PictureFrameAnalyzer = FrameAnalyzer<PictureAnalyzer, OwnPictures, 0x15>;

class SoundFrameAnalyzer : public FrameAnalyzer<SoundAnalyzer, OwnSound, 0x16> {
public:
    using FrameAnalyzer::FrameAnalyzer;

    Rate audioSamplingRate() const override { return codec().format().samplingRate(); }
    void groupEditUnits(unsigned int) override {}
};

} // namespace

Analyzer analyzerOf(std::unique_ptr<OwnPictures> format, Bytes const& essence, Rate const& rate, unsigned char scheme)
{
    // The lambda holds a reference and moves the format only when called. So arePredicted can
    // still be asked below, and make may run only once.
    auto const make = [&](auto codec) {
        return Analyzer(new PictureFrameAnalyzer(codec, essence, std::move(format), rate, scheme));
    };
    return format->arePredicted() ? make(std::in_place_type<PredictedCodec>)
                                  : make(std::in_place_type<Codec<OwnPictures>>);
}

Analyzer analyzerOf(std::unique_ptr<OwnSound> format, Bytes const& essence, Rate const& rate, unsigned char scheme)
{
    return Analyzer(new SoundFrameAnalyzer(std::in_place_type<SoundCodec>, essence, std::move(format), rate, scheme));
}

bool findStart(
    DataIO::SliceReader& input, std::uint32_t startWord, std::uint32_t mask, Frame& frame, std::uint64_t maximumPadding)
{
    DataIO::SyncResult passedOver;
    bool const isFound = DataIO::SyncWordFinder(input, startWord, mask).find(maximumPadding, passedOver);
    // A start word that is not found means damage only if at least four bytes remain. With three
    // left no word fits, and this is the end.
    if (!isPadding(passedOver.skipped) || (!isFound && input.hasData(sizeof startWord)))
        throwDamaged();
    frame.padding.push_back(passedOver.skipped);
    return isFound;
}

// A multiplex

namespace {

class Demultiplexer : public Demultiplexer_impl {
public:
    Demultiplexer(Bytes const& input, ReadPacketHeader readHeader)
        : Demultiplexer_impl(input, 0),
          readHeader_(std::move(readHeader))
    {
    }

    // Reads packets until the wanted stream has its data or the input ends. Payloads of other
    // streams on the way go to their own outputs. Where no whole header is left, the rest is
    // skipped, which also ends the loop.
    void readItem(unsigned int item, long long) override
    {
        while (isWaiting(item) && reader().hasData())
            if (auto const header = readUpToEnd([&] { return readHeader_(reader()); }))
                readPacket(*header);
            else
                checkRest(reader().skip(std::numeric_limits<std::uint64_t>::max()), largestPacket_);
    }

private:
    void readPacket(PacketHeader const& header)
    {
        DataIO::Chain payload;
        reader().read(header.size, payload);
        // A cut payload is checked before it can raise the maximum, or it would always pass. If
        // the largest so far has 2000 bytes, a packet that announces 5000 passes with 1500 and
        // throws with 3000. What passes is still pushed to its stream.
        if (payload.size() < header.size)
            checkRest(payload.size(), largestPacket_);
        largestPacket_ = std::max<std::uint64_t>(largestPacket_, payload.size());
        if (ItemOutput* const output = findOutput(header.stream)) // This is null for a stream that nobody reads.
            output->push_data(payload);
    }

    ReadPacketHeader const readHeader_;
    std::uint64_t largestPacket_ = 0;
};

} // namespace

std::vector<Bytes> streamsOf(
    Bytes const& multiplex, std::vector<unsigned int> const& streams, ReadPacketHeader const& readHeader)
{
    Templates::SharedPtr<Demultiplexer_impl> const demultiplexer(new Demultiplexer(multiplex, readHeader));
    // readPacket drops payloads without an output, so a stream that was asked for after the
    // reading began would lack its first packets.
    std::vector<Bytes> outputs; // All are made before one is read.
    for (unsigned int const stream : streams)
        outputs.push_back(demultiplexer->shareItemOutput(stream, demultiplexer));
    return outputs;
}

} // namespace Jobs
