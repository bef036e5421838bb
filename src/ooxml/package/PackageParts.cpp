/*
 * Finds the parts of a package by their relationships and reads its properties. Damage in these
 * lookups becomes null and a line in the log, so a document can still be opened without them. The
 * constructor is stricter: an error in the package's own relationships reaches its caller.
 */
#include "ooxml/package/PackageParts.h"

#include "codecs/packages/OpcRelationships.h"
#include "ooxml/BaseDocument.h"
#include "ooxml/package/PropertySets.h"

namespace QV::OOXML {

const XML::Node* FindRoot(const ISmartPtr<OPC::XmlPart>& part)
{
    const XML::Node* root = nullptr;
    if (part) IgnoreDamage(part->GetName(), [&] { root = part->GetXmlDocument()->GetRoot(); });
    return root;
}

CPackageParts::CPackageParts(std::unique_ptr<OPC::Package> package) : package_(std::move(package))
{
    const ISmartPtr<OPC::RelsPart> relationships = package_->GetRelsPart("", false);
    if (relationships) main_part_name_ = relationships->GetPartByType(RelationType::OfficeDocument);
}

CPackageParts::~CPackageParts() = default;

ISmartPtr<OPC::XmlPart> CPackageParts::GetPartByRelType(std::u16string_view type, std::string_view source) const
{
    ISmartPtr<OPC::XmlPart> part;
    // The part is set in the last step, so it stays null when something fails before.
    IgnoreDamage(source, [&] {
        const ISmartPtr<OPC::RelsPart> relationships = package_->GetRelsPart(source, false);
        const std::string name = relationships ? relationships->GetPartByType(type) : "";
        if (!name.empty()) part = package_->GetXmlPart(name);
    });
    return part;
}

const IProperties* CPackageParts::FindProperties(PropertiesKind kind)
{
    // Asking makes an empty place in the map. It stays empty when reading fails, and the next call
    // tries again.
    std::unique_ptr<IProperties>& properties = properties_[kind];
    // The second parameter carries no data; it only tells the lambda which class to make.
    const auto read = [&]<class Settings>(std::u16string_view type, std::type_identity<Settings>) {
        const ISmartPtr<OPC::XmlPart> part = GetPartByRelType(type);
        if (part)
            IgnoreDamage(part->GetName(),
                         [&] { properties = std::make_unique<Settings>(part->GetXmlDocument()->GetRoot()); });
    };
    if (properties) return properties.get();
    if (kind == PropertiesKind::Core) read(RelationType::CoreProperties, std::type_identity<CCoreSettings>());
    if (kind == PropertiesKind::Extended) read(RelationType::ExtendedProperties, std::type_identity<CAppSettings>());
    if (kind == PropertiesKind::Custom) read(RelationType::CustomProperties, std::type_identity<CCustomSettings>());
    return properties.get();
}

// Stands for Generic packages; the kinds that have pages override it.
ISmartPtr<CBaseDocument> CPackageParts::CreateDocument(ICombineProgress*)
{
    return nullptr;
}

} // namespace QV::OOXML
