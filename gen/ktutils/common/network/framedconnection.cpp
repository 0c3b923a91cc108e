#include "common/network/framedconnection.h"

#include <sys/socket.h>

#include <array>
#include <cerrno>
#include <charconv>
#include <cstring>
#include <iostream>
#include <optional>

namespace {

/// Strict, so that a web page's request to our port cannot pass for frames and smuggle commands in.
std::optional<std::size_t> AnnouncedLength(std::string_view header) {
    std::size_t length = 0;
    const char* const last = header.data() + header.size();
    const auto [end, failure] = std::from_chars(header.data(), last, length);
    const bool isNumber = failure == std::errc() && end != last && (*end == '\0' || *end == ' ');
    if (!isNumber || length > FramedConnection::kMaxPayloadSize) return std::nullopt;
    return length;
}

bool ShouldTryLater() {
    return errno == EAGAIN || errno == EINTR;
}

}  // namespace

FramedConnection::Received FramedConnection::readFrame(std::string& payload) {
    std::array<char, 16384> chunk;
    for (;;) {
        if (const Received result = TakeFrame(payload); result != Received::NotYet) return result;
        const ssize_t count = recv(socket_.Descriptor(), chunk.data(), chunk.size(), 0);
        if (count < 0 && ShouldTryLater()) return Received::NotYet;
        if (count <= 0) break;
        incoming_.append(chunk.data(), count);
    }
    if (!incoming_.empty() && incoming_.size() < kHeaderSize)
        std::clog << "getMessage error! retbytes=" << incoming_.size() << std::endl;
    incoming_.clear();
    return Received::Closed;
}

FramedConnection::Received FramedConnection::TakeFrame(std::string& payload) {
    if (incoming_.size() < kHeaderSize) return Received::NotYet;
    const std::optional length = AnnouncedLength({incoming_.data(), kHeaderSize});
    if (!length) return Received::Malformed;
    if (incoming_.size() < kHeaderSize + *length) return Received::NotYet;

    payload.assign(incoming_, kHeaderSize, *length);
    incoming_.erase(0, kHeaderSize + *length);
    return Received::Frame;
}

void FramedConnection::writeFrame(std::string_view payload) {
    if (!socket_.IsOpen()) return;
    std::array<char, kHeaderSize> header{};
    std::to_chars(header.begin(), header.end(), payload.size());
    outgoing_.append(header.data(), header.size()).append(payload);
    SendWhatFits();
}

bool FramedConnection::sendAll(Socket::Timeout patience, const SocketWaitCallback& whileWaiting) {
    while (!outgoing_.empty()) {
        if (!socket_.WaitUntil(Socket::Ready::ToWrite, patience, whileWaiting)) return false;
        SendWhatFits();
    }
    return true;
}

void FramedConnection::SendWhatFits() {
    while (sent_ < outgoing_.size()) {
        const ssize_t count = send(socket_.Descriptor(), &outgoing_[sent_], outgoing_.size() - sent_, MSG_NOSIGNAL);
        if (count < 0 && ShouldTryLater()) return;
        if (count < 0) {
            std::clog << "socket error: send failed\nsendMessage error!" << std::endl;
            break;
        }
        sent_ += count;
    }
    outgoing_.clear();
    sent_ = 0;
}

std::string_view TextPayload(const char* text) {
    return {text, std::strlen(text) + 1};
}
