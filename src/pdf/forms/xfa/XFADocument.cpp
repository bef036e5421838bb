#include "pdf/forms/xfa/XFADocument.h"

#include "pdf/core/DOMService.h"
#include "pdf/forms/pictures/FormLocale.h"
#include "system/Locale.h"

namespace QV::PDFXFA {

namespace {

constexpr std::u16string_view DataNamespace = u"http://www.xfa.org/schema/xfa-data/1.0/";

/// A change of the XML, which the PDF document's undo knows nothing of.
class CChange final : public CRefCounter<Viewer::IUndoOperation> {
public:
    CChange(ISmartPtr<CDocument> document, std::function<void()> change, std::function<void()> undo)
        : document_(std::move(document)),
          change_(std::move(change)),
          undo_(std::move(undo))
    {}

    void Undo() override { Run(undo_); }
    void Redo() override { Run(change_); }
    bool Touches(const Viewer::RichContentSet&) override { return false; }
    bool IsEmpty() const override { return false; }

private:
    void Run(const std::function<void()>& action)
    {
        action();
        document_->ForgetNames();
    }

    /// Owns the nodes.
    ISmartPtr<CDocument> document_;
    std::function<void()> change_, undo_;
};

} // namespace

CDocument::CDocument(PDF::IDictionary& form, XML::DocumentPtr xml) : form_(&form), xml_(std::move(xml)) {}

ISmartPtr<OS::ILocale> CDocument::GetLocale()
{
    if (!locale_) {
        const XML::Node* languages = xml_->GetRoot() ? xml_->GetRoot()->FindChild(u"localeSet") : nullptr;
        if (languages)
            locale_ = MakeRef<PDF::CFormLocale>(*languages);
        else
            locale_ = MakeRef<OS::CSysLocale>();
    }
    return locale_;
}

ISmartPtr<IField> CDocument::CreateField(std::u16string_view full_name)
{
    const SDesignPlace design = FindTemplateNode(full_name);
    if (!design.element) return nullptr;
    return PDFXFA::CreateField(ISmartPtr<CDocument>(this), *design.element, FindDataPath(design));
}

// Looking up

const std::vector<XML::Node*>& CDocument::GetNamedChildren(const XML::Node& parent, const SPathStep& step)
{
    const auto [known, is_new] = named_children_.try_emplace(&parent);
    NamedNodes& nodes = known->second;
    for (XML::Node* child = is_new ? parent.GetFirstChild() : nullptr; child; child = child->GetNextSibling()) {
        if (child->GetType() != XML::NodeType::Element) continue;
        nodes[u"#" + std::u16string(child->GetName())].push_back(child);
        if (const std::u16string_view name = child->GetAttributeValue(u"name"); !name.empty())
            nodes[std::u16string(name)].push_back(child);
    }
    return nodes[(step.is_element ? u"#" : u"") + std::u16string(step.name)];
}

static bool IsRepeated(const XML::Node& element)
{
    const XML::Node* occurrence = element.FindChild(u"occur");
    const std::int32_t most = occurrence ? occurrence->GetAttributeInt(u"max") : 1;
    return most < 0 || most > 1 || (occurrence && occurrence->GetAttributeInt(u"min") > 1);
}

SDesignPlace CDocument::FindTemplateNode(std::u16string_view path)
{
    SDesignPlace place{xml_->GetRoot() ? xml_->GetRoot()->FindChild(u"template") : nullptr};
    const std::vector<SPathStep> steps = SplitPath(path);
    if (steps.empty()) return {};
    for (const SPathStep& step : steps) {
        if (!place.element) return {};
        const std::vector<XML::Node*>& children = GetNamedChildren(*place.element, step);
        if (children.empty()) return {};
        const std::size_t last = children.size() - 1;
        place.element = children[std::min<std::size_t>(step.index, last)];
        if (step.index <= last) continue;
        if (!IsRepeated(*place.element)) return {};
        place.copies[place.element] = std::uint32_t(step.index - last);
    }
    return place;
}

std::vector<SPathStep> CDocument::FindDataPath(const SDesignPlace& design)
{
    if (!places_) places_.emplace(*xml_->GetRoot()->FindChild(u"template"));
    return places_->Find(design);
}

XML::Node* CDocument::FindDataNode(const std::vector<SPathStep>& path, bool create)
{
    XML::Node* node = path.empty() ? nullptr : xml_->GetRoot();
    if (!node) return nullptr;
    const auto go_down = [&](std::u16string_view name, std::uint32_t index) {
        const SPathStep step{name, index, true};
        while (create && GetNamedChildren(*node, step).size() <= index) {
            XML::Node& added = AddElement(*node, name);
            if (name == u"xfa:datasets") SetAttribute(added, u"xmlns:xfa", std::u16string(DataNamespace));
        }
        const std::vector<XML::Node*>& found = GetNamedChildren(*node, step);
        node = index < found.size() ? found[index] : nullptr;
    };
    for (const std::u16string_view name : {u"xfa:datasets", u"xfa:data"})
        if (node) go_down(name, 0);
    for (const SPathStep& step : path)
        if (node) go_down(step.name, step.index);
    return node;
}

// Changing

void CDocument::Apply(const Action& change, const Action& undo)
{
    const ISmartPtr<PDF::IUndoPDFOperation> scope = PDF::BeginUndoOperation(&*form_);
    change();
    if (scope) scope->SetUndoOperation(MakeRef<CChange>(ISmartPtr<CDocument>(this), change, undo));
    form_->GetOwner().SetModified();
}

void CDocument::SetText(XML::Node& element, std::u16string_view text)
{
    XML::Node* only = element.GetChildCount() == 1 ? element.GetFirstChild() : nullptr;
    if (!only || only->GetType() != XML::NodeType::Text) {
        while (XML::Node* child = element.GetFirstChild()) RemoveChild(*child);
        only = &AddNode(element, {}, XML::NodeType::Text);
    }
    const auto set = [only](const std::u16string& value) { return [only, value] { only->SetValue(value); }; };
    Apply(set(std::u16string(text)), set(std::u16string(only->GetValue())));
}

void CDocument::SetAttribute(XML::Node& element, std::u16string_view name, const OptionalText& value)
{
    const XML::Attribute* present = element.FindAttribute(name);
    const OptionalText old = present ? OptionalText(present->GetValue()) : std::nullopt;
    if (old == value) return;
    const auto set = [owner = &element, key = std::u16string(name)](const OptionalText& text) {
        return [owner, key, text] { text ? owner->SetAttribute(key, *text) : owner->RemoveAttribute(key); };
    };
    Apply(set(value), set(old));
}

XML::Node& CDocument::AddElement(XML::Node& parent, std::u16string_view name)
{
    return AddNode(parent, name, XML::NodeType::Element);
}

XML::Node& CDocument::AddNode(XML::Node& parent, std::u16string_view name, XML::NodeType type)
{
    XML::Node* node = xml_->NewNode(type);
    if (!name.empty()) node->SetName(name);
    XML::Node* owner = &parent;
    Apply([owner, node] { owner->AttachChild(*node); }, [owner, node] { owner->RemoveChild(*node); });
    const auto known = named_children_.find(owner);
    if (known != named_children_.end() && type == XML::NodeType::Element)
        known->second[u"#" + std::u16string(name)].push_back(node);
    return *node;
}

void CDocument::RemoveChild(XML::Node& child)
{
    XML::Node *parent = child.GetParent(), *next = child.GetNextSibling(), *node = &child;
    Apply([parent, node] { parent->RemoveChild(*node); }, [parent, node, next] { parent->AttachChild(*node, next); });
    named_children_.erase(parent);
}

} // namespace QV::PDFXFA
