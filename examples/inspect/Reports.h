#pragma once

#include <Quorvel/DataIO/RandomAccess.h>

// What inspect can print of a file. All say what is wrong with it and show the rest, and throw KeyNotFound or
// NotEnoughData only for what is no MXF file at all.

/// Who wrote the file, its packages and its partitions.
void printSummary(Quorvel::DataIO::RandomAccessDataSource& source);
/// All header metadata as a tree: below each set those that it owns.
void printMetadata(Quorvel::DataIO::RandomAccessDataSource& source);
/// The packets, those of essence summed up for each partition.
void printPackets(Quorvel::DataIO::RandomAccessDataSource& source);
/// The packets one by one.
void printAllPackets(Quorvel::DataIO::RandomAccessDataSource& source);
