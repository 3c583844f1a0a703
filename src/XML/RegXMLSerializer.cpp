/*
 * Writes header metadata as a RegXML document and returns its UTF-8 bytes as a slice. The
 * serializer first makes sure that the dictionary defines the type that marks it as RegXML aware,
 * then builds a DOM from the chosen root set and lets Xerces format it. The format target appends
 * each chunk to a reference-counted block, from which the slice is made.
 */
#include <Quorvel/XML/RegXMLSerializer.h>

#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/Preface.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Platform/Synchronization.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/XMLBuilder/RegXML/SetWriter.h>
#include <Quorvel/XMLUtils/Documents.h>
#include <Quorvel/XMLUtils/XmlPal.h>

#include <xercesc/dom/DOM.hpp>
#include <xercesc/framework/XMLFormatter.hpp>

namespace Quorvel::XML {

namespace {

/// Only a dictionary that is made for RegXML defines types, and each of them has this one.
constexpr wchar_t AUID_TYPE[] = L"06.0e.2b.34.01.04.01.01.01.03.01.00.00.00.00.00";

/// A block that grows while nobody else refers to it.
class VectorBasedBlock final : public DataIO::Block {
public:
    QUORVEL_CLASS_ALLOCATION;

    // The vector starts with `size` zero bytes. As append adds behind them, a block that is to
    // collect output has to start with 0.
    explicit VectorBasedBlock(std::uint64_t size) : bytes_(size) {}

    // Growth may move the bytes, so a pointer from buffer() must not be used after this.
    void append(std::uint8_t const* bytes, std::size_t count) { bytes_.insert(bytes_.end(), bytes, bytes + count); }

    std::uint8_t* buffer() override { return bytes_.data(); }
    std::uint8_t const* buffer() const override { return bytes_.data(); }
    std::uint64_t size() const override { return bytes_.size(); }

    std::int32_t addRef() override { return Platform::Synchronization::interlockedIncrement(references_); }

    // Returns the count from the local variable, because the members are gone once the last
    // reference has deleted the block.
    std::int32_t removeRef() override
    {
        int const left = Platform::Synchronization::interlockedDecrement(references_);
        if (left == 0)
            delete this;
        return left;
    }

    // The new block has the requested size but holds zeros, not the bytes of this one.
    DataIO::BlockHolder clone(std::uint64_t size) const override
    {
        return DataIO::BlockHolder(new VectorBasedBlock(size));
    }

private:
    std::vector<std::uint8_t> bytes_;
    int references_ = 1;
};

/// Collects what Xerces writes in the block that the host gets.
class BlockFormatTarget final : public xercesc::XMLFormatTarget {
public:
    void writeChars(XMLByte const* bytes, XMLSize_t count, xercesc::XMLFormatter*) override
    {
        // The cast holds because holder_ gets its VectorBasedBlock on construction and no method
        // replaces it.
        static_cast<VectorBasedBlock*>(holder_.block())->append(bytes, count);
    }

    std::unique_ptr<DataIO::Slice> slice() const { return std::make_unique<DataIO::Slice>(holder_.block()); }

private:
    DataIO::BlockHolder holder_{new VectorBasedBlock(0)};
};

Metadata::MetadataSet const& prefaceOf(Metadata::PartitionMetadata const& metadata)
{
    Metadata::MetadataSet const* const preface = Metadata::Structural::findPreface(metadata);
    QUORVEL_ENFORCE(InvalidElement, preface, "preface != nullptr",
        "Couldn't find Preface in the provided partition metadata object.");
    return *preface;
}

} // namespace

std::unique_ptr<DataIO::Slice> RegXMLSerializer::serialize(Metadata::PartitionMetadata const& metadata)
{
    KLV::Key const auidType(AUID_TYPE, Types::DOTTED_HEXADECIMAL_REPRESENTATION);
    QUORVEL_ENFORCE(OperationNotAllowed, metadata.partitionDictionary()->dictionary()->find(auidType),
        "auidType != nullptr",
        "In order to use RegXMLSerializer the MXF file metadata needs to be loaded using the RegXML aware dictionary, "
        "which can be found in schema-regxml/mxf_regxml.bin");

    return XMLUtils::translateErrors([&] {
        XMLBuilder::XMLDocumentSerializer document;
        // The Preface is looked up only when no root set was chosen, so its absence is no error
        // otherwise.
        XMLBuilder::RegXML::SetWriter(document, metadata).write(rootSet_ ? *rootSet_ : prefaceOf(metadata));

        BlockFormatTarget target;
        XMLUtils::domToTarget(document.document()->getDocumentElement(), target, XMLUtils::EncodingType::UTF8);
        return target.slice();
    });
}

} // namespace Quorvel::XML
