// What the tree of the logical structure consists of.
#include "base/Unicode.h"
#include "pdf/content/Page.h"
#include "pdf/content/annotations/Annotation.h"
#include "pdf/content/images/XObject.h"
#include "pdf/core/document/AssociatedFiles.h"
#include "pdf/core/objects/Entries.h"
#include "pdf/navigation/structure/LogObject.h"

namespace QV::PDF {

namespace {

constexpr CTextEntry Title{"T"}, Alternative{"Alt"}, Language{"Lang"};
// The same kind of number in two places: a reference has it under `MCID`, while an element with
// nothing else has it directly as its `K`. In both cases -1 says that there is none.
constexpr CIntegerEntry<std::int32_t> Mark{"MCID", -1}, OwnMark{"K", -1};

// The names written here are what `GetLogKind` later tells the two kinds of references by.
IDictionary* MakeLogReference(CObjectStorage& storage, bool to_object)
{
    IDictionary* reference = storage.MakeDictionary();
    reference->Set("Type", storage.MakeName(to_object ? "OBJR" : "MCR"));
    return reference;
}

// Holds nothing but the number. It knows neither its element nor its page, and doesn't follow
// later changes of the tree.
class CLogMCID final : public CRefCounter<ILogMCID> {
public:
    explicit CLogMCID(std::int32_t mark) : mark_(mark) {}

    LogKind GetLogKind() const override { return LogKind::ContentMark; }
    std::int32_t GetMCID() const override { return mark_; }

private:
    std::int32_t mark_;
};

/// What elements and references have in common.
template<class Interface>
class COnPage : public CDocObjectT<Interface> {
public:
    using CDocObjectT<Interface>::CDocObjectT;
    using CDocObjectT<Interface>::GetObject;

    ISmartPtr<IPageEx> GetPage() const override { return CPage::FromObject(GetObject().GetDictionary("Pg")); }
    void SetPage(const IPageEx& page) override { SetReference(GetObject(), "Pg", page); }
};

// Both kinds of references work alike and differ in the key that leads to the object: `Obj` or
// `StmOwn`. Annotation and image share this key, so setting one replaces the other.
template<class Interface>
class CReferenceT : public COnPage<Interface> {
public:
    CReferenceT(IDictionary* reference, std::string_view key) : COnPage<Interface>(reference), key_(key) {}

    ISmartPtr<IAnnotEx> GetAnnot() const override
    {
        IDictionary* object = this->GetObject().GetDictionary(key_);
        const std::string_view type = object ? object->GetNameValue("Type") : "";
        // Annotations may leave out their `Type`, and then `GetAnnotTypeBit` decides. An object
        // that names another type is no annotation, whatever else it has.
        const bool is_one = type == "Annot" || (object && type.empty() && GetAnnotTypeBit(*object));
        return is_one ? CreateAnnot(*object) : nullptr;
    }
    void SetAnnot(const IRefObject& annotation) override { SetReference(this->GetObject(), key_, annotation); }
    ISmartPtr<IImageObject> GetImage() const override
    {
        IStreamObject* object = this->GetObject().GetStream(key_);
        // Other streams, such as forms, give null.
        return object && object->GetNameValue("Subtype") == "Image" ? GetXObject(object) : nullptr;
    }
    void SetImage(const IRefObject& image) override { SetReference(this->GetObject(), key_, image); }

private:
    // Only a view: the derived classes pass literals, which outlive the object.
    std::string_view key_;
};

class CLogObjReference final : public CReferenceT<ILogObjReference> {
public:
    explicit CLogObjReference(IDictionary* reference) : CReferenceT(reference, "Obj") {}

    LogKind GetLogKind() const override { return LogKind::ObjectReference; }
};

class CLogReference final : public CReferenceT<ILogReference> {
public:
    explicit CLogReference(IDictionary* reference) : CReferenceT(reference, "StmOwn") {}

    LogKind GetLogKind() const override { return LogKind::ContentReference; }
    std::int32_t GetMCID() const override { return Mark.Get(&GetObject()); }
    void SetMCID(std::int32_t mark) override { Mark.Set(GetObject(), mark); }
};

// Works directly on the array under `K`. The owner is needed as well, since new elements must name
// it as their parent. The array itself is held, not its key: once the owner gets another `K`, this
// list still shows the old one.
class CLogNodes final : public CRefCounter<ILogNodes> {
public:
    CLogNodes(IArray& kids, IDictionary& owner) : kids_(&kids), owner_(&owner) {}

    LogKind GetLogKind() const override { return LogKind::List; }
    std::uint32_t GetCount() const override { return kids_->GetCount(); }
    ISmartPtr<ILogObject> GetItem(std::uint32_t index) const override
    {
        // A bare number in the list is a mark on the page of the owner; it has no dictionary to
        // wrap.
        if (const INumeric* mark = kids_->GetNumeric(index)) return CreateLogMark(mark->GetInteger());
        return LogObjectFromDictionary(kids_->GetDictionary(index));
    }
    ISmartPtr<ILogNode> InsertElement(std::uint32_t index, std::u16string_view type) override
    {
        if (type.empty()) ThrowError(Error::InvalidParam);
        return GetLogNode(Insert(index, [&] { return MakeLogElement(*owner_, type); }));
    }
    ISmartPtr<ILogObject> InsertReference(std::uint32_t index, bool to_object) override
    {
        return LogObjectFromDictionary(
            Insert(index, [&] { return MakeLogReference(owner_->GetFactory(), to_object); }));
    }
    void Move(std::uint32_t from, std::uint32_t to) override
    {
        if (from == to) return;
        // `to` may equal the count, which means the end, but `from` must name an item.
        if (from >= GetCount() || to > GetCount()) ThrowError(Error::OutOfRange);
        // Taken raw, so that the reference itself moves and not the dictionary behind it.
        IObject* moved = kids_->GetRaw(from);
        kids_->Remove(from);
        // Removing an item in front of the target shifts the target down by one. With [A B C D],
        // moving 0 to 2 leaves [B C D] and inserts at 1, which gives [B A C D]: A is in front of
        // C. Moving 3 to 1 needs no correction and gives [A D B C].
        kids_->Insert(moved, from < to ? to - 1 : to);
    }
    void Remove(std::uint32_t index) override { kids_->Remove(index); }

private:
    // The index is checked before `make` runs, so that a bad one leaves no unused object in the
    // document. The list gets a reference, while the caller gets the dictionary to wrap.
    template<class Make>
    IDictionary* Insert(std::uint32_t index, Make make)
    {
        if (index > GetCount()) ThrowError(Error::OutOfRange);
        IDictionary* item = make();
        kids_->Insert(owner_->GetFactory().MakeReference(item), index);
        return item;
    }

    CObjectHandle<IArray> kids_;
    CObjectHandle<IDictionary> owner_;
};

// Wraps the dictionary of one element. What hangs from it is all in `K`, which can be a number, a
// dictionary or an array; the methods for marks and kids each have to tell these apart.
class CLogNode final : public COnPage<ILogNode> {
public:
    explicit CLogNode(IDictionary* element) : COnPage(element) {}

    LogKind GetLogKind() const override { return LogKind::Element; }
    std::optional<std::u16string> GetType() const override { return ReadName(GetObject().Get("S")); }
    ISmartPtr<ILogNode> GetParent() const override
    {
        // The root of the structure has none itself.
        IDictionary* parent = GetObject().GetDictionary("P");
        return parent && parent->GetRaw("P") ? GetLogNode(parent) : nullptr;
    }
    std::optional<std::u16string> GetTitle() const override { return Title.Get(&GetObject()); }
    void SetTitle(std::u16string_view title) override { Title.Set(GetObject(), title); }
    std::optional<std::u16string> GetAlt() const override { return Alternative.Get(&GetObject()); }
    void SetAlt(std::u16string_view text) override { Alternative.Set(GetObject(), text); }
    std::optional<std::u16string> GetLang() const override { return Language.Get(&GetObject()); }
    void SetLang(std::u16string_view language) override { Language.Set(GetObject(), language); }
    ISmartPtr<ILogAttributes> GetAttributes() override { return CreateLogAttributes(GetObject(), "A"); }
    ISmartPtr<IAssociatedFiles> GetAssociatedFiles() const override { return CreateAssociatedFiles(GetObject()); }

    std::int32_t GetMCID() const override { return OwnMark.Get(&GetObject()); }
    void SetMCID(std::int32_t mark) override
    {
        // A mark may be set where there is no `K` or replace an earlier mark, but it mustn't
        // overwrite kids. These have to go first, by `RemoveKids`.
        if (GetObject().Get("K") && !GetObject().GetNumeric("K")) ThrowError(Error::InvalidUse);
        OwnMark.Set(GetObject(), mark);
    }
    ISmartPtr<ILogObject> GetKids() const override { return GetLogKids(GetObject()); }
    ISmartPtr<ILogObject> SetKids(std::optional<std::u16string_view> type, bool as_list) override;
    // Replaces `K` without looking at it, so a mark goes too. The new reference leads nowhere
    // until the caller sets its object or mark.
    ISmartPtr<ILogObject> SetKidReference(bool to_object) override
    {
        IDictionary* reference = MakeLogReference(GetFactory(), to_object);
        GetObject().Set("K", GetFactory().MakeReference(reference));
        return LogObjectFromDictionary(reference);
    }
    void RemoveKids() override
    {
        if (!GetObject().GetNumeric("K")) GetObject().Remove("K");
    }

    std::uint32_t GetClassCount() const override
    {
        const IArray* classes = GetObject().GetArray("C");
        // `C` is a single name or an array. Whatever else stands in the array counts too, and
        // `GetClass` answers nothing for it.
        return classes ? classes->GetCount() : GetObject().GetName("C") != nullptr;
    }
    std::optional<std::u16string> GetClass(std::uint32_t index) const override
    {
        if (index >= GetClassCount()) ThrowError(Error::OutOfRange);
        const IArray* classes = GetObject().GetArray("C");
        return ReadName(classes ? classes->Get(index) : GetObject().Get("C"));
    }
    void AddClass(std::u16string_view name) override;
    void RemoveClass(std::uint32_t index) override;

private:
    static std::optional<std::u16string> ReadName(IObject* object)
    {
        const IName* name = As<IName>(object);
        return name ? std::optional(DecodeName(name->GetName())) : std::nullopt;
    }
};

// `as_list` goes first, and `type` is ignored with it. What is returned is read back from `K`, so
// the caller gets a list, the new element, or null after a removal.
ISmartPtr<ILogObject> CLogNode::SetKids(std::optional<std::u16string_view> type, bool as_list)
{
    if (as_list) {
        IArray* kids = GetFactory().MakeArray();
        // A single element or reference becomes the first item, as the reference it was. An old
        // array is no dictionary, so its items aren't taken over and the new list is empty.
        if (GetObject().GetDictionary("K")) kids->Add(GetObject().GetRaw("K"));
        GetObject().Set("K", kids);
    } else if (type) {
        GetObject().Set("K", GetFactory().MakeReference(MakeLogElement(GetObject(), *type)));
    } else {
        GetObject().Remove("K");
    }
    return GetKids();
}

void CLogNode::AddClass(std::u16string_view name)
{
    if (name.empty()) ThrowError(Error::InvalidParam);
    IName* added = GetFactory().MakeName(EncodeName(name));
    // One name stands alone, and the second makes an array: `C` goes from /A to [/A /B]. `GetOwn`
    // comes first because the array gets changed in place.
    if (IArray* classes = GetOwn<IArray>(GetObject(), "C")) {
        classes->Add(added);
    } else if (IObject* first = GetObject().GetRaw("C")) {
        classes = GetFactory().MakeArray();
        classes->Add(first);
        classes->Add(added);
        GetObject().Set("C", classes);
    } else {
        GetObject().Set("C", added);
    }
}

void CLogNode::RemoveClass(std::uint32_t index)
{
    if (index >= GetClassCount()) ThrowError(Error::OutOfRange);
    // More than one class means that `C` is an array. With one left the whole entry goes, whether
    // it was a name or an array of one.
    if (GetClassCount() > 1)
        GetOwn<IArray>(GetObject(), "C")->Remove(index);
    else
        GetObject().Remove("C");
}

} // namespace

// The first letter is enough: S for `StructElem`, M for `MCR`, O for `OBJR`. Elements may leave
// out their type. `StructTreeRoot` counts as an element too, so `GetParent` has to recognize the
// root by its missing `P`.
LogKind GetLogKind(const IDictionary& item)
{
    const std::string_view type = item.GetNameValue("Type");
    if (type.empty() || type[0] == 'S') return LogKind::Element;
    return type[0] == 'M' ? LogKind::ContentReference : type[0] == 'O' ? LogKind::ObjectReference : LogKind::None;
}

std::int32_t GetLogMark(const IDictionary& item)
{
    switch (GetLogKind(item)) {
    case LogKind::Element: return OwnMark.Get(&item);
    case LogKind::ContentReference: return Mark.Get(&item);
    default: return -1;
    }
}

ISmartPtr<ILogObject> LogObjectFromDictionary(IDictionary* item)
{
    switch (item ? GetLogKind(*item) : LogKind::None) {
    case LogKind::Element: return GetLogNode(item);
    case LogKind::ContentReference: return GetWrapper<ILogObject, CLogReference>(item);
    case LogKind::ObjectReference: return GetWrapper<ILogObject, CLogObjReference>(item);
    default: return nullptr;
    }
}

// Sets the way up to the parent but not the way down: the caller must put a reference to the
// element into the parent's `K`, or the tree doesn't reach it.
IDictionary* MakeLogElement(IDictionary& parent, std::u16string_view type)
{
    CObjectStorage& storage = parent.GetFactory();
    IDictionary* element = storage.MakeDictionary();
    element->Set("Type", storage.MakeName("StructElem"));
    element->Set("S", storage.MakeName(EncodeName(type)));
    element->Set("P", storage.MakeReference(&parent));
    return element;
}

ISmartPtr<ILogObject> CreateLogMark(std::int32_t mark)
{
    return MakeRef<CLogMCID>(mark);
}

ISmartPtr<ILogNode> GetLogNode(IDictionary* element)
{
    return GetWrapper<ILogNode, CLogNode>(element);
}

// Null also when `K` is a number, as that mark is the element's own and is read by `GetMCID`.
ISmartPtr<ILogObject> GetLogKids(IDictionary& owner)
{
    if (IArray* kids = owner.GetArray("K")) return MakeRef<CLogNodes>(*kids, owner);
    return LogObjectFromDictionary(owner.GetDictionary("K"));
}

} // namespace QV::PDF
