/*
 * Checks how essence container labels are classified by essence and wrapping. A helper completes
 * the varying end of a label to a full one and passes it to the classifier, whose answer is
 * compared with a table or whose exception is examined.
 */
#include "Support/Failure.h"

#include <Quorvel/GenericContainer/RP224UniversalLabels.h>
#include <Quorvel/Types/UniversalLabel.h>

#include <gtest/gtest.h>

namespace Quorvel::GenericContainer {
namespace {

using enum RP224UniversalLabels::EssenceKind;
using enum RP224UniversalLabels::WrapKind;

/// Classifies the label that has these bytes from its version on.
RP224UniversalLabels::EssenceContainerInfo infoOf(std::wstring const& end)
{
    // The seven bytes put in front are common to the labels tested; the eighth, where the argument
    // begins, is the version and differs between the cases.
    return RP224UniversalLabels::essenceContainerInfo(
        {(L"06.0e.2b.34.04.01.01." + end).c_str(), Types::DOTTED_HEXADECIMAL_REPRESENTATION});
}

TEST(EssenceContainerLabels, TellTheEssenceAndItsWrapping)
{
    // Where the wrapping is told depends on the essence. After 04.60 the last byte tells it, so 01
    // is frame wrapping and 07 is other, while after 06 the next byte gives both: 01 is BWF by
    // frame, 04 is AES3 by clip. An unfamiliar mapping such as 7f is reported as unknown and does
    // not throw.
    std::pair<wchar_t const*, RP224UniversalLabels::EssenceContainerInfo> const cases[] = {
        {L"01.0d.01.03.01.02.01.01.7f", {ESSENCE_D10, WRAP_FRAME}},
        {L"01.0d.01.03.01.02.02.41.02", {ESSENCE_DV, WRAP_CLIP}},
        {L"02.0d.01.03.01.02.04.60.01", {ESSENCE_MPEG_ES, WRAP_FRAME}},
        {L"02.0d.01.03.01.02.04.60.07", {ESSENCE_MPEG_ES, WRAP_OTHER}},
        {L"01.0d.01.03.01.02.05.01.05", {ESSENCE_UNCOMPRESSED, WRAP_FRAME}},
        {L"01.0d.01.03.01.02.05.01.0a", {ESSENCE_UNCOMPRESSED, WRAP_CLIP}},
        {L"01.0d.01.03.01.02.05.01.07", {ESSENCE_UNCOMPRESSED, WRAP_OTHER}},
        {L"01.0d.01.03.01.02.06.01.00", {ESSENCE_BWF, WRAP_FRAME}},
        {L"01.0d.01.03.01.02.06.04.00", {ESSENCE_AES3, WRAP_CLIP}},
        {L"05.0d.01.03.01.02.06.0b.00", {ESSENCE_AES3, WRAP_OTHER}},
        {L"0d.0d.01.03.01.02.0c.06.00", {ESSENCE_JPEG2000, WRAP_FRAME}},
        {L"0a.0d.01.03.01.02.10.60.09", {ESSENCE_AVC_BYTE_STREAM, WRAP_FRAME}},
        {L"08.04.01.02.02.01.20.02.02", {ESSENCE_HDV, WRAP_CLIP}},
        {L"03.0d.01.03.01.02.7f.01.00", {ESSENCE_UNKNOWN, WRAP_OTHER}},
    };
    for (auto const& [label, info] : cases)
        EXPECT_EQ(infoOf(label), info) << testing::PrintToString(label);
}

TEST(EssenceContainerLabels, RefuseAWrappingThatTheMappingLacks)
{
    // The message gives the offending byte in decimal, 7f as 127, and then the whole label.
    EXPECT_EQ(Tests::failureOf([] { infoOf(L"0a.0d.01.03.01.02.10.60.7f"); }),
        L"InvalidValue: Invalid wrap kind value 127, in the AVC Essence Container UL, "
        L"06.0e.2b.34.04.01.01.0a.0d.01.03.01.02.10.60.7f");
    // These mappings have no general value for other wrappings, so an undefined byte must throw
    // and not yield WRAP_OTHER.
    for (wchar_t const* label :
        {L"01.0d.01.03.01.02.02.41.03", L"01.0d.01.03.01.02.06.05.00", L"0d.0d.01.03.01.02.1c.02.00"})
        EXPECT_EQ(Tests::exceptionOf([&] { infoOf(label); }), L"InvalidValue");
}

} // namespace
} // namespace Quorvel::GenericContainer
