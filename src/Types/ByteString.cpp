#include <Quorvel/Types/ByteString.h>

#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/KLV/ReadRest.h>
#include <Quorvel/KLV/Value.h>
#include <Quorvel/Templates/SafeCast.h>

namespace Quorvel::Types {

Detail::ByteString::ByteString(KLV::Value& value)
{
    Templates::safeCast<std::uint32_t, Exceptions::InvalidLength>(value.remaining());
    bytes_ = KLV::readRest(value);
}

} // namespace Quorvel::Types
