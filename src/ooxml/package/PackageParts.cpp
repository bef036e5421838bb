#include "ooxml/package/PackageParts.h"

#include "codecs/packages/OpcRelationships.h"
#include "ooxml/BaseDocument.h"
#include "ooxml/package/PropertySets.h"

namespace QV::OOXML {

CPackageParts::CPackageParts(std::unique_ptr<OPC::Package> package) : package_(std::move(package))
{
    const ISmartPtr<OPC::RelsPart> relationships = package_->GetRelsPart("", false);
    if (relationships) main_part_name_ = relationships->GetPartByType(RelationType::OfficeDocument);
}

CPackageParts::~CPackageParts() = default;

ISmartPtr<OPC::XmlPart> CPackageParts::GetPartByRelType(std::u16string_view type, std::string_view source) const
{
    const ISmartPtr<OPC::RelsPart> relationships = package_->GetRelsPart(source, false);
    const std::string part = relationships ? relationships->GetPartByType(type) : "";
    return part.empty() ? nullptr : package_->GetXmlPart(part);
}

template<class Settings>
static std::unique_ptr<IProperties> ReadSettings(const ISmartPtr<OPC::XmlPart>& part)
{
    return part ? std::make_unique<Settings>(part->GetXmlDocument()->GetRoot()) : nullptr;
}

const IProperties* CPackageParts::FindProperties(PropertiesKind kind)
{
    std::unique_ptr<IProperties>& properties = properties_[kind];
    if (properties) return properties.get();
    switch (kind) {
    case PropertiesKind::Core:
        properties = ReadSettings<CCoreSettings>(GetPartByRelType(RelationType::CoreProperties));
        break;
    case PropertiesKind::Extended:
        properties = ReadSettings<CAppSettings>(GetPartByRelType(RelationType::ExtendedProperties));
        break;
    case PropertiesKind::Custom:
        properties = ReadSettings<CCustomSettings>(GetPartByRelType(RelationType::CustomProperties));
        break;
    }
    return properties.get();
}

ISmartPtr<CBaseDocument> CPackageParts::CreateDocument(ICombineProgress*)
{
    return nullptr;
}

} // namespace QV::OOXML
