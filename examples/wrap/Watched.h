#pragma once

#include <Quorvel/GenericContainer/EditUnit.h>

namespace Wrap {

/// What has become of an input, for the program's warnings and error messages.
struct Usage {
    virtual ~Usage() = default;

    /// The analyzer has handed out so many seconds, and has handed out or passed over so many bytes.
    unsigned long long bytes = 0;
    Quorvel::Templates::Rational<long long> seconds;
    /// The analyzer had further edit units when the file ended.
    bool hadMore = false;
    /// An exception has come out of the analyzer.
    bool failed = false;
};

/// An analyzer that keeps account of its input. A host that needs no such report uses the analyzer as it is.
template <typename Analyzer>
class Watched final : public Analyzer, public Usage {
public:
    using Analyzer::Analyzer;

    bool nextEditUnit(Quorvel::GenericContainer::EditUnit& unit) override
    {
        auto const sizeBefore = unit.data.size();
        if (!watch([&] { return Analyzer::nextEditUnit(unit); }))
            return false;
        bytes += unit.data.size() - sizeBefore + unit.skippedByteCount;
        seconds = seconds + Quorvel::Templates::Rational<long long>(unit.duration);
        return true;
    }

    bool setMetadata(Quorvel::Metadata::PartitionMetadata& metadata,
        Quorvel::Metadata::Structural::SourcePackage* package, unsigned int trackNumber, unsigned int trackID) override
    {
        return watch([&] { return Analyzer::setMetadata(metadata, package, trackNumber, trackID); });
    }

    bool done() override
    {
        return watch([&] { return Analyzer::done(); });
    }

    bool finalize() override
    {
        hadMore = hadMore || !done();
        return Analyzer::finalize();
    }

private:
    template <typename Operation>
    bool watch(Operation operation)
    {
        failed = true;
        bool const result = operation();
        failed = false;
        return result;
    }
};

} // namespace Wrap
