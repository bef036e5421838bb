/*
 * Finds, adds and removes the answers to annotations of one page, and keeps reviewers' states,
 * which are stored as hidden answers. `CThreads` reads the page's "Annots" once into maps from
 * question to answers, and reads them again when the change number of the factory has moved.
 * `CReplies` asks these maps for every search. When it adds an answer or alters a state itself, it
 * updates the maps and takes over the new change number, so that a long run of such calls doesn't
 * read the whole page each time.
 */
#include "pdf/annots/marks/Replies.h"

#include "base/Guards.h"
#include "base/Unicode.h"
#include "pdf/content/Page.h"
#include "pdf/content/annotations/AnnotInfo.h"
#include "pdf/content/annotations/AnnotPages.h"
#include "pdf/content/annotations/AnnotRemoval.h"
#include "pdf/content/annotations/Annotation.h"
#include "pdf/content/annotations/AnnotsEx.h"
#include "pdf/core/objects/ValueConversions.h"
#include "platform/text/DateText.h"

#include <unordered_map>

namespace QV::PDF {

namespace {

/// Who answers whom on a page. Pages have thousands of comments, and hosts ask one by one.
class CThreads {
public:
    struct SAnswer {
        IDictionary* annotation;
        /// Among all of the page.
        std::uint32_t position;
    };

    /// The answers to one annotation, in the order of the page.
    const std::vector<SAnswer>& GetAnswers(IDictionary& page, const IDictionary& annotation)
    {
        // What is returned is a reference, so a question without answers needs an empty list that
        // outlives the call. Other results point into `answers_` and last only until the next
        // rebuild or `Add`.
        static const std::vector<SAnswer> none;
        Update(page);
        const auto found = answers_.find(&annotation);
        return found == answers_.end() ? none : found->second;
    }
    /// Its place among those that answer the same.
    std::optional<std::size_t> Find(const IDictionary& answer) const
    {
        // Doesn't bring the maps up to date; call `GetAnswers` for the page first, as `GetReply`
        // does.
        const auto found = places_.find(&answer);
        return found == places_.end() ? std::nullopt : std::optional(found->second);
    }

    /// All that belong to the thread of an annotation and pass the test, in the order of the page. Answers to those
    /// that don't pass are left out as well.
    template<class Test>
    std::vector<IDictionary*> Collect(IDictionary& page, const IDictionary& annotation, Test test)
    {
        // Walks the thread with a stack, which loses the page's order. Say 1 and 3 answer the
        // question and 2 answers 1: the walk finds 1, 3, 2, and sorting by position gives 1, 2, 3.
        // The starting annotation counts as visited, so a circle of answers ends and never returns
        // it.
        std::vector<SAnswer> thread;
        CVisitedSet<const IDictionary*> visited;
        std::vector<const IDictionary*> pending{&annotation};
        (void)visited.Enter(&annotation);
        while (!pending.empty()) {
            const IDictionary& next = *pending.back();
            pending.pop_back();
            for (const SAnswer& answer : GetAnswers(page, next)) {
                if (!test(*answer.annotation) || !visited.Enter(answer.annotation)) continue;
                thread.push_back(answer);
                pending.push_back(answer.annotation);
            }
        }
        std::sort(thread.begin(), thread.end(), [](const auto& a, const auto& b) { return a.position < b.position; });
        std::vector<IDictionary*> annotations;
        for (const SAnswer& answer : thread) annotations.push_back(answer.annotation);
        return annotations;
    }

    /// Hosts mark thousands of annotations one by one: whoever changes the threads brings them up to date when they
    /// were so before.
    bool IsUpToDate(IDictionary& page) const { return is_read_ && change_ == GetChange(page); }
    /// After a change that moved no answer.
    void Keep(IDictionary& page) { change_ = GetChange(page); }
    void Add(const IDictionary& question, const SAnswer& answer)
    {
        // The size before the new answer is appended is its index: 0 for the first, 1 for the
        // next.
        std::vector<SAnswer>& answers = answers_[&question];
        places_.try_emplace(answer.annotation, answers.size());
        answers.push_back(answer);
    }

private:
    static std::uint64_t GetChange(IDictionary& page) { return page.GetFactory().GetLifeMark().GetChangeNumber(); }

    void Update(IDictionary& page)
    {
        if (IsUpToDate(page)) return;
        is_read_ = true;
        Keep(page);
        answers_.clear();
        places_.clear();
        // The index counts all entries, also those that answer nothing, so positions compare
        // across questions. A missing list, entries that are no dictionaries and annotations
        // without "IRT" add nothing.
        const IArray* list = page.GetArray("Annots");
        for (std::uint32_t index = 0; list && index < list->GetCount(); ++index) {
            IDictionary* annotation = list->GetDictionary(index);
            const IDictionary* question = annotation ? annotation->GetDictionary("IRT") : nullptr;
            if (question) Add(*question, {annotation, index});
        }
    }

    std::unordered_map<const IDictionary*, std::vector<SAnswer>> answers_;
    std::unordered_map<const IDictionary*, std::size_t> places_;
    bool is_read_ = false;
    std::uint64_t change_ = 0;
};

// `FindState` relies on this test: it reads "StateModel" of whatever passed without a check for
// null.
bool IsState(const IDictionary& annotation)
{
    return annotation.GetString("StateModel");
}

// Only views: the strings have to outlive the call that stores them.
struct SState {
    std::u16string_view user;
    std::string_view model, state;
};

constexpr std::string_view ReviewModel = "Review", MarkedModel = "Marked";
// Indexed by the value of `ReviewState`, so the order must match that enum: `Rejected` is 2 and
// stands at index 2.
constexpr std::string_view ReviewStates[] = {"None", "Accepted", "Rejected", "Cancelled", "Completed"};

class CReplies final : public CRefCounter<IReplies> {
public:
    explicit CReplies(IPageEx& page) : page_(&page) {}

    ISmartPtr<IAnnot> GetReply(const IAnnot& annotation, const IAnnot* previous) override
    {
        const IDictionary& question = GetOwn(annotation);
        const std::vector<CThreads::SAnswer>& answers = threads_.GetAnswers(GetPage(), question);
        std::size_t index = 0;
        if (previous) {
            const IDictionary& last = GetOwn(*previous);
            // The place is an index among the answers to whatever `previous` answers, which may be
            // another question. Hence the comparison with the entry found at that index: index 1
            // elsewhere would otherwise pass for index 1 here.
            const std::optional<std::size_t> place = threads_.Find(last);
            if (!place || *place >= answers.size() || answers[*place].annotation != &last)
                ThrowError(Error::InvalidParam);
            index = *place + 1;
        }
        // States are passed over. With a reply, a state and a reply, the call after the first
        // reply starts at 1 and returns the one at 2.
        for (; index < answers.size(); ++index)
            if (!IsState(*answers[index].annotation)) return GetObjectOf(*answers[index].annotation);
        return nullptr;
    }

    ISmartPtr<IAnnot> AddReply(IAnnot& annotation) override
    {
        IDictionary& question = GetOwn(annotation);
        if (!(GetAnnotTypeBit(question) & (AnnotationType::Markup | AnnotationType::Reply)))
            ThrowError(Error::InvalidParam);
        return GetObjectOf(AddAnswer(question));
    }

    void RemoveReply(IAnnot& reply) override { RemoveAnnotations(GetPage(), {&GetOwn(reply)}); }

    void RemoveReplies(IAnnot& annotation) override
    {
        IDictionary& question = GetOwn(annotation);
        // Files answer in circles, and what is asked about has to stay.
        CVisitedSet<const IDictionary*> questions;
        // Gathers the annotation and everything above it, and stops at the top or at the first
        // repetition. If A answers B and B answers A, removing the replies to A finds both here,
        // so B stays although it is an answer to A.
        for (const IDictionary* above = &question; above && questions.Enter(above);)
            above = above->GetDictionary("IRT");
        // Gathered first and removed in one call, since removal changes the page that the list of
        // answers was read from.
        AnnotSet removed;
        for (const CThreads::SAnswer& answer : threads_.GetAnswers(GetPage(), question))
            if (answer.annotation->GetNameValue("RT") != "Group" && !questions.Contains(answer.annotation))
                removed.insert(answer.annotation);
        if (!removed.empty()) RemoveAnnotations(GetPage(), std::move(removed));
    }

    bool IsMarked(const IAnnot& annotation, std::u16string_view user) override
    {
        // No state at all counts as not marked.
        const IDictionary* state = FindState(annotation, user, MarkedModel);
        return state && GetState(*state) == u"Marked";
    }

    void SetMarked(const IAnnot& annotation, std::u16string_view user, bool marked) override
    {
        if (marked == IsMarked(annotation, user)) return;
        // An existing mark is rewritten in place, so unlike reviews it gathers no history.
        // `FindState` has just brought the threads up to date and no "IRT" changes, which is why
        // `Keep` is enough.
        if (IDictionary* state = FindState(annotation, user, MarkedModel)) {
            state->Set("State", state->GetFactory().MakeString(marked ? "Marked" : "Unmarked"));
            threads_.Keep(GetPage());
        } else {
            // Reached only when marking: without a state `IsMarked` is false, so a wish to unmark
            // has already returned above.
            AddState(annotation, {user, MarkedModel, "Marked"});
        }
    }

    ReviewState GetReviewState(const IAnnot& annotation, std::u16string_view user) override
    {
        const IDictionary* annotation_state = FindState(annotation, user, ReviewModel);
        const std::u16string state = annotation_state ? GetState(*annotation_state) : std::u16string();
        // Goes by the first letters, so spellings such as "Canceled" work too: "Ca" gives
        // `Cancelled`, and a "C" with another letter behind it gives `Completed`. An empty text, a
        // lone "C" and anything else mean `None`.
        if (state.starts_with(u'A')) return ReviewState::Accepted;
        if (state.starts_with(u'R')) return ReviewState::Rejected;
        if (state.size() < 2 || state[0] != u'C') return ReviewState::None;
        return state[1] == u'a' ? ReviewState::Cancelled : ReviewState::Completed;
    }

    void SetReviewState(const IAnnot& annotation, std::u16string_view user, ReviewState state) override
    {
        const auto index = std::size_t(state);
        // A value outside the table, such as 7, is stored as "None".
        AddState(annotation, {user, ReviewModel, ReviewStates[index < std::size(ReviewStates) ? index : 0]});
    }

    std::optional<std::u16string> GetNextAuthor(const IAnnot& annotation,
                                                std::optional<std::u16string_view> previous) override
    {
        // Authors come in the order in which they first appear, states included; answers without
        // "T" are skipped. With Ann, Bob, Ann, Cid and `previous` Ann, the first Ann sets
        // `is_next` and Bob is returned. After Cid, or for a name that isn't there, the loop runs
        // out.
        CVisitedSet<std::u16string> authors;
        bool is_next = !previous || previous->empty();
        for (const IDictionary* answer :
             threads_.Collect(GetPage(), GetOwn(annotation), [](const IDictionary&) { return true; })) {
            const IString* text = answer->GetString("T");
            std::u16string author = text ? text->GetText() : std::u16string();
            if (!text || !authors.Enter(author)) continue;
            if (is_next) return author;
            is_next = author == previous;
        }
        return {};
    }

private:
    IDictionary& GetPage() const { return page_->GetDictionary(); }
    /// Of an annotation on this page.
    IDictionary& GetOwn(const IAnnot& annotation) const
    {
        // Each public method sends its annotations through here, so one of another page is refused
        // before anything is changed.
        IDictionary& dictionary = GetDictionaryOf(annotation, GetPage());
        if (FindAnnotationPage(dictionary) != &GetPage()) ThrowError(Error::InvalidParam);
        return dictionary;
    }
    static ISmartPtr<IAnnot> GetObjectOf(IDictionary& annotation)
    {
        return QueryInterface<IAnnot>(CreateAnnot(annotation));
    }
    static std::u16string GetState(const IDictionary& annotation)
    {
        const IString* state = annotation.GetString("State");
        return state ? state->GetText() : std::u16string();
    }

    /// States may follow each other as answers.
    IDictionary* FindState(const IAnnot& annotation, std::u16string_view user, std::string_view model)
    {
        if (user.empty()) ThrowError(Error::InvalidParam);
        // The test also ends the walk at ordinary replies, so a state given to a reply isn't taken
        // for one of this annotation.
        const std::vector<IDictionary*> states = threads_.Collect(GetPage(), GetOwn(annotation), IsState);
        const std::string bytes = ToUtf8(user);
        const std::u16string model_name = FromUtf8(model);
        // Names stand there as text, or as plain bytes from other programs.
        const auto is_wanted = [&](const IDictionary* state) {
            const IString* author = state->GetString("T");
            return author && state->GetString("StateModel")->GetText() == model_name &&
                   (author->GetText() == user || author->GetBytes() == bytes);
        };
        // Searched from the end, because new states are appended to the page: with "Accepted" at 4
        // and "Rejected" at 9 by the same user, "Rejected" counts.
        const auto found = std::find_if(states.rbegin(), states.rend(), is_wanted);
        return found == states.rend() ? nullptr : *found;
    }

    void AddState(const IAnnot& annotation, const SState& state)
    {
        if (state.user.empty()) ThrowError(Error::InvalidParam);
        AddAnswer(GetOwn(annotation), &state);
    }

    IDictionary& AddAnswer(IDictionary& question, const SState* state = nullptr)
    {
        // Has to be asked before anything is made or set, as the changes below can move the number
        // it compares.
        const bool is_up_to_date = threads_.IsUpToDate(GetPage());
        CObjectStorage& storage = question.GetFactory();
        IDictionary& answer = *storage.MakeDictionary();
        answer.Set("IRT", storage.MakeReference(&question));
        answer.Set("Type", storage.MakeName("Annot"));
        answer.Set("Subtype", storage.MakeName("Text"));
        answer.Set("Name", storage.MakeName("Comment"));
        constexpr std::int32_t flags = AnnotFlag::Print | AnnotFlag::NoZoom | AnnotFlag::NoRotate;
        // States are hidden, so they don't show up as notes of their own.
        answer.Set("F", storage.MakeNumber(state ? flags | AnnotFlag::Hidden : flags));
        answer.Set("Rect", RectToArray(storage, {}));
        answer.Set("M", storage.MakeString(FormatCurrentDateTime()));
        if (state) {
            answer.Set("T", storage.MakeTextString(state->user));
            answer.Set("State", storage.MakeString(state->state));
            answer.Set("StateModel", storage.MakeString(state->model));
        }
        CAnnotsEx annotations(GetPage());
        // The count before insertion is the index of the new last entry: with five annotations,
        // the answer gets 5.
        const std::uint32_t position = annotations.GetCount();
        annotations.InsertDictionary(answer, position, true);
        // Threads that were stale before are left so; the next question reads them anew and finds
        // this answer in the list.
        if (is_up_to_date) {
            threads_.Add(question, {&answer, position});
            threads_.Keep(GetPage());
        }
        return answer;
    }

    ISmartPtr<IPageEx> page_;
    CThreads threads_;
};

} // namespace

// Each call makes a new object with threads of its own, which are read at the first question. It
// holds a reference to the page.
ISmartPtr<IReplies> CPage::GetReplies()
{
    return MakeRef<CReplies>(*this);
}

} // namespace QV::PDF
