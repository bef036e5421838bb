/*
 * Checks and mends the operators of content for PDF/A, and the filters around the data of streams.
 * CContentConversion goes over one content twice: first it mends tags, languages and numbers among
 * the operands in place, then it drops operators that can't stay and collects device colours and
 * the names of what is drawn. Changes go through NoteChange, which marks the content as modified
 * and keeps a warning for the caller. What can't be mended sets is_beyond_bounds instead.
 * ShortenTag and MendLanguage serve dictionaries as well, so that content and structure end up
 * with the same names.
 */
#include "pdf/transform/archives/ContentToPDFA.h"

#include "base/Ascii.h"
#include "codecs/filters/FlateFilter.h"
#include "pdf/content/images/ImageRaster.h"
#include "pdf/core/document/PDFAContext.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/core/text/TextString.h"

#include <cmath>

namespace QV::PDF {

using namespace Content;

// Follows a space down to the one it stands on: the base of "Indexed" and "Pattern" is at index 1,
// the alternate of "Separation" and "DeviceN" at index 2. [/Indexed /DeviceRGB 255 ...] goes on
// with /DeviceRGB and gives RGB. "ICCBased" and other families end the search with 0, as does a
// "Pattern" without a base. The limit on depth also ends spaces that refer to themselves.
std::uint32_t FindDeviceColors(IObject* space)
{
    // A space stands on another one, that on a third at most.
    for (std::uint32_t depth = 0; depth < 8; ++depth) {
        const IArray* array = As<IArray>(space = ResolveObject(space));
        const IName* name = array && array->GetCount() ? array->GetName(0) : As<IName>(space);
        if (!name) return 0;
        const std::string_view family = name->GetName();
        if (family == "DeviceRGB" || family == "RGB") return DeviceColor::RGB;
        if (family == "DeviceCMYK" || family == "CMYK") return DeviceColor::CMYK;
        const bool has_base = family == "Indexed" || family == "I" || family == "Pattern";
        const bool has_alternate = family == "Separation" || family == "DeviceN";
        const std::uint32_t place = has_base ? 1 : 2;
        if (!array || (!has_base && !has_alternate) || array->GetCount() <= place) return 0;
        space = array->GetRaw(place);
    }
    return 0;
}

/// Of the outermost filter.
static Filters::FlateState CheckData(IStreamObject& stream, const std::vector<FilterStep>& steps)
{
    // Only data whose first filter is Flate can be checked. Other filters, and empty data, pass as
    // whole.
    const bool is_flate = !steps.empty() && (steps[0].name == "FlateDecode" || steps[0].name == "Fl");
    const StreamPtr data = is_flate ? stream.GetRawData() : nullptr;
    return data && data->GetSize() ? Filters::CheckFlate(data) : Filters::FlateState::Whole;
}

bool HasWholeContent(IDictionary& owner)
{
    // Only data that breaks off counts here. Damage of another kind doesn't make the answer false,
    // though ReplaceForbiddenFilters still acts on it.
    const auto is_whole = [](IStreamObject* stream) {
        return !stream || CheckData(*stream, GetFilterSteps(*stream)) != Filters::FlateState::BrokenOff;
    };
    // A form or glyph is itself the stream; a page is a plain dictionary that has one stream or an
    // array of them under "Contents".
    if (IStreamObject* stream = As<IStreamObject>(&owner)) return is_whole(stream);
    const IArray* parts = owner.GetArray("Contents");
    for (std::uint32_t index = 0; parts && index < parts->GetCount(); ++index)
        if (!is_whole(parts->GetStream(index))) return false;
    return is_whole(owner.GetStream("Contents"));
}

bool ReplaceForbiddenFilters(IStreamObject& stream)
{
    const std::vector<FilterStep> steps = GetFilterSteps(stream);
    const bool is_damaged = CheckData(stream, steps) != Filters::FlateState::Whole;
    // No unprotected document has a "Crypt" that does anything.
    const auto is_forbidden = [](const FilterStep& step) {
        return step.name == "LZWDecode" || step.name == "LZW" || step.name == "Crypt";
    };
    // The base of a reverse iterator is the place behind what it found, so `last` stands after the
    // last forbidden filter, or at the beginning when there is none. Filters are undone from the
    // outside in, hence all before `last` have to go too: of ASCII85Decode, LZWDecode, DCTDecode
    // the first two are undone and DCTDecode stays.
    auto last = std::find_if(steps.rbegin(), steps.rend(), is_forbidden).base();
    // Damaged data always has Flate as its first filter, so there is a step to undo even when none
    // is forbidden.
    if (is_damaged && last == steps.begin()) ++last;
    if (last == steps.begin()) return false;
    StreamPtr data = stream.GetRawData();
    // One budget for all steps together, not one for each.
    COutputBudget budget;
    for (auto step = steps.begin(); step != last; ++step) {
        const ISmartPtr<ISmartStream> output = CreateMemoryStream();
        ApplyFilter(*step, data, *output, &stream, &budget);
        output->Rewind();
        data = output;
    }
    if (last == steps.end()) {
        WriteStreamData(stream.GetOwner(), data, &stream);
        return true;
    }
    // The data is still encoded by the remaining filters, so they are listed again in their order
    // and with their parameters.
    std::vector<EncodingStep> rest;
    for (auto step = last; step != steps.end(); ++step) rest.push_back({step->name, nullptr, step->params});
    SetEncodedData(stream, data, rest);
    return true;
}

namespace {

// For one content and one run: Run moves the result out, and the counters aren't set back.
class CContentConversion {
public:
    CContentConversion(CContentStream& content, IDOMService& service, std::uint32_t part)
        : content_(content),
          service_(service),
          part_(part)
    {}

    SContentForPDFA Run()
    {
        std::vector<IOperator*>& operators = content_.GetOperators();
        if (content_.HasOddities()) NoteChange(0x45);
        // All operands are checked before any operator is dropped. Numbers and tags only set flags
        // on the way, so that each kind gives one message for the whole content rather than one
        // for each operand.
        for (IOperator* op : operators) CheckOperands(*op);
        if (has_great_numbers_) NoteChange(0x45);
        if (has_long_tags_) NoteChange(PDFASubject::TagType);
        // Take also counts states and fills the result, so it must see each operator once,
        // including those that stay.
        std::erase_if(operators, [&](IOperator* op) { return !Take(*op); });
        return std::move(result_);
    }

private:
    /// False for one that goes.
    bool Take(IOperator& op)
    {
        constexpr std::size_t deepest = 28;
        switch (op.GetId()) {
        // The 29th state within states is the first that is too deep. It stays, and the content is
        // marked, since leaving out a "q" would change what is drawn.
        case OperatorId::q: result_.is_beyond_bounds |= ++depth_ > deepest; return true;
        case OperatorId::Q:
            // A "Q" without its "q" must not take the unsigned count below zero.
            if (depth_) --depth_;
            return true;
        case OperatorId::rg:
        case OperatorId::RG: result_.device_colors |= DeviceColor::RGB; return true;
        case OperatorId::k:
        case OperatorId::K: result_.device_colors |= DeviceColor::CMYK; return true;
        case OperatorId::cs: TakeSpace(static_cast<Operator_cs&>(op).name); return true;
        case OperatorId::CS: TakeSpace(static_cast<Operator_CS&>(op).name); return true;
        case OperatorId::Do: result_.drawn.emplace(static_cast<Operator_Do&>(op).name); return true;
        case OperatorId::BI: TakeImage(static_cast<Operator_BI&>(op)); return true;
        // Without the operator the intent that was set before simply remains in force.
        case OperatorId::ri: return TakeIntent(static_cast<Operator_ri&>(op).intent);
        default: return true;
        }
    }

    void CheckOperands(IOperator& op)
    {
        // Operators are told apart by the members they have, not by their types, so a new one with
        // a `tag` or `properties` is covered without a change here. Visit hands them out as const;
        // the casts allow mending in place. Tags are shortened before the fields are checked, or a
        // tag among those would count as beyond bounds.
        Visit(op, [&]<class T>(const T& own) {
            if constexpr (requires { own.tag; }) MendTag(const_cast<T&>(own).tag);
            if constexpr (requires { own.properties; }) MendLanguageOf(own.properties);
            if constexpr (requires { T::Fields(); })
                std::apply([&](auto... fields) { (Check(const_cast<T&>(own).*fields), ...); }, T::Fields());
            if constexpr (requires { own.components; })
                for (std::uint32_t index = 0; index < own.count; ++index)
                    Check(const_cast<float&>(own.components[index]));
        });
    }

    void MendTag(Name& tag)
    {
        if (tag.size() <= LongestArchiveName) return;
        // The operand only refers to its bytes, so they have to live in the heap of the content.
        tag = {KeepBytes(content_.GetHeap(), ShortenTag(tag))};
        has_long_tags_ = true;
    }

    void MendLanguageOf(COperandDict* properties)
    {
        const COperand* entry = properties ? properties->Find("Lang") : nullptr;
        if (!entry || entry->GetKind() != OperandKind::String) return;
        const std::optional<std::string> language = MendLanguage(entry->GetString(), part_);
        if (!language) return;
        properties->Set(content_.GetHeap(), "Lang", {OperandKind::String, KeepBytes(content_.GetHeap(), *language)});
        NoteChange(PDFASubject::Language);
    }

    /// The first part of the standard knows no fractions of great numbers, only whole ones; all parts end at 32 bits.
    void Check(float& value)
    {
        // The second is the greatest float below 2 to the 31st, as floats are 128 apart there. For
        // part 1, 40000.25 becomes 40000; for later parts it stays, while 3000000000 becomes
        // 2147483520 for all.
        constexpr float greatest_fraction = 32767, greatest = 2147483520;
        // Written as a negation so that a value that is not a number leaves here and is never
        // rounded.
        if (!(std::fabs(value) > (part_ == 1 ? greatest_fraction : greatest))) return;
        value = std::clamp(std::nearbyint(value), -greatest, greatest);
        has_great_numbers_ = true;
    }
    // Names can't be shortened here, because the resources know them by the same name. Tags have
    // been dealt with by MendTag.
    void Check(const Name& name) { result_.is_beyond_bounds |= name.size() > LongestArchiveName; }
    void Check(std::string_view text) { result_.is_beyond_bounds |= text.size() > (part_ == 1 ? 65535 : 32767); }
    void Check(COperandArray* items)
    {
        if (!items) return;
        for (COperand& item : *items) {
            if (item.GetKind() == OperandKind::String) Check(item.GetString());
            if (!item.IsNumber()) continue;
            // Check changes the copy, which then has to go back into the list.
            float number = item.GetNumber();
            Check(number);
            item = COperand(number);
        }
    }
    void Check(std::int32_t) {}

    void NoteChange(std::uint32_t message)
    {
        content_.SetModified(true);
        result_.messages.push_back(PDFAMessage::Warning | message);
    }

    void TakeSpace(std::string_view name)
    {
        // Other names stand for entries of the resources, whose device colours are looked for
        // there and not in the content.
        if (name == "DeviceRGB") result_.device_colors |= DeviceColor::RGB;
        if (name == "DeviceCMYK") result_.device_colors |= DeviceColor::CMYK;
    }

    bool TakeIntent(std::string_view intent)
    {
        if (IsValidRenderingIntent(intent)) return true;
        NoteChange(PDFASubject::RenderingIntent);
        return false;
    }

    void TakeImage(Operator_BI& image)
    {
        COperandDict& parameters = *image.parameters;
        // Made into an object first, so that arrays and the short names of inline images take the
        // same way as other colour spaces.
        if (const COperand* space = parameters.Find("CS", "ColorSpace"))
            result_.device_colors |= FindDeviceColors(MakeObject(service_.GetObjectStorage(), *space));
        // An image may have either spelling, or both, so each is looked up by itself.
        for (const std::string_view key : {"I", "Interpolate"}) {
            const COperand* interpolates = parameters.Find(key);
            if (!interpolates || interpolates->GetKind() != OperandKind::True) continue;
            parameters.Set(content_.GetHeap(), key, COperand(false));
            NoteChange(PDFASubject::Interpolation);
        }
        const COperand* intent = parameters.Find("Intent");
        if (intent && !IsValidRenderingIntent(intent->GetName())) {
            parameters.Set(content_.GetHeap(), "Intent", {OperandKind::Name, "RelativeColorimetric"});
            NoteChange(PDFASubject::RenderingIntent);
        }
        // Comes last, because it gives the image another dictionary: `parameters` would then refer
        // to the old one, and changes to it would be lost.
        ReplaceLZW(image);
    }

    void ReplaceLZW(Operator_BI& image)
    {
        const COperand* filter = image.parameters->Find("F", "Filter");
        const COperandArray* list = filter ? filter->GetArray() : nullptr;
        // Fits the short name as well as "LZWDecode".
        const auto is_lzw = [](const COperand& name) { return name.GetName().starts_with("LZW"); };
        if (!filter || (list ? std::none_of(list->begin(), list->end(), is_lzw) : !is_lzw(*filter))) return;
        // Works on a clone, so that the object made for the image keeps its filters.
        IObject* copy = GetImageObject(image, service_, nullptr)->Clone(service_.GetObjectStorage());
        ReplaceForbiddenFilters(*static_cast<IStreamObject*>(copy));
        // The stream is written as an inline image into a content of its own, from which the
        // parameters and data are taken over. They still belong to that content, which is why it
        // is kept alive below.
        const auto written = MakeRef<CContentStream>();
        AddInlineImage(*written, *static_cast<IStreamObject*>(copy), {});
        const auto& packed = static_cast<const Operator_BI&>(*written->GetOperators().at(0));
        image.parameters = packed.parameters;
        image.data = packed.data;
        content_.KeepAlive(*written);
        NoteChange(PDFASubject::Filter);
    }

    CContentStream& content_;
    IDOMService& service_;
    const std::uint32_t part_;
    std::size_t depth_ = 0;
    bool has_great_numbers_ = false;
    bool has_long_tags_ = false;
    SContentForPDFA result_;
};

} // namespace

bool UsesResources(const CContentStream& content)
{
    const auto names_something = [](const IOperator* op) {
        // Device spaces and a bare "Pattern" explain themselves.
        const auto is_own_space = [](std::string_view name) {
            return !name.starts_with("Device") && name != "Pattern";
        };
        switch (op->GetId()) {
        case OperatorId::Do:
        case OperatorId::gs:
        case OperatorId::sh:
        case OperatorId::Tf: return true;
        case OperatorId::cs: return is_own_space(static_cast<const Operator_cs*>(op)->name);
        case OperatorId::CS: return is_own_space(static_cast<const Operator_CS*>(op)->name);
        case OperatorId::scn: return !static_cast<const Operator_scn*>(op)->pattern.empty();
        case OperatorId::SCN: return !static_cast<const Operator_SCN*>(op)->pattern.empty();
        // Properties that are written out in the content need no resources, only those given by
        // name.
        case OperatorId::BDC: return !static_cast<const Operator_BDC*>(op)->properties_name.empty();
        case OperatorId::DP: return !static_cast<const Operator_DP*>(op)->properties_name.empty();
        case OperatorId::BI: {
            const COperand* space = static_cast<const Operator_BI*>(op)->parameters->Find("CS", "ColorSpace");
            const std::string_view name = space ? space->GetName() : std::string_view();
            return !name.empty() && is_own_space(name) && name != "G" && name != "RGB" && name != "CMYK";
        }
        default: return false;
        }
    };
    // Content that couldn't be read may name anything, so it counts as using resources.
    return !content.IsValid() || std::ranges::any_of(content.GetOperators(), names_something);
}

std::string ShortenTag(std::string_view name)
{
    if (name.size() <= LongestArchiveName) return std::string(name);
    const std::string number = "~" + std::to_string(std::hash<std::string_view>()(name));
    // A number of 20 digits makes 21 bytes with its "~", which leaves 106 for the beginning of the
    // name. The hash is of the whole name, so names that differ only behind the cut still get
    // different numbers as a rule. std::hash promises equal results only within one run of the
    // program, which is enough for tags and their role map in one conversion.
    std::size_t end = LongestArchiveName - number.size();
    // Never within a character.
    while (end > 0 && (std::uint8_t(name[end]) & 0xC0) == 0x80) --end;
    return std::string(name.substr(0, end)) + number;
}

// Keeps the longest beginning that is well formed: parts of one to eight letters, from part 2 on
// also digits after the first, joined by hyphens. "en_US" becomes "en-US". "es-419" becomes "es"
// for part 1 and stays for later ones. "deutschland" has eleven letters and becomes "x-unknown".
// Empty text is left alone.
std::optional<std::string> MendLanguage(std::string_view text, std::uint32_t part)
{
    const std::u16string given = DecodeTextString(text);
    if (given.empty()) return std::nullopt;
    constexpr std::size_t longest = 8;
    std::string language;
    std::size_t start = given.find_first_not_of(u" \t\r\n");
    while (start < given.size()) {
        std::size_t end = start;
        // Only the language itself has no digits everywhere.
        const bool takes_digits = part != 1 && !language.empty();
        while (end < given.size() && (Ascii::IsLetter(given[end]) || (takes_digits && Ascii::IsDigit(given[end]))))
            ++end;
        // A part that runs into a digit it can't take is dropped as a whole, not cut: "en-a1"
        // gives "en" for part 1, not "en-a".
        const bool is_whole = end == given.size() || !Ascii::IsDigit(given[end]);
        if (end == start || end - start > longest || !is_whole) break;
        if (!language.empty()) language += '-';
        language.append(given.begin() + std::ptrdiff_t(start), given.begin() + std::ptrdiff_t(end));
        if (end == given.size() || (given[end] != u'-' && given[end] != u'_')) break;
        start = end + 1;
    }
    if (language.empty()) language = "x-unknown";
    // Compared with the text as given, so that blanks around it or an underscore count as a
    // change.
    if (std::ranges::equal(language, given)) return std::nullopt;
    return language;
}

SContentForPDFA ConvertContentToPDFA(CContentStream& content, IDOMService& service, std::uint32_t part)
{
    return CContentConversion(content, service, part).Run();
}

} // namespace QV::PDF
