// Artwork with three dimensions, read for a host that shows it.
#pragma once

#include "platform/streams/Stream.h"

namespace QV::Media3D {

class IDevice;

/// See `U3D::IScene` for what is in it.
class IScene : public IRefObject {
protected:
    ~IScene() = default;
};

/// What a host shows somewhere; it only keeps the scene.
class IView : public IRefObject {
public:
    /// Null when there is none.
    virtual ISmartPtr<IScene> GetScene() const = 0;
    virtual void SetScene(const ISmartPtr<IScene>& scene) = 0;

protected:
    ~IView() = default;
};

class I3D {
public:
    /// Reads a U3D file from the stream's position on, such as the data of a `PDF::I3DScene`; nobody needs the stream
    /// afterwards. An empty one gives an empty scene. Codes: 0x4007 for another format, 0x4003 and 0x4005 for damaged
    /// files.
    virtual ISmartPtr<IScene> LoadScene(const StreamPtr& stream) = 0;
    /// Without a scene.
    virtual ISmartPtr<IView> CreateViewer() = 0;
    /// For windows of the host, see `Device3D.h`. A new one each time; null without OpenGL.
    virtual ISmartPtr<IDevice> CreateDevice() = 0;

protected:
    ~I3D() = default;
};

} // namespace QV::Media3D
