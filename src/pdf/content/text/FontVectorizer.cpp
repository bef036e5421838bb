#include "pdf/content/text/FontVectorizer.h"

#include "pdf/content/interpreter/ContentRewriter.h"
#include "pdf/content/text/TextVectorizer.h"

namespace QV::PDF::Content {

namespace {

/// Paths may not stand in a text object. One that shows text in chosen fonts is therefore written anew: outlines take
/// the place of that text, and each other piece gets a text object and a place of its own.
class CFontVectorizer final : public CContentRewriter {
public:
    CFontVectorizer(VectorizerContext& context, const ISmartPtr<CContentStream>& content, IDictionary& owner,
                    IDictionary* resources)
        : CContentRewriter(content, owner, resources),
          context_(context),
          vectorizer_(context, ISmartPtr<CContentStream>(&GetOutput()), owner, resources)
    {
        static const Operator_g black;
        // Whoever shows a form may have chosen any colour for it.
        if (owner.GetNameValue("Type") == "Page") colors_.back().color = &black;
    }

private:
    void SaveState() override { colors_.push_back(colors_.back()); }
    void RestoreState() override { colors_.pop_back(); }
    void ShowGlyph(const ShownGlyph& glyph) override { glyphs_.push_back(glyph); }

    bool IsChosen(const ISmartPtr<IFontEx>& font) { return font && context_.IsChosen(*font); }

    IOperator* Replace(IOperator& op) override
    {
        if (ShowsText(op.GetId())) return ReplaceText(op);
        switch (op.GetId()) {
        case OperatorId::g:
        case OperatorId::rg:
        case OperatorId::k: colors_.back() = {nullptr, &op}; return &op;
        case OperatorId::cs: colors_.back() = {static_cast<Operator_cs*>(&op), nullptr}; return &op;
        case OperatorId::scn: colors_.back().color = &op; return &op;
        case OperatorId::BT: return BeginTextObject(op);
        case OperatorId::ET: return EndTextObject(op);
        case OperatorId::Td:
        case OperatorId::TD:
        case OperatorId::T_a:
        case OperatorId::Tm: return ReplaceMove(op);
        case OperatorId::Tf: return IsChosen(GetState().text.font) ? nullptr : &op;
        default: return &op;
        }
    }

    IOperator* BeginTextObject(IOperator& op)
    {
        is_rewritten_ = HasChosenText();
        is_open_ = false;
        return is_rewritten_ ? nullptr : &op;
    }
    IOperator* EndTextObject(IOperator& op)
    {
        if (!std::exchange(is_rewritten_, false)) return &op;
        if (std::exchange(is_open_, false)) GetOutput().GetOperators().push_back(&op);
        vectorizer_.EndText();
        return nullptr;
    }
    /// Up to the end of the text object.
    bool HasChosenText()
    {
        bool is_chosen = IsChosen(GetState().text.font);
        for (const IOperator* op : GetRest()) {
            if (op->GetId() == OperatorId::ET) return false;
            if (is_chosen && ShowsText(op->GetId())) return true;
            IDictionary* font = nullptr;
            if (op->GetId() == OperatorId::Tf)
                font = Find("Font", static_cast<const Operator_Tf*>(op)->font);
            else if (op->GetId() == OperatorId::gs)
                font = GetFontOfSettings(Find("ExtGState", static_cast<const Operator_gs*>(op)->name));
            if (font || op->GetId() == OperatorId::Tf) is_chosen = context_.IsChosen(font);
        }
        return false;
    }
    IDictionary* Find(std::string_view category, std::string_view name)
    {
        return As<IDictionary>(GetWalker().FindResource(category, name));
    }

    IOperator* ReplaceMove(IOperator& op)
    {
        if (!is_rewritten_) return &op;
        has_moved_ = true;
        return op.GetId() == OperatorId::TD ? GetHeap().New<Operator_TL>(-static_cast<Operator_TD&>(op).y) : nullptr;
    }

    IOperator* ReplaceText(IOperator& op)
    {
        const std::vector<ShownGlyph> glyphs = std::exchange(glyphs_, {});
        const bool is_chosen = IsChosen(GetText().font);
        if (!is_chosen && !is_rewritten_) return &op;
        // The quote operators set these for what follows, too.
        if (op.GetId() == OperatorId::q_2) {
            GetOutput().Add<Operator_Tw>(GetText().word_spacing);
            GetOutput().Add<Operator_Tc>(GetText().character_spacing);
        }
        if (is_chosen) {
            if (std::exchange(is_open_, false)) GetOutput().Add<Operator_ET>();
            vectorizer_.Draw(GetText(), glyphs, colors_.back());
            has_moved_ = true;
            return nullptr;
        }
        const bool begins_line = op.GetId() == OperatorId::q_1 || op.GetId() == OperatorId::q_2;
        has_moved_ |= begins_line;
        if (!std::exchange(is_open_, true)) {
            GetOutput().Add<Operator_BT>();
            has_moved_ = true;
        }
        if (std::exchange(has_moved_, false)) GetOutput().AddMatrix<Operator_Tm>(GetText().matrix);
        if (!begins_line) return &op;
        Operator_Tj* const plain = GetHeap().New<Operator_Tj>();
        plain->text =
            op.GetId() == OperatorId::q_1 ? static_cast<Operator_q_1&>(op).text : static_cast<Operator_q_2&>(op).text;
        return plain;
    }

    VectorizerContext& context_;
    TextVectorizer vectorizer_;
    std::vector<ShownGlyph> glyphs_;
    std::vector<SFillColor> colors_{1};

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
