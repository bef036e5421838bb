// Layouts in files: an archive with a description, the source and the decorations.
#include "base/Unicode.h"
#include "codecs/packages/ZipArchive.h"
#include "composed/Limits.h"
#include "composed/sheets/DecoElement.h"
#include "composed/sheets/LayoutDocument.h"
#include "composed/sheets/Settings.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/DocProps.h"
#include "platform/text/TextBuilder.h"
#include "system/Random.h"

namespace QV::Layout {

namespace {

// The reader looks for this fixed name. The other entries have random names, which the description
// holds as attributes.
constexpr const char* Description = "layout.xml";

std::u16string MakeEntryName()
{
    return FromUtf8(OS::NewGuidText() + ".pdf");
}

/// Other programs find it the right way up: its y axis points up there, as that of pages.
qv_matrix GetMirror(const qv_rect& box)
{
    // Mirroring about the centre keeps the box where it is: in one from y 100 to 300, 120 becomes
    // 280. Doing it twice restores the original, which ReadDecorations relies on.
    return qv_matrix::ScalingAt(box.GetCenter(), 1, -1);
}

/// A page with a watermark for each decoration, by its name.
StreamPtr WriteDecorations(CLayoutDocument& layout, const CDecoNames& names)
{
    const ISmartPtr<PDF::CDoc> store = PDF::CDoc::Create();
    const ISmartPtr<PDF::IPageEx> page = store->GetPages()->InsertPage(0);
    // The page only carries the annotations; ReadDecorations doesn't look at its size.
    page->SetMediaBox({0, 0, 595, 841});
    PDF::CObjectStorage& factory = store->GetDOMService().GetObjectStorage();
    PDF::IArray* annotations = factory.MakeArray();
    for (const auto& [name, decoration] : names.GetAll()) {
        // Texts with page numbers that say nothing yet would leave nothing behind.
        layout.PrepareDecoration(*decoration, {});
        const ISmartPtr<PDF::IXOFormEx> form = CreateFormFromDeco(*decoration, store->GetDOMService());
        // Only the matrix changes. The drawing itself stays as it is, and reading applies the same
        // mirror again to undo this.
        form->SetMatrix(form->GetMatrix() * GetMirror(form->GetBBox()));
        PDF::IDictionary* looks = factory.MakeDictionary();
        // Streams in a PDF have to be indirect objects, hence the reference.
        looks->Set("N", factory.MakeReference(&form->GetStream()));
        PDF::IDictionary* annotation = factory.MakeDictionary();
        annotation->Set("Type", factory.MakeName("Annot"));
        annotation->Set("Subtype", factory.MakeName("Watermark"));
        annotation->Set("Rect", form->GetStream().Get("BBox")->Clone(factory));
        // Settings in the description refer to a decoration by this name, so it has to survive the
        // round trip unchanged.
        annotation->Set("NM", factory.MakeString(ToUtf8(name)));
        annotation->Set("AP", looks);
        annotations->Add(factory.MakeReference(annotation));
    }
    page->GetDictionary().Set("Annots", annotations);
    const StreamPtr file = ZIP::CreateTempStream();
    store->GetDOMService().WriteCopy(file);
    return file;
}

void ReadDecorations(CLayoutDocument& layout, const StreamPtr& file, CDecoNames& names)
{
    const ISmartPtr<PDF::CDoc> store = PDF::CDoc::Create();
    store->LoadFromStream(file);
    const std::uint32_t count = store->GetPages()->GetCount();
    if (count == 0) return;
    // The last page is the one that counts. WriteDecorations makes just one, so there it is also
    // the first. Without annotations the loop doesn't run.
    PDF::IArray* annotations = store->GetPages()->GetPage(count - 1)->GetDictionary().GetArray("Annots");
    for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index) {
        PDF::IDictionary* annotation = annotations->GetDictionary(index);
        PDF::IDictionary* looks = annotation ? annotation->GetDictionary("AP") : nullptr;
        PDF::IString* name = annotation ? annotation->GetString("NM") : nullptr;
        const auto form = looks ? PDF::CXOForm::FromObject(looks->Get("N")) : nullptr;
        // An annotation without a form or a name is passed over, and the rest are still read.
        if (!form || !name) continue;
        form->SetMatrix(form->GetMatrix() * GetMirror(form->GetBBox()));
        // The form is turned back before this, so the decoration is made from it the way it was
        // before saving.
        names.Add(name->GetText(), layout.CreateDecoFromForm(*form));
    }
}

/// One for each operation.
class CPackageWriter {
public:
    // Collects the description, the entries and the names of decorations while the Add methods
    // run. Save has to come last, because it writes what they have gathered.
    explicit CPackageWriter(CLayoutDocument& layout) : layout_(layout), root_(*description_->GetRoot(u"layout")) {}

    void AddSource(const ISmartPtr<IBaseDocument>& source)
    {
        const std::u16string name = MakeEntryName();
        // The name is set even for a source that can't be written as PDF. The reader then finds no
        // entry for it, and ReadSource returns null.
        root_.SetAttribute(u"refdoc", name);
        auto* document = dynamic_cast<PDF::IDocumentEx*>(source.Get());
        if (!document) return;
        const StreamPtr file = ZIP::CreateTempStream();
        document->GetDOMService().WriteCopy(file);
        AddEntry(name, file);
    }
    void AddPages()
    {
        // This node is written even for a layout without sheets, since ReadPages refuses a file
        // that lacks it.
        XML::Node& pages = *root_.AddChild(u"pages");
        for (std::uint32_t index = 0; index < layout_.GetPageCount(); ++index)
            AddPage(*pages.AddChild(u"page"), *layout_.GetSheet(index));
    }
    void AddProvider(IProvider& provider)
    {
        // Only providers that can list their settings can be saved.
        auto* settings = dynamic_cast<IProviderEx*>(&provider);
        if (!settings) ThrowError(Error::InvalidParam);
        XML::Node& node = *root_.AddChild(u"provider");
        // The type is stored as a number, so changing the values of ProviderType would change what
        // existing files mean.
        node.SetAttributeInt(u"type", std::int32_t(provider.GetType()));
        // The last argument is false for writing and true for reading. Either way the provider
        // goes through the same VisitSettings, which keeps both sides in step.
        CSettings writer(node, decorations_, false);
        settings->VisitSettings(writer);
    }
    void Save(const StreamPtr& output)
    {
        // By now the pages and the provider have entered their decorations. The store's name has
        // to be in the root before the description is saved below, or the reader couldn't find the
        // store.
        if (!decorations_.GetAll().empty()) {
            const std::u16string name = MakeEntryName();
            root_.SetAttribute(u"decostore", name);
            AddEntry(name, WriteDecorations(layout_, decorations_));
        }
        const StreamPtr text = CreateMemoryStream();
        description_->Save(*text, true);
        // The description goes in last, when no more attributes or nodes are added to it.
        AddEntry(FromUtf8(Description), text);
        StreamPtr target = TakeHostStream(output);
        archive_.Save(target);
    }

private:
    void AddEntry(const std::u16string& name, const StreamPtr& data)
    {
        archive_.GetEntry(ToUtf8(name), true).SetData(data, true);
    }
    void AddPage(XML::Node& node, const CPage& sheet)
    {
        const auto set_number = [&](std::u16string_view name, double value) {
            node.SetAttribute(name, FromUtf8(FormatNumber(value)));
        };
        set_number(u"width", sheet.GetWidth());
        set_number(u"height", sheet.GetHeight());
        AddDecorations(node, sheet);
        for (std::uint32_t index = 0; index < sheet.GetPlaceholderCount(); ++index) {
            const CPlaceholder& place = *sheet.GetPlace(index);
            XML::Node& child = *node.AddChild(u"placeholder");
            CSettings settings(child, decorations_, false);
            // The stored number is saved and not GetPageIndex, which gives NoPage where the
            // current source is too short. Visit works in both directions on a variable, hence the
            // local copies.
            std::uint32_t page = place.GetStoredPage();
            qv_rect rect = place.GetRect();
            qv_matrix matrix = place.GetMatrix();
            settings.Visit(u"refPage", page);
            settings.Visit(u"rect", rect);
            settings.Visit(u"matrix", matrix);
            AddDecorations(child, place);
        }
    }
    template<class Place>
    void AddDecorations(XML::Node& node, const Place& place)
    {
        CSettings settings(node, decorations_, false);
        // Sheets and places use the same two attribute names, and the reader's ReadDecorations has
        // to match them.
        DecoPtr over = place.GetDecoOver(), back = place.GetDecoBack();
        settings.Visit(u"overlay", over);
        settings.Visit(u"background", back);
    }

    CLayoutDocument& layout_;
    ZIP::Archive archive_;
    // Has to stay ahead of root_, which refers to a node inside it and is initialised after it.
    ISmartPtr<XML::Document> description_ = MakeRef<XML::Document>();
    XML::Node& root_;
    CDecoNames decorations_;
};

// Opens and checks the package in its constructor. The Read methods then build objects from the
// parsed description without changing the layout's sheets or source.
class CPackageReader {
public:
    CPackageReader(CLayoutDocument& layout, const StreamPtr& input) : layout_(layout)
    {
        archive_.Read(TakeHostStream(input));
        const ZIP::Archive::Entry& description = archive_.GetEntry(Description);
        // The size is checked before extraction, so an oversized description is refused without
        // being unpacked.
        if (description.GetSize() > Limits::Description) ThrowError(Error::InvalidFormat);
        description_->Load(*description.Extract());
        root_ = description_->GetRoot();
        // A root without children holds neither pages nor a provider, so it is refused here for
        // both kinds of loading.
        if (!root_ || root_->GetName() != u"layout" || !root_->GetFirstChild()) ThrowError(Error::InvalidFormat);
        // Settings name their decorations, so these have to be there before any page or provider
        // is read.
        if (const StreamPtr store = FindFile(u"decostore")) ReadDecorations(layout_, store, decorations_);
    }

    /// Null where the file has none.
    ISmartPtr<IBaseDocument> ReadSource()
    {
        // Null tells LoadPages to keep the source that the layout already has.
        const StreamPtr file = FindFile(u"refdoc");
        if (!file) return nullptr;
        const ISmartPtr<PDF::CDoc> document = PDF::CDoc::Create();
        document->LoadFromStream(file);
        return document;
    }
    std::vector<ISmartPtr<CPage>> ReadPages()
    {
        std::vector<ISmartPtr<CPage>> sheets;
        const XML::Node* pages = root_->FindChild(u"pages");
        // A scheme alone, which would empty the layout.
        if (!pages) ThrowError(Error::InvalidFormat);
        // Other nodes among the pages are skipped without an error.
        for (XML::Node* node = pages->GetFirstChild(); node; node = node->GetNextSibling())
            if (node->GetName() == u"page") sheets.push_back(ReadPage(*node));
        return sheets;
    }
    ISmartPtr<IProvider> ReadProvider()
    {
        XML::Node* node = root_->FindChild(u"provider");
        if (!node) return nullptr;
        try {
            // The number comes straight from the file, so a refusal by CreateProvider is handled
            // below as a fault of the file.
            const ISmartPtr<IProvider> provider = layout_.CreateProvider(ProviderType(node->GetAttributeInt(u"type")));
            CSettings settings(*node, decorations_, true);
            dynamic_cast<IProviderEx&>(*provider).VisitSettings(settings);
            return provider;
        } catch (const CException& error) {
            // The caller passed no wrong parameter, so these two codes become InvalidFormat.
            // Others, such as OutOfRange, keep their code.
            const bool is_refused = error.GetCode() == Error::InvalidParam || error.GetCode() == Error::NotImplemented;
            ThrowError(is_refused ? Error::InvalidFormat : error.GetCode());
        }
    }

private:
    StreamPtr FindFile(std::u16string_view attribute)
    {
        const ZIP::Archive::Entry* entry = archive_.FindEntry(ToUtf8(root_->GetAttributeValue(attribute)));
        return entry ? entry->Extract() : nullptr;
    }
    ISmartPtr<CPage> ReadPage(XML::Node& node)
    {
        qv_size size;
        CSettings settings(node, decorations_, true);
        settings.Visit(u"width", size.width);
        settings.Visit(u"height", size.height);
        // Written this way round so that NaN is refused too, as it fails every comparison.
        if (!(size.width > 0) || !(size.height > 0)) ThrowError(Error::InvalidFormat);
        const auto sheet = MakeRef<CPage>(layout_, size);
        ReadDecorations(settings, *sheet);
        for (XML::Node* child = node.GetFirstChild(); child; child = child->GetNextSibling())
            if (child->GetName() == u"placeholder") ReadPlace(*child, *sheet->AddPlace());
        return sheet;
    }
    void ReadPlace(XML::Node& node, CPlaceholder& place)
    {
        std::uint32_t page = NoPage;
        qv_rect rect = place.GetRect();
        qv_matrix matrix;
        CSettings settings(node, decorations_, true);
        settings.Visit(u"refPage", page);
        settings.Visit(u"rect", rect);
        settings.Visit(u"matrix", matrix);
        // SetRect has the same limit but would report InvalidParam. Checking first names the file
        // as the cause.
        if (!(rect.width >= 1) || !(rect.height >= 1)) ThrowError(Error::InvalidFormat);
        // SetPageIndex would check against the present source, but LoadPages sets the file's own
        // source only after the pages are read.
        place.SetStoredPage(page);
        place.SetRect(rect);
        place.SetMatrix(matrix);
        ReadDecorations(settings, place);
    }
    template<class Place>
    static void ReadDecorations(CSettings& settings, Place& place)
    {
        DecoPtr over, back;
        settings.Visit(u"overlay", over);
        settings.Visit(u"background", back);
        place.SetDecoOver(over);
        place.SetDecoBack(back);
    }
    // Inside the class the member template hides the free function of the same name, so this
    // passes the call on with a qualified name.
    static void ReadDecorations(CLayoutDocument& layout, const StreamPtr& store, CDecoNames& names)
    {
        Layout::ReadDecorations(layout, store, names);
    }

    CLayoutDocument& layout_;
    ZIP::Archive archive_;
    ISmartPtr<XML::Document> description_ = MakeRef<XML::Document>();
    XML::Node* root_ = nullptr;
    CDecoNames decorations_;
};

} // namespace

void CLayoutDocument::SaveLayout(const StreamPtr& output, const ISmartPtr<IProvider>& provider, bool with_source)
{
    // This and the check of the places come before the package is begun, so a refused call writes
    // nothing to the output.
    if (!output) ThrowError(Error::InvalidParam);
    // Opened again, they would show pages of the source.
    for (const ISmartPtr<CPage>& sheet : sheets_)
        for (std::uint32_t index = 0; index < sheet->GetPlaceholderCount(); ++index)
            if (sheet->GetPlace(index)->GetViewable()) ThrowError(Error::NotImplemented);
    CPackageWriter package(*this);
    if (with_source) package.AddSource(source_);
    package.AddPages();
    // The provider's decorations join those of the pages in one store.
    if (provider) package.AddProvider(*provider);
    package.Save(output);
}

void CLayoutDocument::SaveProvider(const StreamPtr& output, const ISmartPtr<IProvider>& provider)
{
    if (!output || !provider) ThrowError(Error::InvalidParam);
    // Such a file has no pages node, so LoadPages refuses it with InvalidFormat, while
    // LoadProvider can read it.
    CPackageWriter package(*this);
    package.AddProvider(*provider);
    package.Save(output);
}

void CLayoutDocument::LoadPages(const StreamPtr& input)
{
    if (!input) ThrowError(Error::InvalidParam);
    CPackageReader package(*this, input);
    // Everything is read into a local list first, so a broken page throws while the old source and
    // sheets are still in place.
    std::vector<ISmartPtr<CPage>> sheets = package.ReadPages();
    if (const ISmartPtr<IBaseDocument> source = package.ReadSource()) SetSource(source);
    sheets_ = std::move(sheets);
}

ISmartPtr<IProvider> CLayoutDocument::LoadProvider(const StreamPtr& input)
{
    if (!input) ThrowError(Error::InvalidParam);
    // The provider is only returned, not run. The result is null where the file has none.
    return CPackageReader(*this, input).ReadProvider();
}

} // namespace QV::Layout
