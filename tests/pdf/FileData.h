// What files hold that are attached to a document.
#pragma once

#include "pdf/core/document/FileRef.h"

#include "TestTools.h"

namespace Tools {

inline std::string ReadData(const QV::PDF::IFileRef& file)
{
    const QV::StreamPtr data = QV::CreateMemoryStream();
    file.WriteData(data);
    return ReadAll(*data);
}

} // namespace Tools
