#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/Exceptions/BaseException.h>
#include <Quorvel/KLV/LocalElement.h>
#include <Quorvel/KLV/Reader.h>
#include <Support/Bytes.h>
#include <Support/Failure.h>
#include <Support/Header.h>
#include <Support/Paths.h>

#include <gmock/gmock.h>

#include <map>
#include <set>

using namespace Quorvel;
using namespace Quorvel::Tests;

namespace {

/// The key and the properties of a set, by their labels, or by their tags when the primer pack does not have them.
using SetContent = std::pair<std::wstring, std::multimap<std::wstring, std::string>>;

/// All sets. Made without the classes under test.
std::multiset<SetContent> contentOf(Bytes const& header)
{
    DataIO::BorrowedDataSource source(header);
    KLV::Reader reader(source);
    std::uint64_t skipped = 0;
    Packs::PrimerPack const primer(*reader.nextKLV(skipped, 0));
    std::multiset<SetContent> content;
    while (!source.endOfStream()) {
        auto const packet = reader.nextKLV(skipped, 0);
        if (KLV::isFillItem(packet->key()))
            continue;
        SetContent set{packet->key().toString(Types::DOTTED_HEXADECIMAL_REPRESENTATION), {}};
        while (KLV::isMXFDefaultLocalSet(packet->key()) && packet->value().remaining() > 0) {
            KLV::LocalElement item(packet->value());
            Types::UniversalLabel const* const label = primer.find(item.tag());
            std::string value(item.length(), 0);
            item.value().readValue(reinterpret_cast<std::uint8_t*>(value.data()), value.size());
            set.second.emplace(label ? label->toString(Types::DOTTED_HEXADECIMAL_REPRESENTATION)
                                     : item.tag().toString(Types::DOTTED_HEXADECIMAL_REPRESENTATION),
                value);
        }
        content.insert(set);
    }
    return content;
}

/// The same header with what other programs may add: a set and a pack of which the dictionary knows nothing. The set
/// has an InstanceUID and a property whose tag stands in no primer pack.
Bytes withForeignParts(Bytes const& header)
{
    Bytes const set = {0x06, 0x0E, 0x2B, 0x34, 0x02, 0x53, 0x01, 0x01, 0x0E, 0x77, 0, 0, 0, 0, 0, 0, // its length is 25
        25, 0x3C, 0x0A, 0, 16, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 0xFF, 0xF0, 0, 1, 7};
    Bytes const pack = {0x06, 0x0E, 0x2B, 0x34, 0x02, 0x05, 0x01, 0x01, 0x0E, 0x77, 0, 0, 0, 0, 0, 0, 2, 8, 9};
    return joined({header, set, pack});
}

class Header : public testing::TestWithParam<wchar_t const*> {
protected:
    Bytes const header_ = withForeignParts(headerOf(dataFile(GetParam())));
};

TEST_P(Header, OfAFileIsWrittenAsItWasRead)
{
    Bytes const copy = written(*readHeader(header_, standardDictionary()));
    EXPECT_EQ(contentOf(copy), contentOf(header_));
    EXPECT_TRUE(written(*readHeader(copy, standardDictionary())) == copy);
}

TEST_P(Header, MayBeDamagedAnywhere)
{
    std::set<std::wstring> failures;
    auto const tryToCopy = [&](Bytes const& damaged) {
        try {
            written(*readHeader(damaged, standardDictionary()));
        } catch (Exceptions::BaseException const& failure) {
            failures.insert(Tests::classOf(failure));
        }
    };
    for (std::size_t i = 0; i < header_.size(); i += 5) {
        Bytes damaged = header_;
        damaged[i] = static_cast<std::uint8_t>(damaged[i] + 1 + i % 255);
        tryToCopy(damaged);
    }
    for (std::size_t size = 0; size < header_.size(); size += 50)
        tryToCopy(Bytes(header_.begin(), header_.begin() + static_cast<std::ptrdiff_t>(size)));
    // No primer pack or no packet, or no preface to write.
    EXPECT_THAT(failures, testing::IsSubsetOf<std::wstring>({L"InvalidFormat", L"InvalidKey", L"InvalidStructure",
                              L"KeyNotFound", L"NotEnoughData", L"InvalidLength"}));
}

INSTANTIATE_TEST_SUITE_P(Files, Header, testing::Values(L"op1a-mpeg2-pcm.mxf", L"opatom-pcm.mxf"));

} // namespace
