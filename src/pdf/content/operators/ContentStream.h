// The content of a page, form or glyph as a list of operators: read, changed, made and written.
#pragma once

#include "base/RefObject.h"
#include "pdf/content/operators/Operators.h"
#include "platform/streams/Stream.h"

#include <memory>
#include <span>
#include <vector>

namespace QV::Graphics {
class IBitmapDataEx;
}
namespace QV::PDF {
class IDictionary;
class IObject;
} // namespace QV::PDF

namespace QV::PDF::Content {

class CContentReader;

/// A piece of text in `TJ`, and the move behind it in thousandths of text space.
struct TextItem {
    std::string bytes;
    double adjustment = 0;
};

/// Those of one operator in the making. Text that follows without a move joins the piece before.
class CTextItems {
public:
    void AddBytes(std::string_view bytes)
    {
        if (bytes.empty()) return;
        if (items_.empty() || items_.back().adjustment != 0) items_.emplace_back();
        items_.back().bytes += bytes;
    }
    void AddMove(double thousandths)
    {
        if (items_.empty()) items_.emplace_back();
        items_.back().adjustment += thousandths;
    }
    const std::vector<TextItem>& Get() const { return items_; }

private:
    std::vector<TextItem> items_;
};

/// Operators and all that they hold live as long as the stream, or as the one that they were moved to. Whoever walks
/// them holds a reference: pages drop their content when they fall out of use.
class CContentStream final : public CRefCounter<IRefObject> {
public:
    CContentStream();
    ~CContentStream() override;
    /// Operators live in memory that others use, too: for many small ones.
    explicit CContentStream(const std::shared_ptr<OS::CClusterHeap>& heap);
    /// See `Load`.
    CContentStream(const StreamPtr& data, IDictionary* resources) : CContentStream() { Load(data, resources); }

    /// Appends what the decoded data hold. What could not be read is missing, and `IsValid` is false from then on. The
    /// resources, which may be null, tell how many components the colour spaces of inline images have.
    bool Load(const StreamPtr& data, IDictionary* resources);
    /// The same for the "Contents" of a page. A part of it that can't be decoded is missing.
    bool LoadContents(IObject* contents, IDictionary* resources);
    /// The same a bit at a time: before `ReadMore` has answered false, the operators are not to be used.
    void BeginContents(IObject* contents, IDictionary* resources);
    /// At most so many operators, 0 for all that are left. True while more remain.
    bool ReadMore(std::uint32_t operators);

    std::vector<IOperator*>& GetOperators() { return operators_; }
    const std::vector<IOperator*>& GetOperators() const { return operators_; }
    /// A list that is incomplete may be shown and searched, but never written back.
    bool IsValid() const { return is_valid_; }
    /// It is incomplete since the rest would have taken too much memory.
    bool IsCutOff() const { return is_cut_off_; }
    /// There was a keyword that is no operator, or a number that others don't read as one. Neither is written again.
    bool HasOddities() const { return has_oddities_; }
    /// Whoever changes the operators says so.
    void SetModified(bool modified) { is_modified_ = modified; }
    bool IsModified() const { return is_modified_; }

    /// Appends an operator, with its operands in the order of the file: `Add<Operator_m>(x, y)`. Names and texts are
    /// copied; without data (`{}`) they are missing. Operators whose operands vary have functions of their own below.
    template<class T, class... Operands>
    T& Add(Operands&&... operands)
    {
        T* op = heap_->New<T>();
        if constexpr (sizeof...(Operands) != 0) {
            static_assert(std::tuple_size_v<decltype(T::Fields())> == sizeof...(Operands));
            std::apply([&](auto... fields) { (Assign(op->*fields, operands), ...); }, T::Fields());
        }
        operators_.push_back(op);
        return *op;
    }
    /// `cm`, `Tm`.
    template<class T>
    void AddMatrix(const qv_matrix& m)
    {
        Add<T>(m.a, m.b, m.c, m.d, m.e, m.f);
    }
    /// `SC`, `SCN`, `scn`: a colour, a pattern, or both. At most 32 components count.
    template<class T>
    void AddColor(std::span<const float> components, std::string_view pattern = {})
    {
        T& op = Add<T>();
        op.count = std::uint32_t(std::min<std::size_t>(components.size(), 32));
        float* copy = static_cast<float*>(heap_->Alloc(op.count * sizeof(float)));
        std::copy_n(components.begin(), op.count, copy);
        op.components = copy;
        if (!pattern.empty()) Assign(op.pattern, pattern);
    }
    /// `BDC`, `DP`: the property list stands in the resources, or here.
    template<class T>
    void AddMark(std::string_view tag, std::string_view properties)
    {
        T& op = Add<T>();
        Assign(op.tag, tag);
        Assign(op.properties_name, properties);
    }
    template<class T>
    void AddMark(std::string_view tag, IDictionary& properties)
    {
        COperandDict* copy = MakeOperandDict(properties);
        T& op = Add<T>();
        Assign(op.tag, tag);
        op.properties = copy;
    }
    void AddDashes(std::span<const float> dashes, double phase);
    /// Leaves out what says nothing: items without text and move, an empty text in front, a move of 0 at the end.
    void AddText(std::span<const TextItem> items);

    /// Grey, RGB or CMYK pictures only: code 0x4005 for others.
    void AddInlineImage(Graphics::IBitmapDataEx& bitmap, bool is_mask = false);

    /// For operands that are made elsewhere.
    OS::CClusterHeap& GetHeap() { return *heap_; }

    /// As a content stream, rewound.
    StreamPtr Write() const;
    /// How many states the content has open at its lowest point, which is below 0 when it closes more than it opened,
    /// and at its end. `Open` and `Close` add what has to stand around such content, so that its state stays its own.
    struct Nesting {
        std::int32_t lowest = 0;
        std::int32_t end = 0;

        /// There is anything at all.
        bool has_content = false;

        bool IsBalanced() const { return lowest == 0 && end == 0; }
        /// Of both together, this one first.
        Nesting Then(const Nesting& next) const
        {
            return {std::min(lowest, end + next.lowest), end + next.end, has_content || next.has_content};
        }
        void Open(CContentStream& before) const;
        void Close(CContentStream& after) const;
    };
    Nesting GetNesting() const;

    /// For operators of another content that stand here as well.
    void KeepAlive(const CContentStream& other)
    {
        other_heaps_.push_back(other.heap_);
        other_heaps_.insert(other_heaps_.end(), other.other_heaps_.begin(), other.other_heaps_.end());
    }
    /// Hands all operators on, in front of the target's own or behind them, and is empty afterwards.
    void MoveOperatorsTo(CContentStream& target, bool prepend);

private:
    static void Assign(float& field, double value) { field = float(value); }
    static void Assign(std::int32_t& field, std::int32_t value) { field = value; }
    template<class Text>
    requires std::derived_from<Text, std::string_view>
    void Assign(Text& field, std::string_view value)
    {
        if (value.data()) field = {KeepBytes(*heap_, value)};
    }
    static void Assign(COperandArray*& field, COperandArray* value) { field = value; }
    COperandDict* MakeOperandDict(IDictionary& dictionary);

    std::shared_ptr<OS::CClusterHeap> heap_;
    /// Of operators that were moved here.
    std::vector<std::shared_ptr<OS::CClusterHeap>> other_heaps_;
    std::vector<IOperator*> operators_;
    std::unique_ptr<CContentReader> reader_;
    bool is_valid_ = true;
    bool is_cut_off_ = false;
    bool is_modified_ = false;
    bool has_oddities_ = false;
};

/// The decoded data of a page's "Contents": a stream, an array of streams, or nothing. What can't be decoded is
/// missing, and `is_complete`, if given, becomes false. Code 0x400B while the document waits for its password.
StreamPtr GetContentData(IObject* contents, bool* is_complete = nullptr);

} // namespace QV::PDF::Content
