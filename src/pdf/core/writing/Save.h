// One save of a document.
#pragma once

#include "pdf/core/Dom.h"

namespace QV::PDF {

/// Writing gives objects new numbers and marks, completes trailer and catalog, and uses up signatures. All of that
/// counts only once `Commit` is called, which belongs behind the very last step: for a path, behind the renaming of the
/// file. Without it the destructor puts everything back, whether the save has failed or was meant as a copy.
class CSave {
public:
    /// Without `signs`, fields that wait for their signature are empty in the output.
    explicit CSave(CDom& dom, bool signs = true);
    ~CSave();
    CSave(const CSave&) = delete;
    CSave& operator=(const CSave&) = delete;

    /// The whole document, from the start of the stream on.
    void WriteDocument(const StreamPtr& output);
    /// The document's file as it is and the changes behind it; one update for each signature that waits.
    /// `replaces_source`: the output takes the place of that file.
    void WriteUpdate(const StreamPtr& output, bool replaces_source = false);
    /// The output is the document's file now. An update that is neither signed nor written in place of that file is
    /// only a copy: then this does nothing.
    void Commit(bool keep_source);

private:
    class CPreparation;

    void Prepare(SaveKind kind);
    void LeaveOutSignatures();
    void LeaveOutput(const StreamPtr& output);
    std::vector<IObject*> GetRoots();
    std::vector<IObject*> FindChanges();
    CSaveWalker& AddPart(SaveKind kind);
    void WriteHeader(IStreamWriter& writer);
    void WriteBody(IStreamWriter& writer, CSaveWalker& objects, SaveKind kind);
    std::vector<IDictionary*> GetPagesToLinearize();
    void WriteLinearized(IStreamWriter& writer, const std::vector<IDictionary*>& pages);
    void AppendUpdate(IPendingSignature* signature);
    void ForgetUnreached();
    void VerifySignatures();

    CDom& dom_;
    CCommonDocProps old_options_;
    /// Of the output.
    SFileTail tail_;
    const bool signs_;
    bool is_renumbered_;
    bool is_whole_ = false;
    bool is_linearized_ = false;
    bool is_copy_ = false;
    bool is_in_place_ = false;
    bool is_committed_ = false;
    /// Where a file that is updated in place ended before.
    std::uint64_t old_end_ = 0;
    CSecuritySaveGuard security_;
    ISmartPtr<CPreparation> preparation_;
    /// What was erased from pages stays out of the file. The document keeps it, for undo.
    ISmartPtr<CPreparation> erasing_;
    std::vector<ISmartPtr<IPendingSignature>> signatures_;
    /// One for each part written.
    std::vector<std::unique_ptr<CSaveWalker>> parts_;
};

} // namespace QV::PDF
