/*
 * Supplies fixed answers to the questions that a profile can be asked. It offers no factory for
 * custom element readers and leaves the question about essence data definitions open, while the
 * other settings get a definite value.
 */
#include <Quorvel/MXFIO/ContentStorageProfile.h>

namespace Quorvel::MXFIO {

namespace {

// Without a destination nothing is written, and the result says so. Callers may read the value
// only after ANSWERED.
ContentStorageProfile::Answer answer(bool* destination, bool value)
{
    if (!destination)
        return ContentStorageProfile::NO_ANSWER;
    *destination = value;
    return ContentStorageProfile::ANSWERED;
}

} // namespace

CustomElementReaderFactory* ContentStorageProfile::customElementReaderFactory() const { return nullptr; }

ContentStorageProfile::Answer ContentStorageProfile::isEssenceDataDefinition(Types::UniversalLabel const&, bool*) const
{
    return NO_ANSWER;
}

ContentStorageProfile::Answer ContentStorageProfile::ignoreOriginalDuration(bool* value) const
{
    return answer(value, false);
}

ContentStorageProfile::Answer ContentStorageProfile::forceRandomAccessFlagCheck(bool* value) const
{
    return answer(value, false);
}

// Unlike the two settings above, this one is on.
ContentStorageProfile::Answer ContentStorageProfile::delayParseIndexTableSegments(bool* value) const
{
    return answer(value, true);
}

} // namespace Quorvel::MXFIO
