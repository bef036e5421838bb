#include "pdf/content/text/FontVectorizer.h"

#include "pdf/content/interpreter/ContentWalker.h"
#include "pdf/content/text/TextVectorizer.h"

namespace QV::PDF::Content {

namespace {

/// Rewrites one content stream.
///
/// Paths may not stand in a text object. One that shows text in chosen fonts is therefore written anew: outlines take
/// the place of that text, and each other piece gets a text object and a place of its own.
class CFontVectorizer final : private IContentReceiver {
public:
    CFontVectorizer(VectorizerContext& context, const ISmartPtr<CContentStream>& content, IDictionary& owner,
                    IDictionary* resources)
        : context_(context),
          content_(content),
          output_(MakeRef<CContentStream>()),
          resources_(resources),
          walker_(*this, owner.GetOwner()),
          vectorizer_(context, output_, owner, resources)
    {
        static const Operator_g black;
        // Whoever shows a form may have chosen any colour for it.
        if (owner.GetNameValue("Type") == "Page") colors_.back().color = &black;
        walker_.Begin(content, resources, &owner);
    }

    /// False when nothing was replaced.
    bool Run()
    {
        const std::vector<IOperator*> operators = content_->GetOperators();
        for (next_ = operators.data(), end_ = next_ + operators.size(); next_ != end_;) {
            IOperator& op = **next_++;
            Visit(op, [this, &op](const auto& own) {
                op_ = &op;
                Rewrite(own);
            });
        }
        if (!has_changed_) return false;
        // What was kept lies in the old content's memory.
        content_->GetOperators().clear();
        output_->MoveOperatorsTo(*content_, false);
        return true;
    }

private:
    // Forms are vectorized for themselves.
    bool BeginForm(IStreamObject&) override { return false; }
    void SaveState() override { colors_.push_back(colors_.back()); }
    void RestoreState() override { colors_.pop_back(); }
    void ShowGlyph(const ShownGlyph& glyph) override { glyphs_.push_back(glyph); }

    const TextState& GetText() const { return walker_.GetState().text; }
    bool IsChosen(const ISmartPtr<IFontEx>& font) { return font && context_.IsChosen(*font); }
    void Step() { walker_.Run(1); }
    void Keep() { output_->GetOperators().push_back(op_); }

    template<class T>
    void Rewrite(const T&)
    {
        Step();
        Keep();
    }

    void Rewrite(const Operator_g& op) { KeepColor({nullptr, &op}); }
    void Rewrite(const Operator_rg& op) { KeepColor({nullptr, &op}); }
    void Rewrite(const Operator_k& op) { KeepColor({nullptr, &op}); }
    void Rewrite(const Operator_cs& op) { KeepColor({&op, nullptr}); }
    void Rewrite(const Operator_scn& op) { KeepColor({colors_.back().space, &op}); }
    void KeepColor(const SFillColor& color)
    {
        Step();
        Keep();
        colors_.back() = color;
    }

    void Rewrite(const Operator_BT&)
    {
        Step();
        is_rewritten_ = HasChosenText();
        is_open_ = false;
        if (!is_rewritten_) Keep();
    }
    void Rewrite(const Operator_ET&)
    {
        Step();
        if (!is_rewritten_ || is_open_) Keep();
        is_rewritten_ = is_open_ = false;
        vectorizer_.EndText();
    }

    /// Whether anything up to the end of the text object may be shown in a chosen font.
    bool HasChosenText()
    {
        if (IsChosen(GetText().font)) return true;
        for (const IOperator* const* op = next_; op != end_ && (*op)->GetId() != OperatorId::ET; ++op) {
            IDictionary* font = nullptr;
            if ((*op)->GetId() == OperatorId::Tf)
                font = Look("Font", static_cast<const Operator_Tf&>(**op).font);
            else if ((*op)->GetId() == OperatorId::gs)
                font = GetFontOfSettings(Look("ExtGState", static_cast<const Operator_gs&>(**op).name));
            if (context_.IsChosen(font)) return true;
        }
        return false;
    }
    IDictionary* Look(std::string_view category, std::string_view name) const
    {
        IDictionary* entries = resources_ ? resources_->GetDictionary(category) : nullptr;
        return entries ? entries->GetDictionary(name) : nullptr;
    }

    void Rewrite(const Operator_Td&) { KeepMove(); }
    void Rewrite(const Operator_T_a&) { KeepMove(); }
    void Rewrite(const Operator_Tm&) { KeepMove(); }
    void Rewrite(const Operator_TD& op)
    {
        KeepMove();
        if (is_rewritten_) output_->Add<Operator_TL>(-op.y);
    }
    void KeepMove()
    {
        Step();
        if (is_rewritten_)
            has_moved_ = true;
        else
            Keep();
    }

    void Rewrite(const Operator_Tf&)
    {
        Step();
        if (!IsChosen(GetText().font)) Keep();
    }

    void Rewrite(const Operator_Tj&) { KeepOrDraw(); }
    void Rewrite(const Operator_TJ&) { KeepOrDraw(); }
    void KeepOrDraw()
    {
        RewriteText(GetText().matrix, [this] { Keep(); });
    }
    void Rewrite(const Operator_q_1& op) { RewriteLine(op); }
    void Rewrite(const Operator_q_2& op)
    {
        if (is_rewritten_ || IsChosen(GetText().font)) {
            output_->Add<Operator_Tw>(op.word_spacing);
            output_->Add<Operator_Tc>(op.character_spacing);
        }
        RewriteLine(op);
    }
    /// The quote operators move to the next line first.
    template<class T>
    void RewriteLine(const T& op)
    {
        has_moved_ = true;
        RewriteText(qv_matrix::Translation(0, -GetText().leading) * GetText().line_matrix, [&] {
            if (is_rewritten_)
                output_->Add<Operator_Tj>(op.text);
            else
                Keep();
        });
    }
    template<class KeepText>
    void RewriteText(qv_matrix start, KeepText&& keep)
    {
        glyphs_.clear();
        // Where content ends, the walk gives up the states that are still open.
        const TextState text = GetText();
        const SFillColor fill = colors_.back();
        const bool is_chosen = IsChosen(text.font);
        Step();
        if (is_chosen) {
            if (std::exchange(is_open_, false)) output_->Add<Operator_ET>();
            vectorizer_.Draw(text, glyphs_, fill);
            has_moved_ = has_changed_ = true;
            return;
        }
        if (is_rewritten_) {
            if (!std::exchange(is_open_, true)) {
                output_->Add<Operator_BT>();
                has_moved_ = true;
            }
            if (std::exchange(has_moved_, false)) output_->AddMatrix<Operator_Tm>(start);
        }
        keep();
    }

    VectorizerContext& context_;
    ISmartPtr<CContentStream> content_;
    ISmartPtr<CContentStream> output_;
    IDictionary* resources_;
    CContentWalker walker_;
    TextVectorizer vectorizer_;

    /// The operator at hand, and those behind it.
    IOperator* op_ = nullptr;
    IOperator* const* next_ = nullptr;
    IOperator* const* end_ = nullptr;
    std::vector<ShownGlyph> glyphs_;
    std::vector<SFillColor> colors_{1};
    bool has_changed_ = false;

    // Of the text object.
    bool is_rewritten_ = false;
    bool is_open_ = false;
    /// The next text begins somewhere else than where the last one in the output ended.
    bool has_moved_ = false;
};

} // namespace

IDictionary* GetFontOfSettings(IDictionary* settings)
{
    IArray* font = settings ? settings->GetArray("Font") : nullptr;
    return font && font->GetCount() ? font->GetDictionary(0) : nullptr;
}

bool VectorizeText(VectorizerContext& context, const ISmartPtr<CContentStream>& content, IDictionary& owner,
                   IDictionary* resources)
{
    return CFontVectorizer(context, content, owner, resources).Run();
}

} // namespace QV::PDF::Content
