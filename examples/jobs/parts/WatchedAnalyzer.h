#pragma once

#include "Common.h"
#include "PictureOrder.h"

#include <Quorvel/GenericContainer/EssenceAnalyzer.h>

#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace Jobs {

/// A stream or an analyzer that knows more of the essence than others can see, such as the pictures that a capture has
/// lost, derives from this too.
class Noting {
public:
    virtual ~Noting() = default;
    /// Is called when the essence has ended, which then lasts so long. It throws where the essence makes no right file.
    virtual Notes notes(Seconds const& essenceSeconds) const = 0;
};

/// Hands on the edit units of an analyzer and keeps account of them, so that a job knows whether all essence has
/// arrived. Sound and data that end early can be filled up to the end of others.
class WatchedAnalyzer final : public Quorvel::GenericContainer::EssenceAnalyzer {
public:
    /// `stream` is what the analyzer reads, if that has nothing but essence. It tells whether some was left out.
    explicit WatchedAnalyzer(Analyzer analyzer, Bytes stream = nullptr);

    /// Lets silence or empty elements follow the essence, until all of the other analyzers have ended.
    void fillUpTo(std::vector<WatchedAnalyzer*> others) { others_ = std::move(others); }
    /// Nothing follows compressed sound, which would have to be encoded.
    bool canBeFilled() const { return sampleFrameSize_ > 0 || isANCOrVBI(); }

    /// Puts silence or empty elements in the edit units of the container for which this returns true.
    void pauseWhere(std::function<bool(long long editUnit)> isPause) { isPause_ = std::move(isPause); }

    /// Does what SoundAnalyzer::groupEditUnits does, also for the silence.
    void groupEditUnits(unsigned int count);
    /// Says when the sound was recorded, in seconds from midnight.
    void timeOfDay(std::optional<Seconds> const& time) { timeOfDay_ = time; }
    std::optional<Seconds> const& timeOfDay() const { return timeOfDay_; }

    /// Lets the notes tell where pictures of this kind of `analyzerOf` are missing.
    void checkOrder(std::wstring const& kind) { order_.emplace(kind); }

    EssenceAnalyzer& original() const { return *analyzer_; }
    /// Returns how long the essence is that the analyzer has handed out, without what was filled up.
    Seconds essenceSeconds() const { return essenceSeconds_; }
    /// The analyzer had further edit units when the file ended.
    bool hadMore() const { return hadMore_; }
    /// An exception has come out of the analyzer.
    bool hasFailed() const { return hasFailed_; }
    /// Reads the stream to its end, and returns how many of its bytes have come into no edit unit.
    std::uint64_t unusedBytes();
    /// Is called when the essence has ended. Throws when more than a part of an edit unit follows, since the stream is
    /// damaged then. `name` is that of the track.
    Notes checkEnd(std::string const& name);
    /// Is called when the essence has ended. Returns what the analyzer and its stream have to tell, if they are
    /// `Noting`.
    Notes notes();
    /// Tells where the timecode of the essence first jumps, for a file whose own timecode does not.
    Notes timecodeNotes() const;

    bool nextEditUnit(Quorvel::GenericContainer::EditUnit& unit) override;
    bool done() override;
    bool finalize() override;
    bool setMetadata(Quorvel::Metadata::PartitionMetadata& metadata,
        Quorvel::Metadata::Structural::SourcePackage* package, unsigned int trackNumber, unsigned int trackID) override;

    // The original does all else.
    void editRate(Rate const& rate) override { analyzer_->editRate(rate); }
    Rate editRate() const override { return analyzer_->editRate(); }
    void maximumToSkip(unsigned long long byteCount) override { analyzer_->maximumToSkip(byteCount); }
    unsigned long long maximumToSkip() const override { return analyzer_->maximumToSkip(); }
    bool preload() override { return analyzer_->preload(); }
    Quorvel::Types::UniversalLabel universalLabel() const override { return analyzer_->universalLabel(); }
    bool isCBE() const override { return analyzer_->isCBE(); }
    int boundedEditUnitSize() const override { return analyzer_->boundedEditUnitSize(); }
    void boundedEditUnitSize(int size) override { analyzer_->boundedEditUnitSize(size); }
    bool containsTemporalDependencies() const override { return analyzer_->containsTemporalDependencies(); }
    Quorvel::Utils::TimeCode currentTimeCode() const override { return analyzer_->currentTimeCode(); }
    unsigned char itemTypeIdentifier() const override { return analyzer_->itemTypeIdentifier(); }
    unsigned char essenceElementType() const override { return analyzer_->essenceElementType(); }
    unsigned int requiredKAGSize() const override { return analyzer_->requiredKAGSize(); }
    EssenceAnalyzerType essenceAnalyzerType() override { return analyzer_->essenceAnalyzerType(); }
    Quorvel::KLV::Key proposeKey(Quorvel::KLV::Key const& key) override { return analyzer_->proposeKey(key); }
    void setDuration(Rate const& seconds) override { analyzer_->setDuration(seconds); }
    Rate getDuration() const override { return analyzer_->getDuration(); }
    void setPreChargeDuration(Rate const& seconds) override { analyzer_->setPreChargeDuration(seconds); }
    Rate getPreChargeDuration() const override { return analyzer_->getPreChargeDuration(); }
    unsigned char essenceElementCount(unsigned char count) override { return analyzer_->essenceElementCount(count); }
    void validate(bool validate) override { analyzer_->validate(validate); }
    bool validate() const override { return analyzer_->validate(); }
    unsigned char desiredBERSize() const override { return analyzer_->desiredBERSize(); }
    bool requiresPosTable() const override { return analyzer_->requiresPosTable(); }

private:
    template <typename Operation>
    bool watch(Operation operation);
    bool isToBeFilled();
    bool isANCOrVBI() const;
    void followTimecode(Quorvel::Utils::TimeCode const& timecode);
    Seconds samplingRate() const;
    long long editUnit() const;
    Seconds durationToFill() const;
    void cutToWholeSamples(Quorvel::GenericContainer::EditUnit& unit, std::uint64_t offset) const;
    void fill(Quorvel::GenericContainer::EditUnit& unit);

    Analyzer const analyzer_;
    Bytes const stream_;
    std::vector<WatchedAnalyzer*> others_;
    std::function<bool(long long)> isPause_;
    std::optional<PictureOrder> order_;
    std::uint64_t bytes_ = 0;
    std::uint64_t largestEditUnit_ = 0;
    std::uint64_t sampleFrameSize_ = 0; // of PCM
    Seconds seconds_;
    Seconds essenceSeconds_;
    Quorvel::Metadata::Structural::SourcePackage const* package_ = nullptr;
    Quorvel::Metadata::Structural::FileDescriptor const* descriptor_ = nullptr;
    bool hadMore_ = false;
    bool hasFailed_ = false;
    unsigned int editUnitsInGroup_ = 1;
    std::optional<Seconds> timeOfDay_;
    Quorvel::Utils::TimeCode firstTimecode_;
    std::optional<Seconds> timecodeJump_;
};

/// Returns the analyzer that a WatchedAnalyzer stands for, or else the analyzer itself.
Quorvel::GenericContainer::EssenceAnalyzer& originalOf(Quorvel::GenericContainer::EssenceAnalyzer& analyzer);

/// Tells whether an analyzer has pictures, alone or together with sound.
bool hasPictures(Quorvel::GenericContainer::EssenceAnalyzer& analyzer);

/// Reads the first picture, which tells the rate. Throws when it cannot be read.
void preloadPictures(Quorvel::GenericContainer::EssenceAnalyzer& analyzer);

} // namespace Jobs
