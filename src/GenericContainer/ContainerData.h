#pragma once

#include <Quorvel/GenericContainer/EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/Packets.h>
#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Templates/SharedPtr.h>

#include <optional>
#include <vector>

namespace Quorvel::GenericContainer {

/// The host's settings for the timecode track of a container.
struct TimecodeInfo {
    struct DefaultStart {
        /// The default applies even to essence that has a timecode.
        bool overridesEssence;
        unsigned char hours;
        unsigned char minutes;
        unsigned char seconds;
        unsigned char frames;
    };

    std::optional<DefaultStart> defaultStart;
    bool suppressDiscontinuities = false;
    bool generateTrack = true;
    unsigned int trackNumber = 0;
    unsigned int trackID = 0;
};

// These are the types of the two data elements of SMPTE ST 436.
inline constexpr unsigned char VBI_ELEMENT = 0x01;
inline constexpr unsigned char ANC_ELEMENT = 0x02;

/// Tells whether edit units may be smaller than their bound. VBI and ANC data may, though their analyzers count as
/// constant in size once they have a bound.
bool variesInSize(EssenceAnalyzer const& analyzer);

/// One element of the content package. All sizes are in bytes.
struct AnalyzerEntry {
    Templates::SharedPtr<EssenceAnalyzer> analyzer;
    KLV::Key key{KLV::Bytes<KEY_SIZE>().values};
    /// The element takes this much of every content package, with its key, length and fill; 0 means that it varies.
    unsigned int entryByteCount = 0;
    /// This is the size of the element's key and length, and that of the smallest fill item behind it.
    unsigned int entryKLLength = SHORT_KL_SIZE;
    /// The essence starts this many seconds after the first content package does.
    Templates::Rational<long long> temporalOffset{};
    bool hasPosTable = false;
    /// The edit units are whole KLV packets, as those of a system item are.
    bool isWholeKLV = false;
    /// A fill item follows the element, which the extended index segment types list.
    bool hasFill = false;

    // A padded item, or a padded content package, reaches from an element that opens it to one that closes it.
    bool opensItem = false;
    bool closesItem = false;
    /// This is the size to which the element fills the item that it closes.
    unsigned int itemLimit = 0;
};

/// The set-up of one container, which its builder hands to its worker.
struct ContainerData {
    /// The metadata is empty when the host has described the essence itself. The package belongs to the metadata.
    Templates::SharedPtr<Metadata::PartitionMetadata> metadata;
    Metadata::Structural::SourcePackage* sourcePackage;
    Types::UniversalLabel essenceContainer;
    /// This is the number of content packages per second, which is positive.
    Templates::Rational<int> rate;

    unsigned int kagSize = 1;
    /// Every content package is padded to this many bytes, unless it is 0.
    unsigned int paddedSize = 0;
    std::vector<AnalyzerEntry> elements{};
    /// Some element needs index entries, even if all content packages have one size.
    bool extendedTable = false;
    bool multiplexAllEssence = false;

    /// This is the analyzer of one of the elements, or null.
    EssenceAnalyzer* timecodeSource = nullptr;
    TimecodeInfo timecode{};
};

} // namespace Quorvel::GenericContainer
