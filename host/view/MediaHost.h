// Plays the sounds and films of a document where they stand on their pages.
#pragma once

#include "media/Media.h"
#include "pdf/annots/Annots.h"
#include "pdf/core/DocumentEx.h"
#include "viewer/Viewers.h"

#include <string>

namespace Host {

class CMediaHost final : private QV::Media::IPlayerStatus {
public:
    explicit CMediaHost(QV::ISmartPtr<QV::PDF::IDocumentEx> document) : document_(std::move(document)) {}
    ~CMediaHost();

    /// The kinds that play.
    static std::uint32_t GetAnnotTypes();
    /// Plays it, pauses it, or goes on. Answers what the user should know of it; mostly nothing.
    std::string Click(QV::Viewer::IViewer& viewer, QV::PDF::IAnnot& annotation);

private:
    bool OnStatus(QV::Media::PlayerState state, std::uint32_t detail) override;
    void Place(QV::PDF::IAnnot& annotation) const;
    void Forget();

    QV::ISmartPtr<QV::PDF::IDocumentEx> document_;
    QV::Viewer::IViewer* viewer_ = nullptr;
    QV::ISmartPtr<QV::Media::IPlayerEx> player_;
    QV::ISmartPtr<QV::PDF::IAnnot> playing_;
};

} // namespace Host
