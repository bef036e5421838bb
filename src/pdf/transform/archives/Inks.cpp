#include "pdf/transform/archives/Inks.h"

#include "base/Unicode.h"
#include "pdf/content/colors/Function.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/objects/ObjectComparison.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/core/objects/ValueConversions.h"

#include <cmath>
#include <set>

namespace QV::PDF {

namespace {

/// These two name no ink, and the four of every press need no description.
bool IsSpotColor(std::string_view name)
{
    return name != "All" && name != "None" && name != "Cyan" && name != "Magenta" && name != "Yellow" &&
           name != "Black";
}

/// A function of one ink alone, from that of several.
IStreamObject* SampleTint(IArray& space, std::uint32_t ink)
{
    constexpr std::uint32_t steps = 255, full = 65535;
    IDOMService& service = space.GetOwner();
    const std::unique_ptr<CPDFFunction> tint = CPDFFunction::Create(space.Get(3));
    FunctionNumbers inputs(space.GetArray(1)->GetCount()), outputs;
    if (!tint || !tint->Evaluate(inputs, outputs) || outputs.empty()) return nullptr;
    IDictionary* dictionary = AsDictionary(space.Get(3));
    IArray* known_range = dictionary ? dictionary->GetArray("Range") : nullptr;
    FunctionNumbers range = ReadNumbers(known_range);
    if (range.size() != 2 * outputs.size()) {
        range.clear();
        for (std::size_t output = 0; output < outputs.size(); ++output) range.insert(range.end(), {0, 1});
    }
    std::string samples;
    for (std::uint32_t step = 0; step <= steps; ++step) {
        inputs[ink] = float(step) / steps;
        if (!tint->Evaluate(inputs, outputs)) return nullptr;
        for (std::size_t output = 0; output < outputs.size(); ++output) {
            const float low = range[2 * output], high = range[2 * output + 1];
            const float part = high > low ? std::clamp((outputs[output] - low) / (high - low), 0.f, 1.f) : 0;
            const auto sample = std::uint32_t(std::lround(part * full));
            samples += {char(sample >> 8), char(sample)};
        }
    }
    CObjectStorage& storage = service.GetObjectStorage();
    IStreamObject* function = WriteStreamData(service, CreateMemoryStream(samples.data(), samples.size()));
    const std::vector<double> range_numbers(range.begin(), range.end());
    function->Set("FunctionType", storage.MakeNumber(0));
    function->Set("Domain", MakeNumberArray(storage, std::array{0., 1.}));
    function->Set("Range", MakeNumberArray(storage, range_numbers));
    function->Set("Size", MakeNumberArray(storage, std::array{steps + 1.}));
    function->Set("BitsPerSample", storage.MakeNumber(16));
    return function;
}

} // namespace

bool MendInkNames(IArray& space)
{
    const IName* family = space.GetCount() > 3 ? space.GetName(0) : nullptr;
    if (!family || (family->GetName() != "Separation" && family->GetName() != "DeviceN")) return false;
    bool has_changed = false;
    const auto mend = [&](IArray& names, std::uint32_t index) {
        const IName* name = names.GetName(index);
        if (!name || IsValidUtf8(name->GetName())) return;
        names.Set(index, names.GetFactory().MakeName(ToUtf8(DecodeName(name->GetName()))));
        has_changed = true;
    };
    mend(space, 1);
    IArray* names = space.GetArray(1);
    for (std::uint32_t index = 0; names && index < names->GetCount(); ++index) mend(*names, index);
    // Those that describe a mixed one have to keep to its names.
    IDictionary* attributes = space.GetCount() > 4 ? space.GetDictionary(4) : nullptr;
    IDictionary* described = attributes ? attributes->GetDictionary("Colorants") : nullptr;
    if (!described) return has_changed;
    std::vector<std::string> odd;
    for (const auto& entry : described->GetEntries())
        if (!IsValidUtf8(entry.key)) odd.emplace_back(entry.key);
    for (const std::string& name : odd) {
        described->Set(ToUtf8(DecodeName(name)), described->GetRaw(name)->Clone(described->GetFactory()));
        described->Remove(name);
    }
    return has_changed || !odd.empty();
}

void CInks::Add(IArray& space)
{
    const IName* family = space.GetCount() > 3 ? space.GetName(0) : nullptr;
    if (!family) return;
    const IName* ink = space.GetName(1);
    if (family->GetName() == "Separation" && ink && IsSpotColor(ink->GetName()))
        single_[std::string(ink->GetName())].push_back(&space);
    if (family->GetName() == "DeviceN" && space.GetArray(1)) mixed_.push_back(&space);
}

bool CInks::AreConsistent() const
{
    // Each placed page brings its own copy of an ink.
    for (const auto& [ink, spaces] : single_)
        for (IArray* space : spaces)
            for (const std::uint32_t part : {2, 3})
                if (!AreEqualUnpacked(spaces[0]->Get(part), space->Get(part))) return false;
    return true;
}

bool CInks::DescribeMixed()
{
    bool has_changed = false;
    for (IArray* space : mixed_) has_changed |= DescribeMixed(*space);
    return has_changed;
}

bool CInks::DescribeMixed(IArray& space)
{
    CObjectStorage& storage = space.GetFactory();
    const IArray& names = *space.GetArray(1);
    const auto get_attributes = [&] { return space.GetCount() > 4 ? space.GetDictionary(4) : nullptr; };
    const IDictionary* process = get_attributes() ? get_attributes()->GetDictionary("Process") : nullptr;
    std::set<std::string_view> known;
    const IArray* components = process ? process->GetArray("Components") : nullptr;
    for (std::uint32_t index = 0; components && index < components->GetCount(); ++index)
        if (const IName* name = components->GetName(index)) known.insert(name->GetName());
    bool has_changed = false;
    for (std::uint32_t index = 0; index < names.GetCount(); ++index) {
        const IName* ink = names.GetName(index);
        if (!ink || !IsSpotColor(ink->GetName()) || known.contains(ink->GetName())) continue;
        const IDictionary* attributes = get_attributes();
        const IDictionary* described = attributes ? attributes->GetDictionary("Colorants") : nullptr;
        if (described && described->Get(ink->GetName())) continue;
        const auto own = single_.find(ink->GetName());
        IArray* separation = own != single_.end() ? own->second[0] : MakeSeparation(space, index);
        if (!separation) continue;
        if (own == single_.end()) single_[std::string(ink->GetName())].push_back(separation);
        if (!attributes) {
            if (space.GetCount() > 4)
                space.Set(4, storage.MakeDictionary());
            else
                space.Add(storage.MakeDictionary());
        }
        EnsureDictionary(*get_attributes(), "Colorants", false).Set(ink->GetName(), storage.MakeReference(separation));
        has_changed = true;
    }
    return has_changed;
}

IArray* CInks::MakeSeparation(IArray& space, std::uint32_t ink) const
{
    IStreamObject* tint = SampleTint(space, ink);
    if (!tint) return nullptr;
    CObjectStorage& storage = space.GetFactory();
    IArray* separation = storage.MakeArray();
    separation->Add(storage.MakeName("Separation"));
    separation->Add(storage.MakeName(space.GetArray(1)->GetName(ink)->GetName()));
    separation->Add(space.GetRaw(2)->Clone(storage));
    separation->Add(storage.MakeReference(tint));
    return separation;
}

} // namespace QV::PDF
