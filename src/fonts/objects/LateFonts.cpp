/*
 * Finishes the fonts of newly written text, at once or, while a CMorePages lives, when Finish or a
 * save asks for it. The first font that waits also makes the object a listener of its storage,
 * which lasts until the storage ends or the object goes.
 */
#include "fonts/objects/LateFonts.h"

#include "base/Unicode.h"
#include "fonts/FontTables.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/core/text/FontBuilder.h"

#include <algorithm>

namespace QV::PDF {

/// Whoever opens the document sees these letters, whatever fonts he has. Every reader has the standard fonts.
static void CompleteNow(IFontEx& font)
{
    if (const auto builder = font.GetFontBuilder(); builder->HasNewText())
        builder->Finish(font.GetFontType() != FontType::Type1 ||
                        !FontTables::FindStandardFontMetrics(ToUtf8(font.GetName())));
}

CLateFonts::~CLateFonts()
{
    if (storage_) storage_->RemoveListener(*this);
}

void CLateFonts::Complete(const ISmartPtr<IFontEx>& font)
{
    if (open_ == 0) return CompleteNow(*font);
    if (!storage_) {
        storage_ = &QueryInterface<IDocObject>(font.Get())->GetObject().GetFactory();
        storage_->AddListener(*this);
    }
    if (std::ranges::find(fonts_, font) == fonts_.end()) fonts_.push_back(font);
}

void CLateFonts::Finish()
{
    // The list is emptied before the first font is completed, so the loop runs over its own copy.
    for (const ISmartPtr<IFontEx>& font : std::exchange(fonts_, {})) CompleteNow(*font);
}

void CLateFonts::OnStorageEnds(CObjectStorage&)
{
    // Without this the destructor would call a storage that is gone.
    storage_ = nullptr;
    fonts_.clear();
}

} // namespace QV::PDF
