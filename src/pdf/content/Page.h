// One page of a document.
#pragma once

#include "base/Matrix.h"
#include "pdf/content/ContentWalker.h"
#include "pdf/core/DocObject.h"

namespace QV::PDF {

class IPage : public IRefObject {
public:
    /// As the file has it, which may come from an ancestor; not cut to the media box.
    virtual qv_rect GetMediaBox() const = 0;
    virtual qv_rect GetCropBox() const = 0;
    /// What shows: the crop box within the media box, or the media box where nothing would be left.
    virtual qv_rect GetBoxRect() const = 0;
    /// Clockwise: 0, 90, 180 or 270.
    virtual std::int32_t GetRotate() const = 0;
    /// Units of 1/72 inch that one unit of the page stands for.
    virtual double GetUserUnit() const = 0;
    /// Width and height as shown, turned and in points.
    virtual qv_size GetDisplaySize() const = 0;
    /// From the page to a device whose y axis points down: the corner of the picture comes to (x, y).
    virtual qv_matrix GetDisplayMatrix(double zoom, std::int32_t rotation, double x, double y,
                                       double dots_per_inch) const = 0;

protected:
    ~IPage() = default;
};

class IPageEx : public IPage {
public:
    virtual IDictionary& GetDictionary() const = 0;
    /// May come from an ancestor; null when there are none.
    virtual IDictionary* GetResourceDictionary() const = 0;
    /// Read at the first call and kept until `Compact`, or until somebody else changes "Contents".
    virtual ISmartPtr<Content::CContentStream> GetContentStream() = 0;

protected:
    ~IPageEx() = default;
};

class CPage final : public CDocObjectT<IPageEx> {
public:
    /// Null for what is no dictionary, and for one that is in use as something else.
    static ISmartPtr<IPageEx> FromObject(IDictionary* dictionary);
    explicit CPage(IDictionary* dictionary) : CDocObjectT(dictionary) {}

    std::uint32_t GetKind() const override { return 12; }
    void Flush() override;
    void Compact(std::uint32_t flags) override;

    qv_rect GetMediaBox() const override;
    qv_rect GetCropBox() const override;
    qv_rect GetBoxRect() const override;
    std::int32_t GetRotate() const override;
    double GetUserUnit() const override;
    qv_size GetDisplaySize() const override;
    qv_matrix GetDisplayMatrix(double zoom, std::int32_t rotation, double x, double y,
                               double dots_per_inch) const override;

    IDictionary& GetDictionary() const override { return GetObject(); }
    IDictionary* GetResourceDictionary() const override;
    ISmartPtr<Content::CContentStream> GetContentStream() override;

private:
    /// What "Contents" led to, and the last change there.
    using ContentState = std::vector<std::pair<IObject*, std::uint64_t>>;
    ContentState GetContentState() const;

    ISmartPtr<Content::CContentStream> content_;
    ContentState content_state_;
};

} // namespace QV::PDF
