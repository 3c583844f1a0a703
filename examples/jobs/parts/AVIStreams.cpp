#include "AVIStreams.h"

#include "PulledSource.h"
#include "Slices.h"
#include "WatchedAnalyzer.h"

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Essence/AVI/AVIReader.h>

#include <stdexcept>
#include <string>
#include <utility>

namespace Jobs {

using namespace Quorvel;

std::vector<AVIHeader> headersOf(Bytes const& file)
{
    constexpr std::uint32_t LIST_HEADER_SIZE = 12, SCALE_OFFSET = 20, READ_SIZE = 16;
    DataIO::SliceReader reader(file);
    reader.skip(LIST_HEADER_SIZE);
    std::vector<AVIHeader> headers;
    while (reader.hasData(LIST_HEADER_SIZE)) {
        std::uint32_t id = 0, size = 0, listType = 0;
        reader.readLittleEndian(id);
        reader.readLittleEndian(size);
        if (id == fourCC("LIST")) {
            reader.readLittleEndian(listType);
            if (listType == fourCC("movi"))
                break;
            continue; // The chunks within it come next.
        }
        if (id == fourCC("strh") && size >= SCALE_OFFSET + READ_SIZE) {
            AVIHeader& header = headers.emplace_back();
            reader.skip(SCALE_OFFSET);
            for (std::uint32_t* const field : {&header.scale, &header.rate, &header.start, &header.length})
                reader.readLittleEndian(*field);
            size -= SCALE_OFFSET + READ_SIZE;
        }
        reader.skip(std::uint64_t{size} + size % 2);
    }
    return headers;
}

namespace {

class AVIStream : public PulledSource, public Noting {
public:
    AVIStream(Bytes const& file, AVIHeader header) : header_(std::move(header)), file_(file), avi_(file_)
    {
        avi_.initialize();
    }

    Notes notes(Seconds const& /*essenceSeconds*/) const override { return header_.notes; }

protected:
    /// Takes the next chunk of the stream, which is empty where the capture has lost a picture.
    virtual void take(DataIO::Chain& chunk) { writeAll(chunk, *this); }

    AVIHeader const header_;

private:
    void makePiece() override
    {
        std::uint64_t const start = file_.absoluteOffset();
        std::uint32_t const next = nextChunk();
        std::uint32_t id = 0;
        DataIO::Chain payload;
        try {
            // The reader also answers false behind a "JUNK" chunk between two RIFF lists, where the file goes on.
            if (!avi_.read(id, payload) && file_.absoluteOffset() == start)
                return close();
        } catch (Exceptions::NotEnoughData const&) {
            return close(); // All essence comes before a header that is cut.
        }
        bool const isEmptyChunk = file_.absoluteOffset() == start + CHUNK_HEADER_SIZE;
        if (isOfStream(isEmptyChunk ? next : id))
            take(payload);
    }

    /// Returns the id of the next chunk without taking it.
    std::uint32_t nextChunk()
    {
        auto const start = peek(file_, sizeof(std::uint32_t));
        return start->size() < sizeof(std::uint32_t) ? 0 : ByteCoders::loadLittleEndian<std::uint32_t>(start->data());
    }

    /// Among the chunks of a stream there may be an index, such as "01ix", and changes of its palette, such as "00pc".
    bool isOfStream(std::uint32_t chunk) const
    {
        std::uint32_t const kind = chunk >> 16;
        return (chunk & 0xFFFF) == header_.streamWord && kind != (fourCC("..ix") >> 16) &&
               kind != (fourCC("..pc") >> 16);
    }

    static constexpr std::uint32_t CHUNK_HEADER_SIZE = 8;

    DataIO::SliceReader file_;
    Essence::AVI::AVIReader avi_;
};

class AVIPictures : public AVIStream {
public:
    AVIPictures(Bytes const& file, AVIHeader const& header, bool repeatsLost)
        : AVIStream(file, header),
          repeatsLost_(repeatsLost)
    {
    }

    Notes notes(Seconds const& essenceSeconds) const override
    {
        Notes notes = AVIStream::notes(essenceSeconds);
        if (!repeatsLost_)
            notes.append(compareTimes(essenceSeconds));
        else if (emptyChunks_ > 0)
            notes.push_back("The capture has lost " + std::to_string(emptyChunks_) +
                            " pictures. The ones before them are shown again.");
        if (pictures_ + emptyChunks_ < header_.length)
            notes.push_back("The AVI file was cut short: " + std::to_string(pictures_ + emptyChunks_) + " of " +
                            std::to_string(header_.length) + " pictures are left.");
        return notes;
    }

private:
    void take(DataIO::Chain& chunk) override
    {
        ++(chunk.empty() ? emptyChunks_ : pictures_);
        if (pictures_ == 1)
            emptyChunksAtStart_ = emptyChunks_;
        if (!chunk.empty())
            picture_ = std::move(chunk);
        std::uint32_t const due = pictures_ + (repeatsLost_ ? emptyChunks_ : 0);
        for (; pictures_ > 0 && written_ < due; ++written_) {
            DataIO::Chain copy = picture_.clone();
            writeAll(copy, *this);
        }
    }

    /// Pictures that need others cannot be shown again, so nothing can make up for lost ones.
    Notes compareTimes(Seconds const& essenceSeconds) const
    {
        constexpr std::uint32_t MOST_B_PICTURES = 4;
        Seconds const frame = 1 / Seconds(header_.unitsPerSecond());
        // Encoders with B pictures leave some chunks behind the first picture empty, which stand for none.
        std::uint32_t const delay = emptyChunksAtStart_ <= MOST_B_PICTURES ? emptyChunksAtStart_ : 0;
        Seconds const expected = Seconds(pictures_ + emptyChunks_ - delay) * frame;
        Seconds const tolerance = frame * Seconds(3, 4) + expected * Seconds(1, 50'000); // Some files round their rate.
        if (expected - essenceSeconds > tolerance || essenceSeconds - expected > tolerance + frame)
            throw std::runtime_error("The AVI file lasts " + inSeconds(expected) + ", but its pictures last " +
                                     inSeconds(essenceSeconds) +
                                     ", so the sound would not fit. The capture may have lost some. Encode it anew.");
        Seconds const gap = Seconds(delay) * frame;
        if (expected + gap - essenceSeconds <= tolerance)
            return {};
        return {"The AVI file shows its first picture for " + inSeconds(gap) +
                " more, as encoders with B pictures write it. If pictures were lost there, the sound is late."};
    }

    bool const repeatsLost_;
    DataIO::Chain picture_; // the last one
    std::uint32_t pictures_ = 0;
    std::uint32_t written_ = 0;
    std::uint32_t emptyChunks_ = 0;
    std::uint32_t emptyChunksAtStart_ = 0; // before the second picture
};

} // namespace

Bytes openAVIStream(Bytes const& file, AVIHeader const& header) { return Bytes(new AVIStream(file, header)); }

Bytes openAVIPictures(Bytes const& file, AVIHeader const& header, bool repeatsLost)
{
    return Bytes(new AVIPictures(file, header, repeatsLost));
}

} // namespace Jobs
