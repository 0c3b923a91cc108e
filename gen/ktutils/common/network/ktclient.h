#pragma once

#include <string>

#include "common/network/framedconnection.h"

/// The calling side of the command protocol, for programs that drive ours. Failures are told to std::cerr.
class Client {
public:
    Client() = default;
    virtual ~Client() { CloseConnection(); }

    /// `serverName` is a host's name or its dotted address. Gives up after 15 seconds.
    bool Connect(int port, const char* serverName);
    /// Gives the server up to a second to take what was sent blind.
    void CloseConnection();
    bool IsConnected() const { return connection_.GetSocket().IsOpen(); }

    /// Both wait for the reply, which is followed by a zero and valid until the next one; null when the connection
    /// ends first.
    const char* sendMessage(const char* text);
    const char* sendData(unsigned& replyLength, const void* data, unsigned length);
    /// Leaves the reply unread.
    void sendMessageBlind(const char* text);

    void setWaitCallback(void (*routine)(void*), int intervalMs, void* userData);

private:
    void Send(std::string_view payload);
    bool receiveWhenReady(Socket::Timeout patience = std::nullopt);

    FramedConnection connection_;
    std::string reply_;
    SocketWaitCallback whileWaiting_;
};
