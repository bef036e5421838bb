// The rules of several style sheets, and which of them hold for an element.
#pragma once

#include "base/Guards.h"
#include "css/FontFaces.h"
#include "css/Limits.h"
#include "css/NodeStyler.h"
#include "css/Stylesheet.h"

#include <functional>
#include <unordered_map>

namespace QV::CSS {

/// Only grows. Sheets that are added late don't change elements that were styled before.
///
/// Selectors that begin with "*", an attribute or a pseudo-class other than ":root" never apply; "!important" has no
/// effect.
class CManager {
public:
    CManager() = default;
    CManager(const CManager&) = delete;
    CManager& operator=(const CManager&) = delete;

    /// The sheets of all parts of a document take from one budget; otherwise these have their own. It must outlive
    /// them.
    void ShareSteps(CStepBudget& steps) { steps_ = &steps; }

    /// Rules of later sheets are stronger than equal ones of earlier sheets. Null is ignored.
    void AddStylesheet(const ISmartPtr<CStylesheet>& sheet);
    /// UTF-8.
    void AddStylesheetText(std::string_view text);

    /// Gives the element all declarations that hold for it: those of rules, the strongest last, then those of its
    /// "style" attribute, then its pseudo-elements theirs. Code 0x4005 for documents that would keep this busy for
    /// minutes.
    void ApplyStyles(INodeStyler& node, std::string_view inline_style = {});
    void ApplyInlineStyle(INodeStyler& node, std::string_view text);
    /// Of what rules say for the element only the names that they give to values, for all that stands in it.
    void ApplyVariables(INodeStyler& node);

    /// Whether any rule says so, for whatever elements.
    bool HasDeclaration(std::string_view name, std::string_view value) const;

    /// The file of a font that a sheet brings along, in the style that is nearest; null when none has that name. The
    /// pointer stays valid until the next sheet is added.
    const std::u16string* FindFontFile(std::u16string_view family, StyleWord style) const
    {
        return fonts_.Find(family, style);
    }

private:
    struct SEntry {
        const SSelector* selector;
        const SRule* rule;
        /// Of the rule, among those of all sheets.
        std::uint32_t order;
    };
    struct STextHash {
        using is_transparent = void;
        std::size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
    };
    using Index = std::unordered_map<std::string, std::vector<SEntry>, STextHash, std::equal_to<>>;

    void FileRule(const SRule& rule, std::uint32_t order);
    /// All that hold for the element, in their order.
    void CollectMatches(INodeStyler& node);
    void CollectMatches(const Index& index, std::string_view key, INodeStyler& node);
    void KeepStrongestOfEachRule();
    /// Those that give values a name, or all others: an element may use names that its last rule sets.
    enum class Kind { Variables, Properties };
    void Apply(const std::vector<SDeclaration>& declarations, INodeStyler& node, Kind kind);

    Index tags_;
    Index classes_;
    Index ids_;
    CFontFaces fonts_;
    std::vector<ISmartPtr<CStylesheet>> sheets_;
    std::uint32_t rule_count_ = 0;
    CStepBudget own_steps_{Limits::StepsOfDocument};
    CStepBudget* steps_ = &own_steps_;
    /// For the element that is being styled; kept so that its memory is.
    std::vector<SEntry> matches_;
};

} // namespace QV::CSS
