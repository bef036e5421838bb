/*
 * Finds the ready-made appearance for an icon number and parses it into the document's object
 * storage. The number leads to a path, the path to a stream in the main pack or in a language
 * pack, and the stream to an object. The outcome, failure included, is kept in a cache of the DOM
 * service, so each number is opened and parsed at most once for a service.
 */
#include "pdf/core/packs/AppearanceTemplates.h"

#include "pdf/core/DOMService.h"
#include "pdf/core/reading/StreamReader.h"
#include "platform/App.h"

namespace QV::PDF {

namespace {

// The number of the first path below. An icon's number is its position in the list plus this, so
// the order of the list is fixed: a path put in between would shift those after it.
constexpr std::int32_t FirstIcon = 2;
// The first 29 paths have the numbers 2 to 30. "Approved" stands at position 29 and so gets 31,
// which must stay equal to FirstStamp, because that decides which pack is opened.
constexpr std::u16string_view Paths[] = {u"appear/comments/Check.xo",
                                         u"appear/comments/Circle.xo",
                                         u"appear/comments/Comment.xo",
                                         u"appear/comments/Cross.xo",
                                         u"appear/comments/Help.xo",
                                         u"appear/comments/Insert.xo",
                                         u"appear/comments/Key.xo",
                                         u"appear/comments/NewParagraph.xo",
                                         u"appear/comments/Note.xo",
                                         u"appear/comments/Paragraph.xo",
                                         u"appear/comments/RightArrow.xo",
                                         u"appear/comments/RightPointer.xo",
                                         u"appear/comments/Star.xo",
                                         u"appear/comments/UpArrow.xo",
                                         u"appear/comments/UpLeftArrow.xo",
                                         u"appear/attachment/Graph.xo",
                                         u"appear/attachment/PushPin.xo",
                                         u"appear/attachment/Paperclip.xo",
                                         u"appear/attachment/Tag.xo",
                                         u"appear/sign/sign-e.xo",
                                         u"appear/sign/sign-ts.xo",
                                         u"appear/sign/sign-ct.xo",
                                         u"appear/sign/sign-vt.xo",
                                         u"appear/sign/sign-vu.xo",
                                         u"appear/sign/sign-v.xo",
                                         u"appear/sign/sign-x.xo",
                                         u"appear/sign/sign-cm.xo",
                                         u"appear/sound/Mic.xo",
                                         u"appear/sound/Speaker.xo",
                                         u"stamps/Approved.xo",
                                         u"stamps/Experimental.xo",
                                         u"stamps/NotApproved.xo",
                                         u"stamps/AsIs.xo",
                                         u"stamps/Expired.xo",
                                         u"stamps/NotForPublicRelease.xo",
                                         u"stamps/Confidential.xo",
                                         u"stamps/Final.xo",
                                         u"stamps/Sold.xo",
                                         u"stamps/Departmental.xo",
                                         u"stamps/ForComment.xo",
                                         u"stamps/TopSecret.xo",
                                         u"stamps/Draft.xo",
                                         u"stamps/ForPublicRelease.xo",
                                         u"stamps/Completed.xo",
                                         u"stamps/InformationOnly.xo",
                                         u"stamps/PreliminaryResults.xo",
                                         u"stamps/Void.xo"};

StreamPtr OpenTemplate(std::int32_t icon)
{
    const std::u16string_view path = AppearanceTemplatePath(icon);
    if (path.empty()) return nullptr;
    CApp& app = CApp::Instance();
    // Icons are the same in all languages.
    if (icon < FirstStamp) return app.OpenMainStorageStream(path);
    StreamPtr stamp;
    // The language is two letters packed into one number, the first in the higher byte.
    if (app.GetSettings().GetLanguage() == ('d' << 8 | 'e')) stamp = app.OpenStorageStream(ResourcePack::German, path);
    // English serves the other languages, and also German when its pack or the entry is missing
    // there.
    return stamp ? stamp : app.OpenStorageStream(ResourcePack::English, path);
}

/// The templates that a document has asked for; null for those that aren't there.
class CTemplates final : public CBaseMemObject {
public:
    std::map<std::int32_t, IStreamObject*> by_icon;
};

// Looks for an indirect reference in an object and what it holds. The flag is never reset, so each
// search needs a new finder.
class CReferenceFinder final : public IObjectWalker {
public:
    bool OnObject(IObject* object) override
    {
        has_found |= object->GetType() == ObjectType::Indirect;
        return !has_found;
    }
    bool has_found = false;
};

} // namespace

std::u16string_view AppearanceTemplatePath(std::int32_t icon)
{
    // Computed in 64 bits, since subtracting from the lowest 32-bit number would overflow.
    const std::int64_t index = std::int64_t(icon) - FirstIcon;
    return index >= 0 && index < std::ssize(Paths) ? Paths[index] : std::u16string_view();
}

bool HasNoReferences(IObject& object)
{
    CReferenceFinder finder;
    object.Walk(finder, 0);
    return !finder.has_found;
}

IStreamObject* IDOMService::GetAppearanceTemplate(std::int32_t icon)
{
    if (icon == 0) return nullptr;
    // Null goes into the cache before anything is opened. Whichever way the attempt fails, by a
    // missing pack, an exception while parsing or a template that is turned down, the null stays
    // and later calls return it at once.
    const auto [known, is_new] = GetCache<CTemplates>().by_icon.try_emplace(icon, nullptr);
    if (!is_new) return known->second;
    const StreamPtr source = OpenTemplate(icon);
    if (!source) return nullptr;
    IStreamObject* found = As<IStreamObject>(CStreamReader(source, GetObjectStorage()).ParseObject());
    // The iterator still holds, since a map's entries don't move. Only a stream without references
    // replaces the null.
    return known->second = found && HasNoReferences(*found) ? found : nullptr;
}

} // namespace QV::PDF
