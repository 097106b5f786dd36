"""A web server over TLS that remembers what it was asked and fails on command."""

import argparse
import dataclasses
import email.parser
import email.policy
import http.server
import json
import re
import shlex
import ssl
import sys
import tempfile
import threading
import traceback
import urllib.parse

from sessionserver.certificate import make_certificate


@dataclasses.dataclass
class Reply:
    status: int = 200
    body: bytes = b""
    content_type: str = "text/plain"  # empty: the header is left out
    headers: dict = dataclasses.field(default_factory=dict)


def json_reply(value, status=200):
    return Reply(status, json.dumps(value).encode(), "application/json")


def text_reply(text, status=200):
    return Reply(status, text.encode())


def redirect(url):
    return Reply(302, headers={"Location": url})


class Request:
    def __init__(self, handler):
        self.method, self.target = handler.command, handler.path
        self.headers = {name.lower(): value for name, value in handler.headers.items()}
        self.path, _, query = self.target.partition("?")
        self.query = dict(urllib.parse.parse_qsl(query, keep_blank_values=True))
        self.body = handler.rfile.read(int(self.headers.get("content-length", 0)))
        self.reader, self.writer = handler.rfile, handler.wfile  # for one who takes the connection over
        self.is_open = True

    def form(self):
        """The fields of a form in their order: a text, or for a file (name, content type, bytes)."""
        kind = self.headers.get("content-type", "")
        if not kind.startswith("multipart/"):
            return dict(urllib.parse.parse_qsl(self.body.decode(errors="replace"), keep_blank_values=True))
        parser = email.parser.BytesParser(policy=email.policy.HTTP)
        fields = {}
        for part in parser.parsebytes(f"Content-Type: {kind}\r\n\r\n".encode() + self.body).iter_parts():
            name, content = part.get_param("name", header="content-disposition"), part.get_payload(decode=True)
            is_file = part.get_filename() is not None
            fields[name] = (part.get_filename(), part.get_content_type(), content) if is_file else content.decode()
        return fields

    def matches(self, pattern):
        return re.search(pattern, f"{self.method} {self.target} {self.body.decode(errors='replace')}", re.S)


@dataclasses.dataclass
class _Fault:
    kind: str
    pattern: str
    value: str
    times: int
    skip: int
    released: threading.Event = dataclasses.field(default_factory=threading.Event)


# Faults that answer in the service's place, so that nothing is stored.
_ANSWERS = {
    "status": lambda value: Reply(int(value or 500), b"The server has failed."),
    "html": lambda value: Reply(int(value or 200), b"<html><body><h1>Back soon</h1></body></html>", "text/html"),
    "empty": lambda value: Reply(200, b"", "application/json"),
    "body": lambda value: Reply(200, value.encode(), "application/json"),
}
_KINDS = [*_ANSWERS, "hold", "delay", "hangup", "cut", "notype"]


class StandIn:
    """Derive from it and write `answer`. A method `command_NAME(self, *words)` becomes a command.

    `answer` and commands run under `lock`, one at a time. `switches` holds what the command "set" may change.
    """

    def __init__(self):
        self.lock = threading.RLock()
        self.switches = {}
        self.requests = []
        self.faults = []
        self.url = self.second_url = self.folder = self.options = None

    def add_options(self, parser):
        """Options of the command line; `options` has them afterwards."""

    def start(self):
        """Called before the first request, when `url`, `folder` and `options` are known."""

    def answer(self, request):
        """The Reply; or a function, which is called without the lock and has the connection to itself."""
        raise NotImplementedError

    # -- Commands

    def command_fault(self, kind, pattern="", *settings):
        if kind not in _KINDS:
            raise ValueError(f"the kinds are {_KINDS}")
        if pattern.startswith(("value=", "times=", "skip=")):
            pattern, settings = "", (pattern, *settings)
        given = dict(setting.split("=", 1) for setting in settings)
        self.faults.append(_Fault(kind, pattern, given.get("value", ""), int(given.get("times", -1)),
                                  int(given.get("skip", 0))))

    def command_heal(self):
        for fault in self.faults:
            fault.released.set()
        self.faults = []

    def command_set(self, name, value):
        if name not in self.switches:
            raise ValueError(f"the switches are {list(self.switches)}")
        self.switches[name] = json.loads(value)

    def command_log(self, pattern=""):
        return [{"method": request.method, "target": request.target, "headers": request.headers,
                 "body": request.body[:20000].decode(errors="replace")}
                for request in self.requests if request.matches(pattern)]

    def command_count(self, pattern=""):
        return sum(1 for request in self.requests if request.matches(pattern))

    def command_open(self, pattern=""):
        return sum(1 for request in self.requests if request.is_open and request.matches(pattern))

    def command_forget(self):
        self.requests = []

    # -- Serving

    def run(self):
        parser = argparse.ArgumentParser(description=sys.modules["__main__"].__doc__)
        parser.add_argument("--port", type=int, default=0)
        parser.add_argument("--plain", action="store_true", help="http in place of https")
        self.add_options(parser)
        self.options = parser.parse_args()
        with tempfile.TemporaryDirectory(prefix="tracker-server-") as self.folder:
            authority, certificate = make_certificate(self.folder)
            server = self._listen(certificate)
            scheme, port = "http" if self.options.plain else "https", server.server_address[1]
            self.url, self.second_url = f"{scheme}://localhost:{port}", f"{scheme}://127.0.0.1:{port}"
            self.start()
            threading.Thread(target=server.serve_forever, daemon=True).start()
            print(f"ready url={self.url} second={self.second_url} port={port} ca={authority}", flush=True)
            for line in sys.stdin:  # ends with whoever has started it
                print(json.dumps(self._obey(line)), flush=True)

    def _listen(self, certificate):
        stand_in = self

        class Handler(http.server.BaseHTTPRequestHandler):
            protocol_version = "HTTP/1.1"

            def serve(self):
                self.close_connection = True
                stand_in._serve(self)

            do_GET = do_HEAD = do_POST = do_PUT = serve

            def log_message(self, *arguments):
                pass

        class Server(http.server.ThreadingHTTPServer):
            request_queue_size = 128

            def handle_error(self, *arguments):
                if not isinstance(sys.exc_info()[1], OSError):
                    traceback.print_exc()

        server = Server(("127.0.0.1", self.options.port), Handler)
        if not self.options.plain:
            context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
            context.load_cert_chain(certificate)
            server.socket = context.wrap_socket(server.socket, server_side=True, do_handshake_on_connect=False)
        return server

    def _obey(self, line):
        try:
            name, *words = shlex.split(line)
            with self.lock:
                result = getattr(self, "command_" + name)(*words)
            return "ok" if result is None else result
        except Exception as error:  # whoever typed it shall learn why
            print(f"{line.strip()}: {error!r}", file=sys.stderr)
            return f"error: {error!r}"

    def _take_fault(self, request):
        for fault in self.faults:
            if fault.times != 0 and request.matches(fault.pattern):
                if fault.skip > 0:
                    fault.skip -= 1
                    continue
                fault.times -= 1
                return fault
        return _Fault("", "", "", 0, 0)

    def _serve(self, handler):
        request = Request(handler)
        with self.lock:
            self.requests.append(request)
            fault = self._take_fault(request)
        if fault.kind in ("hold", "delay"):
            fault.released.wait(float(fault.value or 5) if fault.kind == "delay" else None)
        request.is_open = False
        if fault.kind == "hangup":
            return
        with self.lock:
            reply = _ANSWERS[fault.kind](fault.value) if fault.kind in _ANSWERS else self.answer(request)
        if callable(reply):
            reply()
            return
        handler.send_response(reply.status)
        if reply.content_type and fault.kind != "notype":
            handler.send_header("Content-Type", reply.content_type)
        is_cut = fault.kind == "cut"
        for name, value in {"Content-Length": len(reply.body) + is_cut, "Connection": "close", **reply.headers}.items():
            handler.send_header(name, str(value))
        handler.end_headers()
        if request.method != "HEAD":
            handler.wfile.write(reply.body[:len(reply.body) // 2] if is_cut else reply.body)
