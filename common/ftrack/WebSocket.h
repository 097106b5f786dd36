#pragma once

#include "common/foundations/CurlHandle.h"

#include <chrono>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

/// The client's side of one WebSocket connection (RFC 6455). It has no thread: its owner calls `poll` to move
/// bytes and `dispatch` to get whole messages, until it is closed. One thread at a time.
class WebSocket
{
public:
    enum class State { Open, Closing, Closed };

    /// Connects to "ws://…" or "wss://…", whose certificate is checked as for every web request. Null when
    /// that fails, or as soon as `giveUp` says so; it is asked about once a second.
    static std::unique_ptr<WebSocket> fromUrl(const std::string& url, std::function<bool()> giveUp);

    /// Waits at most that long for something to read or for room to write, and does both.
    void poll(std::chrono::milliseconds limit);
    /// Hands over the messages that have arrived whole, text and binary alike, and answers pings.
    void dispatch(const std::function<void(const std::string&)>& onMessage);
    void send(std::string_view text); ///< leaves with the next poll; dropped unless the state is Open
    void close();
    State readyState() const { return state; }

private:
    WebSocket() = default;
    bool ShakeHands(const std::string& host, const std::string& target, const std::function<bool()>& giveUp);
    void Queue(int opcode, std::string_view payload);
    void Read();
    void Write();

    CurlHandle connection;
    State state = State::Open;
    std::string received, toSend;
    std::string message; ///< whose last fragment is still to come
};
