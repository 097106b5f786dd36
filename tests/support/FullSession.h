#pragma once

#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/CircleDisplayEntry.h"
#include "common/annotations/EraseDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/session/SessionSnapshot.h"
#include "common/transfer/FileTransferAccount.h"
#include "tests/support/StoredItem.h"

#include <string>

inline MovieListEntry Movie(MovieIndex index, const std::string& path)
{
    MovieListEntry movie;
    movie.movieIndex = index;
    movie.SetFullPath(path);
    movie.totalFrames = 100;
    return movie;
}

/// One session with every feature. Its media is said to be in the folder.
inline SessionSnapshot FullSession(const std::string& folder = "/films")
{
    SessionSnapshot session;
    session.noteUser = "Zoë";
    session.userData = "a \"quoted\" <text> & more";
    session.chatText = "Zoë: 100 % fertig?\n日本: ja + nein\n";
    session.stereo.enabled = true;
    session.stereo.outputLayout = StereoLayout_TopBottom;
    session.stereo.aspectRatio = StereoAspect_1To2;
    session.stereo.settings = {0.25f, 0.5f, StereoEyes_Left};
    session.groups = {{"leer", {}, {}}, {"Szene 1", {7, 3}, {}}};
    session.annotations.SetSessionMarker(FrameMarker("me", "About\nall of it &#x41;", "LabelSession"));

    MovieListEntry film = Movie(3, folder + "/été & 日本.mov");
    film.hash = std::string(40, 'a');
    film.linkedHash = std::string(40, 'b');
    film.userData = "x;y";
    film.lastDisplayedFrame = 9;
    film.playbackRate = 0.5f;
    film.framesPerSecond = 23.976f;
    film.enableFlip = true;
    film.inHandle = 2;
    film.outHandle = 5;
    film.inFrame = 0;
    film.outFrame = 49;
    film.playOnlyRange = false;
    film.zoomState = ZoomState{0.5f, 0.4f, 0.6f};
    film.aspectRatioModifiers->Set(4, 3, 16, 9);
    film.aspectRatioModifiers->applyToAllMovies = true;
    film.movieMask->SetEnabled(true);
    film.movieMask->SetRatio(2.39f, 1);
    film.movieMask->SetAlpha(0.75f);
    film.movieMask->SetCenter(0.25f, 0.125f);
    film.movieMask->SetApplyToAllMovies(true);
    film.colourSettings = {"/a.cube", ColourRange_Full,
                           true,      true,
                           true,      0.1f,
                           0.2f,      0.3f,
                           0.4f,      0.5f,
                           0.6f,      0.7f,
                           0.8f,      0.9f,
                           true,      1.0f,
                           1.1f,      1.2f,
                           false,     Channels_Green};
    film.ocioLook = "warm";
    film.trackerIds.ftrackAssetVersionId = "abc-1";
    MovieListEntry sequence = Movie(7, "/tmp/one.ref");
    MovieListEntry still = Movie(5, folder + "/still.png");
    still.hash = film.linkedHash;
    still.transferAccount = CreateAccountForURL(URL("ftp://user:secret@host/films/still.png"));
    still.uploaded = true;
    still.colourSettings.offsetBlue = 0.1f;
    session.movies = {film, sequence, still};

    DisplayStore& store = session.annotations;
    store.SetMovieMarker(3, FrameMarker("me", "on the film", "LabelMovie"));
    auto line = std::make_unique<LineDisplayEntry>("me", 0.1f, 0.2f, 0x80800000 | 0xff, 2.0f, "me:1");
    line->AddPoint({0.3f, 0.4f, 0.5f}, false);
    line->AddPoint({0.123456f, 0.654321f, 1}, false);
    store.AddEntry(3, 11, std::move(line));
    store.AddEntry(3, 11, std::make_unique<EraseDisplayEntry>("me", 0.5f, 0.5f, 0xffffffff, 8.0f, "me:2"));
    store.AddEntry(
        3, 11,
        std::make_unique<CircleDisplayEntry>("me", QVBox2<float>{0, 1, 0.5f, 0.25f}, 0x7f00ff00, "me:3"));
    auto note = std::make_unique<TextDisplayEntry>("me", QVBox2<float>{0.1f, 0.9f, 0.4f, 0.6f}, 0xff112233,
                                                   0xff445566, "Zwei\nZeilen, é 日", "me:4");
    store.AddEntry(3, 2, std::move(note));
    auto arrow = std::make_unique<ArrowDisplayEntry>("me", QVBox2<float>{0.1f, 0.1f, 0.2f, 0.2f}, 0xffffffff,
                                                     ArrowDisplayEntry::Reversed, "me:5");
    arrow->linkId = "me:4";
    arrow->camera = {1.5f, -0.25f, 75};
    store.AddEntry(3, 2, std::move(arrow));
    store.SetFrameMarker(3, 2, FrameMarker("me", "look here", "Label"));
    return session;
}
