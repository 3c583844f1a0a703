#pragma once

namespace Quorvel::Metadata::Structural {
class Sequence;
}

namespace Quorvel::GenericContainer {

/// Takes the component of that index out of the sequence, and its set out of the header metadata.
void removeComponent(Metadata::Structural::Sequence& sequence, unsigned int index);

/// Sets the duration of the sequence, and makes its components end with it: the one that reaches the end is cut or
/// lengthened, and those behind that are removed.
void setSequenceDuration(Metadata::Structural::Sequence& sequence, long long duration);

} // namespace Quorvel::GenericContainer
