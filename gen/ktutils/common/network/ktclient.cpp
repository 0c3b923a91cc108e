#include "common/network/ktclient.h"

#include <netdb.h>
#include <sys/socket.h>

#include <cerrno>
#include <iostream>
#include <memory>

#include "common/text/utf8.h"

using namespace std::chrono_literals;

namespace {

constexpr std::chrono::milliseconds kConnectTimeout = 15s;
constexpr std::chrono::milliseconds kClosingTimeout = 1s;

std::string socketErrorText(int code) {
    switch (code) {
        case EADDRINUSE: return "Address in use";
        case EADDRNOTAVAIL: return "Address not available";
        case ENETDOWN: return "Network down";
        case ENETUNREACH: return "Network unreachable";
        case ENETRESET: return "Network reset";
        case ECONNABORTED: return "Connection aborted";
        case ECONNRESET: return "Connection reset";
        case ECONNREFUSED: return "Connection refused";
        case EHOSTDOWN: return "Host down";
        case EHOSTUNREACH: return "Host unreachable";
        default: return std::to_string(code);
    }
}

using Addresses = std::unique_ptr<addrinfo, decltype(&freeaddrinfo)>;

Addresses LookUp(const char* name, int port) {
    addrinfo wanted{};
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_STREAM;
    addrinfo* found = nullptr;
    if (getaddrinfo(name, std::to_string(port).c_str(), &wanted, &found) != 0) found = nullptr;
    return {found, freeaddrinfo};
}

/// The reason of the failure; empty when the socket is connected.
std::string TryToConnect(const Socket& socket, const char* name, int port, const SocketWaitCallback& whileWaiting) {
    if (!socket.IsOpen()) return socketErrorText(errno);
    const Addresses server = LookUp(name, port);
    if (!server) return "Server not found";

    if (connect(socket.Descriptor(), server->ai_addr, server->ai_addrlen) == 0) return {};
    if (errno != EINPROGRESS) return socketErrorText(errno);
    if (!socket.WaitUntil(Socket::Ready::ToWrite, kConnectTimeout, whileWaiting)) return "Timeout";

    int code = 0;
    socklen_t size = sizeof code;
    getsockopt(socket.Descriptor(), SOL_SOCKET, SO_ERROR, &code, &size);
    return code == 0 ? std::string() : socketErrorText(code);
}

}  // namespace

bool Client::Connect(int port, const char* serverName) {
    CloseConnection();
    if (!serverName) {
        std::cerr << "CODEERROR in Client::Init: serverName=NULL" << std::endl;
        return false;
    }

    Socket socket = Socket::Create();
    if (const std::string reason = TryToConnect(socket, serverName, port, whileWaiting_); !reason.empty()) {
        std::cerr << "\nClient error " << reason << ": could not connect to server at " << serverName << ':' << port
                  << std::endl;
        return false;
    }
    connection_ = FramedConnection(std::move(socket));
    return true;
}

void Client::CloseConnection() {
    if (!IsConnected()) return;
    // Closing over unread replies resets the connection, and the server may lose requests it has not yet read.
    shutdown(connection_.GetSocket().Descriptor(), SHUT_WR);
    while (receiveWhenReady(kClosingTimeout)) continue;
    connection_ = {};
}

const char* Client::sendMessage(const char* text) {
    Send(TextPayload(text));
    if (!receiveWhenReady()) return nullptr;
    reply_ = ToUtf8(std::move(reply_));
    return reply_.c_str();
}

const char* Client::sendData(unsigned& replyLength, const void* data, unsigned length) {
    Send({static_cast<const char*>(data), length});
    const bool answered = receiveWhenReady();
    replyLength = answered ? reply_.size() : 0;
    return answered ? reply_.c_str() : nullptr;
}

void Client::sendMessageBlind(const char* text) {
    Send(TextPayload(text));
}

void Client::setWaitCallback(void (*routine)(void*), int intervalMs, void* userData) {
    whileWaiting_ = {routine, intervalMs, userData};
}

void Client::Send(std::string_view payload) {
    connection_.writeFrame(payload);
    connection_.sendAll(std::nullopt, whileWaiting_);
}

bool Client::receiveWhenReady(Socket::Timeout patience) {
    using enum FramedConnection::Received;
    FramedConnection::Received result = connection_.readFrame(reply_);
    while (result == NotYet && connection_.GetSocket().WaitUntil(Socket::Ready::ToRead, patience, whileWaiting_))
        result = connection_.readFrame(reply_);
    return result == Frame;
}
