/*
 * Files the rules of style sheets by tag, class or id, finds those that match an element and hands
 * their declarations to its styler, weakest first. An element is compared only with selectors
 * filed under its own names, or under the root key. matches_ is working space that is filled anew
 * for each element, and comparing and applying draw on the budget in steps_. Sheets have to be
 * added in the order in which they count, because between equal specificities the later rule comes
 * last.
 */
#include "css/Manager.h"

#include "base/Ascii.h"
#include "css/Matching.h"
#include "platform/Log.h"

#include <algorithm>
#include <tuple>

namespace QV::CSS {

void CManager::AddStylesheet(const ISmartPtr<CStylesheet>& sheet)
{
    if (!sheet) return;
    // Keeps the sheet alive: the indexes hold pointers to its rules and selectors.
    sheets_.push_back(sheet);
    const std::vector<SRule>& rules = sheet->GetRules();
    if (!sheet->GetAddress().empty()) Log::WriteLine(5, "CSS[", sheet->GetAddress(), "] = ", rules.size());
    for (const SRule& rule : rules) {
        // A thousand chapters may name one large sheet.
        if (!steps_->TryTake((rule.selectors.size() + rule.declarations.size()) * Limits::StepsOfReading)) break;
        // A rule without selectors is taken as @font-face.
        if (rule.selectors.empty())
            fonts_.Add(rule.declarations);
        else
            FileRule(rule, rule_count_);
        // Runs on from sheet to sheet, so rules of later sheets rank behind earlier ones. Font
        // rules leave gaps, which don't matter.
        ++rule_count_;
    }
}

void CManager::AddStylesheetText(std::string_view text)
{
    if (!text.empty()) AddStylesheet(MakeRef<CStylesheet>(text));
}

// Asks only whether it is written in some sheet, not whether an element matches. Name and value
// must come in small letters.
bool CManager::HasDeclaration(std::string_view name, std::string_view value) const
{
    const auto says_so = [&](const SDeclaration& declaration) {
        return declaration.name == name && Ascii::ToLower(declaration.value) == value;
    };
    return std::ranges::any_of(sheets_, [&](const auto& sheet) {
        return std::ranges::any_of(sheet->GetRules(),
                                   [&](const SRule& rule) { return std::ranges::any_of(rule.declarations, says_so); });
    });
}

void CManager::FileRule(const SRule& rule, std::uint32_t order)
{
    for (const SSelector& selector : rule.selectors) {
        // Works only because the loop goes by reference over a contiguous list; with a copy the
        // difference of addresses would mean nothing.
        const std::size_t number = std::size_t(&selector - rule.selectors.data());
        Log::WriteLine(6, selector.is_usable ? "css rule ! " : "css rule ? ", order, ": ", number, " ", selector.text);
        const SSelectorKey key = selector.GetKey();
        if (!selector.is_usable || key.kind == SSelectorKey::None) continue;
        Index& index = key.kind == SSelectorKey::Tag ? tags_ : key.kind == SSelectorKey::Class ? classes_ : ids_;
        // Each selector of a rule gets its own entry with the same order, so one element may find
        // a rule several times.
        index[std::string(key.text)].push_back({&selector, &rule, order});
    }
}

// Adds to matches_ without clearing it. The key is only the way in; Matches decides about the
// whole selector.
void CManager::CollectMatches(const Index& index, std::string_view key, INodeStyler& node)
{
    const auto found = index.find(key);
    if (found == index.end()) return;
    for (const SEntry& entry : found->second)
        if (Matches(*entry.selector, node, *steps_)) matches_.push_back(entry);
}

// If "p" and ".note" of one rule both match, its declarations must apply once, with the higher
// specificity. A rule may still stay once for each pseudo-element.
void CManager::KeepStrongestOfEachRule()
{
    const auto get_place = [](const SEntry& entry) {
        return std::tuple(entry.selector->pseudo_element, entry.selector->specificity, entry.order);
    };
    // Specificity is compared the other way round, a against b, so the strongest comes first in
    // its group and is the one that unique keeps.
    std::ranges::sort(matches_, [](const SEntry& a, const SEntry& b) {
        return std::tuple(a.order, a.selector->pseudo_element, b.selector->specificity) <
               std::tuple(b.order, b.selector->pseudo_element, a.selector->specificity);
    });
    const auto repeated = std::ranges::unique(matches_, [](const SEntry& a, const SEntry& b) {
        return a.order == b.order && a.selector->pseudo_element == b.selector->pseudo_element;
    });
    matches_.erase(repeated.begin(), repeated.end());
    // The order for applying: pseudo-element, then specificity, then place in the sheets.
    // ApplyStyles counts on matches without a pseudo-element standing in front.
    std::ranges::sort(matches_, {}, get_place);
}

void CManager::CollectMatches(INodeStyler& node)
{
    const INodeStyler::SNames& names = node.GetNames();
    // Comes before the comparisons, so each element brings a share of its own to the budget.
    steps_->Add(Limits::StepsOfElement);
    matches_.clear();
    CollectMatches(tags_, names.tag, node);
    if (!node.GetParentStyler()) CollectMatches(tags_, RootKey, node);
    // A class named twice collects the same entries twice; the last step removes them.
    for (const std::string& name : names.classes) CollectMatches(classes_, name, node);
    if (!names.id.empty()) CollectMatches(ids_, names.id, node);
    KeepStrongestOfEachRule();
}

void CManager::ApplyVariables(INodeStyler& node)
{
    CollectMatches(node);
    for (const SEntry& match : matches_)
        if (match.selector->pseudo_element == PseudoElement::None)
            Apply(match.rule->declarations, node, Kind::Variables);
}

void CManager::ApplyStyles(INodeStyler& node, std::string_view inline_style)
{
    CollectMatches(node);
    const std::vector<SDeclaration> own =
        inline_style.empty() ? std::vector<SDeclaration>() : ParseDeclarations(inline_style);
    const auto first_pseudo = std::ranges::find_if(
        matches_, [](const SEntry& match) { return match.selector->pseudo_element != PseudoElement::None; });
    // All variables go in before the first property, so a property of a weak rule can already use
    // a variable from a stronger rule or the inline style. The inline style comes last in each
    // round and so outranks the sheets.
    for (const Kind kind : {Kind::Variables, Kind::Properties}) {
        for (auto match = matches_.begin(); match != first_pseudo; ++match)
            Apply(match->rule->declarations, node, kind);
        Apply(own, node, kind);
    }
    // The same two rounds for pseudo-elements, once the element itself is done. Where the node
    // gives none, the match is passed over.
    for (const Kind kind : {Kind::Variables, Kind::Properties})
        for (auto match = first_pseudo; match != matches_.end(); ++match)
            if (INodeStyler* pseudo = node.GetPseudoElement(match->selector->pseudo_element))
                Apply(match->rule->declarations, *pseudo, kind);
}

void CManager::ApplyInlineStyle(INodeStyler& node, std::string_view text)
{
    if (text.empty()) return;
    const std::vector<SDeclaration> declarations = ParseDeclarations(text);
    for (const Kind kind : {Kind::Variables, Kind::Properties}) Apply(declarations, node, kind);
}

void CManager::Apply(const std::vector<SDeclaration>& declarations, INodeStyler& node, Kind kind)
{
    for (const SDeclaration& declaration : declarations) {
        // Each round takes its own kind: "--main" passes only with Variables, "color" only with
        // Properties.
        if (declaration.name.starts_with("--") != (kind == Kind::Variables)) continue;
        // Reading a short value takes about as long as some ten comparisons.
        steps_->Take(10 + declaration.value.size());
        node.SetProperty(declaration.name, declaration.value);
    }
}

} // namespace QV::CSS
