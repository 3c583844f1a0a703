/*
 * Tests a guard that returns a source to its position at the end of a scope. The fake source moves
 * by plain arithmetic, and its mocked seek reveals each attempt to go back.
 */
#include <Quorvel/DataIO/RandomAccess.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/SourcePositionScopeGuard.h>

#include <gmock/gmock.h>

using namespace Quorvel;

namespace {

class Source : public DataIO::RandomAccessDataSource {
public:
    std::uint64_t absoluteOffset() const override { return position; }
    bool endOfStream() const override { return false; }
    std::uint64_t read(std::uint8_t*, std::uint64_t size) override { return skip(size); }
    std::uint64_t skip(std::uint64_t size) override { return position += size, size; }
    std::uint64_t remaining() const override { return 0; }
    void discard() override {}
    MOCK_METHOD(std::uint64_t, seek, (std::uint64_t), (override));

    std::uint64_t position = 5;
};

TEST(SourcePositionScopeGuard, SeeksBackOnlyWhereNeeded)
{
    // A strict mock fails on a seek that no expectation covers, so the two scopes below must not
    // cause one.
    testing::StrictMock<Source> source;
    {
        Utils::SourcePositionScopeGuard const unmoved(source);
    }
    {
        Utils::SourcePositionScopeGuard dismissed(source);
        source.skip(1);
        dismissed.dismiss();
    }
    EXPECT_CALL(source, seek(6)).WillOnce([](auto) -> std::uint64_t { QUORVEL_THROW(IOError, "Gone"); });
    // Built at 6 and destroyed before the source, at the end of the test. The exception from seek
    // must stay inside the destructor, or the program would terminate.
    Utils::SourcePositionScopeGuard const guard(source);
    source.skip(1);
}

} // namespace
