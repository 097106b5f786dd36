"""The event hub: socket.io 1 over a WebSocket, with one other listener, who knows where files lie."""

import base64
import hashlib
import json
import struct
import time


def frame(payload, opcode=1, final=True):
    size = len(payload)
    length = bytes([size]) if size < 126 else struct.pack(">BH", 126, size) if size < 65536 else struct.pack(">BQ", 127, size)
    return bytes([0x80 * final | opcode]) + length + payload


class Connection:
    def __init__(self, request):
        self.reader, self.writer = request.reader, request.writer
        key = request.headers["sec-websocket-key"] + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11"
        accept = base64.b64encode(hashlib.sha1(key.encode()).digest()).decode()
        padding = "X-Padding: ".ljust(255, "x")  # a length at which fixed buffers go wrong
        self.writer.write(f"HTTP/1.1 101 Switching Protocols\r\n{padding}\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n"
                          f"Sec-WebSocket-Accept: {accept}\r\n\r\n".encode())

    def send(self, text):
        self.writer.write(frame(text.encode()))

    def frames(self):
        """Opcode and payload of what the client sends, until it closes or breaks the protocol."""
        while len(head := self.reader.read(2)) == 2 and head[1] & 0x80:
            size = head[1] & 0x7f
            if size > 125:
                least = 126 if size == 126 else 65536
                size = int.from_bytes(self.reader.read(2 if size == 126 else 8), "big")
                if size < least:
                    return
            mask = self.reader.read(4)
            yield head[0] & 0x0f, bytes(byte ^ mask[i % 4] for i, byte in enumerate(self.reader.read(size)))


def echo(request, heard):
    """For tests of the WebSocket itself. A message comes back as it is; "hex:…" sends those bytes, one by one."""
    connection = Connection(request)
    for opcode, payload in connection.frames():
        if opcode != 1:
            heard.append(f"{opcode} {payload.decode()}")
        elif payload.startswith(b"hex:"):
            for byte in bytes.fromhex(payload[4:].decode()):
                connection.writer.write(bytes([byte]))
        else:
            connection.writer.write(frame(payload))


def converse(request, heard, switches, find_file):
    connection, is_subscribed = Connection(request), False
    if switches["hub"] != "mute":
        connection.send("1::")
    if switches["hub"] == "welcome":
        connection.send("3:::Welcome from the ftrack server.")
    for opcode, payload in connection.frames():
        if opcode != 1:
            return
        heard.append(payload.decode())
        kind, number, _, text = payload.decode().split(":", 3)
        if kind != "5":
            continue
        connection.send(f'6:::{number}[{{"success":true}}]')
        event, behaviour = json.loads(text)["args"][0], switches["hub"]
        if event["topic"] == "ftrack.meta.subscribe":
            is_subscribed = event["data"]["subscription"] == "topic=ftrack.meta.reply"
        elif behaviour == "cut":
            return
        elif behaviour == "end":
            connection.send("0::")
        elif is_subscribed and behaviour != "silent":
            if behaviour == "slow":
                time.sleep(0.5)
            asked = "another-client_" + event["id"].split("_")[1] if behaviour == "foreign" else event["id"]
            path = "/nowhere/lost.mov" if behaviour == "missing" else find_file(event["data"]["componentId"])
            reply = {"id": "e9", "topic": "ftrack.meta.reply", "target": "id=" + event["source"]["id"],
                     "inReplyToEvent": asked, "source": {}, "data": {"path": path}}
            for _ in range(2):  # several listeners may answer
                connection.send("5:::" + json.dumps({"name": "ftrack.event", "args": [reply]}))
