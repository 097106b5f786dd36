"""What all connections share."""

import secrets
from dataclasses import dataclass

from .faults import Faults
from .queries import room_event
from .room import Room
from .stream import escape, quote

_REFUSED_ENTRY = {
    "unknown": ("auth", 403, "The chatroom does not exist"),
    "full": ("auth", 403, "The chatroom is full"),
    "666": ("general", 666, "User attempted to join full chatroom"),
}


def user_name(name):
    """Names travel in this form: an "@" would end them in an address."""
    return name.replace("@", ";").lower()


@dataclass(eq=False)
class Account:
    name: str
    password: str
    organisation: str  # its accounts see each other's rooms and share their seats
    seats: int = 0  # participants in all of the organisation's rooms; 0: any number
    several: bool = False  # may run more than one session at a time
    expired: bool = False
    managed: bool = False  # its sessions may ask their guests for a password


class Service:
    """Accounts, session keys, rooms and seats."""

    def __init__(self, domain, transcript):
        self.domain = domain
        self.conference = "conference." + domain
        self.transcript = transcript
        self.accounts = {}
        self.guest = self.set_account("guest", "guest")
        self.clients = set()
        self.rooms = {}  # address → room
        self.faults = Faults(transcript)
        self.compression = False
        self.refusals = {}  # what is refused → how
        self.paused = False  # new connections get no answer
        self.packet_size = 0  # of new connections

    def set_account(self, name, password, **settings):
        """Adds an account or changes what is given of it."""
        name = user_name(name)
        account = self.accounts.setdefault(name, Account(name, password, name))
        account.password = password
        for setting, value in settings.items():
            setattr(account, setting, value)
        return account

    def new_key(self):
        """Without letters and digits that look alike: people read keys to each other."""
        return "".join(secrets.choice("abcdefghjkmnpqrstuvwxyz23456789") for _ in range(8))

    def key_refusal(self, account):
        """The code with which a new session key is refused, 0 when it is granted."""
        if self.refusals.get("key"):
            return int(self.refusals["key"])
        if account.expired:
            return 402
        running = any(room.owner is account and room.occupants for room in self.rooms.values())
        if running and not account.several:
            return 405
        return 403 if account is self.guest or not self._has_seat(account) else 0

    def node_of(self, account):
        """Where the changes of the rooms of the account's organisation are published."""
        return f"home/{self.domain}/{account.organisation}/muc_rooms"

    def rooms_of(self, account):
        return [room for room in self.rooms.values() if room.owner.organisation == account.organisation]

    def enter_room(self, client, address, nick, status):
        """An account opens the room when there is none."""
        room = self.rooms.get(address)
        if room and nick in room.occupants:
            self._replace(room, nick)
        refusal = self._entry_refusal(client, address, room)
        if refusal:
            self._refuse_entry(client, f"{address}/{nick}", refusal)
            return
        if not room:
            room = self.rooms[address] = Room(address, client.account, self.transcript)
        room.enter(client, nick, status)
        self.room_changed(room)

    def room_left(self, room, account):
        """A session ends when its owner is the last to leave it. After a crash it waits for the owner."""
        if room.occupants or account is not room.owner:
            self.room_changed(room)
        else:
            self.close_room(room, "")

    def close_room(self, room, reason):
        room.destroy(reason)
        self.rooms.pop(room.address, None)
        self._tell_followers(room, gone=True)

    def room_changed(self, room):
        if room.address in self.rooms:
            self._tell_followers(room, gone=False)

    def _tell_followers(self, room, gone):
        event = room_event(self, room, gone)
        for client in self.clients:
            if client.follows_rooms and client.account.organisation == room.owner.organisation:
                client.send(event)

    def _has_seat(self, account):
        taken = sum(len(room.occupants) for room in self.rooms_of(account))
        return not account.seats or taken < account.seats

    def _entry_refusal(self, client, address, room):
        if "join" in self.refusals:
            return self.refusals["join"]
        if not address.endswith("@" + self.conference) or (not room and client.account is self.guest):
            return "unknown"
        return "" if self._has_seat(room.owner if room else client.account) else "full"

    def _refuse_entry(self, client, address, refusal):
        kind, code, text = _REFUSED_ENTRY[refusal]
        self.transcript.write("refused", address.partition("@")[0], client.name(), f"join {code} {text}")
        client.send(f'<presence from={quote(address)} type="error"><error code="{code}" type="{kind}">'
                    f"<text>{escape(text)}</text></error></presence>")

    def _replace(self, room, nick):
        """Nicknames are made for one run of the program: who brings a known one has lost his connection."""
        former = room.occupants[nick]
        room.leave(nick, "lost")
        former.wire.transport.abort()
