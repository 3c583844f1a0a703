#pragma once

#include <cstdint>

namespace Quorvel::Types {

/// StringRepresentationEncodingType names the text forms of identifiers. Each identifier has some of them; all have the
/// first.
enum StringRepresentationEncodingType : std::uint32_t {
    /// 06.0e.2b.34...
    DOTTED_HEXADECIMAL_REPRESENTATION,
    /// 0x060e2b34...
    PLAIN_HEXADECIMAL_REPRESENTATION,
    /// 1.3.52...
    OID_REPRESENTATION,
    /// 6ba7b810-9dad-11d1-80b4-00c04fd430c8
    RFC4122_REPRESENTATION,
    /// This stands for the form that is natural for the identifier.
    PREFERRED_REPRESENTATION,
    /// This is the URN of a label (urn:smpte:ul:...) or of a UUID (urn:uuid:...).
    URN_REPRESENTATION,
    /// urn:smpte:ul:060e2b34.0101... or urn:smpte:umid:...
    SMPTE_URN_REPRESENTATION,
    /// This is the SMPTE URN without what stands before the digits.
    SMPTE_URN_BODY_REPRESENTATION,
};

} // namespace Quorvel::Types
