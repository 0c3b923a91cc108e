#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "common/network/socket.h"

/// A connection that carries frames: a 20-byte header holding the payload's length as decimal digits ended by a zero
/// byte, then the payload. Nothing here waits: what is half received or half sent is kept for the next call.
class FramedConnection {
public:
    static constexpr std::size_t kHeaderSize = 20;
    static constexpr std::size_t kMaxPayloadSize = std::size_t(1) << 30;

    enum class Received { Frame, NotYet, Closed, Malformed };

    FramedConnection() = default;
    explicit FramedConnection(Socket socket) : socket_(std::move(socket)) {}

    const Socket& GetSocket() const { return socket_; }

    /// Sets `payload` when the result is `Frame`. After `Malformed` the framing is lost for good.
    Received readFrame(std::string& payload);
    /// Queues a frame and sends as much as the peer takes now.
    void writeFrame(std::string_view payload);
    /// Sends what is queued; false when the peer took nothing for the given time. A broken connection drops it.
    bool sendAll(Socket::Timeout patience, const SocketWaitCallback& whileWaiting = {});

private:
    Received TakeFrame(std::string& payload);
    void SendWhatFits();

    Socket socket_;
    std::string incoming_;
    std::string outgoing_;
    std::size_t sent_ = 0;  // of outgoing_
};

/// The payload of a text message: the text with its ending zero.
std::string_view TextPayload(const char* text);
