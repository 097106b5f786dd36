"""A small client of the session service, which tests lead step by step."""

import secrets
import socket
import ssl
import subprocess
import sys
import time
import zlib
from base64 import b64decode, b64encode
from hashlib import md5
from pathlib import Path
from urllib.parse import urlencode
from urllib.request import urlopen

from sessionserver.stream import StanzaReader, escape

LIMIT = 60  # seconds that anything may take on a busy computer


class SessionServer:
    """A running stand-in with its ports. It ends with the test, whatever happens to the test."""

    def __init__(self, *options):
        program = [sys.executable, Path(__file__).with_name("session-server"), "--end-with-parent"]
        self.process = subprocess.Popen([*program, *options], stdin=subprocess.PIPE, stdout=subprocess.PIPE,
                                        text=True)
        words = self.process.stdout.readline().split()
        assert words and words[0] == "ready", words
        self.ports = dict(word.split("=", 1) for word in words[1:])
        with socket.create_connection(("127.0.0.1", self.ports["control"]), LIMIT) as control:
            self.control = control.makefile("rw")

    def command(self, line):
        """Runs a command and returns what it tells."""
        self.control.write(line + "\n")
        self.control.flush()
        answer = self.control.readline().strip()
        if not answer.startswith("ok"):
            raise ValueError(answer)
        return answer[3:]

    def post(self, path, **form):
        context = ssl.create_default_context(cafile=self.ports["ca"])
        address = f"https://localhost:{self.ports['web']}{path}"
        with urlopen(address, urlencode(form).encode(), LIMIT, context=context) as answer:
            return answer.read().decode()

    def stop(self):
        self.control.close()
        self.process.stdin.close()
        self.process.stdout.close()
        self.process.wait(LIMIT)


class ScriptedClient:
    """One connection. Everything that waits fails with TimeoutError, a closed connection with EOFError."""

    def __init__(self, server, secure=False, compress=False, mask=0):
        port = server.ports["tls" if secure else "plain"]
        self.socket = socket.create_connection(("127.0.0.1", port), LIMIT)
        if secure:
            context = ssl.create_default_context(cafile=server.ports["ca"])
            self.socket = context.wrap_socket(self.socket, server_hostname="localhost")
        self.mask = bytes(byte ^ mask for byte in range(256))
        self.deflater = self.inflater = None
        self.stanzas = []
        self.lines = []  # (nickname of the sender, line), replayed ones included
        features = self.open_stream()
        if compress:
            assert features.findtext("compression/method") == "zlib"
            self.ask('<compress xmlns="http://jabber.org/protocol/compress"><method>zlib</method></compress>',
                     "compressed")
            self.deflater, self.inflater = zlib.compressobj(9), zlib.decompressobj()
            self.open_stream()

    def send(self, text):
        data = text.encode()
        if self.deflater:
            data = self.deflater.compress(data.translate(self.mask)) + self.deflater.flush(zlib.Z_SYNC_FLUSH)
        self.socket.sendall(data)

    def open_stream(self):
        self.reader = StanzaReader()
        self.send('<?xml version="1.0"?><stream:stream xmlns:stream="http://etherx.jabber.org/streams"'
                  ' xmlns="jabber:client" to="localhost" version="1.0">')
        return self.wait_for("stream:features")

    def wait_for(self, *tags, fits=lambda stanza: True):
        """The next stanza of one of those kinds; the ones before it are skipped."""
        end = time.monotonic() + LIMIT
        while True:
            while self.stanzas:
                stanza = self.stanzas.pop(0)
                self._note_lines(stanza)
                if stanza.tag in tags and fits(stanza):
                    return stanza
            if time.monotonic() > end:
                raise TimeoutError(tags)
            data = self.socket.recv(1 << 18)
            if not data:
                raise EOFError(tags)
            if self.inflater:
                data = self.inflater.decompress(data.translate(self.mask))
            self.stanzas += self.reader.feed(data)

    def ask(self, text, tag="iq"):
        self.send(text)
        return self.wait_for(tag)

    def log_in(self, name="guest", password="guest"):
        """Returns whether the server took the password and knew it too."""
        sasl = 'xmlns="urn:ietf:params:xml:ns:xmpp-sasl"'
        challenge = b64decode(self.ask(f'<auth {sasl} mechanism="DIGEST-MD5"/>', "challenge").text).decode()
        nonce = challenge.partition('nonce="')[2].partition('"')[0]
        cnonce = secrets.token_hex(8)
        secret = md5(f"{name}:localhost:{password}".encode()).digest()
        first = md5(secret + f":{nonce}:{cnonce}".encode()).hexdigest()

        def digest(method):
            second = md5(f"{method}:xmpp/localhost".encode()).hexdigest()
            return md5(f"{first}:{nonce}:00000001:{cnonce}:auth:{second}".encode()).hexdigest()

        answer = (f'username="{name}",realm="localhost",nonce="{nonce}",cnonce="{cnonce}",nc=00000001,'
                  f'qop=auth,digest-uri="xmpp/localhost",response={digest("AUTHENTICATE")},charset=utf-8')
        self.send(f"<response {sasl}>{b64encode(answer.encode()).decode()}</response>")
        answer = self.wait_for("challenge", "failure")
        if answer.tag == "failure" or b64decode(answer.text).decode() != "rspauth=" + digest(""):
            return False
        self.ask(f"<response {sasl}/>", "success")
        self.open_stream()
        self.ask('<iq type="set" id="1"><bind xmlns="urn:ietf:params:xml:ns:xmpp-bind"><resource>Quorvane '
                 f"{secrets.token_hex(4)}</resource></bind></iq>")
        return True

    def join(self, key, nick):
        """Enters a session and waits for the end of the replay."""
        self.room, self.nick = f"{key}@conference.localhost", nick
        self.send(f'<presence to="{self.room}/{nick}"><priority>0</priority></presence>')
        self.wait_for("message", fits=lambda message: message.findtext("body", "").startswith("REPLAY_STOP"))

    def say(self, *lines):
        """Sends protocol lines in one message."""
        text = escape("".join(line + "\r\n" for line in lines))
        self.send(f'<message type="groupchat" to="{self.room}"><body>{text}</body></message>')

    def wait_for_line(self, start):
        """The next line that begins so, with its sender; the ones before it are skipped."""
        while True:
            while self.lines:
                sender, line = self.lines.pop(0)
                if line.startswith(start):
                    return sender, line
            self.wait_for("message")

    def _note_lines(self, stanza):
        if stanza.tag != "message" or stanza.get("type") != "groupchat":
            return
        lines = (stanza.findtext("body") or "").split("\r\n")[:-1]
        sender = stanza.get("from")
        if lines and lines[0] == "REPLAY_START_V13":
            replayed = [line[1:].split('";', 1) for line in lines[1:]]
            self.lines += [(sender, lines[0])] + [(author, line) for author, line in replayed]
        else:
            self.lines += [(sender, line) for line in lines]

    def close(self):
        self.socket.close()
