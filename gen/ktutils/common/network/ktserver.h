#pragma once

#include <string>

#include "common/network/framedconnection.h"

/// The listening side of the command protocol. It serves one client at a time, and only clients of the user who runs
/// this program, on this machine.
/// Progress is told to std::clog and failures to std::cerr.
class Server {
public:
    virtual ~Server() = default;

    /// Starts, or starts again, on the port (0: any free one). False when the port cannot be had.
    bool Init(int port);
    void Close();
    /// Ends the connection to the client; the server listens on.
    void DropClient() { client_ = {}; }
    /// Whether Init would get the port now. Reports nothing.
    static bool IsPortAvailable(int port);

    bool isInitialised() const { return listener_.IsOpen(); }
    bool isConnected() const { return client_.GetSocket().IsOpen(); }
    /// The number of clients accepted so far: it tells one client from the next.
    int clientCount() const { return clientCount_; }
    /// Null and 0 while the server is not started.
    const char* localhost();
    int localport() const;

    /// The client's next payload, followed by a zero and valid until the next call; null when none is complete.
    /// Waits at most the given time (-1 seconds: for ever) for a client or, when one is served, for its next bytes.
    const char* getData(unsigned& length, int seconds, int microseconds);
    /// The same for a text, which is made UTF-8.
    const char* getMessage(int seconds, int microseconds);

    /// Never hangs on a client that does not read: the rest of a reply goes out with later calls of `getData`.
    void sendData(const void* bytes, unsigned length);
    void sendMessage(const char* text);

    void setWaitCallback(void (*routine)(void*), int intervalMs, void* userData);

private:
    bool AcceptClient(Socket::Timeout timeout);
    bool ReadRequest(Socket::Timeout timeout);
    void Reply(std::string_view payload);

    Socket listener_;
    FramedConnection client_;
    int clientCount_ = 0;
    std::string request_;
    std::string hostName_;
    SocketWaitCallback whileWaiting_;
};

/// The server that the application's command object answers.
extern Server commandServer;
