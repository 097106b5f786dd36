#pragma once

#include "common/foundations/DiskWait.h"

/// The program's disk waiter (SetDiskWaiter). It paints the windows until the reading has ended, and shows a
/// busy box when that takes a while. Input, timers and posted work are kept for afterwards, in their order.
///
/// Readings that follow each other without a turn of the main loop count as one, and share the box.
void PaintWhileReading(const AwaitReading& await);
