#include "ooxml/layout/WordLayouter.h"

#include "content/objects/RichText.h"
#include "content/text/LineBuilder.h"
#include "content/text/MeasuredText.h"
#include "ooxml/BaseDocument.h"

namespace QV::OOXML {

using namespace Content;

CWordLayouter::CWordLayouter(CWordProcessing& document, CRCDocProvider& pages)
    : reader_(document),
      resolver_(reader_.GetStyles(), reader_.GetNumbering()),
      pages_(pages),
      scratch_(holder_.CreateRichContent(0, 0, ContentOption::ComplexText))
{}

CWordLayouter::~CWordLayouter() = default;

void CWordLayouter::Layout(ICombineProgress* progress)
{
    progress_ = progress;
    do {
        if (!AddPage()) return;
        while (!reader_.IsSectionEnd()) {
            const Word::CEntity entity = reader_.GetNextEntity();
            if (entity.paragraph) AddParagraph(*entity.paragraph);
            if (!page_) return;
        }
    } while (reader_.NextSection());
    pages_.ResolveLinks();
}

bool CWordLayouter::AddPage()
{
    page_ = nullptr;
    if (progress_ && !progress_->OnPage(pages_.GetPageCount(), 0)) return false;
    const Word::CPageSetup setup(reader_.GetCurrentSection(), reader_.GetSettings());
    page_ = pages_.AddPage(setup.GetPageSize().width, setup.GetPageSize().height, true);
    body_ = setup.GetBodyRect();
    y_ = body_.y;
    return true;
}

CTextStyle& CWordLayouter::MakeStyle(const Word::CRunProperties& run)
{
    const bool has_font = run.fonts && run.fonts->high_ansi;
    const SFontChoice face{has_font ? *run.fonts->high_ansi : u"Arial",
                           MakeSimpleStyle(run.bold.value_or(false), run.italic.value_or(false))};
    const SHexColor color = run.color ? run.color->color.value_or(SHexColor()) : SHexColor();
    return CTextStyle::Create(*scratch_, {.font = CTextFont::FromFace(face),
                                          .size = run.size.value_or(22) * 0.5,
                                          .fill = &CSolidBrush::Create(*scratch_, color.ToColorValue())});
}

void CWordLayouter::AddParagraph(const Word::CParagraph& paragraph)
{
    CMeasuredText text(*scratch_);
    for (const Word::CInline& item : paragraph.content)
        if (const auto* letters = std::get_if<Word::CPlainText>(&item.content))
            text.Append(MakeStyle(resolver_.ResolveRunProperties(item.run.get(), *paragraph.properties)),
                        letters->text);
    std::vector<RCWrapLine> lines = text.WrapLines(body_.width);
    if (lines.empty()) lines.emplace_back().ascent = 11;
    for (const RCWrapLine& line : lines) {
        const double height = (line.ascent + line.descent) * 1.2;
        if (y_ > body_.y && y_ + height > body_.GetMaxY() && !AddPage()) return;
        if (line.count) {
            CCopyScope copying(*page_, qv_matrix());
            CRichText& object = page_->GetCollection().Append<CRichText>();
            object.InitMatrix(qv_matrix::Translation(body_.x, y_ + line.ascent));
            const CTextRuns runs = text.CloneTo(*page_, line.first, line.first + line.count);
            for (const TextRunPtr& run : runs.GetList()) object.AppendRun(run);
        }
        y_ += height;
    }
}

ISmartPtr<CBaseDocument> CWordProcessing::CreateDocument(ICombineProgress* progress)
{
    ISmartPtr<CBaseDocument> document = MakeRef<CBaseDocument>();
    CWordLayouter(*this, document->GetProvider()).Layout(progress);
    return document;
}

} // namespace QV::OOXML
