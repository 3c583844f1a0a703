#pragma once

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/DataIO/SyncWordFinder.h>
#include <Quorvel/GenericContainer/EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MetadataBuilder.h>

#include <cstdint>
#include <memory>

namespace Quorvel::GenericContainer {

/// The state machine behind an analyzer. It owns the reader of the input, the common settings, one edit unit of
/// look-ahead and the metadata collector. A codec derives from it and supplies the hooks, as in
/// `examples/jobs/AddingACodec.cpp`.
///
/// An edit unit consists of one or more blocks, and a block of a header and a body. NotEnoughData from a hook that
/// reads a block ends the essence quietly, as does a header or a body that its hook rejects. Other exceptions pass, and
/// after IOError or one that is not the library's, no further block is read.
class EssenceAnalyzer_impl {
public:
    QUORVEL_CLASS_ALLOCATION;

    enum State : std::uint32_t {
        /// Nothing has been read yet.
        STATE_UNKNOWN,
        /// The essence has ended, or has stopped being decodable.
        STATE_INVALID,
        /// One edit unit has been read ahead.
        STATE_CACHED,
        STATE_STREAMING,
        STATE_FINALIZED,
    };

    EssenceAnalyzer_impl(EssenceAnalyzer& owner, Templates::SharedPtr<DataIO::SliceSource> input);
    /// Reads from the caller's reader, which must outlive this object.
    EssenceAnalyzer_impl(EssenceAnalyzer& owner, DataIO::SliceReader& reader);
    EssenceAnalyzer_impl(EssenceAnalyzer_impl const&) = delete;
    EssenceAnalyzer_impl& operator=(EssenceAnalyzer_impl const&) = delete;
    virtual ~EssenceAnalyzer_impl();

    // The facade forwards to these; EssenceAnalyzer describes them.

    virtual bool preload();
    /// Throws InvalidStructure when the package has a descriptor that is no multiple descriptor.
    bool setMetadata(Metadata::PartitionMetadata& metadata, Metadata::Structural::SourcePackage* package,
        unsigned int trackNumber, unsigned int trackID);
    bool nextEditUnit(EditUnit& unit);
    virtual bool done();
    bool finalize();

    virtual Types::UniversalLabel getUniversalLabel() const = 0;
    virtual bool isCBE() const = 0;
    virtual int boundedEditUnitSize() const = 0;
    virtual void setBoundedEditUnitSize(int size) { boundedEditUnitSize_ = size; }
    /// Is true for essence that is predicted from other edit units. Otherwise the index takes neither prediction flags
    /// nor offsets from the codec.
    virtual bool containsTemporalDependencies() const { return false; }
    virtual Utils::TimeCode currentTimeCode() const { return {}; }
    virtual unsigned char desiredBERSize() const { return 4; }
    virtual bool requiresPosTable() const { return false; }

    virtual Templates::Rational<int> editRate() const { return editRate_; }
    /// Ignores the rate. A codec that takes its rate from the container overrides this with `acceptEditRate`.
    virtual void editRate(Templates::Rational<int> const& /*rate*/) {}
    virtual void setDuration(Templates::Rational<int> const& seconds) { duration_ = seconds; }
    virtual Templates::Rational<int> getDuration() const { return duration_; }
    void setPreChargeDuration(Templates::Rational<int> const& seconds) { preChargeDuration_ = seconds; }
    virtual Templates::Rational<int> getPreChargeDuration() const { return preChargeDuration_; }
    virtual unsigned long long maximumToSkip() const { return maximumToSkip_; }
    virtual void maximumToSkip(unsigned long long byteCount) { maximumToSkip_ = byteCount; }
    /// The wrapping scheme is the byte of the essence container label that names the wrapping.
    virtual unsigned char wrappingScheme() const { return wrappingScheme_; }
    virtual void wrappingScheme(unsigned char scheme) { wrappingScheme_ = scheme; }
    virtual void validate(bool validate) { validate_ = validate; }
    virtual bool validate() const { return validate_; }

    State state() const { return state_; }

protected:
    // These hooks read one block, in this order.

    /// Moves the reader to the start of the next block, passing over at most `maxSkip` bytes, which go into `result`.
    /// That is `maximumToSkip`, which is 0 unless it has been set. Returns false when there is no such start.
    virtual bool synchronize(unsigned long long maxSkip, DataIO::SyncResult& result) = 0;
    /// Returns the first bytes of the block in one piece. Null stands for an empty header.
    virtual std::unique_ptr<DataIO::Slice> readHeader() = 0;
    virtual bool decodeHeader(DataIO::Slice const& header) = 0;
    /// Appends the rest of the block to the empty chain. `reader().readAligned(size)` ends the essence where bytes are
    /// missing; `reader().read(size, body)` only appends fewer.
    virtual void readBody(DataIO::Chain& body) = 0;
    /// Judges the whole block, header and body.
    virtual bool validateBody(DataIO::Chain const& block) = 0;
    /// Gives the index flags, which are RANDOM_ACCESS at first. Those of the last block count for the edit unit.
    virtual void setEditUnitParams(signed char& /*temporalReference*/, unsigned char& /*flags*/) {}
    virtual bool canDetermineTemporalOffset() const { return false; }
    /// Returns how many edit units later the picture is stored that is shown at the stored position of this one. That
    /// is rarely known without reading ahead.
    virtual signed char editUnitTemporalOffset();
    virtual bool canDetermineKeyFrameOffset() const { return false; }
    virtual signed char editUnitKeyFrameOffset();
    /// Tells whether the block just read is the last one of its edit unit.
    virtual bool frameComplete() { return true; }

    // These hooks see each whole edit unit.

    /// Returns the duration in seconds; by default one period of the edit rate, or 0 while there is no rate.
    virtual Templates::Rational<int> calculateEditUnitDuration(DataIO::Chain const& unit);
    /// `first` is the first slice of the unit. It holds the whole header, and may be longer.
    virtual Utils::TimeCode decodeTimecode(DataIO::Slice const& first, DataIO::Chain const& unit);
    /// Shows the unit to the collector, once and before the next unit is read. There may be no collector.
    virtual void updateMetadata(DataIO::Chain const& unit) = 0;

    // These hooks are the life of the collector.

    /// Makes the codec's collector. The default makes none.
    virtual std::unique_ptr<MetadataBuilder> makeCollector(MetadataBuilder::Setup const& setup);
    /// Keeps what `makeCollector` makes. Returns false when there is a collector already, or still none.
    virtual bool setMetadataImpl(Metadata::PartitionMetadata& metadata, Metadata::Structural::SourcePackage* package,
        Metadata::Structural::MultipleDescriptor* multipleDescriptor, unsigned int trackNumber, unsigned int trackID);
    /// Finishes and drops the collector. Returns false when there is none.
    virtual bool doFinalize();

    // These are the steps of the state machine, for the codecs that must replace or repeat one.

    /// Reads one block through the hooks above, and tells whether there was one.
    virtual bool nextBlock(unsigned long long maxSkip, EditUnit& block);
    /// Reads blocks into `unit` until the frame is complete. The unit gets no duration and no timecode from this.
    bool getNextEditUnit(unsigned long long maxSkip, EditUnit& unit);
    /// Reads one edit unit ahead unless one is cached. With `describe` the collector sees it at once.
    virtual bool fillCache(unsigned long long maxSkip, bool describe);
    /// Hands out the cached edit unit.
    virtual void reliquishCache(EditUnit& unit);

    // The hooks may use what follows.

    DataIO::SliceReader& reader() const { return *reader_; }
    /// Makes `reader()` return another reader, which the derived class keeps alive.
    void useReader(DataIO::SliceReader& reader) { reader_ = &reader; }
    EssenceAnalyzer& owner() const { return owner_; }
    /// Returns the package that was given to `setMetadata`, or null.
    Metadata::Structural::SourcePackage* sourcePackage() const { return sourcePackage_; }
    /// Returns what `makeCollector` has made, or null before `setMetadata` and after `finalize`.
    template <typename Collector>
    Collector* collector() const
    {
        return static_cast<Collector*>(collector_.get());
    }

    /// Shows the package's descriptor to the owner. The state machine does so after the first unit and at the end.
    void customizeDescriptor();

    void state(State state) { state_ = state; }
    /// Returns the unit that was read ahead, which is valid only in STATE_CACHED.
    EditUnit const& cachedEditUnit() const { return cache_; }
    /// Takes the cached unit out and returns to STATE_UNKNOWN, so that the codec can cut its essence anew. In any
    /// state but STATE_CACHED nothing changes, and the result is not valid.
    EditUnit takeBackCachedEditUnit();

    /// Says when an edit rate that is set may still be replaced by another one.
    enum class RateChange { AFTER_THE_END, BEFORE_THE_START_OR_AFTER_THE_END };
    /// Stores the rate. Throws InvalidState with the message when it would replace another rate at the wrong time.
    void acceptEditRate(Templates::Rational<int> const& rate, RateChange allowed,
        char const* message = "Cannot change EditRate after the analyzer starts.");
    /// Returns the bounded size that the host has set if it is positive, and else the codec's own.
    int hostBoundedSizeOr(int ownSize) const { return boundedEditUnitSize_ > 0 ? boundedEditUnitSize_ : ownSize; }

    /// The rate is 0 while it is not known. The codec sets it in `decodeHeader` at the latest, unless the container
    /// does: edit units without a duration all become one.
    Templates::Rational<int> editRate_;
    /// This is the size that the host has set, or -1.
    int boundedEditUnitSize_ = -1;
    /// A codec sets this when it has recognised its input, so that `preload` succeeds even without an edit unit.
    bool inputRecognised_ = false;

private:
    bool readBlock(unsigned long long maxSkip, EditUnit& block);
    bool reject(EditUnit& block);
    void setIndexParameters(IndexParameters& index);
    bool readTimedEditUnit(unsigned long long maxSkip, EditUnit& unit);
    void describeCachedEditUnit();
    void describeEditUnit(DataIO::Chain const& data);

    EssenceAnalyzer& owner_;
    std::unique_ptr<DataIO::SliceReader> ownReader_;
    DataIO::SliceReader* reader_;
    bool inputFailed_ = false;
    State state_ = STATE_UNKNOWN;
    EditUnit cache_;

    std::unique_ptr<MetadataBuilder> collector_;
    Metadata::Structural::SourcePackage* sourcePackage_ = nullptr;
    bool metadataAccepted_ = false;
    bool metadataPending_ = false; // The collector has not yet seen the cached unit.
    bool descriptorCustomized_ = false;

    Templates::Rational<int> duration_ = -1;
    Templates::Rational<int> preChargeDuration_;
    unsigned long long maximumToSkip_ = 0;
    unsigned char wrappingScheme_ = 0;
    bool validate_ = false;
};

} // namespace Quorvel::GenericContainer
