"""What was seen, a line each, for people and tests to read."""

import sys
import time


class Transcript:
    """Fields with tabs between them: time in seconds, kind, number of the message, room, sender, text.

    All lines of one message share its number. An entry is written before anybody is told, so what a client
    has seen stands in the file.
    """

    def __init__(self, path):
        self.messages = 0
        if path == "-":
            self.file = sys.stdout
        else:
            self.file = open(path, "w", encoding="utf-8", buffering=1) if path else None

    def message(self, room, sender, text):
        """A message with its protocol lines, as it came in."""
        self.messages += 1
        self.write("line", room, sender, text, self.messages)

    def write(self, kind, room="", sender="", text="", message=0):
        if self.file:
            head = f"{time.time():.6f}\t{kind}\t{message}\t{room or '-'}\t{sender or '-'}\t"
            self.file.write(head + text.replace("\n", "\n" + head) + "\n")
            self.file.flush()
