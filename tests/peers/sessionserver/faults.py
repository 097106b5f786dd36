"""Lines that are held up, lost or put into another order before their room gets them."""

import asyncio
import math
import random
from heapq import heappop, heappush
from itertools import count, groupby

from .movies import ASKED_BY, keyword_of


class Delay:
    """Holds lines up for a time between two limits, or until they are released. No sender's lines overtake
    each other, but those of different senders do when the limits differ."""

    def __init__(self, least, most):
        self.least = least
        self.most = most
        self.waiting = []  # heap of (due, number, room, nickname, text)
        self.last_due = {}
        self.numbers = count()
        self.timer = None

    def hold(self, room, nick, text):
        now = asyncio.get_running_loop().time()
        delay = random.uniform(self.least, self.most) if self.most < math.inf else math.inf
        due = max(now + delay, self.last_due.get((room, nick), 0))
        self.last_due[room, nick] = due
        heappush(self.waiting, (due, next(self.numbers), room, nick, text))
        self._publish(now)

    def release(self):
        self._publish(math.inf)

    def _publish(self, until):
        while self.waiting and self.waiting[0][0] <= until:
            _, _, room, nick, text = heappop(self.waiting)
            room.publish(nick, text)
        if self.timer:
            self.timer.cancel()
            self.timer = None
        if self.waiting and self.waiting[0][0] < math.inf:
            loop = asyncio.get_running_loop()
            self.timer = loop.call_at(self.waiting[0][0], lambda: self._publish(loop.time()))


class Faults:
    """What the commands "delay", "hold", "drop" and "swap" ask for."""

    def __init__(self, transcript):
        self.transcript = transcript
        self.delays = {}  # keyword, or "" for all others → Delay
        self.drops = {}  # keyword → number of lines still to be lost
        self.swaps = []  # [keyword that comes first, keyword that is to come first, what was taken out]

    def delay(self, keyword, least, most):
        """Without a delay, what is held up goes on at once."""
        for name in ASKED_BY.get(keyword, [keyword]):
            former = self.delays.pop(name, None)
            if former:
                former.release()
            if most > 0:
                self.delays[name] = Delay(least, most)

    def drop(self, keyword, number):
        self.drops[keyword] = number

    def swap(self, first, second):
        self.swaps.append([first, second, None])

    def pass_on(self, room, nick, text):
        if not (self.delays or self.drops or self.swaps):
            room.publish(nick, text)
            return
        lines = [entry for line in text.split("\n") for entry in self._arrange(room, nick, line)]
        for (sender, delay), group in groupby(lines, lambda entry: (entry[0], self._delay_of(entry[1]))):
            text = "\n".join(line for _, line in group)
            if delay:
                delay.hold(room, sender, text)
            else:
                room.publish(sender, text)

    def _delay_of(self, line):
        return self.delays.get(keyword_of(line)) or self.delays.get("")

    def _arrange(self, room, nick, line):
        """The sender and text of each line that goes on now."""
        keyword = keyword_of(line)
        if self.drops.get(keyword):
            self.drops[keyword] -= 1
            self.transcript.write("dropped", room.key, nick, line)
            return []
        for swap in self.swaps:
            first, second, taken = swap
            if not taken and keyword == first:
                swap[2] = (nick, line)
                return []
            if taken and keyword == second:
                self.swaps.remove(swap)
                return [(nick, line), taken]
        return [(nick, line)]
