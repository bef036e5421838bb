// The annotations of a page as a list.
#pragma once

#include "base/Geometry.h"
#include "pdf/core/AnnotationTypes.h"
#include "pdf/core/objects/OwnParts.h"

#include <string_view>

namespace QV::PDF {

/// Stands for the page's "Annots" array, which it reads anew at each call: make one wherever it is needed. An
/// annotation is its dictionary. The first one lies lowest on the page, the last one on top; to insert "before" one is
/// to put it just below, and without such a neighbour it goes on top.
///
/// Codes: 0x4007 for annotations of other pages or documents and for kinds that an operation refuses; 0x4003 for an
/// index that isn't there, 0x4005 for an entry that is no annotation. What fails has changed nothing.
class CAnnotsEx {
public:
    explicit CAnnotsEx(IDictionary& page) : page_(page) {}

    /// Null for a page that never had any.
    IArray* GetArray() const { return page_.GetArray("Annots"); }
    std::uint32_t GetCount() const { return GetArray() ? GetArray()->GetCount() : 0; }
    IDictionary& GetItem(std::uint32_t index) const;
    /// -1 when it isn't here.
    std::int32_t IndexOf(const IDictionary& annotation) const;
    bool HasName(std::u16string_view name) const;
    /// The topmost one of these kinds under a point of the page, or the next one below `after`; null when there is
    /// none. Whether it is hidden is not asked.
    IDictionary* HitTest(const qv_point& point, std::uint32_t mask, const IDictionary* after = nullptr) const;

    /// Without a rectangle or an appearance yet. Windows, widgets and replies are made by other ways.
    IDictionary& CreateItem(std::uint32_t type, const IDictionary* before = nullptr);
    /// Puts an annotation here that stands on no page.
    void InsertItem(IDictionary& annotation, const IDictionary* before = nullptr);
    void MoveItem(IDictionary& annotation, const IDictionary* before = nullptr);
    /// Its window and the answers to it go as well, and a field that loses its last widget leaves the form.
    void RemoveItem(IDictionary& annotation);
    void RemoveItems(std::uint32_t mask);
    /// A copy of one from any page of the document, as far from the upper left corner as there, and with a window of
    /// its own if that has one.
    IDictionary& CopyItem(IDictionary& source, const IDictionary* before = nullptr);
    /// Gives it a new window for its text, or only takes the old one away.
    void ResetPopup(IDictionary& annotation, bool remove_only = false);

    /// `set_page` notes in the annotation where it stands.
    void InsertDictionary(IDictionary& annotation, std::uint32_t index, bool set_page);
    /// Gives the copy of an annotation its "Rect" on this page.
    void PlaceCopy(IDictionary& copy, IDictionary& source) const;

private:
    /// To be changed: pages that were copied by other programs may share it. It must be there.
    IArray& GetOwnArray() const { return *GetOwn<IArray>(page_, "Annots"); }
    std::uint32_t GetPosition(const IDictionary* before) const;
    std::uint32_t GetIndex(const IDictionary& annotation) const;
    std::int32_t FindNearLast(const IDictionary& annotation) const;
    void RemoveEntry(const IDictionary* annotation);

    IDictionary& page_;
};

} // namespace QV::PDF
