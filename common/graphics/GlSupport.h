// What the graphics card and its driver can do. A GL context must be current at the first call of each; the
// answers hold for the run of the program.
#pragma once

#include <string>

bool HasGLExtension(const std::string& name); ///< part of the extension list; false without a context
bool IsGLNewEnough();                         ///< version 1.2, the least that the movie window can use
int GetGLVersion();                           ///< the number before the dot; 0 without a context
int GetMaxTextureSize();                      ///< the longest side of a square texture of three bytes a pixel

bool TakeOutOfMemory(); ///< something did not fit since the last call, which clears all errors

bool IsPowerOfTwoRequired();
int PowerOfTwoIfRequired(int size); ///< the smallest power of two that holds the size, where GL needs one
int NextPowerOfTwo(int size);
