#include "pdf/content/pages/FormReplay.h"

#include "pdf/content/interpreter/ContentWalker.h"
#include "pdf/content/operators/ContentResources.h"
#include "pdf/content/xoforms/ContentCache.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/core/objects/ValueConversions.h"

#include <map>

namespace QV::PDF::Content {

namespace {

/// Forms that are shown again and again would fill the memory.
constexpr std::size_t MostOperators = 2'000'000;

class CFormReplay final : private IContentReceiver {
public:
    CFormReplay(IDictionary& page, IStreamObject& target)
        : storage_(target.GetFactory()),
          resources_(target),
          page_resources_(page),
          walker_(*this, page.GetOwner())
    {}

    ISmartPtr<CContentStream> Run(const ISmartPtr<CContentStream>& content, IDictionary& page, IDictionary* resources)
    {
        walker_.Begin(content, resources, &page);
        while (walker_.Run(1)) {
            // Operators are used as they are.
            if (std::exchange(has_begun_, false))
                output_->KeepAlive(*walker_.GetLevel().content);
            else
                Take(GetOperator());
        }
        if (walker_.IsCutOff()) ThrowError(Error::InvalidFormat);
        return output_;
    }

private:
    const IOperator& GetOperator() const
    {
        return *walker_.GetLevel().content->GetOperators()[walker_.GetOperatorNumber()];
    }

    static bool IsMoreThanContent(IStreamObject& form)
    {
        constexpr std::string_view keys[] = {"Group", "OC", "StructParent", "StructParents", "Ref", "PS"};
        IDictionary* resources = form.GetDictionary("Resources");
        IDictionary* spaces = resources ? resources->GetDictionary("ColorSpace") : nullptr;
        return std::ranges::any_of(keys, [&](std::string_view key) { return form.GetRaw(key); }) ||
               (spaces && std::ranges::any_of(spaces->GetEntries(),
                                              [](const auto& entry) { return entry.key.starts_with("Default"); }));
    }
    /// Patterns lie where the content begins that paints with them.
    static bool PaintsWithPattern(const IOperator& op)
    {
        return (op.GetId() == OperatorId::scn && static_cast<const Operator_scn&>(op).pattern.data()) ||
               (op.GetId() == OperatorId::SCN && static_cast<const Operator_SCN&>(op).pattern.data());
    }
    /// What the content leaves open ends with the form, and inline images may name a colour space of the form.
    static bool IsClosed(const CContentStream& content)
    {
        std::int32_t marks = 0;
        for (const IOperator* op : content.GetOperators()) {
            if (op->GetId() == OperatorId::BI || PaintsWithPattern(*op)) return false;
            if (op->GetId() == OperatorId::BMC || op->GetId() == OperatorId::BDC) ++marks;
            if (op->GetId() == OperatorId::EMC && --marks < 0) return false;
        }
        return marks == 0 && content.IsValid();
    }

    bool BeginForm(IStreamObject& form) override
    {
        if (IsMoreThanContent(form) || output_->GetOperators().size() > MostOperators) return false;
        const ISmartPtr<CContentStream> content = GetSharedContent(form, walker_.GetResources());
        if (!IsClosed(*content)) return false;
        open_.push_back(content->GetNesting());
        open_.back().Open(*output_);
        const qv_matrix matrix = ArrayToMatrix(form.GetArray("Matrix"));
        if (!matrix.IsIdentity()) output_->AddMatrix<Operator_cm>(matrix);
        const qv_rect box = ArrayToRect(form.GetArray("BBox"));
        output_->Add<Operator_re>(box.x, box.y, box.width, box.height);
        output_->Add<Operator_W>();
        output_->Add<Operator_n>();
        return has_begun_ = true;
    }
    void EndForm(IStreamObject&) override
    {
        open_.back().Close(*output_);
        open_.pop_back();
    }

    void Take(const IOperator& op)
    {
        Visit(op, [this](const auto& own) { Write(own); });
    }
    template<class T>
    void Write(const T& op)
    {
        output_->GetOperators().push_back(const_cast<T*>(&op));
    }
    void Write(const Operator_Tf& op) { WriteWith(op, &Operator_Tf::font, Resource::Font, "Font"); }
    void Write(const Operator_gs& op) { WriteWith(op, &Operator_gs::name, Resource::ExtGState, "ExtGState"); }
    void Write(const Operator_sh& op) { WriteWith(op, &Operator_sh::name, Resource::Shading, "Shading"); }
    void Write(const Operator_CS& op) { WriteWith(op, &Operator_CS::name, Resource::ColorSpace, "ColorSpace"); }
    void Write(const Operator_cs& op) { WriteWith(op, &Operator_cs::name, Resource::ColorSpace, "ColorSpace"); }
    void Write(const Operator_SCN& op) { WriteWith(op, &Operator_SCN::pattern, Resource::Pattern, "Pattern"); }
    void Write(const Operator_scn& op) { WriteWith(op, &Operator_scn::pattern, Resource::Pattern, "Pattern"); }
    void Write(const Operator_BDC& op)
    {
        WriteWith(op, &Operator_BDC::properties_name, Resource::Properties, "Properties");
    }
    void Write(const Operator_DP& op)
    {
        WriteWith(op, &Operator_DP::properties_name, Resource::Properties, "Properties");
    }
    void Write(const Operator_Do& op)
    {
        // A form that shows itself is shown once.
        const CContentWalker::CInside inside(walker_);
        IDictionary* object = AsDictionary(walker_.FindResource("XObject", op.name));
        if (object && !walker_.IsEntered(*object)) WriteWith(op, &Operator_Do::name, Resource::XObject, "XObject");
    }
    /// The same operator with the name that its operand has in the new form.
    template<class T, class Member>
    void WriteWith(const T& op, Member name, Resource category, std::string_view key)
    {
        IObject* object = (op.*name).data() ? walker_.FindResource(key, op.*name) : nullptr;
        // Colour spaces have names of their own, and what is unknown stays so.
        if (!object) return Write<T>(op);
        T* copy = output_->GetHeap().New<T>(op);
        copy->*name = {KeepBytes(output_->GetHeap(), GetName(category, *object))};
        output_->GetOperators().push_back(copy);
    }
    const std::string& GetName(Resource category, IObject& object)
    {
        std::string& name = names_[{category, &object}];
        if (!name.empty()) return name;
        // The target has a copy of what the page has.
        name = page_resources_.GetResourceName(category, &object);
        if (!name.empty()) return name;
        // What stands in one dictionary itself can't stand in another as well.
        const bool is_shared = !object.IsContainer() || object.IsIndirect();
        return name = resources_.AddResource(category, is_shared ? &object : object.Clone(storage_));
    }

    CObjectStorage& storage_;
    CContentResources resources_, page_resources_;
    ISmartPtr<CContentStream> output_ = MakeRef<CContentStream>();
    CContentWalker walker_;
    std::map<std::pair<Resource, const IObject*>, std::string> names_;
    /// Of the forms that are being replayed.
    std::vector<CContentStream::Nesting> open_;
    /// The operator at hand was replaced by the beginning of a form.
    bool has_begun_ = false;
};

} // namespace

ISmartPtr<CContentStream> ReplayForms(const ISmartPtr<CContentStream>& content, IDictionary& page,
                                      IDictionary* resources, IStreamObject& target)
{
    const ISmartPtr<CContentStream> replayed = CFormReplay(page, target).Run(content, page, resources);
    replayed->KeepAlive(*content);
    return replayed;
}

} // namespace QV::PDF::Content
