// Makes a document smaller.
#pragma once

#include "pdf/core/DocProps.h"
#include "pdf/transform/cleaning/ImageOptimizer.h"

namespace QV::PDF {

// Carries out the operations for one document. It only refers to the properties, which must
// outlive it, and owns one set of picture settings for each class.
class COptimizer final : public CBaseMemObject, public IOptimizer {
public:
    explicit COptimizer(CDocProps& properties) : properties_(properties) {}

    void CleanDocument(std::uint32_t what) override;
    void OptimizePageTree(std::uint32_t what) override;
    void CleanNamedDestinations(std::uint32_t what) override;
    void CleanOutlines(std::uint32_t what) override;
    void CleanLinks(std::uint32_t what) override;
    void CleanForm(std::uint32_t what) override;
    void CleanStructure(std::uint32_t what) override;
    void OptimizeImages(std::uint32_t what) override;
    void RecompressStreams(std::uint32_t filters) override;
    IImageOptimizer& GetImageOptimizer(ImageClass kind) override { return GetSettings(kind); }

private:
    // Runs `work` and passes on what it throws; the follow-up for changes is done in either case.
    template<class Work>
    void Change(Work work);
    CImageOptimizer& GetSettings(ImageClass kind);
    // Expects bits of ContentKind, not those of Optimize that the public methods take.
    void CleanContents(std::uint32_t what);
    void OptimizeImage(CXOImage& image, std::uint32_t what, bool is_mask);

    CDocProps& properties_;
    CImageOptimizer color_{ImageClass::Color}, grey_{ImageClass::Grey}, black_and_white_{ImageClass::BlackAndWhite};
};

} // namespace QV::PDF
