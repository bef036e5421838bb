// Artwork with three dimensions, as hosts hold it. The artwork itself is data of the formats U3D and PRC;
// `Media3D::I3D::LoadScene` reads the first.
#pragma once

#include "pdf/annots/Annots.h"
#include "platform/streams/Stream.h"

#include <array>

namespace QV::PDF {

class IRawProps;

// The numbers are stored by hosts.

enum class RenderMode3D : std::uint32_t {
    Solid = 0,
    SolidWireframe = 1,
    Transparent = 2,
    TransparentWireframe = 3,
    BoundingBox = 4,
    TransparentBoundingBox = 5,
    TransparentBoundingBoxOutline = 6,
    Wireframe = 7,
    ShadedWireframe = 8,
    HiddenWireframe = 9,
    Vertices = 10,
    ShadedVertices = 11,
    Illustration = 12,
    SolidOutline = 13,
    ShadedIllustration = 14,
    None = 15
};
enum class Lighting3D : std::uint32_t {
    Artwork = 0,
    None = 1,
    White = 2,
    Day = 3,
    Night = 4,
    Hard = 5,
    Primary = 6,
    Blue = 7,
    Red = 8,
    Cube = 9,
    Cad = 10,
    Headlamp = 11,
    Unknown = 12
};
enum class Measure3D : std::uint32_t {
    Linear = 0,
    Perpendicular = 1,
    Angular = 2,
    Radial = 3,
    Comment = 4,
    Unknown = 5
};

struct SRendering3D {
    RenderMode3D mode = RenderMode3D::None;
    /// Of transparent modes.
    double opacity = 0.5;
    /// In degrees: the angle from which on an edge is drawn.
    double crease = 45;
    /// Of lines and points. Kind RGB; None in the mode `TransparentBoundingBox`.
    CColorValue auxiliary_color;
    /// Of faces in `TransparentBoundingBox`, its outline, and illustrations, where None is the background; None in all
    /// other modes.
    CColorValue face_color;
};

struct SBackground3D {
    CColorValue color{ColorKind::RGB, {1, 1, 1}};
    /// Or else only where the view shows.
    bool fills_annotation = false;
};

/// Sections and nodes have no operations yet: their entries are those of the standard.
class I3DCrossSection : public IRefObject {
public:
    virtual ISmartPtr<IRawProps> GetEntries() = 0;

protected:
    ~I3DCrossSection() = default;
};
class I3DNode : public IRefObject {
public:
    virtual ISmartPtr<IRawProps> GetEntries() = 0;

protected:
    ~I3DNode() = default;
};
class I3DMeasure : public IRefObject {
public:
    virtual Measure3D GetMeasureType() const = 0;
    /// Code 0x4007 for `Unknown`.
    virtual void SetMeasureType(Measure3D type) = 0;
    virtual std::optional<std::u16string> GetText() const = 0;
    virtual void SetText(std::u16string_view text) = 0;

protected:
    ~I3DMeasure() = default;
};

/// One way to look at an artwork. Lists: the entry behind `previous`, or the first one; null at the end. Removing null
/// removes all. Code 0x4007 for what isn't in the list, as `previous` too.
class I3DView : public IRefObject {
public:
    /// For people.
    virtual std::optional<std::u16string> GetExternalName() const = 0;
    virtual void SetExternalName(std::u16string_view name) = 0;
    /// For scripts and actions.
    virtual std::optional<std::u16string> GetInternalName() const = 0;
    virtual void SetInternalName(std::u16string_view name) = 0;

    /// From the camera to the world, by columns; nothing when the artwork has its own.
    virtual std::optional<std::array<double, 12>> GetCameraMatrix() const = 0;
    virtual void SetCameraMatrix(const std::array<double, 12>& matrix) = 0;
    /// How far from the camera. Nothing takes it away; code 0x4007 for less than 0.
    virtual std::optional<double> GetCenterOfOrbit() const = 0;
    virtual void SetCenterOfOrbit(std::optional<double> distance) = 0;
    /// A form that lies on the view.
    virtual ISmartPtr<IXOForm> GetOverlay() const = 0;
    virtual void SetOverlay(const IXOForm& form) = 0;
    virtual SBackground3D GetBackground() const = 0;
    virtual void SetBackground(const SBackground3D& background) = 0;
    virtual SRendering3D GetRendering() const = 0;
    /// Colours that the mode doesn't have are ignored. Code 0x4007 for the mode `None`.
    virtual void SetRendering(const SRendering3D& rendering) = 0;
    virtual Lighting3D GetLighting() const = 0;
    /// Code 0x4007 for `Unknown`.
    virtual void SetLighting(Lighting3D lighting) = 0;

    virtual ISmartPtr<I3DMeasure> GetNextMeasure(const I3DMeasure* previous) const = 0;
    virtual ISmartPtr<I3DMeasure> AddMeasure() = 0;
    virtual void RemoveMeasure(const I3DMeasure* measure) = 0;
    virtual ISmartPtr<I3DCrossSection> GetNextCrossSection(const I3DCrossSection* previous) const = 0;
    virtual ISmartPtr<I3DCrossSection> AddCrossSection() = 0;
    virtual void RemoveCrossSection(const I3DCrossSection* section) = 0;
    virtual ISmartPtr<I3DNode> GetNextNode(const I3DNode* previous) const = 0;
    virtual ISmartPtr<I3DNode> AddNode() = 0;
    virtual void RemoveNode(const I3DNode* node) = 0;
    /// Whether nodes that aren't listed get back to where the artwork has them.
    virtual bool GetResetNodes() const = 0;
    virtual void SetResetNodes(bool reset) = 0;

protected:
    ~I3DView() = default;
};

enum class Format3D : std::uint32_t { None = 0, U3D = 1, PRC = 2 };

/// An artwork with its views.
class I3DScene : public IRefObject {
public:
    virtual ISmartPtr<I3DView> GetDefaultView() const = 0;
    /// Code 0x4007 for a view of another artwork.
    virtual void SetDefaultView(const I3DView& view) = 0;
    /// Runs when the artwork is opened.
    virtual std::optional<std::u16string> GetOnInstantiate() const = 0;
    /// Nothing takes it away.
    virtual void SetOnInstantiate(std::optional<std::u16string_view> script) = 0;
    virtual Format3D GetFormat() const = 0;
    /// Code 0x4007 for `None`.
    virtual void SetFormat(Format3D format) = 0;
    virtual void SetData(const StreamPtr& source) = 0;
    /// The same for data that are packed with Flate already.
    virtual void SetCompressedData(const StreamPtr& source) = 0;

    virtual std::uint32_t GetViewCount() const = 0;
    /// Null for one that isn't there.
    virtual ISmartPtr<I3DView> GetView(std::uint32_t index) const = 0;
    /// By its internal name; the last one of several.
    virtual ISmartPtr<I3DView> FindView(std::u16string_view name) const = 0;
    /// As for the lists of a view, but null behind a view that isn't here.
    virtual ISmartPtr<I3DView> GetNextView(const I3DView* previous) const = 0;
    virtual ISmartPtr<I3DView> AddView() = 0;
    virtual void RemoveView(const I3DView* view) = 0;
    /// The artwork itself.
    virtual StreamPtr GetData() const = 0;

protected:
    ~I3DScene() = default;
};

/// Shows the artwork of another annotation.
class I3DSharedScene : public IRefObject {
public:
    /// With `create` it gets one where there is none.
    virtual ISmartPtr<I3DScene> GetScene(bool create) = 0;
    /// Null takes it away.
    virtual void SetScene(const I3DScene* scene) = 0;

protected:
    ~I3DSharedScene() = default;
};

enum class Activation : std::uint32_t { PageOpened = 1, PageVisible = 2, Explicit = 3 };
enum class Deactivation : std::uint32_t { PageClosed = 11, PageInvisible = 12, Explicit = 13 };
enum class ArtworkState : std::uint32_t { Instantiated = 1, Live = 2, Uninstantiated = 3 };

struct SActivation3D {
    Activation activation = Activation::Explicit;
    Deactivation deactivation = Deactivation::Explicit;
    ArtworkState active_state = ArtworkState::Live;
    ArtworkState inactive_state = ArtworkState::Uninstantiated;
    /// Shown in a window of its own.
    bool is_windowed = false;
    bool is_transparent = false;
    bool has_toolbar = true;
    bool has_navigation = false;
};

class I3DArtwork : public IAnnot {
public:
    /// What is shown first; null when nothing says it.
    virtual ISmartPtr<I3DView> GetDefaultView() const = 0;
    virtual void SetDefaultView(const I3DView& view) = 0;
    virtual bool GetInteractive() const = 0;
    virtual void SetInteractive(bool interactive) = 0;
    /// The annotation has an artwork of its own or shows another one's: code 0x4007 for creating one beside the other.
    virtual ISmartPtr<I3DScene> GetScene(bool create) = 0;
    virtual ISmartPtr<I3DSharedScene> GetSharedScene(bool create) = 0;
    virtual std::optional<SActivation3D> GetActivation() const = 0;
    /// Writes all, since other programs have other defaults.
    virtual void SetActivation(const SActivation3D& activation) = 0;
    /// How such a window is placed; null without one.
    virtual ISmartPtr<IRawProps> GetWindow() const = 0;
    /// The part of the artwork's plane that is shown. Nothing for an annotation without a place.
    virtual std::optional<qv_rect> Get3DBox() const = 0;
    /// Code 0x4007 for a box without area.
    virtual void Set3DBox(const qv_rect& box) = 0;

protected:
    ~I3DArtwork() = default;
};

} // namespace QV::PDF
