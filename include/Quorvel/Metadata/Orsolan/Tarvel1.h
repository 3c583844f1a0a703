#pragma once

#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Types/ValueList.h>

namespace Quorvel::Metadata::Structural {
class ApplicationPlugInObject;
}

/// This namespace holds an application metadata scheme: what a clip is called and where it comes from, kept in a
/// plug-in object of the clip.
namespace Quorvel::Metadata::Orsolan::Tarvel1 {

/// Returns the label of the scheme.
inline Types::UniversalLabel const& applicationMetadataSchemeID()
{
    return KLV::ValueLabel<"0e.0d.01.06.01.01.01.01.00">()();
}

// These are the labels of the scheme's properties.
inline constexpr KLV::PropertyLabel<"0e.0d.0e.01.02.01.00.00.00"> orsolanTarvel1ClipName;
inline constexpr KLV::PropertyLabel<"0e.0d.0e.01.01.01.01.01.00"> orsolanTarvel1MasterMobID;
inline constexpr KLV::PropertyLabel<"0e.0d.0e.02.01.01.00.00.00"> orsolanTarvel1ProcessID;

// These functions access what a plug-in object holds of the scheme. Those that read give null when it does not have the
// property; those that write store a copy, and null clears. A null object throws InvalidValue.

Types::UTF16String const* clipName(Structural::ApplicationPlugInObject const* object);
void clipName(Structural::ApplicationPlugInObject* object, Types::UTF16String const* value);

Types::UMID32 const* masterMobID(Structural::ApplicationPlugInObject const* object);
void masterMobID(Structural::ApplicationPlugInObject* object, Types::UMID32 const* value);

Types::UTF16String const* processID(Structural::ApplicationPlugInObject const* object);
void processID(Structural::ApplicationPlugInObject* object, Types::UTF16String const* value);

/// Returns the scheme that the object says it follows.
Types::UniversalLabel const* applicationMetadataSchemeID(Structural::ApplicationPlugInObject const* object);
/// Makes the object one of this scheme. A pointer that is not const selects this operation, not the one above.
void applicationMetadataSchemeID(Structural::ApplicationPlugInObject* object);

} // namespace Quorvel::Metadata::Orsolan::Tarvel1
