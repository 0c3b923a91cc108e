#include "common/network/ktserver.h"

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <climits>
#include <cstdint>
#include <iostream>
#include <utility>

#include "common/network/peerowner.h"
#include "common/text/utf8.h"

using namespace std::chrono_literals;

namespace {

constexpr int kBacklog = 5;
/// How long a reply waits for a client that takes none of it, before the window gets its turn again.
constexpr std::chrono::milliseconds kReplyPatience = 50ms;

/// One end of a connection.
class Endpoint {
public:
    static Endpoint Local(const Socket& socket) { return {socket, getsockname}; }
    static Endpoint Peer(const Socket& socket) { return {socket, getpeername}; }

    const sockaddr_in& Address() const { return address_; }
    std::uint32_t Host() const { return ntohl(address_.sin_addr.s_addr); }
    int Port() const { return ntohs(address_.sin_port); }
    bool IsLoopback() const { return Host() >> IN_CLASSA_NSHIFT == IN_LOOPBACKNET; }

    friend std::ostream& operator<<(std::ostream& out, const Endpoint& end) {
        return out << inet_ntoa(end.address_.sin_addr) << ':' << end.Port();
    }

private:
    Endpoint(const Socket& socket, int (*query)(int, sockaddr*, socklen_t*)) {
        socklen_t size = sizeof address_;
        query(socket.Descriptor(), reinterpret_cast<sockaddr*>(&address_), &size);
    }

    sockaddr_in address_{};
};

/// A client that asks for this machine by its name reaches 127.0.1.1 but comes from 127.0.0.1.
bool IsOnThisMachine(const Endpoint& peer, const Endpoint& local) {
    return (peer.IsLoopback() && local.IsLoopback()) || peer.Host() == local.Host();
}

/// A statement can do whatever this program's user may do, so nobody else may send one.
bool IsOfThisUser(const Endpoint& peer, const Endpoint& local) {
    return ktFindPeerOwner(local.Address(), peer.Address()) == geteuid();
}

bool Bind(const Socket& socket, int port) {
    if (!std::in_range<std::uint16_t>(port)) return false;
    const int on = 1;  // else the port stays taken for a minute after the last client
    setsockopt(socket.Descriptor(), SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);

    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(INADDR_ANY);
    return bind(socket.Descriptor(), reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
}

Socket::Timeout MakeTimeout(int seconds, int microseconds) {
    if (seconds < 0) return std::nullopt;
    return std::chrono::ceil<std::chrono::milliseconds>(1s * seconds + 1us * microseconds);
}

}  // namespace

bool Server::Init(int port) {
    std::clog << "starting server on port " << port << "...";
    Close();

    Socket socket = Socket::Create();
    if (!socket.IsOpen()) {
        std::cerr << "socket error: unable to start server" << std::endl;
        return false;
    }
    if (!Bind(socket, port)) {
        std::cerr << " error: Could not bind to port number " + std::to_string(port) +
                         "\nThis could be because this port number is being used,\n"
                         "In which case please stop application using this port.\n"
                         "Then wait a bit to give time to OS to clean up.\n"
                  << std::endl;
        return false;
    }
    if (listen(socket.Descriptor(), kBacklog) != 0) {
        std::cerr << "socket error: unable to listen" << std::endl;
        return false;
    }

    listener_ = std::move(socket);
    std::clog << localhost() << ':' << localport() << " done!" << std::endl;
    return true;
}

void Server::Close() {
    listener_ = {};
    client_ = {};
}

bool Server::IsPortAvailable(int port) {
    return Bind(Socket::Create(), port);
}

const char* Server::localhost() {
    if (!isInitialised()) return nullptr;
    std::array<char, HOST_NAME_MAX + 1> name{};
    gethostname(name.data(), HOST_NAME_MAX);
    hostName_ = name.data();
    return hostName_.c_str();
}

int Server::localport() const {
    return Endpoint::Local(listener_).Port();
}

const char* Server::getData(unsigned& length, int seconds, int microseconds) {
    const Socket::Timeout timeout = MakeTimeout(seconds, microseconds);
    const bool received = isConnected() ? ReadRequest(timeout) : AcceptClient(timeout) && ReadRequest(0ms);
    if (!received) return nullptr;
    length = request_.size();
    return request_.c_str();
}

const char* Server::getMessage(int seconds, int microseconds) {
    unsigned length = 0;
    if (!getData(length, seconds, microseconds)) return nullptr;
    request_ = ToUtf8(std::move(request_));
    return request_.c_str();
}

bool Server::AcceptClient(Socket::Timeout timeout) {
    if (!listener_.WaitUntil(Socket::Ready::ToRead, timeout, whileWaiting_)) return false;
    Socket socket = listener_.Accept();
    if (!socket.IsOpen()) {
        if (errno != EAGAIN && errno != EINTR && errno != ECONNABORTED)
            std::cerr << "socket error: accept" << std::endl;
        return false;
    }

    const Endpoint local = Endpoint::Local(socket);
    const Endpoint peer = Endpoint::Peer(socket);
    if (!IsOnThisMachine(peer, local) || !IsOfThisUser(peer, local)) {
        std::clog << "unauthorised connection attempted from " << peer << std::endl;
        return false;
    }
    client_ = FramedConnection(std::move(socket));
    ++clientCount_;
    std::clog << "client connected: " << local << " -> " << peer << std::endl;
    return true;
}

bool Server::ReadRequest(Socket::Timeout timeout) {
    using enum FramedConnection::Received;

    // No new request is taken before the last reply is out, so a client that never reads cannot fill the memory.
    if (!client_.sendAll(0ms)) return false;

    FramedConnection::Received result = client_.readFrame(request_);
    if (result == NotYet && timeout != 0ms &&
        client_.GetSocket().WaitUntil(Socket::Ready::ToRead, timeout, whileWaiting_))
        result = client_.readFrame(request_);

    if (result == Malformed) std::clog << "getMessage error! A frame must begin with its length in digits.\n";
    if (result == Malformed || result == Closed) {
        client_ = {};
        std::clog << "Client not talking anymore. Server reset." << std::endl;
    }
    return result == Frame;
}

void Server::sendData(const void* bytes, unsigned length) {
    Reply({static_cast<const char*>(bytes), length});
}

void Server::sendMessage(const char* text) {
    Reply(TextPayload(text));
}

void Server::Reply(std::string_view payload) {
    client_.writeFrame(payload);
    client_.sendAll(kReplyPatience);
}

void Server::setWaitCallback(void (*routine)(void*), int intervalMs, void* userData) {
    whileWaiting_ = {routine, intervalMs, userData};
}
