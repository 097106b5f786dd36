#include "widgets/movie/SphereView.h"

#include "common/graphics/GlFunctions.h"
#include "widgets/movie/FrameTexture.h"
#include "widgets/movie/RenderHooks.h"
#include "widgets/movie/RenderScene.h"

#include <GL/glu.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace
{

constexpr int points = 64; // on each ring, and rings from the lower pole to the upper one
constexpr int last = points - 1;

struct SphereMesh {
    std::vector<float> vertices; ///< x, y, z
    std::vector<GLushort> quads;
};

SphereMesh BuildSphereMesh()
{
    constexpr float pi = std::numbers::pi_v<float>;
    SphereMesh mesh;
    for (int ring = 0; ring < points; ++ring) {
        const float polar = ring * pi / last;
        for (int segment = 0; segment < points; ++segment) {
            const float around = segment % last * 2 * pi / last; // the last one meets the first without a gap
            mesh.vertices.insert(mesh.vertices.end(), {std::cos(around) * std::sin(polar), -std::cos(polar),
                                                       std::sin(around) * std::sin(polar)});
            if (ring == last || segment == last)
                continue;
            for (const int corner : {0, 1, points + 1, points})
                mesh.quads.push_back(static_cast<GLushort>(ring * points + segment + corner));
        }
    }
    return mesh;
}

std::vector<float> BuildSphereTexCoords(const RenderPass& pass, const FrameInTexture& frame)
{
    // The eye's part of the frame, from its upper left corner. The outermost columns are left out: they would
    // show as a seam.
    const PictureLayout& layout = pass.scene.layout;
    float left = 0.0005f, width = 0.999f, top = 0, height = 1;
    if (layout.stereo && layout.stereoInput == StereoLayout_SideBySide) {
        width = 0.4995f;
        left = pass.eye == 0 ? left : 0.4995f;
    } else if (layout.stereo && layout.stereoInput == StereoLayout_TopBottom) {
        height = 0.5f;
        top = pass.eye == 0 ? 0 : 0.5f;
    }
    std::vector<float> coordinates;
    coordinates.reserve(2 * points * points);
    for (int ring = 0; ring < points; ++ring) {
        const float v = top + height * static_cast<float>(last - ring) / last;
        for (int segment = 0; segment < points; ++segment) {
            const float u = left + width * static_cast<float>(segment) / last;
            coordinates.push_back(u * frame.width);
            coordinates.push_back((frame.bottomUp ? 1 - v : v) * frame.height);
        }
    }
    return coordinates;
}

void SetCamera(const RenderPass& pass)
{
    const double horizontal = pass.scene.horizontalAngle;
    const double vertical =
        std::clamp(pass.scene.verticalAngle, -1.5f, 1.5f); // straight up, "up" has no meaning
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    // The view is mirrored and not the sphere: drawings would no longer lie on what they mark.
    glScalef(pass.item.flip ? -1 : 1, pass.item.flop ? -1 : 1, 1);
    gluPerspective(std::clamp(pass.scene.view.fieldOfView360, 1, 179),
                   double(pass.area.width) / std::max(pass.area.height, 1), 0.1, 9999);
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();
    glScalef(1200, 1200, 1200);
    gluLookAt(0, 0, 0, std::cos(vertical) * std::cos(horizontal), std::sin(vertical),
              std::cos(vertical) * std::sin(horizontal), 0, 1, 0);
}

} // namespace

void DrawSphere(const RenderPass& pass, const FrameTexture& frame)
{
    static const SphereMesh& mesh = *new SphereMesh(BuildSphereMesh()); // threads may paint until the end
    const std::vector<float> coordinates = BuildSphereTexCoords(pass, frame.GetPlace());
    SetCamera(pass);
    glDisable(GL_BLEND);
    glDisable(GL_ALPHA_TEST);
    glDisable(GL_DEPTH_TEST);
    glColor4f(1, 1, 1, 1);
    glEnable(GL_TEXTURE_2D);
    glBindTexture(GL_TEXTURE_2D, frame.GetTexture());
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);

    glEnableClientState(GL_VERTEX_ARRAY);
    glEnableClientState(GL_TEXTURE_COORD_ARRAY);
    glVertexPointer(3, GL_FLOAT, 0, mesh.vertices.data());
    glTexCoordPointer(2, GL_FLOAT, 0, coordinates.data());
    glDrawElements(GL_QUADS, static_cast<GLsizei>(mesh.quads.size()), GL_UNSIGNED_SHORT, mesh.quads.data());
    glDisableClientState(GL_TEXTURE_COORD_ARRAY);
    glDisableClientState(GL_VERTEX_ARRAY);
    glDisable(GL_TEXTURE_2D);
}
