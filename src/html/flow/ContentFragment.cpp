/*
 * Builds the pieces of a paragraph and answers how each takes part in the layout. What is set
 * decides the kind: an object, a picture, or neither, which counts as text.
 */
#include "html/flow/ContentFragment.h"

namespace QV::XHTML {

CContentFragment::CContentFragment(std::u16string_view text, Content::CTextStyle* text_style, const StylePtr& style,
                                   const AnchorPtr& anchor, std::uint32_t flags)
    : text_(text),
      text_style_(text_style),
      style_(style),
      anchor_(anchor),
      flags_(flags)
{}

CContentFragment::CContentFragment(const PlacedObjectPtr& object, const StylePtr& style, const AnchorPtr& anchor,
                                   const qv_size& size)
    : style_(style),
      anchor_(anchor),
      object_(object),
      size_(size)
{}

CContentFragment::CContentFragment(const ImagePtr& image, const StylePtr& style, const AnchorPtr& anchor,
                                   const qv_size& size)
    : style_(style),
      anchor_(anchor),
      image_(image),
      size_(size)
{}

// Pictures have no object and tables are ruled out, so neither counts as positioned, whatever the
// style says.
bool CContentFragment::IsPositioned() const
{
    return object_ && !IsTable() && style_->GetPosition() == Position::Absolute;
}

bool CContentFragment::IsFloating() const
{
    // A text may carry a style that asks for a float, but doesn't float by itself.
    return !IsText() && style_->GetFloat() != FloatSide::None;
}

bool CContentFragment::PreservesSpace() const
{
    return style_->GetWhiteSpace() == WhiteSpace::Pre;
}

} // namespace QV::XHTML
