// Draws the objects of a content on a target, as much at a time as the caller likes.
#pragma once

#include "content/objects/BaseObject.h"
#include "graphics/appearance/objects/ObjectText.h"
#include "graphics/pages/PageRenderer.h"

namespace QV::Content {
class CRichComposite;
class CRichRaster;
class CRichVector;
} // namespace QV::Content

namespace QV::Graphics {

/// Goes through the tree of objects and lets the painter of pages paint them, so that a page looks the same once it is
/// being edited. Forms that nobody has changed are drawn as the content that they are.
class CObjectRenderer {
public:
    /// `matrix` leads from the content to the target's units. Code 0x4008 for a content that has lost its place.
    CObjectRenderer(Drawing::Target& target, const ISmartPtr<Content::CRichContent>& content, const qv_matrix& matrix,
                    const PDFRenderOptions& options);
    ~CObjectRenderer();

    // One of these is needed first.

    /// What blends is a group of its own then, as pages are.
    void StartPage();
    /// One text of the content, where it stands. It is being edited, so letters that can't be seen are black.
    void StartText(Content::CRichText& text);
    /// At most so many operators, one for an object; 0 for all. True while something is left.
    bool RenderNextBlock(std::uint32_t operators = 0);
    std::uint32_t GetResultCode() const
    {
        return painter_.GetResultCode() | (scope_.IsCutOff() ? RenderFailure::TooMuch : 0);
    }

private:
    using GraphicsState = PDF::Content::GraphicsState;
    using CContentWalker = PDF::Content::CContentWalker;

    /// A list whose objects are being drawn.
    struct Level {
        /// Null for a single object.
        const Content::CRichCollection* objects = nullptr;
        /// What its objects begin with. The alpha of areas is the opacity of all.
        GraphicsState state;
        /// Null for a group.
        ISmartPtr<Content::CRichContent> content;
        /// With which the content began: brushes lie in its space.
        std::shared_ptr<const GraphicsState> around;
        std::uint32_t next = 0;
    };
    /// What the painter gets back when an object is done, unless that goes on in a level of its own.
    class CObjectState;

    /// For a mask or a cell of another one.
    CObjectRenderer(Drawing::Target& target, const CObjectRenderer& outer,
                    const ISmartPtr<Content::CRichContent>& content, const qv_matrix& matrix,
                    const PDFRenderOptions& options);

    void Start(const GraphicsState& initial);
    /// An object by itself, in the space of what it is a part of.
    void Start(Content::CBaseObject& object, const GraphicsState& initial);
    /// False once everything is done.
    bool DrawNext(std::uint32_t operators);
    void DrawObject(Content::CBaseObject& object);
    /// True when the painter's state lasts until a level, or a form, ends.
    bool Paint(Content::CBaseObject& object);
    void EndLevel();
    void EndPage();
    void CoverMissedAreas();

    /// The state of an object, from that of the list in which it is.
    void EnterState(const Content::CBaseObject& object);
    void ApplyLook(const Content::CBaseObject& object);
    void SetMask(Content::CBaseObject& mask);
    bool IsOutside(Content::CBaseObject& object) const;
    bool IsOnHiddenLayer(const Content::CMarkInfo* mark) const;

    void PaintVector(Content::CRichVector& vector);
    void PaintRaster(Content::CRichRaster& raster);
    bool BeginComposite(Content::CRichComposite& composite);
    /// Something that it shows differs from its form.
    bool IsChanged(const Content::CRichComposite& composite);
    /// It is being drawn, here or by those who wait for this drawing.
    bool IsEntered(const Content::CRichContent& content) const;

    DrawContent MakeCellDrawing(const ISmartPtr<Content::CRichContent>& cell, const GraphicsState& initial);
    CPaintBrushes::DrawMask MakeMaskDrawing(Content::CBaseObject& mask);
    template<class Begin>
    void DrawInner(Drawing::Target& target, const ISmartPtr<Content::CRichContent>& content, const qv_matrix& matrix,
                   std::uint32_t flags, Begin begin);

    ISmartPtr<Content::CRichContent> content_;
    std::shared_ptr<PDF::IDOMService> kept_;
    PDF::IDOMService& service_;
    const CObjectRenderer* outer_ = nullptr;
    CContentPainter painter_;
    CObjectPaints paints_;
    /// Stands for the contents that are being drawn as objects: forms inside find names there, and take from its steps.
    PDF::Content::IContentReceiver nobody_;
    CContentWalker scope_;
    /// Has what masks without a dictionary are known by.
    std::optional<PDF::CObjectStorage> keys_;
    std::optional<Drawing::LayerGuard> page_layer_;
    bool is_page_ = false;
    bool shows_all_text_ = false;

    std::vector<Level> levels_;
    /// Of the object that is being drawn. Its colours stay for the next one in the same list.
    GraphicsState state_;
    std::size_t state_level_ = 0;
    const Content::CBaseBrush* last_fill_ = nullptr;
    const Content::CBaseBrush* last_stroke_ = nullptr;
    /// The form that is being drawn as content.
    std::optional<CPageRenderer> form_;
    std::unordered_map<const Content::CRichContent*, bool> changed_;
    /// Masks that draw themselves, and the dictionaries by which the painter knows them.
    std::unordered_map<const Content::CBaseObject*, PDF::IDictionary*> mask_keys_;
    /// Some of the content lies outside of what shows.
    bool is_clipped_ = false;
};

} // namespace QV::Graphics
