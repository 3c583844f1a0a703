#pragma once

#include <Quorvel/KLV/Key.h>
#include <Quorvel/MetaMetadata/Dictionary.h>
#include <Quorvel/Metadata/Element.h>
#include <Quorvel/Packs/PartitionPack.h>
#include <Quorvel/Types/UniversalLabel.h>

#include <string>

// What the keys and labels of a file are called.

/// The standard dictionary, loaded at the first call.
Quorvel::Templates::SharedPtr<Quorvel::MetaMetadata::Dictionary> dictionary();
/// The name that the dictionary gives a set class or a property.
std::string nameOf(Quorvel::MetaMetadata::PropertyMap const& definition);

/// The name of a property; of one that the dictionary does not have, the tag by which the file calls it.
std::string nameOf(Quorvel::Metadata::Element const& element);
/// What a packet is: "picture", "index table segment" or, for a set that the dictionary knows, its name.
std::string nameOf(Quorvel::KLV::Key const& key);
/// "body partition, closed and complete"
std::string nameOf(Quorvel::Packs::PartitionPack const& pack);
/// What the label of an operational pattern, a data definition or a property stands for: "OP1a", "picture" or "Track
/// ID". Empty for all others.
std::string nameOf(Quorvel::Types::UniversalLabel const& label);
