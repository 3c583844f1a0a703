#pragma once

#include <Quorvel/Metadata/Structural/ImportDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// WAVEAudioPhysicalDescriptor describes a broadcast wave file by the texts that it had beside the sound.
class WAVEAudioPhysicalDescriptor : public ImportDescriptor {
public:
    WAVEAudioPhysicalDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns the coding history, with a line for each step of coding that the sound went through.
    Types::UTF16String const* codingHistory() const;
    void codingHistory(Types::UTF16String const* value);

    /// These properties come from the qlty chunk.
    Types::UInt32 const* fileSecurityReport() const;
    void fileSecurityReport(Types::UInt32 const* value);
    Types::UInt32 const* fileSecurityWave() const;
    void fileSecurityWave(Types::UInt32 const* value);
    Types::UTF16String const* basicData() const;
    void basicData(Types::UTF16String const* value);
    Types::UTF16String const* startModulation() const;
    void startModulation(Types::UTF16String const* value);
    Types::UTF16String const* qualityEvent() const;
    void qualityEvent(Types::UTF16String const* value);
    Types::UTF16String const* endModulation() const;
    void endModulation(Types::UTF16String const* value);
    Types::UTF16String const* qualityParameter() const;
    void qualityParameter(Types::UTF16String const* value);
    Types::UTF16String const* operatorComment() const;
    void operatorComment(Types::UTF16String const* value);
    Types::UTF16String const* cueSheet() const;
    void cueSheet(Types::UTF16String const* value);

    /// These sets keep the chunks for which there is no property.
    unsigned int unknownBWFChunksCount() const;
    UnknownChunkSet* unknownBWFChunk(unsigned int index) const;
    void addUnknownBWFChunk(unsigned int index, UnknownChunkSet const* chunk);
    void removeUnknownBWFChunk(unsigned int index);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
