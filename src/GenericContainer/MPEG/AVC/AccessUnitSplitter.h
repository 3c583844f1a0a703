#pragma once

#include "AVCCodedPictureData.h"
#include "NalUnitScanner.h"

#include <optional>

namespace Quorvel::GenericContainer::MPEG::AVC {

/// The bytes of one edit unit and what its headers say.
struct AccessUnit {
    DataIO::Chain bytes;
    AVCCodedPictureData picture;
};

/// These are the options of the analyzer that concern the splitting.
struct SplitOptions {
    bool processParameterSetsOnce = false;
    bool checkForParameterSetsPresenceAtIFrames = false;
    /// So many bytes from the beginning of each frame are taken to belong to it, and are not searched.
    std::uint64_t jumpSize = 0;
};

/// Cuts a byte stream into access units (H.264 clause 7.4.1.2.3), and joins two fields that directly follow each other.
/// After `synchronize`, its user calls `readHeader` and `readBody` in turn. Both throw InvalidFormat for a damaged
/// stream, and the splitter must not be used after that.
class AccessUnitSplitter {
public:
    /// The reader must outlive the splitter.
    explicit AccessUnitSplitter(AVCBitSliceReader& reader) : scanner_(reader) {}

    /// Goes to the first access unit that can be decoded, which at most `maximumToSkip` bytes may precede. They are
    /// moved to `skipped`. Returns false when there is no such unit.
    bool synchronize(std::uint64_t maximumToSkip, DataIO::Chain& skipped);
    /// Reads the next access unit as far as the header of its first slice. Returns nothing when the stream ends before.
    std::optional<AccessUnit> readHeader(SplitOptions const& options);
    /// Reads the rest of the unit that `readHeader` has returned last.
    void readBody(AccessUnit& unit, SplitOptions const& options);

    ParameterSets const& parameterSets() const { return *parameterSets_; }

private:
    void advance(std::uint64_t limit, DataIO::Chain& out);
    void readNonSlice(AccessUnit& unit, SplitOptions const& options);
    void readSEI(AVCCodedPictureData& picture);
    template <typename Set, typename Map>
    void readParameterSet(Map ParameterSets::*sets, UE8 Set::*id, DataIO::Chain& out);
    AVCCodedUnitData readSliceHeader();
    void beginPicture(AVCCodedPictureData& picture, SplitOptions const& options);
    bool opensNextAccessUnit(AVCCodedPictureData& picture);

    NalUnitScanner scanner_;
    /// Pictures share this object, so it is copied before it is changed while one of them has it.
    std::shared_ptr<ParameterSets> parameterSets_ = std::make_shared<ParameterSets>();
    /// This is the delimiter that `synchronize` had to pass to see what follows it.
    DataIO::Chain openingDelimiter_;
    /// This is set when the current NAL unit is a slice whose header has been read.
    AVCCodedUnitData nextSlice_;
    /// This is set when the last unit was a field whose partner may still come.
    AVCCodedUnitData unpairedField_;
    /// These are the SEI of the last unit, which stand in for those that processParameterSetsOnce leaves unread.
    decltype(AVCCodedPictureData::seiMessages) lastSEI_;
    bool firstUnit_ = true;
};

} // namespace Quorvel::GenericContainer::MPEG::AVC
