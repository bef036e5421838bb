/*
 * Mends a form's tree of fields in place, in steps whose order matters. Parents that the form's
 * list lacks first take the place of their parts; then missing Parent links are set and nameless
 * groups of widgets dissolved. Only after that are the pages searched for widgets that lead to no
 * listed field, which also notes the widgets that pages show. Pruning relies on that note, and
 * names and types are mended last, in what is left. The walks share a depth count and sets of
 * nodes already seen, which end loops and limit nesting.
 */
#include "pdf/forms/FormRepair.h"

#include "base/Unicode.h"
#include "pdf/core/AnnotationTypes.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/Limits.h"
#include "pdf/forms/FieldTree.h"
#include "pdf/forms/Limits.h"
#include "platform/Log.h"

namespace QV::PDF {

namespace {

class CFormRepair {
public:
    explicit CFormRepair(IDictionary& form) : form_(form), storage_(form.GetFactory()) {}

    void Run()
    {
        if (IArray* fields = form_.GetArray("Fields")) GatherInParents(*fields);
        ReadTopNodes();
        for (IDictionary* page : form_.GetOwner().GetDocProps().GetPageList()) AdoptWidgets(*page);
        // Fetched again, since adopting a widget may have made the array.
        if (IArray* fields = form_.GetArray("Fields")) {
            Prune(*fields);
            // Pruning has entered the nodes that it walked, and MendNames would skip them.
            visited_ = {};
            MendNames(*fields);
        }
    }

private:
    /// Some forms list the parts of a field that knows none of them: they are all that leads to it.
    void GatherInParents(IArray& fields)
    {
        CVisitedSet<const IDictionary*> listed, mended;
        for (std::uint32_t index = 0; index < fields.GetCount(); ++index)
            (void)listed.Enter(fields.GetDictionary(index));
        // The index stays after a repair, because another node then stands there. Take the list
        // [A, B], both with a parent P that has no Kids: A moves into P's new Kids and P takes its
        // entry. P has no parent, so B is next; it joins the same Kids, since P is in `mended`,
        // and its entry goes as P is listed already. What remains is [P].
        for (std::uint32_t index = 0; index < fields.GetCount();) {
            IDictionary* node = fields.GetDictionary(index);
            IDictionary* parent = node ? node->GetDictionary("Parent") : nullptr;
            const bool knows_none = parent && CanHoldFields(*parent) && !parent->Get("Kids");
            if (!parent || !(knows_none || mended.Contains(parent)) || IsInside(*parent, *node)) {
                ++index;
                continue;
            }
            Log::WriteLine(5, "Repair field parent");
            if (mended.Enter(parent)) parent->Set("Kids", storage_.MakeArray());
            parent->GetArray("Kids")->Add(storage_.MakeReference(node));
            // Its own parent may know as little of it, so it is looked at next.
            if (listed.Enter(parent))
                fields.Set(index, storage_.MakeReference(parent));
            else
                fields.Remove(index);
        }
        // Whichever of them is edited, an update has to bring all that was mended.
        for (std::uint32_t index = 0; mended.GetCount() && index < fields.GetCount(); ++index)
            if (IDictionary* node = fields.GetDictionary(index)) form_.GetOwner().NoteQuietEdit(*node);
    }

    // All top nodes are entered before the first kid is looked at. LeadKidsHere sets no parent for
    // a kid that is listed at the top itself, even if its entry comes later.
    void ReadTopNodes()
    {
        const IArray* fields = form_.GetArray("Fields");
        for (std::uint32_t index = 0; fields && index < fields->GetCount(); ++index) {
            const IDictionary* node = fields->GetDictionary(index);
            if (!node) continue;
            (void)rooted_.Enter(node);
            if (const auto name = GetPartialName(*node)) (void)top_names_.Enter(*name);
        }
        for (std::uint32_t index = 0; fields && index < fields->GetCount(); ++index)
            if (IDictionary* node = fields->GetDictionary(index)) LeadKidsHere(*node);
        visited_ = {};
    }

    /// Widgets that don't say whose they are would become fields of their own.
    void LeadKidsHere(IDictionary& node)
    {
        if (depth_ == Limits::FieldDepth || !visited_.Enter(&node)) return;
        const CDepthGuard guard(depth_, Limits::FieldDepth);
        const IArray* kids = node.GetArray("Kids");
        for (std::uint32_t index = 0; kids && index < kids->GetCount(); ++index) {
            IDictionary* kid = kids->GetDictionary(index);
            if (!kid) continue;
            if (!kid->Get("Parent") && !rooted_.Contains(kid)) kid->Set("Parent", storage_.MakeReference(&node));
            LeadKidsHere(*kid);
        }
        // Comes after the kids: groups inside groups dissolve from the inside out, and the Parent
        // links that `is_part` compares are set by then.
        LiftWidgets(node);
    }

    /// Groups without a name inside a field only hold some of its widgets. Others would show the field once for each.
    void LiftWidgets(IDictionary& field)
    {
        IArray* kids = field.GetArray("Kids");
        // A name, a rectangle or fields inside make a kid more than a mere holder of widgets. One
        // whose Parent is another node isn't this field's to dissolve.
        const auto is_part = [&](const IDictionary* kid) {
            return kid && !kid->Get("T") && kid->GetArray("Kids") && !kid->Get("Rect") && !IsFieldGroup(*kid) &&
                   kid->GetDictionary("Parent") == &field;
        };
        std::vector<IObject*> lifted;
        bool has_parts = false;
        for (std::uint32_t index = 0; kids && index < kids->GetCount(); ++index) {
            IDictionary* kid = kids->GetDictionary(index);
            if (!is_part(kid)) {
                lifted.push_back(kids->GetRaw(index));
                continue;
            }
            has_parts = true;
            for (IDictionary* widget : GetWidgets(*kid)) {
                // The widgets inherited these from the group, which is about to drop out between
                // them and the field.
                TakeEntries(*kid, *widget, {"DA", "Q"});
                widget->Set("Parent", storage_.MakeReference(&field));
                lifted.push_back(storage_.MakeReference(widget));
            }
            // What describes the value moves up instead. The first group that has an entry wins:
            // with V "a" in one and "b" in the next, a field without a value gets "a".
            TakeEntries(*kid, field, {"FT", "Ff", "V", "DV", "MaxLen", "Opt"});
            kid->GetArray("Kids")->Clear();
        }
        if (!has_parts) return;
        Log::WriteLine(5, "Repair field widgets");
        kids->Clear();
        for (IObject* kid : lifted) kids->Add(kid);
    }

    // Fills gaps only: an entry that `to` has already stays as it is. The value is cloned, so that
    // the two dictionaries don't share one object.
    void TakeEntries(IDictionary& from, IDictionary& to, std::initializer_list<std::string_view> keys)
    {
        for (const std::string_view key : keys)
            if (IObject* value = to.Get(key) ? nullptr : from.GetRaw(key)) to.Set(key, value->Clone(storage_));
    }

    // Widgets that only their page knows

    void AdoptWidgets(const IDictionary& page)
    {
        const IArray* annotations = page.GetArray("Annots");
        for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index) {
            IDictionary* annotation = annotations->GetDictionary(index);
            if (!annotation || GetAnnotTypeBit(*annotation) != AnnotationType::Widget) continue;
            (void)shown_.Enter(annotation);
            if (IDictionary* top = FindLooseTop(*annotation)) Adopt(*top, *annotation);
        }
    }

    /// Some widgets name the annotation that they belong to, or their page, or the root of all pages, or whatever has
    /// got the number of their group since.
    bool CanHoldFields(const IDictionary& parent) const
    {
        // A type other than Annot needs FT or Kids to count as a group. A dictionary of type Font
        // with neither is refused, while one without a type passes if it has no rectangle.
        const std::string_view type = parent.GetNameValue("Type");
        const bool is_typed = !type.empty() && type != "Annot";
        return &parent != &form_ && !parent.GetArray("Rect") && type != "Page" && type != "Pages" &&
               (!is_typed || parent.Get("FT") || parent.Get("Kids"));
    }

    /// The outermost group of a widget when the form lacks it, else null.
    IDictionary* FindLooseTop(IDictionary& widget)
    {
        // Each node on the way up is entered in `rooted_`, so a group is returned once only. With
        // widgets W1 and W2 in a loose group G, W1 leads to G, and W2 then finds G entered and
        // gets null. Parents that form a loop end the same way, as do chains longer than the
        // limit.
        IDictionary* node = &widget;
        for (std::uint32_t step = 0; step < Limits::ParentSteps; ++step) {
            if (!rooted_.Enter(node)) return nullptr;
            IDictionary* parent = node->GetDictionary("Parent");
            if (!parent || !CanHoldFields(*parent)) return node;
            node = parent;
        }
        return nullptr;
    }

    void Adopt(IDictionary& node, IDictionary& widget)
    {
        Log::WriteLine(5, "Repair field reference");
        const std::optional<std::u16string> name = GetPartialName(node);
        // A node with a type of its own may keep a name that is taken: MendNames joins it with the
        // other field later or renames it. Without a type it gets a new name at once.
        if (!name || (!node.Get("FT") && top_names_.Contains(*name))) GiveName(node);
        if (!form_.GetArray("Fields")) {
            form_.GetOwner().GetDocProps().PlaceCollection(form_);
            form_.Set("Fields", storage_.MakeArray());
        }
        form_.GetArray("Fields")->Add(storage_.MakeReference(&node));
        // It is a top node now. A Parent that is still there was refused by CanHoldFields.
        node.Remove("Parent");
        (void)top_names_.Enter(*GetPartialName(node));
        form_.GetOwner().NoteQuietEdit(widget);
    }

    /// The same each time that the file is opened.
    void GiveName(IDictionary& node)
    {
        Log::WriteLine(5, "Repair field name");
        // Object 12 becomes "qv12". If that is taken, the running number is tried instead, "qv1"
        // and so on.
        std::u16string name = u"qv" + FromUtf8(std::to_string(node.GetObjectNumber()));
        while (top_names_.Contains(name)) name = u"qv" + FromUtf8(std::to_string(++last_number_));
        node.Set("T", storage_.MakeTextString(name));
    }

    // Fields that no page shows

    /// Values and signatures stay, wherever they are.
    bool IsLost(IDictionary& node)
    {
        // False means that the node stays, so what is too deep or met a second time is never
        // removed.
        if (depth_ == Limits::FieldDepth || !visited_.Enter(&node)) return false;
        const CDepthGuard guard(depth_, Limits::FieldDepth);
        // This comes before the kids are looked at: a field with a value also keeps the widgets
        // that no page shows.
        if (node.Get("V") || GetFieldType(node) == FieldType::Signature) return false;
        // A group goes only when pruning has just emptied it. One that had no kids from the start
        // stays, and so does a field with neither Kids nor a rectangle.
        if (IArray* kids = node.GetArray("Kids")) return Prune(*kids) && !kids->GetCount();
        return node.GetArray("Rect") && !shown_.Contains(&node);
    }

    /// True when something went.
    bool Prune(IArray& nodes)
    {
        std::vector<IObject*> kept;
        for (std::uint32_t index = 0; index < nodes.GetCount(); ++index) {
            IDictionary* node = nodes.GetDictionary(index);
            // Entries that lead to no dictionary are dropped as well, and count as something that
            // went.
            if (node && !IsLost(*node)) kept.push_back(nodes.GetRaw(index));
        }
        if (kept.size() == nodes.GetCount()) return false;
        Log::WriteLine(5, "Remove blind field");
        nodes.Clear();
        for (IObject* node : kept) nodes.Add(node);
        return true;
    }

    // Names and types

    void MendNames(IArray& nodes)
    {
        if (depth_ == Limits::FieldDepth) return;
        const CDepthGuard guard(depth_, Limits::FieldDepth);
        // Made anew for each list, since names have to differ only among the nodes of one list.
        std::unordered_map<std::u16string, IDictionary*> names;
        for (std::uint32_t index = 0; index < nodes.GetCount();) {
            IDictionary* node = nodes.GetDictionary(index);
            // After a join the next node has moved to this index, so it must not advance.
            if (!node || !visited_.Enter(node) || !JoinOrRename(*node, names, nodes)) ++index;
        }
    }

    /// True when the node is gone from its list.
    bool JoinOrRename(IDictionary& node, std::unordered_map<std::u16string, IDictionary*>& names, IArray& nodes)
    {
        const std::optional<std::u16string> name = GetPartialName(node);
        if (name && !names.try_emplace(*name, &node).second) {
            // Each duplicate costs the length of its list. In one of 10,000 entries, a budget of
            // 50,000,000 lasts for 5,000 duplicates; later ones keep their name and are not looked
            // into.
            if (!merge_steps_.TryTake(nodes.GetCount())) return false;
            IDictionary*& first = names[*name];
            if (CanMergeFields(*first, node)) {
                // Splitting may yield another dictionary for the field. `first` refers to the
                // map's entry, so a third node of this name joins the right one.
                first = &SeparateFieldFromWidget(*first);
                MergeFields(*first, node);
                return true;
            }
            Rename(node, names);
        }
        if (IsFieldGroup(node))
            MendNames(*node.GetArray("Kids"));
        else
            GiveType(node);
        return false;
    }

    void Rename(IDictionary& node, std::unordered_map<std::u16string, IDictionary*>& names)
    {
        Log::WriteLine(5, "Repair field name");
        std::u16string name;
        // Trying a name also claims it in the map. If "#1" is in there already, "#2" is next; a
        // later node that brings its own "#2" is then the duplicate.
        do name = u"#" + FromUtf8(std::to_string(++last_number_));
        while (!names.try_emplace(name, &node).second);
        node.Set("T", storage_.MakeTextString(name));
    }

    // Only for nodes with widgets and no type, not even an inherited one. They become push
    // buttons, which hold no value; flags of their own are replaced.
    void GiveType(IDictionary& node)
    {
        if (GetInherited<IName>(&node, "FT") || !GetWidgetCount(node)) return;
        Log::WriteLine(5, "Repair field type");
        node.Set("FT", storage_.MakeName("Btn"));
        node.Set("Ff", storage_.MakeNumber(FieldFlag::PushButton));
    }

    IDictionary& form_;
    CObjectStorage& storage_;
    /// What is in the form, or leads there.
    CVisitedSet<const IDictionary*> rooted_;
    // Names in the form's list, which Adopt extends so that the next widget sees them.
    CVisitedSet<std::u16string> top_names_;
    // `shown_` has to be filled from all pages before anything is pruned. `visited_` serves one
    // walk after another and is emptied between them.
    CVisitedSet<const IDictionary*> shown_, visited_;
    CStepBudget merge_steps_{Limits::MergeSteps};
    std::uint32_t depth_ = 0;
    // Shared by GiveName and Rename and never set back, so no number is tried twice in one run.
    std::uint32_t last_number_ = 0;
};

} // namespace

void RepairForm(IDictionary& form)
{
    // Has to exist before the first change and outlive the run, for the edits to count as quiet.
    const CQuietEdits quiet(form.GetOwner());
    CFormRepair(form).Run();
}

} // namespace QV::PDF
