// How a document wants to be shown when it is opened.
#include "pdf/core/DocProps.h"

#include <array>

namespace QV::PDF {

namespace {

// The position is the value of `PageLayout`, so the order must follow that enumeration. The empty
// name holds the place of `None`.
constexpr std::array<std::string_view, 7> layout_names = {
    "", "SinglePage", "OneColumn", "TwoPageLeft", "TwoColumnLeft", "TwoPageRight", "TwoColumnRight"};

struct SPanel {
    std::uint32_t bit;
    std::string_view name;
};
// The order matters: when several panel bits are set, `GetPanelName` takes the first match, so
// 0x003 becomes "UseOutlines".
constexpr SPanel panels[] = {{ViewerPreference::Outlines, "UseOutlines"},
                             {ViewerPreference::Thumbnails, "UseThumbs"},
                             {ViewerPreference::Layers, "UseOC"},
                             {ViewerPreference::Attachments, "UseAttachments"}};

/// The entries that are true or false; bars are stored as what is hidden.
struct SFlag {
    std::uint32_t bit;
    std::string_view key;
    bool is_negative;
};
constexpr SFlag flags[] = {{ViewerPreference::ToolBar, "HideToolbar", true},
                           {ViewerPreference::MenuBar, "HideMenubar", true},
                           {ViewerPreference::WindowControls, "HideWindowUI", true},
                           {ViewerPreference::FitWindow, "FitWindow", false},
                           {ViewerPreference::CenterWindow, "CenterWindow", false},
                           {ViewerPreference::DocumentTitle, "DisplayDocTitle", false}};

std::uint32_t GetPanelBit(std::string_view name)
{
    // Names outside the table, such as "UseNone", "FullScreen" or an empty one, give 0.
    // `GetViewerPreferences` relies on this and handles "FullScreen" itself.
    for (const SPanel& panel : panels)
        if (panel.name == name) return panel.bit;
    return 0;
}

std::string_view GetPanelName(std::uint32_t preferences)
{
    for (const SPanel& panel : panels)
        if (preferences & panel.bit) return panel.name;
    return "UseNone";
}

} // namespace

PageLayout CDocProps::GetPageLayout()
{
    const std::string_view name = GetCatalog().GetNameValue("PageLayout");
    const auto found = std::ranges::find(layout_names, name);
    // The empty name needs its own test: the search would find it at position 0 and answer `None`
    // instead of `OneColumn`.
    return name.empty() || found == layout_names.end() ? PageLayout::OneColumn
                                                       : PageLayout(found - layout_names.begin());
}

void CDocProps::SetPageLayout(PageLayout layout)
{
    const auto index = std::size_t(layout);
    // `None` and values beyond the table both remove the entry, which leaves the layout to the
    // viewer.
    if (index == 0 || index >= layout_names.size())
        GetCatalog().Remove("PageLayout");
    else
        GetCatalog().Set("PageLayout", GetFactory().MakeName(layout_names[index]));
}

std::uint32_t CDocProps::GetViewerPreferences()
{
    IDictionary& catalog = GetCatalog();
    const IDictionary* preferences = catalog.GetDictionary("ViewerPreferences");
    const std::string_view mode = catalog.GetNameValue("PageMode");
    std::uint32_t word = GetPanelBit(mode);
    if (mode == "FullScreen") {
        word = ViewerPreference::FullScreen;
        // In full screen `PageMode` has no room for the panel, so its name comes from the second
        // entry.
        if (preferences) word |= GetPanelBit(preferences->GetNameValue("NonFullScreenPageMode"));
    }
    for (const SFlag& flag : flags) {
        const IBoolean* value = preferences ? preferences->GetBoolean(flag.key) : nullptr;
        // A missing entry counts as false. For "HideToolbar" that is false != true, so the bar is
        // shown; for "FitWindow" it is false != false, so the bit stays clear. A document that
        // says nothing thus gives 0x0E0, which is `Default`.
        if ((value && value->GetValue()) != flag.is_negative) word |= flag.bit;
    }
    return word;
}

void CDocProps::SetViewerPreferences(std::uint32_t word)
{
    // Only flags that differ from the present state are touched below. An equal word returns
    // before anything is created or written.
    const std::uint32_t changes = word ^ GetViewerPreferences();
    if (changes == 0) return;
    IDictionary& catalog = GetCatalog();
    CObjectStorage& storage = GetFactory();
    IDictionary& preferences = EnsureDictionary(catalog, "ViewerPreferences", false);
    for (const SFlag& flag : flags) {
        if (!(changes & flag.bit)) continue;
        // The reverse of the rule for reading: a cleared `ToolBar` gives false != true and stores
        // "HideToolbar" as true. A flag at its default is removed rather than stored as false.
        if (bool(word & flag.bit) != flag.is_negative)
            preferences.Set(flag.key, storage.MakeBoolean(true));
        else
            preferences.Remove(flag.key);
    }
    // The default needs no entries, so both panel names go. The dictionary goes only when empty,
    // because it may hold keys that the word does not stand for.
    if (word == ViewerPreference::Default) {
        catalog.Remove("PageMode");
        preferences.Remove("NonFullScreenPageMode");
        if (preferences.GetCount() == 0) catalog.Remove("ViewerPreferences");
        return;
    }
    const bool is_full_screen = word & ViewerPreference::FullScreen;
    // For 0x4E1 the mode is "FullScreen" and the entry below keeps "UseOutlines", so reading gives
    // 0x4E1 again. Without full screen both entries get the same name.
    catalog.Set("PageMode", storage.MakeName(is_full_screen ? "FullScreen" : GetPanelName(word)));
    preferences.Set("NonFullScreenPageMode", storage.MakeName(GetPanelName(word)));
}

} // namespace QV::PDF
