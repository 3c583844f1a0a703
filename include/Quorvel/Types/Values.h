#pragma once

// This header includes every value class.
#include <Quorvel/Types/AUID.h>
#include <Quorvel/Types/Collection.h>
#include <Quorvel/Types/J2K.h>
#include <Quorvel/Types/LocalTag.h>
#include <Quorvel/Types/Numbers.h>
#include <Quorvel/Types/OpaqueValues.h>
#include <Quorvel/Types/ProductVersion.h>
#include <Quorvel/Types/RGBALayout.h>
#include <Quorvel/Types/Rational.h>
#include <Quorvel/Types/Reference.h>
#include <Quorvel/Types/Strings.h>
#include <Quorvel/Types/Timestamp.h>
#include <Quorvel/Types/UMID.h>
#include <Quorvel/Types/UUID.h>
#include <Quorvel/Types/UniversalLabel.h>
