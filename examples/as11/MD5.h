#pragma once

#include <Quorvel/DataIO/DataSource.h>

#include <string>

/// Returns the MD5 sum (RFC 1321) of what is left of the source, in hexadecimal. The library computes no checksums.
std::wstring md5Of(Quorvel::DataIO::DataSource& source);
