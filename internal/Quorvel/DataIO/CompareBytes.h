#pragma once

#include <Quorvel/DataIO/Chain.h>

namespace Quorvel::DataIO {

/// Tells whether two chains hold equal bytes. Bytes that lie in several slices are copied, so this is for headers.
bool haveSameBytes(Chain const& left, Chain const& right);

bool isAllZero(Chain const& bytes);

} // namespace Quorvel::DataIO
