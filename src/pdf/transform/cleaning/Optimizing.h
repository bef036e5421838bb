// Making a document smaller, as hosts ask for it.
#pragma once

#include <cstdint>

namespace QV::PDF {

/// What a picture can show, and what optimisers are told about such pictures.
enum class ImageClass : std::uint32_t { Color = 1, Grey = 2, BlackAndWhite = 4 };

/// How pictures of one class are made smaller. Code 0x4007 for values that make no sense; the old ones stay then.
class IImageOptimizer {
public:
    /// As `ImageFilter` numbers them: none, Flate, DCT, JPX, or fax for black and white. `Unknown`, as at first, keeps
    /// that of each picture.
    virtual std::uint32_t GetCompression() const = 0;
    virtual void SetCompression(std::uint32_t filter) = 0;
    /// 0 to 100, for DCT and JPX; 75 at first.
    virtual std::uint32_t GetQuality() const = 0;
    virtual void SetQuality(std::uint32_t quality) = 0;

    /// Pictures with fewer pixels keep their size. At least 255; 0xFFFFFF at first.
    virtual std::uint32_t GetPixelThreshold() const = 0;
    virtual void SetPixelThreshold(std::uint32_t pixels) = 0;
    /// From 15 on, it is divided by the threshold and takes the place of the factor. 0 at first.
    virtual std::uint32_t GetScaleBase() const = 0;
    virtual void SetScaleBase(std::uint32_t base) = 0;
    /// Between 0.01 and 0.99, without these; 0.5 at first.
    virtual double GetScaleFactor() const = 0;
    virtual void SetScaleFactor(double factor) = 0;
    /// As bitmaps number them, see `platform/graphics/BitmapData.h`; 4 at first.
    virtual std::uint32_t GetResampleMode() const = 0;
    virtual void SetResampleMode(std::uint32_t mode) = 0;

    /// What these pictures become when classes are changed; at first what they are.
    virtual ImageClass GetTargetClass() const = 0;
    virtual void SetTargetClass(ImageClass target) = 0;

protected:
    ~IImageOptimizer() = default;
};

/// What each operation is to do; sets of these.
namespace Optimize {
// The document.
constexpr std::uint32_t Scripts = 0x01;
/// "Info" and the packet of metadata.
constexpr std::uint32_t Information = 0x02;
constexpr std::uint32_t PrintPreferences = 0x04;
/// What programs keep in the file for themselves.
constexpr std::uint32_t PrivateData = 0x08;
/// As scanners put it under their pictures: their pages can't be searched afterwards.
constexpr std::uint32_t InvisibleText = 0x10;
constexpr std::uint32_t UnusedFonts = 0x20;
constexpr std::uint32_t UnusedObjects = 0x40;

// The pages.
constexpr std::uint32_t PageTree = 0x01;
constexpr std::uint32_t Thumbnails = 0x02;

// Names of places, bookmarks and links. Articles go with the names.
/// Those that lead to no page of the document. Pages that were removed stay in the file as long as something leads to
/// them.
constexpr std::uint32_t BrokenPlaces = 0x01;
/// Actions that go to a place become that place.
constexpr std::uint32_t GoToActions = 0x02;
/// Names of places become the places themselves.
constexpr std::uint32_t PlaceNames = 0x04;

// The form.
/// Fields that no page shows, and widgets without a field.
constexpr std::uint32_t BrokenFields = 0x01;
/// A field with one widget becomes one dictionary with it.
constexpr std::uint32_t MergeFields = 0x02;
/// Fields become a part of their pages.
constexpr std::uint32_t FlattenForm = 0x04;

// The logical structure.
constexpr std::uint32_t AllStructure = 0x01;
/// What belongs to pages that are gone.
constexpr std::uint32_t LostStructure = 0x02;

// Pictures.
constexpr std::uint32_t ScaleImages = 0x01;
constexpr std::uint32_t RecompressImages = 0x02;
constexpr std::uint32_t ChangeImageClass = 0x04;

// Streams, by the filters that they have: a bit for each `ImageFilter`, the first one for none.
/// All whose bytes come back as they were.
constexpr std::uint32_t PlainStreams = 0x3F;
} // namespace Optimize

/// Belongs to its document and is gone when that is loaded anew. All changes are made in memory; a full save writes the
/// smaller file. Nothing of it can be undone, and what could be undone before can't be any more.
class IOptimizer {
public:
    virtual void CleanDocument(std::uint32_t what) = 0;
    virtual void OptimizePageTree(std::uint32_t what) = 0;
    virtual void CleanNamedDestinations(std::uint32_t what) = 0;
    virtual void CleanOutlines(std::uint32_t what) = 0;
    virtual void CleanLinks(std::uint32_t what) = 0;
    virtual void CleanForm(std::uint32_t what) = 0;
    virtual void CleanStructure(std::uint32_t what) = 0;
    /// With the settings below. Pictures that can't be read stay as they are.
    virtual void OptimizeImages(std::uint32_t what) = 0;
    /// Only data that get shorter are replaced. Equal pictures, font programs and the like are kept once.
    virtual void RecompressStreams(std::uint32_t filters) = 0;
    /// The settings stay with the optimiser. Code 0x4007 for other classes.
    virtual IImageOptimizer& GetImageOptimizer(ImageClass kind) = 0;

protected:
    ~IOptimizer() = default;
};

} // namespace QV::PDF
