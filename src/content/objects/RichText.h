// Text that can be edited letter by letter, and keeps its place on the page.
#pragma once

#include "content/objects/RichCollection.h"
#include "content/text/TextRun.h"
#include "platform/text/AutoText.h"

namespace QV::Content {

class CUndoText;
class RCLineBuilder;
struct RCLine;

/// Runs stand where PDF would put them: the first one's place is that of the text, others follow or have a place of
/// their own. Positions within a character count as those before it, or behind it at the end of a range.
class CRichText final : public CRichObject<IRichText>, private IAutoTextPattern {
public:
    static constexpr ObjectType Type = ObjectType::Text;

    explicit CRichText(CRichCollection& owner);

    // IRichText

    std::uint32_t GetLength() const override { return body_.runs.GetLength(); }
    std::u16string GetText() const override { return body_.runs.GetText(); }
    ITextStyle& GetLastStyle() override;
    ITextStyle& GetStyleAt(std::uint32_t position) override;
    void SetStyle(std::uint32_t position, std::uint32_t count, ITextStyle& style) override;
    void InsertText(std::uint32_t position, std::u16string_view text, ITextStyle* style) override;
    void InsertLineBreak(std::uint32_t position) override { InsertText(position, u"\n", nullptr); }
    void DeleteText(std::uint32_t position, std::uint32_t count) override;
    ISmartPtr<CTextRegion> CreateTextRegion() override { return CreateTransformedTextRegion({}); }
    ISmartPtr<CTextRegion> CreateTransformedTextRegion(const qv_matrix& matrix) override;
    void FormatLines(double width, std::uint32_t flags, LineAlignment alignment) override;
    void SetRunOffsets(std::span<const std::uint32_t> positions, double length) override;
    double SpreadToCells(double width, double gap) override;
    IAutoTextPattern* GetAutoTextPattern() override;
    bool UpdateAutoText(IAutoText& source, std::uint32_t page) override;

    // CBaseObject

    ObjectType GetObjectType() const override { return Type; }
    qv_rect GetOwnBounds() override;
    CBaseObject& Clone(CRichCollection& owner) override;
    CMarkInfo* SetMarkTag(std::u16string_view tag) override;
    void AddInner(InnerContents& inner, bool open) override;
    void MovePaint(const qv_matrix& movement) override;

    // For the library

    const CTextRuns& GetRuns() const { return body_.runs; }
    /// Letters stand upright in a space whose y axis points up, as that of PDF text, or down. Copies keep it.
    bool IsYUp() const { return is_y_up_; }
    /// While a content is being made.
    void AppendRun(TextRunPtr run) { body_.runs.Append(std::move(run)); }

    /// Lays the text out; see there.
    RCLineBuilder MakeLineBuilder(qv_quad_list* quads = nullptr, std::vector<RCLine>* lines = nullptr);
    /// For a body that the text doesn't have yet.
    RCLineBuilder MakeLineBuilder(const TextBody& body) const;

    bool HasAutoText() const;
    /// Without the room behind the last line.
    qv_rect GetLayoutBounds();

private:
    friend class CUndoText;

    // IAutoTextPattern

    std::u16string GetPattern() const override;
    void SetPattern(std::u16string_view pattern) override;
    TextAlignment GetAlign() const override;
    void SetAlign(TextAlignment alignment) override;
    template<class Change>
    void EditField(Change change);
    bool ShowAutoText(std::u16string_view text);

    std::uint32_t FindEnd(std::uint32_t position, std::uint32_t count) const;
    std::uint32_t GetCharacterStart(std::uint32_t position) const;
    std::uint32_t GetCharacterEnd(std::uint32_t position) const;
    /// `change` gets a copy of the body; when it throws, the text stays as it was.
    template<class Change>
    void EditBody(Change change)
    {
        TextBody after = body_;
        change(after);
        if (Record(after))
            SetBody(after);
        else
            ChangeUnrecorded(after);
    }
    /// False when nobody keeps the record.
    bool Record(const TextBody& after);
    /// Undo goes on from what it knows.
    void ChangeUnrecorded(const TextBody& after);
    /// Tells the content. The text is now as the records say.
    void SetBody(const TextBody& body);
    const TextBody& GetRecordedBody() const { return recorded_ ? *recorded_ : body_; }

    TextBody body_;
    /// What the records lead to, where the text has become another one since.
    std::unique_ptr<const TextBody> recorded_;
    std::uint32_t record_count_ = 0;
    bool is_y_up_;
    /// Takes further edits of its transaction; clears this pointer when it goes.
    CUndoText* last_edit_ = nullptr;
    std::uint64_t last_transaction_ = 0;
};

} // namespace QV::Content
