/*
 * Gives the host its entry to 3D artwork: one service object that loads scenes and makes viewers
 * and devices. Loading runs the U3D loader to its end and wraps the graph it returns, so a scene
 * exists only after a complete read.
 */
#include "media/scenes/Media3D.h"

#include "media/scenes/Device3D.h"
#include "media/scenes/SceneLoader.h"
#include "platform/App.h"

namespace QV::Media3D {

namespace {

class CMedia3DScene final : public CRefCounter<U3D::IScene> {
public:
    explicit CMedia3DScene(ISmartPtr<U3D::ISceneGraph> graph) : graph_(std::move(graph)) {}
    ISmartPtr<U3D::ISceneGraph> GetSceneGraph() const override { return graph_; }

private:
    ISmartPtr<U3D::ISceneGraph> graph_;
};

class CMedia3DViewer final : public CRefCounter<IView> {
public:
    ISmartPtr<IScene> GetScene() const override { return scene_; }
    void SetScene(const ISmartPtr<IScene>& scene) override { scene_ = scene; }

private:
    ISmartPtr<IScene> scene_;
};

class CMedia3D final : public I3D {
public:
    ISmartPtr<IScene> LoadScene(const StreamPtr& stream) override
    {
        if (!stream) ThrowError(Error::InvalidParam);
        return MakeRef<CMedia3DScene>(U3D::CSceneLoader(TakeHostStream(stream)).Load());
    }
    ISmartPtr<IView> CreateViewer() override { return MakeRef<CMedia3DViewer>(); }
    // The qualified name is needed: a bare `CreateDevice()` would find this method and call itself
    // without end.
    ISmartPtr<IDevice> CreateDevice() override { return Media3D::CreateDevice(); }
};

} // namespace

} // namespace QV::Media3D

namespace QV {

Media3D::I3D* CAppFactory::GetMedia3DService()
{
    // Made at the first call and shared by all later ones. The caller gets a plain pointer and
    // must not delete it.
    static Media3D::CMedia3D service;
    return &service;
}

} // namespace QV
