#pragma once

#include <Quorvel/XMLBuilder/XMLDocumentSerializer.h>

#include <cstdint>
#include <string>
#include <vector>

namespace Quorvel::Metadata {
class MetadataSet;
class PartitionMetadata;
} // namespace Quorvel::Metadata

namespace Quorvel::Metadata::Structural {
class MaterialPackage;
}

namespace Quorvel::MXFIO::AS11 {

/// This is the side-car document of one header metadata, in the elements of the UK DPP's schema of 2012.
class SideCarDocument {
public:
    /// Builds the whole document.
    SideCarDocument(Metadata::PartitionMetadata const& metadata, std::wstring checksum, std::wstring mediaPath);

    /// Returns the document in UTF-8.
    std::vector<std::uint8_t> bytes() const;

private:
    enum class Section { Editorial, Technical, Video, Audio, Timecodes, AccessServices, Additional, Contact };
    struct Row;

    void addSection(wchar_t const* name, Section section);
    void addRowsOf(Section section);
    void addRow(Row const& row);

    void open(wchar_t const* name);
    void add(wchar_t const* name, std::wstring const& text);
    void addWithUnit(wchar_t const* name, std::wstring const& text, wchar_t const* unit);

    // These add the elements that are not the plain text of one property.
    void addVideoCodec();
    void addPictureFormat();
    void addAFD();
    void addProductPlacement();
    void addAudioCodec();
    void addLineUp();
    void addParts();
    void addTotalProgrammeDuration();
    void addMediaFile();

    Metadata::PartitionMetadata const& metadata_;
    std::wstring checksum_;
    std::wstring mediaPath_;
    // These are null when the file has none.
    Metadata::Structural::MaterialPackage const* materialPackage_;
    Metadata::MetadataSet const* coreFramework_;
    Metadata::MetadataSet const* ukdppFramework_;
    XMLBuilder::XMLDocumentSerializer document_;
};

} // namespace Quorvel::MXFIO::AS11
