#pragma once

#include <Quorvel/MXFIO/ContentStorageProfile.h>

#include <type_traits>

namespace Quorvel::MXFIO {

/// Returns the profile's answer for an option, or `fallback` when there is no profile or no answer.
template <typename T>
T optionOr(ContentStorageProfile const* profile,
    ContentStorageProfile::Answer (ContentStorageProfile::*option)(T*) const, std::type_identity_t<T> fallback)
{
    T value = fallback;
    return profile && (profile->*option)(&value) == ContentStorageProfile::ANSWERED ? value : fallback;
}

} // namespace Quorvel::MXFIO
