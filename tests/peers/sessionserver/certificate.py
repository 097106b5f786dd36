"""A certificate authority and a certificate for this computer, made anew at each start."""

import os
import subprocess

_CONFIGURATION = """
[req]
distinguished_name = name
prompt = no
[name]
CN = localhost
[authority]
basicConstraints = critical, CA:TRUE
subjectKeyIdentifier = hash
keyUsage = critical, keyCertSign, cRLSign
[server]
basicConstraints = critical, CA:FALSE
subjectAltName = DNS:localhost, IP:127.0.0.1
extendedKeyUsage = serverAuth
"""


def make_certificate(folder):
    """Returns the authority's file, which clients are to trust, and the server's, which holds its key too."""
    configuration = os.path.join(folder, "openssl.cnf")
    with open(configuration, "w", encoding="utf-8") as file:
        file.write(_CONFIGURATION)

    def make(name, extensions, *options):
        path = os.path.join(folder, name)
        subprocess.run(["openssl", "req", "-x509", "-config", configuration, "-extensions", extensions,
                        "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:prime256v1", "-nodes", "-days", "30",
                        "-keyout", path + ".key", "-out", path, *options],
                       check=True, stdin=subprocess.DEVNULL, stderr=subprocess.PIPE)
        return path

    authority = make("ca.pem", "authority", "-subj", "/CN=Session server stand-in")
    server = make("server.pem", "server", "-CA", authority, "-CAkey", authority + ".key")
    with open(server, "a", encoding="utf-8") as file, open(server + ".key", encoding="utf-8") as key:
        file.write(key.read())
    return authority, server
