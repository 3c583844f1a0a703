/*
 * Sets up the metadata that a file starts with, adds material packages on request and maintains
 * the essence container labels of the preface. The constructor's steps depend on their order,
 * because each links its set to those that earlier steps left in the members. New sets are created
 * through a NewSets object and confirmed with keep() once they are linked. All of them share one
 * date, so preface, identification and material packages agree on it. Collecting the labels
 * changes nothing; clearing and appending write them to the preface.
 */
#include "BasicOPBuilder_impl.h"

#include <Quorvel/Metadata/SetProperty.h>
#include <Quorvel/Metadata/Structural/EnteredDescriptors.h>
#include <Quorvel/Metadata/Structural/MultipleDescriptor.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataULs.h>
#include <Quorvel/Platform/Environment.h>
#include <Quorvel/Types/Factories/TimeStamp.h>
#include <Quorvel/Types/Factories/UID.h>
#include <Quorvel/Version.h>

namespace Quorvel::OPBuilders {

using namespace Structural;
namespace UID = Types::Factories::UID;

namespace {

/// A host that gives zeros as its own version gets zeros for the library too.
Types::ProductVersion toolkitVersionFor(Types::ProductVersion const& product)
{
    if (product == Types::ProductVersion(0, 0, 0, 0, Types::ReleaseVersion{}))
        return product;
    return {Version::major(), Version::minor(), Version::patch(), Version::build(), Version::releaseVersion()};
}

Types::UMID32 newPackageUID()
{
    return UID::generateBasicUMID(
        UID::MATERIAL_MIXED, UID::MNMI_SMPTE, UID::INSTANCE_RANDOM, UID::TIME_SNAP_VERSION_1, 0);
}

// A MultipleDescriptor contributes its own label as well as those of its sub-descriptors. Any
// descriptor without a label raises InvalidFormat, however deep it lies.
void appendFileDescriptorUL(
    FileDescriptor const& descriptor, BasicOPBuilder_impl::Labels& labels, EnteredDescriptors& entered)
{
    Types::UniversalLabel const* const label = descriptor.essenceContainer();
    QUORVEL_ENFORCE(InvalidFormat, label, "ul != 0", "FileDescriptor doesn't have a EssenceContainer UL");
    labels.insert(*label);

    auto const* const multiple = dynamic_cast<MultipleDescriptor const*>(&descriptor);
    if (!multiple || !entered.enter(*multiple))
        return;
    for (unsigned int i = 0; i < multiple->subDescriptorsCount(); ++i)
        if (FileDescriptor const* const inner = multiple->subDescriptor(i))
            appendFileDescriptorUL(*inner, labels, entered);
}

} // namespace

BasicOPBuilder_impl::BasicOPBuilder_impl(Templates::SharedPtr<MetaMetadata::Dictionary> dictionary,
    Product const& product, Types::Timestamp const* date, WrappingContext const& context)
    : metadata_(new Metadata::PartitionMetadata(std::make_unique<Metadata::PartitionDictionary>(
          std::move(dictionary), std::make_unique<Packs::PrimerPack>()))),
      date_(date ? *date : Types::Factories::TimeStamp::getCurrentDate())
{
    // One NewSets object spans all three steps, so keep() is reached only when preface,
    // identification and content storage are complete.
    Metadata::NewSets sets(*metadata_);
    createPreface(sets, context);
    createIdentification(sets, product);
    createContentStorage(sets);
    sets.keep();
}

void BasicOPBuilder_impl::createPreface(Metadata::NewSets& sets, WrappingContext const& context)
{
    preface_ = &sets.create<Preface>(StructuralMetadataKeys::preface());
    preface_->lastModifiedDate(&date_);
    setProperty(*preface_, &Preface::objectModelVersion, 1);
    setProperty(*preface_, &Preface::version, Types::VersionType(context.majorVersion, context.minorVersion));
    // DMSchemes is required, and a list stays present when its last item is removed.
    preface_->appendDMScheme(StructuralMetadataULs::null());
    preface_->removeDMScheme(0);
}

void BasicOPBuilder_impl::createIdentification(Metadata::NewSets& sets, Product const& product)
{
    // Checked before the set is created. The exception leaves the constructor, so no builder
    // exists without these three texts.
    if (!product.companyName || !product.productName || !product.versionString)
        QUORVEL_THROW(InvalidValue, "The company name, the product name and the version string must be given.");

    identification_ = &sets.create<Identification>(StructuralMetadataKeys::identification());
    setProperty(*identification_, &Identification::thisGenerationUID, UID::generateUUID(UID::TIME_SNAP_VERSION_1));
    setProperty(*identification_, &Identification::companyName, product.companyName);
    setProperty(*identification_, &Identification::productName, product.productName);
    // The product version is optional, and the toolkit version depends on it, so either both are
    // set or neither.
    if (product.productVersion) {
        identification_->productVersion(product.productVersion);
        setProperty(*identification_, &Identification::toolkitVersion, toolkitVersionFor(*product.productVersion));
    }
    setProperty(*identification_, &Identification::versionString, product.versionString);
    identification_->productUID(&product.productUID);
    identification_->modifiedDate(&date_);
    setProperty(*identification_, &Identification::platform, Platform::platformName().c_str());
    preface_->addIdentification(0, identification_);
    // The preface is created before there is an identification, so its generation can only be set
    // here.
    preface_->generation(identification_);
}

// Comes last, as it needs identification_ for the generation and preface_ to be attached to.
void BasicOPBuilder_impl::createContentStorage(Metadata::NewSets& sets)
{
    contentStorage_ = &sets.create<ContentStorage>(StructuralMetadataKeys::contentStorage());
    contentStorage_->generation(identification_);
    preface_->contentStorage(contentStorage_);
}

MaterialPackageProxy* BasicOPBuilder_impl::createMaterialPackage(
    TimeCodeTrack::Settings const& timecode, Types::UMID32 const* packageUID)
{
    Metadata::NewSets sets(*metadata_);
    // The proxy gets the same NewSets object, so an exception from its constructor or from
    // appendPackage skips keep() for the whole package.
    auto proxy = std::make_unique<MaterialPackageProxy_impl>(ProxyBase(*metadata_, *identification_, calculator_), sets,
        timecode, packageUID ? *packageUID : newPackageUID(), date_);
    contentStorage_->appendPackage(proxy->materialPackage());
    sets.keep();

    // Stored only after keep(), so materialPackages_ holds no proxy whose sets were not confirmed.
    materialPackages_.push_back(std::move(proxy));
    // The first package requires nothing here; the second and each later one ask for alternate
    // packages.
    if (materialPackages_.size() > 1)
        calculator_.require(OPCalculator::ALTERNATE_PACKAGES);
    // The builder keeps ownership. A growing list moves only the smart pointers, so pointers
    // handed out earlier stay valid.
    return materialPackages_.back().get();
}

void BasicOPBuilder_impl::updateMaterialPackages()
{
    for (auto const& package : materialPackages_)
        package->update();
}

BasicOPBuilder_impl::Labels BasicOPBuilder_impl::getEssenceContainers() const
{
    Labels labels;
    for (SourcePackage const* const package : packages<SourcePackage>()) {
        // A new record for each package, so a MultipleDescriptor that two packages share is
        // entered for both.
        EnteredDescriptors entered;
        // Packages without a descriptor, or with one that is no FileDescriptor, add no label.
        if (auto const* const descriptor = dynamic_cast<FileDescriptor const*>(package->descriptor()))
            appendFileDescriptorUL(*descriptor, labels, entered);
    }
    return labels;
}

void BasicOPBuilder_impl::clearEssenceContainers()
{
    // Appending an item first makes sure that the list exists, so after the loop it is present and
    // empty even if it was absent before.
    preface_->appendEssenceContainer(StructuralMetadataULs::null());
    while (preface_->essenceContainersCount() > 0)
        preface_->removeEssenceContainer(0);
}

// Does not look at what is already listed. To replace the labels, call clearEssenceContainers
// first.
void BasicOPBuilder_impl::appendEssenceContainers(Labels const& labels)
{
    for (Types::UniversalLabel const& label : labels)
        preface_->appendEssenceContainer(label);
}

} // namespace Quorvel::OPBuilders
