#pragma once

#include "MaterialPackageProxy_impl.h"
#include "OPCalculator.h"

#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/Children.h>
#include <Quorvel/Metadata/Structural/ContentStorage.h>
#include <Quorvel/Metadata/Structural/Preface.h>
#include <Quorvel/OPBuilders/WrappingContext.h>

#include <memory>
#include <set>
#include <vector>

namespace Quorvel::OPBuilders {

/// What the builders of all operational patterns have in common: new header metadata with its Preface, Identification
/// and ContentStorage, and the proxies of its material packages, which it owns.
class BasicOPBuilder_impl {
public:
    QUORVEL_CLASS_ALLOCATION;

    using Labels = std::set<Types::UniversalLabel>;
    using MaterialPackages = std::vector<std::unique_ptr<MaterialPackageProxy_impl>>;

    /// The host application, as the Identification names it. The version may be null.
    struct Product {
        wchar_t const* companyName;
        wchar_t const* productName;
        wchar_t const* versionString;
        Types::UUID const& productUID;
        Types::ProductVersion const* productVersion;
    };

    /// A null date stands for the present time.
    BasicOPBuilder_impl(Templates::SharedPtr<MetaMetadata::Dictionary> dictionary, Product const& product,
        Types::Timestamp const* date, WrappingContext const& context);
    BasicOPBuilder_impl(BasicOPBuilder_impl const&) = delete;
    BasicOPBuilder_impl& operator=(BasicOPBuilder_impl const&) = delete;

    Templates::SharedPtr<Metadata::PartitionMetadata> const& metadata() const { return metadata_; }
    Structural::Preface& preface() const { return *preface_; }
    Structural::Identification const& identification() const { return *identification_; }
    OPCalculator& calculator() { return calculator_; }
    MaterialPackages const& materialPackages() const { return materialPackages_; }

    /// The packages of the content storage that are of this class, in their order.
    template <typename Package>
    std::vector<Package*> packages() const
    {
        using Metadata::Structural::ContentStorage;
        return childrenOf<Package>(contentStorage_, &ContentStorage::packagesCount, &ContentStorage::package);
    }

    /// Makes a new PackageUID when that is null.
    MaterialPackageProxy* createMaterialPackage(
        TimeCodeTrack::Settings const& timecode, Types::UMID32 const* packageUID);
    void updateMaterialPackages();

    /// The labels that the descriptors of the source packages name. Throws InvalidFormat when a descriptor has none.
    Labels getEssenceContainers() const;
    /// These empty and fill the Preface's EssenceContainers. The property is required, so it is present when empty.
    void clearEssenceContainers();
    void appendEssenceContainers(Labels const& labels);

private:
    void createPreface(Metadata::NewSets& sets, WrappingContext const& context);
    void createIdentification(Metadata::NewSets& sets, Product const& product);
    void createContentStorage(Metadata::NewSets& sets);

    Templates::SharedPtr<Metadata::PartitionMetadata> metadata_;
    Types::Timestamp date_;
    Structural::Preface* preface_ = nullptr;
    Structural::Identification* identification_ = nullptr;
    Structural::ContentStorage* contentStorage_ = nullptr;
    OPCalculator calculator_;
    MaterialPackages materialPackages_;
};

} // namespace Quorvel::OPBuilders
