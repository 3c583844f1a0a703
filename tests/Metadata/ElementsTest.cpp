/*
 * Changes the elements of one set and checks both what they hold afterwards and what a listener
 * heard about it. The fixture creates two sets in the same metadata, of class 1 with the elements
 * under test and of class 2 as a target for references, and a Recorder that turns events into
 * short text. Reading that text also clears it, so each expectation covers the changes since the
 * last reading. Refused changes must throw, leave the element as it was and tell the listener
 * nothing.
 */
#include "Fixtures.h"

#include <Quorvel/Metadata/DarkParsedGroup.h>
#include <Support/Failure.h>

#include <gtest/gtest.h>

using namespace Quorvel;
using namespace Quorvel::Metadata;
using Tests::failureOf;

namespace {

class Elements : public testing::Test {
protected:
    // The sets already exist when the body runs, so their creation is not in the recorder's log.
    Elements() { metadata_->addMetadataListener(recorder_, false); }

    template <typename T>
    T& element(Types::UniversalLabel const& label)
    {
        return elementOf<T>(set_, label);
    }

    // Has to stay above the two sets: members are initialised in the order of declaration, and
    // both sets are created from this one.
    std::unique_ptr<PartitionMetadata> metadata_ = newMetadata();
    MetadataSet* set_ = metadata_->createMetadataSet(key(1));
    MetadataSet* other_ = metadata_->createMetadataSet(key(2));
    Templates::SharedPtr<Recorder> recorder_{new Recorder};
};

template <typename T>
std::unique_ptr<T> listOf(std::initializer_list<std::uint32_t> numbers)
{
    // The item size is 4 because the items are UInt32. The same code makes an Array or a Batch.
    auto list = std::make_unique<T>(4);
    for (std::uint32_t const value : numbers)
        list->append(number(value));
    return list;
}

TEST_F(Elements, TellOfChangesWhileTheOldValueIsStillThere)
{
    auto& count = element<SimpleElement>(COUNT);
    count.set(number(5));
    count.set(number(6));
    // Count is required, so the second argument is needed to remove its value. The repeated call
    // finds nothing to remove and is not heard, hence three events for four calls.
    count.set(nullptr, true);
    count.set(nullptr, true);
    EXPECT_EQ(recorder_->heard(), "1+5 1:5>6 1-6 ");

    auto& numbers = element<ArrayElement>(NUMBERS);
    numbers.append(number(7));
    numbers.insertAt(0, number(8));
    // 8 bytes for the count and size of the items, then two items of 4 bytes.
    EXPECT_EQ(numbers.totalLength(), 16u);
    numbers.remove(1);
    // Each event shows the collection before the change: 8 is inserted while it is still {7}, and
    // index 1 is removed while it is still {8 7}.
    EXPECT_EQ(recorder_->heard(), "2:{}[0]+7 2:{7}[0]+8 2:{8 7}[1]- ");
    numbers.set(listOf<Types::Array>({1, 2}));
    numbers.set(nullptr);
    EXPECT_EQ(recorder_->heard(), "2:{8}>{1 2} 2-{1 2} ");
}

TEST_F(Elements, ReferToSetsByTheirIdentity)
{
    auto& child = element<ReferenceElement>(CHILD);
    child.set(other_);
    EXPECT_TRUE(child.value()->uuid() == *other_->instanceUID());
    child.set(nullptr);
    EXPECT_TRUE(child.empty());

    auto& children = element<ArrayReferenceElement>(CHILDREN);
    children.set(std::make_unique<Types::Array>(0)); // as it is read from files when it has no items
    children.insertAt(0, other_);
    // Children may refer to class 2 only, but this way of inserting does not check the class of
    // the target, so a reference to the class 1 set gets in. It moves the first reference to index
    // 1; the length is 8 + 2 * 16 = 40.
    children.insertUnverifiedReferenceAt(0, std::make_unique<Types::StrongReference>(*set_->instanceUID()));
    EXPECT_EQ(children.totalLength(), 40u);
    EXPECT_TRUE(dynamic_cast<Types::StrongReference const&>(children.at(1)).uuid() == *other_->instanceUID());
    element<BatchReferenceElement>(FRIENDS).append(set_);
    EXPECT_TRUE(dynamic_cast<Types::WeakReference const*>(&element<BatchReferenceElement>(FRIENDS).at(0)));
}

TEST_F(Elements, RefuseWhatTheDictionaryDoesNotAllow)
{
    auto& count = element<SimpleElement>(COUNT);
    auto& numbers = element<ArrayElement>(NUMBERS);
    auto& child = element<ReferenceElement>(CHILD);
    auto& children = element<ArrayReferenceElement>(CHILDREN);
    DarkParsedGroup const foreign(key(9), nullptr);
    // The cases need exactly one item: removing index 0 would go below the minimum of 1, while
    // index 1 is already out of bounds, and inserting at 2 leaves a gap after the end. The cases
    // share this state, so a change that slipped through would disturb those after it.
    numbers.append(number(1));
    // Drops the event of the append, so that the log must still be empty after the refused
    // changes.
    recorder_->heard();

    struct {
        std::function<void()> change;
        wchar_t const* failure;
    } const cases[] = {
        {[&] { count.set(nullptr); }, L"InvalidChange: Value 'Count' is required according to Schema"},
        {[&] { count.set(std::make_unique<Types::UInt8>(1)); },
            L"InvalidChange: Value 'Count': Setting value with an invalid type. Value Type of new value: UInt8 Value "
            L"type of element UInt32"},
        {[&] { numbers.append(std::make_unique<Types::Int32>(1)); },
            L"InvalidChange: Value 'Numbers': Setting value with an invalid Sub Type in a collection."},
        {[&] { numbers.append(nullptr); },
            L"InvalidChange: Value 'Numbers': There is no element to add to this collection."},
        {[&] { numbers.insertAt(2, number(1)); },
            L"IndexOutOfBounds: Trying to insert an element past the end of the data"},
        {[&] { numbers.remove(0); },
            L"InvalidChange: Value 'Numbers': Schema does not allow less than 1 elements in the collection."},
        {[&] { numbers.remove(1); }, L"IndexOutOfBounds: Index out of bounds"},
        {[&] { numbers.at(1); }, L"IndexOutOfBounds: Trying to access a element beyond the end of data"},
        {[&] {
             // Numbers holds at most two items, so the third is too many even when the whole list
             // is replaced at once.
             numbers.set(listOf<Types::Array>({1, 2, 3}));
         },
            L"InvalidChange: Value 'Numbers': Schema only allows to add 2 elements to this collection."},
        {[&] { numbers.set(listOf<Types::Batch>({1})); },
            L"InvalidChange: Value 'Numbers': Collection can not be changed to another type!"},
        {[&] { child.set(set_); }, L"MetadataSetReferenceNotAllowed: ReferenceElement with UL "
                                   L"06.0e.2b.34.01.01.01.01.00.00.00.00.00.00.00.04 cannot "
                                   L"reference set with key '06.0e.2b.34.02.53.01.01.00.00.00.00.00.00.00.01'. Must "
                                   L"reference one of: [06.0e.2b.34.02.53.01.01.00.00.00.00.00.00.00.02]"},
        {[&] { children.append(&foreign); },
            L"MetadataSetReferenceNotAllowed: ReferenceElement with UL 06.0e.2b.34.01.01.01.01.00.00.00.00.00.00.00.05 "
            L"cannot "
            L"reference set with key '06.0e.2b.34.02.53.01.01.00.00.00.00.00.00.00.09'. Must "
            L"reference one of: [06.0e.2b.34.02.53.01.01.00.00.00.00.00.00.00.02]"},
        {[&] { children.append(nullptr); }, L"InvalidChange: There is no set to refer to."},
        {[&] { children.appendUnverifiedReference(std::make_unique<Types::WeakReference>(*set_->instanceUID())); },
            L"InvalidChange: Trying to set a WeakReference on a ArrayReferenceElement expecting a StrongReference"},
    };
    for (auto const& [change, failure] : cases)
        EXPECT_EQ(failureOf(change), failure);
    EXPECT_EQ(recorder_->heard(), "");
    EXPECT_TRUE(count.empty());
    EXPECT_EQ(numbers.size(), 1u);
    EXPECT_TRUE(children.empty());
}

} // namespace
