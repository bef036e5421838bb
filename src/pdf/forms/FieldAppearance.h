// How widgets look, from the values of their fields and their design.
#pragma once

#include "pdf/annots/Annot.h"
#include "pdf/annots/AnnotDesign.h"
#include "pdf/forms/FieldTree.h"
#include "pdf/forms/FieldValues.h"

namespace QV::PDF {

class IBarcodeImage;

/// An item of a list, in units of the page.
struct SOptionLine {
    double height = 0;
    double font_size = 0;
};

/// Made on the stack for one widget. It reads the file alone and opens no form. Signatures and widgets without area
/// have no look of their own.
class CFieldAppearance {
public:
    explicit CFieldAppearance(IDictionary& widget);

    /// For a look at the widget in its present state.
    std::optional<SDrawnBox> Draw(CAppearanceBuilder& builder, AppearanceKind kind) const;
    /// Stores all looks that the kind of field has. False without one.
    bool Store();
    /// Only that of a check box or radio button which is on; other states stay as they are.
    void StoreOnState(std::string_view name);
    /// For the list of a choice field. No height when it has no room for text.
    SOptionLine MeasureOptions() const;

private:
    /// Inside of the border, which may have been too thick.
    struct SFrame {
        qv_rect content;
        BorderStyle style = BorderStyle::Solid;
        double width = 0;
        /// What texts keep away from the content's sides.
        double GetInset() const { return IsRaised() ? 2 * width : width; }
        bool IsRaised() const { return style == BorderStyle::Beveled || style == BorderStyle::Inset; }
    };
    SFrame GetFrame() const;
    void DrawBackground(CAppearanceBuilder& builder, const CColorValue& color) const;
    void DrawBorder(CAppearanceBuilder& builder, const SFrame& frame, bool is_down) const;
    void DrawRoundBorder(CAppearanceBuilder& builder, const SFrame& frame, bool is_down) const;
    void DrawBevel(CAppearanceBuilder& builder, const SFrame& frame, bool is_down) const;
    CColorValue GetBevelColor(BorderStyle style, bool is_upper_left, bool is_down) const;
    void SetStroke(CAppearanceBuilder& builder, const SFrame& frame) const;

    void DrawBarcode(CAppearanceBuilder& builder, const IBarcodeImage& settings) const;
    void DrawText(CAppearanceBuilder& builder) const;
    void DrawCombLines(CAppearanceBuilder& builder, const SFrame& frame, std::uint32_t cells) const;
    void DrawTextValue(CAppearanceBuilder& builder, SFrame frame, std::uint32_t cells) const;
    void DrawChoice(CAppearanceBuilder& builder) const;
    void DrawChosenText(CAppearanceBuilder& builder, const SFrame& frame) const;
    void DrawOptions(CAppearanceBuilder& builder, const SFrame& frame) const;
    double FitOptions(CAppearanceBuilder& builder, const CChoiceOptions& options, double width,
                      SDefaultAppearance& look) const;

    void DrawPushButton(CAppearanceBuilder& builder, ButtonState state) const;
    void DrawFace(CAppearanceBuilder& builder, const qv_rect& face, ButtonState state) const;
    void DrawFaceParts(CAppearanceBuilder& builder, const qv_rect& face, std::u16string_view caption,
                       IImageObject& icon) const;
    bool HasOwnLook(ButtonState state) const;
    void DrawSymbolBox(CAppearanceBuilder& builder, bool is_on, bool is_down) const;

    template<class Drawing>
    IObject* MakeForm(Drawing draw) const;
    IDictionary* MakeStates(std::string_view name, bool is_down) const;

    IDictionary& widget_;
    IDictionary& field_;
    const ISmartPtr<CAnnotDesign> design_;
    const FieldType type_;
    /// At (0, 0), with its sides exchanged when the widget is turned on its side.
    qv_rect box_;
    qv_matrix matrix_;
    CColorValue background_, border_color_;
};

/// The same colour with a quarter less light.
CColorValue DarkenColor(const CColorValue& color);

} // namespace QV::PDF
