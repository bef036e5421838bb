/*
 * Finds out what kind of package a stream holds, opens it and has its document laid out. Open
 * tells by the first bytes whether the file is protected. If so, it waits in protected_ until
 * Decrypt gets the package out and sends it through Open again; otherwise OpenPackage chooses the
 * class behind info_ by content type. Which calls are allowed depends on type_ and info_.
 */
#include "ooxml/package/Package.h"

#include "codecs/packages/OpcRelationships.h"
#include "ooxml/BaseDocument.h"
#include "ooxml/package/PackageParts.h"
#include "ooxml/package/ProtectedFile.h"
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

// Goes from the relationships of the package itself to the main part, and from there to its
// content type. Where a step finds nothing, the package is Generic.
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
    void OpenPackage(const StreamPtr& stream);

    PackageType type_ = PackageType::None;
    ISmartPtr<IPackageInfo> info_;
    /// Until it is decrypted.
    ISmartPtr<CFB::COOXMLProtectedFile> protected_;
};

void CPackage::Open(const StreamPtr& stream)
{
    // Every way through here sets type_ last, so a failure leaves it at None and Open may be
    // called again.
    if (type_ != PackageType::None) ThrowError(Error::InvalidUse);
    if (!stream) ThrowError(Error::InvalidParam);
    const StreamPtr file = TakeHostStream(stream);
    constexpr std::string_view compound_file = "\xD0\xCF\x11\xE0";
    if (ReadStreamPart(*file, 0, compound_file.size()) != compound_file) return OpenPackage(file);
    protected_ = MakeRef<CFB::COOXMLProtectedFile>(file);
    type_ = PackageType::Encrypted;
}

void CPackage::OpenPackage(const StreamPtr& stream)
{
    // Whatever code Load fails with, callers get InvalidFormat. Errors from the steps behind it
    // keep their own codes.
    auto package = std::make_unique<OPC::Package>();
    try {
        package->Load(stream);
    } catch (const CException&) {
        ThrowError(Error::InvalidFormat);
    }
    // The type has to be found before the package is moved away.
    const PackageType type = FindType(*package);
    info_ = CreateInfo(type, std::move(package));
    type_ = type;
}

bool CPackage::Decrypt(std::u16string_view password)
{
    // A view without data is no password at all; an empty one such as u"" has a pointer and is
    // tried.
    if (!password.data()) ThrowError(Error::InvalidParam);
    if (type_ != PackageType::Encrypted) ThrowError(Error::InvalidUse);
    const StreamPtr package = protected_->Decrypt(password);
    if (!package) return false;
    // Open takes nothing but None, so the state goes back to the start first. If Open then fails,
    // the protected file is gone and the next call has to be Open, not Decrypt.
    protected_ = nullptr;
    type_ = PackageType::None;
    Open(package);
    return true;
}

/// What the file says of itself goes along into whatever is made of the pages.
void CopyProperties(CPackageParts& package, CRCDocProvider& pages)
{
    // On the left the names in the package, on the right those in the document made from it:
    // "creator" becomes "Author". Missing and empty texts are passed over.
    constexpr std::pair<std::u16string_view, std::u16string_view> names[] = {
        {u"title", u"Title"}, {u"creator", u"Author"}, {u"subject", u"Subject"}, {u"keywords", u"Keywords"}};
    const IProperties* properties = package.FindProperties(PropertiesKind::Core);
    if (!properties) return;
    for (const auto& [name, target] : names)
        if (const auto text = properties->GetText(name); text && !text->empty())
            pages.GetProperties().insert_or_assign(std::u16string(target), *text);
}

ISmartPtr<ISimpleDocument> CPackage::CreateDocument(ICombineProgress* progress)
{
    if (!info_) ThrowError(Error::InvalidUse);
    // IPackageInfo doesn't lead to CPackageParts, so the cast goes across the object. It works
    // because CreateInfo makes only classes that derive from CPackageInfo, which has both as
    // bases.
    auto& package = dynamic_cast<CPackageParts&>(*info_);
    const ISmartPtr<CBaseDocument> document = package.CreateDocument(progress);
    if (document) CopyProperties(package, document->GetProvider());
    return document;
}

} // namespace

} // namespace QV::OOXML

namespace QV {

ISmartPtr<OOXML::IPackage> CAppFactory::CreateOOXMLPackage()
{
    return MakeRef<OOXML::CPackage>();
}

} // namespace QV
