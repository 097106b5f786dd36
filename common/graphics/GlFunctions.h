// OpenGL with the functions that came after its first version. They can always be called; whether they do
// anything is told by GetGLVersion and HasGLExtension.
#pragma once

#define GL_GLEXT_PROTOTYPES
#include <GL/gl.h>
#include <GL/glext.h>
