#include "pdf/content/pages/AutoTextUpdater.h"

#include "pdf/content/Limits.h"
#include "pdf/content/interpreter/ContentWalker.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/text/TextString.h"

namespace QV::PDF::Content {

/// Goes through one content stream.
class CAutoTextWalk final : private IContentReceiver {
public:
    CAutoTextWalk(CAutoTextUpdater& updater, const ISmartPtr<CContentStream>& content, IDictionary& owner,
                  IDictionary* resources)
        : updater_(updater),
          content_(content),
          resources_(resources),
          walker_(*this, owner.GetOwner())
    {
        walker_.Begin(content, resources, &owner);
    }

    bool Run()
    {
        for (IOperator* op : content_->GetOperators()) {
            switch (op->GetId()) {
            case OperatorId::BMC: marks_ += marks_ != 0; break;
            case OperatorId::BDC: BeginMark(static_cast<const Operator_BDC&>(*op)); break;
            case OperatorId::EMC: EndMark(); break;
            case OperatorId::Tj: Replace(static_cast<Operator_Tj&>(*op).text); break;
            case OperatorId::q_1: Replace(static_cast<Operator_q_1&>(*op).text); break;
            case OperatorId::q_2: Replace(static_cast<Operator_q_2&>(*op).text); break;
            case OperatorId::TJ: Replace(static_cast<Operator_TJ&>(*op)); break;
            default: break;
            }
            walker_.Run(1);
        }
        return has_changed_;
    }

private:
    bool BeginForm(IStreamObject& form) override
    {
        updater_.UpdateForm(form, resources_);
        return false;
    }

    void BeginMark(const Operator_BDC& op)
    {
        if (marks_) {
            ++marks_;
            return;
        }
        if (op.tag != "qvautotext" || !op.properties) return;
        marks_ = 1;
        const COperand *pattern = op.properties->Find("pattern"), *alignment = op.properties->Find("align");
        if (!pattern) return;
        const std::optional<std::u16string> text =
            QV::Content::ExpandAutoText(updater_.source_, DecodeTextString(pattern->GetString()), updater_.page_);
        if (!text) return;
        text_ = text->empty() ? u" " : *text;
        next_ = Next::Result;
        alignment_ = alignment ? int(alignment->GetNumber()) : 0;
    }
    void EndMark()
    {
        if (marks_ && --marks_ == 0) next_ = Next::AsItIs;
    }

    /// What the next text operator is to show: the first one in a mark gets the whole result. Nothing outside of marks,
    /// and when the font lacks a letter.
    std::optional<std::string> TakeText()
    {
        if (next_ == Next::AsItIs) return std::nullopt;
        std::string bytes;
        if (next_ == Next::Nothing) return bytes;
        const ISmartPtr<IFontEx>& font = walker_.GetState().text.font;
        const bool is_known =
            font && font->GetEncoding().EncodeText(text_, bytes) && font->GetEncoding().CheckCodes(bytes, nullptr);
        next_ = is_known ? Next::Nothing : Next::AsItIs;
        if (is_known && !updater_.is_trial_) font->PrepareForText(bytes);
        return is_known ? std::optional(bytes) : std::nullopt;
    }
    void Replace(String& text)
    {
        const std::optional<std::string> bytes = TakeText();
        if (!bytes || text == *bytes) return;
        has_changed_ = true;
        if (!updater_.is_trial_) text = {KeepBytes(content_->GetHeap(), *bytes)};
    }
    /// Only here the text can be moved, so that it ends where it did, or keeps its middle.
    void Replace(Operator_TJ& op)
    {
        const std::optional<std::string> bytes = TakeText();
        if (!bytes || (bytes->empty() && !op.items)) return;
        has_changed_ = true;
        if (updater_.is_trial_) return;
        OS::CClusterHeap& heap = content_->GetHeap();
        COperandArray* items = heap.New<COperandArray>();
        constexpr int centred = 2, right = 3;
        if (!bytes->empty() && (alignment_ == centred || alignment_ == right)) {
            const double width = GetWidth(*bytes) * (alignment_ == right ? 1000 : 500);
            items->Add(heap, COperand(float(std::trunc(width))));
        }
        items->Add(heap, {OperandKind::String, KeepBytes(heap, *bytes)});
        op.items = items;
    }
    /// In em.
    double GetWidth(std::string_view bytes) const
    {
        const TextState& text = walker_.GetState().text;
        return text.size == 0 || text.font->GetGlyphMetrics().IsVertical() ? 0 : MeasureText(text, bytes);
    }

    CAutoTextUpdater& updater_;
    ISmartPtr<CContentStream> content_;
    IDictionary* resources_;
    CContentWalker walker_;
    /// Marks that are open from that of an auto-text on.
    std::uint32_t marks_ = 0;
    enum class Next : std::uint8_t { AsItIs, Result, Nothing } next_ = Next::AsItIs;
    std::u16string text_;
    int alignment_ = 0;
    bool has_changed_ = false;
};

bool CAutoTextUpdater::Update(const ISmartPtr<CContentStream>& content, IDictionary& owner, IDictionary* resources)
{
    if (!content->IsValid() || depth_ >= Limits::ContentDepth || !visited_.Enter(&owner)) return false;
    const CDepthGuard guard(depth_, Limits::ContentDepth);
    return CAutoTextWalk(*this, content, owner, resources).Run();
}

void CAutoTextUpdater::UpdateForm(IStreamObject& stream, IDictionary* resources)
{
    const ISmartPtr<IXOFormEx> form = CXOForm::FromObject(&stream);
    if (!form) return;
    const ISmartPtr<CContentStream> content = form->GetContentStream();
    IDictionary* own = stream.GetDictionary("Resources");
    if (!Update(content, stream, own ? own : resources)) return;
    changed_forms_.insert(&stream);
    if (!is_trial_) content->SetModified(true);
}

} // namespace QV::PDF::Content
