// Goes through one content stream and writes what is to be left of it.
#pragma once

#include "pdf/content/interpreter/ContentWalker.h"
#include "pdf/content/operators/ContentResources.h"

#include <functional>
#include <set>

namespace QV::PDF::Content {

/// The base of tools that take something out of content or put something else there. Paths stay complete: the operators
/// that make one go with the one that paints it. Text behind removed text stays where it was.
///
/// Forms are not entered. What they need of the resources stays there.
class CContentRewriter : protected IContentReceiver {
public:
    virtual ~CContentRewriter() = default;

    /// False when the content is as it was. Nobody else may walk it meanwhile.
    bool Run();
    /// Leaves the content alone and answers what is to take its place, which uses the old operators: the content must
    /// outlive it. Null when nothing changes.
    ISmartPtr<CContentStream> Rewrite();

protected:
    /// `owner` has the resources, or borrows those given; `matrix` leads from the content to the page.
    CContentRewriter(const ISmartPtr<CContentStream>& content, IDictionary& owner, IDictionary* resources,
                     const qv_matrix& matrix = {});

    /// What is to stand in the place of an operator: itself, another one, or null. Whatever has to stand in front of
    /// that is written to `GetOutput`. The walker has run the operator already. Of paths, only the operators that paint
    /// are asked for.
    virtual IOperator* Replace(IOperator& op) = 0;

    /// For `Replace`, to take out an operator that may show text: this leaves as much room as the text has taken.
    IOperator* Remove(IOperator& op);
    /// For text that makes a clip: whether some of it went, or stays.
    void NoteClip(bool is_removed) { (is_removed ? has_cut_clip_ : has_whole_clip_) = true; }
    /// For `Replace`, to keep an `ET`: where no letter of a clip is left, nothing shows, and not everything.
    IOperator* EndText(IOperator& op);
    /// What the quote operators do before they show their text; nothing for others.
    void AddLineMove(const IOperator& op);

    bool BeginForm(IStreamObject&) override { return false; }

    IDictionary& GetOwner() const { return owner_; }
    IDOMService& GetService() const { return owner_.GetOwner(); }
    IDictionary* GetResources() const { return resources_; }
    CContentWalker& GetWalker() { return walker_; }
    const GraphicsState& GetState() const { return walker_.GetState(); }
    /// In which the operator at hand shows its text.
    const TextState& GetText() const { return text_; }
    /// The operators behind the one at hand.
    std::span<IOperator* const> GetRest() const { return rest_; }
    CContentStream& GetOutput() { return *output_; }
    /// Where new operators have to live.
    OS::CClusterHeap& GetHeap() { return output_->GetHeap(); }

private:
    /// What content draws with, by name.
    using ResourceNames = std::set<std::pair<Resource, std::string>>;

    void Take(IOperator& op);
    void TakePath();
    void NoteText(const IOperator& op);
    static void NoteResources(const IOperator& op, ResourceNames& names);
    void RemoveUnusedResources();

    IDictionary& owner_;
    ISmartPtr<CContentStream> content_;
    ISmartPtr<CContentStream> output_ = MakeRef<CContentStream>();
    IDictionary* resources_;
    CContentWalker walker_;
    std::span<IOperator* const> rest_;
    TextState text_;
    /// They wait until it is known what becomes of the path.
    std::vector<IOperator*> path_;
    bool has_changed_ = false;
    // Of the text object at hand.
    bool has_cut_clip_ = false, has_whole_clip_ = false;
    ResourceNames removed_;
};

/// Lets `rewrite` change the content of a form, which may borrow these resources, and writes it if the answer is true.
/// False for one whose content can't be read to its end, and so not be written either.
bool RewriteForm(IStreamObject& form, IDictionary* resources,
                 const std::function<bool(const ISmartPtr<CContentStream>& content, IDictionary* resources)>& rewrite);

/// Makes an object known to content by a name. A form without resources gets its own first, with those that it borrows.
std::string AddResource(IDictionary& owner, IDictionary* borrowed, Resource category, IObject& object);

/// Whether something that is drawn with these resources has none of its own, and may use them unseen. `is_known` tells
/// of forms, cells and fonts that the caller has seen to.
bool AreResourcesBorrowed(IDictionary& resources, const std::function<bool(IDictionary& drawn)>& is_known = {});

} // namespace QV::PDF::Content
