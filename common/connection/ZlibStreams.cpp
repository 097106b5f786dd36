#include "common/connection/ZlibStreams.h"

#include <zlib.h>

struct ZlibStreams::State {
    z_stream sending{}, receiving{};
    bool usable = false;
    char buffer[64 * 1024];
};

ZlibStreams::ZlibStreams() : state(std::make_unique<State>())
{
    state->usable =
        deflateInit2(&state->sending, Z_BEST_COMPRESSION, Z_DEFLATED, 15, 8, Z_DEFAULT_STRATEGY) == Z_OK &&
        inflateInit2(&state->receiving, 15) == Z_OK;
}

ZlibStreams::~ZlibStreams()
{
    deflateEnd(&state->sending);
    inflateEnd(&state->receiving);
}

bool ZlibStreams::Deflate(std::string_view data, bool flush, std::string& result)
{
    z_stream& stream = state->sending;
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data()));
    stream.avail_in = static_cast<uInt>(data.size());
    do {
        stream.next_out = reinterpret_cast<Bytef*>(state->buffer);
        stream.avail_out = sizeof state->buffer;
        const int code = state->usable ? deflate(&stream, flush ? Z_SYNC_FLUSH : Z_NO_FLUSH) : Z_STREAM_ERROR;
        if (code != Z_OK && code != Z_BUF_ERROR) // the latter: nothing was left to do
            return false;
        result.append(state->buffer, sizeof state->buffer - stream.avail_out);
    } while (stream.avail_out == 0);
    return stream.avail_in == 0;
}

bool ZlibStreams::Inflate(std::string_view data, std::string& result)
{
    z_stream& stream = state->receiving;
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data()));
    stream.avail_in = static_cast<uInt>(data.size());
    do {
        stream.next_out = reinterpret_cast<Bytef*>(state->buffer);
        stream.avail_out = sizeof state->buffer;
        const int code = state->usable ? inflate(&stream, Z_SYNC_FLUSH) : Z_STREAM_ERROR;
        if (code != Z_OK && code != Z_BUF_ERROR)
            return false;
        result.append(state->buffer, sizeof state->buffer - stream.avail_out);
    } while (stream.avail_out == 0);
    return stream.avail_in == 0;
}
