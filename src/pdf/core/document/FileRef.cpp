/*
 * Wraps a file specification dictionary, so that hosts can read and change the file's name,
 * description and address, and the data attached to it. Names and the description stand in the
 * specification itself, while type, size and dates hang on the embedded stream, which
 * `FindFileStream` looks up through "EF". `Embed` builds a new stream with its parameters and ties
 * it to the specification last; `WriteData` goes the other way and copies the decoded data out.
 * `CleanDisplayName` stands apart and turns a name into one that fits a single folder entry.
 */
#include "pdf/core/document/FileRef.h"

#include "base/Guards.h"
#include "base/Unicode.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/Limits.h"
#include "pdf/core/document/FileFields.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/core/objects/TextObject.h"
#include "platform/text/DateText.h"

namespace QV::PDF {

namespace {

// An entry that is there but empty gives an empty text, not nothing. `GetFileName` relies on the
// difference: it turns to "F" only when "UF" is no string at all.
std::optional<std::u16string> GetText(const IDictionary& dictionary, std::string_view key)
{
    const IString* text = dictionary.GetString(key);
    return text ? std::optional(text->GetText()) : std::nullopt;
}

/// The keys under which writers keep the one file, the usual one first.
constexpr std::string_view StreamKeys[] = {"F", "UF", "Unix", "Mac", "DOS"};

// It adds no fields: each call reads the dictionaries anew, so what `Embed` has replaced shows in
// the next call.
class CFileRef final : public CDocObjectT<IFileRef> {
public:
    explicit CFileRef(IDictionary* specification) : CDocObjectT(specification) {}

    std::optional<std::u16string> GetDescription() const override { return GetText(GetObject(), "Desc"); }
    void SetDescription(std::u16string_view text) override
    {
        if (text.empty())
            GetObject().Remove("Desc");
        else
            GetObject().Set("Desc", GetFactory().MakeTextString(text));
    }
    std::optional<std::u16string> GetFileName() const override
    {
        const std::optional<std::u16string> name = GetText(GetObject(), "UF");
        return name ? name : GetText(GetObject(), "F");
    }
    void SetFileName(std::u16string_view name) override
    {
        if (name.empty()) ThrowError(Error::InvalidParam);
        // Both keys are written, as `GetFileName` prefers "UF" and would go on giving the old name
        // if only "F" changed.
        GetObject().Set("F", GetFactory().MakeTextString(name));
        GetObject().Set("UF", GetFactory().MakeTextString(name, true));
    }
    std::optional<std::u16string> GetMimeType() const override
    {
        const IStreamObject* stream = FindStream();
        const IName* type = stream ? stream->GetName("Subtype") : nullptr;
        return type ? std::optional(DecodeName(type->GetName())) : std::nullopt;
    }
    void SetMimeType(std::u16string_view type) override
    {
        IStreamObject* stream = FindStream();
        if (!stream) ThrowError(Error::InvalidUse);
        // The type belongs to the stream, so `Embed`, which makes a new stream, drops it: set it
        // after attaching, not before.
        stream->Set("Subtype", GetFactory().MakeName(EncodeName(type)));
    }
    std::uint64_t GetSize() const override
    {
        const IDictionary* params = FindParams();
        const INumeric* size = params ? params->GetNumeric("Size") : nullptr;
        // The sign is tested before the conversion, as a size of -1 would turn into 2^64 - 1 in
        // the unsigned result.
        return size && size->GetValue() > 0 ? std::uint64_t(size->GetInteger64()) : 0;
    }
    std::u16string GetRelationship() const override
    {
        const IName* relationship = GetObject().GetName("AFRelationship");
        return relationship ? DecodeName(relationship->GetName()) : u"Source";
    }
    qv_datetime GetModDate() const override { return GetDate("ModDate"); }
    qv_datetime GetCreationDate() const override { return GetDate("CreationDate"); }
    std::optional<std::u16string> GetURL() const override
    {
        // The address shares its place with the file name; only "FS" tells whether the text is one
        // or the other.
        return GetObject().GetNameValue("FS") == "URL" ? GetFileName() : std::nullopt;
    }
    void SetURL(std::u16string_view address) override
    {
        // This comes first because it throws for an empty address, and then "FS" is still
        // untouched.
        SetFileName(address);
        GetObject().Set("FS", GetFactory().MakeName("URL"));
    }

    void WriteData(const ISmartPtr<ISequentialStream>& target) const override;
    void Embed(const ISmartPtr<ISequentialStream>& source, bool compress) override;
    ISmartPtr<IFileFields> GetCollectionItem() const override
    {
        return CreateFileFields(GetObject().GetDictionary("CI"));
    }

private:
    IStreamObject* FindStream() const { return FindFileStream(GetObject()); }
    IDictionary* FindParams() const
    {
        const IStreamObject* stream = FindStream();
        return stream ? stream->GetDictionary("Params") : nullptr;
    }
    qv_datetime GetDate(std::string_view key) const
    {
        const IDictionary* params = FindParams();
        // No attached file, no "Params" and no readable date all end in the same zero date.
        return ReadDate(params ? params->GetString(key) : nullptr).value_or(qv_datetime());
    }
};

void CFileRef::WriteData(const ISmartPtr<ISequentialStream>& target) const
{
    // The target is checked before the stream is looked up, so a wrong one is reported even when
    // no file is attached.
    const auto output = QueryInterface<IStream>(target);
    if (!output) ThrowError(Error::InvalidParam);
    IStreamObject* stream = FindStream();
    if (!stream) return;
    // A small stream can unfold to an enormous one; the budget limits what decoding may put out.
    COutputBudget budget(Limits::AttachedFile);
    const StreamPtr data = GetService().DecodeStream(*stream, false, &budget);
    CopyStreamRange(*data, *output, data->GetSize());
}

void CFileRef::Embed(const ISmartPtr<ISequentialStream>& source, bool compress)
{
    const StreamPtr data = TakeHostStream(QueryInterface<IStream>(source));
    if (!data) ThrowError(Error::InvalidParam);
    CObjectStorage& storage = GetFactory();
    // The length before compression, which is what "Size" has to tell.
    const std::uint64_t size = data->GetSize();
    IStreamObject* stream =
        WriteStreamData(GetService(), data, nullptr, compress ? Compression::Flate : Compression::None);
    stream->AddFlags(ObjectFlag::EmbeddedFile);

    IString* now = storage.MakeString(FormatCurrentDateTime());
    // This has to happen before "EF" is replaced below, since `FindParams` reaches the old
    // parameters through it.
    const IDictionary* old_params = FindParams();
    const IString* created = old_params ? old_params->GetString("CreationDate") : nullptr;
    // Other files may share the old ones, which tell of the old data.
    IDictionary* params = storage.MakeDictionary();
    // The creation date outlives a change of the data; its bytes are taken over as they are,
    // without being parsed. Only a file that had none gets the current time for both dates.
    params->Set("CreationDate", created ? storage.MakeString(created->GetBytes()) : now);
    params->Set("ModDate", now);
    params->Set("Size", storage.MakeNumber(double(size)));
    stream->Set("Params", storage.MakeReference(params));

    IDictionary* files = storage.MakeDictionary();
    for (const std::string_view key : {"F", "UF"}) files->Set(key, storage.MakeReference(stream));
    // The last step: whatever throws before it leaves the specification as it was. The old
    // dictionary goes as a whole, so no "Unix", "Mac" or "DOS" entry keeps naming the old data.
    GetObject().Set("EF", files);
}

} // namespace

ISmartPtr<IFileRef> GetFileRef(IDictionary* specification)
{
    return GetWrapper<IFileRef, CFileRef>(specification);
}

IStreamObject* FindFileStream(const IDictionary& specification)
{
    const IDictionary* files = specification.GetDictionary("EF");
    // The first key that holds a stream wins; one that is missing or holds something else is
    // passed over.
    for (const std::string_view key : StreamKeys)
        if (IStreamObject* stream = files ? files->GetStream(key) : nullptr) return stream;
    return nullptr;
}

std::u16string CleanDisplayName(std::u16string_view name)
{
    constexpr std::size_t longest = 255;
    // The limit counts UTF-16 units. If the 255th is the first half of a surrogate pair, such as
    // 0xD83D, it goes too and 254 remain.
    std::u16string clean(name.substr(0, longest));
    // Not half a character.
    if (name.size() > longest && (clean.back() & 0xFC00) == 0xD800) clean.pop_back();
    // Separators are replaced, not removed, so "../../x" becomes ".._.._x", a plain name in one
    // folder.
    for (char16_t& letter : clean)
        if (std::u16string_view(u"\"*/:<>\\|").find(letter) != std::u16string_view::npos) letter = u'_';
    // This also breaks up names that mean a folder: ".." becomes "._". An empty name fails the
    // test, so `back` is never asked of one.
    if (clean.ends_with(u'.')) clean.back() = u'_';
    return clean;
}

ISmartPtr<IFileRef> CDocProps::CreateFileSpec()
{
    // It starts with nothing but its type; the name and the data come from `SetFileName` and
    // `Embed`.
    IDictionary* specification = GetFactory().MakeDictionary();
    specification->Set("Type", GetFactory().MakeName("Filespec"));
    return GetFileRef(specification);
}

} // namespace QV::PDF
