// Takes everything in an area out of a page, for good.
#pragma once

#include "base/Guards.h"
#include "pdf/content/Limits.h"
#include "pdf/content/operators/ContentStream.h"
#include "pdf/content/redaction/PatternPictures.h"
#include "pdf/core/objects/ObjectStorage.h"
#include "platform/graphics/Region.h"
#include "system/drawing/Geometry.h"

#include <algorithm>
#include <array>
#include <functional>
#include <map>
#include <set>
#include <unordered_set>

namespace QV::PDF::Content {

/// First everything is examined, then `Erase` changes the document: what fails before has changed nothing.
///
/// Letters go when the area meets the middle of them, paths are cut along its edge, and pictures lose their pixels
/// there. Forms and pictures that other pages draw as well stay as they are there. What lies in the area as a whole is
/// no longer drawn, and doesn't leave the document unless something else there shows it. Texts that stand for removed
/// content, such as "ActualText", go as well. Masks and the cells of patterns are content like forms; shadings stay.
class CAreaEraser {
public:
    /// In the space of the page.
    CAreaEraser(IDOMService& service, const qv_quad_list& area);
    /// All around a box that looks as before: letters, pixels and lines that show in part stay whole.
    CAreaEraser(IDOMService& service, const qv_rect& visible_box);

    /// The content of the page comes first. `owner` has the resources, or borrows those given; `matrix` leads to the
    /// page. Code 0x4005 for content that can't be read to its end.
    void Examine(IDictionary& owner, const ISmartPtr<CContentStream>& content, IDictionary* resources,
                 const qv_matrix& matrix);
    /// So many times something was found in the area.
    std::uint32_t CountFindings() const { return findings_; }
    /// Everything that was examined belongs to this page. False when nothing lay in the area.
    bool Erase(IDictionary& page);

    // For those who go through content.

    const Graphics::IRegion& GetRegion() const { return *region_; }
    /// The part of it that matters to what lies in a box: pages have hundreds of marks, and many thousands of shapes.
    Drawing::GeometryPtr GetShape(const qv_rect& box) const;
    /// The same for lines of this width; `matrix` leads to the page.
    Drawing::GeometryPtr GetShapeForLines(const qv_rect& box, double width, const qv_matrix& matrix) const;
    bool IsKept(const qv_quad& letter) const
    {
        return visible_box_ && Graphics::QuadIntersectsRect(letter, *visible_box_);
    }
    /// The area as rectangles; empty when it is anything else.
    const std::vector<qv_rect>& GetRectangles() const { return rectangles_; }
    /// True when the form loses something there.
    bool ExamineForm(IStreamObject& form, IDictionary* resources, const qv_matrix& matrix);
    /// The same for one that an operator draws. Answers what it is to draw from now on: where the page shows the form
    /// in other places, too, these keep what they have. Null when it loses nothing.
    IStreamObject* ExamineDrawnForm(IStreamObject& form, IDictionary* resources, const qv_matrix& matrix);
    /// A shape that is filled with the cell of a pattern, which loses what lies in the area where the shape does.
    /// `base` leads from the content that shows it to the page.
    void AddFilled(const qv_rect& shape, bool is_cut, IStreamObject& cell, IDictionary* resources,
                   const qv_matrix& base);
    /// Whether a form is being examined now.
    bool IsEntered(const IDictionary& form) const
    {
        return std::find(entered_.begin(), entered_.end(), &form) != entered_.end();
    }
    /// Only a part of the picture lies in the area.
    void AddImage(IStreamObject& image, const qv_matrix& matrix)
    {
        images_[&image].push_back({matrix, region_});
        tagged_.insert({&image, false});
        ++findings_;
    }
    /// The same for one that an operator draws, which may draw it elsewhere too. Without a matrix the area doesn't
    /// touch it here. `owner` and `resources` as for `Examine`.
    void AddDrawing(IStreamObject& image, const IOperator& op, IDictionary& owner, IDictionary* resources,
                    const qv_matrix* matrix);
    /// No longer drawn here, where these resources are in use.
    void AddHidden(IStreamObject& object, IDictionary* resources);
    /// Marks whose content is gone, at least in part. Either may be null.
    void AddMark(IDictionary& owner, COperandDict* inline_properties, IDictionary* properties);

private:
    struct Work {
        ISmartPtr<CContentStream> content;
        /// Earlier states, which hold the operators that are still in use.
        std::vector<ISmartPtr<CContentStream>> earlier;
        bool has_changed = false;
        std::set<std::int32_t> marks;
    };

    /// Where a picture is drawn, and what it is to lose there.
    struct SPlace {
        qv_matrix matrix;
        Graphics::RegionPtr region;
    };
    /// An operator that draws a picture, and where that is to lose pixels.
    struct SDrawn {
        IDictionary* owner;
        IDictionary* resources;
        std::vector<SPlace> places;
    };
    using Drawings = std::map<const IOperator*, SDrawn>;

    /// Leaves in `drawings_` what needs a picture of its own, since another place shows the same one.
    void SortDrawings();
    Graphics::RegionPtr FindHidden(const IStreamObject& image, const SPlace& place,
                                   const std::vector<qv_rect>& shown_parts) const;
    void GiveOwnPictures(const std::function<IDictionary&(IDictionary&)>& get_own);
    std::unordered_set<IStreamObject*> ListChanged() const;
    void WriteContent(IDictionary& owner, const Work& work);
    /// The area without a margin around the visible box, as wide as a brush.
    qv_quad_list KeepAway(const qv_size& brush, const qv_matrix& matrix) const;
    Graphics::RegionPtr GetRegionFor(IStreamObject& image, const SPlace& place) const;

    IDOMService& service_;
    Graphics::RegionPtr region_;
    std::vector<qv_rect> rectangles_;
    std::optional<qv_rect> visible_box_;
    std::map<IDictionary*, Work> works_;
    std::vector<const IDictionary*> entered_;
    /// Forms and where they are drawn. Some draw others twice, which do the same, and so on.
    using FormPlace = std::pair<const IDictionary*, std::array<double, 6>>;
    std::map<FormPlace, bool> examined_;
    /// Forms that the page shows several times, and what each place is to show instead; null for the same as before.
    std::optional<std::unordered_set<IStreamObject*>> repeated_;
    std::map<FormPlace, IStreamObject*> own_forms_;
    /// Operators in them. Beyond it, forms lose what is marked wherever they stand.
    CStepBudget own_operators_{Limits::OperatorsOfOwnForms};
    std::uint32_t open_own_forms_ = 0;
    CStepBudget forms_left_;
    std::uint32_t findings_ = 0;
    std::map<IStreamObject*, std::vector<SPlace>> images_;
    std::map<IStreamObject*, Drawings> drawings_;
    std::vector<SFilling> fillings_;
    std::unordered_set<IStreamObject*> hidden_;
    /// What may stand in the document's structure, and whether all of its content is gone.
    std::map<IStreamObject*, bool> tagged_;
    std::vector<COperandDict*> inline_marks_;
    std::unordered_set<IDictionary*> named_marks_;
};

/// Before its masks are changed for one picture alone.
void TakeOwnMasks(IStreamObject& image);
/// Makes the pixels of an image white that lie in a region, and those of its masks opaque. Where a mask is finer than
/// the picture, its pixels become clear instead. `matrix` leads from the unit square that the picture fills to the
/// region.
void WhitenImage(IStreamObject& image, const Graphics::IRegion& region, const qv_matrix& matrix);

/// Leaves the smallest thing of its kind.
void ClearObject(IStreamObject& object);

using DrawnObjects = std::unordered_set<IStreamObject*>;
/// The pictures and forms that a form draws, through patterns, masks and glyphs too, and itself. It may borrow
/// resources.
DrawnObjects FindDrawnObjects(IStreamObject& form, IDictionary* resources);
/// Forms that the content draws more than once, be it through others.
DrawnObjects FindRepeatedForms(IDictionary& page, const ISmartPtr<CContentStream>& content, IDictionary* resources);
/// From now on these leave the document only as long as something there draws them. See `IDOMService`.
void NoteErasedObjects(IDOMService& service, const DrawnObjects& objects);

} // namespace QV::PDF::Content
