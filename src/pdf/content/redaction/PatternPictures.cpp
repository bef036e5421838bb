#include "pdf/content/redaction/PatternPictures.h"

#include "pdf/content/interpreter/ContentWalker.h"
#include "pdf/content/xoforms/ContentCache.h"

namespace QV::PDF::Content {

namespace {

/// With the matrix that leads from the picture to the content that shows it.
using DrawnPictures = std::vector<std::pair<IStreamObject*, qv_matrix>>;

class CPictureFinder final : public IContentReceiver {
public:
    explicit CPictureFinder(IDOMService& service) : walker_(*this, service) {}

    void Run(IStreamObject& form, IDictionary* resources)
    {
        walker_.Begin(GetSharedContent(form, resources), resources);
        walker_.Run();
    }
    void DrawImage(IStreamObject& image) override { found.emplace_back(&image, walker_.GetState().matrix); }

    DrawnPictures found;

private:
    CContentWalker walker_;
};

DrawnPictures FindPictures(const SFilling& filling)
{
    IDictionary* own = filling.cell->GetDictionary("Resources");
    CPictureFinder finder(filling.cell->GetOwner());
    try {
        finder.Run(*filling.cell, own ? own : filling.resources);
    } catch (const CException& error) {
        // What can't be read shows nothing.
        if (error.GetCode() == Error::OutOfMemory) throw;
    }
    return std::move(finder.found);
}

} // namespace

PictureParts FindShownPictures(std::span<const SFilling> fillings)
{
    PictureParts parts;
    std::map<IStreamObject*, DrawnPictures> pictures;
    for (const SFilling& filling : fillings) {
        const auto [known, is_new] = pictures.try_emplace(filling.cell);
        if (is_new) known->second = FindPictures(filling);
        for (const auto& [image, matrix] : known->second) {
            qv_rect part = filling.part;
            if (!matrix.IsInvertible()) continue;
            part.Transform(matrix.GetInverse());
            if (!part.Intersect({0, 0, 1, 1}).IsEmpty()) parts[image].push_back(part);
        }
    }
    return parts;
}

} // namespace QV::PDF::Content
