#pragma once

/// Starts the GUI queue (GuiQueue.h) on the toolkit's main loop. Input and painting come before its work.
void StartGuiQueueOnMainLoop();
