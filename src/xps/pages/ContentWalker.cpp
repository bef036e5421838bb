/*
 * Walks markup with a stack of levels instead of recursion, so that it can stop after any step and
 * go on later. Each level remembers its next element, the transform and how many dictionaries were
 * in scope before it. `Visit` hands paths and glyphs to the derived class, and puts a new level on
 * the stack for canvases and alternatives. `Leave` takes a level off and restores what held around
 * it.
 */
#include "xps/pages/ContentWalker.h"

#include "platform/Log.h"
#include "xps/package/Vocabulary.h"

namespace QV::XPS {

CContentWalker::CContentWalker(const CResourceStack& scope, SMarkup content, bool is_element)
    : scope_(scope),
      is_single_(is_element)
{
    if (is_element)
        levels_.push_back({content.node, content.folder, {}, scope_.GetDepth(), false});
    else if (content)
        Enter(content, false);
}

void CContentWalker::SetTransform(const qv_matrix& transform)
{
    // Open levels hold copies that `Leave` goes back to, so all of them are set. Call it before
    // the walk starts, or the transforms of open canvases are lost.
    for (SLevel& level : levels_) level.transform = transform;
    transform_ = transform;
}

bool CContentWalker::Walk(std::uint32_t count)
{
    for (std::uint32_t done = 0; !levels_.empty(); ++done) {
        // Leaving a level counts as a step too, since `continue` still raises `done`. True may
        // thus mean that nothing but levels to close remains.
        if (count && done == count) return true;
        SLevel& level = levels_.back();
        if (!level.next) {
            Leave();
            continue;
        }
        const SMarkup element{level.next, level.folder};
        // Moves on before the visit, which may grow `levels_` and leave `level` dangling. A single
        // element has no siblings here, but what lies inside it is walked in full.
        level.next = is_single_ && levels_.size() == 1 ? nullptr : element.node->GetNextSibling();
        Visit(element);
        if (!goes_on_) End();
    }
    return false;
}

void CContentWalker::End()
{
    while (!levels_.empty()) Leave();
}

void CContentWalker::Visit(SMarkup element)
{
    const std::u16string_view name = element.node->GetLocalName();
    const bool is_canvas = name == u"Canvas", is_path = name == u"Path";
    if (!is_canvas && !is_path && name != u"Glyphs") {
        if (element.node->GetLocalName() == u"AlternateContent") EnterAlternative(element);
        return;
    }
    const qv_matrix around = transform_;
    try {
        if (const auto own = scope_.ReadTransform(element, u"RenderTransform")) {
            if (!own->IsInvertible()) return;
            transform_ = *own * around;
        }
        // Returns without restoring the transform, since the canvas's content needs it; `Leave`
        // does that later.
        if (is_canvas) return EnterCanvas(element);
        goes_on_ = is_path ? OnPath(element) : OnGlyphs(element);
    } catch (const CException& error) {
        // Errors of other kinds are not the element's fault alone and end the walk for the caller.
        if (error.GetCode() != Error::InvalidFormat && error.GetCode() != Error::InvalidParam) throw;
        Log::WriteLine(1, "XPS element can't be read");
    }
    transform_ = around;
}

void CContentWalker::Enter(SMarkup container, bool is_canvas)
{
    // Taken before the container's own dictionaries are pushed, so that `Leave` drops those as
    // well.
    const std::size_t dictionaries = scope_.GetDepth();
    scope_.PushOwn(container);
    levels_.push_back({container.node->GetFirstChild(), container.folder, transform_, dictionaries, is_canvas});
    canvases_ += is_canvas;
}

void CContentWalker::EnterCanvas(SMarkup canvas)
{
    Enter(canvas, true);
    OnCanvas(canvas);
}

void CContentWalker::Leave()
{
    const SLevel level = levels_.back();
    if (level.is_canvas) {
        // Called while the level is still open, so the depth and scope are still those of the
        // canvas.
        OnCanvasEnd();
        --canvases_;
    }
    levels_.pop_back();
    while (scope_.GetDepth() > level.dictionaries) scope_.Pop();
    if (!levels_.empty()) transform_ = levels_.back().transform;
}

/// Whether all namespaces that a choice asks for are those of pages.
static bool IsUnderstood(const XML::Node& choice)
{
    std::u16string_view prefixes = choice.GetAttributeValue(u"Requires");
    if (prefixes.empty()) return false;
    while (!prefixes.empty()) {
        const std::u16string_view prefix = prefixes.substr(0, prefixes.find(u' '));
        // "a b" yields "a", then "b"; the minimum keeps the last prefix from removing more than is
        // left. Double blanks yield empty prefixes, which are passed over.
        prefixes.remove_prefix(std::min(prefix.size() + 1, prefixes.size()));
        const std::u16string_view uri = choice.LookupNamespace(prefix);
        if (!prefix.empty() && uri != GetNamespace(Format::XPS, Word::Markup) &&
            uri != GetNamespace(Format::OpenXPS, Word::Markup))
            return false;
    }
    return true;
}

void CContentWalker::EnterAlternative(SMarkup alternatives)
{
    for (XML::Node* child = alternatives.node->GetFirstChild(); child; child = child->GetNextSibling()) {
        const std::u16string_view name = child->GetLocalName();
        // The first child that fits wins, so a fallback standing before a choice would hide it.
        if (name != u"Fallback" && !(name == u"Choice" && IsUnderstood(*child))) continue;
        levels_.push_back({child->GetFirstChild(), alternatives.folder, transform_, scope_.GetDepth(), false});
        return;
    }
}

} // namespace QV::XPS
