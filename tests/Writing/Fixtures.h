#pragma once

#include "WalkedFile.h"

#include <Support/Failure.h>
#include <Support/MemoryFile.h>

#include <Quorvel/MXFIO/Creator.h>
#include <Quorvel/OPBuilders/GenericOPBuilder.h>

#include <gmock/gmock.h>

namespace Quorvel::Tests {

using namespace MXFIO;
using Container = std::unique_ptr<GenericContainer::Source>;

/// Returns the samples of so many edit units of sound at 25/1.
std::string samples(int editUnits);

/// Returns a generic stream of so many packets, whose values are "generic data".
std::unique_ptr<GenericStream::Source> genericStream(int packets, unsigned int kagSize = 0);

/// The header metadata of a file under test, with one material package that plays all containers.
struct Production {
    Production();

    /// These return a container of `samples(editUnits)`.
    Container frameWrapped(int editUnits, unsigned int kagSize = 1);
    Container clipWrapped(int editUnits);

    /// Adds a frame-wrapped container that has an index entry for each edit unit, and returns its BodySID.
    std::uint32_t add(PullCreator& creator, int editUnits, IndexTableGeneration body = INDEX_NEW_SEGMENTS,
        IndexTableGeneration footer = INDEX_NONE);

    /// Writes all units as a host does, with the builder's updates.
    void writeUnits(Creator& creator);

    /// The analyzers that are made from now on lose this edit unit, counted from 1, in an IOError.
    int failingUnit = 0;
    OPBuilders::GenericOPBuilder builder;
    Templates::SharedPtr<Metadata::PartitionMetadata> metadata = builder.metadata();
    OPBuilders::MaterialPackageProxy& material;
};

/// Applies the patches and rewrites all partitions as closed.
void close(Creator& creator, DataIO::RandomAccessDataSink& sink);

/// A container as a host might write it. It hands everything on to another one, and counts.
class ForwardingSource : public GenericContainer::Source {
public:
    ForwardingSource(Container inner, int& finalizeCount) : inner_(std::move(inner)), finalizeCount_(finalizeCount) {}

    bool next(DataIO::Chain& output, bool& unitBoundary, Templates::SharedPtr<FutureUpdater>& updater,
        Templates::Rational<long long>& duration) override
    {
        EXPECT_EQ(finalizeCount_, 0) << "A finalized source is pulled.";
        return inner_->next(output, unitBoundary, updater, duration);
    }
    bool done() const override { return inner_->done(); }
    unsigned int kagSize() const override { return inner_->kagSize(); }
    void finalize() override
    {
        ++finalizeCount_;
        inner_->finalize();
    }
    Metadata::Structural::SourcePackage* sourcePackage() override { return inner_->sourcePackage(); }
    Types::UniversalLabel const& essenceContainerUL() const override { return inner_->essenceContainerUL(); }
    Templates::Rational<int> const& packageRate() const override { return inner_->packageRate(); }
    bool isCBE() const override { return inner_->isCBE(); }
    void indexTableGenerator(std::unique_ptr<IndexTableGenerator> generator) override
    {
        inner_->indexTableGenerator(std::move(generator));
    }
    IndexTableGenerator* indexTableGenerator() override { return inner_->indexTableGenerator(); }

private:
    Container inner_;
    int& finalizeCount_;
};

} // namespace Quorvel::Tests
