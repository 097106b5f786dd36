#!/usr/bin/env python3
"""An example of a user script: writes the notes of the session as a list into "notes.txt" in the home folder.

Drop this file on the Scripts page of the preferences, or start the program once with

    quorvane --add-script='List Notes=python3 /path/to/list-notes.py'

and choose Session > Run Script > List Notes.

A script starts in the home folder. It reads the session from its standard input, as the XML of a session file,
and is given these arguments:

    --key=KEY            the session's key, or _OFFLINE_
    --offline-key=KEY    the key of a session without a server, or _ONLINE_
    --pdfPath=FILE       the notes as a PDF, when the script is set up to get one
    --save-dir=FOLDER    where the session's frames are saved, once there are any
    --user=NAME          the user's name in the session
    --save-format=JPEG   or PNG: the format of the saved frames
    --url=URL            when a link quorvane://script/NAME started it: the whole link, which anybody may have written

What it prints is shown by "Debug Log" on the Scripts page.
"""
import sys
import xml.etree.ElementTree as ElementTree


def find_notes(session):
    """Each note with the place that it is about."""
    yield "Session", session.findtext("{*}notes")
    for media in session.findall("{*}media"):
        name = media.findtext("{*}name")
        yield name, media.findtext("{*}notes")
        for annotation in media.findall("{*}annotation"):
            yield f"{name}, frame {annotation.get('frame')}", annotation.findtext("{*}notes")


session = ElementTree.parse(sys.stdin.buffer).getroot()
notes = [(place, " ".join((text or "").split())) for place, text in find_notes(session)]
lines = [f"- {place}: {text}\n" for place, text in notes if text]  # a frame that is only drawn on has none
with open("notes.txt", "w", encoding="utf-8") as file:
    file.writelines(lines)
print(f"{len(lines)} notes written to notes.txt")
