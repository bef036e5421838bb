#include "pdf/content/colors/DeviceSpaces.h"

#include "pdf/core/DOMService.h"

namespace QV::PDF {

const ColorSpacePtr& DeviceSpaces::Get(ColorSpaceFamily family) const
{
    const ColorSpacePtr& stand_in = family == ColorSpaceFamily::DeviceGray   ? gray
                                    : family == ColorSpaceFamily::DeviceRGB  ? rgb
                                    : family == ColorSpaceFamily::DeviceCMYK ? cmyk
                                                                             : GetDeviceColorSpace(family);
    return stand_in ? stand_in : GetDeviceColorSpace(family);
}

static ColorSpaceFamily GetNamedFamily(IObject* space)
{
    const IName* name = As<IName>(ResolveObject(space));
    return name ? ColorSpaceFamilyFromName(name->GetName()) : ColorSpaceFamily::Unknown;
}

ColorSpacePtr DeviceSpaces::Get(IDOMService& service, IObject* space) const
{
    if (const ColorSpacePtr& device = Get(GetNamedFamily(space))) return device;
    IArray* array = As<IArray>(ResolveObject(space));
    if (array && array->GetCount() > 1 && GetNamedFamily(array->Get(0)) == ColorSpaceFamily::Indexed) {
        const ColorSpaceFamily base = GetNamedFamily(array->Get(1));
        if (Get(base) != GetDeviceColorSpace(base)) return CreateIndexedSpace(*array, Get(base));
    }
    return service.GetColorSpace(ColorSpaceFamily::Unknown, space);
}

DeviceSpacesPtr ReadDeviceSpaces(IDOMService& service, IDictionary* resources, const DeviceSpacesPtr& around)
{
    IDictionary* spaces = resources ? resources->GetDictionary("ColorSpace") : nullptr;
    if (!spaces) return around;
    DeviceSpaces found = around ? *around : DeviceSpaces();
    bool is_changed = false;
    const auto read = [&](const char* name, std::uint32_t components, ColorSpacePtr& space) {
        IObject* object = spaces->Get(name);
        const ColorSpacePtr exact = object ? service.GetColorSpace(ColorSpaceFamily::Unknown, object) : nullptr;
        if (!exact || exact->GetComponentCount() != components) return;
        space = exact;
        is_changed = true;
    };
    read("DefaultGray", 1, found.gray);
    read("DefaultRGB", 3, found.rgb);
    read("DefaultCMYK", 4, found.cmyk);
    return is_changed ? std::make_shared<const DeviceSpaces>(std::move(found)) : around;
}

void KeepDeviceSpaces(IDictionary* old, IDictionary& resources)
{
    IDictionary* spaces = old ? old->GetDictionary("ColorSpace") : nullptr;
    if (!spaces) return;
    CObjectStorage& storage = resources.GetFactory();
    IDictionary* kept = resources.GetDictionary("ColorSpace");
    for (const char* name : {"DefaultGray", "DefaultRGB", "DefaultCMYK"}) {
        IObject* space = spaces->Get(name);
        if (!space) continue;
        if (!kept) resources.Set("ColorSpace", kept = storage.MakeDictionary());
        kept->Set(name, space->IsContainer() ? storage.MakeReference(space) : storage.MakeValue(space));
    }
}

} // namespace QV::PDF
