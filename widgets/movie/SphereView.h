// 360-degree media: the frame lies on the inside of a sphere, and is seen from its middle.
#pragma once

class FrameTexture;
struct RenderPass;

/// Paints the frame's first texture over the whole viewport, as the scene's camera sees it. Leaves GL's
/// projection and model view changed.
void DrawSphere(const RenderPass& pass, const FrameTexture& frame);
