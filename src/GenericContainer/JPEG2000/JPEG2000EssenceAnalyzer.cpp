/*
 * Cuts a stream into edit units of one or two JPEG 2000 codestreams, as the wrapping asks, and
 * passes what their headers tell to a MetadataCollector. synchronize() moves to a start marker,
 * and readBody() then reads whole codestreams from there. It leaves its findings in `info_`,
 * `codestreams_` and `refused_`, which validateBody() and updateMetadata() use afterwards, so
 * these two are of use only after a read. Before the analyzer's state is known, damage is merely
 * reported as a refusal; later it raises an exception.
 */
#include <Quorvel/GenericContainer/JPEG2000/JPEG2000EssenceAnalyzer.h>

#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/EssenceAnalyzer_impl.h>
#include <Quorvel/GenericContainer/JPEG2000/MetadataCollector.h>
#include <Quorvel/GenericContainer/JPEG2000/Profiles.h>
#include <Quorvel/Templates/Fractions.h>

#include <optional>
#include <string>
#include <utility>

namespace Quorvel::GenericContainer::JPEG2000 {

using namespace Essence::JPEG2000;
using Templates::Rational;

namespace {

constexpr unsigned char FRAME_WRAPPED_ELEMENT = 0x08;
constexpr unsigned char CLIP_WRAPPED_ELEMENT = 0x09;

/// Every codestream begins with these two markers. The first alone is common in coded data.
constexpr std::uint32_t SOC_AND_SIZ = syncWordOf(SOC) | syncWordOf(SIZ) << 16;

// Width and height of the image area, with the text form that the message about a changed size
// needs.
struct ImageSize {
    std::uint32_t width;
    std::uint32_t height;

    bool operator==(ImageSize const&) const = default;
    std::wstring text() const { return std::to_wstring(width) + L"x" + std::to_wstring(height); }
};

} // namespace

class JPEG2000EssenceAnalyzer::Impl : public EssenceAnalyzer_impl {
public:
    Impl(EssenceAnalyzer& owner, Templates::SharedPtr<DataIO::SliceSource> source, Rational<int> const& editRate,
        ColorSpace colorSpace)
        : EssenceAnalyzer_impl(owner, std::move(source)),
          colorSpace_(colorSpace)
    {
        editRate_ = editRate;
    }

    Types::UniversalLabel getUniversalLabel() const override { return wrapping.essenceContainer(); }
    bool isCBE() const override { return false; }
    int boundedEditUnitSize() const override { return hostBoundedSizeOr(0); }
    void editRate(Rational<int> const& rate) override { editRate_ = rate; }
    Rational<int> editRate() const override
    {
        // The constructor and the setter store any rate, so zero is refused here, when the rate is
        // asked for.
        if (editRate_ == 0)
            QUORVEL_THROW(InvalidFormat, "Source Package editRate of the descriptor must differ from zero.");
        return editRate_;
    }

    Wrapping wrapping;

private:
    bool synchronize(unsigned long long maxSkip, DataIO::SyncResult& result) override;
    // The header of a codestream ends only with its last tile-part, so that readBody reads it all.
    std::unique_ptr<DataIO::Slice> readHeader() override { return nullptr; }
    // There is no separate header to judge, so a bad codestream shows up in validateBody()
    // instead.
    bool decodeHeader(DataIO::Slice const&) override { return true; }
    void readBody(DataIO::Chain& body) override;
    bool validateBody(DataIO::Chain const&) override { return !refused_; }
    Rational<int> calculateEditUnitDuration(DataIO::Chain const&) override
    {
        // The rate counts frames, and a field lasts half as long. At 25 frames per second, an edit
        // unit with one field lasts 1/25 * 1/2 = 1/50 second, and one with both fields 1/25 * 2/2
        // = 1/25 second.
        return periodOf(editRate_) * Rational<int>(wrapping.codestreamsPerEditUnit(), wrapping.isFieldBased() ? 2 : 1);
    }

    std::unique_ptr<MetadataBuilder> makeCollector(MetadataBuilder::Setup const& setup) override
    {
        return std::make_unique<MetadataCollector>(setup, wrapping, colorSpace_);
    }
    void updateMetadata(DataIO::Chain const&) override
    {
        // Without a collector of this type there is nothing to fill, and the edit unit goes by
        // undescribed.
        if (auto* const describer = collector<MetadataCollector>())
            describer->processFrame(editRate_, info_, codestreams_);
    }

    void enforceSameSize(std::uint64_t offset);
    void loadFrame(Info& info, DataIO::Chain& body);
    void enforceNoLaterCodestream();

    ColorSpace colorSpace_;
    DataIO::SyncWordFinder finder_{reader(), syncWordOf(SOC), MARKER_MASK};

    // These members describe the edit unit that was read last; `info_` is of its first codestream.
    Info info_;
    int codestreams_ = 0;
    // Set by loadFrame(). It outlasts that call as true only while the state is STATE_UNKNOWN,
    // because a refusal in other states throws.
    bool refused_ = false;

    std::optional<ImageSize> imageSize_; // Validation holds all edit units to that of the first one.
};

bool JPEG2000EssenceAnalyzer::Impl::synchronize(unsigned long long maxSkip, DataIO::SyncResult& result)
{
    if (finder_.find(maxSkip, result))
        return true;
    // While the state is unknown, a failed search just means that this is no such stream. After
    // that it may also mean a gap longer than `maxSkip`, so the rest is searched before the stream
    // counts as ended.
    if (state() != STATE_UNKNOWN)
        enforceNoLaterCodestream();
    return false;
}

void JPEG2000EssenceAnalyzer::Impl::readBody(DataIO::Chain& body)
{
    // Taken before loadFrame() moves the reader, so that a message names the start of the
    // codestream.
    std::uint64_t const offset = reader().absoluteOffset();
    codestreams_ = 0;
    loadFrame(info_, body);
    // The header values of a refused codestream may be incomplete, so they must not reach the
    // checks below.
    if (refused_)
        return;
    if (validate())
        enforceSameSize(offset);
    if (validate() && isCinemaProfile(info_.siz.rSiz))
        validateSmpte429EssenceConstrains(info_.siz, colorSpace_);

    if (wrapping.codestreamsPerEditUnit() == 2) {
        // A last field that stands alone is handed out, and the collector reports it at the end.
        Info secondField;
        // The second field must begin within the permitted gap. Its header values are dropped
        // afterwards, and the metadata rest on the first field.
        if (DataIO::SyncResult gap; finder_.find(maximumToSkip(), gap))
            loadFrame(secondField, body);
        else
            enforceNoLaterCodestream();
    }
}

/// Throws InvalidFormat unless the codestream that was read from the offset has an image as large as the first one.
void JPEG2000EssenceAnalyzer::Impl::enforceSameSize(std::uint64_t offset)
{
    // The image begins at its offset in the reference grid, so an xSiz of 1928 with an xOSiz of 8
    // gives a width of 1920.
    ImageSize const now{info_.siz.xSiz - info_.siz.xOSiz, info_.siz.ySiz - info_.siz.yOSiz};
    // The first edit unit is compared with itself, and so sets the size for those that follow.
    ImageSize const before = imageSize_.value_or(now);
    if (now != before)
        QUORVEL_THROW(InvalidFormat, L"The JPEG 2000 image size changes from " + before.text() + L" to " + now.text() +
                                         L" at offset " + std::to_wstring(offset) + L".");
    imageSize_ = now;
}

// Reads one codestream and appends it to `body`. The bytes gather in a chain of their own first,
// so that `body` stays unchanged if the read throws.
void JPEG2000EssenceAnalyzer::Impl::loadFrame(Info& info, DataIO::Chain& body)
{
    std::uint64_t const offset = reader().absoluteOffset();
    DataIO::Chain codestream;
    try {
        refused_ = !readCodestream(reader(), info, codestream);
    } catch (Exceptions::NotEnoughData const&) {
        // Either the stream is cut, or a damaged length has reached over the later codestreams.
        if (state() != STATE_UNKNOWN) {
            // Returning the bytes lets the search cover the stretch that a damaged length has
            // passed over.
            reader().unget(codestream);
            reader().skip(1); // The search must not find this codestream's own start.
            enforceNoLaterCodestream();
        }
        // If the search raises no error of its own, the caller gets the original NotEnoughData.
        throw;
    }
    if (refused_ && state() != STATE_UNKNOWN)
        QUORVEL_THROW(
            InvalidFormat, L"The JPEG 2000 codestream at offset " + std::to_wstring(offset) + L" is damaged.");
    // In the unknown state this includes a refused codestream, which validateBody() then turns
    // down.
    body.push_back(codestream);
    ++codestreams_;
}

void JPEG2000EssenceAnalyzer::Impl::enforceNoLaterCodestream()
{
    // This search runs through coded data, where SOC alone would give false hits, so all four
    // bytes must match.
    DataIO::SyncWordFinder codestreamStart(reader(), SOC_AND_SIZ, 0xFFFFFFFF);
    enforceNoLaterFrame(reader(), codestreamStart, L"JPEG 2000");
}

JPEG2000EssenceAnalyzer::JPEG2000EssenceAnalyzer(Templates::SharedPtr<DataIO::SliceSource> source,
    Rational<int> const& editRate, WrappingScheme scheme, ColorSpace colorSpace, bool)
    : AnalyzerFacade(std::in_place_type<Impl>, std::move(source), editRate, colorSpace)
{
    wrappingScheme(scheme);
}

JPEG2000EssenceAnalyzer::JPEG2000EssenceAnalyzer(Templates::SharedPtr<DataIO::SliceSource> source,
    Rational<int> const& editRate, Metadata::Structural::FrameLayoutModes frameLayout, ColorSpace colorSpace, bool)
    : AnalyzerFacade(std::in_place_type<Impl>, std::move(source), editRate, colorSpace)
{
    // Sets the layout alone; a scheme can still be chosen through wrappingScheme().
    impl<Impl>().wrapping.frameLayout = frameLayout;
}

unsigned char JPEG2000EssenceAnalyzer::itemTypeIdentifier() const { return ItemType::GC_PICTURE; }

unsigned char JPEG2000EssenceAnalyzer::essenceElementType() const
{
    // Any scheme other than clip wrapping, an undefined one included, gets the frame-wrapped type.
    return impl<Impl>().wrapping.scheme == CLIP_WRAPPING ? CLIP_WRAPPED_ELEMENT : FRAME_WRAPPED_ELEMENT;
}

unsigned char JPEG2000EssenceAnalyzer::essenceElementCount(unsigned char proposed)
{
    Wrapping const& wrapping = impl<Impl>().wrapping;
    // Once a scheme is defined, the number of codestreams in an edit unit overrides the proposed
    // count.
    return wrapping.hasDefinedScheme() ? wrapping.codestreamsPerEditUnit() : proposed;
}

void JPEG2000EssenceAnalyzer::wrappingScheme(WrappingScheme scheme) { impl<Impl>().wrapping.choose(scheme); }

} // namespace Quorvel::GenericContainer::JPEG2000
