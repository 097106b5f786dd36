"""The commands, one a line, each answered with one line."""

import inspect
import json
import math


def _flag(text):
    return text == "1"


class Commands:
    """Every method with a public name is a command. Its last argument takes the rest of the line as it is."""

    def __init__(self, service, web):
        self._service = service
        self._web = web

    def _run(self, line):
        """The answer: "ok" and what there is to tell, or "error" and why."""
        name, _, rest = line.strip().partition(" ")
        command = None if name.startswith("_") else getattr(self, name, None)
        if not command:
            return f'error there is no command "{name}"'
        try:
            parameters = inspect.signature(command).parameters
            result = command(*(rest.split(" ", len(parameters) - 1) if rest else []))
            return "ok" if result is None else f"ok {result}"
        except (TypeError, ValueError, LookupError) as error:
            return f"error {error}"

    def _clients(self, name):
        """All, or those called so by account, address, resource or nickname."""
        clients = [client for client in self._service.clients if not name or client.is_called(name)]
        if name and not clients:
            raise LookupError(f'there is no client "{name}"')
        return clients

    def _room(self, key):
        return self._service.rooms[f"{key.lower()}@{self._service.conference}"]

    # What there is

    def help(self):
        """the commands"""
        names = [name for name in dir(self) if not name.startswith("_")]
        return "; ".join(f"{name} {getattr(self, name).__doc__.strip()}" for name in names)

    def rooms(self):
        """tells the sessions as JSON"""
        return json.dumps([{"key": room.key, "owner": room.owner.name, "subject": room.subject,
                            "participants": list(room.occupants), "movies": room.movies.order}
                           for room in self._service.rooms.values()])

    def clients(self):
        """tells the connections as JSON"""
        return json.dumps([{"account": client.name(), "address": client.jid, "sessions":
                            {room.key: nick for room, nick in client.rooms.items()}}
                           for client in self._service.clients])

    # Accounts and sessions

    def account(self, name, password, settings=""):
        """NAME PASSWORD [organisation=NAME seats=NUMBER several=1 expired=1 managed=1]"""
        kinds = {"organisation": str, "seats": int, "several": _flag, "expired": _flag, "managed": _flag}
        pairs = [setting.split("=", 1) for setting in settings.split()]
        self._service.set_account(name, password, **{key: kinds[key](value) for key, value in pairs})

    def manage(self, key, managed_key=""):
        """KEY [MANAGED KEY]: guests of the session need an account; tells the key that they are to type"""
        return self._web.manage(key, managed_key=managed_key)

    def close(self, key, reason="Closed by owner"):
        """KEY [REASON]: ends a session"""
        self._service.close_room(self._room(key), reason)

    def say(self, key, nick, line):
        """KEY NICKNAME LINE: a protocol line as if that participant had sent it"""
        room = self._room(key)
        self._service.transcript.message(room.key, nick, line)
        self._service.faults.pass_on(room, nick, line)

    def announce(self, text):
        """TEXT: a message of the service to everybody"""
        for client in self._clients(""):
            client.announce(text)

    # Lines

    def delay(self, seconds, keyword=""):
        """SECONDS|LEAST-MOST [KEYWORD]: lines come later, all or those of a keyword; 0 ends it"""
        least, _, most = seconds.partition("-")
        self._service.faults.delay(keyword, float(least), float(most or least))

    def hold(self, keyword=""):
        """[KEYWORD]: lines wait until "release" """
        self._service.faults.delay(keyword, math.inf, math.inf)

    def release(self, keyword=""):
        """[KEYWORD]: ends "hold" """
        self._service.faults.delay(keyword, 0, 0)

    def drop(self, keyword, number="1"):
        """KEYWORD [NUMBER]: the next lines of the keyword are lost"""
        self._service.faults.drop(keyword, int(number))

    def swap(self, first, second):
        """KEYWORD OTHER: the next line of the keyword waits until the next of the other has gone out"""
        self._service.faults.swap(first, second)

    # Connections

    def packets(self, size, client=""):
        """SIZE [CLIENT]: sends at most so many bytes at a time; 0 ends it"""
        for each in self._clients(client):
            each.wire.packet_size = int(size)
        if not client:
            self._service.packet_size = int(size)

    def pause(self, client=""):
        """[CLIENT]: stops reading and answering; without a client also new connections and the web service ("web")"""
        self._set_paused(True, client)

    def resume(self, client=""):
        """[CLIENT]: ends "pause"; nothing was lost"""
        self._set_paused(False, client)

    def _set_paused(self, paused, client):
        if client == "web":
            self._web.pause(paused)
            return
        if not client:
            self._service.paused = paused
            self._web.pause(paused)
        for each in self._clients(client):
            each.wire.pause() if paused else each.wire.resume()

    def kill(self, client=""):
        """[CLIENT]: breaks the connection"""
        for each in self._clients(client):
            each.wire.transport.abort()

    def end(self, client=""):
        """[CLIENT]: ends the stream in an orderly way"""
        for each in self._clients(client):
            each.end()

    def send(self, client, text):
        """CLIENT TEXT: puts the text into the client's stream as it stands"""
        for each in self._clients(client):
            each.send(text)

    def refuse(self, what, how=""):
        """WHAT [HOW]: connection, compression, login, proof, bind CODE, host, key CODE, web, or
        join full|666|unknown"""
        usual = {"connection": "", "compression": "", "login": "", "proof": "", "bind": "405", "host": "",
                 "key": "403", "join": "full", "web": ""}[what]
        self._service.refusals[what] = how or usual

    def allow(self, what):
        """WHAT: ends "refuse" """
        self._service.refusals.pop(what, None)
