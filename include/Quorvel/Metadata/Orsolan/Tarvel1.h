#pragma once

#include <Quorvel/KLV/Constant.h>

/// An application metadata scheme: what a clip is called and where it comes from.
namespace Quorvel::Metadata::Orsolan::Tarvel1 {

/// The label of the scheme.
inline Types::UniversalLabel const& applicationMetadataSchemeID()
{
    return KLV::ValueLabel<"0e.0d.01.06.01.01.01.01.00">()();
}

// The labels of its properties.
inline constexpr KLV::PropertyLabel<"0e.0d.0e.01.02.01.00.00.00"> orsolanTarvel1ClipName;
inline constexpr KLV::PropertyLabel<"0e.0d.0e.01.01.01.01.01.00"> orsolanTarvel1MasterMobID;
inline constexpr KLV::PropertyLabel<"0e.0d.0e.02.01.01.00.00.00"> orsolanTarvel1ProcessID;

} // namespace Quorvel::Metadata::Orsolan::Tarvel1
