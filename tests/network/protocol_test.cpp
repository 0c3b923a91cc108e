/*
 * Drives a Server over loopback TCP from a single thread, mostly with raw sockets, so that the
 * bytes on the wire are checked and not merely that Client and Server agree. A frame is a 20-byte
 * header with the payload size in decimal, then the payload. The fixture listens on a port it does
 * not choose itself, and tests send first and then poll. The last two tests put Client opposite
 * the server and then opposite a closed port.
 */
#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <sys/socket.h>
#include <unistd.h>

#include "common/network/ktclient.h"
#include "common/network/ktserver.h"
#include "support/ordinaryuser.h"

using namespace std::string_literals;
using testing::HasSubstr;

namespace {

// Pads short text with NULs and cuts longer text, so garbage also comes out as exactly one header:
// "100" becomes three digits and 17 NULs.
std::string Header(std::string text) {
    text.resize(20, '\0');
    return text;
}

std::string Frame(const std::string& payload) {
    return Header(std::to_string(payload.size())) + payload;
}

/// A peer that knows nothing of our classes and sends whatever it is told to.
class RawPeer {
public:
    explicit RawPeer(int port, const char* host = "127.0.0.1") {
        sockaddr_in address{AF_INET, htons(port), {inet_addr(host)}, {}};
        // The kernel completes the handshake for a listening socket, so this returns before the
        // server has accepted. The tests, which have one thread, depend on that.
        EXPECT_EQ(connect(socket_, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
    }
    ~RawPeer() { close(socket_); }

    void Send(const std::string& bytes) const {
        EXPECT_EQ(send(socket_, bytes.data(), bytes.size(), 0), std::ssize(bytes));
    }
    // By default blocks until all the bytes are there or the connection ends. A closed connection
    // (0) and an error or, with MSG_DONTWAIT, nothing to read (-1) all give an empty string.
    std::string Receive(std::size_t most, int flags = MSG_WAITALL) const {
        std::string bytes(most, '\0');
        bytes.resize(std::max<ssize_t>(recv(socket_, bytes.data(), most, flags), 0));
        return bytes;
    }

private:
    int socket_ = socket(AF_INET, SOCK_STREAM, 0);
};

class Protocol : public testing::Test {
protected:
    void SetUp() override { ASSERT_TRUE(server.Init(0)); }

    // One null is not taken as final; nullopt means that three calls gave nothing. An empty
    // message is a value and differs from nullopt.
    std::optional<std::string> Poll() {
        for (int attempt = 0; attempt < 3; ++attempt)
            if (const char* text = server.getMessage(0, 10'000)) return text;
        return std::nullopt;
    }

    // Static, so that it fits a plain callback, with the fixture passed as the void pointer. When
    // no data is complete yet it does nothing and relies on being called again.
    static void Echo(void* self) {
        Server& server = static_cast<Protocol*>(self)->server;
        unsigned length = 0;
        if (const char* data = server.getData(length, 0, 0)) server.sendData(data, length);
    }

    Server server;
};

TEST_F(Protocol, AFrameArrivesWholeHoweverItIsSplit) {
    const RawPeer peer(server.localport(), "127.0.1.1");
    const std::string frame = Frame("a=1\0"s);
    // The frame has 24 bytes: 1 and 19 cut inside the header, 20 between header and payload, 22 in
    // the middle of the payload. The poll between the halves must keep what it has already read.
    for (std::size_t cut : {1, 19, 20, 22}) {
        peer.Send(frame.substr(0, cut));
        EXPECT_EQ(Poll(), std::nullopt);
        peer.Send(frame.substr(cut));
        EXPECT_EQ(Poll(), "a=1");
    }
    server.sendMessage("ok");
    // sendMessage counts and sends the terminating NUL, hence 20 + 3 bytes.
    EXPECT_EQ(peer.Receive(23), Frame("ok\0"s));
}

TEST_F(Protocol, TakesEmptyUnendedBlankPaddedAndOldTexts) {
    const RawPeer peer(server.localport());
    peer.Send(Frame("") + Frame("x") + "2                   y\0"s + Frame("5 \xB5m"));
    for (const char* expected : {"", "x", "y", "5 µm"}) EXPECT_EQ(Poll(), expected);
}

TEST_F(Protocol, AMalformedHeaderEndsTheConnectionBeforeAnythingBehindItIsRead) {
    for (const char* header : {"POST / HTTP/1.1\r\nHos", "-1", "", "4x", "99999999999", "00000000000000000000"}) {
        const RawPeer peer(server.localport());
        // A valid frame follows in the same send, so a server that merely skipped the bad header
        // would hand out its text.
        peer.Send(Header(header) + Frame("app.exit()"));
        EXPECT_EQ(Poll(), std::nullopt) << header;
        EXPECT_FALSE(server.isConnected()) << header;
    }
}

TEST_F(Protocol, AHeaderThatBreaksOffIsReported) {
    std::optional<RawPeer> peer(server.localport());
    peer->Send("12345");
    EXPECT_EQ(Poll(), std::nullopt);
    peer.reset();
    testing::internal::CaptureStderr();
    EXPECT_EQ(Poll(), std::nullopt);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("getMessage error! retbytes=5\n"));
}

TEST_F(Protocol, TheNextClientWaitsUntilTheFirstHasLeft) {
    std::optional<RawPeer> first(server.localport());
    const RawPeer second(server.localport());
    first->Send(Frame("first") + Header("100") + "half");
    second.Send(Frame("second"));
    EXPECT_EQ(Poll(), "first");
    EXPECT_EQ(Poll(), std::nullopt);

    first.reset();
    // After the peer has closed, the first write can still succeed; it is the second that meets
    // the broken pipe, whose signal by default ends the process.
    server.sendMessage("to nobody");
    server.sendMessage("and again");
    EXPECT_EQ(Poll(), "second");
}

TEST_F(Protocol, AClientOfAnotherUserIsTurnedAwayUnheard) {
    if (geteuid() != 0) GTEST_SKIP() << "only root can act as two users";
    std::optional<OrdinaryUser> other(std::in_place);
    RawPeer(server.localport()).Send(Frame("exit"));  // and gone: the system forgets whose it was
    const RawPeer stranger(server.localport());
    other.reset();
    const RawPeer own(server.localport());

    stranger.Send(Frame("exit"));
    own.Send(Frame("hello"));
    testing::internal::CaptureStderr();
    EXPECT_EQ(Poll(), "hello");
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("unauthorised connection attempted"));
    EXPECT_EQ(server.clientCount(), 1);
    // Returns only because the server has dropped this connection; on an open one the call would
    // block.
    EXPECT_EQ(stranger.Receive(1), "");
}

TEST_F(Protocol, AClientThatDoesNotReadDoesNotHoldTheServer) {
    const RawPeer peer(server.localport());
    peer.Send(Frame("big") + Frame("next"));
    ASSERT_EQ(Poll(), "big");
    // Far more than the socket buffers hold, so sendData has to return with part of the reply
    // still unsent.
    const std::string reply(30'000'000, 'r');
    server.sendData(reply.data(), reply.size());
    EXPECT_EQ(Poll(), std::nullopt);

    std::string received;
    std::optional<std::string> next;
    // Reading and getMessage must alternate without blocking, as both ends share this thread: the
    // peer makes room and getMessage gets the rest sent. "next" is handed out along the way.
    while (received.size() < reply.size() + 20) {
        received += peer.Receive(1 << 20, MSG_DONTWAIT);
        if (const char* text = server.getMessage(0, 0)) next = text;
    }
    EXPECT_TRUE(received == Frame(reply));
    EXPECT_EQ(next, "next");
}

TEST_F(Protocol, ATakenPortIsReportedAndAFreedOneCanBeUsedAtOnce) {
    const int port = server.localport();
    Server second;
    testing::internal::CaptureStderr();
    EXPECT_FALSE(second.Init(port));
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("Could not bind to port number"));
    EXPECT_FALSE(second.isInitialised());
    EXPECT_EQ(second.localport(), 0);

    // Once polled, the connection is accepted, and the server closes it first. Its end then
    // lingers on the port, where a bind without address reuse would fail.
    const RawPeer peer(port);
    Poll();
    server.Close();
    EXPECT_TRUE(second.Init(port));
}

TEST_F(Protocol, TheClientKeepsItsProgramAliveWhileItWaits) {
    Client client;
    // The client waits in the same thread that the server needs, so no reply could come without
    // this callback.
    client.setWaitCallback(Echo, 1, this);
    ASSERT_TRUE(client.Connect(server.localport(), "localhost"));
    EXPECT_STREQ(client.sendMessage("app.wdir"), "app.wdir");

    const std::string data = "\0\xFF"s + std::string(8'000'000, 'd');
    unsigned length = 0;
    const char* reply = client.sendData(length, data.data(), data.size());
    EXPECT_TRUE(std::string_view(reply, length) == data);

    server.Close();
    EXPECT_EQ(client.sendMessage("anybody?"), nullptr);
}

TEST_F(Protocol, TheClientSaysWhyItCannotConnect) {
    const int port = server.localport();
    server.Close();
    Client client;
    testing::internal::CaptureStderr();
    EXPECT_FALSE(client.Connect(port, "127.0.0.1"));
    EXPECT_EQ(
        testing::internal::GetCapturedStderr(),
        "\nClient error Connection refused: could not connect to server at 127.0.0.1:" + std::to_string(port) + "\n");
    EXPECT_FALSE(client.IsConnected());
    EXPECT_EQ(client.sendMessage("x"), nullptr);
}

}  // namespace
