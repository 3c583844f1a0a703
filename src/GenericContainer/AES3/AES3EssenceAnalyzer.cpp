/*
 * Splits a stream of S331M elements into edit units and gathers what the metadata says about the
 * sound. The header of an element must be decoded before its body is read, since decodeHeader sets
 * the sample count that gives the body its size. The first header also fixes the edit rate, on
 * which the label, the constant size and the size bound depend. The bodies then refine info_ from
 * the channel status or from the sample bits, and the AES3MetadataCollector receives info_ during
 * the run and once more at the end.
 */
#include <Quorvel/GenericContainer/AES3/AES3EssenceAnalyzer.h>

#include <Quorvel/Essence/AES3/S331M/Element.h>
#include <Quorvel/Essence/EditRates.h>
#include <Quorvel/GenericContainer/AES3/AES3MetadataCollector.h>
#include <Quorvel/GenericContainer/AES3/Mapping.h>
#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/D10/Mapping.h>
#include <Quorvel/GenericContainer/EssenceAnalyzer_impl.h>

#include <algorithm>
#include <bit>
#include <string>
#include <utility>

namespace Quorvel::GenericContainer::AES3 {

namespace S331M = Essence::AES3::S331M;
using Templates::Rational;

namespace {

constexpr unsigned char D10_SOUND_ELEMENT = 0x10;

/// An edit rate with the sample counts of its elements.
struct ElementRate {
    Rational<int> editRate;
    std::uint16_t fewestSamples;
    std::uint16_t mostSamples;

    bool varies() const { return fewestSamples != mostSamples; }
};

// The ranges do not overlap, so a sample count names one rate at most: 1600 means 30 and 1602
// means the NTSC frame rate. Elements are compared by the address of their entry, so a rate must
// not be listed twice.
constexpr ElementRate ELEMENT_RATES[]{
    {Essence::EDIT_RATE_24, 2000, 2000},
    {Essence::EDIT_RATE_PAL_FRAME, 1920, 1920},
    {Essence::EDIT_RATE_NTSC_FRAME, 1601, 1602},
    {Essence::EDIT_RATE_30, 1600, 1600},
    {Essence::EDIT_RATE_PAL_FIELD, 960, 960},
    {Essence::EDIT_RATE_NTSC_FIELD, 800, 801},
};

// Returns null for a count outside the table, such as 1700, which decodeHeader takes as the end of
// the essence.
ElementRate const* findRate(std::uint16_t sampleCount)
{
    for (ElementRate const& rate : ELEMENT_RATES) {
        if (sampleCount >= rate.fewestSamples && sampleCount <= rate.mostSamples)
            return &rate;
    }
    return nullptr;
}

/// The word length is estimated from the first words of the elements with these numbers, counted from 0.
constexpr std::uint64_t ESTIMATED_ELEMENTS[]{0, 11, 26, 101, 251, 1001, 2501, 10001};
// Must not exceed the number of words in the smallest element, because estimateWordLength cuts
// this many without looking at the size.
constexpr std::uint64_t ESTIMATED_WORDS = 100;

/// Returns 16, 20 or 24: the bits that the samples of these words use.
std::uint8_t usedWordLength(DataIO::Slice const& words)
{
    std::uint32_t used = 0;
    // ORs the words together, so a bit counts as used when one sample has it set.
    for (std::uint64_t at = 0; at < words.size(); at += S331M::WORD_SIZE)
        used |= ByteCoders::loadLittleEndian<std::uint32_t>(words.data() + at) >> S331M::SAMPLE_SHIFT;
    // Only the lowest eight sample bits decide. If they come to 0x50, the last four are unused and
    // the result is 20; 0x01 gives 24 and 0x00 gives 16. Silence therefore counts as 16.
    if ((used & 0x0F) != 0)
        return 24;
    return (used & 0xF0) != 0 ? 20 : 16;
}

} // namespace

class AES3EssenceAnalyzer::Impl final : public EssenceAnalyzer_impl {
public:
    // The channel status is read only if the word length is not to come from the samples; the
    // first header can still switch that off.
    Impl(EssenceAnalyzer& owner, Templates::SharedPtr<DataIO::SliceSource> source, S356MConstraints constraints,
        bool wordLengthFromSamples)
        : EssenceAnalyzer_impl(owner, std::move(source)),
          constraints_(constraints),
          readsChannelStatus_(!wordLengthFromSamples)
    {
    }

    bool isD10() const { return constraints_ != BITRATE_OTHER_MBPS; }
    AES3Info const& info() const { return info_; }

    using EssenceAnalyzer_impl::wrappingScheme;
    void wrappingScheme(unsigned char scheme) override
    {
        EssenceAnalyzer_impl::wrappingScheme(scheme);
        // Keeps the label in step with the scheme; getUniversalLabel uses it only outside D10.
        aes3Label_ = labelFor(scheme);
    }

    Types::UniversalLabel getUniversalLabel() const override
    {
        QUORVEL_ENFORCE(InvalidState, rate_, "!(editRate_ == 0)",
            "AES3EssenceAnalyser::universalLabel must be called after preload and nextEditUnit.");
        if (!isD10())
            return aes3Label_;
        // Rates with changing sample counts, such as 1601 and 1602, take the format number that
        // follows the one of the constraint.
        auto const format = static_cast<std::uint8_t>(rate_->varies() ? constraints_ + 1 : constraints_);
        return D10::essenceContainerOf(format);
    }
    bool isCBE() const override { return rate_ && !rate_->varies(); }
    int boundedEditUnitSize() const override
    {
        // Uses the larger sample count, so that the bound also holds for the longer elements of a
        // varying rate. Before the first header there is no rate, and 0 is passed on.
        return hostBoundedSizeOr(rate_ ? static_cast<int>(S331M::elementSize(rate_->mostSamples)) : 0);
    }

private:
    bool synchronize(unsigned long long, DataIO::SyncResult&) override { return reader().hasData(); }

    std::unique_ptr<DataIO::Slice> readHeader() override
    {
        DataIO::Chain header;
        reader().read(S331M::ElementHeader::SIZE, header);
        return header.makeSlice(0, header.size());
    }

    bool decodeHeader(DataIO::Slice const& bytes) override
    {
        // A header cut off by the end of the data ends the essence without an error, even with
        // validation.
        if (bytes.size() != S331M::ElementHeader::SIZE)
            return false;
        auto const header = S331M::ElementHeader::parse(bytes.data());
        ElementRate const* const rate = findRate(header.sampleCount);
        if (header.reserved != 0 || !rate)
            return endEssence();
        if (!rate_)
            takeFirstHeader(header, *rate);
        // Both pointers lead into ELEMENT_RATES, so comparing them compares the rates. A change
        // from 1601 to 1602 samples stays within one entry and is accepted. Without validation
        // another rate passes too, but rate_ and the edit rate keep their first values.
        if (validate() && rate != rate_)
            refuse(L"changes its edit rate to " + fractionText(rate->editRate));
        sampleCount_ = header.sampleCount;
        // The duration follows the count of this element and not the nominal rate, so elements of
        // 1601 and 1602 samples differ slightly.
        info_.editUnitDuration = sampleCount_ / Essence::AES3_SAMPLE_RATE;
        return true;
    }

    /// Returns false. With validation it throws InvalidFormat when that would lose whole elements.
    bool endEssence()
    {
        // Before the first valid header rate_ is null, so data that is no S331M stream at all
        // yields no element and no exception. A rest shorter than the longest element is also let
        // go.
        if (validate() && rate_ && reader().hasData(S331M::elementSize(rate_->mostSamples)))
            refuse(L"is damaged");
        return false;
    }

    [[noreturn]] void refuse(std::wstring const& fault)
    {
        // The header has already been read at this point, so its size is subtracted to name the
        // place where it starts.
        std::uint64_t const offset = reader().absoluteOffset() - S331M::ElementHeader::SIZE;
        QUORVEL_THROW(InvalidFormat, L"The AES3 stream " + fault + L" at offset " + std::to_wstring(offset) + L".");
    }

    void takeFirstHeader(S331M::ElementHeader const& header, ElementRate const& rate)
    {
        rate_ = &rate;
        editRate_ = info_.editRate = rate.editRate;
        info_.audioSamplingRate = Essence::AES3_SAMPLE_RATE;
        // Each set flag stands for one valid channel: flags of 0x0F give 4.
        info_.channelCount = static_cast<std::uint8_t>(std::popcount(header.channelValidFlags));
        readsChannelStatus_ = readsChannelStatus_ && header.fvucpValid;
    }

    void readBody(DataIO::Chain& body) override { reader().read(sampleCount_ * S331M::ROW_SIZE, body); }

    bool validateBody(DataIO::Chain const& element) override
    {
        // The element includes its header, unlike the body read above. A short body is rejected
        // here, which the slices taken below rely on.
        if (element.size() != S331M::elementSize(sampleCount_))
            return false;
        // The status goes first: if it states the word length, this element is no longer used for
        // an estimate.
        if (readsChannelStatus_)
            collectChannelStatus(element);
        if (!wordLengthIsStated_)
            estimateWordLength(element);
        ++elementNumber_;
        return true;
    }

    /// Looks for the status of the first channel in as many elements as it takes.
    void collectChannelStatus(DataIO::Chain const& element)
    {
        auto const rows = element.makeSlice(S331M::ElementHeader::SIZE, sampleCount_ * S331M::ROW_SIZE);
        S331M::collectChannelStatus({rows->data(), rows->size()}, 0, statusLoader_);
        // Once the status is complete, later elements skip this work. Until then the loader keeps
        // its progress between calls.
        readsChannelStatus_ = !statusLoader_.isComplete();
        // A status that is not for professional use changes nothing, so the values from the first
        // header and the estimate remain.
        if (!statusLoader_.isComplete() || !status_.professionalUse())
            return;
        info_.audioSamplingRate = status_.samplingFrequency();
        info_.locked = !status_.lockIndication();
        // A word length of 0 means that none is stated, and the estimate goes on. A stated one
        // replaces the estimate, even if it is smaller.
        wordLengthIsStated_ = status_.sourceWordLength() != 0;
        if (wordLengthIsStated_)
            info_.quantizationBits = status_.sourceWordLength();
    }

    void estimateWordLength(DataIO::Chain const& element)
    {
        // The binary search needs ESTIMATED_ELEMENTS in ascending order. Sampling a few spread
        // elements keeps the cost low and still finds sound that starts after silence.
        if (!std::binary_search(std::begin(ESTIMATED_ELEMENTS), std::end(ESTIMATED_ELEMENTS), elementNumber_))
            return;
        auto const words = element.makeSlice(S331M::ElementHeader::SIZE, ESTIMATED_WORDS * S331M::WORD_SIZE);
        // The estimate can only grow: 20 bits found in element 11 are not undone by silence in
        // element 26.
        info_.quantizationBits = std::max(info_.quantizationBits, usedWordLength(*words));
    }

    Rational<int> calculateEditUnitDuration(DataIO::Chain const&) override { return info_.editUnitDuration; }

    void updateMetadata(DataIO::Chain const&) override
    {
        if (auto* const metadata = collector<AES3MetadataCollector>())
            metadata->updateMetadata(info_);
    }

    std::unique_ptr<MetadataBuilder> makeCollector(MetadataBuilder::Setup const& setup) override
    {
        // getUniversalLabel throws while no header has been decoded, so the collector can only be
        // made after the first one.
        return std::make_unique<AES3MetadataCollector>(setup, getUniversalLabel());
    }

    bool doFinalize() override
    {
        // Hands over info_ before the base class finalizes, as the word length may have changed
        // since the descriptor was filled.
        if (auto* const metadata = collector<AES3MetadataCollector>())
            metadata->finishMetadata(info_);
        return EssenceAnalyzer_impl::doFinalize();
    }

    S356MConstraints constraints_;
    Types::UniversalLabel aes3Label_ = AES3_UNIVERSAL_LABEL();
    ElementRate const* rate_ = nullptr; // This is null until the first header.
    AES3Info info_;
    std::uint16_t sampleCount_ = 0;
    std::uint64_t elementNumber_ = 0;

    bool readsChannelStatus_;
    bool wordLengthIsStated_ = false;
    Essence::AES3::ChannelStatus status_;
    // Is initialized with status_ and must therefore stay declared after it.
    Essence::AES3::ChannelStatusLoader statusLoader_{status_};
};

AES3EssenceAnalyzer::AES3EssenceAnalyzer(
    Templates::SharedPtr<DataIO::SliceSource> source, S356MConstraints constraints, bool wordLengthFromSamples)
    : AnalyzerFacade(std::in_place_type<Impl>, std::move(source), constraints, wordLengthFromSamples)
{
}

unsigned char AES3EssenceAnalyzer::itemTypeIdentifier() const { return ItemType::CP_SOUND; }

unsigned char AES3EssenceAnalyzer::essenceElementType() const
{
    // D10 has a fixed element type; otherwise the wrapping scheme itself serves as the type.
    return impl<Impl>().isD10() ? D10_SOUND_ELEMENT : impl().wrappingScheme();
}

Rational<int> AES3EssenceAnalyzer::audioSamplingRate() const { return impl<Impl>().info().audioSamplingRate; }

void AES3EssenceAnalyzer::wrappingScheme(unsigned char scheme)
{
    QUORVEL_ENFORCE(InvalidState, !impl<Impl>().isD10(),
        "impl_ -> s356MConstraints_ == AES3EssenceAnalyzer::BITRATE_OTHER_MBPS",
        "AES3EssenceAnalyser::wrappingScheme only allowed for other than 30, 40 or 50 s356M constraints.");
    impl().wrappingScheme(scheme);
}

} // namespace Quorvel::GenericContainer::AES3
