/*
 * Reads and writes 3D artwork: the annotation's own entries, the artwork stream with its views,
 * and what a view shows. From an annotation the way leads through "3DD" to a stream, or to a
 * dictionary that shares one, and from the stream through "VA" to the views. The wrappers keep no
 * values of their own; getters read the dictionaries, and many setters first compare with the
 * getter, so that unchanged entries stay as the file has them. A default view may be given as a
 * dictionary, a place, a name or a keyword, and places have to be kept right when views are
 * removed.
 */
#include "pdf/annots/media/Scenes3D.h"

#include "base/Ascii.h"
#include "pdf/annots/media/MediaClips.h"
#include "pdf/content/colors/ColorSpace.h"
#include "pdf/core/objects/ListOwner.h"
#include "pdf/core/objects/RawProps.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/core/objects/TextObject.h"
#include "pdf/core/text/TextString.h"

namespace QV::PDF {

namespace {

constexpr SChoiceName<RenderMode3D> RenderModes[] = {
    {"Solid", RenderMode3D::Solid},
    {"SolidWireframe", RenderMode3D::SolidWireframe},
    {"Transparent", RenderMode3D::Transparent},
    {"TransparentWireframe", RenderMode3D::TransparentWireframe},
    {"BoundingBox", RenderMode3D::BoundingBox},
    {"TransparentBoundingBox", RenderMode3D::TransparentBoundingBox},
    {"TransparentBoundingBoxOutline", RenderMode3D::TransparentBoundingBoxOutline},
    {"Wireframe", RenderMode3D::Wireframe},
    {"ShadedWireframe", RenderMode3D::ShadedWireframe},
    {"HiddenWireframe", RenderMode3D::HiddenWireframe},
    {"Vertices", RenderMode3D::Vertices},
    {"ShadedVertices", RenderMode3D::ShadedVertices},
    {"Illustration", RenderMode3D::Illustration},
    {"SolidOutline", RenderMode3D::SolidOutline},
    {"ShadedIllustration", RenderMode3D::ShadedIllustration},
};
// "CAD" stands before "Cad": both read as Lighting3D::Cad, and a search by value from the front
// meets "CAD" first.
constexpr SChoiceName<Lighting3D> Lightings[] = {
    {"Artwork", Lighting3D::Artwork},
    {"None", Lighting3D::None},
    {"White", Lighting3D::White},
    {"Day", Lighting3D::Day},
    {"Night", Lighting3D::Night},
    {"Hard", Lighting3D::Hard},
    {"Primary", Lighting3D::Primary},
    {"Blue", Lighting3D::Blue},
    {"Red", Lighting3D::Red},
    {"Cube", Lighting3D::Cube},
    {"CAD", Lighting3D::Cad},
    {"Headlamp", Lighting3D::Headlamp},
    // As some programs write it.
    {"Cad", Lighting3D::Cad},
};
// The names have to be in capitals, as GetMeasureType raises the letters of the file's name before
// it looks here.
constexpr SChoiceName<Measure3D> MeasureTypes[] = {{"LD3", Measure3D::Linear},
                                                   {"PD3", Measure3D::Perpendicular},
                                                   {"AD3", Measure3D::Angular},
                                                   {"RD3", Measure3D::Radial},
                                                   {"3DC", Measure3D::Comment}};

constexpr CTextEntry ExternalName{"XN"}, InternalName{"IN"}, MeasureText{"TRL"};
constexpr CFlagEntry FillsAnnotation{"EA"}, ResetNodes{"NR"};
constexpr CChoiceEntry<RenderMode3D> SceneMode{"Subtype", RenderModes, RenderMode3D::None};
constexpr CChoiceEntry<Lighting3D> Lighting{"Subtype", Lightings, Lighting3D::Unknown};
// The numbers are what a view without these entries has: opacity 0.5 and a crease of 45.
constexpr CNumberEntry Opacity{"O", 0.5}, Crease{"CV", 45};

// Parts of views

class C3DMeasure final : public CDocObjectT<I3DMeasure> {
public:
    static constexpr std::string_view TypeName = "3DMeasure";
    explicit C3DMeasure(IDictionary* dictionary) : CDocObjectT(dictionary) {}

    Measure3D GetMeasureType() const override
    {
        // Works on a copy, so the file keeps its spelling. "Ld3" becomes "LD3" and is found as
        // Linear; digits stay as they are, and a name that isn't in the table gives Unknown.
        std::string name(GetObject().GetNameValue("Subtype"));
        for (char& letter : name)
            if (Ascii::IsSmallLetter(letter)) letter = char(letter - 'a' + 'A');
        return Type.Find(name).value_or(Measure3D::Unknown);
    }
    void SetMeasureType(Measure3D type) override
    {
        // Compares with what was read regardless of case, so setting Linear where the file has
        // "ld3" writes nothing.
        if (type != GetMeasureType()) Type.Write(GetObject(), type);
    }
    std::optional<std::u16string> GetText() const override { return MeasureText.Get(&GetObject()); }
    void SetText(std::u16string_view text) override { MeasureText.Set(GetObject(), text); }

private:
    static constexpr CChoiceEntry<Measure3D> Type{"Subtype", MeasureTypes, Measure3D::Unknown};
};

// For parts without getters of their own: callers work on the raw entries. The derived classes add
// the type name that MakePart writes.
template<class I>
class CPlainPart : public CDocObjectT<I> {
public:
    // The base depends on I, so GetObject is found only through `this`.
    ISmartPtr<IRawProps> GetEntries() override { return CreateRawProps(this->GetObject()); }

protected:
    explicit CPlainPart(IDictionary* dictionary) : CDocObjectT<I>(dictionary) {}
};
class C3DCrossSection final : public CPlainPart<I3DCrossSection> {
public:
    static constexpr std::string_view TypeName = "3DCrossSection";
    explicit C3DCrossSection(IDictionary* dictionary) : CPlainPart(dictionary) {}
};
class C3DNode final : public CPlainPart<I3DNode> {
public:
    static constexpr std::string_view TypeName = "3DNode";
    explicit C3DNode(IDictionary* dictionary) : CPlainPart(dictionary) {}
};

// Makes the dictionary with its "Type" from Part::TypeName. It belongs to no list until the caller
// passes it to Add.
template<class Part>
IDictionary& MakePart(CObjectStorage& storage)
{
    IDictionary& part = *storage.MakeDictionary();
    part.Set("Type", storage.MakeName(Part::TypeName));
    return part;
}

constexpr CListEntry<I3DMeasure, C3DMeasure> Measures{"MA"};
constexpr CListEntry<I3DCrossSection, C3DCrossSection> CrossSections{"SA"};
constexpr CListEntry<I3DNode, C3DNode> Nodes{"NA"};

/// A name and the parts of a colour. Nothing but RGB is read.
CColorValue ReadColor(const IDictionary* owner, std::string_view key)
{
    // Without an array, or with anything but DeviceRGB as its first element, the result has no
    // components. GetRendering takes that as no colour.
    const IArray* color = owner ? owner->GetArray(key) : nullptr;
    const IName* space = color && color->GetCount() ? color->GetName(0) : nullptr;
    if (!space || space->GetName() != "DeviceRGB") return {};
    // The space's name is at 0, so the parts are at 1 to 3. One that is missing or no number
    // counts as 0: DeviceRGB, 1, 0.5 reads as 1, 0.5, 0.
    const auto get = [&](std::uint32_t index) {
        const INumeric* part = index < color->GetCount() ? color->GetNumeric(index) : nullptr;
        return part ? float(part->GetValue()) : 0;
    };
    return {ColorKind::RGB, {get(1), get(2), get(3)}};
}

// The counterpart of ReadColor. A colour without components removes the entry, which is how
// SetRendering drops one that the mode has no use for.
void StoreColor(IDictionary& owner, std::string_view key, const CColorValue& color)
{
    if (!color.GetCount()) {
        owner.Remove(key);
        return;
    }
    IArray* array = owner.GetFactory().MakeArray();
    // The name has to go in before the parts, as ReadColor looks for it at index 0. Colours of
    // other kinds are turned into RGB to fit it.
    array->Add(owner.GetFactory().MakeName("DeviceRGB"));
    owner.Set(key, ColorToArray(owner.GetFactory(), color.ToRGB(), array));
}

// The modes for which a face colour is read and kept. GetRendering and SetRendering both ask here,
// so that one doesn't store what the other leaves out.
bool HasFaceColor(RenderMode3D mode)
{
    return mode == RenderMode3D::TransparentBoundingBox || mode == RenderMode3D::TransparentBoundingBoxOutline ||
           mode == RenderMode3D::Illustration;
}

// One view, written straight into its dictionary. Measures, cross sections and nodes are lists of
// their own; background, rendering and lighting have dictionaries below the view's, and those may
// be missing.
class C3DView final : public CListOwner<CDocObjectT<I3DView>> {
public:
    explicit C3DView(IDictionary* dictionary) : CListOwner(dictionary) {}

    std::optional<std::u16string> GetExternalName() const override { return ExternalName.Get(&GetObject()); }
    void SetExternalName(std::u16string_view name) override { ExternalName.Set(GetObject(), name); }
    std::optional<std::u16string> GetInternalName() const override { return InternalName.Get(&GetObject()); }
    void SetInternalName(std::u16string_view name) override { InternalName.Set(GetObject(), name); }

    std::optional<std::array<double, 12>> GetCameraMatrix() const override
    {
        // "C2W" counts only while "MS" is "M". A matrix beside any other value of "MS" is left
        // out, as the camera is then given in another way.
        IArray* matrix = GetObject().GetNameValue("MS") == "M" ? GetObject().GetArray("C2W") : nullptr;
        return matrix ? std::optional(ArrayTo3DMatrix(matrix)) : std::nullopt;
    }
    void SetCameraMatrix(const std::array<double, 12>& matrix) override
    {
        // Without a matrix in use the comparison is false, so both entries are written even if the
        // same numbers already stand in "C2W".
        if (matrix == GetCameraMatrix()) return;
        GetObject().Set("C2W", Matrix3DToArray(GetFactory(), matrix));
        // Without this name GetCameraMatrix would pass over the matrix.
        GetObject().Set("MS", GetFactory().MakeName("M"));
    }
    std::optional<double> GetCenterOfOrbit() const override
    {
        const INumeric* distance = GetObject().GetNumeric("CO");
        return distance ? std::optional(distance->GetValue()) : std::nullopt;
    }
    void SetCenterOfOrbit(std::optional<double> distance) override
    {
        // Written as a negation so that NaN is refused too: it fails the comparison with 0. Zero
        // is allowed, negative and infinite distances are not.
        if (distance && !(*distance >= 0 && std::isfinite(*distance))) ThrowError(Error::InvalidParam);
        if (!distance)
            GetObject().Remove("CO");
        else if (distance != GetCenterOfOrbit())
            GetObject().Set("CO", GetFactory().MakeNumber(*distance));
    }
    ISmartPtr<IXOForm> GetOverlay() const override { return GetShownForm(GetObject().GetStream("O")); }
    void SetOverlay(const IXOForm& form) override { SetReference(GetObject(), "O", form); }

    SBackground3D GetBackground() const override;
    void SetBackground(const SBackground3D& background) override;
    SRendering3D GetRendering() const override;
    void SetRendering(const SRendering3D& rendering) override;
    Lighting3D GetLighting() const override { return Lighting.Get(GetObject().GetDictionary("LS")); }
    // The name goes into the dictionary under "LS", where GetLighting reads it, and not into the
    // view itself.
    void SetLighting(Lighting3D lighting) override { Lighting.Set(GetObject(), "LS", lighting); }

    ISmartPtr<I3DMeasure> GetNextMeasure(const I3DMeasure* previous) const override
    {
        return GetNext(Measures, previous);
    }
    ISmartPtr<I3DMeasure> AddMeasure() override
    {
        return Measures.Add(GetObject(), MakePart<C3DMeasure>(GetFactory()));
    }
    void RemoveMeasure(const I3DMeasure* measure) override { Remove(Measures, measure); }
    ISmartPtr<I3DCrossSection> GetNextCrossSection(const I3DCrossSection* previous) const override
    {
        return GetNext(CrossSections, previous);
    }
    ISmartPtr<I3DCrossSection> AddCrossSection() override
    {
        return CrossSections.Add(GetObject(), MakePart<C3DCrossSection>(GetFactory()));
    }
    void RemoveCrossSection(const I3DCrossSection* section) override { Remove(CrossSections, section); }
    ISmartPtr<I3DNode> GetNextNode(const I3DNode* previous) const override { return GetNext(Nodes, previous); }
    ISmartPtr<I3DNode> AddNode() override { return Nodes.Add(GetObject(), MakePart<C3DNode>(GetFactory())); }
    void RemoveNode(const I3DNode* node) override { Remove(Nodes, node); }
    bool GetResetNodes() const override { return ResetNodes.Get(&GetObject()); }
    void SetResetNodes(bool reset) override { ResetNodes.Set(GetObject(), reset); }
};

SBackground3D C3DView::GetBackground() const
{
    SBackground3D background;
    const IDictionary* source = GetObject().GetDictionary("BG");
    // A view without "BG" has the defaults of SBackground3D.
    if (!source) return background;
    background.fills_annotation = FillsAnnotation.Get(source);
    if (IArray* parts = source->GetArray("C")) {
        IObject* name = source->Get("CS");
        ColorSpacePtr space = name ? GetService().GetColorSpace(ColorSpaceFamily::Unknown, name) : nullptr;
        // Stands in both for a missing "CS" and for a space that couldn't be made.
        if (!space) space = GetDeviceColorSpace(ColorSpaceFamily::DeviceRGB);
        std::vector<float> components;
        for (std::uint32_t index = 0; index < std::min(parts->GetCount(), 6u); ++index) {
            const INumeric* part = parts->GetNumeric(index);
            // An element that is no number still takes its place as 0, so the ones after it don't
            // move up.
            components.push_back(part ? float(part->GetValue()) : 0);
        }
        // Patterns are no colours.
        float rgb[3] = {1, 1, 1};
        // A space without components leaves the white from above. Any other is converted, so
        // callers get RGB whatever space the file uses.
        if (space->GetComponentCount()) space->Convert(components, rgb, RenderingIntent::RelativeColorimetric);
        background.color = {ColorKind::RGB, {rgb[0], rgb[1], rgb[2]}};
    }
    return background;
}

void C3DView::SetBackground(const SBackground3D& background)
{
    // Read before the flag is set, as that may already change "BG".
    const SBackground3D old = GetBackground();
    FillsAnnotation.Set(GetObject(), "BG", background.fills_annotation);
    const CColorValue color = background.color.ToRGB();
    // An unchanged colour keeps its own space and numbers in the file, even when only the flag
    // changes.
    if (color.IsEqual(old.color)) return;
    IDictionary& target = EnsureDictionary(GetObject(), "BG", false);
    target.Set("C", ColorToArray(GetFactory(), color));
    // Has to change together with "C". If the old "CS" were a CMYK space, the three new numbers
    // would be read as parts of that.
    target.Set("CS", GetFactory().MakeName("DeviceRGB"));
}

SRendering3D C3DView::GetRendering() const
{
    const IDictionary* source = GetObject().GetDictionary("RM");
    // The source may be null here. Mode, opacity and crease are then the defaults of their
    // entries, so a view without "RM" can be read too.
    SRendering3D rendering{SceneMode.Get(source), Opacity.Get(source), Crease.Get(source), {}, {}};
    if (rendering.mode != RenderMode3D::TransparentBoundingBox) {
        rendering.auxiliary_color = ReadColor(source, "AC");
        // Black stands for a missing colour and for one that isn't DeviceRGB. In
        // TransparentBoundingBox the colour stays empty instead, and SetRendering compares with
        // that.
        if (!rendering.auxiliary_color.GetCount()) rendering.auxiliary_color = {ColorKind::RGB, {0, 0, 0}};
    }
    if (HasFaceColor(rendering.mode)) rendering.face_color = ReadColor(source, "FC");
    return rendering;
}

void C3DView::SetRendering(const SRendering3D& rendering)
{
    const SRendering3D old = GetRendering();
    // The mode is checked only if it changes, so what GetRendering gave can be handed back with
    // another opacity. All checks come before the first write, so a refused value leaves the view
    // as it was.
    if (rendering.mode != old.mode) SceneMode.Check(GetFactory(), rendering.mode);
    // Out of range is brought back and not refused: 1.7 is stored as 1, and -0.2 as 0.
    const double opacity = std::clamp(rendering.opacity, 0.0, 1.0);
    Opacity.Check(GetFactory(), opacity);
    Crease.Check(GetFactory(), rendering.crease);
    const bool is_same = rendering.mode == old.mode && rendering.opacity == old.opacity &&
                         rendering.crease == old.crease && rendering.auxiliary_color.IsEqual(old.auxiliary_color) &&
                         rendering.face_color.IsEqual(old.face_color);
    // Keeps "RM" from being made when a caller writes back just what was read.
    if (is_same) return;
    IDictionary& target = EnsureDictionary(GetObject(), "RM", false);
    SceneMode.Set(target, rendering.mode);
    Opacity.Set(target, opacity);
    Crease.Set(target, rendering.crease);
    const bool has_lines = rendering.mode != RenderMode3D::TransparentBoundingBox;
    const bool has_faces = HasFaceColor(rendering.mode);
    // Old colours are those that the old mode let through. From TransparentBoundingBox to Solid
    // with black, the old one is empty, so black is written; from Solid to Wireframe, a missing
    // colour that read as black stays missing. A mode without the colour removes the entry even if
    // both compare equal.
    if (!rendering.auxiliary_color.IsEqual(old.auxiliary_color) || !has_lines)
        StoreColor(target, "AC", has_lines ? rendering.auxiliary_color : CColorValue());
    if (!rendering.face_color.IsEqual(old.face_color) || !has_faces)
        StoreColor(target, "FC", has_faces ? rendering.face_color : CColorValue());
}

// Artwork

constexpr CListEntry<I3DView, C3DView> Views{"VA"};
constexpr SChoiceName<Format3D> Formats[] = {{"U3D", Format3D::U3D}, {"PRC", Format3D::PRC}};
constexpr CChoiceEntry<Format3D> Format{"Subtype", Formats, Format3D::None, true};

// The artwork stream. Its views are in "VA", and "DV" tells the default one, which SetDefaultView
// writes as a place in that list.
class C3DScene final : public CListOwner<CDocObjectT<I3DScene>> {
public:
    explicit C3DScene(IStreamObject* stream) : CListOwner(stream) {}

    ISmartPtr<I3DView> GetDefaultView() const override
    {
        IObject* view = GetObject().Get("DV");
        if (!view) return nullptr;
        if (IDictionary* dictionary = AsDictionary(view)) return Get3DViewOf(dictionary);
        // The count is tested first because it is unsigned, and 0 - 1 would wrap round. With three
        // views "L" gives index 2.
        if (const IName* name = As<IName>(view); name && name->GetName().starts_with("L") && GetViewCount())
            return GetView(GetViewCount() - 1);
        const bool is_key = view->GetType() == ObjectType::Numeric || view->GetType() == ObjectType::String;
        // Numbers and strings are looked up, and may find nothing. What is left, such as other
        // names, means the first view.
        return is_key ? Find3DView(*this, *view) : GetView(0);
    }
    void SetDefaultView(const I3DView& view) override
    {
        if (GetDefaultView().Get() == &view) return;
        // The view is stored by its place, so it has to be in this artwork's list: the third one
        // is written as 2, and one from elsewhere is refused.
        const std::int32_t index = Views.Find(&GetObject(), GetDictionaryOf(view, GetObject()));
        if (index < 0) ThrowError(Error::InvalidParam);
        GetObject().Set("DV", GetFactory().MakeNumber(index));
    }
    std::optional<std::u16string> GetOnInstantiate() const override
    {
        return ReadTextObject(GetObject().GetStream("OnInstantiate"));
    }
    void SetOnInstantiate(std::optional<std::u16string_view> script) override
    {
        // Compares presence as well as text, so removing a script that isn't there changes nothing
        // either.
        if (script == GetOnInstantiate()) return;
        if (!script) {
            GetObject().Remove("OnInstantiate");
            return;
        }
        const std::string bytes = EncodeTextString(*script, true);
        IStreamObject* stream = WriteStreamData(GetService(), CreateMemoryStream(bytes.data(), bytes.size()));
        // The script gets a new stream, and the entry is turned to it; the old stream isn't
        // written to. Streams can't stand directly in a dictionary, hence the reference.
        GetObject().Set("OnInstantiate", GetFactory().MakeReference(stream));
    }
    Format3D GetFormat() const override { return Format.Get(&GetObject()); }
    void SetFormat(Format3D format) override { Format.Set(GetObject(), format); }
    void SetData(const StreamPtr& source) override
    {
        if (!source) ThrowError(Error::InvalidParam);
        // The data goes into the stream that is already there, so annotations and shared
        // dictionaries that refer to it show the new artwork.
        WriteStreamData(GetService(), TakeHostStream(source), &GetStream());
    }
    StreamPtr GetData() const override { return CreateRawProps(GetObject())->GetOwnStreamData(); }
    void SetCompressedData(const StreamPtr& source) override
    {
        if (!source) ThrowError(Error::InvalidParam);
        const EncodingStep flate{"FlateDecode"};
        // The bytes are taken as already encoded: FlateDecode is named as the single step for
        // reading them. Plain data belongs in SetData.
        SetEncodedData(GetStream(), TakeHostStream(source), {&flate, 1});
    }

    std::uint32_t GetViewCount() const override { return Views.GetCount(&GetObject()); }
    ISmartPtr<I3DView> GetView(std::uint32_t index) const override { return Views.Get(&GetObject(), index); }
    ISmartPtr<I3DView> FindView(std::u16string_view name) const override
    {
        // Goes from the end, so the last of several views with the same name is found. The test
        // comes before the decrement: three views are visited as 2, 1, 0, and with none the loop
        // doesn't start.
        for (std::uint32_t index = GetViewCount(); index-- > 0;) {
            const IDictionary* view = GetObject().GetArray("VA")->GetDictionary(index);
            // A view without "IN" matches no name, not even an empty one.
            if (view && InternalName.Get(view) == name) return GetView(index);
        }
        return nullptr;
    }
    ISmartPtr<I3DView> GetNextView(const I3DView* previous) const override
    {
        // A view of another artwork ends the walk with null. Null as `previous` skips the search
        // and starts the list.
        const bool is_elsewhere =
            previous && GetViewCount() && Views.Find(&GetObject(), GetDictionaryOf(*previous, GetObject())) < 0;
        return is_elsewhere ? nullptr : GetNext(Views, previous);
    }
    ISmartPtr<I3DView> AddView() override { return Views.Add(GetObject(), *GetFactory().MakeDictionary()); }
    void RemoveView(const I3DView* view) override;

private:
    // The cast holds because the constructor takes nothing but a stream.
    IStreamObject& GetStream() const { return static_cast<IStreamObject&>(GetObject()); }
};

/// The default view stands there by its place in the list.
void C3DScene::RemoveView(const I3DView* view)
{
    // Place and default have to be found before Remove, as the view is no longer in the list
    // afterwards.
    const std::int32_t index = view ? Views.Find(&GetObject(), GetDictionaryOf(*view, GetObject())) : 0;
    const bool is_default = !view || GetDefaultView().Get() == view;
    Remove(Views, view);
    const INumeric* place = GetObject().GetNumeric("DV");
    // If the default goes, so does "DV". Otherwise a number behind the removed place moves down:
    // with "DV" 3, removing view 1 makes it 2, and removing view 4 leaves it at 3. Names and
    // strings don't depend on places and stay.
    if (is_default)
        GetObject().Remove("DV");
    else if (place && place->GetInteger() > index)
        GetObject().Set("DV", GetFactory().MakeNumber(place->GetInteger() - 1));
}

// A dictionary between annotations and the artwork. It holds the stream under "3DD" too, the same
// key that the annotation uses for this dictionary.
class C3DSharedScene final : public CDocObjectT<I3DSharedScene> {
public:
    explicit C3DSharedScene(IDictionary* dictionary) : CDocObjectT(dictionary) {}
    ISmartPtr<I3DScene> GetScene(bool create) override;
    void SetScene(const I3DScene* scene) override
    {
        if (scene)
            SetReference(GetObject(), "3DD", *scene);
        else
            GetObject().Remove("3DD");
    }
};

// Serves the annotation and the shared dictionary alike, as both keep the stream under "3DD".
ISmartPtr<I3DScene> GetOrMakeScene(IDictionary& owner, bool create)
{
    IObject* artwork = owner.Get("3DD");
    if (IStreamObject* stream = As<IStreamObject>(artwork)) return Get3DSceneOf(stream);
    if (!create) return nullptr;
    // An entry of another type isn't overwritten. On an annotation it may be a shared dictionary,
    // and replacing that would cut the link to its artwork.
    if (artwork) ThrowError(Error::InvalidParam);
    // The new stream is empty and has no format yet; callers follow with SetFormat and SetData.
    IStreamObject* stream = WriteStreamData(owner.GetOwner(), CreateMemoryStream());
    stream->Set("Type", owner.GetFactory().MakeName("3D"));
    owner.Set("3DD", owner.GetFactory().MakeReference(stream));
    return Get3DSceneOf(stream);
}

ISmartPtr<I3DScene> C3DSharedScene::GetScene(bool create)
{
    return GetOrMakeScene(GetObject(), create);
}

// Activation

constexpr SChoiceName<ArtworkState> States[] = {
    {"I", ArtworkState::Instantiated}, {"L", ArtworkState::Live}, {"U", ArtworkState::Uninstantiated}};
// Ties each field to its key and to the value that stands for a missing entry. Reading, checking
// and writing all go through this table, so a new field needs one line here.
constexpr CEntryTable ActivationTable{
    SField{&SActivation3D::activation, CChoiceEntry<Activation>{"A", Activations, Activation::Explicit}},
    SField{&SActivation3D::deactivation, CChoiceEntry<Deactivation>{"D", Deactivations, Deactivation::Explicit}},
    SField{&SActivation3D::active_state, CChoiceEntry<ArtworkState>{"AIS", States, ArtworkState::Live, true}},
    SField{&SActivation3D::inactive_state,
           CChoiceEntry<ArtworkState>{"DIS", States, ArtworkState::Uninstantiated, true}},
    SField{&SActivation3D::is_windowed, CChoiceEntry<bool>{"Style", WindowStyles, false}},
    SField{&SActivation3D::is_transparent, CFlagEntry{"Transparent"}},
    SField{&SActivation3D::has_toolbar, CFlagEntry{"TB", true}},
    SField{&SActivation3D::has_navigation, CFlagEntry{"NP"}}};

} // namespace

// Views are compared by address, as in SetDefaultView and RemoveView, which counts on one wrapper
// for each dictionary. So views should be reached through here or through the lists.
ISmartPtr<I3DView> Get3DViewOf(IDictionary* view)
{
    return GetWrapper<I3DView, C3DView>(view);
}

ISmartPtr<I3DScene> Get3DSceneOf(IStreamObject* artwork)
{
    return GetWrapper<I3DScene, C3DScene>(artwork);
}

ISmartPtr<I3DView> Find3DView(const I3DScene& scene, IObject& key)
{
    // A string is a view's internal name, a number its place. Negative numbers are sorted out
    // before the cast, as -1 would become 4294967295. Keys of other types give null.
    if (const IString* name = As<IString>(&key)) return scene.FindView(name->GetText());
    const INumeric* number = As<INumeric>(&key);
    return number && number->GetInteger() >= 0 ? scene.GetView(std::uint32_t(number->GetInteger())) : nullptr;
}

// The annotation

ISmartPtr<I3DScene> Find3DScene(const IDictionary& annotation)
{
    IObject* artwork = annotation.Get("3DD");
    // Tries the stream first, then goes one step through a shared dictionary. GetScene doesn't
    // take that step, so reading the default view works for shared artwork as well.
    if (IStreamObject* stream = As<IStreamObject>(artwork)) return Get3DSceneOf(stream);
    const IDictionary* shared = AsDictionary(artwork);
    return shared ? Get3DSceneOf(shared->GetStream("3DD")) : nullptr;
}

ISmartPtr<I3DView> C3DArtwork::GetDefaultView() const
{
    IObject* view = GetObject().Get("3DV");
    // A view given as a dictionary needs no artwork to be found; all other forms do.
    if (IDictionary* dictionary = AsDictionary(view)) return Get3DViewOf(dictionary);
    const ISmartPtr<I3DScene> scene = Find3DScene(GetObject());
    // No artwork gives null. With artwork but no "3DV", the artwork's own default is used.
    if (!scene || !view) return scene ? scene->GetDefaultView() : nullptr;
    const IName* name = As<IName>(view);
    if (!name) return Find3DView(*scene, *view);
    // Names go by their first letter: D for the artwork's default, F for the first view, L for the
    // last. Others give null, where the artwork's own "DV" would fall back to the first view.
    if (name->GetName().starts_with("D")) return scene->GetDefaultView();
    if (name->GetName().starts_with("F")) return scene->GetView(0);
    return name->GetName().starts_with("L") && scene->GetViewCount() ? scene->GetView(scene->GetViewCount() - 1)
                                                                     : nullptr;
}

void C3DArtwork::SetDefaultView(const I3DView& view)
{
    // Refers to the view itself and not to its place, so it need not be renumbered when the
    // artwork's list changes. Nothing is written if the view is already what is shown, even if
    // that comes from the artwork's default.
    if (GetDefaultView().Get() != &view) SetReference(GetObject(), "3DV", view);
}

ISmartPtr<I3DScene> C3DArtwork::GetScene(bool create)
{
    // For artwork that hangs directly on the annotation. If "3DD" is a shared dictionary, this
    // gives null, or an error with `create`; GetSharedScene is the way there.
    return GetOrMakeScene(GetObject(), create);
}

ISmartPtr<I3DSharedScene> C3DArtwork::GetSharedScene(bool create)
{
    IObject* artwork = GetObject().Get("3DD");
    const bool is_shared = artwork && artwork->GetType() == ObjectType::Dictionary;
    if (!is_shared) {
        if (!create) return nullptr;
        // A stream of the annotation's own isn't replaced, so its artwork can't be lost by asking
        // for a shared one.
        if (artwork) ThrowError(Error::InvalidParam);
        IDictionary* reference = GetFactory().MakeDictionary();
        reference->Set("Type", GetFactory().MakeName("3DRef"));
        // Set as a reference, so that other annotations can point to the same dictionary. It has
        // no artwork until GetScene or SetScene of the shared scene adds it.
        GetObject().Set("3DD", GetFactory().MakeReference(reference));
    }
    return GetWrapper<I3DSharedScene, C3DSharedScene>(GetObject().GetDictionary("3DD"));
}

std::optional<SActivation3D> C3DArtwork::GetActivation() const
{
    const IDictionary* source = GetObject().GetDictionary("3DA");
    // Nothing is told apart from a dictionary with no entries, which gives an activation made of
    // the table's defaults.
    if (!source) return {};
    SActivation3D activation;
    ActivationTable.Read(source, activation);
    return activation;
}

void C3DArtwork::SetActivation(const SActivation3D& activation)
{
    // Artwork that is active can't be uninstantiated; as the inactive state that value is allowed.
    // This and the table's check come before "3DA" is made, so a refused activation adds no empty
    // dictionary.
    if (activation.active_state == ArtworkState::Uninstantiated) ThrowError(Error::InvalidParam);
    ActivationTable.Check(GetFactory(), activation);
    ActivationTable.WriteAll(EnsureOwnDictionary(GetObject(), "3DA"), activation);
}

ISmartPtr<IRawProps> C3DArtwork::GetWindow() const
{
    const IDictionary* activation = GetObject().GetDictionary("3DA");
    IDictionary* window = activation ? activation->GetDictionary("Window") : nullptr;
    return window ? CreateRawProps(*window) : nullptr;
}

std::optional<qv_rect> C3DArtwork::Get3DBox() const
{
    if (IArray* box = GetObject().GetArray("3DB")) return ArrayToRect(box);
    const std::optional<qv_rect> rect = GetRect();
    // Without "3DB" the box has the annotation's size with its middle at the origin: 200 by 100
    // gives -100, -50, 200, 100.
    return rect ? std::optional(qv_rect(-rect->width / 2, -rect->height / 2, rect->width, rect->height)) : std::nullopt;
}

void C3DArtwork::Set3DBox(const qv_rect& box)
{
    if (box.width == 0 || box.height == 0) ThrowError(Error::InvalidParam);
    // Also compares with the box derived from the rectangle. Setting that one writes nothing, so
    // the box goes on following the annotation's size.
    if (box != Get3DBox()) GetObject().Set("3DB", RectToArray(GetFactory(), box));
}

} // namespace QV::PDF
