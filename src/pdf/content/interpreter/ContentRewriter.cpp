#include "pdf/content/interpreter/ContentRewriter.h"

#include "base/Guards.h"
#include "pdf/content/Limits.h"
#include "pdf/content/operators/NamedResources.h"
#include "pdf/content/xoforms/XOForm.h"

namespace QV::PDF::Content {

static GraphicsState MakeState(const qv_matrix& matrix)
{
    GraphicsState state;
    state.matrix = matrix;
    return state;
}

CContentRewriter::CContentRewriter(const ISmartPtr<CContentStream>& content, IDictionary& owner, IDictionary* resources,
                                   const qv_matrix& matrix)
    : owner_(owner),
      content_(content),
      resources_(resources),
      walker_(*this, owner.GetOwner(), MakeState(matrix))
{
    walker_.Begin(content, resources, &owner);
}

static bool IsPathOperator(OperatorId id)
{
    switch (id) {
    case OperatorId::m:
    case OperatorId::l:
    case OperatorId::c:
    case OperatorId::v:
    case OperatorId::y:
    case OperatorId::re:
    case OperatorId::h:
    case OperatorId::W:
    case OperatorId::W_a: return true;
    default: return false;
    }
}

/// A move that text has left behind.
static bool IsGap(const IOperator& op)
{
    if (op.GetId() != OperatorId::TJ) return false;
    const COperandArray* items = static_cast<const Operator_TJ&>(op).items;
    return !items ||
           std::none_of(items->begin(), items->end(), [](const COperand& item) { return !item.GetString().empty(); });
}

ISmartPtr<CContentStream> CContentRewriter::Rewrite()
{
    const std::vector<IOperator*> operators = content_->GetOperators();
    for (rest_ = operators; !rest_.empty();) {
        IOperator* const op = rest_.front();
        rest_ = rest_.subspan(1);
        NoteText(*op);
        walker_.Run(1);
        if (IsPathOperator(op->GetId())) {
            path_.push_back(op);
            continue;
        }
        IOperator* other = Replace(*op);
        if (other != op) {
            has_changed_ = true;
            NoteResources(*op, removed_);
        }
        if (other)
            Take(*other);
        else if (EndsPath(op->GetId()))
            TakePath();
    }
    output_->GetOperators().insert(output_->GetOperators().end(), path_.begin(), path_.end());
    return has_changed_ ? output_ : nullptr;
}

bool CContentRewriter::Run()
{
    if (!Rewrite()) return false;
    // What was kept lies in the old content's memory.
    content_->GetOperators().clear();
    output_->MoveOperatorsTo(*content_, false);
    RemoveUnusedResources();
    return true;
}

void CContentRewriter::Take(IOperator& op)
{
    std::vector<IOperator*>& output = output_->GetOperators();
    if (EndsPath(op.GetId())) {
        output.insert(output.end(), path_.begin(), path_.end());
        path_.clear();
    }
    output.push_back(&op);
}

/// A path that is no longer painted may still be a clip.
void CContentRewriter::TakePath()
{
    const bool is_clip = std::any_of(path_.begin(), path_.end(), [](const IOperator* op) {
        return op->GetId() == OperatorId::W || op->GetId() == OperatorId::W_a;
    });
    if (is_clip)
        Take(*GetHeap().New<Operator_n>());
    else
        path_.clear();
}

void CContentRewriter::NoteText(const IOperator& op)
{
    if (!ShowsText(op.GetId())) return;
    text_ = GetState().text;
    if (op.GetId() == OperatorId::q_2) {
        text_.word_spacing = static_cast<const Operator_q_2&>(op).word_spacing;
        text_.character_spacing = static_cast<const Operator_q_2&>(op).character_spacing;
    }
    if (op.GetId() == OperatorId::q_1 || op.GetId() == OperatorId::q_2)
        text_.matrix = text_.line_matrix = qv_matrix::Translation(0, -text_.leading) * text_.line_matrix;
}

void CContentRewriter::AddLineMove(const IOperator& op)
{
    if (op.GetId() == OperatorId::q_2) {
        output_->Add<Operator_Tw>(text_.word_spacing);
        output_->Add<Operator_Tc>(text_.character_spacing);
    }
    if (op.GetId() == OperatorId::q_1 || op.GetId() == OperatorId::q_2) output_->Add<Operator_T_a>();
}

IOperator* CContentRewriter::Remove(IOperator& op)
{
    if (!ShowsText(op.GetId())) return nullptr;
    if (IsGap(op)) return &op;
    AddLineMove(op);
    if (!text_.font || !text_.matrix.IsInvertible()) return nullptr;
    const bool is_vertical = text_.font->GetGlyphMetrics().IsVertical();
    const qv_matrix move = GetState().text.matrix * text_.matrix.GetInverse();
    const double unit = is_vertical ? text_.size : text_.size * text_.horizontal_scale;
    if (unit == 0) return nullptr;
    const TextItem gap{{}, -1000 * (is_vertical ? move.f : move.e) / unit};
    if (!IsNearZero(gap.adjustment)) output_->AddText({&gap, 1});
    return nullptr;
}

IOperator* CContentRewriter::EndText(IOperator& op)
{
    const bool is_cut = std::exchange(has_cut_clip_, false), is_whole = std::exchange(has_whole_clip_, false);
    if (!is_cut || is_whole) return &op;
    output_->GetOperators().push_back(&op);
    output_->Add<Operator_re>();
    output_->Add<Operator_W>();
    return GetHeap().New<Operator_n>();
}

void CContentRewriter::NoteResources(const IOperator& op, ResourceNames& names)
{
    const std::optional<SNamedResource> used = GetNamedResource(op);
    if (!used || used->name.empty()) return;
    constexpr Resource removed[] = {Resource::XObject, Resource::Shading, Resource::Properties};
    if (std::ranges::count(removed, used->category)) names.emplace(used->category, used->name);
}

/// Only those that the removed operators used: others may stand there for a reason that can't be seen here.
void CContentRewriter::RemoveUnusedResources()
{
    IDictionary* own = owner_.GetDictionary("Resources");
    if (removed_.empty() || !own || AreResourcesBorrowed(*own)) return;
    ResourceNames left;
    for (const IOperator* op : content_->GetOperators()) NoteResources(*op, left);
    CContentResources resources(owner_);
    for (const auto& used : removed_)
        if (!left.contains(used)) resources.RemoveResource(used.first, used.second);
}

bool RewriteForm(IStreamObject& stream, IDictionary* resources,
                 const std::function<bool(const ISmartPtr<CContentStream>& content, IDictionary* resources)>& rewrite)
{
    // Forms lie in forms as deep as a file wants. What lies deeper is never shown.
    static thread_local std::uint32_t depth = 0;
    if (depth >= Limits::ContentDepth) return false;
    const CDepthGuard guard(depth, Limits::ContentDepth);
    const auto form = QueryInterface<CXOForm>(CXOForm::FromObject(&stream));
    const ISmartPtr<CContentStream> content = form ? form->GetContentStream() : nullptr;
    IDictionary* own = stream.GetDictionary("Resources");
    if (!content || !content->IsValid() || !rewrite(content, own ? own : resources)) return false;
    form->Flush();
    form->DropObjects();
    return true;
}

std::string AddResource(IDictionary& owner, IDictionary* borrowed, Resource category, IObject& object)
{
    CContentResources resources(owner);
    resources.KeepBorrowed(borrowed);
    return resources.AddResource(category, &object);
}

bool AreResourcesBorrowed(IDictionary& resources, const std::function<bool(IDictionary& drawn)>& is_known)
{
    const auto borrows = [&](bool is_font, IObject* value) {
        IDictionary* drawn = AsDictionary(ResolveObject(value));
        if (!drawn || drawn->GetDictionary("Resources")) return false;
        const std::string_view kind = drawn->GetNameValue("Subtype");
        const bool draws = is_font ? kind == "Type3" : drawn->GetType() == ObjectType::Stream && kind != "Image";
        return draws && !(is_known && is_known(*drawn));
    };
    for (const std::string_view category : {"XObject", "Pattern", "Font"})
        if (IDictionary* entries = resources.GetDictionary(category))
            for (const auto& entry : entries->GetEntries())
                if (borrows(category == "Font", entry.value)) return true;
    return false;
}

} // namespace QV::PDF::Content
