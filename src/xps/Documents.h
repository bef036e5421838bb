// The documents of a package in their order.
#pragma once

#include "xps/PackageEx.h"

namespace QV::XPS {

class CDocument;
class CPackage;

class CDocuments final : public IDocumentsEx {
public:
    /// Code 0x4005 when the part names a document that isn't there.
    CDocuments(CPackage& package, const ISmartPtr<OPC::XmlPart>& part);
    ~CDocuments();
    CDocuments(const CDocuments&) = delete;
    CDocuments& operator=(const CDocuments&) = delete;

    std::uint32_t GetDocumentCount() const override { return std::uint32_t(documents_.size()); }
    ISmartPtr<IDocumentEx> GetDocument(std::uint32_t index) const override;
    ISmartPtr<IDocumentEx> AddDocument() override;
    void MoveDocument(std::uint32_t from, std::uint32_t to) override;
    void RemoveDocument(std::uint32_t index) override;
    ISmartPtr<IDocumentEx> FindDocument(std::string_view part_name) const override;
    const std::string& GetPartName() const override { return part_->GetName(); }
    IPackageEx& GetPackage() const override;

    const ISmartPtr<OPC::XmlPart>& GetPart() const { return part_; }
    const ISmartPtr<CDocument>& GetOwnDocument(std::uint32_t index) const;
    /// Whether any document lists it as a page.
    bool HasPagePart(std::string_view part_name) const;
    void ConvertFormat(Format format);

private:
    struct SEntry {
        ISmartPtr<CDocument> document;
        XML::Node* reference;
    };

    /// The part that an entry of the list names.
    std::string GetSource(const XML::Node& reference) const;
    XML::Node& GetRoot() const { return *part_->GetXmlDocument()->GetRoot(); }

    CPackage& package_;
    ISmartPtr<OPC::XmlPart> part_;
    std::vector<SEntry> documents_;
};

} // namespace QV::XPS
