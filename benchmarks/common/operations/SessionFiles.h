/*
 * Declares the session file figures for Review.cpp, whose main starts GuiQueue first.
 */
#pragma once

void MeasureSessionFiles();
