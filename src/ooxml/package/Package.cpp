#include "ooxml/package/Package.h"

#include "codecs/packages/OpcRelationships.h"
#include "ooxml/BaseDocument.h"
#include "ooxml/package/PackageParts.h"
#include "platform/App.h"

namespace QV::OOXML {

namespace {

PackageType GetTypeOf(std::string_view content_type)
{
    if (content_type == "application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml")
        return PackageType::WordProcessing;
    if (content_type == "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet.main+xml")
        return PackageType::Spreadsheet;
    if (content_type == "application/vnd.openxmlformats-officedocument.presentationml.presentation.main+xml")
        return PackageType::Presentation;
    return PackageType::Generic;
}

PackageType FindType(OPC::Package& package)
{
    const ISmartPtr<OPC::RelsPart> relationships = package.GetRelsPart("", false);
    const std::string main = relationships ? relationships->GetPartByType(RelationType::OfficeDocument) : "";
    return main.empty() ? PackageType::Generic : GetTypeOf(package.GetContentType(main).value_or(""));
}

ISmartPtr<IPackageInfo> CreateInfo(PackageType type, std::unique_ptr<OPC::Package> package)
{
    switch (type) {
    case PackageType::WordProcessing: return MakeRef<CWordProcessing>(std::move(package));
    case PackageType::Spreadsheet: return MakeRef<CExcelWorkbook>(std::move(package));
    case PackageType::Presentation: return MakeRef<CPPointPresentation>(std::move(package));
    default: return MakeRef<CPackageInfo<IPackageInfo>>(std::move(package));
    }
}

class CPackage final : public CRefCounter<IPackage> {
public:
    PackageType GetPackageType() const override { return type_; }
    ISmartPtr<IPackageInfo> GetPackageInfo() override { return info_; }
    void Open(const StreamPtr& stream) override;
    bool Decrypt(std::u16string_view password) override;
    ISmartPtr<ISimpleDocument> CreateDocument(ICombineProgress* progress) override;

private:
    PackageType type_ = PackageType::None;
    ISmartPtr<IPackageInfo> info_;
};

void CPackage::Open(const StreamPtr& stream)
{
    if (type_ != PackageType::None) ThrowError(Error::InvalidUse);
    if (!stream) ThrowError(Error::InvalidParam);
    auto package = std::make_unique<OPC::Package>();
    package->Load(TakeHostStream(stream));
    const PackageType type = FindType(*package);
    info_ = CreateInfo(type, std::move(package));
    type_ = type;
}

bool CPackage::Decrypt(std::u16string_view password)
{
    if (!password.data()) ThrowError(Error::InvalidParam);
    ThrowError(Error::InvalidUse);
}

ISmartPtr<ISimpleDocument> CPackage::CreateDocument(ICombineProgress* progress)
{
    if (!info_) ThrowError(Error::InvalidUse);
    return dynamic_cast<CPackageParts&>(*info_).CreateDocument(progress);
}

} // namespace

} // namespace QV::OOXML

namespace QV {

ISmartPtr<OOXML::IPackage> CAppFactory::CreateOOXMLPackage()
{
    return MakeRef<OOXML::CPackage>();
}

} // namespace QV
