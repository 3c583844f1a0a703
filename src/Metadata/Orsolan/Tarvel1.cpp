#include <Quorvel/Metadata/Orsolan/Tarvel1.h>

#include <Quorvel/Metadata/Accessors.h>
#include <Quorvel/Metadata/Structural/ApplicationPlugInObject.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Types/Strings.h>
#include <Quorvel/Types/UMID.h>

namespace Quorvel::Metadata::Orsolan::Tarvel1 {

using Structural::ApplicationPlugInObject;

namespace {

template <typename Object>
Object& existing(Object* object)
{
    QUORVEL_ENFORCE(InvalidValue, object, "object != nullptr", "Input argument is null.");
    return *object;
}

} // namespace

Types::UTF16String const* clipName(ApplicationPlugInObject const* object)
{
    return getValue<Types::UTF16String>(existing(object), orsolanTarvel1ClipName());
}

void clipName(ApplicationPlugInObject* object, Types::UTF16String const* value)
{
    setValue(existing(object), orsolanTarvel1ClipName(), value);
}

Types::UMID32 const* masterMobID(ApplicationPlugInObject const* object)
{
    return getValue<Types::UMID32>(existing(object), orsolanTarvel1MasterMobID());
}

void masterMobID(ApplicationPlugInObject* object, Types::UMID32 const* value)
{
    setValue(existing(object), orsolanTarvel1MasterMobID(), value);
}

Types::UTF16String const* processID(ApplicationPlugInObject const* object)
{
    return getValue<Types::UTF16String>(existing(object), orsolanTarvel1ProcessID());
}

void processID(ApplicationPlugInObject* object, Types::UTF16String const* value)
{
    setValue(existing(object), orsolanTarvel1ProcessID(), value);
}

Types::UniversalLabel const* applicationMetadataSchemeID(ApplicationPlugInObject const* object)
{
    return existing(object).applicationScheme();
}

void applicationMetadataSchemeID(ApplicationPlugInObject* object)
{
    existing(object).applicationScheme(&applicationMetadataSchemeID());
}

} // namespace Quorvel::Metadata::Orsolan::Tarvel1
