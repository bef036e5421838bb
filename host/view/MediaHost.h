// Plays the sounds and films of a document where they stand on their pages.
#pragma once

#include "media/Media.h"
#include "pdf/annots/Annots.h"
#include "pdf/core/DocumentEx.h"
#include "pdf/core/document/FileRef.h"
#include "viewer/Viewers.h"

#include <optional>
#include <string>

namespace Host {

class CMediaHost final : private QV::Media::IPlayerStatus {
public:
    explicit CMediaHost(QV::ISmartPtr<QV::PDF::IDocumentEx> document) : document_(std::move(document)) {}
    ~CMediaHost();

    /// The kinds that play.
    static std::uint32_t GetAnnotTypes();
    /// Plays it, pauses it, or goes on; links and buttons say what becomes of another one. Answers what the user should
    /// know of it, which mostly is empty, and nothing for what neither plays nor starts anything.
    std::optional<std::string> Click(QV::Viewer::IViewer& viewer, QV::PDF::IAnnot& annotation);

private:
    std::string Start(QV::PDF::IAnnot& place, const QV::PDF::IFileRef* file);
    bool OnStatus(QV::Media::PlayerState state, std::uint32_t detail) override;
    void Place(QV::PDF::IAnnot& annotation) const;
    void Forget();

    QV::ISmartPtr<QV::PDF::IDocumentEx> document_;
    QV::Viewer::IViewer* viewer_ = nullptr;
    QV::ISmartPtr<QV::Media::IPlayerEx> player_;
    QV::ISmartPtr<QV::PDF::IAnnot> playing_;
};

} // namespace Host
