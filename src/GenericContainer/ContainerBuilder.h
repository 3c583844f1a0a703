#pragma once

#include "ContainerData.h"

#include <Quorvel/Types/Factories/UID.h>

#include <array>
#include <set>

namespace Quorvel::GenericContainer {

/// What the multiplexer and the clip wrapper have in common: the analyzers of each kind, their track IDs and precharge,
/// the grid, and the source package. It fills the container data that the worker gets.
class ContainerBuilder {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Element numbers from this one on ask the builder to choose.
    static constexpr unsigned char AUTOMATIC_ELEMENT_NUMBER = 128;
    static constexpr unsigned int DEFAULT_FIRST_TRACK_ID = 256;

    virtual ~ContainerBuilder() = default;

    void kagSize(unsigned int size);
    bool nextBaseTrackID(unsigned int trackID);
    unsigned int nextBaseTrackID() const { return nextTrackID_; }
    TimecodeInfo& timecode() { return data_.timecode; }

protected:
    using Kind = EssenceAnalyzer::EssenceAnalyzerType;
    static constexpr std::size_t KIND_COUNT = 5;
    static constexpr std::array ESSENCE_KINDS{Kind::Compound, Kind::Picture, Kind::Sound, Kind::Data};

    /// An analyzer that has been added.
    struct PreAnalyzerEntry {
        Templates::SharedPtr<EssenceAnalyzer> analyzer;
        Kind kind;
        /// The offset is in seconds, without what has become precharge.
        Templates::Rational<long long> temporalOffset;
        unsigned int trackID;
        unsigned char elementNumber;
        bool pad = false;
    };

    /// Throws InvalidValue for a rate that is not positive.
    ContainerBuilder(ContainerData data, unsigned int firstTrackID, unsigned int trackIDStep);

    /// Converts the offset into precharge, takes a track ID, and checks that the analyzer's item has room for it.
    /// An automatic element number becomes the number of elements that the item has so far, or the next one that is
    /// free.
    PreAnalyzerEntry admit(Templates::SharedPtr<EssenceAnalyzer> analyzer, unsigned char elementNumber,
        Templates::Rational<long long> temporalOffset, bool precharge);
    /// Returns the number, or the next one that no element of the item has.
    unsigned char freeElementNumber(Kind kind, std::size_t number) const;
    /// Appends the entry to its item.
    void append(PreAnalyzerEntry entry);
    std::vector<PreAnalyzerEntry> const& item(Kind kind) const { return items_[kind]; }
    /// Returns the number of analyzers other than the system analyzer.
    std::size_t essenceElementCount() const;
    /// Moves the next base track ID on until it is a free one.
    void skipUsedTrackIDs();

    /// Makes the source package and, for several elements, its multiple descriptor, if there is header metadata. Null
    /// stands for a new UMID of that material type. Throws InvalidState when it is called again.
    void startCommit(Types::UMID32 const* packageUID, Types::Factories::UID::MaterialType materialType);
    /// Returns the material type of the first kind of essence that there is, or that of mixed material if there are
    /// more than `mostKinds` kinds or a compound item.
    Types::Factories::UID::MaterialType materialType(int mostKinds) const;
    /// Sets the analyzer's rate and preloads it. Throws InvalidFormat when the container cannot take its essence.
    void prepareAnalyzer(PreAnalyzerEntry const& added);
    /// Throws AlreadySet when an earlier element has the same track number, as no reader could tell the two apart.
    void takeTrackNumber(PreAnalyzerEntry const& added, std::array<std::uint8_t, 4> const& trackNumber);
    /// Returns the element key with these last four bytes, and lets the analyzer describe the track of that number.
    KLV::Key describeElement(PreAnalyzerEntry const& entry, std::array<std::uint8_t, 4> const& trackNumber);
    /// Appends the element, with a PosTable if it needs one or if its edit units do not start with the packages.
    void appendElement(AnalyzerEntry entry, bool needsPosTable);

    ContainerData data_;

private:
    /// Returns the message for the 129th data analyzer, which the two builders word differently.
    virtual char const* tooManyDataMessage() const = 0;
    Templates::Rational<long long> takePrecharge(
        EssenceAnalyzer& analyzer, Templates::Rational<long long> const& offset) const;
    void createSourcePackage(Types::UMID32 const& packageUID);

    std::array<std::vector<PreAnalyzerEntry>, KIND_COUNT> items_;
    std::set<unsigned int> usedTrackIDs_;
    std::set<std::array<std::uint8_t, 4>> usedTrackNumbers_;
    unsigned int nextTrackID_;
    unsigned int trackIDStep_;
    bool temporalReordering_ = false;
    bool committed_ = false;
};

} // namespace Quorvel::GenericContainer
