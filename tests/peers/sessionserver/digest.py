"""The server's side of DIGEST-MD5 (RFC 2831)."""

import re
import secrets
from hashlib import md5


def _hex(text):
    return md5(text.encode()).hexdigest()


class DigestLogin:
    """One login: a challenge, the check of its response, the proof that the server knows the password too."""

    def __init__(self, realm):
        self.realm = realm
        self.nonce = secrets.token_hex(16)
        self.fields = {}
        self.proven = None  # the account, once the response was right

    def challenge(self):
        return f'realm="{self.realm}",nonce="{self.nonce}",qop="auth",charset=utf-8,algorithm=md5-sess'

    def read(self, response):
        """Takes the response's fields; returns the user name."""
        for name, quoted, bare in re.findall(r'([\w-]+)=(?:"([^"]*)"|([^,]*))', response):
            self.fields[name] = quoted or bare
        return self.fields.get("username", "")

    def is_right(self, password):
        return (self.fields.get("nonce") == self.nonce and self.fields.get("nc") == "00000001"
                and self.fields.get("response") == self._value("AUTHENTICATE", password))

    def proof(self, password):
        return "rspauth=" + self._value("", password)

    def _value(self, method, password):
        field = self.fields.get
        secret = md5(f"{field('username')}:{field('realm', '')}:{password}".encode()).digest()
        session = md5(secret + f":{self.nonce}:{field('cnonce')}".encode()).hexdigest()
        address = _hex(f"{method}:{field('digest-uri')}")
        return _hex(f"{session}:{self.nonce}:{field('nc')}:{field('cnonce')}:{field('qop')}:{address}")
