// The functions of this file are the code of docs/editing.md, with that of Editing.cpp.

#include "Editing.h"

#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

namespace {

void rename(wchar_t const* path, Dictionary const& dictionary, wchar_t const* name)
{
    Types::UTF16String const value(name);
    edit(path, dictionary, [&](auto const& metadata) { materialPackageOf(metadata.get()).packageName(&value); });
}

void correctPictures(wchar_t const* path, Dictionary const& dictionary)
{
    Types::Rational const aspectRatio(16, 9);
    Types::UniversalLabel const maximumLuminance(
        L"06.0e.2b.34.01.01.01.0e.04.20.04.01.01.03.00.00", Types::DOTTED_HEXADECIMAL_REPRESENTATION);
    edit(path, dictionary, [&](auto const& metadata) {
        for (auto const& [key, object] : *metadata)
            if (auto* const pictures = dynamic_cast<GenericPictureEssenceDescriptor*>(object.get())) {
                pictures->aspectRatio(&aspectRatio);
                pictures->colorPrimaries(&ColorPrimariesULs::itu2020());
                pictures->captureGamma(&TransferCharacteristicsULs::st2084());
                pictures->codingEquations(&CodingEquationsULs::itu2020_ncl());
                setProperty(*pictures, maximumLuminance, Types::UInt32(10'000'000)); // 1000 cd/m2, in units of 0.0001
            }
    });
}

// Takes a timecode as ffprobe and mediainfo show it, such as "10:00:00:00". Drop frame stays as the file has it.
void setStartTimecode(wchar_t const* path, Dictionary const& dictionary, char const* text)
{
    unsigned char hours = 0, minutes = 0, seconds = 0, frames = 0;
    if (std::sscanf(text, "%2hhu:%2hhu:%2hhu%*1[:;]%2hhu", &hours, &minutes, &seconds, &frames) != 4)
        throw std::runtime_error("The text is no timecode.");
    edit(path, dictionary, [&](auto const& metadata) {
        MaterialPackage const& package = materialPackageOf(metadata.get());
        Utils::TimeCode const old = startTimecode(package);
        if (!old.isDefined())
            throw std::runtime_error("The file has no timecode.");
        int const unit = old.frameRate() < 48 ? 1 : 2; // From 48 frames per second on, `TimeCode` counts pairs.
        Utils::TimeCode const start(
            old.frameRate(), hours, minutes, seconds, frames / unit, old.dropFrame(), frames % unit);
        Types::Position const position(start.toFrameCounter());
        auto& component = *getTimecodeTrack(package)->sequence()->structuralComponent(0);
        dynamic_cast<TimecodeComponent&>(component).startTimecode(&position);
    });
}

Change recorded(Change const& change)
{
    using namespace Metadata::Listeners;
    using namespace Types::Factories;
    Types::UUID const generation = UID::generateUUID(UID::TIME_SNAP_VERSION_4); // the same in every copy
    return [=](SharedPtr<Metadata::PartitionMetadata> const& metadata) {
        SharedPtr<GenerationUIDWriterListener> const author(new GenerationUIDWriterListener);
        SharedPtr<LastModifiedDateUpdaterListener> const date(new LastModifiedDateUpdaterListener);
        metadata->addMetadataListener(author, false);
        metadata->addMetadataListener(date, false);
        change(metadata);

        Types::UTF16String const company(L"Company"), product(L"Product"), version(L"1.0");
        Types::UUID const productUID(L"0a1b2c3d-4e5f-4a6b-8c7d-9e0f1a2b3c4d", Types::RFC4122_REPRESENTATION);
        Types::Timestamp const now = TimeStamp::getCurrentDate();
        auto& application =
            dynamic_cast<Identification&>(*metadata->createMetadataSet(StructuralMetadataKeys::identification()));
        application.thisGenerationUID(&generation);
        application.companyName(&company);
        application.productName(&product);
        application.versionString(&version);
        application.productUID(&productUID);
        application.modifiedDate(&now);
        Preface& preface = *findPreface(*metadata);
        preface.addIdentification(preface.identificationsCount(), &application);
        author->setIdentification(&application);
        author->commit();
        date->commit();
    };
}

// The tests begin here.

class Editing : public testing::Test {
protected:
    Editing() { Tests::writeFile(file_, Tests::readFile(Tests::dataFile(L"small-two-tracks.mxf"))); }

    void renameTo(wchar_t const* name) { rename(file_.c_str(), dictionary_, name); }
    static std::string essenceOf(std::wstring const& file)
    {
        return Tests::outputOf("ffmpeg -v error -i " + Tests::shellWord(file) + " -map 0 -c copy -f streamhash -");
    }

    Dictionary dictionary_ = loadDictionary(Tests::dictionaryFile().c_str());
    Tests::TemporaryFolder folder_;
    std::wstring file_ = folder_ / L"file.mxf";
};

TEST_F(Editing, ChangesEveryCopyOrNone)
{
    auto const before = Tests::readFile(file_);
    EXPECT_THROW(renameTo(std::wstring(4096, L'x').c_str()), std::length_error);
    Change const incomplete = [](auto const& metadata) {
        metadata->createMetadataSet(StructuralMetadataKeys::identification());
    };
    EXPECT_THROW(edit(file_.c_str(), dictionary_, incomplete), std::runtime_error);
    EXPECT_TRUE(Tests::readFile(file_) == before);

    renameTo(L"Sunrise");
    EXPECT_EQ(Tests::readFile(file_).size(), before.size());
    EXPECT_EQ(Tests::ffprobe("-show_entries format_tags=material_package_name", file_), "Sunrise\n");
    int copies = 0;
    edit(file_.c_str(), dictionary_, [&](auto const& metadata) {
        EXPECT_STREQ(materialPackageOf(metadata.get()).packageName()->value(), L"Sunrise");
        ++copies;
    });
    EXPECT_EQ(copies, 2);

    Tests::writeFile(file_, {});
    EXPECT_THROW(renameTo(L"Sunrise"), std::runtime_error) << "The file has no header metadata.";
}

TEST_F(Editing, ChangesAFileWhoseLengthFieldsAreShort)
{
    auto const before = Tests::readFile(Tests::dataFile(L"opatom-pcm.mxf"));
    Tests::writeFile(file_, before);
    EXPECT_THROW(renameTo(std::wstring(40'000, L'x').c_str()), Exceptions::BaseException);
    EXPECT_TRUE(Tests::readFile(file_) == before);

    std::string const name(61, 'x');
    renameTo(std::wstring(61, L'x').c_str());
    EXPECT_EQ(Tests::ffprobe("-show_entries format_tags=material_package_name", file_), name + "\n");
}

TEST_F(Editing, CorrectsPictures)
{
    Tests::ffmpeg("-f lavfi -i testsrc=s=64x64:d=0.2 -c:v libx264", file_);
    correctPictures(file_.c_str(), dictionary_);
    std::string const properties = "display_aspect_ratio,color_space,color_transfer,color_primaries";
    EXPECT_THAT(Tests::ffprobe("-show_entries stream=" + properties, file_),
        testing::HasSubstr("16:9,bt2020nc,smpte2084,bt2020"));
    std::string const luminance("\0\4\0\x98\x96\x80", 6); // the length and the value
    EXPECT_THAT(Tests::readString(file_), testing::HasSubstr(luminance));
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
        Tests::ffmpeg("-y -f lavfi -i testsrc=s=64x64:d=0.2:r=" + rate + " -c:v mpeg2video -timecode " + old, file_);
        setStartTimecode(file_.c_str(), dictionary_, timecode.c_str());
        EXPECT_EQ(Tests::ffprobe("-show_entries format_tags=timecode", file_), timecode + "\n");
    }
    EXPECT_THROW(setStartTimecode(file_.c_str(), dictionary_, "01:02:03"), std::runtime_error);
}

TEST_F(Editing, RecordsWhoHasChangedWhat)
{
    Types::UTF16String const name(L"Sunrise");
    Change const change = [&](auto const& metadata) { materialPackageOf(metadata.get()).packageName(&name); };
    edit(file_.c_str(), dictionary_, recorded(change));
    EXPECT_EQ(Tests::outputOf("mediainfo --Inform='General;%Encoded_Application/String%' " + Tests::shellWord(file_)),
        "Company Product 1.0\n");
    Tests::OpenFile const file(file_);
    Preface const& preface = file.preface();
    MaterialPackage const& package = file.materialPackage();
    Identification const* const application = preface.identification(preface.identificationsCount() - 1);
    EXPECT_EQ(package.generation(), application);
    EXPECT_FALSE(*package.packageModifiedDate() < *application->modifiedDate());
    EXPECT_FALSE(*preface.lastModifiedDate() < *application->modifiedDate());
}

TEST_F(Editing, MakesRoomInACopy)
{
    std::wstring const input = Tests::dataFile(L"op1a-mpeg2-pcm.mxf"), name(1000, L'x');
    Tests::writeFile(file_, Tests::readFile(input));
    EXPECT_THROW(renameTo(name.c_str()), std::length_error);
    EXPECT_THROW(copyWithRoom(file_.c_str(), file_.c_str(), dictionary_, 64 * 1024), std::runtime_error);
    EXPECT_TRUE(Tests::readFile(file_) == Tests::readFile(input));

    copyWithRoom(input.c_str(), file_.c_str(), dictionary_, 64 * 1024);
    renameTo(name.c_str());
    EXPECT_EQ(essenceOf(file_), essenceOf(input));
    EXPECT_TRUE(Tests::OpenFile(file_).essence()->seek(1));
}

} // namespace
