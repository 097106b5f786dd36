"""The web service's four requests about managed sessions, whose guests need a name and a password."""

import asyncio
import json
import secrets
from dataclasses import dataclass, field
from urllib.parse import parse_qsl

from .service import user_name


@dataclass
class ManagedSession:
    session_key: str
    owner: str
    cipher_key: str = field(default_factory=lambda: secrets.token_hex(8))
    vector: str = field(default_factory=lambda: secrets.token_hex(8))


class WebService:
    """At first no session is managed. A command makes one so, or an account that may do it."""

    def __init__(self, service):
        self.service = service
        self.sessions = {}  # managed key → session
        self.answering = asyncio.Event()
        self.answering.set()
        self.requests = {"/api/ismanaged/": self._is_managed, "/api/joinsession/": self._join,
                         "/api/createmanagedsession/": self._create, "/api/getkeys/": self._get_keys}

    def manage(self, session_key, owner="", managed_key=""):
        managed_key = managed_key or "m" + self.service.new_key()
        self.sessions[managed_key.lower()] = ManagedSession(session_key, owner)
        return managed_key

    def pause(self, paused):
        """Requests wait for their answers."""
        if paused:
            self.answering.clear()
        else:
            self.answering.set()

    async def serve(self, reader, writer):
        """One request, then the connection closes."""
        try:
            head = (await reader.readuntil(b"\r\n\r\n")).decode("latin-1")
            path = head.split(" ")[1]
            size = int(head.lower().partition("\r\ncontent-length:")[2].partition("\r\n")[0] or 0)
            body = (await reader.readexactly(size)).decode()
            await self.answering.wait()
            writer.write(self._answer(path, dict(parse_qsl(body))))
            await writer.drain()
        except (EOFError, asyncio.LimitOverrunError, ConnectionError, IndexError, ValueError):
            pass  # not a request
        finally:
            writer.close()

    def _answer(self, path, form):
        request = self.requests.get(path)
        if "web" in self.service.refusals:
            status, body = "503 Service Unavailable", ""
        elif request:
            status, body = "200 OK", json.dumps(request(form))
        else:
            status, body = "404 Not Found", ""
        self.service.transcript.write("web", sender=form.get("username", ""), text=f"{path} {status} {body}")
        return (f"HTTP/1.1 {status}\r\nContent-Type: application/json\r\nContent-Length: {len(body)}\r\n"
                f"Connection: close\r\n\r\n{body}").encode()

    def _is_managed(self, form):
        managed = form.get("session_key", "").lower() in self.sessions
        return {"response_code": "ok", "response": "true" if managed else "false"}

    def _join(self, form):
        session = self.sessions.get(form.get("managed_session_key", "").lower())
        if not session:
            return _refusal("Invalid session key")
        if not self._account(form):
            return _refusal("Invalid username or password")
        return {"response_code": "ok", "quorvane_session_key": session.session_key}

    def _create(self, form):
        account = self._account(form)
        if not account:
            return _refusal("Invalid username or password")
        if not account.managed:
            return _refusal("This account has no managed sessions")
        return self._keys(self.manage(form.get("quorvane_session_key", ""), account.name))

    def _get_keys(self, form):
        account = self._account(form)
        own = [key for key, session in self.sessions.items() if account and session.owner == account.name]
        return self._keys(own[-1]) if own else _refusal("No managed session")

    def _keys(self, managed_key):
        session = self.sessions[managed_key]
        return {"response_code": "ok", "managed_session_key": managed_key, "session_ckey": session.cipher_key,
                "session_ivec": session.vector}

    def _account(self, form):
        account = self.service.accounts.get(user_name(form.get("username", "")))
        return account if account and account.password == form.get("password") else None


def _refusal(text):
    return {"response_code": "error", "response": text}
