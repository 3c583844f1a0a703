#include "Header.h"

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/KLV/LocalElement.h>
#include <Quorvel/KLV/Reader.h>
#include <Support/Paths.h>

#include <gtest/gtest.h>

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
    DataIO::BorrowedDataSource source(header.data(), header.size());
    KLV::Reader reader(source);
    std::uint64_t skipped = 0;
    Packs::PrimerPack const primer(*reader.nextKLV(skipped, 0));
    std::multiset<SetContent> content;
    while (!source.endOfStream()) {
        auto const packet = reader.nextKLV(skipped, 0);
        if (KLV::isFillItem(packet->key()))
            continue;
        SetContent set{packet->key().toString(Types::DOTTED_HEXADECIMAL_REPRESENTATION), {}};
        while (packet->value().remaining() > 0) {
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

class Header : public testing::TestWithParam<wchar_t const*> {};

TEST_P(Header, OfAFileIsWrittenAsItWasRead)
{
    Bytes const original = headerOf(dataFile(GetParam()));
    auto const metadata = readHeader(original, standardDictionary());
    metadata->prefaceKAGSize(512);
    Bytes const copy = written(*metadata);
    EXPECT_EQ(contentOf(copy), contentOf(original));
    auto const again = readHeader(copy, standardDictionary());
    again->prefaceKAGSize(512);
    EXPECT_TRUE(written(*again) == copy);
}

INSTANTIATE_TEST_SUITE_P(Files, Header, testing::Values(L"op1a-mpeg2-pcm.mxf", L"opatom-pcm.mxf"));

} // namespace
