/*
 * Finds the parts that edited or removed pages leave behind, and removes those that nothing else
 * names. Note collects candidates while the old markup is still there. Remove then starts from all
 * other parts and works through a list: each part on it is read, and candidates that it names move
 * from the set to the list. The shared dictionary has its turn after that, because its entries are
 * judged by the words of the parts that stay. What is still a candidate in the end is removed.
 */
#include "xps/pages/LeftoverParts.h"

#include "base/Ascii.h"
#include "base/Unicode.h"
#include "codecs/packages/OpcRelationships.h"
#include "platform/xml/XmlFunctions.h"
#include "xps/markup/References.h"

namespace QV::XPS {

namespace {

/// The words of a text, in small letters: names of files and keys are such words. Markup may write letters as "%20".
template<class Use>
void ForEachWord(std::string_view text, const Use& use)
{
    std::string word;
    // Goes one step past the end, where a space stands in to finish the last word.
    for (std::size_t index = 0; index <= text.size(); ++index) {
        char letter = index < text.size() ? text[index] : ' ';
        const auto digit = [&](std::size_t place) {
            return place < text.size() ? Ascii::GetHexValue(text[place]) : -1;
        };
        // "a%20b" gives the words "a" and "b". A percent sign without two hex digits just
        // separates words.
        if (letter == '%' && digit(index + 1) >= 0 && digit(index + 2) >= 0) {
            letter = char(digit(index + 1) * 16 + digit(index + 2));
            index += 2;
        }
        if (Ascii::IsLetter(letter) || Ascii::IsDigit(letter) || letter == '.' || letter == '_' || letter == '-') {
            word += Ascii::ToLower(letter);
        } else if (!word.empty()) {
            use(word);
            word.clear();
        }
    }
}

std::string GetLastWord(std::string_view text)
{
    // For a part name this is the end of its file name: "/Images/My pic.PNG" gives "pic.png".
    // Empty if the text has no word.
    std::string last;
    ForEachWord(text, [&](const std::string& word) { last = word; });
    return last;
}

bool IsMarkup(std::string_view type)
{
    return type == ContentType::Page || type == ContentType::Dictionary;
}

/// Some packages don't say what their pages are.
bool MayNameParts(std::string_view type)
{
    return !GetImageKind(type) && type != ContentType::Font && type != ContentType::ObfuscatedFont &&
           type != ContentType::Profile;
}

template<class Use>
void ForEachReference(CResources& resources, const std::string& part_name, XML::Node& root, const Use& use)
{
    // Names count from the folder of the part that holds them, so a dictionary's references need
    // its own name here, not that of the page.
    for (XML::Node* element = &root; element; element = XML::GetNextNode(*element, &root))
        for (const SReference& reference : ListReferences(*element))
            use(resources.ResolvePartName(GetFolder(part_name), reference.name));
}

} // namespace

void CLeftoverParts::Note(const std::string& page_name)
{
    OPC::Package& parts = resources_.GetPackage();
    try {
        if (const ISmartPtr<OPC::RelsPart> relationships = parts.GetRelsPart(page_name, false))
            for (const std::string& name : relationships->ListParts()) candidates_.insert(name);
        const ISmartPtr<OPC::XmlPart> part = parts.OpenXmlPart(page_name);
        if (XML::Node* root = part ? part->GetXmlDocument()->GetRoot() : nullptr) NoteReferences(page_name, *root);
    } catch (const CException& error) {
        // Nobody has seen what a damaged page names.
        if (error.GetCode() != Error::InvalidFormat) throw;
    }
}

void CLeftoverParts::NoteReferences(const std::string& part_name, XML::Node& root)
{
    ForEachReference(resources_, part_name, root, [&](const std::string& name) {
        // A part that is already noted isn't followed again, which also ends circles of
        // dictionaries.
        if (!candidates_.insert(name).second) return;
        const std::string type = resources_.GetPackage().GetContentType(name).value_or(std::string());
        XML::Node* dictionary = type == ContentType::Dictionary ? resources_.GetDictionaryRoot(name) : nullptr;
        if (dictionary) NoteReferences(name, *dictionary);
    });
}

void CLeftoverParts::KeepPart(const std::string& name)
{
    const auto found = candidates_.find(name);
    if (found == candidates_.end()) return;
    // Leaving the set on the way to the list means that a part gets there once at most, so parts
    // that name each other can't keep the loop in Remove going. The name is copied first, as
    // erasing ends the iterator.
    pending_.push_back(*found);
    candidates_.erase(found);
}

void CLeftoverParts::KeepReferences(const std::string& part_name, XML::Node& root)
{
    ForEachReference(resources_, part_name, root, [&](const std::string& name) { KeepPart(name); });
}

void CLeftoverParts::Keep(const std::string& part_name)
{
    OPC::Package& parts = resources_.GetPackage();
    const ISmartPtr<OPC::Part> part = parts.GetPart(part_name);
    const std::string type = part ? part->GetContentType().value_or("") : std::string();
    // The shared dictionary would keep whatever any of its entries names, used or not;
    // CleanSharedDictionary looks at its entries one by one.
    if (!part || !MayNameParts(type) || resources_.IsSharedDictionary(part_name)) return;
    std::string text = ReadWholeStream(*part->ReadData());
    // In UTF-16, names are words only without these.
    const bool is_plain = std::erase(text, '\0') == 0 && text.find("&#") == text.npos;
    std::unordered_set<std::string> own;
    ForEachWord(text, [&](const std::string& word) { own.insert(word); });
    const auto may_name = [&](const std::string& name) { return own.contains(GetLastWord(name)); };
    // A quick test on words saves parsing parts that can't name a candidate. Where the words can't
    // be relied on, the part always goes on to the closer look.
    const bool names_some = !is_plain || std::ranges::any_of(candidates_, may_name);
    // Comes after the test, as merging takes words out of the set that the test reads, and before
    // the return, as the shared dictionary needs the words of parts that name no candidate too.
    words_.merge(own);
    if (!names_some) return;
    try {
        if (const ISmartPtr<OPC::RelsPart> list =
                part_name.ends_with(".rels") ? parts.GetRelsPartByName(part_name, false) : nullptr) {
            for (const std::string& name : list->ListParts()) KeepPart(name);
            return;
        }
        const ISmartPtr<OPC::XmlPart> markup = parts.OpenXmlPart(part_name);
        XML::Node* root = IsMarkup(type) ? markup->GetXmlDocument()->GetRoot() : nullptr;
        if (root) return KeepReferences(part_name, *root);
    } catch (const CException& error) {
        // A damaged part goes on to the comparison of words below.
        if (error.GetCode() != Error::InvalidFormat) throw;
    }
    // Signatures and the like have ways of their own to name parts.
    const Names all = candidates_;
    // Runs over a copy, because KeepPart erases from the set. The words include those of parts
    // read earlier, so this may keep more than the part names, but no fewer than its words match.
    for (const std::string& name : all)
        if (!is_plain || words_.contains(GetLastWord(name))) KeepPart(name);
}

/// Entries refer to earlier ones alone.
void CLeftoverParts::CleanSharedDictionary()
{
    // Relies on entries coming from last to first: one that stays adds its words, and these must
    // be there when the entries it refers to are judged.
    resources_.CleanSharedDictionary([&](std::u16string_view key, XML::Node& entry, const std::string& part_name) {
        const std::string word = GetLastWord(ToUtf8(key));
        // A key without such words can't be looked up, so its entry stays.
        if (!word.empty() && !words_.contains(word)) return false;
        // A value like "{StaticResource Brush1}" adds "brush1", which keeps the entry with that
        // key.
        for (XML::Node* element = &entry; element; element = XML::GetNextNode(*element, &entry))
            for (const XML::Attribute* item = element->GetFirstAttribute(); item; item = item->GetNextAttribute())
                if (item->GetValue().starts_with(u'{'))
                    ForEachWord(ToUtf8(item->GetValue()), [&](const std::string& word) { words_.insert(word); });
        KeepReferences(part_name, entry);
        return true;
    });
}

void CLeftoverParts::Remove()
{
    if (candidates_.empty()) return;
    OPC::Package& parts = resources_.GetPackage();
    // Keep reads the bytes of parts, so changes to open markup have to be written first.
    parts.FlushParts();
    parts.EnumParts([&](const std::string& name) {
        // All parts have a type.
        if (!name.starts_with('[') && !candidates_.contains(name)) pending_.push_back(name);
        return true;
    });
    const auto keep_pending = [&] {
        while (!pending_.empty()) {
            // Moved out before the call, because Keep adds to the same list.
            const std::string name = std::move(pending_.back());
            pending_.pop_back();
            Keep(name);
        }
    };
    keep_pending();
    CleanSharedDictionary();
    // Entries that stayed may have put further parts on the list, and those may name more.
    keep_pending();
    // Leaves the set empty for the next round. Markup can name parts that don't exist, hence the
    // test.
    for (const std::string& name : std::exchange(candidates_, {}))
        if (parts.PartExists(name)) resources_.RemovePart(name);
    words_.clear();
}

} // namespace QV::XPS
