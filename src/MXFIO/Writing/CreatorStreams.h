#pragma once

#include "CreatorSettings.h"
#include "PartitionWriter.h"

#include <Quorvel/GenericStream/Source.h>
#include <Quorvel/MXFIO/DefaultSIDGenerator.h>

#include <map>
#include <memory>
#include <vector>

namespace Quorvel::MXFIO {

/// The writer of one stream, and how far the stream has come in its partition and in its turn.
struct SourceHandler {
    std::unique_ptr<AbstractPartitionWriter> writer;
    std::uint32_t editUnitsInPartition = 0;
    Templates::Rational<long long> partitionTime = {};
    /// These are the seconds written, less the multiplex periods that the stream has served.
    Templates::Rational<long long> multiplexTime = {};
};

/// Owns the streams of a PullCreator and gives them their IDs.
class CreatorStreams {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// The key is the BodySID.
    using Handlers = std::map<std::uint32_t, SourceHandler>;
    /// The handler with this key has no stream. It writes the partitions that belong to none.
    static constexpr std::uint32_t DEFAULT_HANDLER = 0;

    explicit CreatorStreams(CreatorSettings const& settings);

    // These return the BodySID.
    std::uint32_t addEssenceContainer(ContainerSetup setup);
    std::uint32_t addGenericStream(std::unique_ptr<GenericStream::Source> source, std::uint32_t kagSize);

    bool hasStream(std::uint32_t bodySID) const { return bodySID != DEFAULT_HANDLER && handlers_.contains(bodySID); }
    /// Replaces a stream that is there. After a failure the old one stays.
    void substitute(std::uint32_t bodySID, ContainerSetup setup);

    Handlers& handlers() { return handlers_; }
    std::vector<std::unique_ptr<GenericContainer::Source>> const& externalSources() const { return externalSources_; }
    std::vector<GenericContainer::Source*> containerSources() const;

    void sidGenerator(std::unique_ptr<AbstractSIDGenerator> generator);
    AbstractSIDGenerator* sidGenerator() const { return sidGenerator_.get(); }

private:
    std::uint32_t nextBodySID();
    std::uint32_t generateIndexSID(std::uint32_t n) const;
    bool isIndexSIDTaken(std::uint32_t indexSID) const;
    SourceHandler containerHandler(ContainerSetup setup, std::uint32_t bodySID, std::uint32_t indexSID) const;

    CreatorSettings const& settings_;
    std::unique_ptr<AbstractSIDGenerator> sidGenerator_ = std::make_unique<DefaultSIDGenerator>();
    std::uint32_t streamsAdded_ = 0;
    Handlers handlers_;
    std::vector<std::unique_ptr<GenericContainer::Source>> externalSources_;
};

} // namespace Quorvel::MXFIO
