#include "Editing.h"

#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/CodingEquationsULs.h>
#include <Quorvel/Metadata/Structural/ColorPrimariesULs.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Metadata/Structural/TransferCharacteristicsULs.h>
#include <Support/FullDisk.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <filesystem>

namespace Quorvel::Tests {
namespace {

using namespace Metadata::Structural;
using Jobs::Change, Jobs::edit, Jobs::materialPackageOf, Jobs::Notes;
using testing::IsEmpty;

class Editing : public testing::Test {
protected:
    Editing() { writeFile(file_, readFile(dataFile(L"small-two-tracks.mxf"))); }

    Notes renameTo(std::wstring const& name) const { return Jobs::rename(file_.c_str(), dictionary_, name.c_str()); }
    void change(Change const& change) const { EXPECT_THAT(edit(file_.c_str(), dictionary_, change), IsEmpty()); }
    std::string name() const { return ffprobe("-show_entries format_tags=material_package_name", file_); }
    static std::string essenceOf(std::wstring const& file)
    {
        return outputOf("ffmpeg -v error -i " + shellWord(file) + " -map 0 -c copy -f streamhash -");
    }

    Jobs::Dictionary const dictionary_ = Jobs::loadDictionary(dictionaryFile().c_str());
    TemporaryFolder const folder_;
    std::wstring const file_ = folder_ / L"file.mxf";
    std::wstring const undo_ = file_ + L".undo";
};

TEST_F(Editing, ChangesEveryCopyOrNone)
{
    auto const before = readFile(file_);
    EXPECT_THROW(static_cast<void>(renameTo(std::wstring(4096, L'x'))), std::length_error);
    Change const incomplete = [](auto const& metadata) {
        metadata->createMetadataSet(StructuralMetadataKeys::identification());
    };
    EXPECT_THROW(static_cast<void>(edit(file_.c_str(), dictionary_, incomplete)), std::runtime_error);
    EXPECT_TRUE(readFile(file_) == before);

    EXPECT_THAT(renameTo(L"Sunrise"), IsEmpty());
    EXPECT_EQ(readFile(file_).size(), before.size());
    EXPECT_EQ(name(), "Sunrise\n");
    int copies = 0;
    change([&](auto const& metadata) {
        EXPECT_STREQ(materialPackageOf(metadata.get()).packageName()->value(), L"Sunrise");
        ++copies;
    });
    EXPECT_EQ(copies, 2);

    writeFile(file_, {});
    EXPECT_THROW(static_cast<void>(renameTo(L"Sunrise")), std::runtime_error) << "The file has no header metadata.";
}

TEST_F(Editing, PutsTheOldBytesBackWhenTheDiskFailsBetweenTheCopies)
{
    auto const before = readFile(file_);
    ASSERT_GT(before.size(), 22'000); // The second copy ends behind that.
    {
        FullDisk const disk(22'000);
        EXPECT_THROW(static_cast<void>(renameTo(L"Sunrise")), std::system_error);
    }
    EXPECT_TRUE(readFile(file_) == before);
    EXPECT_FALSE(std::filesystem::exists(undo_));
}

TEST_F(Editing, ChangesAFileWhoseLengthFieldsAreShort)
{
    auto const before = readFile(dataFile(L"opatom-pcm.mxf"));
    writeFile(file_, before);
    EXPECT_THROW(static_cast<void>(renameTo(std::wstring(40'000, L'x'))), Exceptions::BaseException);
    EXPECT_TRUE(readFile(file_) == before);

    EXPECT_THAT(renameTo(std::wstring(61, L'x')), IsEmpty());
    EXPECT_EQ(name(), std::string(61, 'x') + "\n");
}

TEST_F(Editing, CorrectsPictures)
{
    ffmpeg("-f lavfi -i testsrc=s=64x64:d=0.2 -c:v libx264", file_);
    Types::Rational const aspectRatio(16, 9);
    Types::UniversalLabel const maximumLuminance(
        L"06.0e.2b.34.01.01.01.0e.04.20.04.01.01.03.00.00", Types::DOTTED_HEXADECIMAL_REPRESENTATION);
    auto const correct = [&](GenericPictureEssenceDescriptor& pictures) {
        pictures.aspectRatio(&aspectRatio);
        pictures.colorPrimaries(&ColorPrimariesULs::itu2020());
        pictures.captureGamma(&TransferCharacteristicsULs::st2084());
        pictures.codingEquations(&CodingEquationsULs::itu2020_ncl());
        Jobs::setProperty(pictures, maximumLuminance, Types::UInt32(10'000'000)); // 1000 cd/m2, in units of 0.0001
    };
    EXPECT_THAT(Jobs::correctPictures(file_.c_str(), dictionary_, correct), IsEmpty());
    std::string const properties = "display_aspect_ratio,color_space,color_transfer,color_primaries";
    EXPECT_THAT(
        ffprobe("-show_entries stream=" + properties, file_), testing::HasSubstr("16:9,bt2020nc,smpte2084,bt2020"));
    std::string const luminance("\0\4\0\x98\x96\x80", 6); // the length and the value
    EXPECT_THAT(readString(file_), testing::HasSubstr(luminance));
}

TEST_F(Editing, CorrectsTheStartTimecode)
{
    struct Case {
        std::string rate;
        std::string timecode;
    };
    for (auto const& [rate, timecode] : std::vector<Case>{{"25", "01:02:03:24"}, {"30000/1001", "01:02:00;02"},
             {"50", "01:02:03:49"}, {"60000/1001", "01:02:00;05"}}) {
        SCOPED_TRACE(rate);
        char const* const old = timecode[8] == ';' ? "'10:00:00;00'" : "10:00:00:00";
        ffmpeg("-y -f lavfi -i testsrc=s=64x64:d=0.2:r=" + rate + " -c:v mpeg2video -timecode " + old, file_);
        EXPECT_THAT(Jobs::setStartTimecode(file_.c_str(), dictionary_, timecode.c_str()), IsEmpty());
        EXPECT_EQ(ffprobe("-show_entries format_tags=timecode", file_), timecode + "\n");
    }
    EXPECT_THROW(static_cast<void>(Jobs::setStartTimecode(file_.c_str(), dictionary_, "01:02:03")), std::runtime_error);
}

TEST_F(Editing, RecordsWhoHasChangedWhat)
{
    Types::UTF16String const name(L"Sunrise");
    change(Jobs::recorded([&](auto const& metadata) { materialPackageOf(metadata.get()).packageName(&name); },
        {L"Company", L"Product", L"1.0", Jobs::Application().productUID}));
    EXPECT_EQ(outputOf("mediainfo --Inform='General;%Encoded_Application/String%' " + shellWord(file_)),
        "Company Product 1.0\n");
    OpenFile const file(file_);
    Preface const& preface = file.preface();
    MaterialPackage const& package = file.materialPackage();
    Identification const* const application = preface.identification(preface.identificationsCount() - 1);
    EXPECT_EQ(package.generation(), application);
    EXPECT_FALSE(*package.packageModifiedDate() < *application->modifiedDate());
    EXPECT_FALSE(*preface.lastModifiedDate() < *application->modifiedDate());
}

TEST_F(Editing, MakesRoom)
{
    std::wstring const input = dataFile(L"op1a-mpeg2-pcm.mxf"), longName(1000, L'x');
    writeFile(file_, readFile(input));
    EXPECT_THROW(static_cast<void>(renameTo(longName)), std::length_error);
    Jobs::copyWithRoom(file_.c_str(), file_.c_str(), dictionary_, 64 * 1024);
    EXPECT_THAT(renameTo(longName), IsEmpty());
    EXPECT_EQ(essenceOf(file_), essenceOf(input));
    EXPECT_TRUE(OpenFile(file_).essence()->seek(1));
}

} // namespace
} // namespace Quorvel::Tests
