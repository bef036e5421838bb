// The formatted text of an editor, as hosts change it: by the editor's rules, and with its events.
#pragma once

#include "viewer/tools/controls/TextEditor.h"

namespace QV::Controls {

/// Code 0x4008 for everything once the editor is gone.
class CEditedRichText final : public CRefCounter<XHTML::IRichText> {
public:
    explicit CEditedRichText(CTextEditor& editor) : editor_(&editor) {}
    void Detach() { editor_ = nullptr; }

    std::uint32_t GetKind() const override { return GetModel().GetKind(); }
    std::uint32_t GetLength() const override { return GetModel().GetLength(); }
    std::u16string GetText() const override { return GetModel().GetText(); }
    XHTML::RichTextStylePtr GetEndStyle() override { return GetModel().GetEndStyle(); }
    XHTML::RichTextStylePtr GetStyleAt(std::uint32_t index) const override { return GetModel().GetStyleAt(index); }
    void SetStyle(std::uint32_t start, std::uint32_t count, const XHTML::RichTextStylePtr& style) override;
    void InsertText(std::uint32_t position, std::u16string_view text, const XHTML::RichTextStylePtr& style) override;
    void InsertParagraphBreak(std::uint32_t position) override;
    void Delete(std::uint32_t start, std::uint32_t count) override;

private:
    CTextEditor& GetEditor() const;
    XHTML::IRichText& GetModel() const;
    void Insert(std::uint32_t position, const std::u16string& text, const XHTML::RichTextStylePtr& style);

    CTextEditor* editor_;
};

} // namespace QV::Controls
