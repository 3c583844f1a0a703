#include <Quorvel/Types/BaseType.h>

#include <Quorvel/DataIO/DataSink.h>
#include <Quorvel/KLV/Value.h>
#include <Quorvel/Types/Concrete.h>

namespace Quorvel::Types {

void SimpleDataType::serialize(DataIO::DataSink& sink) const { sink.write(rawBuffer(), serializedSize()); }

void Detail::readBytes(KLV::Value& value, std::uint8_t* bytes, std::size_t size) { value.readValue(bytes, size); }

} // namespace Quorvel::Types
