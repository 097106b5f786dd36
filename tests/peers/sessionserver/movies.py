"""The lines that the service doesn't just pass on."""

# Who wants to hold up an answer holds up the lines that ask for it.
ASKED_BY = {
    "NEW_MOVIES_V13": ("REGISTER_MOVIES_V13", "REGISTER_OFFLINE_MOVIES"),
    "PLAYLIST": ("SET_PLAYLIST", "REMOVE_MOVIE"),
}


def keyword_of(line):
    return line.partition(";")[0]


class Movies:
    """The media of a room: their numbers, their order and the frame at which each was left."""

    def __init__(self):
        self.next_number = 0
        self.order = []
        self.current = -1
        self.frames = {}
        self.answered = {
            "REGISTER_MOVIES_V13": self._register,
            "REGISTER_OFFLINE_MOVIES": self._register_numbered,
            "SET_PLAYLIST": self._set_order,
            "REMOVE_MOVIE": self._remove,
        }
        self.watched = {
            "CHANGE_MOVIE": self._change,
            "STATE": self._state,
            "RESET_PLAYLIST": self._reset,
        }
        self.keywords = (*self.answered, *self.watched)

    def concerns(self, text):
        """Whether one of the lines may be for take(). Quick, also for a text of many megabytes."""
        if "\n" in text:
            return any(keyword in text for keyword in self.keywords)
        return keyword_of(text) in self.keywords

    def take(self, line):
        """The lines that everybody gets for this one: mostly itself, none for a request without sense."""
        keyword, *fields = line.split(";")
        answer = self.answered.get(keyword)
        try:
            if answer:
                return answer(fields)
            if keyword in self.watched:
                self.watched[keyword](fields)
        except (ValueError, IndexError):
            if answer:
                return []
        return [line]

    def last_frames(self):
        """The line that tells where each item was left, or an empty text."""
        frames = [f"{movie}/{self.frames[movie]}" for movie in self.order if movie in self.frames]
        return ";".join(["LAST_FRAMES", str(len(frames)), *frames]) if frames else ""

    def _register(self, fields):
        return self._announce(fields, lambda serial: self.next_number)

    def _register_numbered(self, fields):
        """Media of a session that began off line keep their numbers; the lines that follow use them."""
        return self._announce(fields, int)

    def _announce(self, fields, number_for):
        count, *items = fields
        parts = [item.split("/", 1) for item in items]
        if int(count) != len(items) or any(len(part) != 2 for part in parts):
            raise ValueError("not a registration")
        announced = []
        for serial, name_and_hash in parts:
            number = number_for(serial)
            announced.append(f"{serial}/{number}/{name_and_hash}")
            self.order.append(number)
            self.next_number = max(self.next_number, number + 1)
        self.order = list(dict.fromkeys(self.order))
        return [";".join(["NEW_MOVIES_V13", count, *announced]), self._playlist()]

    def _set_order(self, fields):
        """Only reorders: what somebody added meanwhile stays, what somebody removed doesn't come back."""
        known = set(self.order)
        wanted = [movie for movie in map(int, fields[1:]) if movie in known]
        self.order = list(dict.fromkeys(wanted + self.order))
        return [self._playlist()]

    def _remove(self, fields):
        removed = int(fields[0])
        self.order = [movie for movie in self.order if movie != removed]
        return [self._playlist()]

    def _playlist(self):
        return ";".join(["PLAYLIST", str(len(self.order)), *map(str, self.order)])

    def _change(self, fields):
        self.current, self.frames[int(fields[0])] = int(fields[0]), int(fields[1])

    def _state(self, fields):
        self.frames[self.current] = int(fields[1])

    def _reset(self, fields):
        self.frames.clear()
