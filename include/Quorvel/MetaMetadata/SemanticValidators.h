#pragma once

namespace Quorvel::Metadata {
class Element;
}

namespace Quorvel::MetaMetadata {

/// AbstractSemanticValidator decides what the dictionary alone cannot tell: whether a set is incomplete because one of
/// its elements has no value.
class AbstractSemanticValidator {
public:
    virtual ~AbstractSemanticValidator() = default;
    virtual bool isIncomplete(Metadata::Element const* element) const = 0;
};

/// DefaultSemanticValidator knows the rule of SMPTE ST 377-1: static and event tracks have no duration, and so neither
/// have their sequences nor the descriptive metadata in these.
class DefaultSemanticValidator final : public AbstractSemanticValidator {
public:
    bool isIncomplete(Metadata::Element const* element) const override;
};

} // namespace Quorvel::MetaMetadata
