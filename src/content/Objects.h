// The objects of a page as hosts and editors see them: a tree that can be searched and changed one by one.
//
// Objects belong to their content: nobody counts or frees them, and a removed one stays valid, so that undo can bring
// it back. Setters can be undone and mark the content as modified; it is written back when somebody reads the page's
// own content, or saves.
#pragma once

#include "content/TextStyles.h"
#include "platform/graphics/Region.h"
#include "platform/text/TextRegion.h"

#include <span>

namespace QV::PDF {
class IMarkInfo;
} // namespace QV::PDF
namespace QV::Viewer {
class IUndoStack;
} // namespace QV::Viewer

namespace QV::Content {

class IAutoText;
class IAutoTextPattern;
class IObjectTrunk;
class IRichCollection;
class IRichObject;
class IShapeObject;

enum class ObjectType : std::uint32_t {
    /// A mark in the content that shows nothing; or the content itself, as the root of its objects.
    Point = 0,
    Group = 1,
    Vector = 2,
    Raster = 4,
    Text = 8,
    Composite = 16
};

/// The low half of an object's flags is for hosts.
namespace ObjectFlag {
/// Finders pass over the object.
constexpr std::uint16_t Hidden = 1;
/// It is not drawn, nor is anything inside. What is written back has it all the same.
constexpr std::uint16_t NotDrawn = 2;
} // namespace ObjectFlag

class IRichObject {
public:
    virtual ObjectType GetType() const = 0;
    /// Null for the content itself.
    virtual IRichCollection* GetCollection() const = 0;

    // Code 0x4008 for points, which show nothing. Clip and mask count in the object's own space, but those of a picture
    // in a unit square that it fills, with its first row at y = 1.

    virtual IPath* GetClipPath() const = 0;
    virtual void SetClipPath(IPath* path) = 0;
    /// From 0 to 1, else code 0x4007.
    virtual double GetOpacity() const = 0;
    virtual void SetOpacity(double opacity) = 0;
    /// What it covers of this object shows. A text, a vector object or a composite, whose matrix leads to the space of
    /// masks; a raster for a raster, which it covers whole.
    virtual IRichObject* GetMask() const = 0;
    virtual void SetMask(IRichObject* mask) = 0;
    /// The name of the blend mode; empty when none is set.
    virtual std::u16string GetBlendMode() const = 0;
    virtual void SetBlendMode(std::u16string_view name) = 0;
    virtual std::uint16_t GetFlags() const = 0;
    virtual void SetFlags(std::uint16_t flags) = 0;

    /// From the object's own space to that of what holds it. The parts of a shape keep theirs.
    virtual qv_matrix GetMatrix() const = 0;
    virtual void SetMatrix(const qv_matrix& matrix) = 0;
    /// From the object's own space to the content's view, see `IRichContent::GetViewMatrix`.
    virtual qv_matrix GetWorldMatrix() const = 0;
    /// Moves, turns or scales the object in that view.
    virtual void Transform(const qv_matrix& matrix) = 0;
    /// Of what the object paints, mapped through the matrix. Empty for what shows nothing.
    virtual qv_rect GetBounds(const qv_matrix& matrix) = 0;

    virtual ISmartPtr<IObjectTrunk> CreateTrunk() = 0;
    /// Its tag in the page's content; null for none.
    virtual PDF::IMarkInfo* GetMarkInfo() const = 0;
    /// An empty tag takes it away. Code 0x4008 for shapes, which need theirs.
    virtual PDF::IMarkInfo* SetMarkInfo(std::u16string_view tag) = 0;

protected:
    ~IRichObject() = default;
};

class IRichGroup : public IRichObject {
public:
    virtual IRichCollection& GetChildren() = 0;
    /// Null for a plain group.
    virtual IShapeObject* GetShape() = 0;

protected:
    ~IRichGroup() = default;
};

class IRichVector : public IRichObject {
public:
    /// Code 0x4008 for a part of a shape.
    virtual IPath* GetPath() const = 0;
    virtual void SetPath(IPath& path) = 0;
    virtual IPen* GetPen() const = 0;
    virtual void SetPen(IPen* pen) = 0;
    virtual IBrush* GetStrokeBrush() const = 0;
    virtual void SetStrokeBrush(IBrush* brush) = 0;
    virtual IBrush* GetFillBrush() const = 0;
    virtual void SetFillBrush(IBrush* brush) = 0;

protected:
    ~IRichVector() = default;
};

/// A picture. Its own space counts pixels; that of its clip and mask doesn't, see `IRichObject`. On PDF pages, whose y
/// axis points up, the first row lies at y = height.
class IRichRaster : public IRichObject {
public:
    virtual ISmartPtr<Graphics::IBitmapData> GetBitmapData() = 0;
    /// The first one stands upright, one unit a pixel; later ones have to be of its size (code 0x4008).
    virtual void SetBitmap(const ISmartPtr<Graphics::IBitmapData>& bitmap) = 0;
    virtual ISmartPtr<ISharedBitmap> GetSharedBitmap() const = 0;
    virtual void SetSharedBitmap(const ISmartPtr<ISharedBitmap>& bitmap) = 0;
    /// What a stencil is painted with.
    virtual IBrush* GetMaskBrush() const = 0;
    virtual void SetMaskBrush(IBrush* brush) = 0;

protected:
    ~IRichRaster() = default;
};

/// For `IRichText::FormatLines`.
namespace LineFormat {
/// Lines that are there already are joined first.
constexpr std::uint32_t Join = 1;
/// Breaks lines that are too wide.
constexpr std::uint32_t Break = 2;
constexpr std::uint32_t Align = 4;
/// Lines with larger letters move apart.
constexpr std::uint32_t Spacing = 0x40;
} // namespace LineFormat

enum class LineAlignment : std::uint32_t { Left = 1, Center = 2, Right = 3 };

/// Positions count UTF-16 units. Those that don't lie in the text are code 0x4003. Empty ranges are 0x4007, and long
/// ones end with the text.
class IRichText : public IRichObject {
public:
    virtual std::uint32_t GetLength() const = 0;
    virtual std::u16string GetText() const = 0;
    /// Of the last character; without text the style that the first one will get.
    virtual ITextStyle& GetLastStyle() = 0;
    virtual ITextStyle& GetStyleAt(std::uint32_t position) = 0;
    virtual void SetStyle(std::uint32_t position, std::uint32_t count, ITextStyle& style) = 0;
    /// Without a style the text looks as that before it. Letters that its font lacks get another one.
    virtual void InsertText(std::uint32_t position, std::u16string_view text, ITextStyle* style) = 0;
    virtual void InsertLineBreak(std::uint32_t position) = 0;
    virtual void DeleteText(std::uint32_t position, std::uint32_t count) = 0;
    /// The place of each character, in the text's own space or mapped through a matrix.
    virtual ISmartPtr<CTextRegion> CreateTextRegion() = 0;
    virtual ISmartPtr<CTextRegion> CreateTransformedTextRegion(const qv_matrix& matrix) = 0;
    /// `flags`: see `LineFormat`.
    virtual void FormatLines(double width, std::uint32_t flags, LineAlignment alignment) = 0;
    /// Moves what follows by a length at each of these positions, which ascend (else code 0x4007).
    virtual void SetRunOffsets(std::span<const std::uint32_t> positions, double length) = 0;
    /// Every character in the middle of a cell of its own, as in forms. Answers the width of all.
    virtual double SpreadToCells(double width, double gap) = 0;

    // Texts that name a page number or a title, see `platform/text/AutoText.h`.

    /// Its pattern is empty for plain text, and setting one makes it such a text. Null where that can't be kept.
    virtual IAutoTextPattern* GetAutoTextPattern() = 0;
    /// False when nothing has changed.
    virtual bool UpdateAutoText(IAutoText& source, std::uint32_t page) = 0;

protected:
    ~IRichText() = default;
};

/// One object that shows a whole content of its own.
class IRichComposite : public IRichObject {
public:
    /// Made into objects at the first call. Null when there is none, when it can't be read, and when it leads back
    /// here.
    virtual ISmartPtr<IRichContent> GetRichContent() = 0;
    /// Code 0x4008 for content of another document, and for one that leads back here.
    virtual void SetRichContent(IRichContent& content) = 0;
    /// From the inner content's world to the page.
    virtual qv_matrix GetContentWorldMatrix() = 0;

protected:
    ~IRichComposite() = default;
};

/// Objects in the order in which they are painted. Indices that aren't there are code 0x4003; changing what belongs to
/// a shape is 0x4008.
class IRichCollection {
public:
    virtual IRichContent& GetContent() const = 0;
    /// The group that holds them; null at the top.
    virtual IRichGroup* GetGroup() const = 0;
    virtual std::uint32_t GetCount() const = 0;
    virtual IRichObject& GetItem(std::uint32_t index) const = 0;
    /// -1 for what isn't here.
    virtual std::int32_t IndexOf(const IRichObject& object) const = 0;
    virtual IRichObject& CreateObject(std::uint32_t index, ObjectType type) = 0;
    /// Code 0x4008 for an object that can't be shown here, such as one of another PDF document, or one that shows this
    /// content itself.
    virtual IRichObject& InsertCopy(std::uint32_t index, IRichObject& object) = 0;
    /// A line, a circle and so on; see `IShapeObject`. An unknown kind gives a plain group.
    virtual IRichGroup& CreateShape(std::uint32_t index, std::uint32_t kind) = 0;
    virtual void InsertCopies(std::uint32_t index, IRichCollection& objects) = 0;
    /// The children take the place of their group.
    virtual void Ungroup(std::uint32_t index) = 0;
    virtual void Move(std::uint32_t from, std::uint32_t to) = 0;
    virtual void Remove(std::uint32_t index) = 0;

protected:
    ~IRichCollection() = default;
};

/// What has been copied in a document. Each entry is an object of a content of its own.
class IRichClipboard {
public:
    virtual std::uint32_t GetCount() = 0;
    virtual IRichObject& GetItem(std::uint32_t index) = 0;
    /// Answers the copy.
    virtual IRichObject& Add(std::uint32_t index, IRichObject& object) = 0;
    virtual void Remove(std::uint32_t index) = 0;
    virtual void Clear() = 0;

protected:
    ~IRichClipboard() = default;
};

/// An object with the composites through which it is reached. Code 0x4008 once the object was removed; `GetObject` and
/// `GetParent` then answer null.
class IObjectTrunk : public IRefObject {
public:
    virtual ISmartPtr<IRichContent> GetRootContent() = 0;
    virtual IRichObject* GetObject() const = 0;
    /// From the object's own space to the view of the root content.
    virtual qv_matrix GetMatrix() = 0;
    /// In that view.
    virtual void Transform(const qv_matrix& matrix) = 0;
    /// From the outermost on; negative indices from the innermost: -1, -2. Null beyond both ends.
    virtual IRichComposite* GetComposite(std::int32_t index) const = 0;
    /// This object, a composite, and all around it become the outer levels of `inner`.
    virtual void AppendTo(IObjectTrunk& inner) = 0;
    virtual bool IsValid() const = 0;
    virtual bool IsSameObject(const IObjectTrunk& other) const = 0;
    virtual bool Contains(const IObjectTrunk& other) const = 0;
    virtual bool Equals(const IObjectTrunk& other) const = 0;
    /// The group or composite around the object; null at the top.
    virtual IRichObject* GetParent() const = 0;

protected:
    ~IObjectTrunk() = default;
};

/// How a search goes.
namespace FindOption {
/// A composite that is hit is an answer, and not looked into; or one after its content, if nothing was found there.
constexpr std::uint32_t WholeComposites = 1;
constexpr std::uint32_t CompositesToo = 2;
/// The same for groups.
constexpr std::uint32_t WholeGroups = 4;
constexpr std::uint32_t GroupsToo = 8;
constexpr std::uint32_t TopmostFirst = 0x10;
/// Only what lies wholly inside the rectangle.
constexpr std::uint32_t Inside = 0x20;
/// Those with `ObjectFlag::Hidden`, too.
constexpr std::uint32_t HiddenToo = 0x40;
/// Text is hit on its letters only, a single straight line and a path without a fill only near the line.
constexpr std::uint32_t Letters = 0x80;
constexpr std::uint32_t Lines = 0x100;
} // namespace FindOption

/// Answers one object after the other. Points and rectangles are those of the content's view.
class IObjectFinder : public IRefObject {
public:
    virtual void FindAtPoint(const qv_point& point, std::uint32_t options) = 0;
    virtual void FindInRect(const qv_rect& rect, std::uint32_t options) = 0;
    virtual void FindObject(const IRichObject& object, std::uint32_t options) = 0;
    /// The objects of a tagged piece of the page.
    virtual void FindByMCID(std::int32_t id, std::uint32_t options) = 0;
    /// Null at the end; after that, and before a search, code 0x4008.
    virtual ISmartPtr<IObjectTrunk> FindNext() = 0;
    /// How near to a line is on it.
    virtual double GetTolerance() const = 0;
    virtual void SetTolerance(double distance) = 0;

protected:
    ~IObjectFinder() = default;
};

/// The objects of a page, a form, a page of a converted document, or a clipboard. Without what they are shown by, most
/// questions about places raise 0x4008.
class IRichContent : public IRefObject {
public:
    /// Made from the page at the first call. Code 0x4005, and nothing kept, when it can't be read to its end.
    virtual IRichCollection& GetObjects() = 0;
    virtual bool IsModified() const = 0;
    /// Whether changes go back to the page at all.
    virtual bool GetWriteBack() const = 0;
    virtual void SetWriteBack(bool write_back) = 0;
    /// Units of the content in an inch.
    virtual std::uint32_t GetResolution() const = 0;
    /// From the content to a view at its natural size, whose y axis points down.
    virtual qv_matrix GetViewMatrix() const = 0;
    /// What shows; without such a box, that of the objects.
    virtual qv_rect GetBox() = 0;
    virtual qv_rect GetObjectsBounds() = 0;
    /// Page numbers and the like in texts. Without a source, those of the document. False when nothing has changed.
    virtual bool RefreshAutoText(IAutoText* source, std::uint32_t page) = 0;
    /// The left edge moves right by `left` and the top edge down by `top`. False for what keeps its size.
    virtual bool Resize(double width, double height, double left, double top) = 0;
    virtual void Clear() = 0;
    virtual IRichClipboard& GetClipboard() = 0;

    virtual IPath& CreatePath() = 0;
    virtual IPen& CreatePen(double width) = 0;
    /// Solid ones are black.
    virtual IBrush& CreateBrush(BrushKind kind) = 0;
    virtual ISolidBrush& CreateSolidBrush(const CColorValue& color) = 0;
    virtual IDashStyle& CreateDashStyle() = 0;
    virtual IColorStops& CreateColorStops() = 0;
    /// "Arial" at 10.
    virtual ITextStyle& CreateDefaultTextStyle() = 0;
    /// Empty; for composites and patterns of this content.
    virtual ISmartPtr<IRichContent> CreateSubContent(double width, double height) = 0;
    virtual ISmartPtr<IObjectFinder> CreateObjectFinder() = 0;
    virtual ISmartPtr<ISharedBitmap> CreateSharedBitmap() = 0;

    /// Where edits are recorded, once its options have `UndoOption::RecordsContent`; null for none. Contents inside take
    /// the same one.
    virtual void SetUndoStack(Viewer::IUndoStack* stack) = 0;

protected:
    ~IRichContent() = default;
};

} // namespace QV::Content
