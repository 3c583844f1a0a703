#pragma once

#include <Quorvel/MXFIO/IndexTableGenerator.h>
#include <Quorvel/MXFIO/KLVSource.h>

#include <memory>

namespace Quorvel::Metadata::Structural {
class SourcePackage;
}

namespace Quorvel::Types {
class UniversalLabel;
}

namespace Quorvel::GenericContainer {

/// The KLV packets of one generic container (SMPTE ST 379), with what a file writer needs to describe and index them.
/// `Multiplexer::Mux` and `ClipWrapper::Wrapper` make such sources.
class Source : public MXFIO::KLVSource {
public:
    /// Writes the durations into the header metadata. The writer calls it once, after the last `next`.
    virtual void finalize() = 0;

    /// Returns the file package of the container, which belongs to the header metadata.
    virtual Metadata::Structural::SourcePackage* sourcePackage() = 0;
    virtual Types::UniversalLabel const& essenceContainerUL() const = 0;
    /// Returns the number of content packages per second.
    virtual Templates::Rational<int> const& packageRate() const = 0;
    /// Tells whether each element takes the same number of bytes in every content package.
    virtual bool isCBE() const = 0;

    /// Replaces the generator of the container's index table; null leaves the container without one.
    virtual void indexTableGenerator(std::unique_ptr<MXFIO::IndexTableGenerator> generator) = 0;
    /// Returns the generator, which the source owns, or null.
    virtual MXFIO::IndexTableGenerator* indexTableGenerator() = 0;
};

} // namespace Quorvel::GenericContainer
