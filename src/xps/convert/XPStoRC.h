// Turns markup into objects that can be edited.
#pragma once

#include "graphics/text/GlyphsMeasure.h"
#include "xps/convert/PaintToObjects.h"
#include "xps/markup/Geometries.h"
#include "xps/pages/ContentRenderer.h"
#include "xps/pages/ContentWalker.h"

namespace QV::Content {
class CRichText;
class CTextStyle;
} // namespace QV::Content

namespace QV::XPS {

/// Canvases become groups, where they hold more than one object, paths areas and lines or pictures, runs of glyphs
/// texts. What is there for a link or a name alone becomes nothing: pages keep their links and names by themselves.
class CXPStoRC final : private CContentWalker {
public:
    /// Nothing shows outside of `area`. See `CContentWalker` for the others.
    CXPStoRC(SObjectReading& reading, const CResourceStack& scope, SMarkup content, bool is_element,
             const qv_rect& area);

    /// The content is being made: see `IRichContentProvider::ConvertContent`.
    void Convert(Content::CRichContent& target);

private:
    using CBaseObject = Content::CBaseObject;
    using Look = CBaseObject::Look;

    struct SPlacedObject {
        CBaseObject* object;
        /// To the content.
        qv_matrix matrix;
        Look look;
    };
    /// A mask of more than one colour.
    struct SMask {
        SBrush brush;
        /// Of what it masks, in the units of that element.
        qv_rect bounds;
    };
    /// An open canvas.
    struct CRCImportState {
        qv_matrix matrix{};
        Look look{};
        std::optional<SMask> mask{};
        std::vector<SPlacedObject> objects{};
    };
    /// What elements of all kinds have.
    struct SElement {
        SMarkup markup;
        /// Of all that it paints.
        qv_rect bounds;
        SGeometry clip;
        std::optional<SMask> mask;
        /// Its own, and that of a mask of one colour.
        double opacity = 1;
    };

    bool OnGlyphs(SMarkup element) override;
    bool OnPath(SMarkup element) override;
    void OnCanvas(SMarkup canvas) override;
    void OnCanvasEnd() override;

    SElement ReadElement(SMarkup markup, const qv_rect& bounds) const;
    /// `space` leads from the element to where clip and mask of its object count.
    Look MakeLook(const SElement& element, const qv_matrix& space = {});
    /// `matrix` leads from the masked element to the content. The first `canvases` lie around it.
    CBaseObject* MakeMask(const SMask& mask, const qv_matrix& matrix, const qv_matrix& space, std::size_t canvases);
    template<class Object>
    Object& MakeObject()
    {
        return *target_->GetHeap().New<Object>(target_->GetCollection());
    }
    /// `matrix` leads from the object to the element.
    void Add(CBaseObject& object, const qv_matrix& matrix, const Look& look)
    {
        states_.back().objects.push_back({&object, matrix * GetTransform(), look});
    }
    bool Absorb(const CRCImportState& canvas);
    void Place(Content::CRichCollection& list, const CRCImportState& state) const;

    /// Pictures and visuals that a path shows once. False when they have to be painted as brushes.
    bool AddTile(const SElement& element, const SBrush& fill, const Drawing::Geometry& area);
    void AddVector(const SElement& element, const SGeometry& shape, const SBrush* fill, const SBrush* stroke,
                   const SPen& pen);
    void AddOutline(const SElement& element, const CRunReader::SPlacedRun& placed, const SBrush& fill);
    void AddRuns(Content::CRichText& text, Content::CTextStyle& style, SMarkup element,
                 const CRunReader::SPlacedRun& placed, const std::vector<Graphics::GlyphItem>& items);

    SObjectReading& reading_;
    Content::CRichContent* target_ = nullptr;
    std::optional<CPaintToObjects> paints_;
    ISmartPtr<CRunReader> runs_;
    qv_rect area_;
    std::vector<CRCImportState> states_{{}};
};

} // namespace QV::XPS
