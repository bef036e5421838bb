// Writes objects as page content.
#pragma once

#include "content/convert/TextWriter.h"
#include "content/objects/RichGroup.h"

#include <optional>

namespace QV::Content {

class CRichComposite;
class CRichRaster;
class CRichText;
class CRichVector;

/// State is saved and restored only around objects that need it: neighbours with the same matrix and settings share it.
class CObjectWriter {
public:
    /// `matrix` leads from the content to the surface, `area` is what that shows; see `CPaintWriter`.
    CObjectWriter(CRichContent& content, PDF::Content::CPDFGraphics& graphics, const qv_matrix& matrix,
                  const std::optional<qv_rect>& area = {});

    void SetAutoTextFate(AutoTextFate fate) { auto_text_ = fate; }
    void WriteAll();

private:
    /// What an object gets from those around it, together with its own.
    struct Place {
        qv_matrix matrix;
        double opacity = 1;
    };
    /// A state that is saved for some neighbours.
    class CShared;
    /// What is written once for all objects and their masks.
    struct Pictures {
        std::map<std::pair<const IRefObject*, bool>, PDF::IStreamObject*> bitmaps;
        /// By the picture and that of its mask.
        std::map<std::pair<const PDF::IStreamObject*, const IRefObject*>, PDF::IStreamObject*> masked;
        /// Of objects that many others may have as their mask.
        std::map<const CBaseObject*, PDF::IDictionary*> masks;
    };

    void WriteList(const CRichCollection& objects, const Place& around);
    void WriteObject(CBaseObject& object, const Place& around, CShared& shared);
    void WriteContent(CBaseObject& object, const Place& place);
    void Enter(const qv_matrix& matrix, const CRichExtState* state);
    void WriteClip(const CPath& path);
    void WriteMask(CBaseObject& mask);
    PDF::IDictionary* GetMaskDictionary(CBaseObject& mask);
    PDF::IDictionary* MakeMaskDictionary(CBaseObject& mask);
    void WriteMarkPoint(CMarkInfo& mark);
    void BeginMark(CMarkInfo& mark, const qv_matrix& matrix);

    void WriteVector(CRichVector& vector, double opacity);
    void WriteParts(const CPath& path, bool fills, bool strokes);
    void WriteText(CRichText& text, double opacity);
    void WriteRaster(CRichRaster& raster, double opacity);
    void WriteBitmap(CRichRaster& raster, CRichRaster* mask);
    /// The image object that has the mask; null as well.
    PDF::IStreamObject* GetMasked(PDF::IStreamObject& image, CRichRaster* mask);
    void WriteComposite(CRichComposite& composite, double opacity);

    CRichContent& content_;
    PDF::Content::CPDFGraphics& graphics_;
    CPaintWriter paints_;
    CTextWriter texts_;
    qv_matrix base_;
    AutoTextFate auto_text_ = AutoTextFate::StaysField;
    /// What the numbers of the content stand for exactly; the surface knows what was written.
    qv_matrix user_space_;
    std::shared_ptr<Pictures> pictures_ = std::make_shared<Pictures>();
};

/// Adds the figures of a path. False when there is nothing to paint. `has_area`: some figure may be filled.
bool WritePath(const CPath& path, PDF::Content::CPDFGraphics& graphics, bool& has_area);

} // namespace QV::Content
