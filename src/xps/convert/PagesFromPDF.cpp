// Pages of PDF documents on their way into XPS documents.
#include "graphics/pages/ViewablePDF.h"
#include "pdf/core/objects/DocObject.h"
#include "xps/Document.h"
#include "xps/convert/LinksFromPDF.h"
#include "xps/convert/PDFToMarkup.h"

namespace QV::XPS {

namespace {

class CPDFToXPSCombiner final : public CSinglePageCombiner {
public:
    CPDFToXPSCombiner(const ISmartPtr<PDF::CDoc>& source, CDocument& target, std::uint32_t options)
        : source_(source),
          target_(&target),
          options_(options),
          parts_(source->GetDOMService(), target.GetResources())
    {}

    void CopyPage(std::uint32_t source_index, std::uint32_t target_index, std::uint32_t annotation_mask) override
    {
        const ISmartPtr<PDF::IPageEx> source = source_->GetPages()->GetPage(source_index);
        if (added_.contains(source_index)) ThrowError(Error::InvalidUse);
        target_->InsertNewPage(target_index);
        try {
            const ISmartPtr<CPage> target = target_->GetOwnPage(target_index);
            const qv_size size = source->GetDisplaySize();
            const auto to_units = [](double points) { return std::max(std::round(points * 96 / 72), 1.0); };
            target->SetSize({to_units(size.width), to_units(size.height)});
            const ISmartPtr<OPC::XmlPart> markup = target->GetXmlPart();
            CPDFToMarkup page(parts_, *source,
                              {*markup->GetXmlDocument()->GetRoot(), std::string(target->GetFolder()),
                               target->GetArea(), target->GetResources()},
                              annotation_mask);
            page.Convert();
            page.ListResources(*target);
            // The pages that follow need no more than the fonts.
            if (auto* wrapper = QueryInterface<PDF::IDocObject>(source.Get()))
                wrapper->Compact(PDF::CompactFlag::Content | PDF::CompactFlag::Forms | PDF::CompactFlag::Images);
            target->Unload();
            added_.emplace(source_index, target);
        } catch (...) {
            target_->RemovePage(target_index);
            throw;
        }
    }
    void Finish() override
    {
        if (std::exchange(is_finished_, true)) return;
        parts_.FinishFonts();
        CLinksFromPDF(source_->GetDOMService().GetDocProps(), *target_, added_).Copy(options_);
    }

private:
    std::uint32_t GetSourceCount() override { return source_->GetPages()->GetCount(); }

    ISmartPtr<PDF::CDoc> source_;
    ISmartPtr<CDocument> target_;
    std::uint32_t options_;
    CPartsFromPDF parts_;
    CLinksFromPDF::Pages added_;
    bool is_finished_ = false;
};

} // namespace

} // namespace QV::XPS

namespace QV::PDF {

ISmartPtr<ICombiner> CViewablePDF::CreateCombinerToXPS(IBaseDocument& target, std::uint32_t options)
{
    auto* document = dynamic_cast<XPS::CDocument*>(&target);
    return document ? MakeRef<XPS::CPDFToXPSCombiner>(document_, *document, options) : nullptr;
}

} // namespace QV::PDF
