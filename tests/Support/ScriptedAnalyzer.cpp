/*
 * Makes up essence from a Script instead of parsing any input. Player keeps a copy of the script,
 * one block of the letter e and the index of the current unit, which synchronize advances. The
 * callbacks for sizes, pictures, offsets, durations and timecodes look up their entry by that
 * index, so they give sensible values only after synchronize has moved to a unit. ScriptedAnalyzer
 * puts the Player behind the facade and answers from its own copies what concerns the kind, the
 * element type and the null essence.
 */
#include "ScriptedAnalyzer.h"

#include "Slices.h"

#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/EssenceAnalyzer_impl.h>
#include <Quorvel/GenericContainer/NullEssenceProvider.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/GenericDataEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>

#include <algorithm>

namespace Quorvel::Tests {

namespace {

using namespace GenericContainer;
using namespace Metadata::Structural;
using Templates::Rational;

constexpr KLV::ValueLabel<"02.0d.01.03.01.02.13.01.00"> CONTAINER_LABEL;

class Collector : public MetadataBuilder {
public:
    using MetadataBuilder::MetadataBuilder;

    void receive(Rational<int> const& rate)
    {
        if (countUnit(DataDefinitionULs::data(), rate))
            createDescriptor<FileDescriptor>(
                StructuralMetadataKeys::genericDataEssenceDescriptor(), CONTAINER_LABEL(), rate);
    }
};

class Player : public EssenceAnalyzer_impl {
public:
    // The base gets a source without pieces, as nothing is read from it. The block is as long as
    // the largest size, so that each unit fits into it. The script must have at least one size,
    // because the result of max_element is dereferenced.
    Player(EssenceAnalyzer& owner, Script const& script)
        : EssenceAnalyzer_impl(owner, pieces({})),
          script_(script),
          essence_(makeSlice(std::string(*std::max_element(script.sizes.begin(), script.sizes.end()), 'e')))
    {
        editRate_ = script.rate;
        // There is no input to examine, so it counts as recognised from the start.
        inputRecognised_ = true;
    }

    using EssenceAnalyzer_impl::editRate;
    // A rate in the script wins over the one passed in: with 25 in the script, a call with 30
    // leaves 25. The using-declaration keeps the base's other overloads visible, which this
    // override would hide.
    void editRate(Rational<int> const& rate) override { editRate_ = script_.rate == 0 ? rate : script_.rate; }
    Types::UniversalLabel getUniversalLabel() const override { return CONTAINER_LABEL(); }
    bool isCBE() const override { return script_.constant; }
    int boundedEditUnitSize() const override
    {
        return script_.constant && script_.bound == 0 ? int(script_.sizes[0]) : script_.bound;
    }
    bool containsTemporalDependencies() const override { return !script_.pictures.empty(); }
    Utils::TimeCode currentTimeCode() const override { return cachedEditUnit().timecode; }

private:
    template <typename List>
    auto current(List const& list) const
    {
        // The index wraps around: with three entries, the fifth unit has the number 4 and takes
        // entry 1. The list must not be empty, as its size is the divisor, and number_ must have
        // left its initial -1.
        return list[static_cast<std::size_t>(number_) % list.size()];
    }

    // The first call moves number_ from -1 to 0. With a unitCount of 3, three calls return true
    // and the fourth, which reaches 3, returns false.
    bool synchronize(unsigned long long, DataIO::SyncResult&) override { return ++number_ < script_.unitCount; }
    std::unique_ptr<DataIO::Slice> readHeader() override { return nullptr; }
    bool decodeHeader(DataIO::Slice const&) override { return true; }
    void readBody(DataIO::Chain& body) override
    {
        // Each unit starts at offset 0 of the shared block, and only its length differs.
        body.push_back(std::make_unique<DataIO::Slice>(essence_->block(), 0, current(script_.sizes)));
    }
    bool validateBody(DataIO::Chain const&) override { return true; }

    void setEditUnitParams(signed char&, unsigned char& flags) override
    {
        using namespace IndexFlags;
        char const type = script_.pictures.empty() ? 'I' : current(script_.pictures);
        // An 'i' gets the sequence header flag but not random access. B, like any letter not named
        // here, ends as PREDICTION.
        flags = type == 'I'   ? RANDOM_ACCESS
                : type == 'i' ? SEQUENCE_HEADER
                : type == 'P' ? FORWARD_PREDICTION
                              : PREDICTION;
        if (script_.sequenceHeaders)
            flags |= SEQUENCE_HEADER;
    }
    bool canDetermineTemporalOffset() const override { return !script_.temporalOffsets.empty(); }
    // This relies on canDetermineTemporalOffset having returned true, as an empty list has no
    // entry to take.
    signed char editUnitTemporalOffset() override { return current(script_.temporalOffsets); }
    Rational<int> calculateEditUnitDuration(DataIO::Chain const& unit) override
    {
        return script_.durations.empty() ? EssenceAnalyzer_impl::calculateEditUnitDuration(unit)
                                         : current(script_.durations);
    }
    Utils::TimeCode decodeTimecode(DataIO::Slice const&, DataIO::Chain const&) override
    {
        // An empty list and a negative entry both lead to a default TimeCode. An entry of 50 is
        // two seconds.
        long long const frames = script_.timecodes.empty() ? -1 : current(script_.timecodes);
        return frames < 0 ? Utils::TimeCode() : Utils::TimeCode(25, frames, false);
    }

    std::unique_ptr<MetadataBuilder> makeCollector(MetadataBuilder::Setup const& setup) override
    {
        return std::make_unique<Collector>(setup);
    }
    void updateMetadata(DataIO::Chain const&) override
    {
        // There may be no collector, and then nothing is described. The collector gets editRate_
        // and not the script's rate, which may be 0 when the container decides.
        if (auto* const describer = collector<Collector>())
            describer->receive(editRate_);
    }

    Script script_;
    std::unique_ptr<DataIO::Slice> essence_;
    long long number_ = -1;
};

/// One class plays all kinds, as the containers only ask for the kind.
class ScriptedAnalyzer : public AnalyzerFacade<DataAnalyzer>, public NullEssenceProvider {
public:
    explicit ScriptedAnalyzer(Script const& script)
        : AnalyzerFacade(std::in_place_type<Player>, script),
          kind_(script.kind),
          elementType_(script.elementType),
          nullSize_(script.nullSize)
    {
    }

    // A nullSize of 0 still adds a slice, an empty one.
    void nullEssence(EditUnit& unit) override { unit.data.push_back(makeSlice(std::string(nullSize_, '0'))); }
    EssenceAnalyzerType essenceAnalyzerType() override { return kind_; }
    unsigned char essenceElementType() const override { return elementType_; }
    unsigned char itemTypeIdentifier() const override
    {
        using namespace ItemType;
        constexpr unsigned char ITEM_TYPES[] = {GC_SYSTEM, GC_COMPOUND, GC_PICTURE, GC_SOUND, GC_DATA};
        // The kind is the index, so the table must keep the order of the enumerators.
        return ITEM_TYPES[kind_];
    }

private:
    EssenceAnalyzerType kind_;
    unsigned char elementType_;
    unsigned int nullSize_;
};

} // namespace

Templates::SharedPtr<EssenceAnalyzer> scripted(Script const& script)
{
    return Templates::SharedPtr<EssenceAnalyzer>(new ScriptedAnalyzer(script));
}

} // namespace Quorvel::Tests
