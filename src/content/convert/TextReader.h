// What becomes of the text of a page.
#pragma once

#include "content/convert/KeptContent.h"
#include "content/objects/RichVector.h"
#include "pdf/content/interpreter/ContentWalker.h"

#include <optional>

namespace QV::Content {

/// Collects text that follows each other into one object. Until there are objects whose letters can be edited, it stays
/// as the page has it.
class CTextReader {
public:
    explicit CTextReader(CRichContent& target) : target_(target) {}

    /// `content` is what the text stands in. The paints are for the letters, as far as the text mode asks for them.
    void Show(const PDF::Content::ShownText& text, const PDF::Content::GraphicsState& state,
              const PDF::Content::CContentStream& content, const CRichVector::Paint& paint);
    /// The text so far, placed in the space of the content. Null when there is none.
    CBaseObject* TakeText() { return Take(text_, false); }
    /// At the end of a text object: what it has shown for clipping.
    CBaseObject* TakeClip() { return Take(clip_, true); }

private:
    struct Piece {
        explicit Piece(CRichContent& target) : content(target) {}

        CKeptContent content;
        qv_rect box;
        /// Text matrix and user space of an outline with lines, which are as wide as that makes them.
        qv_matrix user_space;
        bool is_transformed = false;
        /// Where the last text ended, if the next one may simply go on.
        std::optional<qv_matrix> end{};
    };

    void Write(std::optional<Piece>& piece, const PDF::Content::ShownText& text,
               const PDF::Content::GraphicsState& state, const CRichVector::Paint& paint);
    CBaseObject* Take(std::optional<Piece>& piece, bool is_mask);

    CRichContent& target_;
    std::optional<Piece> text_, clip_;
    std::vector<PDF::Content::TextItem> items_;
    const PDF::Content::CContentStream* content_ = nullptr;
    /// The operator whose text is written already, all of it.
    std::optional<std::uint32_t> done_;
};

} // namespace QV::Content
