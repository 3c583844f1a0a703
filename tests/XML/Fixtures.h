#pragma once

#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Support/Bytes.h>
#include <Support/Failure.h>
#include <Support/Header.h>

#include <gmock/gmock.h>

namespace Quorvel::Tests {

using Metadata::MetadataSet;
using Metadata::PartitionMetadata;
using SharedDictionary = Templates::SharedPtr<MetaMetadata::Dictionary>;
using Partition = std::unique_ptr<PartitionMetadata>;

inline constexpr bool NESTED = true;
inline constexpr bool FLAT = false;

/// Reads pairs of hexadecimal digits, and passes over blanks and dots.
Bytes hex(std::string_view digits);

// These three name classes and properties by their "XMLTagName".
MetadataSet& addSet(PartitionMetadata& metadata, wchar_t const* className);
Metadata::Element& property(MetadataSet& set, wchar_t const* name);
Types::UniversalLabel labelOf(wchar_t const* name);

/// Gives a property the value that these bytes stand for in a file.
void put(MetadataSet& set, wchar_t const* name, Bytes const& bytes);

/// Makes a single reference refer to the target, or appends one to a list, whatever the class of the target.
void refer(Metadata::Element& reference, MetadataSet const& target);

/// Adds Sequences, each of which lists the next one so many times, and returns the first.
MetadataSet& addChain(PartitionMetadata& metadata, int length, int timesListed);

/// Returns the library's own form in UTF-8.
std::string exported(PartitionMetadata& metadata, bool nested, bool structuralOnly = false);
Partition imported(std::string const& xml, SharedDictionary const& dictionary = standardDictionary());
std::string regXML(PartitionMetadata const& metadata, MetadataSet const* root = nullptr);

/// Puts the elements into a root element that declares the prefixes of the standard dictionary.
std::string document(std::string const& elements);

/// Removes the layout between elements.
std::string compact(std::string const& xml);
/// Returns what xmllint finds for an XPath expression, in which `%Name` stands for an element of any namespace.
std::string xpath(std::string const& xml, std::string const& expression);

/// Describes all sets with the bytes of their values, a line for each, but for what a round trip may change: the sets
/// are numbered instead of named by their InstanceUIDs, texts lose their padding, and empty collections are left out.
std::string listing(PartitionMetadata const& metadata);

} // namespace Quorvel::Tests
