"""Films and pictures of invented productions. Each name gives one of its own, and always the same."""

import colorsys
import functools
import os
import struct
import subprocess
import tempfile
import zlib


def _hue(name):
    return zlib.crc32(name.encode()) % 360


@functools.lru_cache(maxsize=None)
def picture(name, width=160, height=90):
    """A PNG file: a sun over a horizon, in the colours of the name."""
    def colour(turn, saturation, value):
        return bytes(int(255 * part) for part in colorsys.hsv_to_rgb((_hue(name) + turn) % 360 / 360, saturation, value))

    def row(y):
        ground = y > height * 0.7
        line = bytearray(colour(40 * ground, 0.6, 0.35 if ground else 0.5 + 0.5 * y / height) * width)
        reach = (height / 5) ** 2 - (y - height * 0.4) ** 2
        if reach > 0:
            middle, half = int(width * (0.3 + _hue(name) % 40 / 100)), int(reach ** 0.5)
            first, last = max(0, middle - half), min(width, middle + half)
            line[3 * first:3 * last] = colour(180, 0.3, 1) * (last - first)
        return b"\0" + line

    def chunk(kind, data):
        return struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))

    return (b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", struct.pack(">IIBBBBB", width, height, 8, 2, 0, 0, 0))
            + chunk(b"IDAT", zlib.compress(b"".join(map(row, range(height))))) + chunk(b"IEND", b""))


@functools.lru_cache(maxsize=None)
def film(name, frames=48):
    """An MP4 file of 640 x 360 at 24 frames a second, made by ffmpeg when it is first asked for."""
    with tempfile.TemporaryDirectory() as folder:
        path = os.path.join(folder, "film.mp4")
        subprocess.run(["ffmpeg", "-v", "error", "-f", "lavfi", "-i", f"testsrc2=size=640x360:rate=24,hue=h={_hue(name)}",
                        "-frames:v", str(frames), "-c:v", "libx264", "-preset", "ultrafast", "-pix_fmt", "yuv420p",
                        "-threads", "1", "-metadata", f"title={name}", path], check=True, stdin=subprocess.DEVNULL)
        with open(path, "rb") as file:
            return file.read()
