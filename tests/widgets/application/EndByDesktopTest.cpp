#include "widgets/application/EndByDesktop.h"

#include <gtest/gtest.h>

#include <future>
#include <iostream>
#include <mutex>
#include <thread>

#include <X11/Xlib.h>

#include <csignal>
#include <sys/socket.h>

/// The thread that paints is the first to notice, and holds the picture for ever.
static void LoseDisplayWhileTheGuiThreadWaitsForThePicture()
{
    SaveWhenEndedByDesktop([] { std::cerr << "saved"; });
    std::mutex picture;
    std::promise<void> isPainting;
    std::thread painter([&] {
        const std::lock_guard guard(picture);
        isPainting.set_value();
        Display* const display = XOpenDisplay(nullptr);
        shutdown(ConnectionNumber(display), SHUT_RDWR);
        XSync(display, False);
    });
    isPainting.get_future().wait();
    const std::lock_guard guard(picture);
    painter.join();
}

TEST(EndByDesktop, SavesAlsoWhenTheGuiThreadWaitsForAPictureThatIsNeverFinished)
{
    EXPECT_EXIT(LoseDisplayWhileTheGuiThreadWaitsForThePicture(), testing::KilledBySignal(SIGTERM), "saved");
}

TEST(EndByDesktop, WhatTheDisplayRefusesEndsNothing)
{
    SaveWhenEndedByDesktop([] {});
    Display* const display = XOpenDisplay(nullptr);
    constexpr Window nobodys = 1;
    XMapWindow(display, nobodys);
    XSync(display, False);
    XCloseDisplay(display);
}
