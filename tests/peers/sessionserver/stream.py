"""Bytes to stanzas and back."""

import asyncio
import zlib
from xml.etree.ElementTree import Element, TreeBuilder
from xml.parsers import expat


def escape(text):
    """The text as it stands in an element. A lone ">" stays: it is legal, and finds readers that count it."""
    return text.replace("&", "&amp;").replace("<", "&lt;").replace("]]>", "]]&gt;").replace("\r", "&#xD;")


def quote(text):
    """The text as the value of an attribute, quotes included."""
    return '"' + escape(text).replace('"', "&quot;").replace("\n", "&#xA;") + '"'


class StanzaReader:
    """Cuts a stream into elements. Namespaces stay attributes named "xmlns".

    The stream's own tags come as elements without children, "stream:stream" and "/stream:stream".
    """

    def __init__(self):
        self.depth = 0
        self.stanzas = []
        self.builder = None
        self.partial = bytearray()  # since the last ">"
        self.parser = expat.ParserCreate()
        self.parser.buffer_text = True
        self.parser.buffer_size = 1 << 16
        self.parser.StartElementHandler = self._start
        self.parser.EndElementHandler = self._end
        self.parser.CharacterDataHandler = self._text

    def feed(self, data):
        """Yields the stanzas that end in the data, then raises what is wrong with the rest.

        The parser is given whole tags: newer versions put off a tag that comes in small pieces until much more
        has arrived.
        """
        end = data.rfind(b">") + 1
        self.partial += data[:end] if end else data
        if not end:
            return
        whole, self.partial = bytes(self.partial), bytearray(data[end:])
        error = None
        try:
            self.parser.Parse(whole, False)
        except expat.ExpatError as caught:
            error = caught
        stanzas, self.stanzas = self.stanzas, []
        yield from stanzas
        if error:
            raise error

    def _start(self, name, attributes):
        if self.depth == 0:
            self.stanzas.append(Element(name, attributes))
        else:
            if self.depth == 1:
                self.builder = TreeBuilder()
            self.builder.start(name, attributes)
        self.depth += 1

    def _end(self, name):
        self.depth -= 1
        if self.depth == 0:
            self.stanzas.append(Element("/" + name))
            return
        self.builder.end(name)
        if self.depth == 1:
            self.stanzas.append(self.builder.close())

    def _text(self, text):
        if self.depth > 1:
            self.builder.data(text)


class Wire:
    """What happens to the bytes of a connection: compression, the mask, small packets, a pause."""

    def __init__(self, transport, mask):
        self.transport = transport
        self.mask = bytes(byte ^ mask for byte in range(256)) if mask else None
        self.deflater = None
        self.inflater = None
        self.packet_size = 0
        self.paused = False
        self.closing = False
        self.waiting = bytearray()

    def start_compression(self):
        self.deflater = zlib.compressobj(1)
        self.inflater = zlib.decompressobj()

    def received(self, data):
        """The plain bytes of what came in. The client masks before it deflates."""
        if self.inflater:
            data = self.inflater.decompress(data)
            if self.mask:
                data = data.translate(self.mask)
        return data

    def send(self, data):
        """The client unmasks before it inflates."""
        if self.deflater:
            data = self.deflater.compress(data) + self.deflater.flush(zlib.Z_SYNC_FLUSH)
            if self.mask:
                data = data.translate(self.mask)
        if self.paused or self.packet_size or self.waiting:
            idle = not self.waiting
            self.waiting += data
            if idle:
                self._send_packet()
        else:
            self.transport.write(data)

    def pause(self):
        """Neither reads nor writes until resume(); nothing is lost."""
        if not self.paused:
            self.paused = True
            self.transport.pause_reading()

    def resume(self):
        if self.paused:
            self.paused = False
            self.transport.resume_reading()
            self._send_packet()

    def close(self):
        """Closes the connection after what still waits."""
        self.closing = True
        if not self.waiting:
            self.transport.close()

    def _send_packet(self):
        if self.paused or self.transport.is_closing():
            return
        size = self.packet_size or len(self.waiting)
        if self.waiting:
            self.transport.write(bytes(self.waiting[:size]))
            del self.waiting[:size]
        if self.waiting:
            asyncio.get_running_loop().call_soon(self._send_packet)
        elif self.closing:
            self.transport.close()
