#include "CreatorStreams.h"

#include "GenericStreamPartitionWriter.h"

#include <algorithm>
#include <string>

namespace Quorvel::MXFIO {

namespace {

void checkGiven(KLVSource const* source)
{
    if (!source)
        QUORVEL_THROW(InvalidValue, "The source of a stream must not be null.");
}

[[noreturn]] void throwInUse(std::wstring const& name, std::uint32_t sid)
{
    QUORVEL_THROW(InvalidValue, L"The " + name + L" " + std::to_wstring(sid) + L" is in use.");
}

} // namespace

CreatorStreams::CreatorStreams(CreatorSettings const& settings) : settings_(settings)
{
    handlers_[DEFAULT_HANDLER].writer = std::make_unique<BasePartitionWriter>(settings.context, settings.metadataSpace);
}

std::uint32_t CreatorStreams::addEssenceContainer(ContainerSetup setup)
{
    checkGiven(setup.source.get());
    if (setup.external) {
        externalSources_.push_back(std::move(setup.source));
        return 0;
    }
    std::uint32_t const bodySID = nextBodySID();
    std::uint32_t const indexSID = generateIndexSID(streamsAdded_);
    if (isIndexSIDTaken(indexSID))
        throwInUse(L"IndexSID", indexSID);
    handlers_.emplace(bodySID, containerHandler(std::move(setup), bodySID, indexSID));
    return bodySID;
}

std::uint32_t CreatorStreams::addGenericStream(std::unique_ptr<GenericStream::Source> source, std::uint32_t kagSize)
{
    checkGiven(source.get());
    std::uint32_t const bodySID = nextBodySID();
    auto writer = std::make_unique<GenericStreamPartitionWriter>(std::move(source), bodySID);
    writer->kagSize(kagSize);
    handlers_.emplace(bodySID, SourceHandler{std::move(writer)});
    return bodySID;
}

void CreatorStreams::substitute(std::uint32_t bodySID, ContainerSetup setup)
{
    checkGiven(setup.source.get());
    SourceHandler& handler = handlers_.at(bodySID);
    std::uint32_t indexSID = generateIndexSID(bodySID);
    if (isIndexSIDTaken(indexSID)) {
        if (handler.writer->indexSID() == 0)
            throwInUse(L"IndexSID", indexSID);
        indexSID = handler.writer->indexSID();
    }
    handler = containerHandler(std::move(setup), bodySID, indexSID);
}

std::vector<GenericContainer::Source*> CreatorStreams::containerSources() const
{
    std::vector<GenericContainer::Source*> sources;
    for (auto const& [bodySID, handler] : handlers_)
        if (auto const* const writer = dynamic_cast<PartitionWriter const*>(handler.writer.get()))
            sources.push_back(writer->source());
    return sources;
}

void CreatorStreams::sidGenerator(std::unique_ptr<AbstractSIDGenerator> generator)
{
    QUORVEL_ENFORCE(InvalidType, generator, "sidGenerator.get () != 0", "SID Generator must be valid object!");
    sidGenerator_ = std::move(generator);
}

std::uint32_t CreatorStreams::nextBodySID()
{
    std::uint32_t const bodySID = sidGenerator_->bodySID(++streamsAdded_);
    QUORVEL_ENFORCE(InvalidValue, bodySID > 0, "currentBodySID > 0", "BodySID value must be greater than 0!");
    if (hasStream(bodySID))
        throwInUse(L"BodySID", bodySID);
    return bodySID;
}

std::uint32_t CreatorStreams::generateIndexSID(std::uint32_t n) const
{
    std::uint32_t const indexSID = sidGenerator_->indexSID(n);
    QUORVEL_ENFORCE(InvalidValue, indexSID > 0, "currentIndexSID > 0", "IndexSID value must be greater than 0!");
    return indexSID;
}

bool CreatorStreams::isIndexSIDTaken(std::uint32_t indexSID) const
{
    return std::any_of(handlers_.begin(), handlers_.end(),
        [indexSID](auto const& entry) { return entry.second.writer->indexSID() == indexSID; });
}

SourceHandler CreatorStreams::containerHandler(
    ContainerSetup setup, std::uint32_t bodySID, std::uint32_t indexSID) const
{
    return {std::make_unique<PartitionWriter>(
        std::move(setup), bodySID, indexSID, settings_.context, settings_.metadataSpace)};
}

} // namespace Quorvel::MXFIO
