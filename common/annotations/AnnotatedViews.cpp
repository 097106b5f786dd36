#include "common/annotations/AnnotatedViews.h"

#include "common/annotations/DisplayStore.h"

std::vector<DrawingCamera> GetAnnotatedViews(const DisplayStore& store, MovieIndex movieIndex, int frame)
{
    std::vector<DrawingCamera> views;
    if (store.HasFlatContentAt(movieIndex, frame))
        views.emplace_back();
    for (const DisplayStore::CameraView& view : store.GetFrameCameras(movieIndex, frame)) {
        if (!view.camera.IsFlat())
            views.push_back(view.camera);
    }
    return views;
}
