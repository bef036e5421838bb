// One page of an XPS document.
#pragma once

#include "graphics/contexts/Renderer.h"
#include "xps/PageEx.h"
#include "xps/markup/Dictionaries.h"

namespace QV::XPS {

class CDocument;
class CLinks;
class CPageObjects;

/// Knows the name of its part alone until somebody needs more. Its document lets it unload when others were used since.
class CPage final : public CRefCounter<IPageEx> {
public:
    CPage(CDocument& document, std::string part_name);
    ~CPage() override;

    IDocumentEx& GetDocument() const override;
    const std::string& GetPartName() const override { return part_name_; }
    double GetWidth() override { return GetSize().width; }
    double GetHeight() override { return GetSize().height; }
    void SetSize(const qv_size& size) override;
    qv_rect GetContentBox() override;
    std::u16string GetLanguage() override;
    void SetLanguage(std::u16string_view language) override;
    qv_matrix GetDisplayMatrix(double zoom, std::int32_t rotation, double x, double y, double dots_per_inch) override;
    bool Draw(Graphics::IDrawingContextEx& context, const qv_matrix& matrix, std::uint32_t flags) override;
    ISmartPtr<Graphics::IBitmapDataEx> CreateBitmap(const CColorValue& background, const qv_matrix* matrix,
                                                    std::uint32_t flags) override;
    void TransformContent(const qv_matrix& matrix, bool resize,
                          std::optional<std::u16string_view> canvas_name) override;
    void PlaceImage(std::string_view image, const qv_matrix& matrix) override;
    std::u16string GetText(std::uint32_t options) override;
    ISmartPtr<CTextRegion> GetTextRegion(std::uint32_t options) override;
    ILinksEx& GetLinks() override;
    ISmartPtr<Content::IRichContentEx> GetRichContent() override;
    void Unload() override;

    /// Whoever keeps nodes of the page keeps this: it may be unloaded whenever another page is read.
    ISmartPtr<OPC::XmlPart> GetXmlPart();
    std::string_view GetFolder() const { return XPS::GetFolder(part_name_); }
    CResources& GetResources() const;
    CDocument& GetOwnDocument() const
    {
        if (!document_) ThrowError(Error::InvalidUse);
        return *document_;
    }
    const qv_size& GetSize();
    CLinks& GetOwnLinks();
    /// Null while nobody has asked for them.
    CLinks* FindOwnLinks() const { return links_.get(); }
    qv_rect GetArea() { return {0, 0, GetSize()}; }

    /// The page may be unloaded while it is drawn.
    Graphics::RendererPtr CreateRendering(Graphics::IDrawingContextEx& context);
    /// Lists a part that the page needs with it.
    void AddRequiredResource(std::string_view part_name);
    /// Says the same in the words of the other family, with the parts that only pages have.
    void ConvertFlavour(Format format);

    /// Null while nobody edits them.
    CPageObjects* GetObjects() const { return objects_; }
    void SetObjects(CPageObjects* objects) { objects_ = objects; }
    /// The markup was changed otherwise: objects are made of it anew.
    void DropObjects();
    /// While they have edits that the markup lacks; else null.
    Graphics::RendererPtr CreateObjectsRendering(Graphics::IDrawingContextEx& context);

    /// Removed, or its package is gone: everything but the name raises 0x4008 from now on.
    void Detach();
    bool IsListed() const { return document_ != nullptr; }

private:
    ISmartPtr<OPC::XmlPart> OpenPart() const;
    /// Brings their edits into the markup.
    void SaveObjects();
    void LeaveObjects();
    void ReadHeader(const XML::Node& root);
    void NeedHeader();

    CDocument* document_;
    std::string part_name_;
    /// Null while the page is unloaded.
    ISmartPtr<OPC::XmlPart> part_;
    bool has_header_ = false;
    qv_size size_;
    std::u16string language_;
    /// Null until somebody asks for them.
    std::unique_ptr<CLinks> links_;
    CPageObjects* objects_ = nullptr;
};

} // namespace QV::XPS
