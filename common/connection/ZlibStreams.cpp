/*
 * Keeps one zlib stream for each direction and runs both through the same loop. Each stream
 * remembers earlier data and refers back to it, so calls have to follow the order of the bytes on
 * the line, with no piece left out.
 */
#include "common/connection/ZlibStreams.h"

#include <zlib.h>

#include <new>

struct ZlibStreams::State {
    State()
    {
        if (deflateInit2(&sending, Z_BEST_COMPRESSION, Z_DEFLATED, 15, 8, Z_DEFAULT_STRATEGY) != Z_OK ||
            inflateInit2(&receiving, 15) != Z_OK)
            throw std::bad_alloc();
    }
    ~State()
    {
        deflateEnd(&sending);
        inflateEnd(&receiving);
    }

    /// Runs the stream's operation until it has nothing more to give. False when it fails.
    template <class Operation>
    bool Run(z_stream& stream, std::string_view data, std::string& result, Operation operation)
    {
        stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data()));
        stream.avail_in = static_cast<uInt>(data.size());
        // A full buffer means that more output may be waiting. 100,000 bytes take two rounds,
        // 65,536 and 34,464; an output of exactly 65,536 takes a second round that adds nothing.
        do {
            stream.next_out = reinterpret_cast<Bytef*>(buffer);
            stream.avail_out = sizeof buffer;
            const int code = operation();
            if (code != Z_OK && code != Z_BUF_ERROR) // the latter: nothing was left to do
                return false;
            result.append(buffer, sizeof buffer - stream.avail_out);
        } while (stream.avail_out == 0);
        return stream.avail_in == 0;
    }

    // The zeroed structures have null allocation functions, which makes zlib use its own. The
    // buffer below serves both directions, so Deflate and Inflate must not run at once on one
    // object.
    z_stream sending{}, receiving{};
    char buffer[64 * 1024];
};

ZlibStreams::ZlibStreams() : state(std::make_unique<State>()) {}

// Defined here because unique_ptr needs the complete State to delete it.
ZlibStreams::~ZlibStreams() = default;

void ZlibStreams::Deflate(std::string_view data, bool flush, std::string& result)
{
    state->Run(state->sending, data, result,
               [&] { return deflate(&state->sending, flush ? Z_SYNC_FLUSH : Z_NO_FLUSH); });
}

bool ZlibStreams::Inflate(std::string_view data, std::string& result)
{
    return state->Run(state->receiving, data, result,
                      [&] { return inflate(&state->receiving, Z_SYNC_FLUSH); });
}
