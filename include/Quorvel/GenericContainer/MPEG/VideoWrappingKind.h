#pragma once

namespace Quorvel::GenericContainer::MPEG {

/// The kind of MPEG stream that the essence container label of MPEG-2 or MPEG-4 pictures names (SMPTE ST 381).
enum class VideoWrappingKind : int { ElementaryStream = 0, ProgramStream = 1, TransportStream = 2 };

} // namespace Quorvel::GenericContainer::MPEG
