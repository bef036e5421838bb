// A ZIP archive as hosts see it: folders and files, to be read.
#pragma once

#include "platform/streams/Stream.h"

#include <string>

namespace QV::ZIP {

// Folders and files belong to their package; the streams that they give out outlive it.

class IStream {
public:
    virtual const std::u16string& GetName() const = 0;
    /// All bytes, at the start of a stream of its own.
    virtual StreamPtr GetStream() const = 0;

protected:
    ~IStream() = default;
};

class IFolder {
public:
    /// Empty for the root.
    virtual const std::u16string& GetName() const = 0;
    /// The first one after null, then the one behind the last answer; null at the end. Sorted by name.
    virtual const IFolder* GetNextFolder(const IFolder* previous) const = 0;
    virtual const IStream* GetNextFile(const IStream* previous) const = 0;

protected:
    ~IFolder() = default;
};

class IPackage : public IRefObject {
public:
    /// Null before a successful `Open`.
    virtual const IFolder* GetRootFolder() const = 0;
    /// Once. Codes: 0x4005 for what is no such archive, 0x4007 for none, 0x4008 for a second call.
    virtual void Open(const StreamPtr& stream) = 0;

protected:
    ~IPackage() = default;
};

} // namespace QV::ZIP
