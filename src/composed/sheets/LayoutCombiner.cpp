// Sheets into PDF: each becomes a page, and what it shows becomes forms, which other sheets may show as well.
#include "composed/sheets/DecoElement.h"
#include "composed/sheets/ViewableDocument.h"
#include "pdf/content/drawing/PDFGraphics.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/Doc.h"
#include "pdf/core/objects/StreamData.h"

#include <map>

namespace QV::Layout {

namespace {

/// The pages of one document that lie on sheets. Other formats come by way of a PDF document.
class CShownPages {
public:
    CShownPages(const ISmartPtr<Viewer::IDocumentProvider>& viewable, std::uint32_t options)
        : viewable_(viewable),
          document_(QueryInterface<PDF::IDocumentEx>(viewable->GetSourceDocument()))
    {
        if (document_) return;
        document_ = PDF::CDoc::Create();
        converter_ = viewable->CreateCombinerToPDF(*document_, options | CombineFlag::Form);
        if (!converter_) ThrowError(Error::NotImplemented);
    }

    /// The page itself, whose number may change before the end.
    ISmartPtr<PDF::IPageEx> Choose(std::uint32_t page)
    {
        const ISmartPtr<PDF::IPagesEx> pages = document_->GetPages();
        if (!converter_) return pages->GetPage(page);
        const auto [known, is_new] = converted_.try_emplace(page, pages->GetCount());
        // Each sheet says which of them it shows.
        constexpr std::uint32_t all_annotations = 0xFFFFFFFF;
        if (is_new) converter_->AddPage(page, known->second, all_annotations);
        return pages->GetPage(known->second);
    }
    void Finish()
    {
        if (converter_) converter_->Finish();
    }
    std::uint32_t GetUnitsPerInch() const { return viewable_->GetUnitsPerInch(); }
    PDF::IXOFormEx& GetForm(PDF::IPageEx& page, std::uint32_t annotation_mask, PDF::IDocumentEx& target)
    {
        ISmartPtr<PDF::IXOFormEx>& form = forms_[{&page.GetDictionary(), annotation_mask}];
        if (!form) form = QueryInterface<PDF::IXOFormEx>(page.CreateFormFromContent(annotation_mask, &target));
        return *form;
    }

private:
    ISmartPtr<Viewer::IDocumentProvider> viewable_;
    ISmartPtr<PDF::IDocumentEx> document_;
    /// Null for PDF documents.
    ISmartPtr<ICombiner> converter_;
    std::unordered_map<std::uint32_t, std::uint32_t> converted_;
    std::map<std::pair<const PDF::IDictionary*, std::uint32_t>, ISmartPtr<PDF::IXOFormEx>> forms_;
};

class CLayoutCombiner final : public CRefCounter<ICombiner> {
public:
    CLayoutCombiner(CLayoutDocument& layout, PDF::IDocumentEx& target, std::uint32_t options)
        : layout_(&layout),
          target_(target),
          options_(options)
    {}

    void AddPages(std::uint32_t insert_index, std::uint32_t annotation_mask, ICombineProgress* progress) override
    {
        // Sheets may go among the pages that they show, which then have other numbers.
        std::vector<SSheet> chosen;
        const std::uint32_t count = layout_->GetPageCount();
        for (std::uint32_t page = 0; page < count && (!progress || progress->OnPage(page, count)); ++page)
            chosen.push_back(Choose(page, annotation_mask));
        for (SSheet& sheet : chosen) Insert(std::move(sheet), insert_index++);
    }
    void AddPage(std::uint32_t source_index, std::uint32_t target_index, std::uint32_t annotation_mask) override
    {
        Insert(Choose(source_index, annotation_mask), target_index);
    }
    void Finish() override
    {
        if (std::exchange(is_finished_, true)) return;
        for (auto& [viewable, pages] : shown_) pages.Finish();
        for (const SSheet& sheet : sheets_) WriteSheet(sheet);
        target_.GetDOMService().SetModified();
    }

private:
    struct SPlace {
        std::uint32_t index;
        std::uint32_t source_index;
        ISmartPtr<PDF::IPageEx> source_page;
        ISmartPtr<CPlaceholder> placeholder;
        CShownPages* shown;
    };
    struct SSheet {
        std::uint32_t index;
        std::uint32_t annotation_mask;
        ISmartPtr<CPage> sheet;
        std::vector<SPlace> places;
        ISmartPtr<PDF::IPageEx> page;
    };
    struct SDecoForm {
        DecoPtr decoration;
        ISmartPtr<PDF::IXOFormEx> form;
    };

    CShownPages& GetShownPages(const ISmartPtr<Viewer::IDocumentProvider>& viewable)
    {
        return shown_.try_emplace(viewable->GetSourceDocument().Get(), viewable, options_).first->second;
    }

    SSheet Choose(std::uint32_t index, std::uint32_t annotation_mask)
    {
        const ISmartPtr<CPage> sheet = layout_->GetSheet(index);
        SSheet chosen{index, annotation_mask, sheet, {}, nullptr};
        for (std::uint32_t place = 0; place < sheet->GetPlaceholderCount(); ++place) {
            const ISmartPtr<CPlaceholder>& placeholder = sheet->GetPlace(place);
            const std::uint32_t page = placeholder->GetPageIndex();
            if (page == NoPage) continue;
            CShownPages& shown = GetShownPages(placeholder->GetShownViewable());
            chosen.places.push_back({place, page, shown.Choose(page), placeholder, &shown});
        }
        return chosen;
    }
    void Insert(SSheet sheet, std::uint32_t target_index)
    {
        const qv_size size(sheet.sheet->GetWidth(), sheet.sheet->GetHeight());
        sheet.page = PDF::InsertPageOfSize(*target_.GetPages(), target_index, size);
        sheets_.push_back(std::move(sheet));
    }

    void WriteSheet(const SSheet& chosen)
    {
        const CPage& sheet = *chosen.sheet;
        PDF::IDictionary& page = chosen.page->GetDictionary();
        const auto graphics = MakeRef<PDF::Content::CPDFGraphics>(page);
        graphics->ConcatTransform({1, 0, 0, -1, 0, sheet.GetHeight()});
        DrawDecoration(*graphics, sheet.GetDecoBack(), {.sheet = chosen.index}, {});
        for (const SPlace& place : chosen.places) {
            const SDecoPlace where{chosen.index, place.index, sheet.GetPlaceholderCount(), place.source_index};
            const qv_point corner = place.placeholder->GetRect().GetOrigin();
            DrawDecoration(*graphics, place.placeholder->GetDecoBack(), where, corner);
            DrawPage(*graphics, place, chosen.annotation_mask);
            DrawDecoration(*graphics, place.placeholder->GetDecoOver(), where, corner);
        }
        DrawDecoration(*graphics, sheet.GetDecoOver(), {.sheet = chosen.index}, {});
        PDF::IStreamObject* data = PDF::WriteStreamData(target_.GetDOMService(), graphics->GetContentData());
        page.Set("Contents", page.GetFactory().MakeReference(data));
    }

    void DrawPage(PDF::Content::CPDFGraphics& graphics, const SPlace& place, std::uint32_t annotation_mask)
    {
        PDF::IXOFormEx& form = place.shown->GetForm(*place.source_page, annotation_mask, target_);
        const qv_rect rect = place.placeholder->GetRect();
        const std::uint32_t units = place.shown->GetUnitsPerInch();
        // Whoever shows a form applies its own matrix first.
        const qv_matrix matrix = form.GetMatrix().GetInverse() * form.GetDisplayMatrix(1, 0, 0, 0, units) *
                                 place.placeholder->GetMatrix() * qv_matrix::Translation(rect.x, rect.y);
        graphics.SaveState();
        graphics.Clip(rect);
        graphics.DrawXObject(form.GetStream(), &matrix);
        graphics.RestoreState();
    }

    void DrawDecoration(PDF::Content::CPDFGraphics& graphics, const DecoPtr& decoration, const SDecoPlace& place,
                        const qv_point& corner)
    {
        if (!decoration || GetDecoContent(*decoration)->GetObjectCount() == 0) return;
        const bool says_where = layout_->PrepareDecoration(*decoration, place);
        SDecoForm& known = decorations_[decoration.Get()];
        if (!known.form || says_where) {
            const auto auto_text = options_ & CombineFlag::FixedAutoText ? Content::AutoTextFate::BecomesText
                                                                         : Content::AutoTextFate::StaysField;
            known = {decoration, CreateFormFromDeco(*decoration, target_.GetDOMService(), auto_text)};
        }
        const qv_matrix matrix = qv_matrix::Translation(corner.x, corner.y);
        graphics.DrawXObject(known.form->GetStream(), &matrix, nullptr, true);
    }

    ISmartPtr<CLayoutDocument> layout_;
    PDF::IDocumentEx& target_;
    std::uint32_t options_;
    std::unordered_map<const IBaseDocument*, CShownPages> shown_;
    std::vector<SSheet> sheets_;
    /// As they were drawn last.
    std::unordered_map<const IDecoElementEx*, SDecoForm> decorations_;
    bool is_finished_ = false;
};

} // namespace

ISmartPtr<ICombiner> CViewableDocument::CreateCombinerToPDF(IBaseDocument& target, std::uint32_t options)
{
    auto* document = dynamic_cast<PDF::IDocumentEx*>(&target);
    return document ? MakeRef<CLayoutCombiner>(*document_, *document, options) : nullptr;
}

} // namespace QV::Layout
