// Movies, screens and rich media.
#pragma once

#include "pdf/annots/Annot.h"
#include "pdf/annots/AnnotDesign.h"
#include "pdf/annots/media/Media.h"
#include "pdf/annots/media/RichMedia.h"

namespace QV::PDF {

// Gives hosts typed access to the annotation dictionaries of movies, screens and rich media. The
// classes add no state of their own but a screen's type: getters look into the dictionary and
// setters change it there. What belongs to the medium sits one level down, in a dictionary that
// private helpers either look up, with null where there is none, or create when a setter needs it.
// Each class overrides `Draw` to supply the picture for an appearance.
class CMovie final : public CAnnot<IMovie> {
public:
    explicit CMovie(IDictionary* dictionary) : CAnnot(dictionary) {}
    std::uint32_t GetType() const override { return AnnotationType::Movie; }
    void SetAppearance(IXOForm& form, bool) override;

    std::optional<std::u16string> GetTitle() const override { return AnnotEntry::Author.Get(&GetObject()); }
    void SetTitle(std::u16string_view title) override;
    // Width and height share one pair of helpers: index 0 is the width and 1 the height, for
    // reading as well as for writing.
    std::int32_t GetWidth() const override { return GetSide(0); }
    void SetWidth(std::int32_t width) override { SetSide(0, width); }
    std::int32_t GetHeight() const override { return GetSide(1); }
    void SetHeight(std::int32_t height) override { SetSide(1, height); }
    std::int32_t GetRotate() const override { return Rotate.Get(GetFilm()); }
    // Takes the annotation and the key, not `GetFilm()`, because a movie without that dictionary
    // would give null and leave nothing to write to.
    void SetRotate(std::int32_t degrees) override { Rotate.Set(GetObject(), FilmKey, degrees); }
    ISmartPtr<IFileRef> GetFile() const override;
    void SetFile(const IFileRef& file) override;
    ISmartPtr<IImageObject> GetPoster(bool& is_first_picture) const override;
    void SetPoster(const IImageObject* poster, bool is_first_picture) override;
    PlayMode GetMode() const override;
    void SetMode(PlayMode mode) override;

private:
    std::optional<SDrawnBox> Draw(CAppearanceBuilder& builder, AppearanceKind kind) override;

    static constexpr std::string_view FilmKey = "Movie";
    static constexpr CIntegerEntry<std::int32_t> Rotate{"Rotate"};

    IDictionary* GetFilm() const { return GetObject().GetDictionary(FilmKey); }
    IDictionary& MakeFilm() { return EnsureDictionary(GetObject(), FilmKey, false); }
    std::int32_t GetSide(std::uint32_t index) const;
    void SetSide(std::uint32_t index, std::int32_t length);
};

class CScreen final : public CAnnot<IScreen> {
public:
    /// Trap networks are screens, too.
    explicit CScreen(IDictionary* dictionary) : CAnnot(dictionary), type_(GetAnnotTypeBit(*dictionary)) {}
    std::uint32_t GetType() const override { return type_; }

    std::optional<std::u16string> GetTitle() const override { return AnnotEntry::Author.Get(&GetObject()); }
    void SetTitle(std::u16string_view title) override;
    // Made anew at each call around the annotation's dictionary, so don't compare the pointers of
    // two calls.
    ISmartPtr<IAnnotDesignEx> GetDesign() override { return MakeRef<CAnnotDesign>(GetObject()); }
    ISmartPtr<IMediaRendition> GetRendition() const override;
    ISmartPtr<IActionRendition> GetRenditionAction(bool create) override;

private:
    std::optional<SDrawnBox> Draw(CAppearanceBuilder& builder, AppearanceKind kind) override;

    // Taken from the dictionary once, in the constructor. A later change of the dictionary's
    // subtype doesn't alter what `GetType` answers.
    std::uint32_t type_;
};

class CRichMedia final : public CAnnot<IRichMedia> {
public:
    explicit CRichMedia(IDictionary* dictionary) : CAnnot(dictionary) {}
    std::uint32_t GetType() const override { return AnnotationType::RichMedia; }

    SRichMediaSettings GetSettings() const override;
    void SetSettings(const SRichMediaSettings& settings) override;
    ISmartPtr<IRawProps> GetWindow() const override;
    ISmartPtr<I3DView> GetView() const override;
    void SetView(const I3DView& view) override
    {
        // Compares addresses, not contents: a view that `GetView` has just returned is the chosen
        // one already, and storing it again would be an edit without effect.
        if (GetView().Get() != &view) StoreChoice("View", view);
    }
    ISmartPtr<IRichMediaScene> GetConfiguration() const override;
    void SetConfiguration(const IRichMediaScene& configuration) override
    {
        // The same test as for views. Where nothing is chosen yet, null differs from the address
        // of any configuration, so the first one gets stored.
        if (GetConfiguration().Get() != &configuration) StoreChoice("Configuration", configuration);
    }
    ISmartPtr<IRichMediaContent> GetContent(bool create) override;

private:
    std::optional<SDrawnBox> Draw(CAppearanceBuilder& builder, AppearanceKind kind) override;

    /// Below "RichMediaSettings".
    IDictionary* FindSettings(std::string_view key, std::string_view inner = {}) const;
    // Returns a reference, so callers have a dictionary to write to, while `FindSettings` may end
    // in null and suits getters.
    IDictionary& MakeSettings(std::string_view key);
    void StoreChoice(std::string_view key, const IRefObject& object);
};

} // namespace QV::PDF
