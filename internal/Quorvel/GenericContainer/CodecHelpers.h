#pragma once

#include <Quorvel/GenericContainer/EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/ItemType.h>
#include <Quorvel/Templates/Rational.h>
#include <Quorvel/Types/UniversalLabel.h>

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <limits>
#include <string>
#include <string_view>

namespace Quorvel::DataIO {
class SliceReader;
class SyncWordFinder;
} // namespace Quorvel::DataIO

namespace Quorvel::Metadata::Structural {
class MultipleDescriptor;
class SourcePackage;
} // namespace Quorvel::Metadata::Structural

namespace Quorvel::GenericContainer {

/// The numbers by which the essence container labels of most mappings name the wrapping, and the byte that has them.
namespace WrappingSchemes {
inline constexpr unsigned char FRAME = 1;
inline constexpr unsigned char CLIP = 2;
inline constexpr int LABEL_BYTE = 14;
} // namespace WrappingSchemes

/// Returns the one of the two element types that goes with the scheme. Throws InvalidValue, which names the analyzer,
/// for a scheme that is neither frame nor clip wrapping.
unsigned char elementTypeFor(
    unsigned char scheme, unsigned char frameWrapped, unsigned char clipWrapped, std::wstring_view analyzer);

/// This byte of a label has the version of the register in which the label first stood.
inline constexpr int LABEL_VERSION_BYTE = 7;

/// Returns the label with the bytes from index `first` on replaced. Indices count from 0.
Types::UniversalLabel withBytes(Types::UniversalLabel label, int first, std::initializer_list<std::uint8_t> bytes);

/// Tells bytes that trail the essence from damage inside it, when the next frame was not where it should be. Drops the
/// rest of the stream, but throws InvalidFormat with the reader's present offset if `frameStart` finds another frame.
void enforceNoLaterFrame(DataIO::SliceReader& reader, DataIO::SyncWordFinder& frameStart, std::wstring const& codec);

/// Returns the descriptor that the package has, or null. Throws InvalidStructure when that is no multiple descriptor,
/// as no further essence can then be described in the package.
Metadata::Structural::MultipleDescriptor* multipleDescriptorOf(Metadata::Structural::SourcePackage const* package);

/// Returns the count, or the largest value of T if that is smaller.
template <std::unsigned_integral T>
constexpr T saturated(std::uint64_t count)
{
    return count < std::numeric_limits<T>::max() ? static_cast<T>(count) : std::numeric_limits<T>::max();
}

/// Returns "30000/1001", as messages show rates.
std::wstring fractionText(Templates::Rational<int> const& fraction);

/// Returns " (sound element 2)", with which messages tell the elements of a container apart.
std::wstring elementText(EssenceAnalyzer::EssenceAnalyzerType kind, std::size_t number);

/// Throws InvalidFormat, with the expression and "Bitstream <what> information has changed. It was '<before>' and
/// changed to '<now>' for frame <frame>.", unless the two values are equal.
void enforceUnchanged(char const* expression, char const* what, long long before, long long now, long long frame);

} // namespace Quorvel::GenericContainer
