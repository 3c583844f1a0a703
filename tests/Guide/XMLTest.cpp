/*
 * Checks that the metadata of an MXF file survives the trip into an XML document and back. Tests
 * work on a private copy of a sample: they save its document, change either the file or the
 * document, and restore one from the other. A successful restore is judged by ffprobe and by the
 * metadata read back, a refused one by the bytes of the file, which must not have changed.
 */
#include "XML.h"

#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Metadata/Structural/Sets.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/StandardDictionary.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <regex>

namespace Quorvel::Tests {
namespace {

using namespace Metadata::Structural;
using testing::IsEmpty;

class XML : public testing::Test {
protected:
    XML() { writeFile(file_, readFile(dataFile(L"small-two-tracks.mxf"))); }

    Jobs::HeaderMetadata metadata() const { return Jobs::headerMetadataOf(file_.c_str(), dictionary_); }
    void replaceInDocument(char const* pattern, char const* replacement) const
    {
        writeString(document_, std::regex_replace(readString(document_), std::regex(pattern), replacement));
    }

    // Members are initialised in this order, so folder_ must stay above the two paths built from
    // it. The constructor body runs last and fills file_.
    Jobs::Dictionary const dictionary_ = Jobs::loadDictionary(dictionaryFile().c_str());
    TemporaryFolder const folder_;
    std::wstring const file_ = folder_ / L"file.mxf";
    std::wstring const document_ = folder_ / L"own.xml";
};

TEST_F(XML, IsReadByParsersAndByTheLibrary)
{
    std::wstring const regXML = folder_ / L"reg.xml";
    Jobs::saveXML(file_.c_str(), document_.c_str(), dictionary_);
    Jobs::saveRegXML(file_.c_str(), regXML.c_str(), regXMLDictionary());
    // Parsing with --noout prints nothing but errors, so this asks only whether both documents are
    // well formed.
    outputOf("xmllint --noout " + shellWord(document_) + " " + shellWord(regXML));

    // The document takes back what has changed since.
    std::string const streams = ffprobe("-show_streams", file_);
    auto const size = metadata()->size();
    Jobs::Change const removeTrack = [](auto const& changed) {
        std::list<TimelineTrack*> tracks;
        getAllEssenceTracks(Jobs::materialPackageOf(changed.get()), tracks);
        Jobs::remove(*changed, tracks.back());
    };
    EXPECT_THAT(Jobs::edit(file_.c_str(), dictionary_, removeTrack), IsEmpty());
    // Without this check, an edit that did nothing would let the comparisons after the restore
    // pass.
    EXPECT_NE(ffprobe("-show_streams", file_), streams);
    EXPECT_THAT(Jobs::restoreFromXML(file_.c_str(), document_.c_str(), dictionary_), IsEmpty());
    EXPECT_EQ(ffprobe("-show_streams", file_), streams);
    // ffprobe shows streams only. The count of sets also reveals one that was lost or left behind
    // in the restore.
    EXPECT_EQ(metadata()->size(), size);
}

TEST_F(XML, NamesTheAuthorOfWhatHasChangedInTheDocument)
{
    // Some programs write texts without a zero at the end. The names of the timecode tracks get an "s" in its place.
    std::string bytes = readString(file_);
    // The pattern is "de" in big-endian UTF-16 with its 16-bit zero. It holds zero bytes, so its
    // length must be given.
    std::string const end("\0d\0e\0\0", 6);
    // Writing 's' into the last byte turns 00 00 into 00 73, which keeps the length of the text.
    // The match is destroyed by that, so searching again from the same position moves on.
    for (std::size_t at = 0; (at = bytes.find(end, at)) != bytes.npos;)
        bytes[at + 5] = 's';
    writeString(file_, bytes);

    Jobs::saveXML(file_.c_str(), document_.c_str(), dictionary_);
    replaceInDocument("Source Package", "A006");
    wchar_t const *const path = file_.c_str(), *const document = document_.c_str();
    Jobs::Dictionary const& dictionary = dictionary_;

    Jobs::Application const application(L"Company", L"Product", L"1.0", Jobs::Application().productUID);
    Jobs::Change const change = Jobs::recorded(Jobs::restoredFrom(document), application);
    Jobs::Notes const notes = Jobs::edit(path, dictionary, change);

    EXPECT_THAT(notes, IsEmpty());

    auto const restored = metadata();
    Preface const& preface = *findPreface(*restored);
    // The newest identification stands last in the preface, and it is the one that the recorded
    // change has added.
    Identification const* const author = preface.identification(preface.identificationsCount() - 1);
    EXPECT_EQ(*author->companyName(), Types::UTF16String(L"Company"));
    std::vector<Metadata::MetadataSet const*> changed;
    // Sets that are not trackable carry no generation, so the cast yields null and they are passed
    // over.
    for (auto const& [key, set] : *restored)
        if (auto const* const marked = dynamic_cast<TrackableMetadataSet*>(set.get());
            marked && marked->generation() == author)
            changed.push_back(set.get());
    auto const source = restored->find(StructuralMetadataKeys::sourcePackage()).at(0);
    // Only the renamed package and the preface may bear the new generation. The track names
    // without a final zero went through the document too, and must not count as changed.
    EXPECT_THAT(changed, testing::UnorderedElementsAre(&preface, source));
}

TEST_F(XML, RefusesTheDocumentOfAnotherFile)
{
    auto const before = readFile(file_);
    Jobs::saveXML(dataFile(L"op1a-mpeg2-pcm.mxf").c_str(), document_.c_str(), dictionary_);
    EXPECT_THROW(
        static_cast<void>(Jobs::restoreFromXML(file_.c_str(), document_.c_str(), dictionary_)), std::runtime_error);
    // Comparing inside EXPECT_TRUE keeps a failure from printing both files in full.
    EXPECT_TRUE(readFile(file_) == before);
}

TEST_F(XML, RefusesElementsThatWouldBeLeftOut)
{
    auto const before = readFile(file_);
    Jobs::saveXML(file_.c_str(), document_.c_str(), dictionary_);
    // The pattern includes the ">" so that opening and closing tags change together. The document
    // stays well formed, and only the unknown name can be the cause of the refusal.
    replaceInDocument("PackageName>", "PackageNme>");
    EXPECT_THAT([&] { static_cast<void>(Jobs::restoreFromXML(file_.c_str(), document_.c_str(), dictionary_)); },
        testing::ThrowsMessage<std::runtime_error>(testing::HasSubstr("PackageNme")));
    EXPECT_TRUE(readFile(file_) == before);
}

} // namespace
} // namespace Quorvel::Tests
