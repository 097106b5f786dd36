#pragma once

#include <memory>
#include <string>
#include <string_view>

/// The two compressed directions of one connection.
class ZlibStreams
{
public:
    ZlibStreams(); ///< throws when there is no memory
    ~ZlibStreams();

    /// Appends the compressed data; with `flush` the other side can read all of it at once.
    void Deflate(std::string_view data, bool flush, std::string& result);
    /// Appends what the data gives; false for data that is not compressed like this.
    bool Inflate(std::string_view data, std::string& result);

private:
    struct State;
    std::unique_ptr<State> state;
};
