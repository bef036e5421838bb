#include "base/Numbers.h"
#include "fonts/embedding/FontRepair.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/DocProps.h"

namespace QV::PDF {

/// The width comes before everything else. False when the glyph says so already.
static bool SetGlyphWidth(Content::CContentStream& content, double width)
{
    using namespace Content;
    std::vector<IOperator*>& operators = content.GetOperators();
    const auto place = std::ranges::find_if(
        operators, [](const IOperator* op) { return op->GetId() == OperatorId::d0 || op->GetId() == OperatorId::d1; });
    if (place == operators.end() || !content.IsValid()) return false;
    float& stated = (*place)->GetId() == OperatorId::d0 ? static_cast<Operator_d0*>(*place)->wx
                                                        : static_cast<Operator_d1*>(*place)->wx;
    constexpr double tolerance = 0.00001;
    const bool is_same = std::fabs(stated - width) < tolerance * std::max(1., std::fabs(width));
    if (place == operators.begin() && is_same) return false;
    if (!is_same) stated = float(width);
    std::rotate(operators.begin(), place, place + 1);
    content.SetModified(true);
    return true;
}

/// Some lists are longer than the font says, or shorter.
static bool MendWidthCount(IDictionary& font)
{
    IArray* widths = font.GetArray("Widths");
    const double first = font.GetNumber("FirstChar", 0);
    if (!widths || !widths->GetCount() || !(first >= 0 && first < 256)) return false;
    const std::uint32_t count = std::min(widths->GetCount(), 256 - std::uint32_t(first));
    const double last = first + count - 1;
    if (widths->GetCount() == count && font.GetNumber("LastChar", -1) == last) return false;
    while (widths->GetCount() > count) widths->Remove(widths->GetCount() - 1);
    font.Set("LastChar", font.GetFactory().MakeNumber(last));
    return true;
}

/// Only names that the font itself gives count.
static bool RemoveBaseEncoding(IDictionary& font)
{
    IDictionary* encoding = font.GetDictionary("Encoding");
    IDictionary* procedures = font.GetDictionary("CharProcs");
    const IArray* differences = encoding ? encoding->GetArray("Differences") : nullptr;
    if (!differences || !procedures || !encoding->Get("BaseEncoding")) return false;
    std::set<std::string_view> names;
    for (std::uint32_t index = 0; index < differences->GetCount(); ++index)
        if (const IName* name = differences->GetName(index)) names.insert(name->GetName());
    const auto is_named = [&](const auto& entry) { return names.contains(entry.key); };
    return std::ranges::all_of(procedures->GetEntries(), is_named) && encoding->Remove("BaseEncoding");
}

/// Some fonts draw a letter under the name that means that there is none.
static bool RenameMissingGlyph(IDictionary& font)
{
    constexpr std::string_view missing = ".notdef";
    IDictionary* procedures = font.GetDictionary("CharProcs");
    IObject* procedure = procedures ? procedures->Get(missing) : nullptr;
    IDictionary* encoding = font.GetDictionary("Encoding");
    IArray* differences = encoding ? encoding->GetArray("Differences") : nullptr;
    if (!procedure || !differences) return false;
    std::string name = "first";
    while (procedures->Get(name)) name += '_';
    bool is_used = false;
    for (std::uint32_t index = 0; index < differences->GetCount(); ++index) {
        const IName* old = differences->GetName(index);
        if (!old || old->GetName() != missing) continue;
        differences->Set(index, font.GetFactory().MakeName(name));
        is_used = true;
    }
    if (is_used) procedures->Set(name, font.GetFactory().MakeReference(procedure));
    return is_used;
}

void CDrawnFontRepair::Repair()
{
    bool has_changed = MendWidthCount(dictionary_);
    if (GetPart() != 1) has_changed |= RenameMissingGlyph(dictionary_);
    has_changed |= RepairGlyphs();
    has_changed |= RemoveBaseEncoding(dictionary_);
    if (has_changed) Warn(PDFASubject::FontWidths);
}

/// Readers take the widths of the font; the glyphs must say the same.
bool CDrawnFontRepair::RepairGlyphs()
{
    const ISmartPtr<IFontFile> program = font_.GetFontProgram(Substitutes::Refused);
    IType3Glyphs* glyphs = QueryInterface<IType3Glyphs>(program.Get());
    const IArray* widths = dictionary_.GetArray("Widths");
    if (!glyphs || !widths) return false;
    const std::uint32_t first = std::min(ClampTo<std::uint32_t>(dictionary_.GetNumber("FirstChar", 0)), 256u);
    const std::uint32_t count = std::min(widths->GetCount(), 256 - first);
    std::map<const IStreamObject*, double> known;
    bool has_changed = false;
    for (std::uint32_t index = 0; index < count; ++index) {
        const INumeric* width = widths->GetNumeric(index);
        IStreamObject* procedure = width ? glyphs->GetGlyphProcedure(first + index) : nullptr;
        if (!procedure) continue;
        if (known.try_emplace(procedure, width->GetValue()).first->second != width->GetValue())
            procedure = &MakeOwnGlyph(first + index, *procedure);
        const ISmartPtr<IXOFormEx> glyph = CXOForm::FromObject(procedure);
        if (!glyph || !SetGlyphWidth(*glyph->GetContentStream(), width->GetValue())) continue;
        QueryInterface<IDocObject>(glyph.Get())->Flush();
        has_changed = true;
    }
    return has_changed;
}

/// Of codes that show the same glyph, some give it another width.
IStreamObject& CDrawnFontRepair::MakeOwnGlyph(std::uint32_t code, IStreamObject& glyph)
{
    IDictionary& procedures = *dictionary_.GetDictionary("CharProcs");
    std::string name = "code" + std::to_string(code);
    while (procedures.Get(name)) name += '_';
    IStreamObject& own = *As<IStreamObject>(glyph.IObject::Clone(factory_));
    procedures.Set(name, factory_.MakeReference(&own));
    IArray& differences = EnsureArray(EnsureDictionary(dictionary_, "Encoding", false), "Differences");
    differences.Add(factory_.MakeNumber(code));
    differences.Add(factory_.MakeName(name));
    return own;
}

} // namespace QV::PDF
