"""Options, ports, start and end."""

import argparse
import asyncio
import os
import signal
import ssl
import sys
import tempfile
import threading

from .certificate import make_certificate
from .client import Client
from .control import Commands
from .service import Service
from .transcript import Transcript
from .web import WebService

_HOST = "127.0.0.1"


def _parse_options():
    parser = argparse.ArgumentParser(
        prog="session-server", description="Plays the session service for tests. It prints one line with its "
        "ports when it is ready and takes commands on its control port and on standard input.")
    for name in ("plain", "tls", "web", "http", "control"):
        parser.add_argument(f"--{name}-port", type=int, default=0, metavar="PORT", help="default: a free one")
    parser.add_argument("--http", action="store_true", help="the web service also without TLS")
    parser.add_argument("--domain", default="localhost", help="the domain that clients address")
    parser.add_argument("--account", action="append", default=[], metavar='"NAME PASSWORD ..."',
                        help='as the command "account" has it; repeatable. There is always "guest"')
    parser.add_argument("--compression", action="store_true", help="offers zlib before the login")
    parser.add_argument("--mask", type=int, default=0, metavar="BYTE",
                        help="mask of compressed traffic without TLS")
    parser.add_argument("--certificate", metavar="FILE", help="certificate and key, in place of new ones")
    parser.add_argument("--transcript", metavar="FILE", help='writes what is seen; "-" for standard output')
    parser.add_argument("--end-with-parent", action="store_true", help="ends when standard input is closed")
    return parser.parse_args()


def _read_commands(loop, commands, ended):
    """On a thread of its own, as standard input may be anything from a file to a terminal."""
    if os.isatty(0) and os.tcgetpgrp(0) != os.getpgrp():
        return  # in the background reading would stop the program

    def answer(line):
        print(commands._run(line), flush=True)

    def read():
        rest = b""
        try:
            while data := os.read(0, 4096):
                *lines, rest = (rest + data).split(b"\n")
                for line in lines:
                    loop.call_soon_threadsafe(answer, line.decode(errors="replace"))
            loop.call_soon_threadsafe(ended)
        except (OSError, RuntimeError):
            pass  # there is no standard input, or the program has ended

    threading.Thread(target=read, daemon=True).start()


async def _serve_commands(commands, reader, writer):
    try:
        while line := await reader.readline():
            writer.write((commands._run(line.decode(errors="replace")) + "\n").encode())
            await writer.drain()
    except ConnectionError:
        pass
    finally:
        writer.close()


async def _run(options, folder):
    loop = asyncio.get_running_loop()
    end = asyncio.Event()
    for number in (signal.SIGINT, signal.SIGTERM):
        loop.add_signal_handler(number, end.set)

    service = Service(options.domain, Transcript(options.transcript))
    service.compression = options.compression
    web = WebService(service)
    commands = Commands(service, web)
    for account in options.account:
        answer = commands._run("account " + account)
        if answer != "ok":
            sys.exit(answer)

    authority, certificate = [options.certificate] * 2 if options.certificate else make_certificate(folder)
    tls = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
    tls.load_cert_chain(certificate)

    servers = {
        "plain": await loop.create_server(lambda: Client(service, options.mask), _HOST, options.plain_port),
        "tls": await loop.create_server(lambda: Client(service, 0), _HOST, options.tls_port, ssl=tls),
        "web": await asyncio.start_server(web.serve, _HOST, options.web_port, ssl=tls),
        "control": await asyncio.start_server(lambda *streams: _serve_commands(commands, *streams), _HOST,
                                              options.control_port, limit=1 << 26),
    }
    if options.http:
        servers["http"] = await asyncio.start_server(web.serve, _HOST, options.http_port)
    ports = [f"{name}={server.sockets[0].getsockname()[1]}" for name, server in servers.items()]
    print("ready", *ports, f"ca={authority}", flush=True)

    _read_commands(loop, commands, end.set if options.end_with_parent else lambda: None)
    await end.wait()


def main():
    options = _parse_options()
    with tempfile.TemporaryDirectory(prefix="session-server-") as folder:
        asyncio.run(_run(options, folder))
