// The stack of a viewer that shows a document.
#pragma once

#include "pdf/core/Dom.h"
#include "viewer/UndoStack.h"

namespace Tools {

/// Keeps the last transaction only, so that taking back one without edits changes nothing.
class CUndoStack final : public QV::Viewer::CUndoStack {
public:
    explicit CUndoStack(QV::PDF::CDom& dom)
    {
        SetDepth(1000);
        SetListener(&dom);
    }
    QV::ISmartPtr<QV::Viewer::IUndoTransaction> BeginPDFTransaction() override
    {
        Clear();
        return QV::Viewer::CUndoStack::BeginPDFTransaction();
    }
};

} // namespace Tools
