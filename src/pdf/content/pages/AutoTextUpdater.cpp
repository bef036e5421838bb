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
            case OperatorId::BDC: BeginMark(static_cast<const Operator_BDC&>(*op)); break;
            case OperatorId::EMC: text_.clear(); break;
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
        if (op.tag != "qvautotext" || !op.properties) return;
        const COperand *pattern = op.properties->Find("pattern"), *alignment = op.properties->Find("align");
        if (!pattern) return;
        const std::optional<std::u16string> text =
            QV::Content::ExpandAutoText(updater_.source_, DecodeTextString(pattern->GetString()), updater_.page_);
        text_ = text && text->empty() ? u" " : text.value_or(u"");
        alignment_ = alignment ? int(alignment->GetNumber()) : 0;
    }

    /// False outside of such marks, and when the font lacks a letter.
    bool Encode(std::string& bytes) const
    {
        const ISmartPtr<IFontEx>& font = walker_.GetState().text.font;
        return !text_.empty() && font && font->GetEncoding().EncodeText(text_, bytes);
    }
    void Replace(String& text)
    {
        std::string bytes;
        if (!Encode(bytes) || text == bytes) return;
        text = {KeepBytes(content_->GetHeap(), bytes)};
        has_changed_ = true;
    }
    /// Only here the text can be moved, so that it ends where it did, or keeps its middle.
    void Replace(Operator_TJ& op)
    {
        std::string bytes;
        if (!Encode(bytes)) return;
        OS::CClusterHeap& heap = content_->GetHeap();
        COperandArray* items = heap.New<COperandArray>();
        constexpr int centred = 2, right = 3;
        if (alignment_ == centred || alignment_ == right) {
            const double width = GetWidth(bytes) * (alignment_ == right ? 1000 : 500);
            items->Add(heap, COperand(float(std::trunc(width))));
        }
        items->Add(heap, {OperandKind::String, KeepBytes(heap, bytes)});
        op.items = items;
        has_changed_ = true;
    }
    /// In em.
    double GetWidth(std::string_view bytes) const
    {
        TextState text = walker_.GetState().text;
        if (text.size == 0 || text.font->GetGlyphMetrics().IsVertical()) return 0;
        text.matrix = {};
        text.horizontal_scale = 1;
        CTextCodes codes(text, bytes);
        while (codes.Next()) {
        }
        return codes.GetTextMatrix().e / text.size;
    }

    CAutoTextUpdater& updater_;
    ISmartPtr<CContentStream> content_;
    IDictionary* resources_;
    CContentWalker walker_;
    /// Of the mark that is open; empty where the old text stays.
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
    if (Update(content, stream, own ? own : resources)) content->SetModified(true);
}

} // namespace QV::PDF::Content
