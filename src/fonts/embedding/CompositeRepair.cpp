#include "fonts/embedding/FontRepair.h"
#include "fonts/embedding/ShownGlyphs.h"
#include "fonts/encodings/CompositeFontEncoding.h"
#include "fonts/objects/GlyphMetrics.h"
#include "fonts/objects/WidthList.h"
#include "fonts/programs/PostScriptReader.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/objects/StreamData.h"

namespace QV::PDF {

/// Every code of one byte is a CID, the first one is 1.
static constexpr std::string_view ByteIdentityCMap = R"(%!PS-Adobe-3.0 Resource-CMap
%%DocumentNeededResources: ProcSet (CIDInit)
%%IncludeResource: ProcSet (CIDInit)
%%BeginResource: CMap (Identity)
%%Title: (Identity-H PDFVelantro Identity 0)
%%Version: 1.0
%%EndComments
/CIDInit /ProcSet findresource begin
12 dict begin
begincmap
/CIDSystemInfo 3 dict dup begin
/Registry (PDFVelantro) def
/Ordering (Identity) def
/Supplement 0 def
end def
/CMapName /Identity def
/CMapVersion 1.0 def
/CMapType 1 def
/XUID [1 10 25404 9999] def
/WMode 0 def
1 begincodespacerange
<00> <FF>
endcodespacerange
1 begincidrange
<00> <ff> 1
endcidrange
endcmap
CMapName currentdict /CMap defineresource pop
end
end
%%EndResource
%%EOF
)";

// The first part of the standard wants the set of a cut font's CIDs, the later ones are better off without.
bool CCompositeRepair::RepairCIDSet(IDictionary& descriptor)
{
    if (!IsSubset()) return false;
    if (GetPart() != 1) return descriptor.Remove("CIDSet");
    const std::string all(8192, '\xFF');
    IStreamObject* set = WriteStreamData(dictionary_.GetOwner(), CreateMemoryStream(all.data(), all.size()));
    descriptor.Set("CIDSet", factory_.MakeReference(set));
    return true;
}

void CCompositeRepair::Repair()
{
    if (IDictionary* descriptor = font_.GetDescriptor(); descriptor && RepairCIDSet(*descriptor))
        Warn(PDFASubject::CIDSet);
    if (IStreamObject* map = dictionary_.GetStream("Encoding")) RepairCMapName(*map);
    const IStreamObject* cmap = dictionary_.GetStream("Encoding");
    const bool needs_map = GetPart() == 1 && dictionary_.GetName("Encoding") && !HasIdentityEncoding();
    // A map may stand on another one only when readers know that.
    const bool uses_other = cmap && cmap->Get("UseCMap");
    const ISmartPtr<CCMap> known = cmap ? dictionary_.GetOwner().GetCMap(dictionary_.Get("Encoding")) : nullptr;
    if (needs_map || uses_other || HasOtherCollection() || (known && known->ExceedsFonts())) EmbedCMap();
    IDictionary* descendant = font_.GetDescendantFont();
    // No map may know fewer characters than the font, which has all that it needs with it.
    IDictionary* collection = descendant ? descendant->GetDictionary("CIDSystemInfo") : nullptr;
    if (dictionary_.GetName("Encoding") && !HasIdentityEncoding() && collection &&
        collection->GetNumber("Supplement", 0) > 0) {
        collection->Set("Supplement", factory_.MakeNumber(0));
        Warn(PDFASubject::FontDescriptor);
    }
    if (descendant && font_.GetFontType() == FontType::CIDFontType2 && !descendant->Get("CIDToGIDMap")) {
        descendant->Set("CIDToGIDMap", factory_.MakeName("Identity"));
        Warn(PDFASubject::FontDescriptor);
    }
    // With these outlines, readers disagree on whether such a map counts.
    const bool can_stay = !HasIdentityEncoding() && !usage_.shows_missing_glyph && !GetNewFirstCID() &&
                          !(descendant && descendant->GetStream("CIDToGIDMap"));
    if (font_.GetFontType() == FontType::CIDFontType0 && !can_stay) {
        const GlyphWidths widths = CProgramRepair(*this).CollectWidths();
        if (font_.ConvertToTrueType(widths.empty() ? nullptr : &widths)) Warn(PDFASubject::FontOutlines);
    }
    MoveFirstCID();
}

void CCompositeRepair::MoveFirstCID()
{
    const std::uint16_t moved = GetNewFirstCID();
    IDictionary* descendant = font_.GetDescendantFont();
    if (!moved || !descendant) return;
    EmbedCMap();
    const auto& metrics = static_cast<const CCompositeGlyphMetrics&>(font_.GetGlyphMetrics());
    IArray* widths = factory_.MakeArray();
    widths->Add(factory_.MakeNumber(metrics.GetWidthOfCID(0) * 1000));
    IArray& list = EnsureArray(*descendant, "W");
    list.Add(factory_.MakeNumber(moved));
    list.Add(widths);
    CGlyphTable glyphs = ReadGlyphTable(*descendant);
    glyphs.Set(moved, glyphs.Get(0));
    descendant->Set("CIDToGIDMap",
                    factory_.MakeReference(WriteStreamData(dictionary_.GetOwner(), glyphs.MakeStream())));
}

/// The font and its character map must be made for the same characters.
bool CCompositeRepair::HasOtherCollection() const
{
    const IStreamObject* cmap = dictionary_.GetStream("Encoding");
    const IDictionary* descendant = font_.GetDescendantFont();
    const IDictionary* of_map = cmap ? cmap->GetDictionary("CIDSystemInfo") : nullptr;
    const IDictionary* of_font = descendant ? descendant->GetDictionary("CIDSystemInfo") : nullptr;
    if (!of_map || !of_font) return false;
    return std::ranges::any_of(std::array{"Registry", "Ordering"}, [&](const char* key) {
        const IString *a = of_map->GetString(key), *b = of_font->GetString(key);
        return !a || !b || a->GetBytes() != b->GetBytes();
    });
}

// The first part of the standard takes no character map for known but the identity.
void CCompositeRepair::EmbedCMap()
{
    const IStreamObject* old = dictionary_.GetStream("Encoding");
    std::string name(old ? old->GetNameValue("CMapName") : dictionary_.GetNameValue("Encoding"));
    // Readers know what the usual names mean.
    if (GetNewFirstCID()) name += "-Moved";
    const ISmartPtr<CCMap> map = dictionary_.GetOwner().GetCMap(dictionary_.Get("Encoding"));
    const IDictionary* descendant = font_.GetDescendantFont();
    IDictionary* collection = descendant ? descendant->GetDictionary("CIDSystemInfo") : nullptr;
    if (!map || !collection) {
        context_.ReportError(PDFAMessage::Error | PDFASubject::CMapName);
        return;
    }
    const std::string direction = map->IsVertical().value_or(false) ? "1" : "0";
    const auto get_text = [&](const char* key) {
        const IString* text = collection->GetString(key);
        return text ? std::string(text->GetBytes()) : std::string();
    };
    const std::string supplement = std::to_string(std::int32_t(collection->GetNumber("Supplement", 0)));
    const std::string text =
        "%!PS-Adobe-3.0 Resource-CMap\n/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n"
        "/CIDSystemInfo 3 dict dup begin\n/Registry (" +
        get_text("Registry") + ") def\n/Ordering (" + get_text("Ordering") + ") def\n/Supplement " + supplement +
        " def\nend def\n/CMapName /" + name + " def\n/CMapType 1 def\n/WMode " + direction + " def\n" +
        map->WriteText(GetNewFirstCID()) + "endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend\n";
    IStreamObject* stream = WriteStreamData(dictionary_.GetOwner(), CreateMemoryStream(text.data(), text.size()));
    stream->Set("Type", factory_.MakeName("CMap"));
    stream->Set("CMapName", factory_.MakeName(name));
    stream->Set("CIDSystemInfo", collection->Clone(factory_));
    if (direction == "1") stream->Set("WMode", factory_.MakeNumber(1));
    dictionary_.Set("Encoding", factory_.MakeReference(stream));
    Warn(PDFASubject::CMapName);
}

void CCompositeRepair::RepairCMapName(IStreamObject& cmap)
{
    const StreamPtr data = cmap.GetDecodedData();
    const std::string text = data ? ReadMapText(*data) : std::string();
    CPostScriptReader reader(text);
    if (!reader.Find("/CMapName") || !reader.TakeOneOf("/")) return;
    const std::string_view name = reader.ReadToken();
    if (name.empty() || cmap.GetNameValue("CMapName") == name) return;
    cmap.Set("CMapName", factory_.MakeName(name));
    Warn(PDFASubject::CMapName);
}

void CCompositeRepair::Convert()
{
    IDOMService& service = dictionary_.GetOwner();
    std::string table(2, '\0');
    IArray* widths = factory_.MakeArray();
    for (std::uint32_t code = 0; code < 256; ++code) {
        const std::uint16_t glyph = font_.GetEncoding().GetGlyphIndex(code);
        table += {char(glyph >> 8), char(glyph)};
        widths->Add(factory_.MakeNumber(font_.GetGlyphMetrics().GetWidth(code) * 1000));
    }
    IObject& to_unicode = CFontTextRepair(*this).GetCompleteToUnicode();

    IDictionary* collection = factory_.MakeDictionary();
    collection->Set("Registry", factory_.MakeString("PDFVelantro"));
    collection->Set("Ordering", factory_.MakeString("Identity"));
    collection->Set("Supplement", factory_.MakeNumber(0));
    IStreamObject* cmap =
        WriteStreamData(service, CreateMemoryStream(ByteIdentityCMap.data(), ByteIdentityCMap.size()));
    cmap->Set("Type", factory_.MakeName("CMap"));
    cmap->Set("CMapName", factory_.MakeName("Identity"));
    cmap->Set("CIDSystemInfo", collection->Clone(factory_));

    IDictionary* descendant = factory_.MakeDictionary();
    const std::string base_font(font_.GetBaseFont());
    descendant->Set("Type", factory_.MakeName("Font"));
    descendant->Set("Subtype", factory_.MakeName("CIDFontType2"));
    if (!base_font.empty()) descendant->Set("BaseFont", factory_.MakeName(base_font));
    descendant->Set("CIDSystemInfo", collection);
    if (IDictionary* descriptor = font_.GetDescriptor()) {
        RepairCIDSet(*descriptor);
        descendant->Set("FontDescriptor", factory_.MakeReference(descriptor));
    }
    IArray* list = factory_.MakeArray();
    list->Add(factory_.MakeNumber(GetCIDOfCode(0)));
    list->Add(widths);
    descendant->Set("W", list);
    descendant->Set("CIDToGIDMap",
                    factory_.MakeReference(WriteStreamData(service, CreateMemoryStream(table.data(), table.size()))));

    dictionary_.Clear();
    dictionary_.Set("Type", factory_.MakeName("Font"));
    dictionary_.Set("Subtype", factory_.MakeName("Type0"));
    if (!base_font.empty()) dictionary_.Set("BaseFont", factory_.MakeName(base_font));
    dictionary_.Set("Encoding", factory_.MakeReference(cmap));
    IArray* descendants = factory_.MakeArray();
    descendants->Add(factory_.MakeReference(descendant));
    dictionary_.Set("DescendantFonts", descendants);
    dictionary_.Set("ToUnicode", factory_.MakeReference(&to_unicode));
    // The next one who asks gets a new object for what is another kind of font now.
    dictionary_.SetDocObject(nullptr);
}

} // namespace QV::PDF
