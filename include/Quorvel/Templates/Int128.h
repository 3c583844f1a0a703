#pragma once

namespace Quorvel::Templates {

/// Int128 holds the product of any two 64-bit integers.
__extension__ typedef __int128 Int128;

} // namespace Quorvel::Templates
