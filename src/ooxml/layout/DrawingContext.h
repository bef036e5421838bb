// What the layout draws on: one page.
#pragma once

#include "content/documents/DocProvider.h"
#include "content/objects/TextMarks.h"
#include "content/text/TextStyle.h"
#include "ooxml/layout/ImageCache.h"
#include "ooxml/word/Entities.h"

#include <map>

namespace QV::OOXML {

/// What "Page 2 of 7" shows. A count is known when all pages are there.
struct SPageNumbers {
    std::int32_t number = 1;
    std::optional<std::uint32_t> count;
    Word::NumberFormat format = Word::NumberFormat::Decimal;
    /// Set by texts that show a count which isn't known yet: whoever has them paints them later.
    bool needs_count = false;
};

/// Objects go to the end of the page, or of the list that `SetTarget` names. Lengths are points from the upper left
/// corner of the page.
class CDrawingContext {
public:
    CDrawingContext(CRCDocProvider& pages, std::uint32_t page, CImageCache& images, const SPageNumbers& numbers);

    Content::CRichCollection& GetTarget() { return *target_; }
    void SetTarget(Content::CRichCollection& target) { target_ = &target; }
    const SPageNumbers& GetPageNumbers() const { return numbers_; }
    /// Pictures in the text are cut at the left and right edges of this cell; nothing for text outside of tables.
    /// Answers the cell before.
    std::optional<qv_rect> SetCell(const std::optional<qv_rect>& cell) { return std::exchange(cell_, cell); }

    /// The document's budget pays for each part of a line that has a look or a font of its own.
    void CountParts(std::size_t count);
    void FillRect(const qv_rect& rect, const SHexColor& color);
    void StrokeRect(const qv_rect& rect, double width, const SHexColor& color);
    void DrawLine(const qv_point& from, const qv_point& to, double width, const SHexColor& color);
    /// The letters from `first` up to `end`.
    void MarkLetters(Content::CRichText& text, std::uint32_t first, std::uint32_t end, Content::TextMark mark,
                     double width, const SHexColor& color);
    void DrawImage(const Word::CDrawing& drawing, const qv_point& place);

    /// The target is as the file has it.
    void AddLink(const qv_rect& area, const Word::CHyperlink& link);
    void AddBookmark(std::u16string_view name, const qv_point& place);

private:
    Content::CSolidBrush& GetBrush(const SHexColor& color);
    void Stroke(Content::CPath& path, double width, const SHexColor& color);

    CRCDocProvider& pages_;
    std::uint32_t page_;
    CImageCache& images_;
    SPageNumbers numbers_;
    ISmartPtr<Content::CRichContent> content_;
    /// All texts of the page share their styles.
    Content::CCopyScope copies_;
    Content::CRichCollection* target_;
    std::optional<qv_rect> cell_;
    std::map<std::uint32_t, Content::CSolidBrush*> brushes_;
};

} // namespace QV::OOXML
