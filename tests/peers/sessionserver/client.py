"""One connection."""

import asyncio
import zlib
from base64 import b64decode, b64encode
from xml.etree import ElementTree
from xml.parsers.expat import ExpatError

from .digest import DigestLogin
from .queries import answer_query
from .stream import StanzaReader, Wire, escape, quote

_SASL = 'xmlns="urn:ietf:params:xml:ns:xmpp-sasl"'
_STREAM = 'xmlns="urn:ietf:params:xml:ns:xmpp-streams"'
_COMPRESSION = 'xmlns="http://jabber.org/protocol/compress"'


class Client(asyncio.Protocol):
    """Logs a client in, then hands its stanzas to the service and to the rooms that it is in."""

    def __init__(self, service, mask):
        self.service = service
        self.mask = mask
        self.reader = StanzaReader()
        self.wire = None
        self.login = None
        self.account = None  # set by the login
        self.jid = ""  # set when a resource is bound
        self.rooms = {}  # room → nickname in it
        self.follows_rooms = False  # wants to know about its organisation's rooms

    # The connection

    def connection_made(self, transport):
        self.wire = Wire(transport, self.mask)
        self.wire.packet_size = self.service.packet_size
        self.service.clients.add(self)
        if "connection" in self.service.refusals:
            transport.abort()
        elif self.service.paused:
            self.wire.pause()

    def connection_lost(self, error):
        self.service.clients.discard(self)
        for room, nick in list(self.rooms.items()):
            room.leave(nick, "lost")
            self.service.room_changed(room)

    def data_received(self, data):
        try:
            for stanza in self.reader.feed(self.wire.received(data)):
                self._handle(stanza)
        except (ExpatError, zlib.error, RecursionError) as error:
            self.end("not-well-formed", str(error))

    def send(self, data):
        self.wire.send(data if isinstance(data, bytes) else data.encode())

    def end(self, condition="", text=""):
        """Ends the stream, with an error when a condition is given."""
        self.service.transcript.write("end", sender=self.name(), text=f"{condition} {text}".strip())
        if condition:
            self.send(f"<stream:error><{condition} {_STREAM}/><text {_STREAM}>{escape(text)}</text>"
                      "</stream:error>")
        self.send("</stream:stream>")
        self.wire.close()

    def announce(self, text):
        """A message of the service itself."""
        self.send(f"<message from={quote(self.service.domain)}><body>{escape(text)}</body></message>")

    def name(self):
        return self.account.name if self.account else ""

    def is_called(self, name):
        """Whether a command means this client: by account, address, resource or nickname."""
        return name in (self.name(), self.jid, self.jid.partition("/")[2], *self.rooms.values())

    # Stanzas

    def _handle(self, stanza):
        handlers = {"stream:stream": self._open_stream, "/stream:stream": lambda _: self.end()}
        if self.account:
            handlers |= {"iq": self._query, "presence": self._presence, "message": self._message}
        else:
            handlers |= {"compress": self._compress, "auth": self._challenge, "response": self._respond}
        if stanza.tag in handlers:
            handlers[stanza.tag](stanza)
        else:  # such as what keeps the connection alive
            text = ElementTree.tostring(stanza, "unicode")
            self.service.transcript.write("element", sender=self.name(), text=text)

    def _open_stream(self, stanza):
        domain = self.service.domain
        self.send('<?xml version="1.0"?><stream:stream xmlns="jabber:client" id="1" version="1.0"'
                  f' xmlns:stream="http://etherx.jabber.org/streams" from={quote(domain)}>')
        if stanza.get("to") != domain:
            self.end("host-unknown", f"this is {domain}")
            return
        if self.account:
            features = ('<bind xmlns="urn:ietf:params:xml:ns:xmpp-bind"/>'
                        '<session xmlns="urn:ietf:params:xml:ns:xmpp-session"/>')
        else:
            features = f"<mechanisms {_SASL}><mechanism>DIGEST-MD5</mechanism></mechanisms>"
            if self.service.compression and not self.wire.inflater:
                features += ('<compression xmlns="http://jabber.org/features/compress"><method>zlib</method>'
                             "</compression>")
        self.send(f"<stream:features>{features}</stream:features>")

    def _compress(self, stanza):
        if "compression" in self.service.refusals or stanza.findtext("method") != "zlib":
            self.send(f"<failure {_COMPRESSION}><unsupported-method/></failure>")
            return
        self.send(f"<compressed {_COMPRESSION}/>")
        self.wire.start_compression()
        self.reader = StanzaReader()

    def _challenge(self, stanza):
        if stanza.get("mechanism") != "DIGEST-MD5":
            self.send(f"<failure {_SASL}><invalid-mechanism/></failure>")
            return
        self.login = DigestLogin(self.service.domain)
        self._send_challenge(self.login.challenge())

    def _send_challenge(self, text):
        self.send(f"<challenge {_SASL}>{b64encode(text.encode()).decode()}</challenge>")

    def _respond(self, stanza):
        """The first response carries the digest, the second is empty and follows the server's own proof."""
        if self.login and self.login.proven:
            self.account = self.login.proven
            self.service.transcript.write("login", sender=self.account.name)
            self.send(f"<success {_SASL}/>")
            self.reader = StanzaReader()
            return
        try:
            name = self.login.read(b64decode(stanza.text or "").decode()) if self.login else ""
        except ValueError:
            name = ""
        account = self.service.accounts.get(name)
        if "login" in self.service.refusals or not account or not self.login.is_right(account.password):
            self.service.transcript.write("refused", sender=name, text="login")
            self.send(f"<failure {_SASL}><not-authorized/></failure>")
            return
        self.login.proven = account
        self._send_challenge("rspauth=" + "0" * 32 if "proof" in self.service.refusals
                             else self.login.proof(account.password))

    def _query(self, stanza):
        if stanza.get("type") in ("get", "set"):
            answer_query(self.service, self, stanza)

    def _presence(self, stanza):
        address, _, nick = stanza.get("to", "").partition("/")
        if not nick:
            return  # tells contacts, and there are none
        room = self.service.rooms.get(address.lower())
        if stanza.get("type") == "unavailable":
            if room in self.rooms:
                room.leave(self.rooms[room])
                self.service.room_left(room, self.account)
            return
        status = "".join(ElementTree.tostring(child, "unicode") for child in stanza if child.tag != "x")
        if room in self.rooms:
            room.show(self.rooms[room], status)
        else:
            self.service.enter_room(self, address.lower(), nick, status)

    def _message(self, stanza):
        address = stanza.get("to", "").lower()
        room = self.service.rooms.get(address)
        if stanza.get("type") != "groupchat" or room not in self.rooms:
            condition, code = ("not-acceptable", 406) if room else ("item-not-found", 404)
            self.send(f'<message from={quote(address)} type="error"><error code="{code}" type="cancel">'
                      f'<{condition} xmlns="urn:ietf:params:xml:ns:xmpp-stanzas"/></error></message>')
            return
        nick = self.rooms[room]
        subject = stanza.findtext("subject")
        if subject is not None:
            room.set_subject(nick, subject)
            self.service.room_changed(room)
            return
        text = "\n".join(filter(None, (stanza.findtext("body") or "").replace("\r", "\n").split("\n")))
        if text:
            self.service.transcript.message(room.key, nick, text)
            self.service.faults.pass_on(room, nick, text)
