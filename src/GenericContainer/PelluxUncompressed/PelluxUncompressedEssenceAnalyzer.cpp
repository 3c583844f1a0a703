/*
 * Splits a stream of boxes into frames of uncompressed planes, which may come with VC-3 data in an
 * ADHR box, and has them described. The base class drives the reading and calls the overrides of
 * Impl. The header of the first VC-3 frame is kept for the whole stream: it has a say in whether
 * the stream counts as constant in size, and it goes to the collector along with the planes. Under
 * validation the VC-3 data also runs through a second analyzer, fed from a queue of its own.
 */
#include <Quorvel/GenericContainer/PelluxUncompressed/PelluxUncompressedEssenceAnalyzer.h>

#include "PelluxUncompressedMetadataCollector.h"
#include <Quorvel/DataIO/BufferSliceSource.h>
#include <Quorvel/DataIO/ReadFields.h>
#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/PelluxPacked/PackAnalyzer_impl.h>
#include <Quorvel/GenericContainer/VC3/VC3EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/VC3/VC3Header.h>

#include <algorithm>
#include <optional>
#include <utility>

namespace Quorvel::GenericContainer::PelluxUncompressed {

using namespace PelluxPacked;

namespace {

/// A queue that has ended whenever it is empty, so that a VC-3 frame of variable size ends with its box.
class BufferSliceSourceFixedForVBR : public DataIO::BufferSliceSource {
public:
    // The answer is not final: it turns from true back to false when the next frame is written.
    bool endOfStream() const override { return accessible() == 0; }
};

/// Validates the VC-3 frames that come in the boxes of a stream, as one stream of their own.
class VC3Validator {
public:
    explicit VC3Validator(Templates::Rational<int> const& editRate)
        : buffer_(new BufferSliceSourceFixedForVBR),
          analyzer_(buffer_, editRate, VC3::DONT_SEARCH_SYNC_WORD)
    {
        analyzer_.allowPelluxGX(true);
        analyzer_.skipHeaderVersionValidation(true);
    }

    /// Throws unless the bytes are whole and valid coding units: one frame, or its two fields.
    void validate(DataIO::Chain const& frame)
    {
        // The queue takes ownership of what is written, so it gets slice objects of its own and
        // the caller's chain stays whole for the body.
        for (DataIO::Slice const* const slice : frame)
            buffer_->write(std::make_unique<DataIO::Slice>(*slice));
        // Asking for one unit more, or for the end, would end the analyzer for good.
        for (EditUnit units; units.data.size() < frame.size();) {
            // The loop ends as soon as the bytes in `units` reach the size of the frame, so a
            // frame that is one unit takes a single call.
            QUORVEL_ENFORCE(InvalidFormat, analyzer_.nextEditUnit(units), "m_vc3Analyzer->preload ()",
                "The file does not contain valid VC3 essence");
        }
    }

private:
    // This is declared before the analyzer because members are built in that order, and the
    // analyzer is constructed with this queue.
    Templates::SharedPtr<BufferSliceSourceFixedForVBR> buffer_;
    VC3::VC3EssenceAnalyzer analyzer_;
};

// A type that formatOf does not know counts as fixed in size.
bool variesInSize(PlaneInfo const& plane)
{
    auto const format = formatOf(plane.type);
    return format && format->component == PlaneFormat::VARIABLE_SIZE_ALPHA;
}

} // namespace

class PelluxUncompressedEssenceAnalyzer::Impl : public PackAnalyzer_impl {
public:
    using PackAnalyzer_impl::PackAnalyzer_impl;

    bool isCBE() const override
    {
        return std::none_of(planes().begin(), planes().end(), variesInSize) &&
               !(vc3Header_ && vc3Header_->codingControlA.variableBitRateFlag);
    }
    int boundedEditUnitSize() const override
    {
        // A frame of 3,000,000,000 bytes does not fit an int, so 0 is handed on for it, just as
        // for a stream whose frames vary in size.
        return hostBoundedSizeOr(isCBE() && std::in_range<int>(frameSize_) ? static_cast<int>(frameSize_) : 0);
    }

private:
    void readOtherBox(BoxHeader const& box, DataIO::Chain& body) override;
    bool validateBody(DataIO::Chain const& frame) override;

    std::unique_ptr<MetadataBuilder> makeCollector(MetadataBuilder::Setup const& setup) override
    {
        return std::make_unique<PelluxUncompressedMetadataCollector>(setup, getUniversalLabel(), editRate_);
    }
    void updateMetadata(DataIO::Chain const&) override
    {
        if (auto* const describer = collector<PelluxUncompressedMetadataCollector>())
            describer->processEditUnit(planes(), vc3Header_ ? &*vc3Header_ : nullptr);
    }

    std::uint64_t frameSize_ = 0;
    std::optional<VC3::VC3Header> vc3Header_; // This is the header of the first VC-3 frame.
    // This is made together with `vc3Header_`, and only if validation is on at that moment.
    std::optional<VC3Validator> vc3Validator_;
};

void PelluxUncompressedEssenceAnalyzer::Impl::readOtherBox(BoxHeader const& box, DataIO::Chain& body)
{
    if (box.type != ADHR)
        return PackAnalyzer_impl::readOtherBox(box, body);

    // Without the lower bound the size of the body, computed below, would come out less than
    // nothing. The first such box must also have room for a whole VC-3 header, since one is parsed
    // from it; in later boxes no header is parsed.
    QUORVEL_ENFORCE(InvalidFormat, box.size >= BOX_HEADER_SIZE + (vc3Header_ ? 0 : VC3::VC3Header::SIZE),
        "vc3Frame->size () >= sizeof (VC3::VC3Header)", "ADDHR size is too small");
    DataIO::Chain vc3Frame;
    DataIO::readExactly(reader(), box.size - BOX_HEADER_SIZE, vc3Frame);
    if (!vc3Header_) {
        auto const header = vc3Frame.makeSlice(0, VC3::VC3Header::SIZE);
        vc3Header_.emplace().load({header->data(), header->size()});
        if (validate())
            vc3Validator_.emplace(editRate_);
    }
    if (validate() && vc3Validator_)
        vc3Validator_->validate(vc3Frame);
    body.push_back(vc3Frame);
}

bool PelluxUncompressedEssenceAnalyzer::Impl::validateBody(DataIO::Chain const& frame)
{
    // The size is kept for boundedEditUnitSize, which therefore speaks of the latest frame that
    // got this far.
    frameSize_ = frame.size();
    return PackAnalyzer_impl::validateBody(frame);
}

PelluxUncompressedEssenceAnalyzer::PelluxUncompressedEssenceAnalyzer(
    Templates::SharedPtr<DataIO::SliceSource> source, Templates::Rational<int> const& editRate)
    : AnalyzerFacade(std::in_place_type<Impl>, std::move(source), editRate)
{
}

unsigned char PelluxUncompressedEssenceAnalyzer::itemTypeIdentifier() const { return ItemType::GC_PICTURE; }

unsigned char PelluxUncompressedEssenceAnalyzer::essenceElementType() const
{
    return impl<Impl>().essenceElementType(L"PelluxUncompressedEssenceAnalyzer");
}

void PelluxUncompressedEssenceAnalyzer::wrappingScheme(unsigned char scheme) { impl().wrappingScheme(scheme); }

} // namespace Quorvel::GenericContainer::PelluxUncompressed
