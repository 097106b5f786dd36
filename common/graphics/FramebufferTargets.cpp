#include "common/graphics/FramebufferTargets.h"

#include "common/foundations/Log.h"
#include "common/graphics/DrawGeometry.h"
#include "common/graphics/GlFunctions.h"
#include "common/graphics/GlSupport.h"

#include <FreeImage.h>

#include <algorithm>
#include <atomic>

static std::atomic<bool> unavailable{false};

static bool CanHaveFramebuffers()
{
    static const bool there = GetGLVersion() >= 3 || HasGLExtension("GL_ARB_framebuffer_object");
    return there && !unavailable;
}

void FramebufferTargets::SetUnavailable()
{
    if (!unavailable.exchange(true))
        LogLine("Framebuffer objects are not used any more.");
}

FramebufferTargets::~FramebufferTargets()
{
    DestroyTargets();
}

static int GetBoundFramebuffer()
{
    int framebuffer = 0;
    glGetIntegerv(GL_FRAMEBUFFER_BINDING, &framebuffer);
    return framebuffer;
}

static unsigned MakeTexture(PixelSize size, int internalFormat, unsigned format, unsigned type)
{
    unsigned texture = 0;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glTexImage2D(GL_TEXTURE_2D, 0, internalFormat, PowerOfTwoIfRequired(size.width),
                 PowerOfTwoIfRequired(size.height), 0, format, type, nullptr);
    return texture;
}

bool FramebufferTargets::Create(FramebufferTarget& target, PixelSize size)
{
    Release(target);
    target.size = size;
    target.colour = MakeTexture(size, GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE);
    target.depthStencil = MakeTexture(size, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8);
    glBindTexture(GL_TEXTURE_2D, 0);
    const int before = GetBoundFramebuffer();
    glGenFramebuffers(1, &target.framebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, target.framebuffer);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, target.colour, 0);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_TEXTURE_2D, target.depthStencil,
                           0);
    const bool complete = glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE;
    glBindFramebuffer(GL_FRAMEBUFFER, before);
    return complete;
}

void FramebufferTargets::Release(FramebufferTarget& target)
{
    if (target.framebuffer != 0)
        glDeleteFramebuffers(1, &target.framebuffer);
    for (const unsigned texture : {target.colour, target.depthStencil}) {
        if (texture != 0)
            glDeleteTextures(1, &texture);
    }
    target = {};
}

static bool IsPossible(PixelSize size)
{
    const int most = GetMaxTextureSize();
    return size.width > 0 && size.height > 0 && size.width <= most && size.height <= most;
}

bool FramebufferTargets::CreateTargets(const std::vector<PixelSize>& sizes)
{
    if (!CanHaveFramebuffers() || !std::all_of(sizes.begin(), sizes.end(), IsPossible)) {
        DestroyTargets();
        return false;
    }
    while (targets.size() > sizes.size()) {
        Release(targets.back());
        targets.pop_back();
    }
    targets.resize(sizes.size());
    for (size_t index = 0; index < sizes.size(); ++index) {
        if (targets[index].size == sizes[index] || Create(targets[index], sizes[index]))
            continue;
        DestroyTargets();
        SetUnavailable();
        return false;
    }
    return !targets.empty();
}

void FramebufferTargets::DestroyTargets()
{
    for (FramebufferTarget& target : targets)
        Release(target);
    targets.clear();
}

PixelSize FramebufferTargets::GetTargetSize(int index) const
{
    return index >= 0 && index < static_cast<int>(targets.size()) ? targets[index].size : PixelSize();
}

bool FramebufferTargets::Bind(int index)
{
    if (!CanHaveFramebuffers() || GetTargetSize(index) == PixelSize())
        return false;
    while (glGetError() != GL_NO_ERROR) { // older ones are not ours
    }
    const int before = GetBoundFramebuffer();
    glBindTexture(GL_TEXTURE_2D, 0);
    glBindFramebuffer(GL_FRAMEBUFFER, targets[index].framebuffer);
    if (glGetError() == GL_NO_ERROR) {
        outer.push_back(before);
        return true;
    }
    glBindFramebuffer(GL_FRAMEBUFFER, before);
    DestroyTargets();
    SetUnavailable();
    return false;
}

void FramebufferTargets::Unbind()
{
    glBindFramebuffer(GL_FRAMEBUFFER, outer.back());
    outer.pop_back();
}

bool FramebufferTargets::BindTarget(int index, bool clear)
{
    if (!Bind(index))
        return false;
    glPushAttrib(GL_VIEWPORT_BIT | GL_SCISSOR_BIT);
    glDisable(GL_SCISSOR_TEST);
    glViewport(0, 0, targets[index].size.width, targets[index].size.height);
    if (clear) {
        glClearColor(0, 0, 0, 0);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
    }
    return true;
}

void FramebufferTargets::UnbindTarget()
{
    glPopAttrib();
    Unbind();
}

void FramebufferTargets::DrawTarget(int index, float alpha)
{
    const PixelSize size = GetTargetSize(index);
    if (size == PixelSize())
        return;
    const float right = float(size.width) / PowerOfTwoIfRequired(size.width);
    const float top = float(size.height) / PowerOfTwoIfRequired(size.height);
    const std::array<float, 8> coordinates = {0, 0, 0, top, right, top, right, 0};
    glMatrixMode(GL_PROJECTION);
    glPushMatrix();
    glLoadIdentity();
    glOrtho(0, 1, 0, 1, -1, 1);
    DrawTexturedQuads(pictureQuad, coordinates, targets[index].colour, {1, 1, 1, alpha}, DrawFlag_Blend);
    glMatrixMode(GL_PROJECTION);
    glPopMatrix();
    glMatrixMode(GL_MODELVIEW);
}

Bitmap FramebufferTargets::ReadTarget(int index)
{
    const PixelSize size = GetTargetSize(index);
    return ReadTargetRegion(index, {0, 0, size.width, size.height});
}

Bitmap FramebufferTargets::ReadTargetRegion(int index, const PixelRect& region)
{
    if (region.width <= 0 || region.height <= 0 || !Bind(index))
        return {};
    Bitmap bitmap(FreeImage_Allocate(region.width, region.height, 24));
    if (bitmap) {
        glPixelStorei(GL_PACK_ALIGNMENT, 4); // as FreeImage pads its rows
        glReadPixels(region.x, region.y, region.width, region.height, GL_BGR, GL_UNSIGNED_BYTE,
                     FreeImage_GetBits(bitmap.get()));
    }
    Unbind();
    return bitmap;
}
