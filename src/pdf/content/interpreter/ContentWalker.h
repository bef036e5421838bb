// Runs content: keeps the graphics state and tells a receiver what is painted.
//
// Whoever draws, measures, extracts or lists page content is one receiver. The walk goes into forms and Type 3 glyphs
// by itself, and can rest after any number of operators.
#pragma once

#include "base/Guards.h"
#include "pdf/content/interpreter/TextCodes.h"
#include "pdf/content/operators/ContentStream.h"
#include "system/drawing/Geometry.h"

#include <optional>
#include <span>

namespace QV::PDF::Content {

struct PathPaint {
    std::optional<Drawing::FillRule> fill;
    bool stroke = false;
    /// After the painting the path becomes a part of the clip.
    std::optional<Drawing::FillRule> clip;
};

/// Content that is being run: that of a page, a form or a glyph.
struct ContentLevel {
    /// Others may share it: who wants to change its operators reads the owner's content anew, where each operator has
    /// the same number.
    ISmartPtr<CContentStream> content;
    /// Either may be null.
    IDictionary* resources = nullptr;
    IDictionary* owner = nullptr;
    /// Another one each time that the same content is run.
    std::uint32_t entry = 0;
};

/// A form that is shown, on the way from a page to some of its text.
struct FormCall {
    /// Null for other content, such as that of a glyph.
    IStreamObject* form;
    /// The number of the operator that shows it, in the content around it.
    std::uint32_t op;
    std::uint32_t entry;
};

/// Bytes of a text operand in the innermost content.
struct TextOrigin {
    /// The number of the operator.
    std::uint32_t op = 0;
    /// In the array of `TJ`; 0 for the other operators.
    std::uint32_t item = 0;
    std::uint32_t begin = 0, end = 0;
};

/// One shown code.
struct ShownGlyph {
    IFontEx& font;
    std::uint32_t code;
    /// Advance in em.
    double width;
    /// From em space, y up, to user space.
    qv_matrix matrix;
    TextOrigin origin;
};

/// One whole text operand.
struct ShownText {
    IFontEx& font;
    std::string_view bytes;
    /// The text matrix in front of it and behind it.
    qv_matrix before, after;
    /// Its place was set by an operator; else it goes on behind the text before.
    bool is_placed;
    TextOrigin origin;
};

class IContentReceiver {
public:
    virtual ~IContentReceiver() = default;

    virtual void SaveState() {}
    virtual void RestoreState() {}

    // Paths, in user space.
    virtual void MoveTo(double, double) {}
    virtual void LineTo(double, double) {}
    virtual void CurveTo(double, double, double, double, double, double) {}
    virtual void ClosePath() {}
    virtual void PaintPath(const PathPaint&) {}

    virtual void BeginText() {}
    virtual void ShowGlyph(const ShownGlyph&) {}
    /// After its glyphs.
    virtual void ShowText(const ShownText&) {}
    /// True for a receiver that gets many glyphs at a time, through `ShowGlyphs` instead of the two above. Only those
    /// that are content come one by one even so.
    virtual bool TakesStrings() const { return false; }
    /// They belong to one operator, so that they differ in nothing but their codes, widths and places.
    virtual void ShowGlyphs(std::span<const ShownGlyph>) {}
    /// Text that was shown for clipping counts from here on.
    virtual void EndText() {}

    virtual void PaintShading(IDictionary&) {}
    virtual void DrawImage(IStreamObject&) {}
    virtual void DrawInlineImage(const Operator_BI&, IDictionary* resources) { (void)resources; }

    /// True for a form that the receiver takes as it is: nobody looks inside, however deep it lies. The state is that
    /// of the content that shows it.
    virtual bool TakeForm(IStreamObject&) { return false; }
    /// The state is saved and holds the form's matrix. False: the form is left out.
    virtual bool BeginForm(IStreamObject&) { return true; }
    virtual void EndForm(IStreamObject&) {}
    /// Glyphs that are content themselves. False: only `ShowGlyph` is called for them.
    virtual bool WantsGlyphContent() const { return false; }
    /// Around the content of one glyph, whose matrix the state holds.
    virtual void BeginGlyph(const CContentStream&) {}
    virtual void EndGlyph() {}

    /// `properties` is the property list when it stands in the resources; else null, and the operator may hold it.
    virtual void BeginMarkedContent(std::string_view, IDictionary*) {}
    virtual void EndMarkedContent() {}
    virtual void AddMarkPoint(std::string_view, IDictionary*) {}
    /// The dictionary of `gs`, once the state has what it knows of it.
    virtual void ApplySettings(IDictionary&) {}
    /// False while what is painted does not show, as on a layer that is switched off.
    virtual bool IsVisible() const { return true; }
};

class CContentWalker {
public:
    /// While one lives, other walks are a part of this one, as those of masks and cells are that a receiver begins
    /// while it is called: they see the names that this content sees, and take from its steps.
    class CInside {
    public:
        explicit CInside(CContentWalker& walker);
        ~CInside();
        CInside(const CInside&) = delete;
        CInside& operator=(const CInside&) = delete;

    private:
        CContentWalker& walker_;
    };

    /// The state that the content begins with comes from `initial`.
    CContentWalker(IContentReceiver& receiver, IDOMService& service, const GraphicsState& initial = {});

    /// Puts content before what is still to be done. `owner`, which may be null, is not entered a second time
    /// meanwhile; that of a page tells which names stand above it.
    void Begin(const ISmartPtr<CContentStream>& content, IDictionary* resources, IDictionary* owner = nullptr);
    /// Takes the innermost content off before its end.
    void End() { Pop(); }
    /// The content of a form, with its matrix, as `Do` shows it. False when it is left out.
    bool BeginForm(IStreamObject& form);
    /// Goes on for at most so many operators; 0 for all. False once everything is done. After the last one of a number
    /// its state is still there.
    bool Run(std::uint32_t operators = 0);

    /// True for content that the running walk is in, or one that waits for it: a pattern's cell, mask or glyph must not
    /// draw itself. Walks that merely rest don't count.
    static bool IsEntered(const IDictionary& owner);

    /// What the content has left unfinished; its receiver has to forget it, too.
    void ForgetPath()
    {
        has_path_ = false;
        pending_clip_.reset();
    }
    GraphicsState& GetState() { return states_.back(); }
    const GraphicsState& GetState() const { return states_.back(); }
    IDictionary* GetResources() const { return frames_.empty() ? nullptr : frames_.back().resources; }
    /// What a name means here: in the resources of this content, else of the content that shows it, else further up the
    /// page tree. Null when it is nowhere.
    IObject* FindResource(std::string_view category, std::string_view name) const;
    /// The innermost content. For receivers, while they are called, and after each step of `Run`.
    const ContentLevel& GetLevel() const { return frames_.back(); }
    /// How that content is reached; the outermost form comes first.
    std::vector<FormCall> ListCalls() const;
    /// The number of the operator there that is being run.
    std::uint32_t GetOperatorNumber() const { return std::uint32_t(frames_.back().next - 1); }
    /// False when some of the content could not be read.
    bool IsComplete() const { return is_complete_; }
    /// Something was left out because it would take too long or lies too deep.
    bool IsCutOff() const { return is_cut_off_; }
    /// Something was left out because it draws itself.
    bool HasEndless() const { return has_endless_; }
    /// Counts work besides operators and letters, one step for what takes as long as one of these. False, and the end
    /// of the walk, when the page has had its share.
    bool TakeSteps(std::uint64_t steps);
    /// The same for the walk that is running; true when there is none.
    static bool TakeRunningSteps(std::uint64_t steps);
    /// Gives up what is still to be done: the receiver is told that every form ends.
    void Stop();

private:
    struct Frame : ContentLevel {
        IStreamObject* form = nullptr;
        std::size_t next = 0;
        std::size_t base_depth = 0;
    };

    /// False for content that draws itself or lies too deep.
    bool CanEnter(const IDictionary& owner);
    void Push(Frame&& frame);
    /// Until so many frames are left.
    bool RunDownTo(std::size_t depth, std::uint32_t operators);
    void Pop();
    void Save();
    void Restore();
    bool IsLost(std::string_view category, std::string_view name) const;
    /// `source` becomes what the resources have, null for a device space.
    ColorSpacePtr FindColorSpace(std::string_view name, IObject*& source) const;
    const ColorSpacePtr& GetDeviceSpace(ColorSpaceFamily family) const;

    void SelectColorSpace(ColorState& color, std::string_view name);
    void SetDeviceColor(ColorState& color, ColorSpaceFamily family, std::initializer_list<float> components);
    template<OperatorId Id>
    void SetColor(ColorState& color, const ColorOperator<Id>& op);
    void ApplyExtGState(IDictionary& settings);
    void ApplyDashes(IArray* array);

    void BeginFigure(double x, double y);
    void PaintPath(std::optional<Drawing::FillRule> fill, bool stroke);
    void MoveText(double x, double y);
    void ShowString(std::string_view text);
    void ShowText(std::string_view text, std::uint32_t item = 0);
    void GatherGlyphs(std::string_view text, std::uint32_t item);
    void ShowGathered();
    void ShowGlyphContent(std::uint32_t code, const qv_matrix& matrix);
    IDictionary* FindProperties(const Name& name) const;

    // One handler an operator; those without one change nothing that counts here.
    template<class T>
    void Handle(const T&)
    {}
    void Handle(const Operator_q&);
    void Handle(const Operator_Q&);
    void Handle(const Operator_cm& op);
    void Handle(const Operator_w& op);
    void Handle(const Operator_J& op);
    void Handle(const Operator_j& op);
    void Handle(const Operator_M& op);
    void Handle(const Operator_d& op);
    void Handle(const Operator_ri& op);
    void Handle(const Operator_gs& op);
    void Handle(const Operator_m& op);
    void Handle(const Operator_l& op);
    void Handle(const Operator_c& op);
    void Handle(const Operator_v& op);
    void Handle(const Operator_y& op);
    void Handle(const Operator_re& op);
    void Handle(const Operator_h&);
    void Handle(const Operator_b&);
    void Handle(const Operator_B&);
    void Handle(const Operator_b_a&);
    void Handle(const Operator_B_a&);
    void Handle(const Operator_f&);
    void Handle(const Operator_F&);
    void Handle(const Operator_f_a&);
    void Handle(const Operator_s&);
    void Handle(const Operator_S&);
    void Handle(const Operator_n&);
    void Handle(const Operator_W&);
    void Handle(const Operator_W_a&);
    void Handle(const Operator_CS& op);
    void Handle(const Operator_cs& op);
    void Handle(const Operator_G& op);
    void Handle(const Operator_g& op);
    void Handle(const Operator_RG& op);
    void Handle(const Operator_rg& op);
    void Handle(const Operator_K& op);
    void Handle(const Operator_k& op);
    void Handle(const Operator_SC& op);
    void Handle(const Operator_SCN& op);
    void Handle(const Operator_scn& op);
    void Handle(const Operator_sh& op);
    void Handle(const Operator_Do& op);
    void Handle(const Operator_BI& op);
    void Handle(const Operator_BT&);
    void Handle(const Operator_ET&);
    void Handle(const Operator_Tc& op);
    void Handle(const Operator_Tw& op);
    void Handle(const Operator_Tz& op);
    void Handle(const Operator_TL& op);
    void Handle(const Operator_Tf& op);
    void Handle(const Operator_Tr& op);
    void Handle(const Operator_Ts& op);
    void Handle(const Operator_Td& op);
    void Handle(const Operator_TD& op);
    void Handle(const Operator_Tm& op);
    void Handle(const Operator_T_a&);
    void Handle(const Operator_Tj& op);
    void Handle(const Operator_TJ& op);
    void Handle(const Operator_q_1& op);
    void Handle(const Operator_q_2& op);
    void Handle(const Operator_d1&);
    void Handle(const Operator_BMC& op);
    void Handle(const Operator_BDC& op);
    void Handle(const Operator_EMC&);
    void Handle(const Operator_MP& op);
    void Handle(const Operator_DP& op);

    IContentReceiver& receiver_;
    IDOMService& service_;
    std::vector<GraphicsState> states_;
    bool is_complete_ = true;
    bool is_cut_off_ = false;
    bool has_endless_ = false;
    std::vector<Frame> frames_;
    /// What stands above the page.
    std::vector<IDictionary*> inherited_;
    std::optional<Drawing::FillRule> pending_clip_;
    qv_point current_, figure_start_;
    bool has_path_ = false;
    /// See `ShownText`.
    bool is_text_placed_ = false;
    /// For `ShowGlyphs`.
    std::vector<ShownGlyph> gathered_;
    std::uint32_t entries_ = 0;
    CStepBudget operators_left_;
    /// The walk in which this one runs.
    CContentWalker* outer_ = nullptr;
};

} // namespace QV::PDF::Content
