// Notes that live in a viewer and not in its document, as canvas and controllers need them.
#pragma once

#include "graphics/appearance/Notes.h"
#include "viewer/Tools.h"

namespace QV::Viewer {

/// The notes as hosts make and remove them.
class IDynNotes;

/// Which notes are drawn. The one that is being edited comes last.
enum class NoteLayer : std::uint32_t { All = 0, BelowControls = 1, AboveControls = 2, Popups = 3, Edited = 4 };
/// Which notes take the pointer.
enum class NoteInput : std::uint32_t { All = 0, Icons = 1, Popups = 2 };

/// A canvas holds one. Points are pixels of the view.
class IDynNotesController {
public:
    virtual ~IDynNotesController() = default;

    virtual IDynNotes& GetNotes() = 0;
    /// There are notes, and they are to be seen.
    virtual bool IsActive() const = 0;
    virtual void Clear() = 0;
    virtual void Draw(Graphics::IDrawingContextEx& context, NoteLayer layer) = 0;
    /// Those of one page, as on paper.
    virtual void DrawPage(Graphics::IDrawingContextEx& context, std::int32_t page, const qv_matrix& matrix) = 0;
    virtual bool OnMouse(std::int32_t x, std::int32_t y, std::uint32_t message, NoteInput input) = 0;
    virtual bool OnKey(std::uint32_t key, std::uint32_t flags) = 0;
    virtual void SetFocused(bool focused) = 0;
    virtual void SetTool(bool tool_mode, ITool* tool) = 0;
    virtual void OnHighlight(IRefObject* object, std::int32_t page, bool about_to_change) = 0;
    /// Null for what isn't there.
    virtual Graphics::RegionPtr GetNoteRegion(IDynNote& note, std::int32_t page) = 0;
};

/// Without notes at first.
std::unique_ptr<IDynNotesController> CreateDynNotes(CCanvas& canvas, CViewerConfig& config);

} // namespace QV::Viewer
