/*
 * Lets a host read and change a dictionary or an array by text keys, behind one interface. The
 * shared template does the typed reading and writing and reaches entries by key only through Find,
 * Store and GetPlace, which the dictionary and array kinds supply by turning the text into a name
 * or an index. A value of the wrong kind raises InvalidUse. Children are wrapped the same way, so
 * a host walks down step by step, and each write goes straight into the container. Stream data
 * pass through WriteStreamData and DecodeStream.
 */
#include "pdf/core/objects/RawProps.h"

#include "base/Numbers.h"
#include "base/Unicode.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/Layers.h"
#include "pdf/core/objects/MarkProperties.h"
#include "pdf/core/objects/OwnParts.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/core/objects/TextObject.h"
#include "platform/App.h"

namespace QV::PDF {

namespace {

// An object type outside the seven that hosts can handle is reported as None, not as an error.
PropertyType GetPropertyType(ObjectType type)
{
    switch (type) {
    case ObjectType::Name: return PropertyType::Name;
    case ObjectType::String: return PropertyType::Text;
    case ObjectType::Numeric: return PropertyType::Number;
    case ObjectType::Boolean: return PropertyType::Boolean;
    case ObjectType::Dictionary: return PropertyType::Dictionary;
    case ObjectType::Array: return PropertyType::Array;
    case ObjectType::Stream: return PropertyType::Stream;
    default: return PropertyType::None;
    }
}

/// What both kinds share. They differ in how a key finds its place.
template<class Container, class Interface = IRawProps>
class CRawPropsT : public CRefCounter<Interface> {
public:
    explicit CRawPropsT(Container& container, bool has_own_parts = false)
        : container_(&container),
          has_own_parts_(has_own_parts)
    {}

    std::uint32_t GetCount() const override { return container_->GetCount(); }
    PropertyType GetType(std::u16string_view key) const override { return GetPropertyType(Get(key).GetType()); }

    std::u16string GetText(std::u16string_view key) const override
    {
        IObject& value = Get(key);
        // Tried first because a name needs decoding; what is neither a name nor a string ends in
        // InvalidUse.
        if (const IName* name = As<IName>(&value)) return DecodeName(name->GetName());
        return Require<IString>(value).GetText();
    }
    void SetText(std::u16string_view key, std::u16string_view text, bool as_name) override
    {
        CObjectStorage& storage = container_->GetFactory();
        if (as_name)
            Store(key, storage.MakeName(EncodeName(text)));
        else
            Store(key, storage.MakeTextString(text));
    }
    double GetNumber(std::u16string_view key) const override { return Require<INumeric>(Get(key)).GetValue(); }
    void SetNumber(std::u16string_view key, double value) override
    {
        Store(key, container_->GetFactory().MakeNumber(value));
    }
    bool GetBoolean(std::u16string_view key) const override { return Require<IBoolean>(Get(key)).GetValue(); }
    void SetBoolean(std::u16string_view key, bool value) override
    {
        Store(key, container_->GetFactory().MakeBoolean(value));
    }

    // The child wraps the object itself, so writes to it don't pass through this container. With
    // the flag set, the part is therefore taken through GetOwnPart before it is wrapped, and the
    // flag is handed on so that deeper levels do the same. Get runs first in either case, so a
    // missing key raises InvalidParam before anything else happens.
    ISmartPtr<IRawProps> GetChild(std::u16string_view key) const override
    {
        IObject* value = &Get(key);
        if (has_own_parts_) value = GetOwnPart(GetPlace(key));
        if (IDictionary* dictionary = AsDictionary(value)) return Create(*dictionary, has_own_parts_);
        return Create(Require<IArray>(*value), has_own_parts_);
    }
    // What stood under the key is replaced. A type other than dictionary or array raises
    // InvalidParam before anything is stored.
    void AddChild(std::u16string_view key, PropertyType type) override
    {
        CObjectStorage& storage = container_->GetFactory();
        if (type == PropertyType::Dictionary)
            Store(key, storage.MakeDictionary());
        else if (type == PropertyType::Array)
            Store(key, storage.MakeArray());
        else
            ThrowError(Error::InvalidParam);
    }

    StreamPtr GetStreamData(std::u16string_view key) const override
    {
        return Extract(Require<IStreamObject>(Get(key)));
    }
    void SetStreamData(std::u16string_view key, const StreamPtr& data) override
    {
        // Checked first, so that a refusal comes before any stream is made. A key with nothing
        // under it passes, since Find gives null for it.
        if (IObject* old = Find(key)) Require<IStreamObject>(*old);
        // No target is passed, so this makes a new stream object even when one is there: others
        // that refer to the old one keep their data.
        IStreamObject* stream = WriteStreamData(container_->GetOwner(), TakeHostStream(data));
        // PDF allows streams as indirect objects only, so the entry gets a reference.
        Store(key, container_->GetFactory().MakeReference(stream));
    }
    StreamPtr GetOwnStreamData() const override { return Extract(GetOwnStream()); }
    void SetOwnStreamData(const StreamPtr& data) override
    {
        // Passing the stream itself keeps the object and changes its data in place, so whatever
        // refers to it sees the new data.
        WriteStreamData(container_->GetOwner(), TakeHostStream(data), &GetOwnStream());
    }

protected:
    /// Null when there is nothing yet.
    virtual IObject* Find(std::u16string_view key) const = 0;
    virtual void Store(std::u16string_view key, IObject* value) = 0;
    virtual SPartPlace GetPlace(std::u16string_view key) const = 0;

    Container& GetContainer() const { return *container_; }

private:
    /// Who asks for one stream wants all of it, an attachment for instance.
    static StreamPtr Extract(IStreamObject& stream)
    {
        // The greater of the two holds: a low limit in the settings doesn't go below the default,
        // a higher one raises it.
        COutputBudget budget(std::max(COutputBudget::Default, CApp::Instance().GetSettings().GetStreamLimit()));
        return stream.GetOwner().DecodeStream(stream, false, &budget);
    }
    // Turns the null of Find into InvalidParam, so the typed getters need no check of their own.
    IObject& Get(std::u16string_view key) const
    {
        IObject* value = Find(key);
        if (!value) ThrowError(Error::InvalidParam);
        return *value;
    }
    template<class T>
    static T& Require(IObject& value)
    {
        T* wanted = As<T>(&value);
        if (!wanted) ThrowError(Error::InvalidUse);
        return *wanted;
    }
    IStreamObject& GetOwnStream() const
    {
        auto* stream = As<IStreamObject>(container_.Get());
        if (!stream) ThrowError(Error::InvalidParam);
        return *stream;
    }

    // Only declared here: the bodies make objects of the derived classes, which are complete only
    // further down.
    static ISmartPtr<IRawProps> Create(IDictionary& dictionary, bool has_own_parts);
    static ISmartPtr<IRawProps> Create(IArray& array, bool has_own_parts);

    CObjectHandle<Container> container_;
    /// Changes in what the entries refer to stay with this owner, too.
    bool has_own_parts_;
};

// Each access by key goes through FindKeyOfText, so a write hits the entry that a read finds. With
// the UTF-8 name alone, setting a key that an old file spells in windows-1252 would add a second
// entry beside it.
template<class Interface = IRawProps>
class CDictRawProps : public CRawPropsT<IDictionary, Interface> {
public:
    using CRawPropsT<IDictionary, Interface>::CRawPropsT;

    std::u16string GetKey(std::uint32_t index) const override { return DecodeName(GetContainer().GetKey(index)); }
    bool Remove(std::u16string_view key) override { return GetContainer().Remove(FindKeyOfText(GetContainer(), key)); }

protected:
    using CRawPropsT<IDictionary, Interface>::GetContainer;
    IObject* Find(std::u16string_view key) const override
    {
        return GetContainer().Get(FindKeyOfText(GetContainer(), key));
    }
    void Store(std::u16string_view key, IObject* value) override
    {
        GetContainer().Set(FindKeyOfText(GetContainer(), key), value);
    }
    SPartPlace GetPlace(std::u16string_view key) const override
    {
        return GetPartPlace(GetContainer(), FindKeyOfText(GetContainer(), key));
    }
};

class CMarkProperties final : public CDictRawProps<QV::Content::IMarkPropertiesEx> {
public:
    CMarkProperties(IDictionary& dictionary, bool is_inline) : CDictRawProps(dictionary), is_inline_(is_inline) {}

    /// Without an error for a key that isn't there.
    PropertyType GetType(std::u16string_view key) const override
    {
        // The base version goes through Get, which raises InvalidParam for a missing key, so Find
        // is asked first.
        return Find(key) ? CDictRawProps::GetType(key) : PropertyType::None;
    }
    bool IsInline() const override { return is_inline_; }
    ISmartPtr<ILayer> GetOC() const override { return GetContainer().GetOwner().GetOptionalContent(&GetContainer()); }
    IDictionary* GetDictionary() const override { return &GetContainer(); }

private:
    bool is_inline_;
};

class CArrayRawProps final : public CRawPropsT<IArray> {
public:
    using CRawPropsT::CRawPropsT;

    std::u16string GetKey(std::uint32_t index) const override
    {
        // The key is made from the number alone, without touching an element, so the range is
        // checked here. Index 2 of three elements gives "2", which GetIndex reads back.
        if (index >= GetCount()) ThrowError(Error::OutOfRange);
        return FromUtf8(std::to_string(index));
    }
    bool Remove(std::u16string_view key) override
    {
        GetContainer().Remove(GetIndex(key));
        return true;
    }

protected:
    // The index right behind the last element counts as not there yet. With three elements, "3"
    // gives null: a getter then raises InvalidParam, while SetStreamData goes on and appends.
    IObject* Find(std::u16string_view key) const override
    {
        const std::uint32_t index = GetIndex(key);
        return index == GetCount() ? nullptr : GetContainer().Get(index);
    }
    void Store(std::u16string_view key, IObject* value) override
    {
        const std::uint32_t index = GetIndex(key);
        if (index == GetCount())
            GetContainer().Add(value);
        else
            GetContainer().Set(index, value);
    }
    SPartPlace GetPlace(std::u16string_view key) const override { return GetPartPlace(GetContainer(), GetIndex(key)); }

private:
    /// What is no number means the first element.
    static std::uint32_t GetIndex(std::u16string_view key)
    {
        if (key.empty()) ThrowError(Error::InvalidParam);
        const std::string text = ToUtf8(key);
        std::size_t used = 0;
        const auto index = ParseNumber<std::int64_t>(text, &used);
        // The index must fit 32 bits without a sign, so "-1" and "4294967296" are out of range.
        // Without a parsed value, `used` tells two cases apart: above zero, digits were read that
        // make no usable number, which is out of range too; at zero there was no number at all, so
        // "abc" becomes index 0.
        const bool is_beyond = index ? *index < 0 || *index > std::numeric_limits<std::uint32_t>::max() : used > 0;
        if (is_beyond) ThrowError(Error::OutOfRange);
        return std::uint32_t(index.value_or(0));
    }
};

template<class Container, class Interface>
ISmartPtr<IRawProps> CRawPropsT<Container, Interface>::Create(IDictionary& dictionary, bool has_own_parts)
{
    return MakeRef<CDictRawProps<>>(dictionary, has_own_parts);
}

template<class Container, class Interface>
ISmartPtr<IRawProps> CRawPropsT<Container, Interface>::Create(IArray& array, bool has_own_parts)
{
    return MakeRef<CArrayRawProps>(array, has_own_parts);
}

} // namespace

ISmartPtr<IRawProps> CreateRawProps(IDictionary& dictionary)
{
    // Without the flag, a child is the very object that the entry refers to, so a change reaches
    // whatever else shares it.
    return MakeRef<CDictRawProps<>>(dictionary);
}

ISmartPtr<IRawProps> CreateRawProps(IArray& array)
{
    return MakeRef<CArrayRawProps>(array);
}

ISmartPtr<QV::Content::IMarkPropertiesEx> CreateMarkProperties(IDictionary& dictionary, bool is_inline)
{
    return MakeRef<CMarkProperties>(dictionary, is_inline);
}

// With `create`, the outer dictionary becomes the owner's own before the inner one is made in it.
// The other way round, the new entry would land in a dictionary that others may share.
ISmartPtr<IRawProps> GetPieceInfo(IDictionary& owner, std::u16string_view application, bool create)
{
    if (application.empty()) ThrowError(Error::InvalidParam);
    const std::string name = EncodeName(application);
    // Pages that were copied may share all of it.
    if (create) EnsureOwnDictionary(EnsureOwnDictionary(owner, "PieceInfo"), name);
    // Looked up in either case, since without `create` each of the two levels may be missing,
    // which gives null.
    IDictionary* pieces = GetOwn<IDictionary>(owner, "PieceInfo");
    IDictionary* own = pieces ? GetOwn<IDictionary>(*pieces, name) : nullptr;
    return own ? MakeRef<CDictRawProps<>>(*own, true) : nullptr;
}

} // namespace QV::PDF
