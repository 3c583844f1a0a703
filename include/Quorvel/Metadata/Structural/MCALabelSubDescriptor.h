#pragma once

#include <Quorvel/Metadata/Structural/SubDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// MCALabelSubDescriptor is what the labels of multichannel audio have in common.
class MCALabelSubDescriptor : public SubDescriptor {
public:
    using SubDescriptor::SubDescriptor;

    /// Returns the label that says which kind of channel or group this is.
    Types::UniversalLabel const* mcaLabelDictionaryID() const;
    void mcaLabelDictionaryID(Types::UniversalLabel const* value);

    /// Returns the identity of this label, by which others refer to it.
    Types::UUID const* mcaLinkID() const;
    void mcaLinkID(Types::UUID const* value);

    /// Returns the registered symbol and name for the kind.
    Types::UTF16String const* mcaTagSymbol() const;
    void mcaTagSymbol(Types::UTF16String const* value);
    Types::UTF16String const* mcaTagName() const;
    void mcaTagName(Types::UTF16String const* value);

    /// Returns which channel of the essence the label is for, from 1 on.
    Types::UInt32 const* mcaChannelID() const;
    void mcaChannelID(Types::UInt32 const* value);

    /// Returns a language tag as of RFC 5646.
    Types::ISO8String const* rfc5646SpokenLanguage() const;
    void rfc5646SpokenLanguage(Types::ISO8String const* value);

    /// These properties name the work that the sound belongs to.
    Types::UTF16String const* mcaTitle() const;
    void mcaTitle(Types::UTF16String const* value);
    Types::UTF16String const* mcaTitleVersion() const;
    void mcaTitleVersion(Types::UTF16String const* value);
    Types::UTF16String const* mcaTitleSubVersion() const;
    void mcaTitleSubVersion(Types::UTF16String const* value);
    Types::UTF16String const* mcaEpisode() const;
    void mcaEpisode(Types::UTF16String const* value);
    Types::UTF16String const* mcaPartitionKind() const;
    void mcaPartitionKind(Types::UTF16String const* value);
    Types::UTF16String const* mcaPartitionNumber() const;
    void mcaPartitionNumber(Types::UTF16String const* value);

    /// These properties tell what kind of content is to be heard.
    Types::UTF16String const* mcaAudioContentKind() const;
    void mcaAudioContentKind(Types::UTF16String const* value);
    Types::UTF16String const* mcaAudioElementKind() const;
    void mcaAudioElementKind(Types::UTF16String const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
