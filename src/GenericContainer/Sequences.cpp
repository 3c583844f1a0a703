/*
 * Keeps a sequence, its components and the header metadata in step when components are removed or
 * the duration changes. setSequenceDuration walks the components from the front and uses
 * removeComponent for those past the new end.
 */
#include "Sequences.h"

#include <Quorvel/GenericContainer/DescriptorValues.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/Sequence.h>
#include <Quorvel/Metadata/Structural/StructuralComponent.h>

#include <optional>

namespace Quorvel::GenericContainer {

using namespace Metadata::Structural;

void removeComponent(Sequence& sequence, unsigned int index)
{
    // A listener may delete the set as soon as nothing refers to it, so its identity is copied first.
    std::optional<Types::UUID> identity;
    if (StructuralComponent const* const component = sequence.structuralComponent(index))
        identity = *component->instanceUID();
    sequence.removeStructuralComponent(index);
    // Without partition metadata as owner, the component only leaves the sequence.
    auto* const metadata = dynamic_cast<Metadata::PartitionMetadata*>(sequence.owner());
    if (metadata && identity)
        metadata->removeMetadataSet(*identity);
}

void setSequenceDuration(Sequence& sequence, long long duration)
{
    setProperty(sequence, &Sequence::duration, duration);
    long long remaining = duration;
    for (unsigned int index = 0, count = sequence.structuralComponentsCount(); index < count; ++index) {
        StructuralComponent* const component = sequence.structuralComponent(index);
        if (!component)
            return;
        // An absent duration is represented by -1.
        long long const length = component->duration() ? component->duration()->value() : -1;
        // With lengths 10, 20 and 30 and a new duration of 25, the second component is cut to 15
        // and the third removed. With 100, the last one grows to 70.
        if (index + 1 == count || length >= remaining) {
            setProperty(*component, &StructuralComponent::duration, remaining);
            // Removing from the back keeps the lower indexes valid.
            while (--count > index)
                removeComponent(sequence, count);
            return;
        }
        if (length < 0)
            return; // Nobody knows where the next component begins.
        remaining -= length;
    }
}

} // namespace Quorvel::GenericContainer
