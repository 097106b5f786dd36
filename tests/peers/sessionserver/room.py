"""The room of one session."""

from .movies import Movies
from .stream import escape, quote

_USER = "http://jabber.org/protocol/muc#user"


def _message(sender, content):
    return f'<message from={quote(sender)} type="groupchat">{content}</message>'.encode()


def _body(text):
    """Lines end with CR LF, the return as a reference, as XML would take a plain one away."""
    return "<body>" + escape(text).replace("\n", "&#xD;\n") + "&#xD;\n</body>"


class Room:
    """Who is in a session, and what was said since it began. Texts hold lines with "\\n" between them."""

    def __init__(self, address, owner, transcript):
        self.address = address
        self.key = address.partition("@")[0]
        self.owner = owner
        self.transcript = transcript
        self.occupants = {}  # nickname → client
        self.subject = ""
        self.subject_from = ""
        self.movies = Movies()
        self.history = []  # (address of the sender, text)

    def enter(self, client, nick, status):
        """Tells the newcomer who is there, everybody that he is, then replays what happened before."""
        for other in self.occupants:
            client.send(self._presence(other))
        self.occupants[nick] = client
        client.rooms[self] = nick
        self.transcript.write("join", self.key, nick)
        self.show(nick, status)
        if self.subject:
            client.send(_message(self.subject_from, f"<subject>{escape(self.subject)}</subject>"))
        for message in self._replay():
            client.send(message)

    def show(self, nick, status):
        """Tells everybody that a participant is there, with the elements that he sent along."""
        for other, client in self.occupants.items():
            client.send(self._presence(nick, status=status, own=other == nick))

    def leave(self, nick, kind="leave"):
        client = self.occupants[nick]
        self.transcript.write(kind, self.key, nick)
        for other, occupant in self.occupants.items():
            occupant.send(self._presence(nick, gone=True, own=other == nick))
        del self.occupants[nick]
        del client.rooms[self]

    def destroy(self, reason):
        self.transcript.write("destroy", self.key, text=reason)
        for nick, client in self.occupants.items():
            content = f"<destroy><reason>{escape(reason)}</reason></destroy>"
            client.send(self._presence(nick, gone=True, content=content))
            del client.rooms[self]
        self.occupants.clear()

    def set_subject(self, nick, subject):
        self.transcript.write("subject", self.key, nick, subject)
        self.subject, self.subject_from = subject, f"{self.address}/{nick}"
        self._tell(_message(self.subject_from, f"<subject>{escape(subject)}</subject>"))

    def publish(self, nick, text):
        """Passes lines on to everybody, the sender included, and keeps them for those who come later."""
        if self.movies.concerns(text):
            text = "\n".join(self._answered(nick, text))
            if not text:
                return
        sender = f"{self.address}/{nick}"
        self._tell(_message(sender, _body(text)))
        if "CURSOR;" in text:
            text = "\n".join(line for line in text.split("\n") if not line.startswith("CURSOR;"))
        if text:
            self.history.append((sender, text))

    def _answered(self, nick, text):
        for line in text.split("\n"):
            answers = self.movies.take(line)
            if not answers:
                self.transcript.write("ignored", self.key, nick, line)
            elif answers != [line]:
                self.transcript.write("answer", self.key, nick, "\n".join(answers))
            yield from answers

    def _replay(self):
        """What was said, in one message with its senders. Clients take none above 256 MB: a long history goes out
        as it came."""
        frames = self.movies.last_frames()
        history = self.history + ([(self.address, frames)] if frames else [])
        lines = ["REPLAY_START_V13"]
        if sum(len(text) for _, text in history) < 1 << 20:
            for sender, text in history:
                head = f'"{sender}";'
                lines.append(head + text.replace("\n", "\n" + head))
            history = []
        yield _message(self.address, _body("\n".join(lines)))
        for sender, text in history:
            yield _message(sender, _body(text))
        yield _message(self.address, _body("REPLAY_STOP_V13"))

    def _tell(self, data):
        for client in self.occupants.values():
            client.send(data)

    def _presence(self, nick, status="", gone=False, own=False, content=""):
        owner = self.occupants[nick].account is self.owner
        affiliation = "owner" if owner else "none"
        role = "none" if gone else "moderator" if owner else "participant"
        content += '<status code="110"/>' if own else ""
        kind = ' type="unavailable"' if gone else ""
        return (f'<presence from={quote(f"{self.address}/{nick}")}{kind}>{status}<x xmlns="{_USER}">'
                f'<item affiliation="{affiliation}" role="{role}"/>{content}</x>'
                "</presence>").encode()
