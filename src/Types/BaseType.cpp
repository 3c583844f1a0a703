#include <Quorvel/Types/BaseType.h>

#include <Quorvel/DataIO/DataSink.h>

namespace Quorvel::Types {

void SimpleDataType::serialize(DataIO::DataSink& sink) const { sink.write(rawBuffer(), serializedSize()); }

} // namespace Quorvel::Types
