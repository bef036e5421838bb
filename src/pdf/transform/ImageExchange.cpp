// Other pictures, or none, in the place of those that a page shows.
#include "pdf/content/Page.h"
#include "pdf/content/images/Images.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/content/interpreter/ContentRewriter.h"

#include <map>
#include <unordered_set>

namespace QV::PDF {

using namespace Content;

namespace {

/// Goes through a page and its forms. An image that is drawn several times is asked for once.
class CImageExchange {
public:
    explicit CImageExchange(IImageReplacer& replacer) : replacer_(replacer) {}

    bool Run(const ISmartPtr<CContentStream>& content, IDictionary& owner, IDictionary* resources);
    bool RunForm(IStreamObject& form, IDictionary* resources)
    {
        // Entering the form before its content is read ends the recursion when forms draw each
        // other in a circle. A form that was met before gives false, even if its first visit
        // changed it, as that visit has already reported so.
        return forms_.insert(&form).second &&
               RewriteForm(form, resources, [&](const ISmartPtr<CContentStream>& content, IDictionary* own) {
                   return Run(content, form, own);
               });
    }
    const ISmartPtr<IXOImage>& GetOther(const ISmartPtr<IXOImage>& image)
    {
        const auto [known, is_new] = others_.try_emplace(image.Get());
        // A null answer is kept as well, so a picture to be removed isn't asked for again. The
        // entry holds the image itself, so that its address, which is the key, can't pass to
        // another image meanwhile.
        if (is_new) known->second = {image, replacer_.ReplaceImage(image)};
        return known->second.other;
    }

private:
    struct Choice {
        ISmartPtr<IXOImage> image, other;
    };

    IImageReplacer& replacer_;
    std::unordered_set<const IObject*> forms_;
    std::map<const IXOImage*, Choice> others_;
};

class CImageRewriter final : public CContentRewriter {
public:
    CImageRewriter(CImageExchange& exchange, const ISmartPtr<CContentStream>& content, IDictionary& owner,
                   IDictionary* resources)
        : CContentRewriter(content, owner, resources),
          exchange_(exchange)
    {}
    bool HasChangedForms() const { return has_changed_forms_; }

private:
    void DrawImage(IStreamObject& image) override { image_ = CXOImage::FromObject(&image); }
    bool BeginForm(IStreamObject& form) override
    {
        // The form gets a rewriter of its own through the exchange. With `|=` the call is made
        // even when an earlier form has changed already.
        has_changed_forms_ |= exchange_.RunForm(form, GetResources());
        return false;
    }
    IOperator* Replace(IOperator& op) override
    {
        // `DrawImage` has to come before this for the same operator. Taking the image out at once
        // keeps it from being applied to a later operator that draws none.
        const ISmartPtr<IXOImage> image = std::exchange(image_, nullptr);
        if (!image) return &op;
        const ISmartPtr<IXOImage>& other = exchange_.GetOther(image);
        // Null drops the operator, the same image leaves it alone, and another image gets a name
        // in the resources and a new `Do`.
        if (!other) return nullptr;
        if (other == image.Get()) return &op;
        IDictionary& object = QueryInterface<IDocObject>(other.Get())->GetObject();
        const std::string name = AddResource(GetOwner(), GetResources(), Resource::XObject, object);
        // The bytes of the name go to the heap, since the local string ends with this call while
        // the operator lives on.
        return GetHeap().New<Operator_Do>(KeepBytes(GetHeap(), name));
    }

    CImageExchange& exchange_;
    ISmartPtr<IXOImage> image_;
    bool has_changed_forms_ = false;
};

bool CImageExchange::Run(const ISmartPtr<CContentStream>& content, IDictionary& owner, IDictionary* resources)
{
    CImageRewriter rewriter(*this, content, owner, resources);
    const bool has_changed = rewriter.Run();
    // Changes within forms don't mark this stream, whose own operators are as they were, but they
    // do count in the result.
    if (has_changed) content->SetModified(true);
    return has_changed || rewriter.HasChangedForms();
}

} // namespace

bool CPage::ReplaceImages(IImageReplacer& replacer)
{
    return ChangeContent([&](const ISmartPtr<CContentStream>& content) {
        return CImageExchange(replacer).Run(content, GetObject(), GetResourceDictionary());
    });
}

bool CPage::RemoveXObject(const IImageObject& image)
{
    IDictionary& removed = GetDictionaryOf(image, GetObject());
    return ChangeContent([&](const ISmartPtr<CContentStream>& content) {
        CContentResources resources(GetObject());
        const auto shows_it = [&](const IOperator* op) {
            return op->GetId() == OperatorId::Do &&
                   resources.Lookup(Resource::XObject, static_cast<const Operator_Do*>(op)->name) == &removed;
        };
        // Compared is the object behind the name, not the name, so operators that use different
        // names for the same picture all go.
        const bool has_changed = std::erase_if(content->GetOperators(), shows_it);
        if (has_changed) content->SetModified(true);
        // Forms without resources may show it, too.
        IDictionary* dictionary = resources.GetDictionary();
        const bool is_free = dictionary && !AreResourcesBorrowed(*dictionary, [&](const IDictionary& drawn) {
                                 return &drawn == &removed;
                             });
        // One object may have several names. With two, the first pass removes one, the second the
        // other, and the third gets an empty name and ends the loop. Names stay while something
        // that borrows these resources still draws the object.
        for (std::string name; is_free && !(name = resources.GetResourceName(Resource::XObject, &removed)).empty();)
            resources.RemoveResource(Resource::XObject, name);
        return has_changed;
    });
}

} // namespace QV::PDF
