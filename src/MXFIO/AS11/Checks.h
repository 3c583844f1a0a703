#pragma once

#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/EssenceAnalyzer.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Templates/SharedPtr.h>

// These functions check what a host hands to the writers.
namespace Quorvel::MXFIO::AS11 {

/// Returns the pointer, or throws InvalidValue when it is null.
template <typename T>
Templates::SharedPtr<T> given(Templates::SharedPtr<T> pointer)
{
    if (!pointer)
        QUORVEL_THROW(InvalidValue, "An analyzer, a source, a sink, the dictionary or the header metadata is null.");
    return pointer;
}

/// Throws InvalidFormat, which tells the kind and number of the element, when the analyzer cannot read its first edit
/// unit.
inline void preloadOrThrow(GenericContainer::EssenceAnalyzer& analyzer, std::size_t elementNumber,
    wchar_t const* failure = L"The file does not contain valid essence")
{
    QUORVEL_ENFORCE(InvalidFormat, analyzer.preload(), "preloadSucceeded",
        failure + GenericContainer::elementText(analyzer.essenceAnalyzerType(), elementNumber));
}

} // namespace Quorvel::MXFIO::AS11
